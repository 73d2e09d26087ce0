/*
 * Checks the files a GUI writes for diagnosis: its graphic stream in several formats, and its
 * description as XML. The stream dumps go to a desktop folder named after the algorithm, which the
 * fixture moves into a temporary folder through an environment variable. The XML dump is written
 * when the folder meant for it already exists.
 */
#include "Files/File.h"
#include "GUI/Frame/StandardGUI.h"
#include "GraphicStream/Engine.h"
#include "support/ScopedEnvironment.h"
#include "support/StreamRecords.h"
#include "support/TestGUI.h"

#include <gtest/gtest.h>

namespace {

struct StandardGUIDumps : testing::Test {
    StandardGUIDumps() {
        instance.Start();
        gui.InitGui(instance.plugin.get(), KCResKey("GUIXML", 1000));
    }
    // Disposes of the GUI while the instance it was started with is still alive.
    ~StandardGUIDumps() override { gui.Dispose(); }

    TempFolder folder;
    // Declared before the instance and the desktop path, so that both already see the temporary
    // root. Members are destroyed in reverse, which keeps the folder until the variable has been
    // restored.
    ScopedEnvironment root{"KELVO_PLATFORM_ROOT", folder.Text().c_str()};
    TestInstance instance{"", "<Alg><cALGORITHM><AlgName>EQ01</AlgName></cALGORITHM></Alg>"};
    CStandardGUI_X gui{instance.container, "Primary"};
    const FM::KCStPath desktop{eUserDomain, eDesktopFolder, "EQ01"};
};

TEST_F(StandardGUIDumps, HoldAllValuesOfTheStream) {
    std::vector<KCPoint2D<short>> points(100);
    for (short i = 0; i < 100; ++i) points[size_t(i)] = {i, short(-i)};
    const std::vector<KCPoint2D<short>> expected = points;
    kvGS::KCGraphicStreamBinaryWriter writer;
    writer.Data(points.data(), points.size(), kvGS::ePoint2D).CommandHeader(kvGS::eEndStream);
    const uint64_t size = writer.GetStreamMemObj().GetPtrSize();
    gui.WriteGraphicStreamToFile(writer, "gs", ".long");
    // Overwrites the source after the dump, so the values read back can only come from the file.
    points.assign(100, {}); // what the stream refers to goes

    kvGS::KCGraphicStreamBinaryWriter read;
    FM::ReadFileToKCStMemObj(FM::KCStPath(desktop, "EQ01.long.gs"), read.GetStreamMemObj());
    // In memory the stream just refers to the points, but the file has to contain them: 100 points
    // of two shorts are 400 bytes more.
    EXPECT_EQ(read.GetStreamMemObj().GetPtrSize(), size + 400);
    const StreamRecords records(read);
    ASSERT_EQ(records.Names(), "DataHere EndStream");
    EXPECT_EQ(records.Values<KCPoint2D<short>>(0), expected);
}

TEST_F(StandardGUIDumps, HaveFourForms) {
    kvGS::KCGraphicStreamBinaryWriter writer;
    gui.GetDrawInstructions(writer);
    const struct {
        const char *extension, *beginning;
    } cases[] = {{"yaml", "stream:"}, {"graph_data", "stream:"}, {"svg", "<"}, {"gs", "BSTM"}};
    // Pairs each extension with the first characters its file must have. With a null suffix the
    // file is named after the algorithm and the extension alone.
    for (const auto& [extension, beginning] : cases) {
        gui.WriteGraphicStreamToFile(writer, extension, nullptr);
        Utils::KCStMemObj content;
        FM::ReadFileToKCStMemObj(FM::KCStPath(desktop, (std::string("EQ01.") + extension).c_str()), content);
        // Takes the length along, because the content of a file doesn't end with a null character.
        const std::string text(static_cast<const char*>(content.GetPtr()), content.GetPtrSize());
        EXPECT_TRUE(text.starts_with(beginning)) << text;
    }
    // An unknown extension leaves no file behind, not even an empty one.
    gui.WriteGraphicStreamToFile(writer, "png", nullptr);
    EXPECT_FALSE(FM::KCStPath(desktop, "EQ01.png").IsExist());
}

TEST(TestingDump, ExistsWhenThereIsAFolderForIt) {
    const TestGUI gui("<Control_List>" + Boxes({"A"}) + "</Control_List>");
    const TempFolder& folder = gui.instance.bundle.Folder();
    gui->AutomaticTestingDump();
    // The dump must not create the folder by itself.
    EXPECT_FALSE(folder.Has("Diagnostics"));
    // The note is there to make the folder, which is what switches the dump on.
    folder.Write("Diagnostics/dump_xmls/note", "");
    gui->AutomaticTestingDump();
    const std::string dump = folder.Read("Diagnostics/dump_xmls/TEST_GUI.xml");
    EXPECT_TRUE(dump.starts_with("<GUITree version=\"4\">")) << dump;
    EXPECT_NE(dump.find("cCONTROLLER"), std::string::npos);
    EXPECT_FALSE(folder.Has("Diagnostics/dump_xmls/TEST_Presets.xml"));
}

} // namespace
