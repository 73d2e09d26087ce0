#pragma once

#include "Params/ParamBase.h"
#include "Params/ParamExtension.h"

#include <cstdint>
#include <memory>
#include <vector>

class KCGraphDataBase;

namespace kvKelvoV13_1_0_186 {

/// A control as a parameter sees it. The key is the one under which the control registered: the index of its
/// registration.
class KELVO_API KCParamController {
public:
    virtual ~KCParamController() = default;
    virtual void UpdatePointer(size_t key) = 0;
    virtual void UpdateDisabledMode(size_t key) = 0;
    /// Only controls of a GUI are called.
    virtual bool IsGUIControl() const = 0;
};

/// Link groups that a parameter switches on and off.
struct ControlledLinkGroup {
    std::vector<int> groupNumbers;
    double linkEnabledValue = -1.0; ///< the parameter's real-world value at which the groups are linked
    KCFixedString<15> linkFunction;
};

/// One parameter of an instance: its value, and what ties it to controls, curves, extensions and link groups.
/// The instance serialises access. A copy has objects of its own; the controlled link groups stay behind.
class KELVO_API sCONTROL_PARAM : public KCParam_Base {
public:
    static constexpr size_t kNone = size_t(-1);

    sCONTROL_PARAM();
    sCONTROL_PARAM(const sCONTROL_PARAM& other);
    sCONTROL_PARAM(sCONTROL_PARAM&& other) noexcept;
    sCONTROL_PARAM& operator=(const sCONTROL_PARAM& other);
    sCONTROL_PARAM& operator=(sCONTROL_PARAM&& other) noexcept;
    ~sCONTROL_PARAM();

    /// Also the value's; lists and owned objects stay.
    void ResetMembers();

    /// Ignores a control that belongs to no GUI, and a pair that is there already.
    void AddController(int64_t key, KCParamController* control);
    /// -1 when the pair is not there.
    int RemoveController(int64_t key, KCParamController* control);
    bool ControllerExists(int64_t key, KCParamController* control) const;
    bool HasControllers() const { return !m_Controllers.empty(); }
    /// In the order in which they came; one that registered twice stands there twice.
    std::vector<KCParamController*> GetControllers() const;
    void UpdateControllers();
    /// A thread of the plug-in's own takes the instance's lock first: controls come and go under it.
    void UpdateDisabledMode(bool disabled, EPluginSetup setup);
    void HideControl(EPluginSetup setup) { UpdateDisabledMode(true, setup); }
    void ShowControl(EPluginSetup setup) { UpdateDisabledMode(false, setup); }

    /// Both setups, or one, get a copy of their own.
    void SetGraphDataObject(KCGraphDataBase& graph);
    void SetGraphDataObject(EPluginSetup setup, KCGraphDataBase& graph);
    KCGraphDataBase* GetGraphDataObject(EPluginSetup setup) const { return m_pGraphData[setup].get(); }
    void ClearGraphDataObject(EPluginSetup setup);
    void ClearGraphDataObject();
    void SwapGraphDataObject(EPluginSetup a, EPluginSetup b);
    /// Null and 0 without an object.
    void* GetGraph(EPluginSetup setup) const;
    size_t GetGraphSize(EPluginSetup setup) const;
    size_t GetGraphSizeInBytes(EPluginSetup setup) const;
    void ResizeGraph(unsigned int size);

    /// Both take ownership.
    void SetParamExtension(KCParamExtension* extension) { m_pExtension.reset(extension); }
    void SetParamExtensionData(EPluginSetup setup, KCParamExtension::Data* data);
    KCParamExtension* GetParamExtension() const { return m_pExtension.get(); }
    KCParamExtension::Data* GetParamExtensionData(EPluginSetup setup) const {
        return m_pExtensionData[setup].get();
    }

    void CopySetup(EPluginSetup from, EPluginSetup to);

    void SetMouseAccelerationValue(double acceleration) { m_dMouseAcceleration = acceleration; }
    /// Null leaves the present function.
    void SetMouseDeltaFunc(double (*function)(double delta));
    double DefaultMouseDelta(double delta) const;

    bool IsContinuousParamCyclic() const { return m_Flags.Test(eParamFlagCyclicContinuous); }
    bool IsDiscreteParamCyclic() const { return !m_Flags.Test(eParamFlagNotCyclic); }
    bool IsUnused() const { return m_Flags.Test(eParamFlagUnused); }
    void SetUnused(bool unused) { SetFlag(eParamFlagUnused, unused); }
    bool IsLab() const { return m_Flags.Test(eParamFlagLab); }
    void SetLab(bool lab) { SetFlag(eParamFlagLab, lab); }
    void GetCurrentImageIndexes(int& index, int& subIndex) const;
    void SetCurrentImageIndexes(int index, int subIndex);

    const std::vector<int>& GetLinkGroups() const { return m_LinkGroups; }
    void SetLinkGroups(const std::vector<int>& groups) { m_LinkGroups = groups; }
    const std::vector<ControlledLinkGroup>& GetControlledLinkGroups() const { return m_ControlledLinkGroups; }
    void SetControlledLinkGroups(const std::vector<ControlledLinkGroup>& groups) {
        m_ControlledLinkGroups = groups;
    }

    int m_lCurrentImageIndex, m_lCurrentImageSubIndex;
    std::unique_ptr<KCGraphDataBase> m_pGraphData[2];
    double m_dMouseAcceleration;
    double (*vfpMouseDeltaFunc)(double delta);
    double m_dOriginalDragState;     ///< the state before the drag; -1: no drag is going on
    double m_dOriginalDragRealWorld; ///< the value before the latest drag
    bool m_bDragFinished;            ///< until the update that follows the drag is done
    /// The control of a repeated sub-view that shows the parameter; kNone: none.
    size_t m_uiBatchIndex, m_uiControlIndex;
    std::vector<size_t> m_vSubViewIndexes;

private:
    struct KSController {
        KCParamController* m_Control;
        int64_t m_Key;
        bool operator==(const KSController&) const = default;
    };

    void copy_members(const sCONTROL_PARAM& other);
    template <class Call> void ForEachController(Call call) const;
    void SetFlag(EParamFlag flag, bool set) { set ? m_Flags.Set(flag) : m_Flags.Clear(flag); }

    std::unique_ptr<KCParamExtension> m_pExtension;
    std::unique_ptr<KCParamExtension::Data> m_pExtensionData[2];
    std::vector<KSController> m_Controllers;
    std::vector<int> m_LinkGroups;
    std::vector<ControlledLinkGroup> m_ControlledLinkGroups;
};

} // namespace kvKelvoV13_1_0_186
