/*
 * Runs streams made by the binary writer through the engine and checks which handlers are called,
 * in what order and with what result. Recorder overrides the handlers, puts their names in one
 * string and answers with rising numbers. Its hook inside ClipRect lets a test look at the state
 * of the engine in the middle of a stream. The fixture's short helpers write the streams, with
 * clips numbered so that they can be told apart.
 */
#include "GraphicStream/Engine.h"

#include "GraphicStream/Writer.h"
#include "support/TestBundle.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

using namespace kvGS;

/// Notes the calls, and answers each with its number.
class Recorder : public KCGraphicStreamEngineBase {
public:
    std::string calls;
    // Called before the clip is noted. It may look at the current frame, ask for arrays or throw.
    std::function<void()> onClipRect;

    int BeginStream(SGSStream&) override { return Note("BeginStream"); }
    int EndStream(SGSCommandHeader&) override { return Note("EndStream"); }
    int BeginFrame(SGSFrame&) override { return Note("BeginFrame"); }
    int EndFrame(SGSCommandHeader&) override { return Note("EndFrame"); }
    int RotateFrame(SGSFrameRotate&) override { return Note("RotateFrame"); }
    int DrawOldStyle(SGSOldStyleDraw&) override { return Note("DrawOldStyle"); }
    int DrawImage(SGSDrawImage& record) override {
        // A copy, so that the tests can still compare it after the stream has been walked.
        latestImage = record;
        return Note("DrawImage");
    }
    int DrawImageMultipleClips(SGSDrawImageMultipleClips&) override { return Note("DrawImageMultipleClips"); }
    int DrawTheText(SGSDrawText&) override { return Note("DrawTheText"); }
    int DrawOval(SGSDrawOval&) override { return Note("DrawOval"); }
    int DrawVertices(SGSDrawVertices&) override { return Note("DrawVertices"); }
    int ClipVertices(SGSDrawVertices&) override { return Note("ClipVertices"); }
    int ClipRect(SGSClipRect& record) override {
        if (onClipRect) onClipRect();
        return Note("ClipRect" + std::to_string(record.rect.x));
    }
    int ClipMultipleRects(SGSClipMultipleRects&) override { return Note("ClipMultipleRects"); }
    int Illegal(int) override { return Note("Illegal"); }
    int Unknown(int code) override { return Note("Unknown" + std::to_string(code)); }
    void RegisterBeginStream(SGSStream& record) override {
        // The base version has to run too, here and in the two methods below. This override only
        // adds the note.
        Note("RegisterBeginStream");
        KCGraphicStreamEngineBase::RegisterBeginStream(record);
    }
    void RegisterEndStream() override {
        Note("RegisterEndStream");
        KCGraphicStreamEngineBase::RegisterEndStream();
    }
    KCStResContainerGraphicStream* NewResContainerData(FM::KCStPath& path) override {
        Note("Open");
        return KCGraphicStreamEngineBase::NewResContainerData(path);
    }

    using KCGraphicStreamEngineBase::CurrentFrame;
    SGSDrawImage latestImage;

private:
    int Note(const std::string& name) {
        calls += name + ' ';
        // Starts at 1 and is never set back, so the answers are always positive and also tell
        // which call gave them.
        return ++m_Number;
    }
    int m_Number = 0;
};

class Engine : public testing::Test {
protected:
    // Asked for anew at each use, since the writer may have been cleared and filled again.
    char* Stream() { return static_cast<char*>(writer.GetStreamMemObj().GetPtr()); }
    void Begin(int x = 0) {
        SGSStream stream;
        stream.rect = {x, 0, 400, 300};
        writer.OpenStream(stream);
    }
    void Frame(int x = 0) { writer.OpenFrame(SGSFrame({x, 0, 10, 10}, 0)); }
    // The rectangle has its left side second, so x arrives as rect.x in the name that Recorder
    // notes.
    void Clip(short x) { writer.ClipRect({0, x, 1, 1}); }
    void EndFrame() { writer.CloseFrame(eEndFrame); }
    void End() { writer.CloseFrame(eEndStream); }

    KCGraphicStreamBinaryWriter writer;
    Recorder engine;
};

TEST_F(Engine, WalksAStream) {
    Begin();
    End();
    // RegisterBeginStream is call 1, BeginStream 2 and EndStream 3. The result is thus the answer
    // of EndStream, not that of the fourth call, RegisterEndStream.
    EXPECT_EQ(engine.ExecStream(Stream()), 3);
    EXPECT_EQ(engine.calls, "RegisterBeginStream BeginStream EndStream RegisterEndStream ");
    SGSSize size;
    Recorder::GetStreamFrameSize(Stream(), size);
    EXPECT_EQ(size.w, 400);
    EXPECT_EQ(size.h, 300);
}

TEST_F(Engine, HandsOutEveryRecord) {
    Begin();
    // An unknown code is reported and the walk goes on behind it. The code eIgnore is passed over
    // without a call.
    writer.CommandHeader(77).CommandHeader(eIgnore);
    Clip(1);
    writer.ClipMultipleRects({{0, 0, 1, 1}}, {}).DrawXORRect({});
    writer.DrawPNGAtPositionMultipleClips(3, {}, {{0, 0, 1, 1}, {0, 2, 1, 3}}, {});
    End();
    engine.ExecStream(Stream());
    EXPECT_EQ(engine.calls, "RegisterBeginStream BeginStream Unknown77 ClipRect1 ClipMultipleRects "
                            "DrawVertices DrawImageMultipleClips EndStream RegisterEndStream ");
}

TEST_F(Engine, HandsOutOldImagesAsNewOnes) {
    // Each old record has the rectangle {1, 2, 3, 4}. The plain one uses only its position, the
    // clipped one uses it as the clip as well, and the scaled one draws to its full size.
    const struct {
        int code;
        SGSRect drawRect, clipRect;
    } images[] = {{eDrawPNGDeprecated, {1, 2, 0, 0}, {}},
                  {eDrawPNGClippedDeprecated, {1, 2, 0, 0}, {1, 2, 3, 4}},
                  {eDrawPNGScaledDeprecated, {1, 2, 3, 4}, {}}};
    for (const auto& image : images) {
        writer.ClearStream();
        Begin();
        SGSDrawPNGDeprecated record;
        record.code = image.code;
        // The size leads the walk to the next record, so it must be right for a record that is
        // appended as raw bytes.
        record.size = sizeof record;
        record.ResID = 12;
        record.rect = {1, 2, 3, 4};
        writer.GetStreamMemObj().Append(reinterpret_cast<const char*>(&record), sizeof record);
        End();
        engine.ExecStream(Stream());
        EXPECT_EQ(engine.latestImage.ResID, 12);
        EXPECT_EQ(engine.latestImage.draw_rect, image.drawRect);
        EXPECT_EQ(engine.latestImage.clip_rect, image.clipRect);
    }
}

TEST_F(Engine, EndsAtWhatIsNoStream) {
    // An illegal command has a result of its own. A size of 0 would keep the walk in place and one
    // of -8 would send it backwards, so it ends with -8 after the unknown code was reported. In
    // none of these cases is the end of the stream registered.
    const struct {
        int code, size, result;
        const char* calls;
    } cases[] = {
        {eIllegalCommand, 8, -20010, "Illegal "}, {77, 0, -8, "Unknown77 "}, {77, -8, -8, "Unknown77 "}};
    for (const auto& c : cases) {
        writer.ClearStream();
        engine.calls.clear();
        Begin(5);
        const SGSCommandHeader bad{c.code, c.size};
        writer.GetStreamMemObj().Append(reinterpret_cast<const char*>(&bad), sizeof bad);
        End();
        EXPECT_EQ(engine.ExecStream(Stream()), c.result);
        EXPECT_EQ(engine.calls, std::string("RegisterBeginStream BeginStream ") + c.calls);

        // The next stream starts anew.
        writer.ClearStream();
        Begin(5);
        Clip(1);
        End();
        // Origins add up, so an origin of 5 left over from the broken stream would make this one
        // 10.
        engine.onClipRect = [this] { EXPECT_EQ(engine.CurrentFrame().originX, 5); };
        EXPECT_GT(engine.ExecStream(Stream()), 0);
        // A number thrown by a handler ends the walk and becomes its result.
        engine.onClipRect = [] { throw -99; };
        EXPECT_EQ(engine.ExecStream(Stream()), -99);
        engine.onClipRect = nullptr;
    }
    EXPECT_EQ(engine.ExecStream(nullptr), -8); // what a writer has that wrote nothing
    // These streams do not begin with a stream record. They fail with -8 before anything is handed
    // out, even the one with the illegal command.
    for (const int code : {int(eEndFrame), int(eClipRect), int(eIllegalCommand)}) {
        writer.ClearStream();
        writer.CommandHeader(code);
        EXPECT_EQ(engine.ExecStream(Stream()), -8);
    }
}

TEST_F(Engine, KeepsAFrameStateForEachLevel) {
    std::vector<std::string> seen;
    engine.onClipRect = [&] {
        // The latest data are asked for twice: as text, and of any purpose. The points hide the
        // text from the second question but not from the first.
        const SGSData* text = engine.GetLatestDataOfPurpose(eText);
        const SGSData* any = engine.GetLatestDataOfPurpose(eAnyPurpose);
        seen.push_back(std::to_string(engine.CurrentFrame().originX) + ' ' + engine.GetFont().name + ' ' +
                       (text ? std::string(text->Text()) : "-") + ' ' + std::to_string(any ? any->count : 0));
    };
    const short points[] = {1, 2, 3, 4, 5};
    Begin(1);
    Clip(0);
    Frame(10);
    writer.DataStr("abc").Font("Serif", 9, {}, 0);
    Frame(5);
    writer.Data(points, 5, ePoint2D);
    Clip(0);
    EndFrame();
    Clip(0);
    EndFrame();
    Clip(0);
    End();
    engine.ExecStream(Stream());
    // The origin of the inner frame is 1 + 10 + 5 = 16, with the font and text of the frame around
    // it and 5 points as its latest data. Closing it brings back 11 and the 3 letters of "abc".
    // Closing the outer frame leaves what was there before both.
    EXPECT_EQ(seen,
              (std::vector<std::string>{"1 Tahoma - 0", "16 Serif abc 5", "11 Serif abc 3", "1 Tahoma - 0"}));
}

TEST_F(Engine, PassesOverFramesThatDidNotChange) {
    Begin();
    Frame();
    Clip(1);
    Frame();
    Clip(2);
    EndFrame();
    writer.ClipMultipleRects({{0, 0, 1, 1}}, {});
    EndFrame();
    Frame();
    Clip(3);
    Frame();
    Clip(4);
    EndFrame();
    EndFrame();
    End();
    // Gives 1 for a positive result, else 0, and then the clips that were reached. Only the names
    // of the clips have digits here, so the digits alone tell which frames were walked.
    const auto walk = [this](const std::vector<uint64_t>& previous, const std::vector<uint64_t>& current) {
        engine.calls.clear();
        const int result = engine.ExecStreamWithFrameChecksums(Stream(), previous, current);
        std::string clips;
        for (const char c : engine.calls)
            if (c >= '0' && c <= '9') clips += c;
        return std::to_string(result > 0) + ' ' + clips;
    };
    EXPECT_EQ(walk({1, 2, 3}, {0, 2, 0}), "1 34"); // the third entries belong to the frame after it
    EXPECT_EQ(walk({1, 2, 3}, {0, 2, 3}), "1 ");
    // Entry 0 is for the whole stream. Entry 1 has changed, so the first frame is walked and its
    // inner frame uses entry 2. That one and entry 3 are the same as before, which leaves clip 1
    // alone.
    EXPECT_EQ(walk({1, 2, 3, 4}, {0, 0, 3, 4}), "1 1");
    EXPECT_EQ(walk({1, 2, 3, 4, 5}, {0, 0, 0, 0, 5}), "1 123");
    // Lists of different lengths cannot be matched, and everything is walked.
    EXPECT_EQ(walk({1}, {0, 2}), "1 1234");
    // An equal first entry covers the stream as a whole: the result is 0 and no handler is called.
    EXPECT_EQ(walk({1, 2}, {1, 3}), "0 ");
    EXPECT_EQ(engine.calls, "");
}

TEST_F(Engine, KeepsImagesOpenWhileStreamsNameThem) {
    const TestBundle bundle;
    const std::string folder = bundle.Path().GetPathString().c_str();
    Begin();
    // The second name leads to no container. It must not take the place of the good one, which the
    // hook below checks.
    writer.SpecialText(eResourcesBaseURL, folder.c_str()).SpecialText(eResourcesBaseURL, "nowhere");
    Clip(0);
    End();
    engine.onClipRect = [this] {
        ASSERT_NE(engine.CurrentFrame().images, nullptr);
        EXPECT_TRUE(engine.CurrentFrame().images->IsValid());
    };
    engine.ExecStream(Stream());
    engine.calls.clear();
    engine.ExecStream(Stream());
    // Two folders are named, but the second run opens only one. The count of 1 shows that the
    // container of the bundle is held between the streams, and held once.
    EXPECT_EQ(engine.calls, "RegisterBeginStream BeginStream Open ClipRect0 EndStream RegisterEndStream ");
    EXPECT_EQ(RM::GetRetainCount(bundle.Path("/Contents/Resources")), 1u);

    writer.ClearStream();
    Begin();
    End();
    // A stream that does not name the folder lets go of its container.
    engine.ExecStream(Stream());
    EXPECT_EQ(RM::GetRetainCount(bundle.Path("/Contents/Resources")), 0u);
}

TEST_F(Engine, LendsArraysUntilTheNextStream) {
    std::vector<float*> arrays;
    engine.onClipRect = [&] {
        // Two arrays of the same length are lent at once and must differ. The second stream is
        // given the same three again, in the same order.
        for (const uint64_t length : {8, 8, 4})
            arrays.push_back(engine.GetNextAvailableFloatArrayWithLength(length));
    };
    Begin();
    Clip(0);
    End();
    engine.ExecStream(Stream());
    engine.ExecStream(Stream());
    // The comparison below reads six entries, so the test has to stop here if there are fewer.
    ASSERT_EQ(arrays.size(), 6u);
    EXPECT_NE(arrays[0], arrays[1]);
    EXPECT_TRUE(std::equal(arrays.begin(), arrays.begin() + 3, arrays.begin() + 3));
}

} // namespace
