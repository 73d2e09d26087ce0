#include "Drawing/DecodePNG.h"

#include "Core/Errors.h"

#include <csetjmp>
#include <vector>

#include <png.h>

namespace kvKelvoV13_1_0_186 {
namespace {

struct Source {
    const unsigned char* next;
    uint64_t left;
};

void ReadFromSource(png_structp png, png_bytep out, size_t count) {
    auto& source = *static_cast<Source*>(png_get_io_ptr(png));
    if (count > source.left) png_error(png, "the data end too early");
    std::memcpy(out, source.next, count);
    source.next += count;
    source.left -= count;
}

/// Errors of libpng jump back into these two, so nothing in them has a destructor.
[[noreturn]] void OnError(png_structp png, png_const_charp) { png_longjmp(png, 1); }
void OnWarning(png_structp, png_const_charp) {}

bool ReadHeader(png_structp png, png_infop info) {
    if (setjmp(png_jmpbuf(png))) return false;
    png_read_info(png, info);
    png_set_interlace_handling(png);
    png_read_update_info(png, info);
    return true;
}

bool ReadRows(png_structp png, png_infop endInfo, png_bytepp rows) {
    if (setjmp(png_jmpbuf(png))) return false;
    png_read_image(png, rows);
    png_read_end(png, endInfo);
    return true;
}

class Reader {
public:
    explicit Reader(Source& source)
        : m_Png(png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, OnError, OnWarning)) {
        if (!m_Png) return;
        m_Info = png_create_info_struct(m_Png);
        m_EndInfo = png_create_info_struct(m_Png);
        png_set_read_fn(m_Png, &source, ReadFromSource);
    }
    ~Reader() { png_destroy_read_struct(&m_Png, &m_Info, &m_EndInfo); }
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;

    png_structp m_Png;
    png_infop m_Info = nullptr, m_EndInfo = nullptr;
};

/// Deflate never makes more than this many bytes out of one, so a header that promises more is a lie.
constexpr uint64_t kMostInflation = 1032;

} // namespace

int DecodePNG(const void* data, uint64_t size, KSDecodedPNG& image) {
    Source source{static_cast<const unsigned char*>(data), size};
    const Reader reader(source);
    if (!reader.m_Info || !reader.m_EndInfo) return eMemNullPointer;
    if (!ReadHeader(reader.m_Png, reader.m_Info)) return eGMInvalidImage;

    KSDecodedPNG decoded;
    decoded.width = png_get_image_width(reader.m_Png, reader.m_Info);
    decoded.height = png_get_image_height(reader.m_Png, reader.m_Info);
    decoded.bitDepth = png_get_bit_depth(reader.m_Png, reader.m_Info);
    decoded.channels = png_get_channels(reader.m_Png, reader.m_Info);
    decoded.rowBytes = png_get_rowbytes(reader.m_Png, reader.m_Info);
    if (decoded.rowBytes * decoded.height / kMostInflation > size) return eGMInvalidImage;
    if (decoded.pixels.ResizePtr(decoded.rowBytes * decoded.height) != eNoErr) return eMemNewFailed;

    std::vector<png_bytep> rows(decoded.height);
    for (uint64_t y = 0; y < decoded.height; ++y)
        rows[y] = static_cast<png_bytep>(decoded.pixels.GetPtr()) + y * decoded.rowBytes;
    if (!ReadRows(reader.m_Png, reader.m_EndInfo, rows.data())) return eGMInvalidImage;
    image = std::move(decoded);
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186
