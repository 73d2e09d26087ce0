#include "Scanner/PluginScannerGUI.h"

#include "Core/System.h"
#include "Files/Dialogs.h"
#include "XML/ElementIndex.h"

#include <utility>

namespace kvKelvoV13_1_0_186 {

int KCPluginScannerGUI::GetPrefs(const XML::CMapNames& names, const XML::CXMLElement*) {
    const std::pair<const char*, KCFixedStringBase*> texts[] = {
        {"FolderSelectionDialogTitle", &m_FolderTitle},
        {"FolderSelectionDialogMessage", &m_FolderMessage},
        {"PreferencesDialogTitle", &m_PreferencesTitle},
    };
    for (const auto& [name, text] : texts)
        if (const XML::CXMLElement* element = names.FindElement(name)) *text = element->m_Text.c_str();
    return eNoErr;
}

int KCPluginScannerGUI::GetPathToPluginFolderFromUser(FM::KCStPath& folder) {
    FM::KCDialogCreationOptions options;
    options.m_Prompt = m_FolderMessage;
    options.m_Title = m_FolderTitle;
    options.m_Flags = FM::eDialogChooseFolder;
    if (m_AttachToFrontWindow) options.m_ParentWindow = Utils::FindMainWindow(Utils::GetCurrentProcessID());
    FM::KCDialogReply reply;
    if (const int error = FM::SelectFileSystemObjectDialog(options, reply)) return error;
    if (!reply.m_Chosen) return eUserCanceled;
    folder = reply.m_Path;
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186
