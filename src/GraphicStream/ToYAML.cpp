/*
 * Turns the records of a graphics stream into YAML text, collected in one emitter as the stream is
 * executed. The engine calls a handler for a record, the handler picks an `EmitToYaml` overload,
 * and that one chains calls on `Fields`, which writes into the shared emitter. Stream and frame
 * records leave their maps open, so later records nest inside them until the matching end record
 * closes them. Checksums form a queue used up in the order of execution, so a handler that takes
 * one too many or too few shifts them for the records that follow.
 */
#include "GraphicStream/ToYAML.h"

#include "Core/Convert.h"
#include "Core/Errors.h"

#include <cmath>
#include <cstdio>

#include <yaml-cpp/emitter.h>
#include <yaml-cpp/emittermanip.h>

namespace kvKelvoV13_1_0_186::kvGS {
/// Writes the fields of a map. Numbers go through our own writer: the emitter's would follow the process's
/// locale.
class KCGraphicStreamToYAML::Fields {
public:
    // Opens nothing and has no destructor that closes anything. Whoever opens a map has to finish
    // with `End`, `EndRecord` or `Contents`, or the YAML stays unbalanced.
    explicit Fields(KCGraphicStreamToYAML& owner) : m_Owner(owner), m_Out(*owner.m_Emitter) {}

    /// The one-entry map that every record is; its value is a map too.
    static Fields OfRecord(KCGraphicStreamToYAML& owner, int32_t code, bool flow = false) {
        // Leaves two maps open: the outer one with the code's name as its only key, and the inner
        // one for the fields. `EndRecord` closes both. Returning the object by value is cheap, as
        // it holds just two references.
        Fields fields(owner);
        fields.m_Out << YAML::BeginMap << YAML::Key;
        owner.EmitToYaml(SGSGraphicStreamCommandAsType(code));
        fields.m_Out << YAML::Value;
        if (flow) fields.m_Out << YAML::Flow;
        fields.m_Out << YAML::BeginMap;
        return fields;
    }
    // Opens a single map written on one line, for small values such as a rectangle. It pairs with
    // `End`; `EndRecord` would close a map of the surrounding record as well.
    static Fields Flow(KCGraphicStreamToYAML& owner) {
        Fields fields(owner);
        fields.m_Out << YAML::Flow << YAML::BeginMap;
        return fields;
    }

    // Goes through the owner, which writes the key into the map that is open now. The place of
    // this call in a chain is the place of the key in the output.
    Fields& Checksum() {
        m_Owner.emit_checksum("checksum");
        return *this;
    }
    template <class T> Fields& Add(const char* key, T value) {
        m_Out << YAML::Key << key << YAML::Value;
        Value(value);
        return *this;
    }
    // A count of 0 writes an empty sequence and never reads `values`, so a null pointer is fine
    // then.
    template <class T> Fields& List(const char* key, const T* values, uint64_t count) {
        m_Out << YAML::Key << key << YAML::Value << YAML::Flow << YAML::BeginSeq;
        for (uint64_t i = 0; i < count; ++i) Value(values[i]);
        m_Out << YAML::EndSeq;
        return *this;
    }
    /// What follows is inside the record, until `EndContents`.
    YAML::Emitter& Contents() {
        // Leaves three levels open: the record's map, its value map and this sequence.
        // `EndContents` has to close exactly these.
        return m_Out << YAML::Key << "contents" << YAML::Value << YAML::Block << YAML::BeginSeq;
    }
    YAML::Emitter& End() { return m_Out << YAML::EndMap; }
    YAML::Emitter& EndRecord() { return End() << YAML::EndMap; }

private:
    // Chooses the way of writing by type at compile time. What is neither a number nor text goes
    // to the owner's overloads, which may build another `Fields` on the same emitter, so a
    // rectangle nests within its record.
    template <class T> void Value(const T& value) {
        // The plus promotes char-sized integers to int, so a colour part of 200 is handed on as a
        // number and not as a character.
        if constexpr (std::is_integral_v<T>)
            m_Out << KCFixedString<31>(+value).c_str();
        else if constexpr (std::is_floating_point_v<T>)
            std::isfinite(value) ? m_Out << FormatGeneral(value, 9).c_str() : m_Out << value;
        else if constexpr (std::is_convertible_v<T, std::string>)
            m_Out << value;
        else
            m_Owner.EmitToYaml(value);
    }

    KCGraphicStreamToYAML& m_Owner;
    YAML::Emitter& m_Out;
};

// The header only declares the emitter's class, so the object has to be created here, where the
// type is complete.
KCGraphicStreamToYAML::KCGraphicStreamToYAML() : m_Emitter(std::make_unique<YAML::Emitter>()) {
    m_Emitter->SetIndent(2);
}

// Defaulted here and not in the header, because `unique_ptr` needs the complete emitter type to
// delete it.
KCGraphicStreamToYAML::~KCGraphicStreamToYAML() = default;

const char* KCGraphicStreamToYAML::GetYamlStr() const { return m_Emitter->c_str(); }

// Copies the checksums and starts again at the first. The tallies and the text written so far are
// not reset, so a second stream would add to both.
int KCGraphicStreamToYAML::ExecStreamWithAllChecksums(char* stream, const std::vector<uint64_t>& checksums) {
    m_Checksums = checksums;
    m_NextChecksum = 0;
    const int result = ExecStream(stream);
    // Signed like the other tallies, so the subtraction for the last line can go below zero
    // without wrapping.
    const auto records = static_cast<int64_t>(m_ExecCommandsCount);
    const struct {
        const char* label;
        int64_t count;
    } lines[] = {
        {"KCGraphicStreamToYAML.m_ExecCommands_count", records},
        {"KCGraphicStreamToYAML.m_count_emits", m_EmitsCount},
        {"KCGraphicStreamToYAML.m_count_skips", m_SkipsCount},
        {"m_count_emits+m_count_skips", m_EmitsCount + m_SkipsCount},
        {"KCGraphicStreamToYAML.m_count_missing", m_MissingCount},
        {"m_ExecCommands_count (without end frames)", records - m_EndFramesCount},
    };
    // The cast matches `%lld` on platforms where `int64_t` is a plain long.
    for (const auto& line : lines) std::printf("%s %lld\n", line.label, static_cast<long long>(line.count));
    return result;
}

void KCGraphicStreamToYAML::ReportMissingChecksum() {
    ++m_MissingCount;
    std::fputs("not enough checksums\n", stdout);
}

// Counts the request even when no checksum is left. Three requests with two checksums give 3
// emits, of which 1 is missing. A map must be open and ready for a key when this is called.
void KCGraphicStreamToYAML::emit_checksum(const char* key) {
    ++m_EmitsCount;
    // `next_checksum` indexes without a check, so this test has to come first.
    if (!has_checksums()) return ReportMissingChecksum();
    Fields(*this).Add(key, next_checksum());
}

// Takes the next checksum and drops it, so that the following records still get their own.
void KCGraphicStreamToYAML::skip_checksum() {
    ++m_SkipsCount;
    if (!has_checksums()) return ReportMissingChecksum();
    next_checksum();
}

// Closes what `Contents` and `OfRecord` left open, innermost first. Streams and frames both end
// here, so the count covers the ends of both.
int KCGraphicStreamToYAML::EndContents() {
    ++m_EndFramesCount;
    *m_Emitter << YAML::EndSeq << YAML::EndMap << YAML::EndMap;
    return eNoErr;
}

// Stays open after the signature: records up to the end of the stream become items of `contents`.
YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSStream& record) {
    return Fields::OfRecord(*this, record.code)
        .Checksum()
        .Add("owner", record.owner)
        .Add("rect", record.rect)
        .Add("StreamSignature", record.signature)
        .Contents();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSFrame& record) {
    return Fields::OfRecord(*this, record.code)
        .Add("stream_offset", m_RecordOffset)
        .Checksum()
        .Add("owner", record.owner)
        .Add("rect", record.rect)
        .Contents();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSFrameRotate& record) {
    return Fields::OfRecord(*this, record.code)
        .Checksum()
        .Add("angleDegrees", record.angleDegrees)
        .Add("xOffset", record.xOffset)
        .Add("yOffset", record.yOffset)
        .EndRecord();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSDrawImage& record) {
    return Fields::OfRecord(*this, record.code)
        .Checksum()
        .Add("ResID", record.ResID)
        .Add("draw_rect", record.draw_rect)
        .Add("clip_rect", record.clip_rect)
        .EndRecord();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSDrawText& record) {
    // Converted to the code type so that `Value` writes their names and not bare numbers.
    const SGSGraphicStreamCommandAsType alignment[] = {record.horizontal, record.vertical};
    return Fields::OfRecord(*this, record.code, true)
        .Checksum()
        .Add("owner", record.owner)
        .List("flags", alignment, 2)
        .EndRecord();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSDrawOval& record) {
    return Fields::OfRecord(*this, record.code)
        .Checksum()
        .Add("rect", record.rect)
        .Add("draw_color", record.draw_color)
        .Add("stroke_width", record.stroke_width)
        .Add("start_angle", record.start_angle)
        .Add("sweep_angle", record.sweep_angle)
        .Add("slices_num", record.slices_num)
        .EndRecord();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSDrawVertices& record) {
    // Collects the names of the set bits, lowest bit first. The enum holds bit numbers, not masks,
    // which is why the loop counter can be cast to it. A set bit without a name is left out.
    std::vector<std::string> flags;
    for (int bit = 0; bit < 32; ++bit)
        if (record.flags.Test(static_cast<unsigned>(bit)))
            if (const char* text =
                    GraphicStreamDrawLineFlagsToText(static_cast<SGSDrawVertices::EGSDrawLineFlags>(bit)))
                flags.push_back(text);
    return Fields::OfRecord(*this, record.code)
        .Checksum()
        .Add("method", SGSGraphicStreamCommandAsType(record.method))
        .List("flags", flags.data(), flags.size())
        .Add("stroke_width", record.stroke_width)
        .Add("stroke_pattern", record.stroke_pattern)
        .Add("draw_color", record.draw_color)
        .Add("logical_size", record.logical_size)
        .Add("scale", record.scale)
        .EndRecord();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSClipRect& record) {
    return Fields::OfRecord(*this, record.code).Checksum().Add("rect", record.rect).EndRecord();
}

// Writes just the name with a null value: no rectangles are listed and no checksum is taken from
// the queue.
YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSClipMultipleRects& record) {
    *m_Emitter << YAML::BeginMap << YAML::Key;
    EmitToYaml(SGSGraphicStreamCommandAsType(record.code));
    return *m_Emitter << YAML::Value << YAML::Null << YAML::EndMap;
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSFont& record) {
    // The name may fill its whole array without a terminating zero; `strnlen` stops at the end of
    // the array.
    const std::string name(record.name, strnlen(record.name, sizeof record.name));
    return Fields::OfRecord(*this, record.code)
        .Checksum()
        .Add("name", name)
        .Add("size", record.font_size)
        .Add("flags", record.flags)
        .Add("color", record.color)
        .EndRecord();
}

// Shows the header fields first, then the payload as a list of numbers or rectangles, or as one
// string for characters. `num_elements` is the record's own figure, while the length of the list
// follows from the payload's size.
YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSData& record) {
    Fields fields = Fields::OfRecord(*this, record.code);
    fields.Checksum()
        .Add("type", SGSGraphicStreamCommandAsType(record.data_type))
        .Add("purpose", SGSGraphicStreamCommandAsType(record.purpose))
        .Add("num_elements", record.count);
    // Divides bytes by the element size and drops a remainder: 10 bytes give 5 shorts, but only 2
    // ints.
    const auto list = [&]<class T>(const T* values) {
        fields.List("the_data", values, record.PayloadSize() / sizeof(T));
    };
    const void* data = record.Payload();
    switch (record.data_type) {
    case eCharData:
        if (!data)
            list("");
        else
            fields.Add("the_data", std::string(record.Text()));
        break;
    case eInt8Data: list(static_cast<const signed char*>(data)); break;
    case eInt16Data: list(static_cast<const short*>(data)); break;
    case eInt32Data: list(static_cast<const int*>(data)); break;
    case eFloatData: list(static_cast<const float*>(data)); break;
    case eRectData: list(static_cast<const SGSRect*>(data)); break;
    default: list(static_cast<const unsigned char*>(data)); // an unknown type has no size, and so no elements
    }
    return fields.EndRecord();
}

// Closed with `End`, since `Flow` opened only one map; the same holds for the other small values
// below.
YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSRect& rect) {
    return Fields::Flow(*this).Add("x", rect.x).Add("y", rect.y).Add("w", rect.w).Add("h", rect.h).End();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSLocation& location) {
    return Fields::Flow(*this).Add("x", location.x).Add("y", location.y).End();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSSize& size) {
    return Fields::Flow(*this).Add("w", size.w).Add("h", size.h).End();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSScale& scale) {
    return Fields::Flow(*this).Add("h", scale.h).Add("v", scale.v).Add("z", scale.z).End();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSRGBAColor& color) {
    return Fields::Flow(*this)
        .Add("red", color.red)
        .Add("green", color.green)
        .Add("blue", color.blue)
        .Add("alpha", color.alpha)
        .End();
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSStreamSignature& signature) {
    *m_Emitter << YAML::Flow << YAML::BeginSeq;
    for (const uint32_t word : signature.words) *m_Emitter << KCFixedString<31>(word).c_str();
    return *m_Emitter << YAML::EndSeq;
}

// Record keys come through here too, so a change to this text changes the key of each record.
YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const SGSGraphicStreamCommandAsType& code) {
    return *m_Emitter << GraphicStreamCommandToText(code, 1);
}

YAML::Emitter& KCGraphicStreamToYAML::EmitToYaml(const KCFixedStringBase& text) {
    return *m_Emitter << text.c_str();
}

// Written as a one-entry map from the purpose's name straight to the text, with no inner map that
// could hold a checksum. The checksum is therefore skipped and not shown.
YAML::Emitter& KCGraphicStreamToYAML::EmitGSSpecialTextToYAML(SGSData& record) {
    skip_checksum();
    *m_Emitter << YAML::BeginMap << YAML::Key;
    EmitToYaml(SGSGraphicStreamCommandAsType(record.purpose));
    return *m_Emitter << YAML::Value << std::string(record.Text()) << YAML::EndMap;
}

} // namespace kvKelvoV13_1_0_186::kvGS
