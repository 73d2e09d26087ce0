#include "FuzzFolder.h"
#include "Platform/menus.h"
#include "Platform/user.h"
#include "SoundInstance.h"
#include "SoundShelf.h"
#include "SoundState.h"
#include "support/TestClock.h"

#include <nlohmann/json.hpp>
#include <optional>
#include <set>

using namespace platform;

namespace {

/// What happens next: three bytes of the input.
struct KSStep {
    enum KEAction {
        eTurn, ///< a knob with the mouse; a button is clicked
        eGrab, ///< and it is held during the next steps
        eLetGo,
        eWheel,
        eArrowKey,
        eType,
        eButton, ///< of the bar: undo, redo, switch, copy, the next preset
        eMenu,   ///< an item of the preset menu
        eMenuToDelete,
        ePage, ///< what the preset browser asks for
        eSample,
        eWindow,
        // The host
        eAutomate,
        eSetting, ///< the bypass, the sample rate, the setup
        eSave,
        eRestore,
        eNumActions
    };
    KEAction action;
    int who; ///< which instance
    int x, y;

    bool IsGesture() const { return action < eButton; }
    /// The user has done something: what he holds is no step of undo before it ends, and the host's is none.
    bool IsDone() const { return action != eGrab && action < eAutomate; }

    static constexpr const char* kNames[] = {"turn",     "grab",    "let go", "wheel",  "arrow key", "type",
                                             "button",   "menu",    "delete", "page",   "sample",    "window",
                                             "automate", "setting", "save",   "restore"};

    explicit KSStep(KCBytes& bytes) {
        const int first = bytes.Next();
        action = KEAction(first % eNumActions);
        who = first / eNumActions % 3;
        x = bytes.Next();
        y = bytes.Next();
        Say("%d: %s %d %d\n", who, kNames[action], x, y);
    }
};

/// A stored preset as it was when somebody loaded or saved it.
struct KSKnown {
    int owner = -1, version = -1; ///< -1: nobody has stored it
    EPluginSetup setup = eSetupA; ///< of the default preset, which has both
};

/// What a host has saved.
struct KSProject {
    std::string text, type; ///< of the plug-in
    KSState state;
};

/// One of the instances that he plays.
struct KSPlayed {
    KSPlayed(const char* name, int top) : name(name), instance(name, top) { Open(); }
    void Open() {
        instance.Open();
        history.Begin(instance->GetActiveSetup());
    }
    const char* const name; ///< of the plug-in
    SoundInstance instance;
    std::optional<KSState> saved; ///< what its project is known to bring back
    SoundHistory history;         ///< of its window
    KSState last{*instance};      ///< after the latest step
    std::optional<KSState> begun; ///< before the knob moved that is held
};

/// Somebody who plays, and his host.
class KCPlay : public user {
public:
    explicit KCPlay(KCBytes& bytes) : m_Bytes(bytes) {
        set_user(this);
        m_Shelf.Put(kUserFolder + "Bank.xps", WritePreset("Tone", "Lead", 2) + WritePreset("Tone", "Pad", 3) +
                                                  WritePreset("Pads", "Lead", 3));
        m_Shelf.Put(kUserFolder + "Bass.xps", WritePreset("Tone", "Bass", 1));
    }
    ~KCPlay() override { set_user(nullptr); }

    void Go() {
        while (!m_Bytes.IsAtEnd()) {
            const KSStep step(m_Bytes);
            KSPlayed& played = step.action == KSStep::eLetGo && m_Held ? *m_Held : Get(step.who);
            m_Deed = {};
            Do(step, played);
            Settle();
            if (m_Held && !capture()) m_Held = nullptr; // something has opened
            if (m_Held && ++m_NumHeld > 3) LetGo();
            if (!FollowPresets(played)) break;
            const bool isSave = m_Deed.kind == KSDeed::eSaves || m_Deed.kind == KSDeed::eReplacesFile;
            for (auto& each : m_Played) // saving is no step of undo
                if (each) FollowUndo(*each, &*each == &played && step.IsGesture(), step.IsDone() && !isSave);
            Check();
        }
        LetGo();
    }

private:
    /// As the library writes it.
    static std::string WritePreset(const std::string& type, const std::string& name, int sound) {
        std::string text =
            "<Preset Name=\"" + name + "\" GenericType=\"" + type + "\"><PresetHeader><PluginName>" + type +
            "</PluginName><PluginSubComp>TEST</PluginSubComp><PluginVersion>13.0.0.0</PluginVersion>"
            "<ReadOnly>false</ReadOnly></PresetHeader><PresetData Setup=\"CURRENT\"><Parameters "
            "Type=\"RealWorld\">";
        for (size_t id = 0; id < SoundPlugin::eMeter;
             ++id) { // half of them are the same for each two presets
            const int value = id % 2 ? sound / 2 : id == SoundPlugin::eLink ? 0 : sound;
            text += (id == SoundPlugin::eTrim ? "*" : std::to_string(value)) + (id % 10 == 9 ? "\n" : " ");
        }
        text += "*</Parameters>";
        for (const std::string tag : {"Wave", "Noise"}) {
            const bool isFirst = tag == "Wave";
            text += "<PluginSpecific TagName=\"" + tag + "\" MenuItemString=\"" + tag + "\" TagID=\"" +
                    (isFirst ? "1" : "2") + "\" DataType=\"BufferString\">" +
                    (isFirst ? "<Flags><load_with_params/></Flags>" : "") + "<Data>" + std::to_string(sound) +
                    "</Data></PluginSpecific>";
        }
        return text + "</PresetData></Preset>";
    }

    KSPlayed& Get(int who) {
        std::optional<KSPlayed>& played = m_Played[size_t(who)];
        if (!played) {
            played.emplace(who < 2 ? "Tone" : "Pads", who * SoundInstance::kHeight);
            Settle();
            m_Deed = {};
            FollowPresets(*played); // it begins with the default one
        }
        return *played;
    }

    void Do(const KSStep& step, KSPlayed& played) {
        SoundInstance& instance = played.instance;
        const point knob = SoundInstance::GetKnob(step.x % 10);
        const int distance = step.y / 4 - 32;
        const bool isShown = instance.GetGUI();
        switch (step.action) {
        case KSStep::eTurn:
            if (!isShown || m_Held) break;
            Grab(played, knob, distance);
            LetGo();
            break;
        case KSStep::eGrab:
            if (isShown && !m_Held) Grab(played, knob, distance);
            break;
        case KSStep::eLetGo: LetGo(); break;
        case KSStep::eWheel:
            if (!isShown || m_Held) break;
            mouse(instance.GetView(), mouse_kind::move, knob);
            run_pending();
            wheel(instance.GetView(), distance / 8);
            break;
        case KSStep::eArrowKey:
            if (!isShown || m_Held) break;
            Click(instance, GetTurned(step.x)); // selects it
            for (const bool down : {true, false}) key(step.y % 2 ? keys::up : keys::down, down);
            break;
        case KSStep::eType:
            if (!isShown || m_Held) break;
            m_Typed = std::to_string(step.y);
            Click(instance, GetTurned(step.x));
            for (const mouse_kind kind : {mouse_kind::double_click, mouse_kind::up})
                mouse(instance.GetView(), kind, GetTurned(step.x), button::left);
            break;
        case KSStep::eButton:
            if (!isShown || m_Held) break;
            if (step.x % 6 < 2)
                Undo(played, step.x % 6 == 1);
            else
                Click(instance, SoundInstance::GetButton(step.x % 6));
            break;
        case KSStep::eMenu:
        case KSStep::eMenuToDelete:
            if (!isShown || m_Held) break;
            m_Item = step.x;
            m_Type = played.name;
            m_Name = GetName(step.y);
            if (step.action == KSStep::eMenuToDelete) key(keys::control, true);
            Click(instance, SoundInstance::GetButton(6));
            if (step.action == KSStep::eMenuToDelete) key(keys::control, false);
            break;
        case KSStep::ePage: AskFromPage(instance, step.x, step.y); break;
        case KSStep::eSample:
            if (isShown && !m_Held) Click(instance, SoundInstance::GetButton(7 + step.x % 3));
            break;
        case KSStep::eWindow:
            if (m_Held == &played) m_Held = nullptr;
            isShown ? instance.Close() : played.Open();
            break;
        case KSStep::eAutomate:
            instance.Automate(step.x % instance.GetNumControls(), step.y * 4 % 1001);
            break;
        case KSStep::eSetting:
            if (step.x % 3 == 0) instance->SetBypass(step.y % 2);
            if (step.x % 3 == 1) instance->SetSampleRate(step.y % 2 ? 44100 : 96000);
            if (step.x % 3 == 2) instance->ToggleActiveSetup(eSetupActive);
            instance->UpdateDSPCoefs(true);
            break;
        case KSStep::eSave:
            if (step.x % 3 == 2)
                KeepPreset(played);
            else
                m_Projects[size_t(step.x % 3)] = KSProject{instance.Save(), played.name, KSState(*instance)};
            break;
        case KSStep::eRestore: {
            if (step.x % 3 == 2) {
                GivePreset(played);
                instance.AskForValues();
                break;
            }
            if (const auto& project = m_Projects[size_t(step.x % 3)]) Restore(played, *project, step.y % 3);
            break;
        }
        default: break;
        }
    }

    /// A knob, and no button.
    static point GetTurned(int number) {
        using enum SoundPlugin::KEParam;
        constexpr int kKnobs[] = {eGain, eTwin, eShared, eLength, eView, eTrim, eLevel};
        return SoundInstance::GetKnob(kKnobs[size_t(number) % std::size(kKnobs)]);
    }
    static std::string GetName(int number) { return kNames[size_t(number) % std::size(kNames)]; }

    /// What the page of the preset browser sends.
    void AskFromPage(SoundInstance& instance, int what, int which) {
        const auto ask = [&](const char* action, nlohmann::json request) {
            request["action"] = action;
            std::string output, answered;
            Say("  the page asks %s\n", request.dump().c_str());
            instance->browser_base_search_entry_impl(request.dump().c_str(), output, answered);
        };
        KSPlace place{instance->GetAlgName().c_str(), kUserFolder + GetName(which) + ".xps",
                      GetName(which / 4)}; // a new one, unless it is there
        if (const KSPlace* const stored = m_Shelf.Choose(place.type, kUserFolder, size_t(which));
            stored && what % 8 < 5)
            place = *stored;
        const std::string path = m_Shelf.GetPath(place.file);
        const nlohmann::json preset{{"presetName", place.name},
                                    {"filePath", path},
                                    {"categoryType", "User"},
                                    {"group", ""},
                                    {"presetAction", ""}};
        m_Name = GetName(which);
        switch (what % 8) {
        default:
            ask("loadSelectedPreset", {{"preset", place.name}, {"categoryType", "User"}, {"file", path}});
            break;
        case 3: m_Deed = {KSDeed::eDeletes, place}, ask("deletePreset", {{"preset", {preset}}}); break;
        case 4:
            m_Deed = {KSDeed::eRenames, place},
            ask("renamePreset",
                {{"preset", preset}, {"newPresetName", GetName(which / 4)}, {"shouldUpdateSetup", false}});
            break;
        case 5: m_Deed = {KSDeed::eSaves}, ask("save", {}); break;
        case 6:
            m_Deed = {KSDeed::eSaves, place};
            ask("savePreset", {{"saveLocation", "file"},
                               {"fileLocation", m_Shelf.GetPath(kUserFolder)},
                               {"fileName", GetName(which)},
                               {"presetName", place.name},
                               {"categoryType", "User"}});
            break;
        case 7: ask("loadDefaultPreset", {}); break;
        }
    }

    /// In the same instance, or in one that takes its place: before it starts (1) or afterwards.
    void Restore(KSPlayed& played, const KSProject& project, int how) {
        if (project.type != played.name) return;
        SoundInstance& instance = played.instance;
        if (how == 0) {
            instance.Restore(project.text);
            instance->UpdateDSPCoefs(true);
            instance.AskForValues();
        } else {
            if (m_Held == &played) m_Held = nullptr;
            instance.Start(project.text, how == 1);
            played.Open();
        }
        ExpectSame(KSState(*instance), project.state, "the project brings back");
    }
    // A host may keep the current preset itself, and give it back or hand it to another instance.
    void KeepPreset(const KSPlayed& played) {
        m_Kept = played.instance.GetPresets().GetCurrentPreset();
        m_KeptPlace = GetPlace(played, played.last.active);
        // After undo the record may have what was heard with a "*", which doesn't come back.
        const bool isModified = played.instance->IsPresetModified();
        m_KeptKnown = m_Known[played.last.loaded[size_t(played.last.active)]];
        if (isModified) m_KeptKnown.version = -1;
    }
    void GivePreset(const KSPlayed& played) {
        if (m_KeptPlace.type != played.name) return;
        Preset::CPresetInfo preset = *m_Kept;
        if (played.instance.GetPresets().LoadPresetToPlugin(played.instance.GetAlg(), preset, true) != 0)
            return;
        played.instance->UpdateDSPCoefs(true);
        m_Known[played.instance->GetPresetMark(played.instance->GetActiveSetup()).values] = m_KeptKnown;
    }

    // His hand
    void Grab(KSPlayed& played, point knob, int distance) {
        m_Held = &played;
        m_NumHeld = 0;
        const int param = knob.x / SoundInstance::kSize;
        if (param != SoundPlugin::eView && param != SoundPlugin::eTrim) // which undo leaves alone
            played.begun.emplace(*played.instance);
        window* const view = played.instance.GetView();
        mouse(view, mouse_kind::down, knob, button::left);
        run_pending();
        mouse(view, mouse_kind::move, {knob.x, knob.y - distance});
        run_pending();
    }
    void LetGo() {
        if (!std::exchange(m_Held, nullptr)) return;
        mouse(nullptr, mouse_kind::up, cursor_position(), button::left);
        run_pending();
    }
    static void Click(SoundInstance& instance, point at) {
        for (const mouse_kind kind : {mouse_kind::down, mouse_kind::up}) {
            mouse(instance.GetView(), kind, at, button::left);
            run_pending();
        }
    }
    void Settle() {
        for (int i = 0; i < 2; ++i) {
            run_pending();
            for (auto& each : m_Played)
                if (each) each->instance->DoIdle(3);
        }
        m_Clock.Advance(1000); // no double click
    }

    // His answers
    bool choose(menu* menu, point, menu_choice& choice) override {
        std::vector<std::pair<menu_choice, std::string>> items;
        AddItems(menu, items);
        if (items.empty()) return false;
        const auto& [chosen, title] = items[size_t(m_Item) % items.size()];
        Say("  chooses \"%s\"\n", title.c_str());
        m_Deed = GetDeed(title);
        choice = chosen;
        return true;
    }
    KSDeed GetDeed(const std::string& item) const {
        constexpr std::string_view deletes = "Delete ";
        if (item.starts_with("Save - ")) return {KSDeed::eSaves};
        if (item == "Save As...")
            return {KSDeed::eReplacesFile, {m_Type, kUserFolder + m_Name + ".xps", m_Name}};
        if (item == "Set As Default Preset")
            return {KSDeed::eReplacesFile, {m_Type, m_Type + " Startup Preset.xps", "My Default Preset"}};
        if (item.starts_with(deletes)) return {KSDeed::eDeletes, {m_Type, "", item.substr(deletes.size())}};
        return {};
    }
    static void AddItems(menu* menu, std::vector<std::pair<menu_choice, std::string>>& items) {
        menu_item item;
        for (int i = 0; read_item(menu, i, item); ++i) {
            if (item.sub_menu)
                AddItems(item.sub_menu, items);
            else if (!item.disabled && !item.separator)
                items.push_back({{menu, i}, item.title});
        }
    }
    answer message(const message_request& request) override {
        Say("  is told \"%s\"\n", request.text.c_str());
        return answer::ok;
    }
    answer file(const file_request& request, std::string& path) override {
        if (m_Name.empty()) return answer::cancel; // it wouldn't do
        const std::string file = std::exchange(m_Name, {}) + ".xps";
        path = m_Shelf.GetPath(kUserFolder + (request.kind == file_request::kind::folder ? "" : file));
        Say("  %s: %s\n", request.title.c_str(), path.c_str());
        return answer::ok;
    }
    void act(window* modal) override {
        if (m_Typed.empty()) return user::act(modal);
        type((std::exchange(m_Typed, {}) + "\r").c_str());
    }

    // ---- What must be so ----

    /// "Save" writes the preset that the window names. False: the game is over.
    bool FollowPresets(const KSPlayed& played) {
        const bool isSave = m_Deed.kind == KSDeed::eSaves && m_Deed.place.file.empty();
        if (isSave) m_Deed.place = GetPlace(played, played.last.active);
        const SoundShelf::KSStored* const former = isSave ? m_Shelf.Find(m_Deed.place) : nullptr;
        const auto known = m_Known.find(played.last.loaded[size_t(played.last.active)]);
        const bool isOther = former && (known == m_Known.end() || known->second.owner != former->owner);
        const int version = former ? former->version : 0;
        if (isSave && known != m_Known.end()) m_Deed.owner = known->second.owner;
        if (!m_Shelf.Follow(m_Deed)) return false;
        if (const SoundShelf::KSStored* const saved = isSave ? m_Shelf.Find(m_Deed.place) : nullptr;
            saved && saved->version != version) {
            const char* const name = m_Deed.place.name.c_str();
            Expect(!isOther, "\"%s\" was another preset than the one that was saved", name);
            Expect(played.instance->GetSetupName() == name, "\"%s\" was saved, and the window says \"%s\"",
                   name, played.instance->GetSetupName().c_str());
        }
        for (const auto& each : m_Played)
            for (const EPluginSetup setup : {eSetupA, eSetupB}) {
                if (!each) continue;
                // A preset that was loaded into the other setup takes the "*" off the active one.
                const bool isOther = setup == each->instance->GetActiveSetup() && setup != each->last.active;
                const SoundShelf::KSStored* const stored = m_Shelf.Find(GetPlace(*each, setup));
                // New instances have one of them in both.
                const bool isCopied = each->instance->GetPresetMark(eSetupA).values ==
                                      each->instance->GetPresetMark(eSetupB).values;
                const EPluginSetup from = isCopied ? each->last.active : setup;
                KSKnown known;
                if (stored) known = {stored->owner, isOther ? -1 : stored->version, from};
                m_Known.try_emplace(each->instance->GetPresetMark(setup).values, known);
            }
        return true;
    }
    void FollowUndo(KSPlayed& played, bool isGesture, bool isDone) {
        const KSState before = std::exchange(played.last, KSState(*played.instance)), &after = played.last;
        const CStandardGUI_X* const gui = played.instance.GetGUI();
        if (!gui) return;
        const bool isHeld = m_Held == &played;
        const size_t size = gui->GetUndoStackSize(), former = played.history.GetSize();
        if (size != former) {
            std::vector<KSState> states{before};
            if (played.begun) states.insert(states.begin(), *played.begun);
            if (isDone || (played.begun && !isHeld)) states.push_back(after);
            if (played.begun && isHeld) played.begun = isDone ? after : before; // the rest is another step
            played.history.Follow(std::move(states), size);
        } else if (isGesture && !isHeld) {
            played.history.Extend(played.begun ? *played.begun : before, after);
        }
        if (!isHeld) played.begun.reset();
    }
    /// There, back and there again.
    void Undo(KSPlayed& played, bool isRedo) {
        SoundInstance& instance = played.instance;
        const auto click = [&](int button) {
            Click(instance, SoundInstance::GetButton(button));
            Settle();
            return KSState(*instance);
        };
        KSState state(*instance);
        for (const bool isBack : {false, true, false}) {
            const bool redoes = isRedo != isBack;
            const KSState now = click(redoes);
            if (instance.GetGUI()->GetUndoStackSize() == played.history.GetSize())
                return; // there was nothing
            KSState wanted = redoes ? played.history.Redo(state) : played.history.Undo(state);
            FollowNames(wanted, now);
            ExpectSame(now, wanted, redoes ? "redo leads to" : "undo leads to", &state);
            state = now;
        }
    }

    /// Presets that were renamed since have their new names, and so have those that were deleted and whose
    /// names have gone to others.
    void FollowNames(KSState& wanted, const KSState& now) {
        for (const size_t setup : {0, 1}) {
            const int owner = m_Known[wanted.loaded[setup]].owner;
            const KSPlace* const place = m_Shelf.FindOwner(owner);
            std::string& name = wanted.setups[setup].name;
            if (owner >= 0 && (!place || place->name == now.setups[setup].name))
                name = now.setups[setup].name;
        }
    }

    /// Where the preset of a setup is stored.
    KSPlace GetPlace(const KSPlayed& played, EPluginSetup setup) const {
        const Preset::CPresetInfo preset = played.instance.GetPresets().GetCurrentHeader(setup);
        return {played.name, m_Shelf.GetFile(preset.GetNativePathString().c_str()),
                preset.GetPresetName().c_str()};
    }

    void Check() {
        if (m_Held) return; // some parameters wait for the end of a drag
        for (auto& each : m_Played) {
            if (!each) continue;
            CheckHeard(each->instance);
            if (each->instance.GetGUI()) CheckShown(each->instance);
            CheckKnown(each->instance);
            CheckSaved(*each);
            CheckName(*each);
        }
    }
    /// The process code works with the values of the parameters.
    static void CheckHeard(SoundInstance& instance) {
        for (size_t coef = 0; coef < SoundPlugin::kNumCoefs; ++coef) {
            const float wanted = instance->GetBypass() ? SoundPlugin::kBypassed : instance->GetCoef(coef);
            const bool isStep =
                coef < SoundPlugin::eNumParams && instance->GetParamType(coef) == eParamTypeDiscrete;
            Expect(!isStep || instance->GetParamState(coef) < instance->GetParamNumStates(coef),
                   "parameter %zu has no step %g", coef, instance->GetParamState(coef));
            Expect(instance.GetHeard(coef) == wanted, "coefficient %zu is %g, not %g", coef,
                   instance.GetHeard(coef), wanted);
        }
    }
    static void CheckShown(const SoundInstance& instance) {
        const std::string name = instance->GetSetupName().c_str();
        const std::string title = std::string(instance->GetActiveSetup() == eSetupA ? "A: " : "B: ") +
                                  (name.empty() ? "Default Preset" : name) +
                                  (instance->IsPresetModified() ? "*" : "");
        Expect(instance.GetTitle() == title, "the window says \"%s\", not \"%s\"",
               instance.GetTitle().c_str(), title.c_str());
        for (size_t id = 0; id < SoundPlugin::eStep; ++id) {
            KCFixedString<127> text;
            instance->TranslateParam(id, instance->GetParamState(id), text);
            Expect(text == instance.GetText(id).c_str(), "parameter %zu shows %s, not %s", id,
                   instance.GetText(id).c_str(), text.c_str());
        }
    }
    static void CheckKnown(SoundInstance& instance) {
        Expect(instance.IsSideChainOn() == instance->IsSideChainActive(),
               "the host doesn't know of the side chain");
        Expect(!instance.IsTouched(), "the host has heard of a touch without a release");
        for (int control = 0; control < instance.GetNumControls(); ++control) {
            double state = -1;
            instance->GetControlState(control, state);
            // At the end of a scale a state may lie behind the last digit, and the host's is limited.
            Expect(std::abs(instance.GetKnown(control) - state) < 1e-6,
                   "the host thinks that control %d is at %g, not %g", control, instance.GetKnown(control),
                   state);
        }
    }
    /// The project makes a new instance the same.
    void CheckSaved(KSPlayed& played) {
        const KSState state(*played.instance);
        if (played.saved == state) return;
        played.saved = state;
        const std::string text = played.instance.Save(), project = Compare(text);
        SoundInstance& other = GetNew(played);
        Expect(other.Restore(text) == 0, "the project can't be restored");
        other->UpdateDSPCoefs(true);
        CheckHeard(other);
        ExpectSame(KSState(*other), state, "the project brings back");
        const std::string again = Compare(other.Save());
        const size_t same = size_t(std::ranges::mismatch(project, again).in1 - project.begin());
        const size_t line = project.rfind('<', same);
        Expect(again == project, "saved again, the project says\n%.200s\nnot\n%.200s", again.c_str() + line,
               project.c_str() + line);
    }

    /// What must be the same when it is saved again. Where the side chain was never touched, it may say so or
    /// not, and it may name a file that is gone.
    static std::string Compare(std::string project) {
        const auto leaveOut = [&](std::string_view tag, auto isMeant) {
            const size_t begin = project.find(tag), end = project.find('<', begin + 1);
            if (begin == project.npos ||
                !isMeant(project.substr(begin + tag.size(), end - begin - tag.size())))
                return;
            project.erase(begin, project.find('\n', end) - begin);
        };
        leaveOut("<VST24SideChainActive>", [](const std::string& state) { return state == "false"; });
        leaveOut("<ExternalPresetPath>",
                 [](const std::string& file) { return !std::filesystem::exists(file); });
        std::erase_if(project, [](char c) { return c == ' ' || c == '\n'; });
        return project;
    }
    /// A name without "*" tells the truth: the preset, loaded in a new instance, sounds like this one.
    void CheckName(const KSPlayed& played) {
        const EPluginSetup setup = played.instance->GetActiveSetup();
        const KSPlace place = GetPlace(played, setup);
        const SoundShelf::KSStored* const stored = m_Shelf.Find(place);
        const KSKnown& known = m_Known[played.instance->GetPresetMark(setup).values];
        if (!stored || played.instance->IsPresetModified()) return;
        if (known.owner != stored->owner || known.version != stored->version)
            return; // the last one who saves wins
        SoundInstance& other = GetNew(played);
        other->ToggleActiveSetup(setup);
        Preset::CPresetInfo preset = played.instance.GetPresets().GetCurrentHeader();
        preset.m_Section = Preset::eSectionUser;
        const int error = other.GetPresets().LoadMenu_LoadPluginSpecificPreset(
            other.GetAlg(), Preset::eMenuLoadFullPreset, &preset, KCFixedString<7>());
        Expect(error == 0, "\"%s\" can't be loaded: %d", place.name.c_str(), error);
        const KSState state(*played.instance), loaded(*other);
        const EPluginSetup from = place.name == "My Default Preset" ? known.setup : setup;
        if (loaded.setups[size_t(from)] != state.GetActive())
            ExpectSame(loaded, state, "the preset that the window names sounds like");
    }
    /// One of the same plug-in, as good as new: what a project leaves out mustn't be there already.
    SoundInstance& GetNew(const KSPlayed& played) {
        std::optional<KSNew>& made = m_New[played.name];
        if (!made) made.emplace(played.name);
        SoundInstance& instance = made->instance;
        instance.GetPresets().UserExternalPresetFile_Close(instance.GetAlg(), false); // which projects open
        instance.Restore(made->project);
        return instance;
    }

    static constexpr const char* kNames[] = {"Lead", "Pad", "Bass"};
    static inline const std::string kUserFolder = "Tone User Presets/";

    TestClock m_Clock;
    KCBytes& m_Bytes;
    SoundShelf m_Shelf{FuzzFolder() + "/shared/Kelvo Audio/Plug-In Settings"};
    std::array<std::optional<KSPlayed>, 3> m_Played; ///< two of one plug-in, and one of another
    struct KSNew {
        explicit KSNew(const char* name) : instance(name, 0) {}
        SoundInstance instance;
        const std::string project = instance.Save(); ///< of the untouched instance
    };
    std::map<std::string, std::optional<KSNew>> m_New; ///< by plug-in
    std::array<std::optional<KSProject>, 2> m_Projects;

    KSPlayed* m_Held = nullptr;                ///< one of its knobs
    int m_NumHeld = 0;                         ///< so many steps ago
    int m_Item = 0;                            ///< of the next menu
    std::optional<Preset::CPresetInfo> m_Kept; ///< by the host
    KSPlace m_KeptPlace;
    KSKnown m_KeptKnown;
    std::map<std::shared_ptr<const std::vector<double>>, KSKnown>
        m_Known; ///< by what setups go by for their "*"
    std::string m_Type, m_Typed, m_Name;
    KSDeed m_Deed;
};

} // namespace

/// Presets and projects make and free large records: to keep more of them apart takes half of the time.
extern "C" const char* __asan_default_options() { return "quarantine_size_mb=8:malloc_context_size=4"; }

/// Two instances of one plug-in and one of another: what somebody hears is what is shown, saved and restored,
/// whatever he and his host do.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size > 600) return 0;
    BeginFuzzHome();
    KCBytes bytes(data, size);
    KCPlay(bytes).Go();
    return 0;
}
