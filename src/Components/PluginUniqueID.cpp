#include "Components/PluginUniqueID.h"

#include "Components/ComponentInfo.h"

namespace kvKelvoV13_1_0_186 {

KCPluginUniqueID::KCPluginUniqueID(const KelvoComponentInfo& info)
    : KCPluginUniqueID(info.componentSubType, info.vendorName, info.VST_class_ID, info.shortName) {}

bool KCPluginUniqueID::operator==(const KCPluginUniqueID& other) const {
    if (m_ComponentSubType != other.m_ComponentSubType || m_Vendor != other.m_Vendor) return false;
    return m_Vendor == KelvoVendorName || (m_Name == other.m_Name && m_VSTClassID == other.m_VSTClassID);
}

bool KCPluginUniqueID::operator<(const KCPluginUniqueID& other) const {
    if (m_ComponentSubType != other.m_ComponentSubType) return m_ComponentSubType < other.m_ComponentSubType;
    if (m_VSTClassID != other.m_VSTClassID) return m_VSTClassID < other.m_VSTClassID;
    if (const int order = m_Vendor.compare(other.m_Vendor)) return order < 0;
    return m_Name.compare(other.m_Name) < 0;
}

void KCPluginUniqueID::clear() {
    m_ComponentSubType = {};
    m_Vendor.clear();
    m_VSTClassID.clear();
    m_Name.clear();
}

} // namespace kvKelvoV13_1_0_186
