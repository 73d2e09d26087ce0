/*
 * Runs one plug-in whose state can be read off its coefficients, inside a fake host and, on
 * demand, a real window. SoundPlugin puts its parameter values and two sample counters for the
 * active setup into one coefficient buffer, and sends all of it on every change. SoundInstance
 * writes the bundle that describes the plug-in and its window, then starts it, saves and restores
 * it, and automates it. What reaches the host comes back by two ways: coefficients are read from
 * the host's memory, while automation values, touches and the side chain arrive through a
 * callback. A restart closes the window first and puts a new plug-in in the old one's place.
 */
#pragma once

#include "../examples/host/PluginWindow.cpp"
#include "Automation/AutomationControl.h"
#include "Components/ProcCodeDesc.h"
#include "Core/MemObj.h"
#include "FuzzBytes.h"
#include "GUI/Toolbar/ToolbarButton.h"
#include "Platform/input.h"
#include "Presets/PluginSpecific.h"
#include "Presets/PresetsManager.h"
#include "Presets/UndoAPI.h"
#include "support/TestPlugin.h"
#include "support/TestWindow.h"

#include <array>
#include <cmath>
#include <map>

/// A plug-in whose coefficients tell the whole sound: a number for each parameter, and for each sample that
/// it keeps itself.
class SoundPlugin : public TestPlugin {
public:
    using TestPlugin::TestPlugin;

    // The order is that of the list in Parameters(), because GetCoef() hands these numbers on as
    // parameter ids. The window's controls follow it too, from eGain to eLevel, and the factory
    // presets hold a value for each id below eMeter.
    enum KEParam : size_t {
        eGain,
        eTwin,
        eLink,
        eMode,
        eShared,
        eLength,
        eQuality,
        eView,
        eTrim,
        eLevel,
        eStep,
        eMeter,
        eNumParams
    };
    /// One comes with the parameters of a preset, the other one with the full preset alone.
    enum KESample : size_t { eWave, eNoise, eNumSamples };
    // 12 parameters and 2 samples make 14: coefficients 0 to 11 are the parameters, 12 is eWave
    // and 13 is eNoise.
    static constexpr size_t kNumCoefs = size_t(eNumParams) + eNumSamples;
    static constexpr float kBypassed = -1;

    /// By setup.
    std::array<std::array<int, eNumSamples>, 2> samples{};

    // Apart from the plain ones, each parameter carries one trait that changes how it is linked,
    // shared, undone, saved or shown, so a new trait needs a parameter of its own here, in KEParam
    // and, if it is to be dragged, in GetWindow().
    static std::string Parameters() {
        const auto param = [](const char* name, const char* scale, const char* more = "") {
            return std::string("<Parameter Name='") + name + "'><Scale>" + scale +
                   "</Scale><DisplayFunction>DisplayFloat2</DisplayFunction>" + more + "</Parameter>";
        };
        const char* const linear =
            "<ScaleType>linear</ScaleType><Maximum>100</Maximum><Resolution>0.1</Resolution>";
        const char* const steps = "<ScaleType>toggle</ScaleType><Resolution>4</Resolution>";
        // Gain and Twin join group 1, the one that Link controls: while Link is 1, they move
        // relative to each other.
        const char* const linked = "<LinkGroups>1</LinkGroups>";
        return "<P>" + param("Gain", linear, linked) + param("Twin", linear, linked) +
               param("Link", "<ScaleType>toggle</ScaleType><Resolution>2</Resolution>",
                     "<LinkGroupsThisParamControls><Group><GroupNumbers>1</GroupNumbers><LinkEnabledValue>1"
                     "</LinkEnabledValue><LinkFunction>Relative</LinkFunction></Group></"
                     "LinkGroupsThisParamControls>") +
               param("Mode", steps) + param("Shared", linear, "<Flags><SetupsCommon/></Flags>") +
               param("Length", linear, "<Flags><DontUpdateWhileDrag/></Flags>") +
               param("Quality", steps, "<Flags><DontUpdateWhileDrag/></Flags>") +
               param("View", linear, "<Flags><DontRecordUndo/></Flags>") +
               param("Trim", linear, "<Flags><DontSaveToPreset/></Flags>") + param("Level", linear) +
               param("Step", steps) + // which follows it
               param("Meter", linear, "<Flags><DisplayOnlyParam/></Flags>") + "</P>";
    }

    /// What the process code is to work with.
    float GetCoef(size_t coef) const {
        // Samples follow the parameters, so coefficient 13 reads samples[active][13 - 12], the
        // noise of the setup that is heard. The caller keeps `coef` below kNumCoefs.
        return coef < eNumParams ? float(GetParamRealWorld(coef))
                                 : float(samples[size_t(GetActiveSetup())][coef - eNumParams]);
    }

protected:
    // Converts everything anew, whatever has changed, so the buffer can't mix old and new values.
    // The pointer is to the first coefficient of the active setup, and the count covers all of
    // them.
    KTBuffers* Send() {
        for (size_t coef = 0; coef < kNumCoefs; ++coef) ConvertFracToCoefs(GetCoef(coef), int(coef));
        return PrepareCoefBuffer(0, kNumCoefs, GetPointerToCoef(GetActiveSetup(), 0), true);
    }
    // Linking comes before sending: a move of Gain may move Twin, and Send() reads both.
    KTBuffers* UpdateParamSelf(size_t id) override {
        SetParamToUpdateFlag(id, kRefreshDisplay);
        LinkParams(id, true);
        return Send();
    }
    KTBuffers* UpdateAlgSelf() override { return Send(); }
    KTBuffers* InitAlgSelf(bool) override { return Send(); }
    // Samples are covered as well as parameters, so a bypassed sound differs from a live one in
    // its sample coefficients, too.
    void SetBypassCoefsSelf() override {
        for (size_t coef = 0; coef < kNumCoefs; ++coef) ConvertFracToCoefsWithBypass(kBypassed, int(coef));
    }
    int FinishCreateSelf() override {
        SetNotifyOnLinkedParams(true);
        return 0;
    }

    // Its samples
    /// Its button in the bar takes the next one.
    void ActivatePluginSpecificToolBarSelf(const KCFixedStringBase& name) override {
        // Needs an open window, since the undo step is recorded through its GUI.
        CStandardGUI_X& gui = *GetGUIPtr("Primary");
        // The step begins before the counter changes, so that undo has the former state to go back
        // to.
        gui.BeginUndoStep();
        // Any name but "Noise" counts for the wave. Only the active setup's counter grows.
        ++samples[size_t(GetActiveSetup())][name == kTags[eNoise] ? eNoise : eWave];
        Broadcaster()->PresetModified(GetActiveSetup());
        // No parameter has moved, so the new number has to be pushed to the process code from
        // here.
        UpdateDSPCoefs(true);
        Undo::API::AddUndoEvent(gui.GetUndoManagerRef(), "Sample");
        gui.RecordUndo(Undo::eSkipIfEqual, Undo::eUndoEdit);
    }
    // Samples aren't parameters, so a copy between setups has to carry them itself.
    void CopySetupSelf(int from, int to) override { samples[size_t(to)] = samples[size_t(from)]; }
    int SaveToPresetSelf(Preset::CPresetInfo* preset, EPluginSetup setup) override {
        // Each counter is stored as decimal text under its index plus one: the wave has tag 1, the
        // noise tag 2. LoadFromPresetSelf() counts the same way. The preset gets the setup as it
        // was passed, while the array needs the absolute one.
        for (size_t i = 0; i < eNumSamples; ++i) {
            const std::string text = std::to_string(samples[size_t(GetAbsoluteSetup(setup))][i]);
            preset->AddPluginSpecifcData(text.data(), text.size(), KCFixedString<63>(kTags[i]), int(i) + 1,
                                         Preset::eBufferString, setup, Preset::eKeepEndianity);
        }
        // The wave alone gets this flag, which is the whole difference between the two samples.
        return preset->AddPluginSpecifcFlag(kTags[eWave], Preset::eLoadWithParams, setup);
    }
    int LoadFromPresetSelf(Preset::CPresetInfo* preset, EPluginSetup setup) override {
        for (size_t i = 0; i < eNumSamples; ++i) {
            KCFixedString<63> text;
            // A sample that the preset doesn't yield keeps its present number instead of falling
            // back to zero.
            if (preset->GetPluginSpecificData_Tag(int(i) + 1, text, setup) == 0)
                samples[size_t(GetAbsoluteSetup(setup))][i] = std::atoi(text.c_str());
        }
        return 0;
    }

private:
    // Indexed by KESample, so both must keep one order.
    static constexpr const char* kTags[] = {"Wave", "Noise"};
};

/// An instance of a plug-in with its host and, while that is open, its window.
class SoundInstance {
public:
    // Ten buttons and ten controls of 40 fill the width of 400. GetWindow() writes 400 and 100 out
    // once more, so a change here must be made there, too.
    static constexpr int kSize = 40, kWidth = 400, kHeight = 100;
    // The index is what GetButton() takes: 0 is "Undo", 7 and 8 are the two "PluginSpecific" ones,
    // 9 is "SideChain".
    static constexpr const char* kButtons[] = {"Undo",           "Redo",       "Switch", "Copy",
                                               "PrevPreset",     "NextPreset", "Preset", "PluginSpecific",
                                               "PluginSpecific", "SideChain"};

    /// `name`: the plug-in's. `top`: where its window is on the screen.
    SoundInstance(const char* name, int top)
        : m_Top(top), m_Files(SoundPlugin::Parameters(), Description(name)) {
        // The bundle has to be complete before Start() creates the plug-in at the end.
        m_Files.bundle.Write("GUIXML/1000.xml", GetWindow());
        m_Files.bundle.Write("Presets/1000.xml", GetFactoryPresets());
        const std::string module = m_Files.bundle.Path("/Contents/Win64").GetPathString().c_str();
        std::filesystem::create_directories(module);
        // Throws if the link exists already, so every instance needs a bundle folder of its own.
        std::filesystem::create_symlink("/proc/self/exe",
                                        module + "/X.dll"); // has its version and its dialogs
        // Set before the first start, so that nothing the plug-in tells its host meanwhile is
        // missed. It holds `this`, which is why an instance can't be copied.
        m_Files.host.onOther = [this](const FakeHost::Entry& call) { Hear(call); };
        Start({}, false);
    }
    ~SoundInstance() {
        Close();
        // m_Files is destroyed after m_Known, so a late call from the plug-in must not reach
        // Hear() any more. Closing comes first, as its calls still count.
        m_Files.host.onOther = nullptr;
    }
    SoundInstance(const SoundInstance&) = delete;

    // The cast holds because Start() puts nothing but a SoundPlugin there.
    SoundPlugin& operator*() const { return static_cast<SoundPlugin&>(*m_Files.plugin); }
    SoundPlugin* operator->() const { return &**this; }
    CPublicAlg GetAlg() const { return CPublicAlg(m_Files.plugin.get()); }
    Preset::CPresetsManager& GetPresets() const { return *m_Files.plugin->GetPresetsManager(); }

    // The host
    /// A new instance takes the place of this one. The bypass and the project, unless that is empty, come
    /// before it has started or afterwards.
    void Start(const std::string& project, bool early) {
        // The window works on the plug-in that is about to go.
        Close();
        // At the first start there is no plug-in to ask yet, and the bypass is off.
        const bool isBypassed = m_IsStarted && (*this)->GetBypass();
        if (m_Files.plugin) m_Files.plugin->Dispose();
        m_IsSideChainOn = false;
        for (size_t coef = 0; coef < SoundPlugin::kNumCoefs; ++coef) // of the new memory
            m_Files.host.SetWord(ProcessMemory::eCoefficients, int(coef), 0.f);
        // The new plug-in is built before the assignment destroys the old one, which has been
        // disposed of above but still exists for that moment.
        m_Files.plugin = std::make_unique<SoundPlugin>(m_Files.info, m_Files.container);
        m_Files.plugin->SetPluginValue_bool("NotifyTouchReleaseOnPresetLoad",
                                            (*this)->GetAlgName() == "Pads");
        m_Files.Start(SoundPlugin::kNumCoefs);
        // Each control gets its own index as reference, by which Hear() files the values that come
        // back.
        for (int control = 0; control < GetNumControls(); ++control)
            (*this)->SetAutomationRefCons(control, 1, control);
        const auto restore = [&] {
            (*this)->SetBypass(isBypassed);
            if (!project.empty()) Restore(project);
        };
        if (early) restore();
        (*this)->InitAlg(true);
        // Initialization has sent the coefficients already, so what is restored after it needs an
        // update of its own.
        if (!early) restore(), (*this)->UpdateDSPCoefs(true);
        AskForValues();
        m_IsStarted = true;
    }
    // The size goes along with the pointer, so zero bytes within the chunk survive.
    std::string Save() const {
        Utils::KCStMemObj project;
        (*this)->GetChunk(kWholeState, project, true);
        return {static_cast<const char*>(project.GetPtr()), size_t(project.GetPtrSize())};
    }
    int Restore(const std::string& project) const {
        return (*this)->SetChunk(kWholeState, Utils::KCStConstMemObj(project.data(), project.size()));
    }
    void Automate(int control, double state) {
        (*this)->SetControllerValue(unsigned(control), state);
        // All of them, not just this one: a linked control may have moved along.
        AskForValues();
    }
    void AskForValues() {
        for (int control = 0; control < GetNumControls(); ++control)
            (*this)->GetControlState(control, m_Known[control]);
    }
    int GetNumControls() const { return int((*this)->GetNumAutomationControllers()); }
    // Throws for a control that the host has never heard of.
    double GetKnown(int control) const { return m_Known.at(control); }
    // Taken from the host's memory, so it shows what was really sent, not what the plug-in holds
    // now.
    float GetHeard(size_t coef) { return m_Files.host.Word<float>(ProcessMemory::eCoefficients, int(coef)); }
    bool IsTouched() const { return m_NumTouches != 0; }
    bool IsSideChainOn() const { return m_IsSideChainOn; }

    // Its window
    void Open() {
        if (m_Shown) return;
        m_Host = std::make_unique<TestWindow>(platform::rect{0, m_Top, kWidth, m_Top + kHeight});
        m_Shown = std::make_unique<PluginWindow>(**this);
        m_Shown->Open(*m_Host);
    }
    void Close() {
        // The plug-in's window lives inside the host's, so it goes first.
        m_Shown.reset();
        m_Host.reset();
    }
    CStandardGUI_X* GetGUI() const { return m_Shown ? m_Shown->GetGUI() : nullptr; }
    platform::window* GetView() const { return m_Shown->GetNative(); }
    // The middle of a button in the bar, which is 20 high: button 7 is at 7 * 40 + 20 = 300.
    static platform::point GetButton(int button) { return {button * kSize + kSize / 2, 10}; }
    // Controls reach from 40 to 80, hence 60. This is good up to eLevel, at 380: eStep would be at
    // 420, beyond the window, and shares the control of eLevel instead.
    static platform::point GetKnob(int param) { return {param * kSize + kSize / 2, 60}; }
    std::string GetTitle() const {
        return GetGUI()->GetToolBarControl(KCFixedString<15>("Preset"))->GetCurrentText().c_str();
    }
    // Finds the control by the parameter's name, so it works for those that have a control of
    // their own, in an open window. The first registration is that of the lead parameter.
    std::string GetText(size_t param) const {
        const auto& registrations =
            GetGUI()->GetControlPtrByName((*this)->GetParamName(param).c_str())->GetParamRegDataVec();
        return registrations.front().GetValueWin()->GetText().c_str();
    }

private:
    static constexpr unsigned kWholeState = 0x58507374; // "XPst"

    // The type is the first four characters of the name, so a name needs at least four: "Pads"
    // gives 'Pads'.
    static std::string Description(const char* name) {
        return std::string("<A><cALGORITHM><AlgName>") + name + "</AlgName><AlgType>'" +
               std::string(name, 4) + "'</AlgType><UndoLevel>1000</UndoLevel></cALGORITHM></A>";
    }
    /// One plain, and one after which setup A is heard, wherever it was chosen.
    static std::string GetFactoryPresets() {
        const auto preset = [](const char* name, const char* header, const char* value) {
            std::string text = std::string("<Preset Name='") + name + "'><PresetHeader>" + header +
                               "</PresetHeader><PresetData><Parameters Type='RealWorld'>";
            // Eleven values, from eGain to eStep. The meter only displays, so it gets none. The
            // blank at the end of each value separates it from the next.
            for (size_t id = 0; id < SoundPlugin::eMeter; ++id) text += value;
            return text + "</Parameters></PresetData></Preset>";
        };
        return "<PresetXMLTree version='2'>" + preset("Plain", "", "1 ") +
               preset("Switches", "<ActiveSetup>SETUP_A</ActiveSetup>", "0 ") + "</PresetXMLTree>";
    }
    static std::string GetWindow() {
        const auto place = [](int left, int top, int height) {
            return "<ControlRect left='" + std::to_string(left) + "' top='" + std::to_string(top) +
                   "' width='" + std::to_string(kSize) + "' height='" + std::to_string(height) + "'/>";
        };
        std::string text =
            "<GUITree version='5'><ViewRect_List><Rect left='0' top='0' width='400' height='100'/>"
            "</ViewRect_List><ToolBarControl_List>";
        int left = 0;
        for (const char* button : kButtons)
            text += std::string("<ToolButton type='") + button + "'>" +
                    place(std::exchange(left, left + kSize), 0, 20) + "<TextWin/>" +
                    (left == 8 * kSize   ? "<TextString>Wave</TextString>"
                     : left == 9 * kSize ? "<TextString>Noise</TextString>"
                                         : "") +
                    "</ToolButton>";
        text += "</ToolBarControl_List><Control_List>";
        left = 0;
        // In the order of KEParam, which GetKnob() relies on. Level also moves Step, as a second
        // parameter of the same control.
        for (const char* name :
             {"Gain", "Twin", "Link", "Mode", "Shared", "Length", "Quality", "View", "Trim", "Level"}) {
            const std::string_view id = name;
            // These three have a toggle scale, so they react to a click, where the others follow a
            // vertical drag.
            const bool isButton = id == "Link" || id == "Mode" || id == "Quality";
            text += "<cCONTROLLER Name='" + std::string(id) + "'>" +
                    place(std::exchange(left, left + kSize), 40, kSize) + "<Class Type='" +
                    (isButton ? "Toggle" : "RotationKnob") +
                    "'/><MaxSelection>3</MaxSelection><Flags><Automatable/><ReciveTextEntery/></"
                    "Flags><ParameterList>"
                    "<Param Name='" +
                    std::string(id) + "' LeadParam='true' UpdateGraphics='true'><RegisterType>" +
                    (isButton ? "MouseDown" : "MouseVertical") +
                    "</RegisterType><TextWin Type='Value'/></Param>" +
                    (id == "Level" ? "<Param Name='Step'><RegisterType>MouseVertical</RegisterType></Param>"
                                   : "") +
                    "</ParameterList></cCONTROLLER>";
        }
        return text + "</Control_List></GUITree>";
    }

    void Hear(const FakeHost::Entry& call) {
        using namespace KPAPI_PROCESS_MEMORY;
        if (call.operation == eHostSideChain) m_IsSideChainOn = call.a;
        if (call.operation == eHostAutomationValue)
            m_Known[int(intptr_t(call.a))] = *static_cast<double*>(call.b);
        const bool isTouch = call.operation == eHostAutomationTouch;
        // From here on, only touches and releases are left.
        if (!isTouch && call.operation != eHostAutomationRelease) return;
        // Checked for releases as well as for touches.
        Expect(!(*this)->IsLockedByMe(), "the host hears of a touch under the instance's lock");
        // A count and not a flag, since linked controls can be held together: two touches and one
        // release still leave IsTouched() true.
        m_NumTouches += isTouch ? 1 : -1;
    }

    const int m_Top;
    // Declared before both windows, so it outlives them when the instance is destroyed.
    TestInstance m_Files;
    std::unique_ptr<TestWindow> m_Host;
    std::unique_ptr<PluginWindow> m_Shown;
    std::map<int, double> m_Known; ///< the host's values, by control
    int m_NumTouches = 0;
    bool m_IsStarted = false;
    bool m_IsSideChainOn = false; ///< as the host has heard
};
