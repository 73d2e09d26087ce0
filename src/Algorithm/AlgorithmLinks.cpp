#include "Algorithm/Algorithm.h"

#include <algorithm>

void cALGORITHM::CreateLinkGroupsInstance() {
    const auto isLinked = [](const sCONTROL_PARAM& param) { return !param.GetLinkGroups().empty(); };
    if (std::ranges::none_of(m_Params, isLinked)) return;
    m_LinkGroups.reset(InstantiateSpecificLinkGroupSelf());
    if (!m_LinkGroups) return;
    AddSpecificLinkFuncs();
    m_LinkGroups->FinishCreate();
    m_LinkGroups->ConnectListener(this);
}

void cALGORITHM::ReCreateLinkGroupsInstance() {
    if (m_LinkGroups) m_LinkGroups->ConnectListener(nullptr);
    m_LinkGroups.reset();
    CreateLinkGroupsInstance();
}

KCLinkGroups* cALGORITHM::InstantiateSpecificLinkGroupSelf() {
    return new KCLinkGroups(m_Params, m_ActiveSetup);
}

void cALGORITHM::LinkParams(size_t id, bool isOrigin) {
    if (m_LinkGroups && GetParam(id)) m_LinkGroups->LinkParams(id, isOrigin);
}
void cALGORITHM::UpdateLinkGroupsLastValues(size_t id, EPluginSetup setup) {
    if (m_LinkGroups && GetParam(id)) m_LinkGroups->UpdateLastValues(id, setup);
}
void cALGORITHM::EqualizeAllAbsoluteControls(size_t id) {
    if (m_LinkGroups && GetParam(id)) m_LinkGroups->EqualizeAllAbsoluteControls(id);
}
bool cALGORITHM::IsLinkGroupEnabled(size_t id, int group) {
    return m_LinkGroups && GetParam(id) && m_LinkGroups->IsLinkGroupEnabled(id, group);
}
void cALGORITHM::SetNotifyOnLinkedParams(bool notify) {
    if (m_LinkGroups) m_LinkGroups->SetNotifyOnLinkedParams(notify);
}
bool cALGORITHM::GetNotifyOnLinkedParams() { return m_LinkGroups && m_LinkGroups->GetNotifyOnLinkedParams(); }

int cALGORITHM::OnLinkedParamValueModified(size_t id) {
    NotifyParamValue(id);
    return 0;
}
