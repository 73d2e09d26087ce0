/*
 * Builds the editors' pop-up menu for a click on the GUI, shows it and carries out the chosen
 * item. ActivateEditMode runs the steps in order: it creates m_PopupMenu, lets the prepare step
 * fill it and the do step show it, act on it and dispose of it. An item's action number travels as
 * its user data and comes back from KCEditorMenu::Show; the title comes back too and tells which
 * skin or description line was picked. DoAction then starts an editor, writes a dump, calls the
 * GUI or sends a text command to the algorithm.
 */
#include "Algorithm/Algorithm.h"
#include "Automation/PluginRedisReporter.h"
#include "Core/Logger.h"
#include "Core/MemObj.h"
#include "Files/File.h"
#include "GUI/ControlBase/GUIControl.h"
#include "GUI/ControlBase/StaticText.h"
#include "GUI/Editor/EditModes.h"
#include "GUI/Editor/GUIMaker.h"
#include "GUI/Editor/PageTableMaker.h"
#include "GUI/Editor/TabMapMaker.h"
#include "GUI/Frame/SkinsData.h"
#include "GUI/Frame/StandardGUI.h"
#include "GUI/Toolbar/ToolbarButton.h"
#include "GraphicStream/Writer.h"
#include "PluginView/Clipboard.h"
#include "PluginView/EventData.h"
#include "PluginView/Menus/Menu.h"
#include "XML/TreeBuilder.h"

#include <algorithm>

using namespace PluginViewManager;

namespace {

// Items that do different things need different numbers, whichever submenu they are in, as
// DoAction has only the number and the title to go by. 0 and -1 stay free: 0 is what description
// lines carry, -1 means that nothing was chosen.
enum KEAction {
    eTabMaker = 1,
    eGUIEditor = 2,
    ePageTableMaker = 3,
    eOnePerPageMaker = 4,
    eDumpGUI = 5,
    eDumpParams = 6,
    eDumpPresets = 7,
    eDumpPageTables = 8,
    eShowMousePosition = 14,
    ePresetMenu = 15,
    eSave = 16,
    eSkin = 17,
    eDumpStreams = 18,
    eHtmlView = 24,
    eReportParams = 26,
    eReportAutomation = 27,
    eReportControls = 28,
    eInstanceName = 29,
    eWriteHelp = 30,
    eDumpValues = 32,
};

// Actions that are only a text command. DoAction looks here when its switch finds no case, so a
// new command needs a row here and no case.
constexpr std::pair<KEAction, const char*> kCommands[] = {
    {eReportParams, "{command: report-params, sort-by: name}"},
    {eReportAutomation, "{command: report-controls, which: auto, sort-by: name}"},
    {eReportControls, "{command: report-controls, which: gui, sort-by: name}"},
    {eWriteHelp, "{command: commands-help}"},
};

/// Null when there is none, or it doesn't work.
const char* GetInstanceName(const cALGORITHM& alg) {
    KCPluginRedisReporter* reporter = alg.GetRedisReporter();
    return reporter && reporter->IsUsable() ? reporter->instance_name() : nullptr;
}

/// A line of its description for each item.
void AddDescription(KCEditorMenu& menu, KCGUIControl& control, cALGORITHM* alg, short& id) {
    XML::CXMLElement element("cController");
    control.WriteToXMLWithAlg(&element, alg);
    std::string text;
    XML::CXMLTreeBuilder(element).WriteToString(text);
    KCEditorMenu lines(-1);
    // The last line needs no newline after it, as end is held to the size. For an a, a newline and
    // bc (size 4), end is 1 and then 4, which gives a and bc; begin is then 5 and the loop stops.
    for (size_t begin = 0, end; begin < text.size(); begin = end + 1) {
        end = std::min(text.find('\n', begin), text.size());
        std::string line = text.substr(begin, end - begin);
        for (size_t tab; (tab = line.find('\t')) != line.npos;) line.replace(tab, 1, "    ");
        if (!line.empty()) lines.AddWithID(line.c_str(), id++);
    }
    // Toolbar buttons are titled by their class, other controls by their name. The check mark
    // stands for a visible control, and for a button also for an enabled one.
    const bool isButton = dynamic_cast<const X_CToolbarButton*>(&control) != nullptr;
    KCFixedString<127> title(isButton ? control.GetControlClass().c_str() : control.GetName().c_str());
    if (!isButton && control.IsDisabled()) title << " (disabled)";
    const bool isChecked = !control.IsHidden(true) || (isButton && !control.IsDisabled());
    menu.Add(title.c_str(), lines, isChecked ? unsigned(eItemChecked) : 0);
}

void DumpStreams(CStandardGUI_X& gui, cALGORITHM& alg) {
    kvGS::KCGraphicStreamBinaryWriter writer(0);
    alg.DoIdle(kRefreshDisplay);
    const auto draw = [&](bool withRemarks, const char* suffix, std::initializer_list<const char*> kinds) {
        writer.ClearStream();
        writer.ActivateRemarks(withRemarks);
        writer.ActivateMeatData(withRemarks);
        gui.SetNeedToRedrawGUI(); // else a pass shows only what changed
        gui.GetDrawInstructions(writer);
        for (const char* kind : kinds) gui.WriteGraphicStreamToFile(writer, kind, suffix);
    };
    draw(true, ".long", {"gs", "yaml"});
    draw(false, ".short", {"gs", "yaml", "svg"});
    writer.ClearStream();
    alg.GetGraphDataAsGraphicStream(writer);
    gui.WriteGraphicStreamToFile(writer, "graph_data", "");
    gui.SetNeedToRedrawGUI();
}

// For an algorithm named Echo the path is the folder Echo on the user's desktop and in it
// Echo.key-value.json.
void DumpValues(cALGORITHM& alg) {
    Utils::KCStMemObj values;
    alg.GetAllPluginValues(values);
    const KCFixedString<127> name = KCFixedString<127>(alg.GetAlgName()) << ".key-value.json";
    const FM::KCStPath folder(eUserDomain, eDesktopFolder, alg.GetAlgName().c_str());
    FM::WriteFileFromKCStMemObj(FM::KCStPath(folder, name.c_str()), values);
}

} // namespace

int CKelvoEditModes_X::ActivateEditMode(KCEventData* event, bool& modesSet, bool& shown) {
    // Both answers stay false without a GUI or an algorithm. Otherwise shown is true even if the
    // user picks nothing, and modesSet depends on m_Modes after the action has run.
    modesSet = shown = false;
    if (!m_GUI || !m_GUI->GetAlg()) return 0;
    const KCGUIEntryPoint entry(*m_GUI);
    CreatePopupMenu(KCMenuCreationOptions(14), m_PopupMenu);
    PopupMenu_PrepareEditModes(event);
    PopupMenu_DoEditModes(event);
    shown = true;
    modesSet = m_Modes != 0;
    return 0;
}

// ---- What is in the menu ----

void CKelvoEditModes_X::PopupMenu_PrepareEditModes(KCEventData* event) {
    cALGORITHM* alg = m_GUI->GetAlg();
    KCEditorMenu menu(1000, m_PopupMenu);
    menu.Add("Edit Modes:", 0, eItemDisabled);
    menu.Add("Tab Maker", eTabMaker);
    menu.Add("Page Table Maker (begin selecting continuous controls)", ePageTableMaker);
    menu.Add("One Control Per Page Maker", eOnePerPageMaker);
    KCEditorMenu dumps(2000);
    dumps.Add("GUI.xml", eDumpGUI);
    dumps.Add("Params.xml", eDumpParams);
    dumps.Add("Presets.xml", eDumpPresets);
    dumps.Add("DefaultPageTables.xml", eDumpPageTables);
    menu.Add("Dump XML", dumps);
    KCEditorMenu toolbar(5000);
    toolbar.Add("Preset Menu...", ePresetMenu);
    toolbar.Add("Save...", eSave);
    menu.Add("Kelvo Toolbar", toolbar);
    if (const KCSkinsData& skins = m_GUI->GetSkinsData(); skins.GetNumSkins() != 0) {
        KCEditorMenu names(6000);
        // All skins share one action; DoAction passes the item's title to UpdateSkin, so the title
        // has to be the bare skin name.
        for (const auto& skin : skins.GetSkinDetailsVec()) names.Add(skin.name.c_str(), eSkin);
        menu.Add((KCFixedString<127>("Change Skin (Current: ") << skins.GetCurrentSkinName() << " )").c_str(),
                 names);
    }
    menu.Add("Activate GUI Editor", eGUIEditor);
    menu.Add("Show Mouse Position", eShowMousePosition, m_MousePosition ? unsigned(eItemChecked) : 0);
    menu.Add("Dump GS Files To Desktop", eDumpStreams);
    menu.Add("Dump Key/Value To Desktop", eDumpValues);

    std::vector<CSelectable*> clicked;
    m_GUI->CreateClickedList(clicked, event->GetMouseLocation(), event);
    KCFixedString<63> type;
    if (m_GUI->IsToolbarButtonUnderMouse(event, type, true))
        clicked.push_back(m_GUI->GetPressedToolbarButton());
    if (!clicked.empty()) menu.Add("Separator 1", 0, eItemSeparator);
    // Runs on over all the controls, so each description line has an ID of its own.
    short line = 7000;
    for (CSelectable* selectable : clicked)
        if (auto* control = dynamic_cast<KCGUIControl*>(selectable))
            AddDescription(menu, *control, alg, line);
    m_GUI->ResetPressedToolbarButtonMember(); // it was only looked at

    menu.Add("Separator 2", 0, eItemSeparator);
    menu.Add("Create Html Plugin View", eHtmlView);
    // A reporter that exists but isn't usable leaves the items enabled while the name reads N/A;
    // choosing the name then copies nothing.
    const bool hasReporter = alg->GetRedisReporter() != nullptr;
    const char* name = GetInstanceName(*alg);
    const unsigned flags = hasReporter ? 0u : unsigned(eItemDisabled);
    KCEditorMenu redis(8000);
    redis.Add((KCFixedString<255>("instance_name: ") << (name ? name : "N/A")).c_str(), eInstanceName, flags);
    redis.Add("report params", eReportParams, flags);
    redis.Add("report automation controls", eReportAutomation, flags);
    redis.Add("report GUI controls", eReportControls, flags);
    redis.Add("write commands help", eWriteHelp, flags);
    menu.Add(hasReporter ? "Redis" : "Redis disabled", redis);
    menu.Add("Exit");
    // m_PopupMenu has to outlive this wrapper, whose destructor would otherwise dispose of it
    // before it is shown.
    menu.Release();
}

// ---- What its items do ----

void CKelvoEditModes_X::PopupMenu_DoEditModes(KCEventData* event) {
    KCFixedString<255> title;
    int action = -1;
    try {
        action = KCEditorMenu::Show(m_PopupMenu, *m_GUI, event, &title);
        KCFixedString<63> param;
        // A description line copies its parameter's name and goes on with action 0, for which
        // DoAction's default sets m_Modes to 0.
        if (action != -1 && ExtractParamNameFromXMLmenuString(title.c_str(), param))
            Utils::CopyStringToClipboard(param.c_str());
        if (action != -1) DoAction(action, title, event);
    } catch (...) {
        KELVO_LOG(eLogError, "CKelvoEditModes_X::PopupMenu_DoEditModes", title.c_str() << " has failed");
    }
    // Reached after an exception too, so the menu doesn't leak and the next activation starts with
    // a new one.
    DisposeMenu(m_PopupMenu);
    m_PopupMenu = nullptr;
}

void CKelvoEditModes_X::DoAction(int action, const KCFixedString<255>& title, KCEventData* event) {
    // Asked for anew, since the menu has run in between and the algorithm may be gone.
    cALGORITHM* alg = m_GUI->GetAlg();
    if (!alg) return;
    // Asks for a file, with a name made of the code and the ending, and calls the given writer
    // only for a valid path.
    const auto dump = [&](KCFourCC code, const char* ending,
                          void (KCEditModesOutput::*write)(FM::KCStPath&)) {
        FM::KCStPath path;
        GetFileFromUser(path, KCFixedString<63>("") << code << ending);
        if (path.IsValid()) (this->*write)(path);
    };
    switch (action) {
    case eTabMaker: SetEditor(std::make_shared<KCGUIEditorTabMapMaker>(this, m_GUI, alg)); break;
    case eGUIEditor: EnterGUIEditorMode(); break;
    // One class serves both; it gets the action to tell them apart.
    case ePageTableMaker:
    case eOnePerPageMaker:
        SetEditor(std::make_shared<KCGUIEditorPageTableMaker>(this, m_GUI, alg, action));
        break;
    case eDumpGUI: dump(alg->GetAlgSubType(), " OutputGUI.xml", &KCEditModesOutput::OutputToXML_GUI); break;
    case eDumpParams:
        dump(alg->GetAlgSubType(), " OutputParam.xml", &KCEditModesOutput::OutputToXML_Params);
        break;
    case eDumpPresets:
        dump(alg->GetAlgSubType(), " OutputPresets.xml", &KCEditModesOutput::OutputToXML_Presets);
        break;
    case eDumpPageTables:
        dump(alg->GetAlgType(), "_PageTables.xml", &KCEditModesOutput::OutputToXML_DefaultPageTables);
        break;
    case eShowMousePosition: MouseInfo_ToggleOnOff(); break;
    case ePresetMenu: m_GUI->System_ExecutePresetMenu(event); break;
    case eSave: m_GUI->System_ExecuteSavePreset(event->GetMouseLocation()); break;
    case eSkin: m_GUI->UpdateSkin(title.c_str()); break;
    case eDumpStreams: DumpStreams(*m_GUI, *alg); break;
    case eDumpValues: DumpValues(*alg); break;
    case eInstanceName:
        if (const char* name = GetInstanceName(*alg)) Utils::CopyStringToClipboard(name);
        break;
    // A text command leaves m_Modes as it is; whatever has neither a case nor a command clears it.
    default:
        for (const auto& [command, text] : kCommands)
            if (command == action) {
                alg->TextCommand(text, nullptr);
                return;
            }
        m_Modes = 0;
    }
}

// Takes what stands between the first two quotes of a line with Param Name in it: Param
// Name="Gain"/> gives Gain. Without a closing quote it takes the rest less its last character, so
// Param Name="Gain> gives Gain as well. Without a quote at all the name is empty and the result is
// still true.
bool CKelvoEditModes_X::ExtractParamNameFromXMLmenuString(const char* text, KCFixedString<63>& name) {
    const KCFixedString<63> line(text);
    std::string_view rest = line.view();
    if (rest.size() < 10 || rest.find("Param Name") == rest.npos) return false;
    const size_t begin = rest.find('"');
    rest = begin == rest.npos ? std::string_view() : rest.substr(begin + 1);
    const size_t end = rest.find('"');
    if (end != rest.npos)
        rest = rest.substr(0, end);
    else if (!rest.empty())
        rest.remove_suffix(1);
    name = KCFixedString<63>(rest.data(), rest.size());
    return true;
}
