#include "Platform/drawing.h"

#include "Core/Utf8.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H

#include <array>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

namespace platform {

struct font {
    font_description description;
    FT_Face face; // shared by all sizes of a file; null without any font
    int height;
    std::array<int, 128> ascii; // widths in pixels; -1: not asked yet
    std::unordered_map<int32_t, int> others;
};

namespace {

struct less_by_bytes {
    bool operator()(const font_description& a, const font_description& b) const {
        return std::memcmp(&a, &b, sizeof a) < 0;
    }
};

/// Goes on to the next character; -1: a byte that belongs to none.
int32_t take_character(const char*& text) {
    int32_t character;
    const int64_t bytes = UTF8DecodeChar(reinterpret_cast<const uint8_t*>(text), -1, character);
    text += bytes > 0 ? bytes : 1;
    return character;
}

/// Every open font of the process.
class shelf {
public:
    shelf() : m_config(FcInitLoadConfigAndFonts()) {
        if (FT_Init_FreeType(&m_library) != 0) m_library = nullptr;
    }
    ~shelf() {
        if (m_library) FT_Done_FreeType(m_library); // closes the faces too
        if (m_config) FcConfigDestroy(m_config);
    }
    shelf(const shelf&) = delete;

    font* find(const font_description& description) {
        const std::scoped_lock lock(m_mutex);
        const auto known = m_fonts.find(description);
        if (known != m_fonts.end()) return &known->second;
        font& made = m_fonts[description];
        made.description = description;
        made.face = open(description);
        made.height = std::max(description.height, 0);
        made.ascii.fill(-1);
        return &made;
    }

    extent measure(font& font, const char* text) {
        const std::scoped_lock lock(m_mutex);
        extent size{0, font.height};
        while (*text) {
            const int32_t character = take_character(text);
            size.width += width(font, character < 0 ? 0xFFFD : character);
        }
        return size;
    }

private:
    /// The nearest one that has this character; 0: any.
    FT_Face open(const font_description& description, int32_t character = 0) {
        if (!m_library || !m_config) return nullptr;
        std::string name;
        for (const char16_t unit : description.face) {
            if (unit == 0) break;
            // Names of fonts are known by their ASCII form.
            name += unit < 0x80 ? static_cast<char>(unit) : '?';
        }
        const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> wanted(FcPatternCreate(),
                                                                             FcPatternDestroy);
        FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(name.c_str()));
        FcPatternAddInteger(wanted.get(), FC_WEIGHT,
                            description.weight >= 600 ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
        FcPatternAddInteger(wanted.get(), FC_SLANT, description.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
        if (character != 0) {
            FcCharSet* const characters = FcCharSetCreate();
            FcCharSetAddChar(characters, FcChar32(character));
            FcPatternAddCharSet(wanted.get(), FC_CHARSET, characters);
            FcCharSetDestroy(characters);
        }
        FcConfigSubstitute(m_config, wanted.get(), FcMatchPattern);
        FcDefaultSubstitute(wanted.get());
        FcResult result;
        const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> found(
            FcFontMatch(m_config, wanted.get(), &result), FcPatternDestroy);
        FcChar8* file = nullptr;
        int index = 0;
        if (!found || FcPatternGetString(found.get(), FC_FILE, 0, &file) != FcResultMatch) return nullptr;
        FcPatternGetInteger(found.get(), FC_INDEX, 0, &index);

        const std::pair key(std::string(reinterpret_cast<const char*>(file)), index);
        const auto open = m_faces.find(key);
        if (open != m_faces.end()) return open->second;
        FT_Face face = nullptr;
        if (FT_New_Face(m_library, key.first.c_str(), index, &face) != 0) face = nullptr;
        return m_faces[key] = face;
    }

    int width(font& font, int32_t character) {
        int& known = character < 128 ? font.ascii[static_cast<size_t>(character)]
                                     : font.others.try_emplace(character, -1).first->second;
        if (known < 0) known = ask(font, character);
        return known;
    }

    int ask(const font& font, int32_t character) {
        if (font.height == 0) return 0;
        FT_Face face = font.face;
        FT_Size_RequestRec size{FT_SIZE_REQUEST_TYPE_REAL_DIM, 0, font.height * 64, 0, 0};
        if (!face || FT_Request_Size(face, &size) != 0) return font.height / 2;
        FT_UInt glyph = FT_Get_Char_Index(face, FT_ULong(character));
        if (glyph == 0 && character >= 128) { // Japanese, say: another font has it, and the same em size
            size = {FT_SIZE_REQUEST_TYPE_NOMINAL, 0,
                    FT_MulFix(face->units_per_EM, face->size->metrics.y_scale), 0, 0};
            const FT_Face other = open(font.description, character);
            const FT_UInt found = other ? FT_Get_Char_Index(other, FT_ULong(character)) : 0;
            if (found != 0 && FT_Request_Size(other, &size) == 0) face = other, glyph = found;
        }
        FT_Fixed advance = 0; // 16.16 pixels
        if (FT_Get_Advance(face, glyph, FT_LOAD_NO_HINTING, &advance) != 0) return font.height / 2;
        return static_cast<int>((advance + 0x8000) >> 16);
    }

    std::mutex m_mutex;
    FT_Library m_library = nullptr;
    FcConfig* m_config;
    std::map<std::pair<std::string, int>, FT_Face> m_faces;
    std::map<font_description, font, less_by_bytes> m_fonts;
};

shelf& fonts() {
    static shelf all;
    return all;
}

} // namespace

font_description describe_font(const char* face, int height, bool bold, bool italic) {
    font_description description;
    description.height = height;
    description.weight = bold ? 700 : 0;
    description.italic = italic;
    size_t units = 0;
    while (*face && units < std::size(description.face) - 1) {
        const int32_t character = take_character(face);
        const bool fits = character >= 0 && character < 0x10000;
        description.face[units++] = fits ? static_cast<char16_t>(character) : u'?';
    }
    return description;
}

font* make_font(const font_description& description) { return fonts().find(description); }
extent measure(font* font, const char* utf8) { return fonts().measure(*font, utf8); }

} // namespace platform
