#pragma once

#include "Export.h"

#include "Core/BitVector.h"
#include "Core/Color.h"
#include "Core/Geometry.h"

#include <bit>
#include <cstdint>
#include <string>
#include <string_view>

/// The binary graphics stream: everything that a GUI shows is one block of records, written by
/// KCGraphicStreamBinaryWriter and walked by an engine. This header fixes the bytes of every record.
/// Numbers are little-endian; records follow each other without gaps, each a multiple of 4 bytes long.
namespace kvKelvoV13_1_0_186 {
class KCFixedStringBase;

namespace kvGS {

static_assert(std::endian::native == std::endian::little, "records are copied into the stream as they are");

/// The value of a code whose four bytes stand in the stream as this text.
constexpr int32_t StreamCode(const char (&bytes)[5]) {
    uint32_t code = 0;
    for (int i = 3; i >= 0; --i) code = code << 8 | static_cast<unsigned char>(bytes[i]);
    return static_cast<int32_t>(code);
}

enum KECommand : int32_t {
    eIllegalCommand = static_cast<int32_t>(0xBAADF00D),
    eIgnore = StreamCode("ongi"),
    eBeginStream = StreamCode("BSTM"),
    eEndStream = StreamCode("ESTM"),
    eBeginFrame = StreamCode("BFRM"),
    eEndFrame = StreamCode("EFRM"),
    eRotateFrame = StreamCode("FTOR"),
    eDrawImage = StreamCode("ePNG"),
    eDrawImageMultipleClips = StreamCode("mPNG"),
    eDrawText = StreamCode("dTXT"),
    eDrawOval = StreamCode("lavO"),
    eDrawVertices = StreamCode("dVIN"),
    eClipVertices = StreamCode("cVIN"),
    eClipRect = StreamCode("cRIN"),
    eClipMultipleRects = StreamCode("cRIM"),
    eFont = StreamCode("tnof"),
    eDataHere = StreamCode("\r>>>"),
    eDataPtr = StreamCode("****"),
    // Still read, no longer written.
    eDrawPNGDeprecated = StreamCode("dPNG"),
    eDrawPNGClippedDeprecated = StreamCode("cPNG"),
    eDrawPNGScaledDeprecated = StreamCode("sPNG"),
    eOldStyleDraw = StreamCode("cdso"),
};

enum KEDataType : int32_t {
    eCharData = StreamCode("char"),
    eInt8Data = StreamCode("8int"),
    eUInt8Data = StreamCode("8uin"),
    eInt16Data = StreamCode("16in"),
    eInt32Data = StreamCode("32in"),
    eFloatData = StreamCode("flot"),
    eRectData = StreamCode("tcer"),
};

/// What a data record is for; the commands after it take the latest record of the purpose that they need.
enum KEDataPurpose : int32_t {
    eAnyPurpose = StreamCode("any_"),
    eResourcesBaseURL = StreamCode("RURL"),
    eRemark = StreamCode("#REM"),
    eMetaData = StreamCode("META"),
    eResID = StreamCode("rsid"),
    eText = StreamCode("text"),
    ePoint2D = StreamCode("pnt2"),
    ePoint3D = StreamCode("pnt3"),
    eFloatPoint2D = StreamCode("fpt2"),
    eRGBColor = StreamCode("_bgr"),
    eRGBAColor = StreamCode("abgr"),
    eClipRectangles = StreamCode("rplc"),
};

enum KEVertexMethod : int32_t {
    ePolygon = StreamCode("ylop"),
    eLineStrip = StreamCode("prts"),
    eTriangleFan = StreamCode("flrt"),
    eTriangleStrip = StreamCode("nlrt"),
    eStraightLines = StreamCode("nlts"),
    ePoints = StreamCode("stnp"),
    ePointSquares = StreamCode("qsnp"),
};

enum KETextAlignment : int32_t {
    eLeft = StreamCode("tflh"),
    eHCenter = StreamCode("rtch"),
    eRight = StreamCode("tirh"),
    eTop = StreamCode("potv"),
    eVCenter = StreamCode("rtcv"),
    eBottom = StreamCode("mtbv"),
};

/// The image id that stands for "the latest text record names the image".
constexpr int32_t kImageNamedByText = -100;

#pragma pack(push, 4)

struct SGSCommandHeader {
    int32_t code = eIllegalCommand;
    int32_t size = 0; ///< of the whole record, this header included
};

struct SGSRect {
    int32_t x = 0, y = 0, w = 0, h = 0;
    bool operator==(const SGSRect&) const = default;
};

struct SGSLocation {
    int32_t x = 0, y = 0;
};

struct SGSSize {
    int32_t w = 0, h = 0;
};

struct SGSRGBAColor {
    uint8_t red = 0, green = 0, blue = 0, alpha = 0;
    bool operator==(const SGSRGBAColor&) const = default;
};

/// Frame pixels for a logical unit on each axis; a negative factor mirrors.
struct SGSScale {
    float h = 1, v = 1, z = 1;
};

struct SGSStreamSignature {
    uint32_t words[4] = {1, 0, 0, 0};
};

struct SGSStream : SGSCommandHeader {
    SGSStream() : SGSCommandHeader{eBeginStream, sizeof(SGSStream)} {}
    int64_t owner = 0;
    SGSRect rect;
    SGSStreamSignature signature;
    char label[64] = {};
};

/// Everything up to the matching end of the frame is drawn relative to its origin.
struct SGSFrame : SGSCommandHeader {
    SGSFrame() : SGSCommandHeader{eBeginFrame, sizeof(SGSFrame)} {}
    SGSFrame(const SGSRect& place, int64_t drawer) : SGSFrame() {
        owner = drawer;
        rect = place;
    }
    int64_t owner = 0;
    SGSRect rect;
};

struct SGSFrameRotate : SGSCommandHeader {
    SGSFrameRotate() : SGSCommandHeader{eRotateFrame, sizeof(SGSFrameRotate)} {}
    int32_t angleDegrees = 0;
    int32_t xOffset = 0, yOffset = 0;
};

struct SGSDrawImage : SGSCommandHeader {
    SGSDrawImage() : SGSCommandHeader{eDrawImage, sizeof(SGSDrawImage)} {}
    int32_t ResID = 0;
    SGSRect draw_rect; ///< width and height 0: the image's own size
    SGSRect clip_rect; ///< all 0: not clipped
    int32_t reserved[2] = {-1, -1};
    TBitVector<unsigned int> state;
};

/// The clipping rectangles are the data record right before it.
struct SGSDrawImageMultipleClips : SGSCommandHeader {
    SGSDrawImageMultipleClips()
        : SGSCommandHeader{eDrawImageMultipleClips, sizeof(SGSDrawImageMultipleClips)} {}
    int32_t ResID = 0;
    SGSLocation position;
    SGSSize draw_size;
    int32_t reserved[2] = {-1, -1};
    TBitVector<unsigned int> state;
};

/// Draws the latest text record in the current font.
struct SGSDrawText : SGSCommandHeader {
    SGSDrawText() : SGSCommandHeader{eDrawText, sizeof(SGSDrawText)} {}
    int64_t owner = 0;
    int32_t horizontal = eHCenter;
    int32_t vertical = eVCenter;
};

struct SGSDrawOval : SGSCommandHeader {
    SGSDrawOval() : SGSCommandHeader{eDrawOval, sizeof(SGSDrawOval)} {}
    float sweep_angle = 360; ///< degrees, like start_angle
    float start_angle = 0;
    float stroke_width = 1;
    uint32_t extra = 0; ///< the writer's own word; no reader of this library looks at it
    SGSRect rect;
    int32_t slices_num = 0;
    SGSRGBAColor draw_color;
};

/// Draws or clips to the vertices of the latest point record.
struct SGSDrawVertices : SGSCommandHeader {
    /// Indexes of the bits in `flags`.
    enum EGSDrawLineFlags : int32_t { eNoAntialias = 0, eColorsInData = 1, eDrawInXORMode = 2 };

    explicit SGSDrawVertices(int32_t command = eDrawVertices)
        : SGSCommandHeader{command, sizeof(SGSDrawVertices)} {}
    int32_t method = eLineStrip;
    float stroke_width = 1;
    uint16_t stroke_pattern = 0xFFFF; ///< all bits set: solid
    uint16_t reserved = 0;
    TBitVector<unsigned int> flags;
    SGSRGBAColor draw_color;
    SGSSize logical_size; ///< extent of the vertices' space; 0, 0: they are frame pixels
    SGSScale scale;
};

struct SGSClipRect : SGSCommandHeader {
    SGSClipRect() : SGSCommandHeader{eClipRect, sizeof(SGSClipRect)} {}
    SGSRect rect;
};

/// Clips to the rectangles of the data record right before it.
struct SGSClipMultipleRects : SGSCommandHeader {
    SGSClipMultipleRects() : SGSCommandHeader{eClipMultipleRects, sizeof(SGSClipMultipleRects)} {}
};

/// Values for the commands that follow: inline behind this header, or elsewhere in the writer's process.
struct SGSData : SGSCommandHeader {
    int32_t data_type = 0;
    int32_t purpose = 0;
    int32_t count = 0;    ///< elements
    uint64_t address = 0; ///< of the values when the code is eDataPtr

    /// The bytes that the elements take; 0 for unknown types, counts below 1 and a null address.
    uint64_t PayloadSize() const;
    /// The first element, or null when there is none.
    const void* Payload() const;
    /// The values' bytes.
    std::string_view Text() const;
};

/// Changes the font of the current frame.
struct SGSFont : SGSCommandHeader {
    SGSFont() : SGSCommandHeader{eFont, sizeof(SGSFont)} {}
    char name[32] = {};
    int32_t font_size = 0;
    SGSRGBAColor color;
    int32_t flags = 0; ///< 1 antialias, 2 underline, 4 italic, 8 bold
};

struct SGSDrawPNGDeprecated : SGSCommandHeader {
    int32_t ResID = 0;
    SGSRect rect;
};

struct SGSOldStyleDraw : SGSCommandHeader {
    SGSOldStyleDraw() : SGSCommandHeader{eOldStyleDraw, sizeof(SGSOldStyleDraw)} {}
    uint8_t content[16] = {};
};

#pragma pack(pop)

static_assert(sizeof(SGSStream) == 112 && sizeof(SGSFrame) == 32 && sizeof(SGSFrameRotate) == 20);
static_assert(sizeof(SGSDrawImage) == 56 && sizeof(SGSDrawImageMultipleClips) == 40);
static_assert(sizeof(SGSDrawText) == 24 && sizeof(SGSDrawOval) == 48 && sizeof(SGSDrawVertices) == 48);
static_assert(sizeof(SGSClipRect) == 24 && sizeof(SGSClipMultipleRects) == 8 && sizeof(SGSData) == 28);
static_assert(sizeof(SGSFont) == 52 && sizeof(SGSDrawPNGDeprecated) == 28 && sizeof(SGSOldStyleDraw) == 24);

struct SGSGraphicStreamCommandAsType {
    constexpr SGSGraphicStreamCommandAsType(int32_t value) : code(value) {}
    int32_t code;
};

/// The bytes of one element; 0 for an unknown type.
constexpr uint64_t DataElementSize(int dataType) {
    switch (dataType) {
    case eCharData:
    case eInt8Data:
    case eUInt8Data: return 1;
    case eInt16Data: return 2;
    case eInt32Data:
    case eFloatData: return 4;
    case eRectData: return sizeof(SGSRect);
    default: return 0;
    }
}

inline uint64_t SGSData::PayloadSize() const {
    if (count <= 0 || (code == eDataPtr && address == 0)) return 0;
    return static_cast<uint64_t>(count) * DataElementSize(data_type);
}

inline const void* SGSData::Payload() const {
    if (PayloadSize() == 0) return nullptr;
    return code == eDataPtr ? reinterpret_cast<const void*>(address) : this + 1;
}

inline std::string_view SGSData::Text() const { return {static_cast<const char*>(Payload()), PayloadSize()}; }

/// The code that ends what `code` opens; eIllegalCommand when it opens nothing.
KELVO_API int CloseCommandFromOpenCommand(int code);
KELVO_API bool DataTypeToPurposeMatch(int dataType, int purpose);

/// Equal for equal content: of data records the values count, wherever they are kept.
KELVO_API uint64_t GSStructChecksum(const SGSCommandHeader& record);
KELVO_API uint64_t GSStructChecksum(const SGSData& record);
/// Up to 8 bytes are their own checksum; the seed plays no part there.
KELVO_API uint64_t MurmurHash64A(const void* data, uint64_t length, uint64_t seed);

/// The name of a code (column 0) or its alternate name where it has one (column 1). The text for an unknown
/// code belongs to the calling thread and holds until its next unknown code.
KELVO_API const char* GraphicStreamCommandToText(SGSGraphicStreamCommandAsType code, int column);
/// eIllegalCommand when no row has this text.
KELVO_API int GraphicStreamTextToCommand(const char* text, int column);
/// Null for a flag without a text.
KELVO_API const char* GraphicStreamDrawLineFlagsToText(SGSDrawVertices::EGSDrawLineFlags flag);
/// -1 for an unknown text.
KELVO_API SGSDrawVertices::EGSDrawLineFlags GraphicStreamTextToDrawLineFlags(const char* text);

/// A text record replaces `out`; numbers are appended, ten a line. Returns the text of `out`.
KELVO_API const char* SGSDataToText(const SGSData& record, const char* separator, std::string& out);
/// Appends "#rrggbb"; returns the text of `out`.
KELVO_API const char* SGSRGBAColorToHTMLColor(const SGSRGBAColor& color, KCFixedStringBase& out);

inline SGSRect KTRectsToSGSRect(const KURect<short>& rect) {
    return {rect.left, rect.top, rect.Width(), rect.Height()};
}
inline KURect<short> SGSRectToKTRects(const SGSRect& rect) {
    KURect<short> result;
    result.SetTopLeftWidthHeight(static_cast<short>(rect.y), static_cast<short>(rect.x),
                                 static_cast<short>(rect.w), static_cast<short>(rect.h));
    return result;
}
inline SGSSize KCSize2DsToSGSSize(const KCSize2D<short>& size) { return {size.Width(), size.Height()}; }
inline KCSize2D<short> SGSSizeToKCSize2Ds(const SGSSize& size) {
    return {static_cast<short>(size.w), static_cast<short>(size.h)};
}
inline KCPoint2D<short> SGSLocationToKTPoint2s(const SGSLocation& location) {
    return {static_cast<short>(location.x), static_cast<short>(location.y)};
}
inline void SGSRGBAColorToKCRGBAColor(const SGSRGBAColor& from, KCRGBAColor& to) {
    to = {from.red, from.green, from.blue, from.alpha};
}
inline void KCRGBAColorToSGSRGBAColor(const KCRGBAColor& from, SGSRGBAColor& to) {
    to = {from.red, from.green, from.blue, from.alpha};
}
inline void SGSRGBAColorToKCRGBColor(const SGSRGBAColor& from, KCRGBColor& to) {
    to = {from.red, from.green, from.blue};
}
inline void KCRGBColorToSGSRGBAColor(const KCRGBColor& from, SGSRGBAColor& to) {
    to = {from.red, from.green, from.blue, 255};
}

} // namespace kvGS
} // namespace kvKelvoV13_1_0_186
