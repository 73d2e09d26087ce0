#pragma once

#include "Params/Param.h"

#include <map>
#include <memory>
#include <vector>

namespace kvKelvoV13_1_0_186 {

class KCLinkGroups;

/// How a parameter follows another one of its group.
class KELVO_API KCLinkFuncInterface {
public:
    explicit KCLinkFuncInterface(KCLinkGroups& groups) : m_Groups(&groups) {}
    virtual ~KCLinkFuncInterface() = default;
    virtual bool AmIAbsolute() const { return false; }
    virtual void LinkFunc(size_t source, size_t target) = 0;

protected:
    KCLinkGroups* m_Groups;
};

/// The target takes the source's real-world value, and nobody is corrected.
class KELVO_API KCLinkAbsoluteImpl : public KCLinkFuncInterface {
public:
    using KCLinkFuncInterface::KCLinkFuncInterface;
    bool AmIAbsolute() const override { return true; }
    void LinkFunc(size_t source, size_t target) override;
};
/// The target's state moves by as much as the source's.
class KELVO_API KCLinkRelativeImpl : public KCLinkFuncInterface {
public:
    using KCLinkFuncInterface::KCLinkFuncInterface;
    void LinkFunc(size_t source, size_t target) override;
};
/// The target's state moves the other way.
class KELVO_API KCLinkReverseImpl : public KCLinkFuncInterface {
public:
    using KCLinkFuncInterface::KCLinkFuncInterface;
    void LinkFunc(size_t source, size_t target) override;
};

struct sLinkGroupInfo {
    bool enabled = true;
    bool alwaysActive = false; ///< links whatever its controlling parameter says
    std::vector<size_t> params;
    size_t controllingParam = sCONTROL_PARAM::kNone;
    double linkEnabledValue = 1.0; ///< of the controlling parameter
    KCLinkFuncInterface* linkFunction = nullptr;
    int groupNumber = 0;
};

/// Sets of parameters that move together, while another parameter switches them on. Used under the instance's
/// lock, always on the setup that is active at the moment.
class KELVO_API KCLinkGroups {
public:
    class KELVO_API Listener {
    public:
        virtual ~Listener() = default;
        /// A parameter was moved by its group.
        virtual int OnLinkedParamValueModified(size_t param) = 0;
    };

    /// Both must outlive this object.
    KCLinkGroups(std::vector<sCONTROL_PARAM>& params, const EPluginSetup& activeSetup);
    virtual ~KCLinkGroups();
    KCLinkGroups(const KCLinkGroups&) = delete;
    KCLinkGroups& operator=(const KCLinkGroups&) = delete;

    int FinishCreate();
    /// Takes ownership. A law that is replaced lives on, since groups may use it.
    void AddFunctionInMap(const KCFixedString<15>& name, KCLinkFuncInterface* law);
    void SetGroupInfo(int group, size_t controllingParam, double linkEnabledValue, KCLinkFuncInterface& law,
                      bool enabled, bool alwaysActive);
    /// An unknown name gives the group no law.
    void SetGroupInfo(int group, size_t controllingParam, double linkEnabledValue, KCFixedString<15>& lawName,
                      bool enabled, bool alwaysActive);
    void SetGroupState(int group, bool enabled) { m_LinkGroupInfo[group].enabled = enabled; }
    void SetGroupAlwaysActive(int group, bool active) { m_LinkGroupInfo[group].alwaysActive = active; }
    /// What the GUI doesn't show follows its group's shown members exactly.
    void AdjustLinkGroupsToCurrentGuiControls();
    void ConnectListener(Listener* listener) { m_Listener = listener; }
    void SetNotifyOnLinkedParams(bool notify) { m_NotifyOnLinkedParams = notify; }
    bool GetNotifyOnLinkedParams() const { return m_NotifyOnLinkedParams; }

    std::vector<sCONTROL_PARAM>& GetParams() const { return m_Params; }
    const EPluginSetup& GetAlgSetup() const { return m_AlgSetup; }
    std::map<int, sLinkGroupInfo>& GetLinkGroupInfo() { return m_LinkGroupInfo; }
    bool IsEmpty() const { return m_LinkGroupInfo.empty(); }
    const std::vector<int>& GetParamLinkGroups(size_t param) const { return m_Params[param].GetLinkGroups(); }
    const std::vector<ControlledLinkGroup>& GetParamControlledLinkGroups(size_t param) const {
        return m_Params[param].GetControlledLinkGroups();
    }
    bool IsLinkGroupEnabled(size_t param, int group) const;
    /// One of its groups is switched on.
    bool IsParamInLinkedMode(size_t param) const;

    // The values from which the next change is counted. Setup -1 is the active one.
    void InitLastValuesMap();
    void AtUpdateAlg() { InitLastValuesMap(); }
    void GetLastValues(size_t param, double& realWorld, double& state, EPluginSetup setup);
    void UpdateLastValues(size_t param, EPluginSetup setup);
    void CopyLastValuesToOtherSetup(EPluginSetup from, EPluginSetup to);

    virtual void InitLinkGroupsInfoMap();
    virtual void InitLinkGroupsPropertiesMapSelf() {}
    /// Spreads the present change of a parameter; each one moves once. `isOrigin` is false only where a moved
    /// parameter spreads the change further.
    virtual void LinkParams(size_t source, bool isOrigin);
    virtual void LinkAbsolute(size_t source, size_t target);
    virtual void LinkRelative(size_t source, size_t target) { LinkReverseOrRelative(source, target, false); }
    virtual void LinkReverse(size_t source, size_t target) { LinkReverseOrRelative(source, target, true); }
    virtual void LinkReverseOrRelative(size_t source, size_t target, bool reverse);
    virtual bool ShouldLinkParams(size_t controllingParam, double linkEnabledValue) const;
    /// Moves a parameter by the smallest change that any of them could make, so that they keep their
    /// distances.
    virtual void CorrectParamModifications(size_t param);
    virtual void InitFunctionsMapSelf() {}
    /// After a link was switched on: the members of its absolute groups become equal to the first.
    void EqualizeAllAbsoluteControls(size_t controllingParam);

    // For laws, while a change spreads.

    /// Also the state, when the scale can tell it.
    void SetRealWorld(size_t param, double realWorld);
    void CancelParamCorrection() { m_CorrectionEnabled = false; }
    /// The smallest change of a state so far.
    double GetMinDelta() const { return m_MinDelta; }
    void SetMinDelta(double delta) { m_MinDelta = delta; }
    std::map<size_t, bool>& GetWhichParamWasUpdated() { return m_ParamUpdatedMap; }
    void ResetParamUpdatedMap();

protected:
    void InitAtFirstCall(size_t source);

private:
    struct KSLastValues {
        double realWorld[2] = {};
        double state[2] = {};
    };

    void InitFunctionsMap();
    KCLinkFuncInterface* FindLaw(const KCFixedString<15>& name) const;
    void SetGroupInfo(int group, size_t controllingParam, double linkEnabledValue, KCLinkFuncInterface* law,
                      bool enabled, bool alwaysActive);
    bool IsLinking(const sLinkGroupInfo&) const;
    /// All that haven't moved in this pass.
    void MoveMembers(const sLinkGroupInfo& info, size_t source);
    void FinishPass(size_t source);
    void ResetLinkedParam(size_t param);
    void ResetMinDelta(size_t param);
    void SetState(size_t param, double state);
    double LastState(size_t param) { return m_LastValues[param].state[m_AlgSetup]; }

    std::map<size_t, KSLastValues> m_LastValues;
    bool m_InfoMapInitialised = false;
    bool m_CorrectionEnabled = true;
    std::vector<sCONTROL_PARAM>& m_Params;
    const EPluginSetup& m_AlgSetup;
    std::map<int, sLinkGroupInfo> m_LinkGroupInfo;
    std::map<size_t, bool> m_ParamUpdatedMap;
    std::map<KCFixedString<15>, KCLinkFuncInterface*> m_FunctionsMap;
    std::vector<std::unique_ptr<KCLinkFuncInterface>> m_Laws; ///< all that were ever entered
    double m_MinDelta = 0;
    std::vector<size_t> m_ModifiedParams; ///< by the pass under way, its source first
    Listener* m_Listener = nullptr;
    bool m_NotifyOnLinkedParams = false;
};

} // namespace kvKelvoV13_1_0_186
