#pragma once
// The system's file dialogs, and the folders that installers record by name.

#include "Core/FixedString.h"
#include "Core/FourCC.h"
#include "Files/Path.h"

#include <cstdint>
#include <vector>

namespace kvKelvoV13_1_0_186 {
namespace FM {

/// One file type that a dialog offers.
struct SFileTypeFilter {
    KCFixedString<63> m_Description; ///< "XML files"
    KCFixedString<31> m_Extension;   ///< "xml"
    KCFourCC m_FileType;             ///< these two are not shown
    KCFourCC m_Creator;
};

enum KEDialogFlags : uint32_t {
    eDialogUseFileTypes = 0x1,
    eDialogChooseFolder = 0x2,
    eDialogForceStartFolder = 0x80, ///< else the user's last folder may come first
    eDialogOneEntryForAllTypes = 0x100,
};

struct KELVO_API KCDialogCreationOptions {
    std::vector<SFileTypeFilter> m_FileTypes;
    uint32_t m_Flags = 0; ///< KEDialogFlags; others have no effect
    KCFixedString<255> m_DefaultFileName;
    KCFixedString<127> m_Prompt; ///< not shown
    KCFixedString<63> m_Title;
    KCStPath m_StartFolder;
    void* m_ParentWindow = nullptr;
};

struct KELVO_API KCDialogReply {
    KCStPath m_Path;
    bool m_Chosen = false; ///< false: the user cancelled
};

// All three run on the thread of the user interface, and return 0 also when the user cancelled; otherwise the
// system's result code.

/// Offers every file type; a name without one of their extensions gets the first.
KELVO_API int SaveAsDialog(const KCDialogCreationOptions& options, KCDialogReply& reply);
/// Chooses a file, or a folder. No other window of the process takes input meanwhile.
KELVO_API int SelectFileSystemObjectDialog(const KCDialogCreationOptions& options, KCDialogReply& reply);
/// Chooses a folder in a tree. Without eDialogChooseFolder nothing is asked.
KELVO_API int SelectFileSystemObjectDialogTree(const KCDialogCreationOptions& options, KCDialogReply& reply);

/// Names such as "V13PluginFolder", matched with case.
KELVO_API bool IsValidIndicator(const char* indicator);
/// The folder that the installer recorded under this name. The path changes only on success.
KELVO_API int GetPathFromIndicator(const char* indicator, KCStPath& path);

} // namespace FM
} // namespace kvKelvoV13_1_0_186

/// Asks for an impulse response; eUserCanceled when there is none.
KELVO_API int CustomBrowseIRFile(const KCFixedStringBase& prompt, const FM::KCStPath& startFolder,
                                 FM::KCStPath& result, void* parentWindow);
