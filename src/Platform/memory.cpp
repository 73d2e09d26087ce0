/*
 * Reads the memory figures of the machine and the process from /proc, and maps named blocks that
 * several processes share. map_shared opens the file of a name, open_block decides under flock
 * whether to make its contents new or to join those in use, and unmap_shared gives the block up.
 * The locks tell who is there: a user keeps a shared one as long as he has the block, so getting
 * an exclusive one proves that nobody else does.
 */
#include "Platform/files.h"
#include "Platform/process.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <string_view>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

/// The kilobytes behind a name such as "MemFree:", in bytes.
static uint64_t bytes_of(std::string_view text, std::string_view name) {
    // strtoull skips the blanks before the number and stops at the unit; a name that is missing
    // gives 0.
    size_t at = text.find(name);
    return at == text.npos ? 0 : strtoull(text.data() + at + name.size(), nullptr, 10) * 1024;
}

memory_figures memory() {
    constexpr uint64_t k_address_space = uint64_t{1} << 47;
    memory_figures figures;
    std::string machine, process;
    read_file("/proc/meminfo", machine);
    read_file("/proc/self/status", process);
    figures.physical_total = bytes_of(machine, "MemTotal:");
    figures.physical_free = bytes_of(machine, "MemAvailable:");
    figures.paging_total = figures.physical_total + bytes_of(machine, "SwapTotal:");
    figures.paging_free = figures.physical_free + bytes_of(machine, "SwapFree:");
    figures.address_total = k_address_space;
    // Without the min, a size above the limit would wrap round to a huge free figure.
    figures.address_free = k_address_space - std::min(k_address_space, bytes_of(process, "VmSize:"));
    return figures;
}

namespace {

struct shared_block {
    std::string name;
    int descriptor;
    void* address;
    size_t bytes;
};

} // namespace

static size_t whole_pages(uint64_t bytes) {
    size_t page = size_t(sysconf(_SC_PAGESIZE));
    // With pages of 4096, 5000 bytes become 9095 / 4096 = 2 pages, or 8192.
    return (bytes + page - 1) / page * page;
}

static bool wait_for_lock(int descriptor, int kind) {
    while (flock(descriptor, kind) != 0)
        if (errno != EINTR) return fail_with_errno();
    return true;
}

enum class opened { yes, no, again };

/// Whoever finds nobody else there makes the block new. It is mapped only under the shared lock that keeps
/// it.
static opened open_block(int descriptor, size_t bytes) {
    struct stat status {};
    if (flock(descriptor, LOCK_EX | LOCK_NB) == 0) {
        // The last user may have unlinked the file between shm_open and this lock; a block made in
        // it could no longer be found by name.
        if (fstat(descriptor, &status) != 0 || status.st_nlink == 0) return opened::again;
        // Cutting the file to nothing drops old contents, so the new bytes are all zero.
        // posix_fallocate returns its error instead of setting errno.
        int error = ftruncate(descriptor, 0) == 0 ? posix_fallocate(descriptor, 0, off_t(bytes)) : errno;
        if (error) return fail(from_errno(error)), opened::no;
    }
    // Turning the exclusive lock into a shared one is not atomic: another process may come
    // between, so the file is looked at again below.
    if (!wait_for_lock(descriptor, LOCK_SH)) return opened::no;
    if (fstat(descriptor, &status) != 0) return fail_with_errno(), opened::no;
    if (status.st_nlink == 0 || status.st_size == 0) return opened::again; // its last user was just leaving
    if (whole_pages(uint64_t(status.st_size)) < bytes) return fail(error_memory), opened::no;
    return opened::yes;
}

/// One name is one file: nothing in it leads elsewhere, and each user has blocks of his own.
static std::string block_name(const char* name) {
    std::string file = "/kelvo-" + std::to_string(geteuid()) + "-";
    for (; *name; ++name) {
        // "a/b" becomes "a%2Fb", and a literal "a%2Fb" becomes "a%252Fb", so they stay two names.
        if (*name == '/')
            file += "%2F";
        else if (*name == '%')
            file += "%25";
        else
            file += *name;
    }
    return file;
}

void* map_shared(const char* name, size_t bytes, void*& handle) {
    handle = nullptr;
    if (!name || bytes == 0 || bytes > size_t(INT64_MAX) / 2) return fail(error_bad_argument), nullptr;
    bytes = whole_pages(bytes);
    std::string file = block_name(name);
    while (true) {
        int descriptor = shm_open(file.c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
        struct stat status {};
        if (descriptor < 0 || fstat(descriptor, &status) != 0) return fail_with_errno(), nullptr;
        opened result = opened::no;
        if (status.st_uid == geteuid())
            result = open_block(descriptor, bytes);
        else
            fail(error_denied);
        if (result == opened::yes) {
            void* address = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, 0);
            if (address != MAP_FAILED) {
                handle = new shared_block{file, descriptor, address, bytes};
                return address;
            }
            fail_with_errno();
        }
        ::close(descriptor);
        if (result != opened::again) return nullptr;
    }
}

void unmap_shared(void*& handle) {
    auto* block = static_cast<shared_block*>(handle);
    handle = nullptr;
    if (!block) return;
    // The mapping goes first: whoever gets the exclusive lock next may cut the file to nothing.
    munmap(block->address, block->bytes);
    // Only the last one gets it alone. Who waits for it meanwhile finds it unlinked, and makes a new one.
    if (flock(block->descriptor, LOCK_EX | LOCK_NB) == 0) shm_unlink(block->name.c_str());
    ::close(block->descriptor);
    delete block;
}

} // namespace platform
