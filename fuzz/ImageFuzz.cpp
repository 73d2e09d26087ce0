/*
 * Feeds arbitrary bytes from libFuzzer to the PNG decoder or to the graphic stream converters, and
 * aborts when their results break a rule. For a stream the bytes aren't passed on raw: BuildStream
 * draws values from Input and writes records whose headers are well formed while their contents
 * stay arbitrary. The finished buffer is then walked by the YAML, SVG and graph extraction classes
 * in turn. Every pass of the building loop uses up input, so each input gives a finite stream.
 */
#include "Drawing/DecodePNG.h"
#include "GraphicStream/GraphExtractor.h"
#include "GraphicStream/ToSVG.h"
#include "GraphicStream/ToYAML.h"
#include "GraphicStream/Writer.h"
#include "XML/Element.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace {

using namespace kvGS;

/// Takes values from the input; zeros behind its end.
class Input {
public:
    // Keeps only a view, so the bytes must outlive this object.
    explicit Input(std::string_view bytes) : m_Bytes(bytes) {}
    bool HasMore() const { return !m_Bytes.empty(); }
    // Clears the whole target first, so a short read is padded: asking for 4 bytes with 1 left
    // gives that byte and three zeros.
    void Read(void* out, size_t size) {
        const size_t count = std::min(size, m_Bytes.size());
        std::memset(out, 0, size);
        std::memcpy(out, m_Bytes.data(), count);
        m_Bytes.remove_prefix(count);
    }
    // T must be trivially copyable, since its bytes are overwritten directly.
    template <class T> T Take() {
        T value;
        Read(&value, sizeof value);
        return value;
    }

private:
    std::string_view m_Bytes;
};

/// The size of a record with the code; streams are walked by it, so it is always right here.
constexpr std::pair<int, size_t> kRecords[] = {
    {eBeginStream, sizeof(SGSStream)},
    {eEndStream, sizeof(SGSCommandHeader)},
    {eBeginFrame, sizeof(SGSFrame)},
    {eEndFrame, sizeof(SGSCommandHeader)},
    {eRotateFrame, sizeof(SGSFrameRotate)},
    {eDrawImage, sizeof(SGSDrawImage)},
    {eDrawImageMultipleClips, sizeof(SGSDrawImageMultipleClips)},
    {eDrawText, sizeof(SGSDrawText)},
    {eDrawOval, sizeof(SGSDrawOval)},
    {eDrawVertices, sizeof(SGSDrawVertices)},
    {eClipVertices, sizeof(SGSDrawVertices)},
    {eClipRect, sizeof(SGSClipRect)},
    {eClipMultipleRects, sizeof(SGSClipMultipleRects)},
    {eFont, sizeof(SGSFont)},
    {eDrawPNGDeprecated, sizeof(SGSDrawPNGDeprecated)},
    {eDrawPNGClippedDeprecated, sizeof(SGSDrawPNGDeprecated)},
    {eDrawPNGScaledDeprecated, sizeof(SGSDrawPNGDeprecated)},
    {eOldStyleDraw, sizeof(SGSOldStyleDraw)},
    {eIgnore, sizeof(SGSCommandHeader)},
    {eIllegalCommand, sizeof(SGSCommandHeader)},
    {0, sizeof(SGSCommandHeader)},
};
// Order and length of these tables decide what an input byte selects, so changing them gives saved
// inputs another meaning.
constexpr int kDataTypes[] = {eCharData,  eInt8Data,  eUInt8Data, eInt16Data,
                              eInt32Data, eFloatData, eRectData,  0};
constexpr int kPurposes[] = {eText,           ePoint2D, ePoint3D,  eRGBColor,         eRGBAColor,
                             eClipRectangles, eRemark,  eMetaData, eResourcesBaseURL, 0};

void AppendData(Input& input, Utils::KCStMemObj& stream) {
    const uint8_t kind = input.Take<uint8_t>();
    SGSData header;
    header.code = eDataHere;
    header.data_type = kDataTypes[kind % std::size(kDataTypes)];
    // One byte picks both: 21 gives type 21 % 8 = 5, eFloatData, and purpose 21 / 8 = 2, ePoint3D.
    header.purpose = kPurposes[kind / std::size(kDataTypes) % std::size(kPurposes)];
    // The signed byte keeps counts between -128 and 127, so negative ones occur too.
    header.count = input.Take<int8_t>();
    std::string payload(header.PayloadSize(), 0);
    input.Read(payload.data(), payload.size());
    // Pads with zeros to a multiple of 4, 5 bytes becoming 8; the size below must include this
    // padding for a walk to reach the next record.
    payload.resize((payload.size() + 3) / 4 * 4);
    header.size = static_cast<int32_t>(sizeof header + payload.size());
    stream.Append(reinterpret_cast<const char*>(&header), sizeof header);
    stream.Append(payload.data(), payload.size());
}

/// Records in any order, with any content, and as many ends as there were beginnings.
void BuildStream(Input& input, Utils::KCStMemObj& stream) {
    int open = 0;
    const auto append = [&](int code, size_t size) {
        // Has room for the stream record, so no size passed in may exceed that.
        char record[sizeof(SGSStream)];
        // Takes the same amount of input whatever the record's size; the surplus is dropped.
        input.Read(record, sizeof record);
        const SGSCommandHeader header{code, static_cast<int32_t>(size)};
        // Overwrites the random start, so code and size are right and only the rest is arbitrary.
        std::memcpy(record, &header, sizeof header);
        stream.Append(record, size);
        open += code == eBeginStream || code == eBeginFrame;
        open -= code == eEndStream || code == eEndFrame;
    };
    append(eBeginStream, sizeof(SGSStream));
    while (input.HasMore() && open > 0) {
        // Of 29 values, 0 to 20 index the table and 21 to 28 give a data record.
        const size_t kind = input.Take<uint8_t>() % (std::size(kRecords) + 8);
        if (kind < std::size(kRecords))
            append(kRecords[kind].first, kRecords[kind].second);
        else
            AppendData(input, stream);
    }
    while (open > 0) append(eEndStream, sizeof(SGSCommandHeader));
}

} // namespace

/// The dump reports missing checksums on standard output.
extern "C" int LLVMFuzzerInitialize(int*, char***) { return std::freopen("/dev/null", "w", stdout) ? 0 : 1; }

/// The first byte chooses between an image and a stream.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // Without a first byte there is no choice to read, and size - 1 would wrap around.
    if (size == 0) return 0;
    const std::string_view bytes(reinterpret_cast<const char*>(data) + 1, size - 1);
    if (data[0] % 2 == 0) {
        KSDecodedPNG image;
        // A failed decode is fine; a successful one must have exactly rowBytes * height bytes of
        // pixels.
        if (DecodePNG(bytes.data(), bytes.size(), image) == 0 &&
            image.pixels.GetPtrSize() != image.rowBytes * image.height)
            std::abort();
        return 0;
    }
    Input input(bytes);
    Utils::KCStMemObj stream;
    BuildStream(input, stream);
    char* const records = static_cast<char*>(stream.GetPtr());

    KCGraphicStreamToYAML yaml;
    const int result = yaml.ExecStream(records);
    XML::CXMLElement root("svg");
    KCGraphicStreamToSVG svg(&root);
    std::vector<GraphInfo> graphs;
    KCGSGraphExtractor extractor(graphs);
    // Only an illegal record ends a walk, and it ends each.
    if ((svg.ExecStream(records) < 0) != (result < 0)) std::abort();
    // The result is ignored here, so this walk can only fail by crashing.
    extractor.ExecStreamWithFrameChecksums(records, {1, 2, 3, 4}, {0, 2, 0, 4});
    return 0;
}
