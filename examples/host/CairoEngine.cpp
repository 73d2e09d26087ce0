/*
 * Carries out a stream of drawing records on a cairo context. Draw stores the context for the
 * other methods and runs the stream; Begin and End enclose a frame in cairo's save and restore, so
 * its origin and clips end with it. Texts, points, colours and clip rectangles are taken from the
 * latest data of the stream. Snap moves edges onto whole pixels, and NoteDrawing gathers the area
 * that may have changed in m_Drawn. Images and fonts are loaded when first used and then kept.
 */
#include "CairoEngine.h"

#include <Core/Logger.h>
#include <Core/Utf8.h>

#include <algorithm>
#include <cairo-ft.h>
#include <cmath>
#include <cstring>
#include <map>
#include <numbers>
#include <string>

#include <webp/decode.h>

using namespace kvGS;

namespace {

/// A folder's images as surfaces. They live as long as the engine.
class Images : public KCStResContainerGraphicStream {
public:
    struct Image {
        cairo_surface_t* surface = nullptr; ///< null: there is no such image
        double scale = 1;                   ///< GUI pixels for an image pixel
    };

    using KCStResContainerGraphicStream::KCStResContainerGraphicStream;
    // Entries without a picture hold null, which cairo_surface_destroy ignores.
    ~Images() override {
        for (auto& [id, image] : m_Images) cairo_surface_destroy(image.surface);
    }

    // A failed search leaves its entry with a null surface, so a missing picture is looked for and
    // logged only once. The reference stays valid when others are added, since a std::map doesn't
    // move its elements.
    const Image& Get(const KCFixedString<31>& id) {
        const auto [found, isNew] = m_Images.try_emplace(id.c_str());
        if (isNew) Load(id, found->second);
        return found->second;
    }

private:
    void Load(const KCFixedString<31>& id, Image& image) {
        // The first kind that can be decoded wins, so the finer pictures come before the plain
        // ones. At a scale of 0.5 an image of 300 pixels is 150 GUI pixels wide.
        for (const auto& [type, scale] : {std::pair("Webp", 0.5), {"PNG_2", 0.5}, {"PNG_", 1.0}}) {
            const RM::KCStRes resource(GetResContainerRef(), KCResKey(type, id));
            if (!resource.IsValid()) continue;
            std::string_view rest(static_cast<const char*>(resource.GetResData()), resource.GetResSize());
            cairo_surface_t* surface =
                type[0] == 'W' ? DecodeWebP(rest) : cairo_image_surface_create_from_png_stream(Read, &rest);
            if (surface && cairo_surface_status(surface) == CAIRO_STATUS_SUCCESS) {
                image = {surface, scale};
                return;
            }
            // A failed PNG gives a surface in an error state, not null, and it has to be released
            // like others.
            cairo_surface_destroy(surface);
        }
        KELVO_LOG(eLogWarning, "CairoEngine", "there is no picture " << id);
    }
    static cairo_surface_t* DecodeWebP(std::string_view bytes) {
        const auto* data = reinterpret_cast<const uint8_t*>(bytes.data());
        WebPDecoderConfig config;
        if (!WebPInitDecoderConfig(&config) ||
            WebPGetFeatures(data, bytes.size(), &config.input) != VP8_STATUS_OK)
            return nullptr;
        cairo_surface_t* surface =
            cairo_image_surface_create(CAIRO_FORMAT_ARGB32, config.input.width, config.input.height);
        const int stride = cairo_image_surface_get_stride(surface);
        // On a little-endian machine cairo's ARGB32 lies in memory as blue, green, red and alpha.
        config.output.colorspace = MODE_bgrA; // premultiplied, as cairo has it
        // WebP writes straight into the surface's memory, which stays cairo's. Rows are a stride
        // apart, which may be more than four bytes for each pixel.
        config.output.is_external_memory = 1;
        config.output.u.RGBA = {cairo_image_surface_get_data(surface), stride,
                                size_t(stride) * size_t(config.input.height)};
        WebPDecode(data, bytes.size(), &config);
        // Cairo must be told that its pixels were changed from outside.
        cairo_surface_mark_dirty(surface);
        return surface;
    }
    static cairo_status_t Read(void* closure, unsigned char* out, unsigned int count) {
        auto& rest = *static_cast<std::string_view*>(closure);
        // Cairo needs exactly as many bytes as it asks for, so a short rest is an error. The view
        // in the closure moves on with each call.
        if (count > rest.size()) return CAIRO_STATUS_READ_ERROR;
        std::memcpy(out, rest.data(), count);
        rest.remove_prefix(count);
        return CAIRO_STATUS_SUCCESS;
    }

    std::map<std::string, Image> m_Images;
};

/// One broken character would put the context into an error state, and nothing more would be drawn.
std::string Valid(std::string_view text) {
    // Puts "?" for each character that doesn't fit, control characters included: "a", tab, "b"
    // becomes "a?b". Bytes that can't be decoded are replaced one at a time, so the loop moves on
    // in any case.
    std::string valid;
    while (!text.empty()) {
        int32_t c = 0;
        const int64_t length = UTF8DecodeChar(reinterpret_cast<const uint8_t*>(text.data()),
                                              static_cast<int64_t>(text.size()), c);
        // Surrogates and noncharacters are refused. The last test finds the final two code points
        // of every plane: 0x1FFFF & 0xFFFE is 0xFFFE.
        const bool fits = length > 0 && c >= ' ' && !(c >= 0xD800 && c < 0xE000) &&
                          !(c >= 0xFDD0 && c < 0xFDF0) && (c & 0xFFFE) != 0xFFFE;
        valid += fits ? text.substr(0, static_cast<size_t>(length)) : std::string_view("?");
        text.remove_prefix(length > 0 ? static_cast<size_t>(length) : 1);
    }
    return valid;
}

struct Edges {
    double left, top, right, bottom;
};

/// On whole pixels of the screen: what is drawn again and again would shine through soft edges.
Edges Snap(cairo_t* cairo, double x, double y, double width, double height) {
    // Edges are rounded in device pixels and turned back into user units, so the caller can go on
    // with the same matrix. At scale 2, x = 0.3 and width = 0.1 lie at 0.6 and 0.8 and both round
    // to 1. The right edge then moves to 2, and the result is 0.5 to 1. A width of 0 stays 0.
    Edges edges{x, y, x + width, y + height};
    cairo_matrix_t matrix;
    cairo_get_matrix(cairo, &matrix);
    if (matrix.xy != 0 || matrix.yx != 0) return edges;                           // it is rotated
    const auto round = [](double pixel) { return std::floor(pixel + 0.500001); }; // alike for all halves
    const auto snap = [&](double& first, double& last, double scale, double offset) {
        const double from = round(first * scale + offset);
        double to = round(last * scale + offset);
        if (from == to && first != last) ++to; // nothing disappears
        first = (from - offset) / scale;
        last = (to - offset) / scale;
    };
    snap(edges.left, edges.right, matrix.xx, matrix.x0);
    snap(edges.top, edges.bottom, matrix.yy, matrix.y0);
    return edges;
}

void SetAntialias(cairo_t* cairo, bool on) {
    cairo_set_antialias(cairo, on ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
}

} // namespace

// Leaves the caller's state of the context as it was. An error of cairo stays in the context and
// makes later calls ineffective, so one look at the end is enough to return -1.
int CairoEngine::Draw(cairo_t* context, char* stream) {
    m_Cairo = context;
    cairo_save(context);
    const int result = ExecStream(stream);
    cairo_restore(context);
    return cairo_status(context) == CAIRO_STATUS_SUCCESS ? result : -1;
}

// Frames don't clip: many are 0 x 0, and shapes reach beyond theirs.
int CairoEngine::Begin(const SGSRect& rect) {
    // From here on coordinates count from the frame's corner. End has to undo each save.
    cairo_save(m_Cairo);
    cairo_translate(m_Cairo, rect.x, rect.y);
    return 0;
}

int CairoEngine::End() {
    cairo_restore(m_Cairo);
    return 0;
}

// Turns about the given point: the last translation acts on the points first. With the offsets at
// (10, 10) and 90 degrees, the point (20, 10) goes to (10, 20), clockwise on the screen.
int CairoEngine::RotateFrame(SGSFrameRotate& record) {
    cairo_translate(m_Cairo, record.xOffset, record.yOffset);
    cairo_rotate(m_Cairo, record.angleDegrees * std::numbers::pi / 180);
    cairo_translate(m_Cairo, -record.xOffset, -record.yOffset);
    return 0;
}

/// Within these edges, and within the clip.
void CairoEngine::NoteDrawing(double left, double top, double right, double bottom) {
    // Clips are compared in user units, but m_Drawn is in device pixels, rounded outwards. All
    // four corners are converted, because in a rotated frame any of them may be the outermost. An
    // empty area leaves m_Drawn as it is.
    double clip[4];
    cairo_clip_extents(m_Cairo, &clip[0], &clip[1], &clip[2], &clip[3]);
    left = std::max(left, clip[0]), top = std::max(top, clip[1]);
    right = std::min(right, clip[2]), bottom = std::min(bottom, clip[3]);
    if (left >= right || top >= bottom) return;
    for (auto [x, y] : {std::pair(left, top), {right, top}, {left, bottom}, {right, bottom}}) {
        cairo_user_to_device(m_Cairo, &x, &y);
        const int x1 = int(std::floor(x)), y1 = int(std::floor(y)), x2 = int(std::ceil(x)),
                  y2 = int(std::ceil(y));
        // A default rectangle means that nothing is noted yet. The first corner replaces it, or
        // its own values would become part of the area.
        if (m_Drawn == platform::rect()) m_Drawn = {x1, y1, x2, y2};
        m_Drawn = {std::min(m_Drawn.left, x1), std::min(m_Drawn.top, y1), std::max(m_Drawn.right, x2),
                   std::max(m_Drawn.bottom, y2)};
    }
}

// ---- Images ----

KCStResContainerGraphicStream* CairoEngine::NewResContainerData(FM::KCStPath& path) {
    return new Images(path, this);
}

// An id of -1 draws nothing. For the id kImageNamedByText the latest text is the name; otherwise
// the number itself is.
void CairoEngine::Image(int id, const SGSRect& place) {
    auto* images = static_cast<Images*>(CurrentFrame().images);
    if (!images || id == -1) return;
    KCFixedString<31> name(id);
    if (id == kImageNamedByText)
        if (const SGSData* text = GetLatestDataOfPurpose(eText))
            name.assign(text->Text().data(), text->Text().size());
    const auto& [surface, scale] = images->Get(name);
    if (!surface) return;
    const int width = cairo_image_surface_get_width(surface),
              height = cairo_image_surface_get_height(surface);
    // A place without width and height asks for the image's own size in GUI pixels: 200 image
    // pixels at a scale of 0.5 become 100.
    const bool ownSize = place.w == 0 && place.h == 0;
    const auto [left, top, right, bottom] = Snap(m_Cairo, place.x, place.y, ownSize ? scale * width : place.w,
                                                 ownSize ? scale * height : place.h);
    if (left == right || top == bottom) return; // cairo would never draw again
    // A negative side mirrors the image, so the edges are put in order for the note alone.
    NoteDrawing(std::min(left, right), std::min(top, bottom), std::max(left, right), std::max(top, bottom));
    cairo_save(m_Cairo);
    cairo_translate(m_Cairo, left, top);
    // After this one user unit is one image pixel, and the rectangle below covers just the image.
    cairo_scale(m_Cairo, (right - left) / width, (bottom - top) / height);
    cairo_set_source_surface(m_Cairo, surface, 0, 0);
    cairo_pattern_set_extend(cairo_get_source(m_Cairo), CAIRO_EXTEND_PAD); // nor soft edges from beyond
    // Cairo's own choice takes ten times as long, and looks better only below half the image's size.
    cairo_matrix_t matrix;
    // The lengths of the matrix's columns are the device pixels for each image pixel, and a
    // rotation doesn't change them. An image of 200 pixels drawn 100 wide gives 0.5, which is
    // still bilinear.
    cairo_get_matrix(m_Cairo, &matrix);
    if (std::min(std::hypot(matrix.xx, matrix.yx), std::hypot(matrix.xy, matrix.yy)) >= 0.5)
        cairo_pattern_set_filter(cairo_get_source(m_Cairo), CAIRO_FILTER_BILINEAR);
    cairo_rectangle(m_Cairo, 0, 0, width, height);
    cairo_fill(m_Cairo);
    cairo_restore(m_Cairo);
}

int CairoEngine::DrawImage(SGSDrawImage& record) {
    const SGSRect& clip = record.clip_rect;
    cairo_save(m_Cairo);
    // A default rectangle means no clip of its own. The save before it keeps the clip from
    // reaching later records.
    if (clip != SGSRect()) {
        AddRect(clip);
        Clip();
    }
    Image(record.ResID, record.draw_rect);
    cairo_restore(m_Cairo);
    return 0;
}

int CairoEngine::DrawImageMultipleClips(SGSDrawImageMultipleClips& record) {
    cairo_save(m_Cairo);
    AddRects();
    Clip();
    Image(record.ResID, {record.position.x, record.position.y, record.draw_size.w, record.draw_size.h});
    cairo_restore(m_Cairo);
    return 0;
}

// ---- Texts ----

/// Cairo takes one font for a whole text. This one knows others for what it lacks, such as Japanese
/// characters.
class CairoEngine::Font {
public:
    Font(const std::string& name, bool isItalic, bool isBold)
        : m_Face(cairo_toy_font_face_create(name.c_str(),
                                            isItalic ? CAIRO_FONT_SLANT_ITALIC : CAIRO_FONT_SLANT_NORMAL,
                                            isBold ? CAIRO_FONT_WEIGHT_BOLD : CAIRO_FONT_WEIGHT_NORMAL)) {}
    // The faces belong to this object: its own one and those found for single characters.
    ~Font() {
        cairo_font_face_destroy(m_Face);
        for (const auto& [character, face] : m_Others) cairo_font_face_destroy(face);
    }
    // A copy would release the same faces a second time.
    Font(const Font&) = delete;
    Font& operator=(const Font&) = delete;

    // The face is only borrowed, so a part must not outlive its font.
    struct Part {
        cairo_font_face_t* face;
        std::string text;
    };
    /// By the fonts that have its characters. The context has this one.
    std::vector<Part> Split(cairo_t* context, const std::string& text) {
        // There is at least one part. The first may stay empty, if the text begins with a
        // character of another font.
        std::vector<Part> parts(1, {m_Face, {}});
        // Pure ASCII goes to this font whole, without a search.
        if (std::ranges::none_of(text, [](char byte) { return byte & 0x80; })) {
            parts[0].text = text;
            return parts;
        }
        cairo_glyph_t* glyphs = nullptr; // one for each character
        int count = 0;
        // Glyph number 0 means that the font lacks the character. The loop below decodes one
        // character for each glyph and gives no length to the decoder, so the text must have gone
        // through Valid, and the context must have this font set. Neighbours with the same face
        // share a part.
        cairo_scaled_font_text_to_glyphs(cairo_get_scaled_font(context), 0, 0, text.c_str(), -1, &glyphs,
                                         &count, nullptr, nullptr, nullptr);
        const char* at = text.c_str();
        for (int i = 0; i < count; ++i) {
            int32_t character = 0;
            const int64_t bytes = UTF8DecodeChar(reinterpret_cast<const uint8_t*>(at), -1, character);
            cairo_font_face_t* const face = glyphs[i].index == 0 ? FindOther(character) : m_Face;
            if (face != parts.back().face) parts.push_back({face, {}});
            parts.back().text.append(at, size_t(bytes));
            at += bytes;
        }
        cairo_glyph_free(glyphs);
        return parts;
    }

    cairo_font_face_t* const m_Face;
    double m_EmSize = 1; ///< for a line height of 1

private:
    /// The nearest one that has the character.
    cairo_font_face_t* FindOther(int32_t character) {
        // The answer is kept for each character, so fontconfig is asked only once for it.
        const auto [found, isNew] = m_Others.try_emplace(character);
        if (!isNew) return found->second;
        const bool isBold = cairo_toy_font_face_get_weight(m_Face) == CAIRO_FONT_WEIGHT_BOLD;
        FcCharSet* const characters = FcCharSetCreate();
        FcCharSetAddChar(characters, FcChar32(character));
        FcPattern* const wanted =
            FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, cairo_toy_font_face_get_family(m_Face),
                           FC_WEIGHT, FcTypeInteger, isBold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR, FC_CHARSET,
                           FcTypeCharSet, characters, nullptr);
        found->second = cairo_ft_font_face_create_for_pattern(wanted);
        FcPatternDestroy(wanted);
        FcCharSetDestroy(characters);
        return found->second;
    }

    std::map<int32_t, cairo_font_face_t*> m_Others; ///< by the character
};

/// A font's size is the height of its line, not of its em square. With whole advances and without hinting a
/// text is as wide as the library measured it.
CairoEngine::Font& CairoEngine::SetFont(const SGSFont& font) {
    // The key is the name with the bits 4 for italic and 8 for bold. Size is not part of it,
    // because a single measurement serves all sizes.
    const KCFixedString<31> name(font.name, sizeof font.name);
    const auto [found, isNew] = m_Fonts.try_emplace({name.c_str(), font.flags & 12});
    if (isNew) found->second = std::make_shared<Font>(Valid(name.view()), font.flags & 4, font.flags & 8);
    Font& used = *found->second;
    cairo_set_font_face(m_Cairo, used.m_Face);
    const auto setOptions = [this](cairo_hint_metrics_t metrics) {
        cairo_font_options_t* options = cairo_font_options_create();
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
        cairo_font_options_set_hint_metrics(options, metrics);
        cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
        cairo_set_font_options(m_Cairo, options);
        cairo_font_options_destroy(options);
    };
    // Measured once, at size 100 and without rounding. If ascent and descent make 120, m_EmSize is
    // 100 / 120, and a line height of 24 leads to cairo's size 20. A font without a usable height
    // keeps the factor 1.
    if (isNew) {
        setOptions(CAIRO_HINT_METRICS_OFF);
        cairo_set_font_size(m_Cairo, 100);
        cairo_font_extents_t line;
        cairo_font_extents(m_Cairo, &line);
        if (line.ascent + line.descent > 0) used.m_EmSize = 100 / (line.ascent + line.descent);
    }
    // Has to follow the measurement, which needs the exact metrics. This setting rounds advances
    // to whole pixels for the drawing.
    setOptions(CAIRO_HINT_METRICS_ON);
    cairo_set_font_size(m_Cairo, std::min(font.font_size, 1000) * used.m_EmSize);
    return used;
}

int CairoEngine::DrawTheText(SGSDrawText& record) {
    const SGSData* data = GetLatestDataOfPurpose(eText);
    const SGSFont& font = GetFont();
    if (!data || data->Text().empty() || font.font_size <= 0) return 0;
    cairo_save(m_Cairo);
    Font& used = SetFont(font);
    cairo_font_extents_t line;
    cairo_font_extents(m_Cairo, &line);

    // Split looks up glyphs in the context's current font, so SetFont has to come first.
    const std::vector<Font::Part> parts = used.Split(m_Cairo, Valid(data->Text()));
    // The parts are measured before anything is drawn, since right and centred texts need the
    // whole width to find their start.
    double width = 0;
    for (const auto& [face, text] : parts) {
        cairo_set_font_face(m_Cairo, face);
        cairo_text_extents_t size;
        cairo_text_extents(m_Cairo, text.c_str(), &size);
        width += size.x_advance;
    }
    const SGSRect& frame = CurrentFrame().frame.rect;
    const double x = record.horizontal == eRight     ? frame.w - width
                     : record.horizontal == eHCenter ? (frame.w - width) / 2
                                                     : 0;
    const double top = record.vertical == eBottom ? frame.h - line.ascent - line.descent
                       : record.vertical == eTop  ? 0
                                                  : (frame.h - line.ascent - line.descent) / 2;
    SetColor(font.color);
    // A rectangle without size is enough to bring the starting point onto a whole pixel.
    const Edges start = Snap(m_Cairo, x, top + line.ascent, 0, 0);
    cairo_move_to(m_Cairo, start.left, start.top);
    for (const auto& [face, text] : parts) {
        cairo_set_font_face(m_Cairo, face);
        cairo_show_text(m_Cairo, text.c_str()); // the next one goes on behind it
    }
    // Bit 2 underlines: a bar one unit high, one unit below the base line, over all parts.
    if (font.flags & 2) {
        cairo_rectangle(m_Cairo, start.left, start.top + 1, width, 1);
        cairo_fill(m_Cairo);
    }
    cairo_restore(m_Cairo);
    return 0;
}

// ---- Shapes ----

void CairoEngine::SetColor(const SGSRGBAColor& color) {
    // NoteDrawing reads the current clip and matrix, so a colour has to be set after the clip that
    // holds for the drawing.
    NoteDrawing();
    cairo_set_source_rgba(m_Cairo, color.red / 255.0, color.green / 255.0, color.blue / 255.0,
                          color.alpha / 255.0);
}

/// Rectangles of the width or height of a graph that grows upwards have negative sides.
int CairoEngine::DrawOval(SGSDrawOval& record) {
    const SGSRect& rect = record.rect;
    if (rect.w == 0 || rect.h == 0) return 0;
    // Records count degrees from the top, cairo from the right, hence the 90. A start of 0 and a
    // sweep of 90 fill the upper right quarter.
    const double start = (record.start_angle - 90) * std::numbers::pi / 180;
    const double end = start + record.sweep_angle * std::numbers::pi / 180;
    cairo_save(m_Cairo);
    // The unit circle becomes an ellipse through the scale. For x = 10 and w = -4 the centre is 8
    // and the radius 2, so negative sides need no other case.
    cairo_translate(m_Cairo, rect.x + rect.w / 2.0, rect.y + rect.h / 2.0);
    cairo_scale(m_Cairo, std::abs(rect.w / 2.0), std::abs(rect.h / 2.0));
    // Less than a full turn is a slice that begins at the centre. A full one must not, or its path
    // would run through the centre.
    if (std::abs(record.sweep_angle) < 360) cairo_move_to(m_Cairo, 0, 0);
    // cairo_arc adds full turns to an end below the start, so a negative sweep needs the other
    // function.
    if (end >= start)
        cairo_arc(m_Cairo, 0, 0, 1, start, end);
    else
        cairo_arc_negative(m_Cairo, 0, 0, 1, start, end);
    cairo_close_path(m_Cairo);
    SetColor(record.draw_color);
    cairo_fill(m_Cairo);
    cairo_restore(m_Cairo);
    return 0;
}

void CairoEngine::ReadVertices(const SGSDrawVertices& record) {
    // Fills m_Points and m_Colors for the record. Afterwards m_Colors holds one colour for all
    // points or, if there are points, as many as those; the drawing methods rely on this. Without
    // usable points m_Points stays empty.
    m_Points.clear();
    m_Colors.assign(1, record.draw_color);
    const SGSData* points = nullptr;
    const SGSData* colors = nullptr;
    // Runs from the newest data backwards and stops at the points, so colours count only if they
    // came after the points.
    for (auto data = m_LatestData.rbegin(); data != m_LatestData.rend() && !points; ++data) {
        const int purpose = (*data)->purpose;
        if (purpose == ePoint2D || purpose == ePoint3D || purpose == eFloatPoint2D) points = *data;
        if (!colors && (purpose == eRGBColor || purpose == eRGBAColor)) colors = *data;
    }
    if (!points || !points->Payload()) return;

    // The third number of a 3D point is skipped.
    const size_t each = points->purpose == ePoint3D ? 3 : 2;
    const size_t size = DataElementSize(points->data_type);
    const auto* bytes = static_cast<const char*>(points->Payload());
    // Copies each number, because the payload need not be aligned for its type. Other types read
    // as 0.
    const auto number = [&](size_t i) -> double {
        const auto read = [&]<class T>(T value) {
            std::memcpy(&value, bytes + i * size, sizeof value);
            return static_cast<double>(value);
        };
        return points->data_type == eInt16Data   ? read(int16_t())
               : points->data_type == eFloatData ? read(float())
               : points->data_type == eInt32Data ? read(int32_t())
                                                 : 0;
    };
    // A negative factor mirrors within the space of the points.
    const SGSRect& frame = CurrentFrame().frame.rect;
    const SGSSize& logical = record.logical_size;
    const SGSScale& scale = record.scale;
    // With a factor of -1 and a logical width of 100 the origin moves to 100, and a point at 30
    // lands on 70. Without a logical size the frame's size takes its place.
    const double left = scale.h >= 0 ? 0 : logical.w != 0 ? -scale.h * logical.w : frame.w;
    const double top = scale.v >= 0 ? 0 : logical.h != 0 ? -scale.v * logical.h : frame.h;
    const size_t count = static_cast<size_t>(points->count) / each;
    for (size_t i = 0; i < count; ++i) {
        const Vertex p{left + scale.h * number(i * each), top + scale.v * number(i * each + 1)};
        // NaN and infinite coordinates are left out. The count then no longer fits the colours,
        // and the test below keeps the single colour.
        if (std::isfinite(p.x) && std::isfinite(p.y)) m_Points.push_back(p);
    }

    if (!colors || !record.flags.Test(SGSDrawVertices::eColorsInData)) return;
    const size_t channels = colors->purpose == eRGBAColor ? 4 : 3;
    if (m_Points.size() != count || colors->PayloadSize() < count * channels) return;
    const auto* color = static_cast<const uint8_t*>(colors->Payload());
    m_Colors.clear();
    for (size_t i = 0; i < count; ++i, color += channels)
        m_Colors.push_back({color[0], color[1], color[2], channels == 4 ? color[3] : uint8_t{255}});
}

bool CairoEngine::HasOneColor() const {
    return std::ranges::all_of(m_Colors, [this](const SGSRGBAColor& c) { return c == m_Colors.front(); });
}

void CairoEngine::SetStyle(const SGSDrawVertices& record) const {
    SetAntialias(m_Cairo, !record.flags.Test(SGSDrawVertices::eNoAntialias));
    // White inverts what is there. Cairo's own XOR is about coverage.
    if (record.flags.Test(SGSDrawVertices::eDrawInXORMode))
        cairo_set_operator(m_Cairo, CAIRO_OPERATOR_DIFFERENCE);
    cairo_set_line_width(m_Cairo, record.stroke_width);
    cairo_set_miter_limit(m_Cairo, 1.5); // no spikes; other joins lose short dashes and are slower
    const uint16_t bits = record.stroke_pattern;
    // All bits or none mean a solid line.
    if (bits == 0xFFFF || bits == 0) return;
    std::vector<double> runs; // pixels on, off, on ...
    // Finds a set bit after a clear one, counting the 16 bits as a ring. A run that crosses the
    // end of the pattern thus stays whole, and the list begins with a dash and ends with a gap.
    int first = 0;            // where a run of set bits begins
    while (!(bits >> first & 1) || bits >> ((first + 15) % 16) & 1) ++first;
    for (int i = 0, was = 0; i < 16; ++i) {
        const int on = bits >> ((first + i) % 16) & 1;
        if (on != was) runs.push_back(0);
        ++runs.back();
        was = on;
    }
    // The offset goes back to bit 0. For 0xF00F the run begins at bit 12, the runs are 8 on and 8
    // off, and the offset is 4: the line starts with 4 on, 8 off and 4 on.
    cairo_set_dash(m_Cairo, runs.data(), static_cast<int>(runs.size()), 16 - first);
}

void CairoEngine::AddPolygon() const {
    // On an empty path the first cairo_line_to acts as a move. The path stays open, which a fill
    // doesn't mind but a stroke shows.
    for (const auto& [x, y] : m_Points) cairo_line_to(m_Cairo, x, y);
}

/// A plain rectangle ends where images and clips end.
void CairoEngine::AddFilledPolygon() const {
    const auto& p = m_Points;
    // Four corners in order, beginning with a horizontal side, and only without antialiasing.
    // Other shapes keep their exact points.
    const bool isRect = p.size() == 4 && p[0].y == p[1].y && p[1].x == p[2].x && p[2].y == p[3].y &&
                        p[3].x == p[0].x && cairo_get_antialias(m_Cairo) == CAIRO_ANTIALIAS_NONE;
    if (!isRect) return AddPolygon();
    const auto [left, top, right, bottom] = Snap(m_Cairo, p[0].x, p[0].y, p[2].x - p[0].x, p[2].y - p[0].y);
    cairo_rectangle(m_Cairo, left, top, right - left, bottom - top);
}

template <class Visit> void CairoEngine::EachTriangle(int method, Visit visit) const {
    // A strip gives (0, 1, 2), (1, 2, 3) and so on, a fan or polygon (0, 1, 2), (0, 2, 3). Fewer
    // than three points give none.
    for (size_t i = 2; i < m_Points.size(); ++i) visit(method == eTriangleStrip ? i - 2 : 0, i - 1, i);
}

/// The outline: a path of single triangles takes four times as long.
void CairoEngine::AddStrip() const {
    // Even points lead forwards and odd ones back: five points give 0, 2, 4, 3, 1.
    for (size_t i = 0; i < m_Points.size(); i += 2) cairo_line_to(m_Cairo, m_Points[i].x, m_Points[i].y);
    for (size_t i = m_Points.size() / 2 * 2; i >= 2; i -= 2)
        cairo_line_to(m_Cairo, m_Points[i - 1].x, m_Points[i - 1].y);
    cairo_close_path(m_Cairo);
}

void CairoEngine::ShadeTriangles(int method) {
    // A picture of the triangles, as large as the visible part of them.
    double left, top, right, bottom, x1, y1, x2, y2;
    cairo_new_path(m_Cairo);
    // The path serves only to get the extent of the points. The picture has one pixel for each
    // user unit and is cut to the clip, which limits its memory.
    AddPolygon();
    cairo_path_extents(m_Cairo, &left, &top, &right, &bottom);
    cairo_new_path(m_Cairo);
    cairo_clip_extents(m_Cairo, &x1, &y1, &x2, &y2);
    const int x0 = int(std::floor(std::max(left, x1))), y0 = int(std::floor(std::max(top, y1)));
    const int width = int(std::ceil(std::min(right, x2))) - x0,
              height = int(std::ceil(std::min(bottom, y2))) - y0;
    if (width <= 0 || height <= 0) return;
    cairo_surface_t* picture = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
    if (cairo_surface_status(picture) != CAIRO_STATUS_SUCCESS) return cairo_surface_destroy(picture);
    unsigned char* pixels = cairo_image_surface_get_data(picture);
    const int stride = cairo_image_surface_get_stride(picture);
    EachTriangle(method, [&](size_t i, size_t j, size_t k) {
        const Vertex &a = m_Points[i], &b = m_Points[j], &c = m_Points[k];
        // Twice the area, with a sign for the direction. The slopes are divided by it, so both
        // directions give the same colours, and a triangle without area has to be skipped.
        const double area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
        if (area == 0) return;
        float from[4], dx[4], dy[4]; // premultiplied blue, green, red, alpha
        const auto channels = [&](size_t v, float(&out)[4]) {
            const SGSRGBAColor& color = m_Colors[v];
            const float alpha = color.alpha / 255.0f;
            out[0] = color.blue * alpha, out[1] = color.green * alpha, out[2] = color.red * alpha,
            out[3] = color.alpha;
        };
        float ca[4], cb[4], cc[4];
        channels(i, ca), channels(j, cb), channels(k, cc);
        for (int n = 0; n < 4; ++n) {
            // The change of a channel for one unit to the right and one down. With a = (0, 0), b =
            // (10, 0), c = (0, 10) and the values 0, 100 and 0, the area is 100, dx is 10 and dy
            // is 0.
            dx[n] = float(((cb[n] - ca[n]) * (c.y - a.y) - (cc[n] - ca[n]) * (b.y - a.y)) / area);
            dy[n] = float(((cc[n] - ca[n]) * (b.x - a.x) - (cb[n] - ca[n]) * (c.x - a.x)) / area);
            from[n] = ca[n];
        }
        const double low = std::min({a.y, b.y, c.y}), high = std::max({a.y, b.y, c.y});
        // A row belongs to the triangle if its centre lies from low up to, but not including,
        // high. Triangles that share an edge therefore neither leave a gap there nor fill a row
        // twice.
        const int first = std::max(0, int(std::ceil(low - 0.5)) - y0),
                  last = std::min(height, int(std::ceil(high - 0.5)) - y0);
        for (int row = first; row < last; ++row) {
            const double y = row + y0 + 0.5;
            // The values are crossed on purpose: a row that meets no edge stays empty.
            double start = 1e9, end = -1e9;
            for (const auto& [p, q] : {std::pair(&a, &b), {&b, &c}, {&c, &a}}) {
                // Only an edge with its ends on different sides of the row's centre line counts.
                // This also leaves out horizontal edges, which would divide by 0.
                if ((p->y <= y) == (q->y <= y)) continue;
                const double x = p->x + (y - p->y) * (q->x - p->x) / (q->y - p->y);
                start = std::min(start, x), end = std::max(end, x);
            }
            const int begin = std::max(0, int(std::ceil(start - 0.5)) - x0),
                      stop = std::min(width, int(std::ceil(end - 0.5)) - x0);
            unsigned char* pixel = pixels + row * stride + 4 * begin;
            for (int column = begin; column < stop; ++column)
                for (int n = 0; n < 4; ++n)
                    *pixel++ = static_cast<unsigned char>(std::clamp(
                        from[n] + dx[n] * float(column + x0 + 0.5 - a.x) + dy[n] * float(y - a.y) + 0.5f,
                        0.0f, 255.0f));
        }
    });
    cairo_surface_mark_dirty(picture);
    cairo_set_source_surface(m_Cairo, picture, x0, y0);
    cairo_pattern_set_filter(cairo_get_source(m_Cairo), CAIRO_FILTER_NEAREST);
    cairo_paint(m_Cairo);
    cairo_surface_destroy(picture);
}

int CairoEngine::DrawVertices(SGSDrawVertices& record) {
    ReadVertices(record);
    if (m_Points.empty()) return 0;
    cairo_save(m_Cairo);
    SetStyle(record);
    const bool oneColor = HasOneColor();
    const auto colorOf = [&](size_t i) { return m_Colors[m_Colors.size() == 1 ? 0 : i]; };
    SetColor(m_Colors.front());
    cairo_new_path(m_Cairo);
    switch (record.method) {
    case ePolygon:
    case eTriangleFan:
    case eTriangleStrip:
        // Differing colours are shaded between the points, which needs a colour for each point.
        if (!oneColor) {
            ShadeTriangles(record.method);
            break;
        }
        record.method == eTriangleStrip ? AddStrip() : AddFilledPolygon();
        cairo_fill(m_Cairo);
        break;
    case eLineStrip:
        if (oneColor) {
            AddPolygon();
            // Closing joins the ends like any other corner, instead of leaving two line ends
            // there.
            if (m_Points.size() > 2 && m_Points.front() == m_Points.back()) cairo_close_path(m_Cairo);
            cairo_stroke(m_Cairo);
            break;
        }
        // Each segment takes the colour of its end point and is stroked alone, so a dash pattern
        // starts anew with it.
        for (size_t i = 1; i < m_Points.size(); ++i) {
            SetColor(colorOf(i));
            cairo_move_to(m_Cairo, m_Points[i - 1].x, m_Points[i - 1].y);
            cairo_line_to(m_Cairo, m_Points[i].x, m_Points[i].y);
            cairo_stroke(m_Cairo);
        }
        break;
    case eStraightLines:
        for (size_t i = 1; i < m_Points.size(); i += 2) {
            cairo_move_to(m_Cairo, m_Points[i - 1].x, m_Points[i - 1].y);
            cairo_line_to(m_Cairo, m_Points[i].x, m_Points[i].y);
            // Segments of equal colour gather in one path, which is stroked when the next pair
            // differs or none follows. Three pairs coloured A, A and B need two strokes. A single
            // point left over is ignored.
            if (i + 2 < m_Points.size() && colorOf(i + 1) == colorOf(i - 1)) continue;
            SetColor(colorOf(i - 1));
            cairo_stroke(m_Cairo);
        }
        break;
    case ePoints:
    case ePointSquares:
        for (size_t i = 0; i < m_Points.size(); ++i) {
            const auto& [x, y] = m_Points[i];
            const double size = record.stroke_width;
            if (record.method == ePoints) {
                // Otherwise cairo would link this circle to the previous one with a line.
                cairo_new_sub_path(m_Cairo);
                cairo_arc(m_Cairo, x, y, size / 2, 0, 2 * std::numbers::pi);
            } else {
                cairo_rectangle(m_Cairo, x - size / 2, y - size / 2, size, size);
            }
            if (i + 1 < m_Points.size() && colorOf(i + 1) == colorOf(i)) continue;
            SetColor(colorOf(i));
            cairo_fill(m_Cairo);
        }
        break;
    }
    cairo_restore(m_Cairo);
    return 0;
}

// ---- Clips hold until their frame ends ----

int CairoEngine::ClipVertices(SGSDrawVertices& record) {
    // There is no save here, so the clip goes on for the records that follow in the frame.
    ReadVertices(record);
    cairo_new_path(m_Cairo);
    SetAntialias(m_Cairo, !record.flags.Test(SGSDrawVertices::eNoAntialias));
    record.method == eTriangleStrip ? AddStrip() : AddPolygon();
    cairo_clip(m_Cairo);
    SetAntialias(m_Cairo, true);
    return 0;
}

/// To whole pixels: what is drawn again and again would shine through soft edges.
void CairoEngine::Clip() {
    // Cairo takes the antialiasing over into the clip, so it must be off before the call.
    // Afterwards it is on again for what is drawn.
    SetAntialias(m_Cairo, false);
    cairo_clip(m_Cairo);
    SetAntialias(m_Cairo, true);
}

int CairoEngine::ClipRect(SGSClipRect& record) {
    AddRect(record.rect);
    Clip();
    return 0;
}

void CairoEngine::AddRect(const SGSRect& rect) {
    const auto [left, top, right, bottom] = Snap(m_Cairo, rect.x, rect.y, rect.w, rect.h);
    cairo_rectangle(m_Cairo, left, top, right - left, bottom - top);
}

void CairoEngine::AddRects() {
    const SGSData* data = GetLatestDataOfPurpose(eClipRectangles);
    if (!data || data->data_type != eRectData || !data->Payload()) return;
    // All rectangles go into one path, so whatever lies in any of them stays visible. Clipping to
    // one after another would leave only what they have in common.
    for (int i = 0; i < data->count; ++i) {
        SGSRect rect;
        std::memcpy(&rect, static_cast<const char*>(data->Payload()) + i * sizeof rect, sizeof rect);
        AddRect(rect);
    }
}

int CairoEngine::ClipMultipleRects(SGSClipMultipleRects&) {
    AddRects();
    Clip();
    return 0;
}
