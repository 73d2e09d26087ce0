/*
 * Dumps streams as YAML and checks both the document and the counters that the engine prints. A
 * helper runs the engine with or without a list of checksums, captures standard output meanwhile
 * and fetches the YAML after the run. Checksums are handed out in stream order, so the tests also
 * fix which records use one up and which do not.
 */
#include "GraphicStream/ToYAML.h"

#include "GraphicStream/Writer.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using namespace kvGS;

const KCRGBAColor Red(255, 0, 0, 255);

struct Dump {
    std::string yaml, printed;
    int result;
};

/// Null checksums: a plain walk.
Dump DumpOf(KCGraphicStreamBinaryWriter& writer, const std::vector<uint64_t>* checksums = nullptr) {
    KCGraphicStreamToYAML engine;
    char* stream = static_cast<char*>(writer.GetStreamMemObj().GetPtr());
    // The engine reports its counters on standard output, so the capture has to start before the
    // run and be collected after it.
    testing::internal::CaptureStdout();
    Dump dump;
    dump.result =
        checksums ? engine.ExecStreamWithAllChecksums(stream, *checksums) : engine.ExecStream(stream);
    std::fflush(stdout);
    dump.printed = testing::internal::GetCapturedStdout();
    dump.yaml = engine.GetYamlStr();
    return dump;
}

TEST(StreamToYAML, PairsRecordsWithChecksums) {
    KCGraphicStreamBinaryWriter writer;
    writer.OpenStream({}).CloseFrame(eEndStream);
    const Dump plain = DumpOf(writer);
    // Without a list the checksum line is missing, and the complaint goes to standard output, not
    // into the YAML.
    EXPECT_EQ(plain.yaml, "stream:\n"
                          "  owner: 0\n"
                          "  rect: {x: 0, y: 0, w: 0, h: 0}\n"
                          "  StreamSignature: [1, 0, 0, 0]\n"
                          "  contents:\n"
                          "    []");
    EXPECT_EQ(plain.printed, "not enough checksums\n");

    // The largest 64-bit value shows that checksums are printed unsigned; as a signed number it
    // would read -1.
    const std::vector<uint64_t> one{18446744073709551615u};
    const Dump dump = DumpOf(writer, &one);
    EXPECT_EQ(dump.yaml.substr(0, 42), "stream:\n  checksum: 18446744073709551615\n ");
    // Two commands run, but the end of the stream takes no checksum, so one is enough and none is
    // missing.
    EXPECT_EQ(dump.printed, "KCGraphicStreamToYAML.m_ExecCommands_count 2\n"
                            "KCGraphicStreamToYAML.m_count_emits 1\n"
                            "KCGraphicStreamToYAML.m_count_skips 0\n"
                            "m_count_emits+m_count_skips 1\n"
                            "KCGraphicStreamToYAML.m_count_missing 0\n"
                            "m_ExecCommands_count (without end frames) 1\n");
}

TEST(StreamToYAML, ShowsEveryRecord) {
    KCGraphicStreamBinaryWriter writer(8);
    // Remarks are off by default, and the Remark call below would write nothing.
    writer.ActivateRemarks(true);
    SGSDrawOval oval;
    oval.start_angle = 0.1f;
    // The two floats fill 8 bytes, which reaches the writer's threshold. Their record therefore
    // holds just an address, and the array must live until the dump is made. The dump still calls
    // the record DataHere.
    const float numbers[] = {-0.5f, NAN};
    writer.OpenStream({})
        .SpecialText(eResourcesBaseURL, "/Some/Folder")
        .Remark("two\nlines")
        .OpenFrame(SGSFrame({1, -2, 3, 4}, -5))
        .DrawLine(Red, {1, 2}, {3, 4}, 1, false, 0xFFFF)
        .DataHereStr("text: #1")
        .DrawTheText(7, eHCenter, eTop)
        .RotateFrame({})
        .DrawPNG(12, {})
        .DrawOval(oval)
        .ClipMultipleRects({{1, 2, 3, 4}}, {})
        .Font("Tahoma", 12, Red, 8)
        .Data(numbers, 2, ePoint2D)
        .CloseFrame(eEndFrame)
        .CloseFrame(eEndStream);
    std::vector<uint64_t> checksums;
    // Each checksum equals its position in the list, so the dump shows which record took which.
    for (uint64_t i = 0; i < 14; ++i) checksums.push_back(i);
    const Dump dump = DumpOf(writer, &checksums);
    // The base URL and the remark use up checksums 1 and 2 without showing them, which makes the
    // two skips. The other 12 are shown: 0 and 3 to 13.
    EXPECT_NE(dump.printed.find("m_count_skips 2\nm_count_emits+m_count_skips 14\n"
                                "KCGraphicStreamToYAML.m_count_missing 0\n"),
              std::string::npos)
        << dump.printed;
    // ClipMultipleRects takes no checksum: the rectangles before it have 11 and the font after it
    // 12. The text is quoted because a colon or a hash sign next to a space has a meaning in YAML,
    // while Tahoma can stand bare. 0.1f gets nine digits, enough to read back the same float, and
    // NAN gets YAML's own spelling.
    EXPECT_EQ(dump.yaml, R"(stream:
  checksum: 0
  owner: 0
  rect: {x: 0, y: 0, w: 0, h: 0}
  StreamSignature: [1, 0, 0, 0]
  contents:
    - resources_base_url: /Some/Folder
    - Remark: "two\nlines"
    - frame:
        stream_offset: 192
        checksum: 3
        owner: -5
        rect: {x: 1, y: -2, w: 3, h: 4}
        contents:
          - DataHere:
              checksum: 4
              type: int16
              purpose: Point2D
              num_elements: 4
              the_data: [1, 2, 3, 4]
          - DrawVertices:
              checksum: 5
              method: LineStrip
              flags: [NoAntialias]
              stroke_width: 1
              stroke_pattern: 65535
              draw_color: {red: 255, green: 0, blue: 0, alpha: 255}
              logical_size: {w: 0, h: 0}
              scale: {h: 1, v: 1, z: 1}
          - DataHere:
              checksum: 6
              type: char
              purpose: Text
              num_elements: 8
              the_data: "text: #1"
          - DrawText: {checksum: 7, owner: 7, flags: [HCenter, Top]}
          - RotateFrame:
              checksum: 8
              angleDegrees: 0
              xOffset: 0
              yOffset: 0
          - DrawImage:
              checksum: 9
              ResID: 12
              draw_rect: {x: 0, y: 0, w: 0, h: 0}
              clip_rect: {x: 0, y: 0, w: 0, h: 0}
          - DrawOval:
              checksum: 10
              rect: {x: 0, y: 0, w: 0, h: 0}
              draw_color: {red: 0, green: 0, blue: 0, alpha: 0}
              stroke_width: 1
              start_angle: 0.100000001
              sweep_angle: 360
              slices_num: 0
          - DataHere:
              checksum: 11
              type: Rect
              purpose: Clip Rectangles
              num_elements: 1
              the_data: [{x: 2, y: 1, w: 2, h: 2}]
          - ClipMultipleRects: ~
          - font:
              checksum: 12
              name: Tahoma
              size: 12
              flags: 8
              color: {red: 255, green: 0, blue: 0, alpha: 255}
          - DataHere:
              checksum: 13
              type: float
              purpose: Point2D
              num_elements: 2
              the_data: [-0.5, .nan])");
}

} // namespace
