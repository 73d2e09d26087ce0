#include "Platform/modules.h"

#include "Core/ASCII.h"
#include "Platform/files.h"

#include <boost/filesystem/operations.hpp>

#include <algorithm>
#include <compare>
#include <cstring>
#include <dlfcn.h>
#include <elf.h>
#include <fcntl.h>
#include <link.h>
#include <memory>
#include <mutex>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace platform {

// ---- The file and its resource section

namespace {

using bytes = std::span<const uint8_t>;

/// A read-only view of a whole file.
class mapped_file {
public:
    explicit mapped_file(const char* path) {
        const int descriptor = open(path, O_RDONLY | O_NONBLOCK | O_CLOEXEC);
        struct stat status {};
        if (descriptor >= 0 && fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode) &&
            status.st_size > 0) {
            void* start = mmap(nullptr, size_t(status.st_size), PROT_READ, MAP_PRIVATE, descriptor, 0);
            if (start != MAP_FAILED) m_view = {static_cast<const uint8_t*>(start), size_t(status.st_size)};
        }
        if (m_view.empty()) descriptor < 0 ? fail_with_errno() : fail(error_not_a_module);
        if (descriptor >= 0) ::close(descriptor);
    }
    mapped_file(const mapped_file&) = delete;
    ~mapped_file() {
        if (!m_view.empty()) munmap(const_cast<uint8_t*>(m_view.data()), m_view.size());
    }
    bytes view() const { return m_view; }

private:
    bytes m_view;
};

} // namespace

/// The part of `from`; empty when not all of it lies inside.
static bytes part(bytes from, uint64_t offset, uint64_t size) {
    if (offset > from.size() || size > from.size() - offset) return {};
    return from.subspan(size_t(offset), size_t(size));
}

template <class T> static bool read_record(bytes from, uint64_t offset, T& record) {
    bytes source = part(from, offset, sizeof record);
    if (source.empty()) return false;
    memcpy(&record, source.data(), sizeof record);
    return true;
}

static const char* text_at(bytes from, uint64_t offset) {
    bytes rest = offset < from.size() ? from.subspan(size_t(offset)) : bytes();
    return !rest.empty() && memchr(rest.data(), 0, rest.size()) ? reinterpret_cast<const char*>(rest.data())
                                                                : nullptr;
}

static bool is_module(bytes file) {
    Elf64_Ehdr header;
    return read_record(file, 0, header) && memcmp(header.e_ident, ELFMAG, SELFMAG) == 0 &&
           header.e_ident[EI_CLASS] == ELFCLASS64 && header.e_ident[EI_DATA] == ELFDATA2LSB &&
           header.e_shentsize == sizeof(Elf64_Shdr);
}

static bytes resource_section(bytes file) {
    Elf64_Ehdr header;
    Elf64_Shdr names, section;
    if (!is_module(file) || !read_record(file, 0, header)) return {};
    if (!read_record(file, header.e_shoff + uint64_t{header.e_shstrndx} * sizeof names, names)) return {};
    bytes texts = part(file, names.sh_offset, names.sh_size);
    for (uint64_t i = 0; i < header.e_shnum; ++i) {
        if (!read_record(file, header.e_shoff + i * sizeof section, section)) return {};
        const char* name = text_at(texts, section.sh_name);
        if (name && strcmp(name, ".kelvo.resources") == 0 && section.sh_type == SHT_PROGBITS)
            return part(file, section.sh_offset, section.sh_size);
    }
    return {};
}

namespace {

// The section holds one block for each source that was linked. Offsets count from the block's start; a text
// offset of 0 means the number beside it.
struct block_header {
    char mark[4]; // "KRES"
    uint32_t size, count, reserved;
};
struct block_entry {
    uint32_t type_text, type_number, name_text, name_number, data, size;
};

struct resource {
    resource_name type, name;
    bytes data;
};

} // namespace

/// Texts in any case, then numbers.
static std::weak_ordering operator<=>(const resource_name& a, const resource_name& b) {
    if (a.text.empty() != b.text.empty()) return a.text.empty() <=> b.text.empty();
    if (a.text.empty()) return a.number <=> b.number;
    return CompareNames(a.text, b.text) <=> 0;
}
static bool operator==(const resource_name& a, const resource_name& b) { return (a <=> b) == 0; }

static std::weak_ordering compare(const resource& item, const resource_name& type,
                                  const resource_name& name) {
    auto order = item.type <=> type;
    return order != 0 ? order : item.name <=> name;
}

static bool read_name(bytes block, uint32_t text, uint32_t number, resource_name& name) {
    const char* found = text ? text_at(block, text) : nullptr;
    if (text ? !found || !*found : number > UINT16_MAX) return false;
    name = found ? resource_name(found) : resource_name(int(number));
    return true;
}

/// What the section lists, in order; entries that lead outside don't count.
static std::vector<resource> read_resources(bytes file) {
    std::vector<resource> found;
    block_header header;
    for (bytes rest = resource_section(file); read_record(rest, 0, header);) {
        bytes block = part(rest, 0, header.size);
        if (memcmp(header.mark, "KRES", 4) != 0 || block.size() < sizeof header) break;
        for (uint32_t i = 0; i < header.count; ++i) {
            block_entry entry;
            if (!read_record(block, sizeof header + uint64_t{i} * sizeof entry, entry)) break;
            resource item{0, 0, part(block, entry.data, entry.size)};
            if (item.data.size() == entry.size &&
                read_name(block, entry.type_text, entry.type_number, item.type) &&
                read_name(block, entry.name_text, entry.name_number, item.name))
                found.push_back(item);
        }
        size_t next = (block.size() + 15) & ~size_t{15};
        rest = next < rest.size() ? rest.subspan(next) : bytes();
    }
    std::stable_sort(found.begin(), found.end(),
                     [](const resource& a, const resource& b) { return compare(a, b.type, b.name) < 0; });
    return found;
}

namespace {

/// A module's file with what it brings.
struct module_file {
    mapped_file file;
    std::vector<resource> resources;

    explicit module_file(const char* path) : file(path), resources(read_resources(file.view())) {}

    bool find(resource_name type, resource_name name, bytes& data) const {
        auto found = std::partition_point(resources.begin(), resources.end(), [&](const resource& item) {
            return compare(item, type, name) < 0;
        });
        if (found != resources.end() && compare(*found, type, name) == 0) {
            data = found->data;
            return true;
        }
        std::vector<resource_name> names;
        return names_of(type, names) && fail(error_missing_resource);
    }
    bool names_of(resource_name type, std::vector<resource_name>& names) const {
        if (resources.empty()) return fail(error_missing_resource_data);
        size_t before = names.size();
        for (const resource& item : resources)
            if (item.type == type && (names.size() == before || names.back() != item.name))
                names.push_back(item.name);
        return names.size() > before || fail(error_missing_resource_type);
    }
    bool types(std::vector<resource_name>& types) const {
        if (resources.empty()) return fail(error_missing_resource_data);
        const resource* last = nullptr;
        for (const resource& item : resources) {
            if (!last || last->type != item.type) types.push_back(item.type);
            last = &item;
        }
        return true;
    }
};

/// Tells a file from the one that took its place.
struct file_stamp {
    ino_t node = 0;
    timespec changed{};

    explicit file_stamp(const std::string& path) {
        struct stat status {};
        if (stat(path.c_str(), &status) == 0) node = status.st_ino, changed = status.st_mtim;
    }
    bool operator==(const file_stamp& other) const {
        return node == other.node && changed.tv_sec == other.changed.tv_sec &&
               changed.tv_nsec == other.changed.tv_nsec;
    }
};

} // namespace

// ---- Handles and what we know of them

// The handle of a loaded module is the loader's own, so that every library of the process can use it; the one
// of a module that was opened for its resources alone is our record.
static module* handle_of(const void* map_or_record) {
    return static_cast<module*>(const_cast<void*>(map_or_record));
}

/// The loader's record behind a handle; null when no such module is loaded.
static link_map* loaded_map(const module* handle) {
    struct search {
        const void* wanted;
        link_map* found;
    } result{handle, nullptr};
    auto look = [](dl_phdr_info*, size_t, void* data) { // the list of modules stands still meanwhile
        auto& [wanted, found] = *static_cast<search*>(data);
        for (link_map* map = _r_debug.r_map; map && !found; map = map->l_next)
            if (map == wanted) found = map;
        return 1;
    };
    dl_iterate_phdr(look, &result);
    if (!result.found) fail(error_bad_handle);
    return result.found;
}

static std::string path_of(const link_map* loaded) {
    boost::system::error_code ignored;
    if (*loaded->l_name == '/') return loaded->l_name;
    if (*loaded->l_name) return boost::filesystem::canonical(loaded->l_name, ignored).string();
    return boost::filesystem::read_symlink("/proc/self/exe", ignored).string(); // the executable has no name
}

namespace {

struct module_record {
    const link_map* const loaded; // null: opened for its resources alone
    const std::string path;
    const file_stamp stamp;
    int uses = 0;                         // through load_module
    std::unique_ptr<module_file> content; // read when first asked for
    module_record* next = nullptr;
};

/// The loader is never called under its lock: modules call us as they start and end.
struct module_table {
    std::mutex mutex;
    module_record* first = nullptr;
    std::string extra_folder;

    ~module_table() {
        while (first) remove(first);
    }
    module_record* find_data(const module* handle) const {
        module_record* item = first;
        while (item && (item->loaded || handle_of(item) != handle)) item = item->next;
        return item;
    }
    module_record* find(const link_map* loaded) const {
        module_record* item = first;
        while (item && item->loaded != loaded) item = item->next;
        return item;
    }
    /// What others loaded may have gone, and something else come to its place: its record is a new one.
    module_record* get(const link_map* loaded, const std::string& path) {
        module_record* item = find(loaded);
        if (item && item->path == path && (item->uses > 0 || item->stamp == file_stamp(path))) return item;
        return add(loaded, path);
    }
    module_record* add(const link_map* loaded, const std::string& path) {
        return first = new module_record{loaded, path, file_stamp(path), 0, nullptr, first};
    }
    void remove(module_record* gone) {
        module_record** link = &first;
        while (*link != gone) link = &(*link)->next;
        *link = gone->next;
        delete gone;
    }
};

} // namespace

static module_table g_modules; // ready before all other statics; clang does not take it for constinit

// ---- Loading

/// Names the reason why the loader refused a file. `blamed`: what it complained about.
static void explain(const std::string& path, const std::string& blamed) {
    mapped_file file(path.c_str());
    if (file.view().empty()) return; // it has named the reason
    if (!is_module(file.view()))
        fail(error_not_a_module);
    else
        fail(blamed == path ? error_missing_symbol : error_missing_module);
}

static std::string extra_folder() {
    std::lock_guard lock(g_modules.mutex);
    return g_modules.extra_folder;
}

static void* open_with_needs(const std::string& path, int depth = 8);

/// A library that the module needs and the system doesn't find.
static void* open_needed(const std::string& name, const std::string& module_path, int depth) {
    if (depth == 0 || name.find('/') != name.npos) return nullptr;
    std::string beside = module_path.substr(0, module_path.rfind('/') + 1);
    std::string extra = extra_folder();
    for (const std::string& folder : {beside, extra.empty() ? extra : extra + "/"}) {
        if (folder.empty() || access((folder + name).c_str(), F_OK) != 0) continue;
        if (void* handle = open_with_needs(folder + name, depth - 1)) return handle;
    }
    return nullptr;
}

static void* open_with_needs(const std::string& path, int depth) {
    std::vector<void*> needed; // the module itself keeps them once it is loaded
    std::string blamed;
    void* handle;
    if (path.find('/') != path.npos && !has_content(path.c_str()) && last_error() == error_denied)
        return explain(path, path), nullptr; // the loader would wait at a pipe
    while (!(handle = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL))) {
        // The loader's message begins with the file that it is about.
        const char* message = dlerror();
        std::string previous =
            std::exchange(blamed, message ? std::string(message, strcspn(message, ":")) : path);
        void* found = blamed != previous && blamed != path ? open_needed(blamed, path, depth) : nullptr;
        if (!found) {
            explain(path, blamed);
            break;
        }
        needed.push_back(found);
    }
    for (void* library : needed) dlclose(library);
    return handle;
}

static module* open_data(const char* path) {
    auto content = std::make_unique<module_file>(path);
    if (content->file.view().empty()) return nullptr;
    if (!is_module(content->file.view())) return fail(error_not_a_module), nullptr;
    std::lock_guard lock(g_modules.mutex);
    module_record* opened = g_modules.add(nullptr, path);
    opened->content = std::move(content);
    opened->uses = 1;
    return handle_of(opened);
}

module* load_module(const char* path, bool data_only) {
    if (!path || !*path) return fail(error_missing_file), nullptr;
    if (data_only) return open_data(path);
    void* handle = open_with_needs(path);
    if (!handle) return nullptr;
    auto* loaded = static_cast<const link_map*>(handle);
    std::string found = path_of(loaded);
    std::lock_guard lock(g_modules.mutex);
    ++g_modules.get(loaded, found)->uses;
    return handle_of(handle);
}

void unload_module(module* used) {
    {
        std::lock_guard lock(g_modules.mutex);
        if (module_record* data = g_modules.find_data(used)) return g_modules.remove(data);
    }
    link_map* loaded = loaded_map(used);
    if (!loaded) return;
    {
        std::lock_guard lock(g_modules.mutex);
        module_record* record = g_modules.find(loaded);
        if (record && record->uses > 0) --record->uses; // another library of the process may have loaded it
    }
    dlclose(loaded);
    if (loaded_map(used)) return;
    std::lock_guard lock(g_modules.mutex);
    module_record* record = g_modules.find(loaded);
    if (record && record->uses == 0) g_modules.remove(record);
}

/// Once more. The loader knows it by the name under which it was opened, wherever its file is by now.
static void* reopen(const link_map* loaded, int flags = 0) {
    return dlopen(*loaded->l_name ? loaded->l_name : nullptr, RTLD_LAZY | RTLD_NOLOAD | flags);
}

void keep_module(module* kept) {
    if (const link_map* loaded = loaded_map(kept)) reopen(loaded, RTLD_NODELETE);
}

/// What the loaded module itself defines.
static void* own_symbol(const link_map* loaded, const char* name) {
    void* handle = reopen(loaded); // only a module that was opened by name can be searched
    void* found = handle && name ? dlsym(handle, name) : nullptr;
    if (handle) dlclose(handle);
    Dl_info info{};
    void* owner = nullptr;
    if (found && dladdr1(found, &info, &owner, RTLD_DL_LINKMAP) && owner == loaded) return found;
    fail(error_missing_symbol);
    return nullptr;
}

void* symbol(module* from, const char* name) {
    link_map* loaded = loaded_map(from);
    return loaded ? own_symbol(loaded, name) : nullptr;
}

// ---- Questions

module* module_of(const void* address) {
    Dl_info info{};
    void* owner = nullptr;
    if (dladdr1(address, &info, &owner, RTLD_DL_LINKMAP) && owner) return handle_of(owner);
    fail(error_missing_module);
    return nullptr;
}

module* program() { return handle_of(_r_debug.r_map); }

void* program_symbol(const char* name) { return own_symbol(_r_debug.r_map, name); }

std::string module_path(module* asked) {
    {
        std::lock_guard lock(g_modules.mutex);
        if (module_record* data = g_modules.find_data(asked)) return data->path;
    }
    link_map* loaded = loaded_map(asked);
    return loaded ? path_of(loaded) : std::string();
}

int use_count(module* asked) {
    link_map* loaded = loaded_map(asked);
    std::lock_guard lock(g_modules.mutex);
    module_record* record = loaded ? g_modules.find(loaded) : g_modules.find_data(asked);
    return record && record->uses > 0 ? record->uses : loaded ? 1 : 0;
}

void set_extra_module_folder(const char* path) {
    std::lock_guard lock(g_modules.mutex);
    g_modules.extra_folder = path ? path : "";
}

// ---- Resources

static const module_file* content_of(module* asked) {
    std::unique_lock lock(g_modules.mutex);
    module_record* record = g_modules.find_data(asked);
    if (!record) {
        lock.unlock();
        link_map* loaded = loaded_map(asked);
        if (!loaded) return nullptr;
        std::string path = path_of(loaded);
        lock.lock();
        record = g_modules.get(loaded, path);
    }
    if (!record->content) record->content = std::make_unique<module_file>(record->path.c_str());
    return record->content.get();
}

bool find_resource(module* from, resource_name type, resource_name name, std::span<const uint8_t>& data) {
    const module_file* content = content_of(from);
    return content && content->find(type, name, data);
}

bool resource_types(module* from, std::vector<resource_name>& types) {
    const module_file* content = content_of(from);
    return content && content->types(types);
}

bool resource_names(module* from, resource_name type, std::vector<resource_name>& names) {
    const module_file* content = content_of(from);
    return content && content->names_of(type, names);
}

bool version_text(const char* path, const char* field, std::string& text) {
    module_file content(path);
    bytes found;
    if (!content.find(resource_version, field, found)) return false;
    if (found.empty()) return fail(error_missing_resource);
    text.assign(reinterpret_cast<const char*>(found.data()), found.size());
    return true;
}

} // namespace platform
