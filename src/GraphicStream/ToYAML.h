#pragma once

#include "GraphicStream/Engine.h"

namespace YAML {
class Emitter;
}

namespace kvKelvoV13_1_0_186::kvGS {

/// Writes a graphics stream as YAML, a node for each record, to see and compare what was drawn. One object is
/// meant for one stream.
class KELVO_API KCGraphicStreamToYAML : public KCGraphicStreamEngineBase {
public:
    KCGraphicStreamToYAML();
    ~KCGraphicStreamToYAML() override;

    /// Shows each record's checksum beside it, and prints to standard output how records and checksums went
    /// together.
    int ExecStreamWithAllChecksums(char* stream, const std::vector<uint64_t>& checksums) override;
    /// What was written so far; holds until more is written.
    const char* GetYamlStr() const;

    int BeginStream(SGSStream& record) override { return Write(record); }
    int EndStream(SGSCommandHeader&) override { return EndContents(); }
    int BeginFrame(SGSFrame& record) override { return Write(record); }
    int EndFrame(SGSCommandHeader&) override { return EndContents(); }
    int RotateFrame(SGSFrameRotate& record) override { return Write(record); }
    int DrawOldStyle(SGSOldStyleDraw&) override { return 0; }
    int DrawImage(SGSDrawImage& record) override { return Write(record); }
    int DrawImageMultipleClips(SGSDrawImageMultipleClips&) override { return 0; }
    int DrawTheText(SGSDrawText& record) override { return Write(record); }
    int DrawOval(SGSDrawOval& record) override { return Write(record); }
    int DrawVertices(SGSDrawVertices& record) override { return Write(record); }
    int ClipVertices(SGSDrawVertices& record) override { return Write(record); }
    int ClipRect(SGSClipRect& record) override { return Write(record); }
    int ClipMultipleRects(SGSClipMultipleRects& record) override { return Write(record); }
    int ResourcesBaseURL(SGSData& record) override { return WriteSpecialText(record); }
    int Remark(SGSData& record) override { return WriteSpecialText(record); }
    int MetaData(SGSData& record) override { return WriteSpecialText(record); }
    int Font(SGSFont& record) override { return Write(record); }
    int Data(SGSData& record) override { return Write(record); }

    /// Records are written whole; a stream and a frame stay open for what is inside them.
    YAML::Emitter& EmitToYaml(const SGSStream& record);
    YAML::Emitter& EmitToYaml(const SGSFrame& record);
    YAML::Emitter& EmitToYaml(const SGSFrameRotate& record);
    YAML::Emitter& EmitToYaml(const SGSDrawImage& record);
    YAML::Emitter& EmitToYaml(const SGSDrawText& record);
    YAML::Emitter& EmitToYaml(const SGSDrawOval& record);
    YAML::Emitter& EmitToYaml(const SGSDrawVertices& record);
    YAML::Emitter& EmitToYaml(const SGSClipRect& record);
    YAML::Emitter& EmitToYaml(const SGSClipMultipleRects& record);
    YAML::Emitter& EmitToYaml(const SGSFont& record);
    YAML::Emitter& EmitToYaml(const SGSData& record);
    YAML::Emitter& EmitToYaml(const SGSRect& rect);
    YAML::Emitter& EmitToYaml(const SGSLocation& location);
    YAML::Emitter& EmitToYaml(const SGSSize& size);
    YAML::Emitter& EmitToYaml(const SGSScale& scale);
    YAML::Emitter& EmitToYaml(const SGSRGBAColor& color);
    YAML::Emitter& EmitToYaml(const SGSStreamSignature& signature);
    /// The code's name.
    YAML::Emitter& EmitToYaml(const SGSGraphicStreamCommandAsType& code);
    YAML::Emitter& EmitToYaml(const KCFixedStringBase& text);
    YAML::Emitter& EmitGSSpecialTextToYAML(SGSData& record);

    /// Without a checksum left no key is written.
    void emit_checksum(const char* key);
    void skip_checksum();
    bool has_checksums() const { return m_NextChecksum < m_Checksums.size(); }
    uint64_t next_checksum() { return m_Checksums[m_NextChecksum++]; }

private:
    class Fields;

    template <class Record> int Write(const Record& record) {
        EmitToYaml(record);
        return 0;
    }
    int WriteSpecialText(SGSData& record) {
        EmitGSSpecialTextToYAML(record);
        return 0;
    }
    void ReportMissingChecksum();
    int EndContents();

    int64_t m_EmitsCount = 0, m_SkipsCount = 0, m_EndFramesCount = 0, m_MissingCount = 0;
    std::unique_ptr<YAML::Emitter> m_Emitter;
    std::vector<uint64_t> m_Checksums;
    size_t m_NextChecksum = 0;
};

} // namespace kvKelvoV13_1_0_186::kvGS
