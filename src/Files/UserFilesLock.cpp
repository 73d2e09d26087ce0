/*
 * Locks nest per thread: a depth count lets only the outermost object take the file lock in the
 * user's local data folder.
 */
#include "Files/UserFilesLock.h"

#include "Platform/files.h"

namespace kvKelvoV13_1_0_186::FM {

namespace {

constexpr int kPatience = 1000; // in milliseconds

thread_local int t_Depth = 0;

} // namespace

KCUserFilesLock::KCUserFilesLock() {
    std::string folder;
    // The count rises even without a folder, since the destructor lowers it in any case.
    if (t_Depth++ == 0 && platform::standard_folder(platform::folder::local_data, folder, true))
        m_Lock = std::make_unique<platform::file_lock>(folder + "/kelvo-user-files.lock", kPatience);
}
KCUserFilesLock::~KCUserFilesLock() { --t_Depth; }

} // namespace kvKelvoV13_1_0_186::FM
