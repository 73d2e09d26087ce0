#include "GraphicStream/Format.h"

#include "Core/Convert.h"
#include "Core/FourCC.h"

#include <cstring>
#include <string_view>

namespace kvKelvoV13_1_0_186::kvGS {
namespace {

struct CodeName {
    int32_t code;
    const char* name;
    const char* alternate = "";
};

/// The first row is also the answer to an unknown text.
constexpr CodeName kCodeNames[] = {
    {eIllegalCommand, "IllegalGraphicStreamCommand"},
    {eIgnore, "kIgnoreStreamCommand"},
    {StreamCode("none"), "None"},
    {eAnyPurpose, "Any"},
    {StreamCode("SSIG"), "StreamSignature"},
    {eBeginStream, "BeginStream", "stream"},
    {static_cast<int32_t>(0xA0A0A0A0), "StreamFormat", "format"},
    {eEndStream, "EndStream"},
    {eResourcesBaseURL, "ResourcesBaseURL", "resources_base_url"},
    {eBeginFrame, "BeginFrame", "frame"},
    {eEndFrame, "EndFrame"},
    {eRotateFrame, "RotateFrame"},
    {eDrawImage, "DrawImage"},
    {eDrawImageMultipleClips, "DrawImageMultipleClips"},
    {eDrawText, "DrawText"},
    {eDrawOval, "DrawOval"},
    {eDrawVertices, "DrawVertices"},
    {eClipVertices, "ClipVertices"},
    {eClipRect, "ClipRect"},
    {eClipMultipleRects, "ClipMultipleRects"},
    {eDataHere, "DataHere"},
    {eDataPtr, "DataPtr", "DataHere"},
    {eFont, "font"},
    {eRemark, "Remark"},
    {eMetaData, "MetaData"},
    {eCharData, "char"},
    {eFloatData, "float"},
    {eInt8Data, "int8"},
    {eUInt8Data, "uint8"},
    {eInt16Data, "int16"},
    {eInt32Data, "int32"},
    {eRectData, "Rect"},
    {eResID, "ResID"},
    {eText, "Text"},
    {ePoint2D, "Point2D"},
    {ePoint3D, "Point3D"},
    {eRGBColor, "RGBColor"},
    {eRGBAColor, "RGBAColor"},
    {ePolygon, "Polygon"},
    {eLineStrip, "LineStrip"},
    {eTriangleFan, "TriangleFan"},
    {eTriangleStrip, "TriangleStrip"},
    {eStraightLines, "StraightLines"},
    {eLeft, "Left"},
    {eHCenter, "HCenter"},
    {eRight, "Right"},
    {eTop, "Top"},
    {eVCenter, "VCenter"},
    {eBottom, "Bottom"},
    {eClipRectangles, "Clip Rectangles"},
    {StreamCode("CFRM"), "frame children"},
};

constexpr struct {
    SGSDrawVertices::EGSDrawLineFlags flag;
    const char* text;
} kDrawLineFlags[] = {
    {SGSDrawVertices::eNoAntialias, "NoAntialias"},
    {SGSDrawVertices::eColorsInData, "ColorsInData"},
    {SGSDrawVertices::eDrawInXORMode, "eDrawInXORMode"},
};

constexpr uint64_t kChecksumSeed = 17;

/// The text in the asked column; a row without an alternate name answers with its name.
const char* Text(const CodeName& row, int column) {
    return column == 1 && *row.alternate ? row.alternate : row.name;
}

template <class T> void AppendNumbers(const SGSData& record, const char* separator, std::string& out) {
    const auto* values = static_cast<const T*>(record.Payload());
    const uint64_t count = record.PayloadSize() / sizeof(T);
    if constexpr (std::is_floating_point_v<T>)
        FloatArrayToString(values, count, separator, out, 10);
    else
        IntArrayToString(values, count, separator, out, 10);
}

} // namespace

int CloseCommandFromOpenCommand(int code) {
    switch (code) {
    case eBeginStream: return eEndStream;
    case eBeginFrame: return eEndFrame;
    default: return eIllegalCommand;
    }
}

bool DataTypeToPurposeMatch(int dataType, int purpose) {
    switch (purpose) {
    case eText:
    case eResourcesBaseURL:
    case eRemark:
    case eMetaData: return dataType == eCharData;
    case ePoint2D:
    case ePoint3D: return dataType == eFloatData || dataType == eInt16Data;
    case eRGBColor:
    case eRGBAColor: return dataType == eUInt8Data;
    case eClipRectangles: return dataType == eRectData;
    default: return false;
    }
}

uint64_t GSStructChecksum(const SGSCommandHeader& record) {
    constexpr int32_t header = sizeof(SGSCommandHeader);
    if (record.size < header) return 0;
    return MurmurHash64A(&record + 1, static_cast<uint64_t>(record.size - header), kChecksumSeed);
}

uint64_t GSStructChecksum(const SGSData& record) {
    if (record.size < static_cast<int32_t>(sizeof(SGSCommandHeader)) || record.count < 0) return 0;
    const int32_t description[] = {record.data_type, record.purpose, record.count};
    return MurmurHash64A(description, sizeof description, kChecksumSeed) ^
           MurmurHash64A(record.Payload(), record.PayloadSize(), kChecksumSeed);
}

uint64_t MurmurHash64A(const void* data, uint64_t length, uint64_t seed) {
    const auto* bytes = static_cast<const unsigned char*>(data);
    const auto load = [](const unsigned char* from, uint64_t count) {
        uint64_t word = 0;
        std::memcpy(&word, from, count);
        return word;
    };
    if (length == 0) return 0;
    if (length <= 8) return load(bytes, length);

    constexpr uint64_t m = 0xc6a4a7935bd1e995;
    constexpr int r = 47;
    uint64_t h = seed ^ (length * m);
    const unsigned char* const end = bytes + length / 8 * 8;
    for (; bytes != end; bytes += 8) {
        uint64_t k = load(bytes, 8) * m;
        k ^= k >> r;
        h = (h ^ k * m) * m;
    }
    if (length % 8 != 0) h = (h ^ load(bytes, length % 8)) * m;
    h = (h ^ h >> r) * m;
    return h ^ h >> r;
}

const char* GraphicStreamCommandToText(SGSGraphicStreamCommandAsType code, int column) {
    for (const CodeName& row : kCodeNames)
        if (row.code == code.code) return Text(row, column);

    thread_local char unknown[64];
    KCFixedString<63> text("Unknown GraphicStreamCommand ");
    text << KCFourCC(static_cast<uint32_t>(code.code));
    text.copy_to_buffer(sizeof unknown, unknown);
    return unknown;
}

int GraphicStreamTextToCommand(const char* text, int column) {
    if (!text) return eIllegalCommand;
    const std::string_view wanted = text;
    for (const CodeName& row : kCodeNames)
        if (wanted == Text(row, column) || wanted == row.name) return row.code;
    return eIllegalCommand;
}

const char* GraphicStreamDrawLineFlagsToText(SGSDrawVertices::EGSDrawLineFlags flag) {
    for (const auto& row : kDrawLineFlags)
        if (row.flag == flag) return row.text;
    return nullptr;
}

SGSDrawVertices::EGSDrawLineFlags GraphicStreamTextToDrawLineFlags(const char* text) {
    for (const auto& row : kDrawLineFlags)
        if (text && std::string_view(text) == row.text) return row.flag;
    return static_cast<SGSDrawVertices::EGSDrawLineFlags>(-1);
}

const char* SGSDataToText(const SGSData& record, const char* separator, std::string& out) {
    if (record.count <= 0) return out.c_str();
    switch (record.data_type) {
    case eCharData: out = record.Text(); break;
    case eInt8Data: AppendNumbers<signed char>(record, separator, out); break;
    case eUInt8Data: AppendNumbers<unsigned char>(record, separator, out); break;
    case eInt16Data: AppendNumbers<short>(record, separator, out); break;
    case eInt32Data: AppendNumbers<int>(record, separator, out); break;
    case eFloatData: AppendNumbers<float>(record, separator, out); break;
    default:
        out += "unknown data type ";
        out += FourCCToString(static_cast<uint32_t>(record.data_type)).c_str();
    }
    return out.c_str();
}

const char* SGSRGBAColorToHTMLColor(const SGSRGBAColor& color, KCFixedStringBase& out) {
    out << '#';
    for (const uint8_t channel : {color.red, color.green, color.blue}) out.append_hex_binary(&channel, 1);
    return out.to_lower().c_str();
}

} // namespace kvKelvoV13_1_0_186::kvGS
