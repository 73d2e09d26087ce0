#pragma once

#include "Export.h"

#include <memory>

namespace platform {
class file_lock;
}

namespace kvKelvoV13_1_0_186::FM {

/// For whoever reads, changes and writes a file of the user's presets or preferences: nobody else does so
/// meanwhile, in no process. Its holder may take it again, but asks the user nothing and waits for no
/// instance.
///
/// When somebody keeps it for a second, and where there is none, work goes on without.
class KELVO_API KCUserFilesLock {
public:
    KCUserFilesLock();
    KCUserFilesLock(const KCUserFilesLock&) = delete;
    KCUserFilesLock& operator=(const KCUserFilesLock&) = delete;
    ~KCUserFilesLock();

private:
    std::unique_ptr<platform::file_lock> m_Lock; ///< null: the thread had it already
};

} // namespace kvKelvoV13_1_0_186::FM
