#include "../examples/host/GUIEvents.h"
#include "Platform/input.h"
#include "Platform/menus.h"
#include "Platform/user.h"
#include "PluginView/PluginView.h"
#include "support/TestClock.h"
#include "support/TestGUI.h"

#include <map>

namespace {

/// The rest of the input; behind its end come zeros.
class KCBytes {
public:
    KCBytes(const uint8_t* data, size_t size) : m_Data(data), m_End(data + size) {}
    bool IsAtEnd() const { return m_Data == m_End; }
    int Next() { return IsAtEnd() ? 0 : *m_Data++; }
    int Below(int count) { return Next() % count; }
    template <size_t N> std::string Pick(const char* const (&words)[N]) { return words[Next() % N]; }

private:
    const uint8_t *m_Data, *const m_End;
};

constexpr const char* kTypes[] = {"Arc",
                                  "ArcMarker",
                                  "AutoTrim",
                                  "Bar",
                                  "BarMarker",
                                  "Button",
                                  "Box",
                                  "DigitDisplay",
                                  "DragHandle",
                                  "DynamicPopup",
                                  "Graph",
                                  "IncDec",
                                  "LRB",
                                  "MFTextKnob",
                                  "Marker",
                                  "PolygonVU",
                                  "MultipartVU",
                                  "Popup",
                                  "QuantizedSlider",
                                  "RadioButton",
                                  "Scrollbar",
                                  "RotationKnob",
                                  "RotationKnobModRings",
                                  "ScrollerButton",
                                  "Slider",
                                  "SliderModStripes",
                                  "Tab",
                                  "TextEntry",
                                  "TextKnob",
                                  "Toggle",
                                  "VU",
                                  "MultiThumbSlider",
                                  "ZoomVerticesGraph",
                                  "FixedStateToggleWithOff"};
constexpr const char* kButtons[] = {"Copy", "NextPreset", "PluginSpecific", "PrevPreset", "Redo", "Reset",
                                    "Save", "SideChain",  "Skins",          "Switch",     "Undo"};
constexpr const char* kGestures[] = {"MouseVertical",
                                     "MouseHorizontal",
                                     "MouseDown",
                                     "MouseUp",
                                     "MouseDrawVertical",
                                     "MouseDrawHorizontal",
                                     "AbsMouseDownVertical",
                                     "AbsMouseMoveHorizontal",
                                     "OptionReset",
                                     "OnOff",
                                     "PopUp",
                                     "RadioButton",
                                     "Vertices",
                                     "ZoomX",
                                     "ScrollY",
                                     "TouchPinchVertical",
                                     "DisplayOnly",
                                     "FixedState"};
constexpr const char* kFlags[] = {
    "Automatable", "CanAttachToMIDI",    "ForceMouseOver",       "HideWhenDisabled",
    "Hidden",      "IgnoreDisableMode",  "ReciveTextEntery",     "SetOppositeNextState",
    "Momentary",   "NoMouseUpAfterDrag", "SliderMouseTrackKnob", "MarkerSwitchOnClick"};
constexpr const char* kParams[] = {"Gain", "Mode", "Solo"};
constexpr const char* kParamXML = R"(<P><Parameter Name="Gain"><Scale><ScaleType>linear</ScaleType>
    <Maximum>100</Maximum><Resolution>0.1</Resolution></Scale><DisplayFunction>DisplayFloat1</DisplayFunction></Parameter>
    <Parameter Name="Mode"><Scale><ScaleType>toggle</ScaleType><Resolution>5</Resolution></Scale></Parameter>
    <Parameter Name="Solo"><Scale><ScaleType>toggle</ScaleType><Resolution>2</Resolution></Scale></Parameter></P>)";

std::string Attribute(const char* name, int value) {
    return std::string(" ") + name + "='" + std::to_string(value) + "'";
}

std::string Control(KCBytes& bytes, int number) {
    std::string text = "<cCONTROLLER" + Attribute("Name", number);
    if (const int page = bytes.Below(4)) text += Attribute("Page", page);
    text += "><ControlRect" + Attribute("left", bytes.Next()) + Attribute("top", bytes.Next()) +
            Attribute("width", 1 + bytes.Below(100)) + Attribute("height", 1 + bytes.Below(100)) +
            "/><Class Type='" + bytes.Pick(kTypes) +
            "'><MenuItemList><MenuItem>Off</MenuItem><MenuItem>On</MenuItem></MenuItemList></Class>"
            "<MaxSelection>3</MaxSelection><Flags><" +
            bytes.Pick(kFlags) + "/><" + bytes.Pick(kFlags) + "/></Flags><ParameterList>";
    for (int param = bytes.Below(3); param >= 0; --param)
        text += "<Param Name='" + bytes.Pick(kParams) + "' UpdateGraphics='true' LeadParam='" +
                (param == 0 ? "true" : "false") + "'><RegisterType>" + bytes.Pick(kGestures) +
                "</RegisterType><RegisterType>" + bytes.Pick(kGestures) +
                "</RegisterType><TextWin Type='Value'/></Param>";
    return text + "</ParameterList></cCONTROLLER>";
}

std::string Description(KCBytes& bytes) {
    std::string text = bytes.Below(2) ? "<Flag_List><NoAlwaysDraw/></Flag_List>" : "";
    text += "<ToolBarControl_List>";
    for (int left = 0; left < 60; left += 20)
        text += "<ToolButton type='" + bytes.Pick(kButtons) + "'><ControlRect" + Attribute("left", left) +
                " width='20' height='10'/><TextWin/></ToolButton>";
    text += "</ToolBarControl_List><Control_List>";
    for (int number = bytes.Below(6); number >= 0; --number) text += Control(bytes, number);
    return text + "</Control_List>";
}

/// A user, his host and a window that either may close at any time.
class KCPlay : public platform::user {
public:
    explicit KCPlay(KCBytes& bytes)
        : m_Bytes(bytes), m_GUI(Description(bytes), kParamXML,
                                "<Skins><Skin Name='Dark' FatherName='Default'><Control_List>" +
                                    Control(bytes, 0) + "</Control_List></Skin></Skins>") {
        platform::set_user(this);
        for (int i = 0; i < int(m_Plugin.GetNumAutomationControllers()); ++i)
            m_Plugin.SetAutomationRefCons(i, 1, 1 + i);
        m_GUI.instance.host.onOther = [this](const FakeHost::Entry& call) { Hear(call); };
        Open();
    }
    ~KCPlay() override {
        Close();
        LetGoOfKeys();
        platform::mouse(nullptr, platform::mouse_kind::up, {}, platform::button::left);
        platform::run_pending();
        m_GUI.instance.host.onOther = nullptr;
        platform::set_user(nullptr);
        for (const auto& [control, isTouched] : m_Touched)
            if (isTouched) std::abort(); // its automation writes on for ever
    }

    void Go() {
        while (!m_Bytes.IsAtEnd()) {
            m_Clock.Advance(m_Bytes.Next() * 8);
            if (!m_View) Open();
            Step(m_Bytes.Next());
            platform::run_pending();
            if (m_Bytes.Below(2)) m_Plugin.DoIdle(3);
            CStandardGUI_X* const gui = m_GUI.Get();
            if (!gui || !gui->NeedToRedrawGUI()) continue;
            kvGS::KCGraphicStreamBinaryWriter writer;
            gui->GetDrawInstructions(writer);
        }
    }

private:
    void Open() {
        KCResKey description("GUIXML", 1000);
        m_Plugin.CreateGuiAndAddToMap(m_GUI.instance.container, description, "Primary");
        PluginViewManager::KCPluginViewCreateOptions options;
        options.size = {400, 300};
        options.eventHandler = PassEventToGUI;
        options.userData = m_GUI.Get();
        PluginViewManager::CreatePluginView(options, m_View);
        void* native = nullptr;
        PluginViewManager::GetNativeView(m_View, native);
        m_Window = static_cast<platform::window*>(native);
        platform::place(m_Window, {0, 0, 400, 300});
        m_GUI->ActivateWindow(m_View);
    }
    void Close() {
        if (!m_View) return;
        KSPluginView* const view = std::exchange(m_View, nullptr);
        m_Plugin.DisposeGuiAndRemoveFromMap("Primary");
        PluginViewManager::DisposePluginView(view);
    }

    static void LetGoOfKeys() {
        for (const int key : {platform::keys::shift, platform::keys::control, platform::keys::alt})
            platform::key(key, false);
    }
    platform::point Place() { return {m_Bytes.Next() * 3 / 2, m_Bytes.Next()}; }

    void Step(int action) {
        using enum platform::mouse_kind;
        switch (action % 16) {
        case 0:
        case 1: return platform::mouse(nullptr, down, Place(), platform::button::left);
        case 2: return platform::mouse(nullptr, up, Place(), platform::button::left);
        case 3:
        case 4: return platform::mouse(nullptr, move, Place());
        case 5: return platform::mouse(nullptr, double_click, Place(), platform::button::left);
        case 6: return platform::mouse(nullptr, action & 16 ? down : up, Place(), platform::button::right);
        case 7: return platform::wheel(nullptr, m_Bytes.Next() - 128);
        case 8: return Press();
        case 9: return platform::key(platform::keys::shift + m_Bytes.Below(3), action & 16); // Ctrl, Alt
        case 10:
        case 11: return TouchScreen(action);
        case 12: return void(m_Plugin.SetControllerValue(unsigned(m_Bytes.Below(6)), m_Bytes.Next() * 4));
        default: return Command(action);
        }
    }
    void Press() {
        constexpr int kKeys[] = {platform::keys::tab,   platform::keys::enter, platform::keys::escape,
                                 platform::keys::up,    platform::keys::down,  platform::keys::left,
                                 platform::keys::right, platform::keys::space, '5'};
        const int key = kKeys[m_Bytes.Below(std::size(kKeys))];
        platform::key(key, true);
        platform::key(key, false);
    }
    void TouchScreen(int action) {
        const platform::point at = Place();
        constexpr uint32_t kWhat[] = {platform::touch_down, platform::touch_moved, platform::touch_up,
                                      platform::touch_moved};
        const platform::contact finger{at.x * 100, at.y * 100, uint32_t(1 + action / 128),
                                       kWhat[action / 16 % 4]};
        platform::touch(m_Window, {&finger, 1});
    }
    /// What needs no window: a menu may be open, or the host hears of a change.
    void Command(int action) {
        CStandardGUI_X* const gui = m_GUI.Get();
        switch (action / 16) {
        case 0: return Close();
        case 1: {
            KTBuffers* chain = m_Plugin.UpdateParamState(size_t(m_Bytes.Below(3)), m_Bytes.Next(), true);
            return void(m_Plugin.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true));
        }
        case 2: return void(m_Plugin.ToggleActiveSetup(eSetupActive));
        case 3: return m_Plugin.GetParam(1)->UpdateDisabledMode(m_Bytes.Below(2), m_Plugin.GetActiveSetup());
        default: break;
        }
        if (!gui) return;
        switch (action / 16 % 4) {
        case 0: return gui->SwitchPages(m_Bytes.Below(5));
        case 1: return void(gui->UpdateSkin(m_Bytes.Below(2) ? "Dark" : "Default"));
        case 2: return gui->System_ExecuteUndo(1);
        default: return gui->System_ExecuteRedo(1);
        }
    }

    void Hear(const FakeHost::Entry& call) {
        const bool isTouch = call.operation == KPAPI_PROCESS_MEMORY::eHostAutomationTouch;
        if (isTouch || call.operation == KPAPI_PROCESS_MEMORY::eHostAutomationRelease) {
            if (std::exchange(m_Touched[call.a], isTouch) == isTouch) std::abort(); // they alternate
        } else if (call.operation != KPAPI_PROCESS_MEMORY::eHostAutomationValue) {
            return;
        }
        if (const int answer = m_Bytes.Next(); answer > 240) Command(answer % 4 * 16);
    }
    bool choose(platform::menu* menu, platform::point, platform::menu_choice& choice) override {
        Command(m_Bytes.Next());
        for (platform::menu_item item; menu && platform::count_items(menu) > 0; menu = item.sub_menu) {
            choice = {menu, m_Bytes.Below(platform::count_items(menu))};
            item.sub_menu = nullptr;
            platform::read_item(menu, choice.position, item);
        }
        return choice.in;
    }
    void act(platform::window* modal) override {
        const int action = m_Bytes.Next();
        LetGoOfKeys();
        if (action > 200)
            Command(action);
        else if (action > 100)
            platform::type(action % 2 ? "7\r" : "x\t");
        else
            user::act(modal);
    }

    TestClock m_Clock;
    KCBytes& m_Bytes;
    TestGUI<> m_GUI;
    TestPlugin& m_Plugin = *m_GUI.instance.plugin;
    KSPluginView* m_View = nullptr;
    platform::window* m_Window = nullptr;
    std::map<void*, bool> m_Touched; ///< by the host's reference
};

} // namespace

/// A window of a few controls, and whatever its user and its host may do with it.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool isReady =
        setenv("KELVO_PLATFORM_ROOT", "/dev/null", 1) == 0 && // no settings, nothing stored
        setenv("TMPDIR", "/dev/shm", 1) == 0;
    if (!isReady || size > 2000) return 0;
    KCBytes bytes(data, size);
    KCPlay(bytes).Go();
    return 0;
}
