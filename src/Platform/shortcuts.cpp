/*
 * Keeps a shortcut as a text file: a heading line, then a named field for each string that isn't
 * empty. Loading and saving walk the same table of names and members, so a field added there is
 * both written and read.
 */
#include "Platform/fields.h"
#include "Platform/files.h"

namespace platform {

static constexpr std::string_view k_heading = "# shortcut\n";

static constexpr std::pair<const char*, std::string shortcut::*> k_fields[] = {
    {"target", &shortcut::target},
    {"description", &shortcut::description},
    {"arguments", &shortcut::arguments},
    {"app_id", &shortcut::app_id},
    {"activator_id", &shortcut::activator_id},
};

bool load_shortcut(const char* path, shortcut& result) {
    std::string text;
    if (!read_file(path, text)) return false;
    if (!text.starts_with(k_heading)) return fail(error_general);
    // Filled apart from `result`: a file that turns out to have no target leaves the caller's
    // shortcut as it was.
    shortcut loaded;
    for (auto& [name, value] : to_fields(text))
        for (auto [known, member] : k_fields)
            if (name == known) loaded.*member = value;
    if (loaded.target.empty()) return fail(error_general);
    result = std::move(loaded);
    return true;
}

bool save_shortcut(const char* path, const shortcut& saved) {
    if (saved.target.empty()) return fail(error_bad_argument);
    fields record;
    for (auto [name, member] : k_fields)
        if (!(saved.*member).empty()) record.emplace_back(name, saved.*member);
    return write_file(path, std::string(k_heading) + to_text(record));
}

} // namespace platform
