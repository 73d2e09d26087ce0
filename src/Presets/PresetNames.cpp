// Names that are free, and those that files may have.

#include "Core/Utf8.h"
#include "Presets/PresetsManager.h"
#include "XML/TreeText.h"

#include <algorithm>
#include <charconv>

namespace kvKelvoV13_1_0_186::Preset {

namespace {

constexpr size_t kLongestFileName = 255;

/// At most so many bytes: what stands before the counter makes room for it.
std::string CountUp(std::string_view name, size_t longest) {
    std::string_view text = name;
    std::string counter = " 1";
    const size_t digits = name.find_last_not_of("0123456789") + 1; // 0 also without anything else
    int32_t count = 0;
    // A number is counted on if other text stands before it and it is below INT32_MAX: "Lead 9"
    // gives "Lead " and "10", "Lead 007" gives "Lead 8". A name of digits alone, such as "808",
    // becomes "808 1".
    if (digits != 0 && digits < name.size() &&
        std::from_chars(name.data() + digits, name.data() + name.size(), count).ec == std::errc() &&
        count < INT32_MAX) {
        text = name.substr(0, digits);
        counter = std::to_string(count + 1);
    }
    // The text gives way and not the counter, or a long name could come out unchanged and the
    // callers' loops wouldn't end.
    return std::string(UTF8Cut(text, longest - counter.size())).append(counter);
}

} // namespace

KCFixedString<127> KCPresetsManagerFiles::ToName(std::string_view text) {
    const std::string kept = XML::AsXMLKeeps(text);
    const std::string_view whole = UTF8Cut(kept, 127);
    return {whole.data(), whole.size()};
}

void KCPresetsManagerFiles::IncrementNameCounter(KCFixedStringBase& name) {
    name = CountUp(name.view(), name.capacity()).c_str();
}

void KCPresetsManagerFiles::CreateNextUniqueName(const KCFixedStringBase& proposed,
                                                 const std::vector<CPresetInfo*>& presets,
                                                 KCFixedStringBase& name) {
    // A free name is taken as it is. With "Lead" and "Lead 1" in the list, "Lead" goes through
    // both and ends as "Lead 2".
    name = proposed;
    if (name.empty()) name = "Untitled Preset";
    while (!IsPresetNameUnique(name, presets)) IncrementNameCounter(name);
}

bool KCPresetsManagerFiles::IsPresetNameUnique(const KCFixedStringBase& name,
                                               const std::vector<CPresetInfo*>& presets) {
    return std::ranges::none_of(presets,
                                [&](const CPresetInfo* preset) { return preset->GetPresetName() == name; });
}

void KCPresetsManagerFiles::CreateNextUniquePath(const KCFixedStringBase& fileName,
                                                 const FM::KCStPath& folder, FM::KCStPath& path) {
    path = FM::KCStPath(folder, fileName.c_str());
    while (path.IsExist()) {
        std::string extension = path.GetExtension().c_str();
        // A name without extension gets no dot either: "Bass" becomes "Bass 1", "Bass.xps" becomes
        // "Bass 1.xps".
        if (!extension.empty()) extension.insert(0, 1, '.');
        const std::string base = CountUp(path.GetBase().view(), kLongestFileName - extension.size());
        path = FM::KCStPath(folder, (base + extension).c_str());
    }
}

FM::KCStPath KCPresetsManagerFiles::MakePresetFilePath(const FM::KCStPath& folder, std::string_view name) {
    constexpr std::string_view extension = ".xps";
    std::string fileName(UTF8Cut(name, kLongestFileName - extension.size()));
    // Either separator would lead into another folder; "A/B" is stored as "A_B.xps". One byte
    // replaces one, so the length cut above still holds, and in UTF-8 neither byte occurs inside a
    // longer character.
    for (char& c : fileName)
        if (c == '/' || c == '\\') c = '_';
    return FM::KCStPath(folder, fileName.append(extension).c_str());
}

} // namespace kvKelvoV13_1_0_186::Preset
