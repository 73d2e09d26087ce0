#include "Platform/settings.h"

#include "Core/ASCII.h"
#include "Platform/fields.h"
#include "Platform/files.h"

#include <algorithm>
#include <cstring>

namespace platform {

static bool path_of(setting_root root, std::string& path, bool create = false) {
    if (!standard_folder(root == setting_root::machine ? folder::machine_data : folder::roaming_data, path,
                         create))
        return false;
    path += "/kelvo-settings.txt";
    return true;
}

/// "32:KEY\name", as the file writes it before "=" or "%=".
static std::string line_name(setting_view view, const char* key, const char* name) {
    static constexpr const char* k_views[] = {"", "32:", "64:"};
    return std::string(k_views[int(view)]) + key + "\\" + name;
}

/// The line of a setting: with a "%" at its end it is expandable.
static fields::iterator find(fields& lines, const std::string& name) {
    return std::find_if(lines.begin(), lines.end(), [&](const auto& line) {
        std::string_view found = line.first;
        if (found.ends_with('%')) found.remove_suffix(1);
        return CompareNames(found, name) == 0;
    });
}

bool read_setting(setting_root root, setting_view view, const char* key, const char* name, std::string& value,
                  setting_kind& kind) {
    std::string path, text;
    if (!path_of(root, path) || !read_file(path.c_str(), text)) return false;
    fields lines = to_fields(text);
    auto line = find(lines, line_name(view, key, name));
    if (line == lines.end()) return fail(error_missing_file);
    kind = line->first.ends_with('%') ? setting_kind::expandable : setting_kind::text;
    value = std::move(line->second);
    return true;
}

bool write_setting(setting_root root, setting_view view, const char* key, const char* name,
                   const std::string& value, setting_kind kind) {
    std::string written = line_name(view, key, name), path, text;
    if (written.find_first_of("=\r\n%") != written.npos || written.starts_with('#'))
        return fail(error_bad_argument);
    if (!path_of(root, path, true)) return false;
    file_lock lock(path + ".lock");
    if (!lock.held()) return false;
    if (!read_file(path.c_str(), text) && last_error() != error_missing_file) return false;

    // The other lines stay as somebody wrote them.
    fields lines = to_fields(text);
    if (auto old = find(lines, written); old != lines.end()) {
        size_t start = ("\n" + text).find("\n" + old->first + "=");
        text.erase(start, std::min(text.find('\n', start), text.size() - 1) + 1 - start);
    }
    if (!text.empty() && text.back() != '\n') text += '\n';
    if (kind == setting_kind::expandable) written += '%';
    return write_file(path.c_str(), text + to_text({{written, value}}));
}

} // namespace platform
