// The about box and the help menu.

#include "Algorithm/Algorithm.h"
#include "Algorithm/PublicAlg.h"
#include "Components/ComponentFilter.h"
#include "Components/KelvoInfo.h"
#include "Core/ASCII.h"
#include "Core/Logger.h"
#include "Core/System.h"
#include "Core/Utf8.h"
#include "GUI/Frame/SizeAndSkinPrefs.h"
#include "GUI/Frame/StandardGUI.h"
#include "GUI/Input/EventMenu.h"
#include "PluginView/Dialogs.h"
#include "PluginView/PluginView.h"
#include "Resources/ResHandles.h"
#include "Resources/ResourceManager.h"

#include <algorithm>

using namespace PluginViewManager;

// ---- The about box ----

void KCStandardGUICommands::System_ExecuteAbout() {
    const KCGUIEntryPoint entry(m_GUI);
    if (!m_GUI.GetAlg()) return;
    const CPublicAlg alg(m_GUI.GetAlg());
    // The company lines come from the same resource, InfoXML 1000, that GetKelvoLibNameForAboutBox
    // reads for the library's name.
    CKelvoInfo company(m_GUI.ResourceContainer());
    company.ReadFromResource("InfoXML", 1000);

    KCAboutBoxInfo info(m_GUI.ResourceContainer());
    info.view = m_GUI.GetPluginView();
    info.imageId = m_GUI.GetAboutPictResID();
    const KCResKey picture("PNG_", info.imageId);
    // Without the picture, imagePath stays empty while imageId is still set.
    if (RM::DoesResourceExist(info.ResourceContainer(), picture))
        info.imagePath =
            RM::KCStResCacheFile(info.ResourceContainer(), picture).GetCacheFilePath().GetNativePathString();
    info.title = KCFixedString<63>("About ") << alg.GetAlgName() << "...";
    // The places are fixed: name, version, shell, library and process type, then the company's
    // lines from 5 on. The shell's line stays empty if the plug-in has no such value. The copy
    // below checks no bounds, so m_CompanyInfo may have at most five entries unless this size
    // grows with it.
    info.lines.resize(10);
    info.lines[0] = alg.GetAlgName();
    info.lines[1] = ("Version: " + GetModifiedVersion(alg.GetVersNumString())).c_str();
    if (alg.GetAlg()->HasPluginValue("shell_file_name")) info.lines[2] = GetShellNameForAboutBox();
    info.lines[3] = GetKelvoLibNameForAboutBox();
    info.lines[4] << "Process Type: " << alg.GetProcessorTypeString() << " [" << GteNumBitsOfProcessCodeArch()
                  << "bit]";
    std::copy(std::begin(company.m_CompanyInfo), std::end(company.m_CompanyInfo), info.lines.begin() + 5);
    KCPluginViewCreateOptions unused;
    ActivateAboutBox(info, unused);
}

std::string KCStandardGUICommands::GetModifiedVersion(const KCFixedString<511>& version) {
    constexpr std::string_view kAuthor = "Compiled by";
    std::string text(version.view());
    const size_t author = text.find(kAuthor);
    // Breaks the line after the first "Compiled by": "1.2 Compiled by X" becomes "1.2 Compiled by
    // - ", a line break and " X". Text without the phrase is returned unchanged.
    if (author != std::string::npos) text.insert(author + kAuthor.size(), " - \r\n");
    return text;
}

KCFixedString<255> KCStandardGUICommands::GetShellNameForAboutBox() {
    cALGORITHM* const alg = m_GUI.GetAlg();
    if (!alg) return {};
    return KCFixedString<255>(alg->GetPluginValue_c_str("shell_file_name", "unknown shell file name"))
           << " -\r\nVersion: "
           << alg->GetPluginValue_c_str("shell_build_number", "unknown shell build number");
}

KCFixedString<255> KCStandardGUICommands::GetKelvoLibNameForAboutBox() {
    cALGORITHM* const alg = m_GUI.GetAlg();
    std::string artistLibraries, shells, name;
    if (alg) GetArtistAndKelvoLibWithPhase(*alg, KCResKey("InfoXML", 1000), artistLibraries, shells, &name);
    // Only the call above can fill the name, and it needs alg, so this return also covers a null
    // alg before alg is used below.
    if (name.empty()) return {};
    FM::KCStPath container;
    RM::GetContainerPath(alg->ResourceContainer(), container);
    KCFixedString<511> version;
    // The library is looked up by its name in the folder that holds the plug-in's container, and
    // the version is read from that file.
    Utils::GetVersionString(FM::KCStPath(container.GetParent(), name.c_str()), version, false);
    return (name + " - \r\nVersion: " + GetModifiedVersion(version)).c_str();
}

int KCStandardGUICommands::GteNumBitsOfProcessCodeArch() {
    static constexpr KCFourCC kHostKnows[] = {"tqPI", "ovDS", "ovTI", "ovXP", "ovNT", "mxTQ"};
    constexpr int32_t kFamilyOf32Bits = 2;
    const cALGORITHM* const alg = m_GUI.GetAlg();
    // Only the listed component types are asked. Without a callback, or with any other type, the
    // answer is 64.
    if (!alg || !alg->GetExecCallBack() ||
        std::ranges::find(kHostKnows, alg->GetCD().componentType) == std::end(kHostKnows))
        return 64;
    // The host writes its answer through these pointers. If it writes nothing, isKnown stays 0 and
    // the result is 64; only a known family of 2 gives 32.
    int32_t family = 1, isKnown = 0;
    alg->GetExecCallBack()(KPAPI_PROCESS_MEMORY::eHostGetProcessorFamily, alg->GetExecRefcon(), &family,
                           &isKnown, &isKnown);
    return isKnown && family == kFamilyOf32Bits ? 32 : 64;
}

// ---- The help menu ----

namespace {

/// The items' user data. Any other is that of a plug-in.
enum KEHelpItem : intptr_t {
    // The sizes take 1 to 5, one for each row of kSizes. A sixth row would get the number 6, which
    // already belongs to eSizeForAll, so the numbers after it would have to move first.
    eFirstSize = 1, ///< and one for each of kSizes
    eSizeForAll = 6,
    eUserManual = 8,
    eSystemGuide = 9,
    eNoiseOff = 10,
    eNoiseOn = 11,
    eMoreInfo = 12,
};

// The order matters, because an item's number is its row plus one. These factors are all exact in
// binary, so comparing them with == works; one such as 1.1 might not match after being stored with
// less precision.
constexpr struct {
    const char* title;
    double factor;
} kSizes[] = {{"75%", 0.75}, {"100%", 1.0}, {"125%", 1.25}, {"150%", 1.5}, {"200%", 2.0}};

void AddItem(KSMenu* menu, const char* title, intptr_t userData, unsigned flags = 0, short menuID = -1) {
    KCMenuItemInfo item;
    item.title = title;
    item.flags = flags;
    item.menuID = menuID;
    // The pointer only carries the number. ExecuteHelpItem turns it back into an integer, and it
    // must not be dereferenced.
    item.SetUserData(reinterpret_cast<void*>(userData));
    AddMenuItem(menu, item);
}

void AddSizes(KSMenu* menu, double current) {
    AddItem(menu, "GUI Size:", 0, eItemDisabled);
    intptr_t number = eFirstSize;
    // A current factor that is not in the table leaves all sizes unchecked.
    for (const auto& [title, factor] : kSizes)
        AddItem(menu, title, number++, factor == current ? unsigned{eItemChecked} : 0U);
    AddItem(menu, "Apply as Default to All", eSizeForAll);
    AddItem(menu, "", 0, eItemSeparator);
}

/// On the maker's website.
std::string Page(const std::string& path) { return std::string("https://") + KelvoWebDomain + '/' + path; }

int ShowAlert(const CStandardGUI_X& gui, const char* title, const char* message) {
    KCGetUserTextCreateOpts options;
    options.view = gui.GetPluginView();
    options.title = title;
    options.message = message;
    return AlertBox(options);
}

} // namespace

void KCStandardGUICommands::AddNoiseGenMenuItem(KSMenu* menu, const KCMenuCreationOptions& options) {
    constexpr short kMenuID = 2020;
    const bool isOn = m_GUI.GetAlg() && m_GUI.GetAlg()->IsNoiseGenEnabled();
    KSMenu* subMenu = nullptr;
    CreatePopupMenu(options, subMenu);
    AddItem(subMenu, "On", eNoiseOn, isOn ? unsigned{eItemChecked} : 0U, kMenuID);
    AddItem(subMenu, "Off", eNoiseOff, isOn ? 0U : unsigned{eItemChecked}, kMenuID);
    KCMenuItemInfo item;
    item.title = isOn ? "Analog Noise On" : "Analog Noise Off";
    // The submenu is disposed of here only if it could not be attached. Once attached it is part
    // of the menu, which still has to show it.
    if (AddSubMenu(menu, item, subMenu) != 0) DisposeMenu(subMenu);
    AddItem(menu, "", 0, eItemSeparator);
}

void KCStandardGUICommands::AddPluginSpecificHelpMenuItems(KSMenu* menu,
                                                           const KCMenuCreationOptions& options) {
    if (m_GUI.GetAlg() && m_GUI.GetAlg()->GetPluginValue_bool("enable_noise_gen_menuitem", false))
        AddNoiseGenMenuItem(menu, options);
}

void KCStandardGUICommands::System_ExecuteHelp(KCPoint2D<short> location, double scale) {
    const KCGUIEntryPoint entry(m_GUI);
    if (!m_GUI.GetAlg()) return;
    const KCMenuCreationOptions options = m_GUI.GetMenuCustomization();
    const KCEventMenu menu(options);
    if (!menu) return;
    // The sizes appear only for a plug-in that declares that it can be resized.
    if (m_GUI.GetAlg()->GetPluginValue_bool("GUI_resize_supported", false))
        AddSizes(menu, m_GUI.GetGuiScalingFactor());
    AddPluginSpecificHelpMenuItems(menu, options);
    AddItem(menu, "User Manual", eUserManual);
    AddItem(menu, "Kelvo System Guide", eSystemGuide);
    AddItem(menu, "More Info", eMoreInfo);
    // The plug-in's items come last and share the number space. User data of 1 to 6 or 8 to 12
    // would run a built-in command instead of reaching ExecuteHelpMenuCustomItem.
    m_GUI.AddCustomItemsToHelpMenu(menu);

    KCMenuItemInfo chosen;
    const int error = ActivatePopup(
        {.menu = menu, .view = m_GUI.GetPluginView(), .location = location, .scale = scale}, chosen);
    // The algorithm is asked for again, because it may have gone while the menu was open, and
    // ExecuteHelpItem uses it without a check of its own.
    if (error == 0 && m_GUI.GetAlg()) ExecuteHelpItem(chosen.GetUserData());
}

void KCStandardGUICommands::ExecuteHelpItem(void* userData) {
    const auto item = reinterpret_cast<intptr_t>(userData);
    switch (item) {
    case eSizeForAll:
        // Stores the size now in use under a name common to all plug-ins. This window does not
        // change, whereas ChangeSize stores under the plug-in's own type.
        GuiSizes::getInstance().WriteGuiSizeToPrefs(KCFixedString<15>("AllPlugins"),
                                                    m_GUI.GetGuiScalingFactor(), true);
        return;
    case eUserManual: LaunchHelpFile(); return;
    case eSystemGuide: Utils::OpenURL(Page("system-guide.pdf").c_str()); return;
    case eNoiseOff: m_GUI.GetAlg()->SetNoiseGenLevel(0); return;
    case eNoiseOn: m_GUI.GetAlg()->SetNoiseGenLevel(1); return;
    case eMoreInfo: LaunchMoreInfo(); return;
    default: break;
    }
    // "150%" is the fourth size, so it arrives as 4 and reads kSizes[3], which is 1.5. Numbers
    // outside the sizes go to the plug-in.
    if (item >= eFirstSize && item < eSizeForAll)
        ChangeSize(kSizes[item - eFirstSize].factor);
    else
        m_GUI.ExecuteHelpMenuCustomItem(userData);
}

void KCStandardGUICommands::ChangeSize(double factor) {
    // Choosing the size that is already set neither redraws nor writes the preferences.
    if (factor == m_GUI.GetGuiScalingFactor()) return;
    // The check comes before any change, so a refused size leaves both the window and the stored
    // preference as they were.
    if (!m_GUI.IsScalingFactorFitsCurrentScreen(factor)) {
        ShowAlert(m_GUI, "Alert",
                  "Resizing the plugin to a size bigger than the screen is not supported.\n"
                  "Please choose a smaller size.");
        return;
    }
    m_GUI.SetGuiScalingFactor(factor);
    m_GUI.SetNeedToRedrawGUI();
    GuiSizes::getInstance().WriteGuiSizeToPrefs(FourCCToString(m_GUI.GetAlg()->GetAlgType()), factor, false);
}

// ---- Documents ----

int LaunchHelpFile(const FM::KCStPath& pluginPath, const char* manualName) {
    // A manual called "Foo" is expected at Contents/Resources/Foo.pdf inside the plug-in. A
    // missing file has its own error code, so that the caller can tell it from a failure to open
    // the file.
    const KCFixedString<255> name(manualName, ".pdf");
    const FM::KCStPath manual(FM::KCStPath(pluginPath, "Contents/Resources"), name.c_str());
    return manual.IsExist() ? Utils::OpenURL(manual.GetNativePathString().c_str()) : eFMFileNotFound;
}

int KCStandardGUICommands::LaunchHelpFile() {
    const KCGUIEntryPoint entry(m_GUI);
    const cALGORITHM* const alg = m_GUI.GetAlg();
    if (!alg) return eFMFileNotFound;
    // The leading :: is needed, since inside the class the plain name finds only the member
    // functions.
    const int error = ::LaunchHelpFile(alg->GetCD().pluginFilePath, alg->GetUserManualName().c_str());
    if (error == 0) return 0;
    // Every error but a missing file is put down to the viewer. After an alert the caller gets the
    // alert's result and not this error.
    KCFixedString<255> message("Documentation viewer (PDF) is not installed");
    if (error == eFMFileNotFound)
        message.clear() << "The plug-in documentation file '" << alg->GetUserManualName()
                        << ".pdf' is missing.";
    return ShowAlert(m_GUI, "", message.c_str());
}

void KCStandardGUICommands::LaunchMoreInfo() {
    constexpr char kHexDigits[] = "0123456789ABCDEF";
    KCFixedString<127> path("products/");
    const KCFixedString<4> product = FourCCToString(m_GUI.GetCD().componentSubType);
    // The four characters may include some that a web address can't hold, so all but ASCII letters
    // and digits are written as % and two hex digits: "A b1" becomes "A%20b1".
    for (const char c : product) {
        if (IsAlphaNumASCII(c))
            path << c;
        else
            path << '%' << kHexDigits[uint8_t(c) >> 4] << kHexDigits[c & 15];
    }
    Utils::OpenURL(Page(path.c_str()).c_str());
}

int KCStandardGUICommands::GetPathToIconFile(KCFixedStringBase& path) {
    const short id = m_GUI.GetIconPictResID();
    const KCResKey icon("PNG_", id);
    // An id of -1 stands for no icon. On each of the failing returns path keeps what it held
    // before.
    if (id == -1 || m_GUI.GetGUIFlag(eGUIFlagNoImages) ||
        !RM::DoesResourceExist(m_GUI.ResourceContainer(), icon))
        return eRMResNotFound;
    RM::KCStResCacheFile file(m_GUI.ResourceContainer(), icon);
    // IsValid fills in error, which is then passed on to the caller as the reason.
    if (int error = 0; !file.IsValid(error)) {
        KELVO_LOG(eLogError, "CStandardGUI_X::GetPathToIconFile",
                  "Could not find file for Icon resource PNG_#" << id);
        return error;
    }
    path = file.GetCacheFilePath().GetNativePathString();
    return 0;
}
