#pragma once
// Values that installers and programs leave for each other: a text file for the machine, and one for the
// user. "kelvo-settings.txt" in the folder for all users, or in the user's roaming folder, has a line for
// each value:
//   SOFTWARE\Kelvo\Location=/opt/kelvo         a text; a "\" in it is written "\\"
//   32:SOFTWARE\Kelvo\Location=/opt/kelvo      in the view of 32-bit programs
//   SOFTWARE\Kelvo\Tool%=%HOME%/bin/tool       a text whose %variables% its reader expands

#include "Platform/errors.h"

#include <string>

namespace platform {

enum class setting_root { machine, user };
enum class setting_view { common, bits_32, bits_64 };
enum class setting_kind { text, expandable };

/// `name` "": the key's own value. Letters match in either case.
KELVO_API bool read_setting(setting_root, setting_view, const char* key, const char* name, std::string& value,
                            setting_kind&);
KELVO_API bool write_setting(setting_root, setting_view, const char* key, const char* name,
                             const std::string& value, setting_kind = setting_kind::text);

} // namespace platform
