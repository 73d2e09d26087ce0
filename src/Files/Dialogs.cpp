#include "Files/Dialogs.h"

#include "Platform/settings.h"
#include "Platform/user.h"

#include <algorithm>
#include <string>

namespace kvKelvoV13_1_0_186::FM {

namespace {

/// The names under which the installer records folders.
constexpr struct {
    const char* Indicator;
    const char* Setting;
} g_Locations[] = {
    {"MainInstallationFolder", "LocationKelvo"},
    {"MainPluginFolder", "Location"},
    {"V9PluginFolder", "LocationV9"},
    {"KPAPIShellsFolder", "LocationKPAPI"},
    {"TressikModulesFolder", "LocationTressikModules"},
    {"TressikOVModulesFolder", "LocationTressikOVModules"},
    {"OVStudioModulesFolder", "LocationOVStudioModules"},
    {"OVForVenueModulesFolder", "LocationOVforVenueModules"},
    {"ZandrModulesFolder", "LocationZandrelModules"},
    {"OVStudio2ModulesFolder", "LocationOVStudioModules"},
    {"V10PluginFolder", "LocationV10"},
    {"V11PluginFolder", "LocationV11"},
    {"V12PluginFolder", "LocationV12"},
    {"V13PluginFolder", "LocationV13"},
    {"VarnelModulesFolder", "LocationVarnelModules"},
    {"PlindorModulesFolder", "LocationPlindorModules"},
    {"ZandrNativeModulesFolder", "LocationZandrelNativeModules"},
};

const char* FindSetting(const char* indicator) {
    const KCFixedString<63> name = indicator;
    const auto* found =
        std::ranges::find_if(g_Locations, [&](auto& l) { return name.view() == l.Indicator; });
    return found == std::end(g_Locations) ? nullptr : found->Setting;
}

platform::file_request Request(const KCDialogCreationOptions& options) {
    platform::file_request request;
    request.owner = static_cast<platform::window*>(options.m_ParentWindow);
    request.title = options.m_Title.view();
    request.name = options.m_DefaultFileName.view();
    if (options.m_StartFolder.IsValid()) request.folder = options.m_StartFolder.GetNativePathString().view();
    request.force_folder = options.m_Flags & eDialogForceStartFolder;
    return request;
}

void AddEachType(const KCDialogCreationOptions& options, platform::file_request& request) {
    for (const SFileTypeFilter& type : options.m_FileTypes) {
        KCFixedString<63> name = type.m_Description;
        name << " (*." << type.m_Extension << ")";
        request.types.emplace_back(name.view(), KCFixedString<31>("*.", type.m_Extension.c_str()).view());
    }
}

void AddAllTypesAsOne(const KCDialogCreationOptions& options, platform::file_request& request) {
    if (options.m_FileTypes.empty()) return;
    std::string patterns;
    for (const SFileTypeFilter& type : options.m_FileTypes)
        patterns.append(patterns.empty() ? "*." : ";*.").append(type.m_Extension.view());
    request.types.emplace_back(options.m_FileTypes.front().m_Description.view(), patterns);
}

/// The system's form of its error numbers as results.
int SystemResult(uint32_t error) { return static_cast<int>(0x80070000 | (error & 0xFFFF)); }

int Ask(const platform::file_request& request, KCDialogReply& reply) {
    std::string chosen;
    if (!platform::file_dialog(request, chosen, reply.m_Chosen)) return SystemResult(platform::last_error());
    if (!reply.m_Chosen) return eNoErr;
    const KCStPath path(chosen.c_str(), true);
    const int error = path.GetError();
    reply.m_Chosen = error == eNoErr;
    if (reply.m_Chosen) reply.m_Path = path;
    return error;
}

} // namespace

int SaveAsDialog(const KCDialogCreationOptions& options, KCDialogReply& reply) {
    reply.m_Chosen = false;
    platform::file_request request = Request(options);
    request.kind = platform::file_request::kind::save;
    AddEachType(options, request);
    if (!options.m_FileTypes.empty()) request.extension = options.m_FileTypes.front().m_Extension.view();
    return Ask(request, reply);
}

int SelectFileSystemObjectDialog(const KCDialogCreationOptions& options, KCDialogReply& reply) {
    reply.m_Chosen = false;
    platform::file_request request = Request(options);
    if (options.m_Flags & eDialogChooseFolder) {
        request.kind = platform::file_request::kind::folder;
    } else if (options.m_Flags & eDialogUseFileTypes) {
        const bool isOneEntry = options.m_Flags & eDialogOneEntryForAllTypes;
        (isOneEntry ? AddAllTypesAsOne : AddEachType)(options, request);
    }
    const platform::others_disabled modal;
    return Ask(request, reply);
}

int SelectFileSystemObjectDialogTree(const KCDialogCreationOptions& options, KCDialogReply& reply) {
    reply.m_Chosen = false;
    if (!(options.m_Flags & eDialogChooseFolder)) return eNoErr;
    platform::file_request request = Request(options);
    request.kind = platform::file_request::kind::folder;
    request.name.clear();
    request.force_folder = true;
    const int result = Ask(request, reply);
    if (request.owner) platform::set_focus(request.owner);
    return result;
}

bool IsValidIndicator(const char* indicator) { return FindSetting(indicator) != nullptr; }

int GetPathFromIndicator(const char* indicator, KCStPath& path) {
    using platform::setting_view;
    constexpr size_t longest = 259;

    const char* setting = FindSetting(indicator);
    if (!setting) return eSomeThingNotInitailzed;
    std::string folder;
    bool found = false;
    for (const setting_view view : {setting_view::common, setting_view::bits_32, setting_view::bits_64}) {
        platform::setting_kind kind{};
        found = platform::read_setting(platform::setting_root::machine, view, "SOFTWARE\\Kelvo", setting,
                                       folder, kind) &&
                kind == platform::setting_kind::text && folder.size() <= longest;
        if (found && !folder.empty()) break;
    }
    if (!found) return eGenericErr;
    if (folder.size() <= 3) return eMemNullPointer;
    const KCStPath recorded(folder.c_str(), true);
    const int error = recorded.GetError();
    if (error == eNoErr) path = recorded;
    return error;
}

} // namespace kvKelvoV13_1_0_186::FM

int CustomBrowseIRFile(const KCFixedStringBase& prompt, const FM::KCStPath& startFolder, FM::KCStPath& result,
                       void* parentWindow) {
    FM::KCDialogCreationOptions options;
    options.m_FileTypes = {{"Wave files", "wav", ".wav", "xxxx"}, {"Kelvo IR files", "kir", ".kir", "xxxx"}};
    options.m_Prompt = prompt;
    options.m_Title = prompt.empty() ? "Select Impulse Response" : prompt.c_str();
    options.m_Flags = 0x25;
    options.m_StartFolder = startFolder;
    options.m_ParentWindow = parentWindow;
    FM::KCDialogReply reply;
    if (const int error = FM::SelectFileSystemObjectDialog(options, reply)) return error;
    if (!reply.m_Chosen) return eUserCanceled;
    result = reply.m_Path;
    return eNoErr;
}
