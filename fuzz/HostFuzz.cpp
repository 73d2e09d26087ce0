/*
 * Looks for deadlocks and crashes by letting several threads use two plug-in instances at once.
 * Play() makes the instances, starts host threads that keep calling functions drawn from one
 * table, and meanwhile lets the main thread operate the windows. Two kinds of locks meet here: the
 * host's g_Automation, which Playback() holds while it sets values, and the lock of an instance.
 * Hear() and User wait for the first through AwaitPlayback(), which aborts with a message if that
 * takes too long. main() repeats such rounds with new seeds until its time is up.
 */
#include "../examples/host/GUIEvents.h"
#include "Algorithm/SuiteAlgorithm.h"
#include "Automation/AutomationControl.h"
#include "Automation/AutomationInfo.h"
#include "Automation/HostRequestRecord.h"
#include "Automation/HostRequests.h"
#include "Automation/MidiEvent.h"
#include "Automation/PluginInfo.h"
#include "Automation/PluginRedisReporter.h"
#include "Drawing/GraphData.h"
#include "GUI/Frame/StandardGUISubViews.h"
#include "GraphicStream/ToSVG.h"
#include "GraphicStream/Writer.h"
#include "Platform/input.h"
#include "Platform/menus.h"
#include "Platform/user.h"
#include "PluginView/PluginView.h"
#include "Presets/PresetsManager.h"
#include "XML/Element.h"
#include "support/RedisServer.h"
#include "support/TestPlugin.h"

#include <chrono>
#include <climits>
#include <cstdio>
#include <mutex>
#include <optional>
#include <random>
#include <thread>

namespace {

/// Chance of this thread.
thread_local std::minstd_rand t_Chance;

// The count must be above zero, as it is the divisor. The result is 0 to count - 1, drawn from the
// calling thread's own generator, so no lock is needed.
int Below(int count) { return int(t_Chance() % unsigned(count)); }
// Both ends, 0 and 1000, can come up.
double State() { return Below(1001); }
bool Maybe() { return Below(2); }
template <size_t N> const char* Pick(const char* const (&words)[N]) { return words[Below(N)]; }
uint32_t FourCC(const char* code) { return uint32_t(KCFourCC(code)); }

// The order of the parameters must match the enumeration below. Gain and Envelope are in link
// group 1, and Solo is what switches that group's linking on, with the value 1, so setting one
// parameter may move another.
constexpr const char* kParams = R"(<P>
    <Parameter Name="Gain"><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum><Resolution>0.1</Resolution>
        </Scale><DisplayFunction>DisplayFloat1</DisplayFunction><LinkGroups>1</LinkGroups></Parameter>
    <Parameter Name="Mode"><Scale><ScaleType>toggle</ScaleType><Resolution>3</Resolution></Scale></Parameter>
    <Parameter Name="Solo"><Scale><ScaleType>toggle</ScaleType><Resolution>2</Resolution></Scale>
        <LinkGroupsThisParamControls><Group><GroupNumbers>1</GroupNumbers><LinkEnabledValue>1</LinkEnabledValue>
        <LinkFunction>Relative</LinkFunction></Group></LinkGroupsThisParamControls></Parameter>
    <Parameter Name="Curve"><Scale><Minimum>20</Minimum><Maximum>20000</Maximum><ScaleType>logarithmic</ScaleType>
        </Scale><DrawClass Type="DrawLineStripShort"><DataSize>201</DataSize></DrawClass></Parameter>
    <Parameter Name="Envelope"><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum></Scale>
        <LinkGroups>1</LinkGroups>
        <ExtensionClass Type="DynamicMarkers"><TemplateControl Name="Dot"/></ExtensionClass></Parameter>
    <Parameter Name="Skin"><Scale><ScaleType>toggle</ScaleType><Resolution>2</Resolution></Scale></Parameter>
    <Parameter Name="Choice"><Scale><ScaleType>linear</ScaleType><Minimum>-1</Minimum><Maximum>1</Maximum>
        <Resolution>1</Resolution></Scale></Parameter></P>)";
// Indices into the list above. kChoice has to stay last, because the number of parameters is
// derived from it: 6 + 1 = 7.
enum : size_t { kGain, kMode, kSolo, kCurve, kEnvelope, kSkin, kChoice };
constexpr int kNumParams = kChoice + 1;

// The name serves twice, for the control and for the parameter it is bound to, so it must be one
// from kParams. Controls are 80 wide and start at 20, right below the toolbar, so callers place
// them side by side in steps of 80.
std::string Control(const char* name, const char* type, int left, const char* gesture,
                    const char* more = "<TextWin Type='Value'/>") {
    return std::string("<cCONTROLLER Name='") + name + "'><ControlRect left='" + std::to_string(left) +
           "' top='20' width='80' height='90'/><Class Type='" + type +
           "'><MenuItemList><MenuItem>Off</MenuItem><MenuItem>On</MenuItem></MenuItemList></Class>"
           "<MaxSelection>3</MaxSelection><Flags><Automatable/><CanAttachToMIDI/><ReciveTextEntery/></Flags>"
           "<ParameterList><Param Name='" +
           name + "' UpdateGraphics='true' LeadParam='true'><RegisterType>" + gesture + "</RegisterType>" +
           more + "</Param></ParameterList></cCONTROLLER>";
}
// Lays out ten toolbar buttons and six controls in a view of 500 by 120; Window uses the same size
// for its view and for its mouse positions. Choice gets no control of its own. The sub-view with
// two "Band" knobs lies over the toolbar once it is added, so a click there can meet either.
std::string Description() {
    std::string text = "<GUITree version='4'><ViewRect_List><Rect left='0' top='0' width='500' height='120'/>"
                       "</ViewRect_List><ToolBarControl_List>";
    int left = 0;
    for (const char* type :
         {"Copy", "NextPreset", "Preset", "PrevPreset", "Redo", "Reset", "Save", "Skins", "Switch", "Undo"})
        text += std::string("<ToolButton type='") + type + "'><ControlRect left='" +
                std::to_string(std::exchange(left, left + 20)) +
                "' width='20' height='20'/><TextWin/></ToolButton>";
    return text + "</ToolBarControl_List><Control_List>" + Control("Gain", "TextKnob", 0, "MouseVertical") +
           Control("Mode", "Popup", 80, "PopUp") + Control("Solo", "RadioButton", 160, "OnOff") +
           Control("Curve", "Graph", 240, "MouseHorizontal", "<ParamDependantGraphWin/>") +
           Control("Envelope", "ZoomVerticesGraph", 320, "Vertices") +
           Control("Skin", "RadioButton", 400, "OnOff") +
           "</Control_List><Control_Template_List><cCONTROLLER Name='Dot'><Class Type='Marker'/>"
           "</cCONTROLLER><cCONTROLLER Name='Band'><Class Type='TextKnob'/><ParameterList><Param Name='Gain' "
           "UpdateGraphics='true'/></ParameterList></cCONTROLLER></Control_Template_List><SubViewRect_List>"
           "<SubViewRect><Rect left='0' width='200' height='20'/><Control_Template_Batch_Data Name='Band' "
           "Num='2'/></SubViewRect></SubViewRect_List><Control_Template_Batch_List><Control_Template_Batch "
           "Name='Band' width='50' height='20'><Control_Template_Data Name='Band'/></Control_Template_Batch>"
           "</Control_Template_Batch_List></GUITree>";
}

/// Its other skin replaces the knob, which may be held.
constexpr const char* kSkins = R"(<Skins><Skin Name="Expand" FatherName="Default"><Control_List>
    <cCONTROLLER Name="Gain"><Class Type="Slider"/></cCONTROLLER></Control_List></Skin></Skins>)";

// Adds the same two overrides to whichever base it is given, so that the plain plug-in and the
// suite both name Curve as their graph and both get a GUI that can hold sub-views, which
// Window::Step() adds and removes.
template <class Base> struct Plugin : Base {
    using Base::Base;
    size_t GetEqGraphParam() override { return kCurve; }
    CStandardGUI_X* CreateGUI(KTResContainerType*& container, const char* name) override {
        return new X_CStandardGUI_SubViews(container, name);
    }
};
/// Its button "Skin" may move "Solo", by which its channels are linked.
struct Suite : SuiteChildrenBaseAlg {
    using SuiteChildrenBaseAlg::SuiteChildrenBaseAlg;
    // The same parameter serves as both skin parameters, so one button drives both roles.
    size_t GetSkinParamID() override { return kSkin; }
    size_t GetBucketSkinParamID() override { return kSkin; }
    size_t GetLinkParamID() override { return kSolo; }
    size_t GetLinkUserModifiedParamID() override { return kChoice; }
    size_t GetChannelModeParamID() override { return kMode; }
    // No parameter has this index: the conversion gives the largest size_t.
    size_t GetTrackNameParamID() override { return size_t(-1); }
    KTBuffers* UpdateAlgSelf() override { return nullptr; }
    KTBuffers* InitAlgSelf(bool) override { return nullptr; }
    bool GetInitialStatesSelf(char*) override { return true; }
};

// What a host may ask and set at any time

void Command(cALGORITHM& alg) {
    // Each entry is the inside of a command in braces, starting with its name. The values fit the
    // parameters, controls, presets and skins defined in this program, so a renamed parameter or
    // preset has to be changed here as well. Paths lead to /dev/null, so nothing of a preset is
    // kept on disk.
    constexpr const char* kCommands[] = {
        "load-preset, input: {type: FactoryPreset, name: A}",
        "load-preset, input: {path: /dev/null}",
        "get-current-preset",
        "save-preset, output: {path: /dev/null}",
        "report-params, sort-by: name",
        "report-params, mode: short",
        "set-controller-value, controller: 0, value: 500",
        "set-controller-value-by-name-state, control_name: Gain, state_value: 20",
        "set-controller-value-by-name-real-world, control_name: Mode, real_world_value: 2",
        "set-scaling-factor-for-gui, gui: Primary, scaling: 1.25",
        "reset-controller-value-by-name, controller: Gain",
        "change-active-setup, setup: Toggle",
        "record-undo",
        "report-controls, which: auto",
        "report-controls, which: gui, sort-by: name",
        "plugin-value, key: plugin_value:keys",
        "plugin-value, key: track_name",
        "plugin-value, key: 'GUI:control:realworld_to_state:0:9'",
        "plugin-value, key: GUI_System_ExecuteSwitch",
        "plugin-value, key: GUI_System_ExecuteCopy",
        "plugin-value, key: ShowAllHTMLs",
        "plugin-value, key: HideAllHTMLs",
        "deselect-all-controls",
        "copy-setup",
        "load-next-or-prev-preset, direction: prev",
        "get-selected-control",
        "set-selected-control, to-do: select, controller: 1",
        "set-selected-control, to-do: add-to-selected, controller: 2",
        "get-number-of-events",
        "get-graph-from-child-plugin, controller: 3, param: 3",
        "assign-mode, mode: true",
        "assign-mode, mode: false",
        "get-controlLocation-byIndex, input: {controllerIndex: 1}",
        "get-controlLocation-byName, input: {controllerName: Gain}",
        "set-skin, control_name: Mode, skin: Default",
        "set-skin, control_name: Mode, skin: Expand",
    };
    Utils::KCStMemObj answer;
    // For "report-params, mode: short" the text sent is "{command: report-params, mode: short}".
    // The answer is dropped; what counts is that asking works at any moment.
    alg.TextCommand((std::string("{command: ") + Pick(kCommands) + "}").c_str(), &answer);
}

void Request(cALGORITHM& alg) {
    using namespace KelvoAPI3Internal;
    // They share one signature, so a single set of arguments is prepared for whichever is drawn.
    // The comparisons with `ask` further down handle those that need a value or data of a certain
    // type.
    constexpr int (*kRequests[])(KTRequest&) = {
        GetAutomationControlIndexByName,
        GetAutomationRefCons,
        GetAutomationControlResetState,
        NotifyAutomation,
        NotifyAutomationAllParams,
        GetMIDIControlID,
        SetMIDIControlID,
        GetMIDIEventControls,
        GetPluginValue_c_str,
        GetPluginValue_double,
        SetPluginValue_bool,
        SetPluginValue_c_str,
        SetPluginValue_double,
        SetRedisKeyValue,
        SetNoiseRatio,
        TransportChange,
        UpdateHostTrackState,
        GetCurrentPresetInfoHack,
        SetCurrentPresetInfoHack,
        PreparePresetChunkHack,
        GetPresetCompatibleSubComps,
    };
    // Instance, header and request live on this stack and are linked by plain pointers, so they
    // serve for this one call.
    PluginInstance instance;
    instance.m_Algorithm = &alg;
    KSAPI3CallHeader header;
    header.m_Instance = &instance;
    KTRequest request;
    request.m_Header = &header;
    // Holds the fields for the various requests at once. The control index goes up to 7, one past
    // the last parameter, while the parameter index stays within 0 to 6.
    request.m_Request["params"] = {{"control_name", "Gain"},
                                   {"control_index", Below(kNumParams + 1)},
                                   {"param_index", Below(kNumParams)},
                                   {"midi_control_id", Below(3)},
                                   {"key", "a value"},
                                   {"noise_ratio", State() / 1000},
                                   {"playing", Maybe()},
                                   {"recording", Maybe()},
                                   {"cycle_active", Maybe()},
                                   {"loop_start_samples", 0},
                                   {"loop_end_samples", 9},
                                   {"monitoring", Maybe()},
                                   {"get_specific_chunk", Maybe()},
                                   {"is_midi", Maybe()}};
    const auto ask = kRequests[Below(std::size(kRequests))];
    // The type has to suit the request: a bool or a number for the two setters that take these,
    // and a text for the others.
    request.m_Request["params"]["value"] = ask == SetPluginValue_bool     ? nlohmann::json(Maybe())
                                           : ask == SetPluginValue_double ? nlohmann::json(State())
                                                                          : nlohmann::json("text");
    kvMIDI::KelvoMidiEvent event;
    Preset::CPresetInfo preset;
    // The pointer has no type of its own, so its target is chosen to match the request: an event
    // for the MIDI one, a preset's description for the two that get or set that, and null
    // otherwise. A request that is added above and uses m_Data needs a branch here.
    header.m_Data = ask == GetMIDIEventControls ? static_cast<void*>(&event)
                    : ask == GetCurrentPresetInfoHack || ask == SetCurrentPresetInfoHack ? &preset
                                                                                         : nullptr;
    ask(request);
}

/// The selectors that need no window.
void Info(cALGORITHM& alg) {
    PluginInstance instance;
    instance.m_Algorithm = &alg;
    // Turns the selector into its number and passes the value on. The default argument is
    // evaluated at each call, so a call that leaves it out gets a newly drawn parameter index.
    // Whatever is written back into `value` is lost with the lambda.
    const auto ask = [&](auto get, auto value, const char* selector, int64_t extra = Below(kNumParams)) {
        get(instance, FourCC(selector), value, extra);
    };
    switch (Below(16)) {
    case 0: return ask(GetPluginInfo_bool, false, Pick({"isml", "iStT", "susp", "issm", "pact", "byps"}), 0);
    case 1:
        return ask(GetPluginInfo_double, State(),
                   Pick({"pnst", "prfs", "psfr", "prwv", "crfs", "csfr", "MRst"}));
    case 2: return ask(GetPluginInfo_int32_t, 0, Pick({"gncf", "dlay", "aois", "CLfM", "nTGs", "TsCO"}));
    case 3: return ask(GetPluginInfo_size_t, size_t(0), Pick({"cais", "FcPC", "LPrm"}));
    // Here the extra number carries the address of a name, not an index, which is why this
    // selector isn't in the list of the case before.
    case 4: return ask(GetPluginInfo_size_t, size_t(0), Pick({"pifn"}), int64_t("Gain"));
    case 5: return ask(GetPluginInfo_uint32_t, 0u, Pick({"cont", "Metr", "Orrt"}));
    case 6: {
        KCFixedString<127> text;
        GetPluginInfo_KCFixedString(instance, FourCC(Pick({"sAlN", "sAlL", "algT", "cost", "FcPN", "sPTP"})),
                                    text, Below(kNumParams));
        return;
    }
    case 7: {
        Utils::KCStMemObj data;
        GetPluginInfo_KCStMemObj(instance, FourCC(Pick({"AlgR", "daef", "pcat", "pcmX"})), data, 0);
        return;
    }
    case 8:
    // Has two of the sixteen numbers, so it is drawn twice as often as the others.
    case 9: {
        ControllerAutomationInfoVer11 info;
        // Reaches 7, so an index past the last parameter is asked for as well.
        info.m_ControlIndex = Below(kNumParams + 1);
        GetPluginInfo_struct(instance, FourCC("caui"), &info, 0);
        return;
    }
    case 10: return ask(SetPluginInfo_bool, Maybe(), Pick({"hufp", "nlpc", "rsip", "spcl", "stsm"}));
    case 11: return ask(SetPluginInfo_c_str, "text", Pick({"dskn", "sacs", "lfps"}));
    case 12: return ask(SetPluginInfo_double, 90.0, Pick({"temp", "raba"}));
    case 13: return ask(SetPluginInfo_int32_t, 5, "sdly");
    case 14: return ask(SetPluginInfo_size_t, size_t(0), "lfpi");
    default: return ask(SetPluginInfo_uint32_t, 0u, "side");
    }
}

/// The host's project, taken and given back.
void Project(cALGORITHM& alg) {
    Utils::KCStMemObj chunk;
    constexpr unsigned kWhole = 0x58507374; // "XPst"
    // Half of the successful reads end here, so the host sometimes just saves. A result other than
    // 0 means that there is nothing to give back.
    if (alg.GetChunk(kWhole, chunk, Maybe()) != 0 || Maybe()) return;
    // Passes on the chunk's own memory without a copy, so the chunk must live until the call
    // returns. Other threads may have changed the instance since it was read, which then goes back
    // to the older state.
    alg.SetChunk(kWhole, Utils::KCStConstMemObj(chunk.GetPtr(), chunk.GetPtrSize()));
}

void Presets(cALGORITHM& alg) {
    Preset::CPresetsManager* manager = alg.GetPresetsManager();
    if (!manager) return;
    const CPublicAlg handle(&alg);
    // A and B are in the factory file that Create() writes, and C is not, so names that can't be
    // found are tried too.
    const char* const name = Pick({"A", "B", "C"});
    switch (Below(13)) {
    case 0: manager->SaveMenu_SaveAsUserMenuPreset(handle); return;
    case 1: manager->SaveMenu_SaveActiveSetup(handle); return;
    case 2: manager->SaveAsDefaultPreset(handle, "", ""); return;
    case 3: manager->LoadDefaultPreset(handle); return;
    case 4: manager->LoadUserMenuPresetToPluginByName(handle, name); return;
    case 5: manager->LoadPresetFromCurrentPresetSection(handle, Maybe()); return;
    case 6: manager->RenewUserMenuPresets(handle); return;
    case 7: manager->GetCurrentHeader(); return;
    case 8:
        manager->AddPresetToFile(handle, name, Preset::eCategoryUser, true, nullptr, Maybe(), FM::KCStPath());
        return;
    case 9: manager->RemovePresetFromFile(handle, name, FM::KCStPath(), Preset::eCategoryUser); return;
    case 10:
        // The new name is drawn separately and may equal the old one or that of another preset.
        manager->RenamePresetInFile(handle, name, FM::KCStPath(), Preset::eCategoryUser,
                                    Pick({"A", "B", "C"}), Maybe());
        return;
    case 11: {
        const FM::KCStPath factory = manager->GetFactoryPresetsFile();
        manager->ReadFactoryPresetFromFile(handle, factory.GetPathString().c_str(), true, false);
        return;
    }
    default: manager->SaveMenu_CopyPreset(handle); return;
    }
}

void Curve(cALGORITHM& alg) {
    const float frequencies[] = {100, 200, 300};
    // Must have room for as many levels as there are frequencies, since the call is told just one
    // count.
    float levels[3];
    alg.GetEqCurveData(frequencies, 3, levels);
    alg.GetParamGraphSize(kCurve);
    kvGS::KCGraphicStreamBinaryWriter writer;
    alg.GetGraphDataAsGraphicStream(writer);
}

/// The host records and plays automation under this lock.
std::recursive_mutex g_Automation;
// Tells AwaitPlayback() whose values were played last. It is atomic because it is read without the
// lock, and it isn't reset after playback, so it serves for the diagnosis and not as a sign that
// playback is going on.
std::atomic<cALGORITHM*> g_Played = nullptr;

// Keeps the host's lock over twenty changes, so the order here is the host's lock first and
// whatever the instance locks second. A thread that holds the instance and then waits for the host
// closes the circle, which is what AwaitPlayback() finds. The mutex is recursive because a change
// may call Hear() on this same thread, which takes it again.
void Playback(cALGORITHM& alg) {
    const std::lock_guard guard(g_Automation);
    g_Played = &alg;
    for (int i = 0; i < 20; ++i) alg.SetControllerValue(unsigned(Below(kNumParams)), State());
}

// Waits until the host's lock could be had and gives it back at once; the caller doesn't own it
// afterwards. It polls instead of blocking, so that a freeze can be noticed and told.
void AwaitPlayback() {
    for (int ms = 0; !g_Automation.try_lock(); ++ms, kvThread::sleep_milliseconds(1)) {
        // After 20,000 tries, a millisecond apart, it asks whether this thread itself holds the
        // instance being played. If so, it can't get any further and aborts. If not, it goes on to
        // 40,000 tries, which gives the guilty thread time to report itself first, and then blames
        // another one.
        const bool isOwn = ms > 20'000 && g_Played.load()->IsLockedByMe();
        if (!isOwn && ms < 40'000) continue; // who has locked the instance tells more
        std::fprintf(stderr,
                     "\nFrozen: a thread waits until the host has played automation, and the host for "
                     "an instance that %s has locked.\n",
                     isOwn ? "the thread itself" : "another one");
        std::abort();
    }
    g_Automation.unlock();
}

/// What an instance tells the host. Values come under its lock, for which the host may be waiting: then they
/// aren't recorded.
void Hear(const FakeHost::Entry& call) {
    using namespace KPAPI_PROCESS_MEMORY;
    // Touches and releases have to be recorded, so they wait. If the instance sends one while it
    // holds its own lock and the host is playing to it, both stand still and the wait aborts.
    if (call.operation == eHostAutomationTouch || call.operation == eHostAutomationRelease)
        AwaitPlayback();
    else if (call.operation == eHostAutomationValue && g_Automation.try_lock())
        g_Automation.unlock();
}

void Automation(cALGORITHM& alg) {
    // Goes up to 7, one past the last parameter, so the calls below also get an index beyond it.
    const int control = Below(kNumParams + 1);
    KCFixedString<127> text;
    double state = State();
    switch (Below(14)) {
    case 0: alg.NotifyAutomation(size_t(Below(kNumParams))); return;
    case 1: alg.NotifyAutomationAllParams(); return;
    case 2: alg.TouchAllPararms(), alg.ReleaseAllParams(); return;
    case 3: alg.GetAutomationControlByLeadParamID(size_t(control)); return;
    case 4: alg.GetControlState(control, state); return;
    case 5: alg.TranslateController(unsigned(control), state, text); return;
    case 6: alg.TranslateTextToControlState(control, "50", state, nullptr); return;
    case 7: alg.SetAutomatableControlStr("text", control); return;
    case 8: alg.SetControlHighlightInfo(unsigned(control), "Primary", Maybe(), Maybe()); return;
    case 9: alg.SyncronizeMidiGroup(Maybe(), 0, Below(3), Below(3)); return;
    case 10: alg.UpdateControlsFromParams(eSetupActive); return;
    case 11: {
        // In MIDI, 0xB0 is a control change on the first channel; here it is controller 1 with a
        // value of 0 to 127.
        const unsigned char data[] = {0xB0, 1, (unsigned char)(Below(128)), 0};
        kvMIDI::KelvoMidiEvent event(0, 0, kvMIDI::KelvoMidiEvent::eControlChange, 1, data, nullptr);
        alg.MidiProcessInput(event);
        return;
    }
    // Takes the two numbers left over, 12 and 13, so setting a value is twice as likely as any
    // single case above.
    default: alg.SetControllerValue(unsigned(control), state); return;
    }
}

// For functions that return a chain of buffers: it has to be sent, which also frees it. The chain
// must not be used again.
void Send(cALGORITHM& alg, KTBuffers* chain) {
    alg.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
}

void Settings(cALGORITHM& alg) {
    // The cases that return through Send() get a chain back from the instance; the others have
    // nothing to pass on.
    switch (Below(15)) {
    case 0: return Send(alg, alg.SetBypass(Maybe()));
    case 1: alg.SetMute(Maybe()); return;
    case 2: alg.SetDelay(Below(9)); return;
    case 3: alg.ChangeSampleRate(Maybe() ? 44100 : 48000); return;
    case 4: alg.SetTrackName("track_name", Pick({"Bass", "Voice"})); return;
    case 5: return Send(alg, alg.ResetAudioBuffers());
    case 6: alg.UpdateDSPCoefs(true); return;
    case 7: return Send(alg, alg.UpdateAlg());
    case 8: alg.ToggleActiveSetup(eSetupActive); return;
    case 9: alg.ChangeActiveSetup(Maybe() ? eSetupA : eSetupB); return;
    case 10: alg.CopySetup(); return;
    case 11: alg.SetSetupName(KCFixedString<127>("A"), eSetupActive); return;
    case 12: alg.SetPresetModified(Maybe()); return;
    case 13: alg.SetDefaultSkin(Pick({"Default", "Expand"})); return;
    default: return Send(alg, alg.UpdateParamState(size_t(Below(kNumParams)), State(), Maybe()));
    }
}

// The same key "a value" is read and written here and by Request(), with texts of different
// lengths, so a reader on one thread can meet a writer on another.
void Values(cALGORITHM& alg) {
    KCFixedString<511> text;
    Utils::KCStMemObj all;
    switch (Below(5)) {
    case 0: alg.GetAllPluginValues(all); return;
    case 1: alg.GetPluginValueStr(Pick({"track_name", "samplerate", "a value"}), text); return;
    case 2: alg.SetPluginValueStr("track_volume", "0.5"); return;
    case 3: alg.SetPluginValue_c_str("a value", Pick({"short", "not so short"})); return;
    default: alg.GetPluginValue_c_str("a value", ""); return;
    }
}

/// To the other instance.
void Message(cALGORITHM& alg) {
    char data[] = "news";
    // The size includes the terminating zero, so five bytes are sent. Both instances have
    // registered as listeners in Side's constructor, so there is someone to receive them.
    alg.SendAsyncMessageToInstances("ofPI", "news", data, sizeof data, Maybe(), Maybe());
}

// The window, and whoever sits before it

class Window {
public:
    // Opens nothing; the first Step() does. Both references must outlive the window, as Close()
    // still needs the instance.
    Window(cALGORITHM& alg, KTResContainerType*& container) : m_Alg(alg), m_Container(container) {}
    ~Window() { Close(); }

    // Does one thing per call. Without a view it opens one, so below that line the GUI "Primary"
    // exists and can be used without a check.
    void Step() {
        if (!m_View) return Open();
        const platform::point at{Below(500), Below(120)};
        using enum platform::mouse_kind;
        // Presses and releases are drawn independently, so a button may stay down over many steps,
        // during which the window may close or a skin may replace the held control. Moves take the
        // four numbers from 14 to 17 and are the most frequent.
        switch (Below(18)) {
        case 0: return Close();
        case 1:
        case 2: return platform::mouse(nullptr, down, at, platform::button::left);
        case 3:
        case 4: return platform::mouse(nullptr, up, at, platform::button::left);
        case 5:
            return Maybe() ? platform::wheel(nullptr, Maybe() ? 120 : -120)
                           : platform::mouse(nullptr, double_click, at, platform::button::left);
        case 6: return Press();
        case 7: return void(m_Alg.DoIdle(3));
        case 8: return Draw();
        case 9: return m_Alg.GetGUIPtr("Primary")->System_ExecuteOpenHtmlView(0, {}, {});
        case 10: return void(m_Alg.HideAllHTMLs());
        case 11: return void(m_Alg.GetGUIPtr("Primary")->AddSubViewControls({0}));
        case 12: return void(m_Alg.GetGUIPtr("Primary")->RemoveSubViewControls({0}));
        case 13: return AskFromPage();
        default: return platform::mouse(nullptr, move, at);
        }
    }

    void Close() {
        // The member is cleared first, because disposing may run a menu or a dialog whose user
        // closes the window again; that nested call then returns at once. The GUI goes before the
        // view that shows it.
        KSPluginView* const view = std::exchange(m_View, nullptr);
        if (!view) return;
        m_Alg.DisposeGuiAndRemoveFromMap("Primary");
        PluginViewManager::DisposePluginView(view);
    }

private:
    /// What the preset browser asks for.
    void AskFromPage() {
        const char* const action =
            Pick({"selectedPreset", "onloadFinished", "loadDefaultPreset", "copyPreset", "pastePreset",
                  "save", "save as", "createPreferencesMenu", "openPresetFile", "closePresetFolder",
                  "GetPresetsLocationPerCategory", "openBrowseWindow"});
        const std::string menu =
            R"("is_browser_default":["NO"],"menu_items":["Save","Paste","Close folder"])";
        std::string reply;
        // The instance travels as a number, its address. The text is put together as one JSON
        // object, for "save" {"action":"save","is_browser_default":["NO"],...}, so `menu` is a
        // list of members without braces. Menu items are included for the action that opens a
        // menu.
        cALGORITHM::browser_local_search_entry(reinterpret_cast<int64_t>(&m_Alg),
                                               R"({"action":")" + std::string(action) + "\"," + menu + "}",
                                               reply);
    }
    static void Press() {
        // Moves between fields, confirms, cancels, steps a value and types a digit, which is
        // enough to edit the text of a control.
        constexpr int kKeys[] = {platform::keys::tab, platform::keys::enter, platform::keys::escape,
                                 platform::keys::up, '5'};
        const int key = kKeys[Below(std::size(kKeys))];
        platform::key(key, true);
        platform::key(key, false);
    }
    void Open() {
        KCResKey description("GUIXML", 1000);
        // The GUI has to exist before the view, whose events carry its pointer as user data, and
        // it can be activated only after the view has been created. The resource number is that of
        // the file written by Create().
        m_Alg.CreateGuiAndAddToMap(m_Container, description, "Primary");
        PluginViewManager::KCPluginViewCreateOptions options;
        options.size = {500, 120};
        options.eventHandler = PassEventToGUI;
        options.userData = m_Alg.GetGUIPtr("Primary");
        PluginViewManager::CreatePluginView(options, m_View);
        m_Alg.GetGUIPtr("Primary")->ActivateWindow(m_View);
    }
    void Draw() {
        kvGS::KCGraphicStreamBinaryWriter writer;
        m_Alg.GetGUIPtr("Primary")->GetDrawInstructions(writer);
        XML::CXMLElement picture;
        // Runs the instructions just written through the SVG converter, so a stream that is
        // incomplete or out of step is noticed here. The picture itself is dropped.
        kvGS::KCGraphicStreamToSVG(&picture).ExecStream(
            static_cast<char*>(writer.GetStreamMemObj().GetPtr()));
    }

    cALGORITHM& m_Alg;
    KTResContainerType*& m_Container;
    KSPluginView* m_View = nullptr;
};

/// While a menu or dialog is open, the host's windows show its automation, and he may close the window below.
struct User : platform::user {
    explicit User(Window& window) : m_Window(window) { platform::set_user(this); }
    ~User() override { platform::set_user(nullptr); }
    bool choose(platform::menu* menu, platform::point, platform::menu_choice& choice) override {
        // Comes before the items are counted, since it may close the window below; the loop then
        // counts the menu as it is afterwards.
        Interrupt();
        for (platform::menu_item item; menu && platform::count_items(menu) > 0; menu = item.sub_menu) {
            choice = {menu, Below(platform::count_items(menu))};
            // Cleared so that an item without a sub-menu ends the loop, even if the item before
            // had one. If a sub-menu turns out to be empty, the choice made one level up stands.
            item.sub_menu = nullptr;
            platform::read_item(menu, choice.position, item);
        }
        // Converts to false if the menu had no items at all and the choice was left as it came.
        return choice.in;
    }
    platform::answer message(const platform::message_request&) override {
        Interrupt();
        return Maybe() ? platform::answer::ok : platform::answer::cancel;
    }
    void act(platform::window* modal) override {
        // Half of the time the platform's default user deals with the dialog. Otherwise a text and
        // Enter are typed, a number or a name, to suit fields of either kind.
        if (Maybe()) return user::act(modal);
        platform::type(Maybe() ? "7\r" : "A\r");
        Interrupt();
    }

private:
    void Interrupt() {
        // A menu or dialog that is opened while the instance is locked would stop the host's
        // playback for as long as it is open. Waiting for playback here brings that to light.
        AwaitPlayback();
        // Dialogs may also be opened by the host's threads, but the window belongs to the thread
        // that created it, so just that one may close it. It does so in one of eight cases.
        if (std::this_thread::get_id() == m_Thread && Below(8) == 0) m_Window.Close();
    }

    Window& m_Window;
    const std::thread::id m_Thread = std::this_thread::get_id();
};

} // namespace

std::unique_ptr<cALGORITHM> Create(TestInstance& files, bool isSuite) {
    // The files come with a plug-in of their own, which isn't wanted here. The bundle is filled
    // before the new instance is made, so that its constructor can already read the files.
    files.plugin.reset();
    files.bundle.Write("GUIXML/1000.xml", Description());
    files.bundle.Write("Skin/1000.xml", kSkins);
    files.bundle.Write("Presets/1000.xml",
                       "<PresetXMLTree version='2'><Preset Name='A'><PresetData/></Preset>"
                       "<Preset Name='B'><PresetData/></Preset></PresetXMLTree>");
    if (isSuite) return std::make_unique<Plugin<Suite>>(files.info, files.container);
    return std::make_unique<Plugin<TestPlugin>>(files.info, files.container);
}

/// An instance with its window.
struct Side {
    // Must run on the thread that later steps the windows, because that is registered as the main
    // thread. `files` is declared before `plugin`, so it is ready when Create() uses it.
    Side(bool isSuite, bool isReported) : plugin(Create(files, isSuite)) {
        if (isReported) plugin->SetRedisReporter(&reporter.emplace(files.info, plugin.get()));
        files.Start(*plugin, kNumParams);
        // Set after the start, so what the instance tells while it starts isn't held up by the
        // playback lock.
        files.host.onOther = Hear;
        plugin->RegisterAsyncMessageListener(plugin.get());
        plugin->SetMainThreadRef(kvThread::GetCurrentThreadRef());
        plugin->SetPluginValue_bool("NotifyTouchReleaseOnPresetLoad", isSuite);
        // Gives each control a number of its own that starts at 1, so none has 0.
        for (int i = 0; i < int(plugin->GetNumAutomationControllers()); ++i)
            plugin->SetAutomationRefCons(i, 1, 1 + i);
    }
    ~Side() {
        // A control may still be held by the mouse. Closing the window has to release it, so the
        // check for touched controls comes after that and before the instance is disposed of.
        window.Close();
        for (unsigned i = 0; i < plugin->GetNumAutomationControllers(); ++i)
            if (plugin->GetAutomationControl(i)->GetTouched()) std::abort(); // it is automated for ever
        plugin->DisposeAdditionalGUIs();
        plugin->Dispose();
    }

    // The order matters: the plug-in is made from the files, and the window refers to both.
    // Destruction runs the other way, so the window goes first and the files last.
    TestInstance files{kParams};
    const std::unique_ptr<cALGORITHM> plugin;
    std::optional<KCPluginRedisReporter> reporter;
    Window window{*plugin, files.container};
};

/// Two instances, one of them of a suite, and threads of their host that ask and set whatever they may at any
/// time. Meanwhile the user plays with the windows, which open and close.
static void Play(unsigned seed) {
    // The plain plug-in reports to the Redis server in rounds with an odd seed; the suite doesn't
    // report at all.
    Side sides[] = {Side(false, seed % 2), Side(true, false)};
    // Made after the sides, so it is unregistered before their windows close. The user may close
    // the plain plug-in's window during a dialog, whichever instance has opened that.
    const User user(sides[0].window);
    constexpr int kThreads = 4;
    std::atomic<int> working = kThreads;
    std::atomic<bool> isOver = false;
    std::vector<std::thread> host;
    for (int i = 0; i < kThreads; ++i)
        host.emplace_back([&, own = seed + unsigned(i) + 1] {
            // The generator is per thread and would otherwise start the same way in each. The main
            // thread takes the seed itself and the host's threads the next four; `own` is worked
            // out at the capture, since `i` has moved on when the thread runs.
            t_Chance.seed(own);
            constexpr void (*kAsks[])(cALGORITHM&) = {Command,  Request,    Info,     Project, Presets, Curve,
                                                      Playback, Automation, Settings, Values,  Message};
            while (!isOver) kAsks[Below(std::size(kAsks))](*sides[Below(2)].plugin);
            // The last thing a thread does, so that at zero none of them can need the window's
            // thread any more.
            --working;
        });
    t_Chance.seed(seed);
    for (int i = 0; i < 500; ++i) {
        sides[Below(2)].window.Step();
        platform::run_pending();
    }
    // The threads stop after their current call. That call may need the main thread to handle an
    // event, so joining right away could wait for ever; events are run until the count is zero,
    // and then join() returns promptly.
    isOver = true;
    while (working > 0) platform::run_pending(); // some wait for the window's thread
    for (std::thread& thread : host) thread.join();
}

/// For ever, or for so many seconds. A round that doesn't end is a deadlock.
int main(int argc, char** argv) {
    // Has to come before the server and the instances, so that their temporary files land in
    // memory and the many rounds don't wear or wait for a disk.
    setenv("TMPDIR", "/dev/shm", 1);
    const RedisServer server;
    const auto begin = std::chrono::steady_clock::now();
    // An argument that isn't a number gives 0 and so no round at all. The limit is looked at
    // between rounds, so the last one is played to its end.
    const std::chrono::seconds limit(argc > 1 ? std::atoi(argv[1]) : INT_MAX);
    std::random_device seeds;
    for (int round = 1; std::chrono::steady_clock::now() - begin < limit; ++round) {
        std::printf("\rround %d", round);
        // There is no line break to push the text out, and after a freeze the number on the screen
        // should be that of the round that is stuck.
        std::fflush(stdout);
        Play(seeds());
    }
    std::puts("");
}
