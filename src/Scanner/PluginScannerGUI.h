#pragma once

#include "Core/Errors.h"
#include "Core/FixedString.h"

namespace kvKelvoV13_1_0_186 {

namespace FM {
class KCStPath;
}
namespace XML {
class CMapNames;
class CXMLElement;
} // namespace XML

/// The question for the folder with the plug-ins, in the host's own words.
class KELVO_API KCPluginScannerGUI {
public:
    virtual ~KCPluginScannerGUI() = default;

    /// Texts that the preferences leave out stay as they are.
    int GetPrefs(const XML::CMapNames& names, const XML::CXMLElement* root);
    KCFixedString<63>& GetPreferencesDialogTitle() { return m_PreferencesTitle; }
    /// The process's front window owns the dialog; else nobody does.
    void AttachToFrontWindow() { m_AttachToFrontWindow = true; }
    /// A dialog without an owner needs no window of its own here.
    void CreateTempParentWindow() {}

    /// eUserCanceled leaves the path.
    int GetPathToPluginFolderFromUser(FM::KCStPath& folder);

private:
    KCFixedString<63> m_FolderTitle;
    KCFixedString<127> m_FolderMessage;
    KCFixedString<63> m_PreferencesTitle;
    bool m_AttachToFrontWindow = false;
};

} // namespace kvKelvoV13_1_0_186
