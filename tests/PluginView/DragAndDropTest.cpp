#include "PluginView/DragAndDrop.h"

#include "support/ScriptedUser.h"
#include "support/TestView.h"

using namespace PluginViewManager;
using platform::clip;
using platform::effect;
namespace result = platform::result;

namespace {

/// What another program drags, released at its end.
struct Dragged {
    Dragged(clip format, std::string memory) {
        FORMATETC described{format};
        STGMEDIUM medium{platform::medium_kind::memory, std::move(memory)};
        EXPECT_EQ(CreateDataObject(&described, &medium, 1, &data), result::ok);
    }
    ~Dragged() { EXPECT_EQ(data->release(), 0U); }
    operator IDataObject&() const { return *data; }

    IDataObject* data = nullptr;
};

class DragAndDrop : public testing::Test {
protected:
    DragAndDrop() {
        RegisterOsForDragAndDrop(test.view);
        test.handle = [this](KEEventTypes type, KCEventData* event) {
            if (type != eFileDragOver && type != eFileDrop) return false;
            path = event->GetDraggedFile();
            if (type == eFileDragOver && accepts) event->AcceptDraggedFile();
            return true;
        };
    }
    ~DragAndDrop() override { UnregisterOsForDragAndDrop(test.view); }

    /// Through the whole of a drag; the path that was dropped.
    std::string Drop(IDataObject& data) {
        const int before = test.Count(eFileDrop);
        platform::enter(test.window, data, at);
        const effect wanted = platform::over(test.window, at);
        EXPECT_EQ(platform::drop(test.window, at), wanted);
        EXPECT_EQ(test.Count(eFileDrop) - before, wanted == effect::copy);
        return wanted == effect::copy ? path : "";
    }
    std::string Drop(clip format, const std::string& memory) { return Drop(Dragged(format, memory)); }

    TestView test;
    platform::point at{15, 27};
    bool accepts = true;
    std::string path;
};

TEST_F(DragAndDrop, AFileComesIntoTheView) {
    const std::string file = platform::list_of_files("/home/ä.xps");
    EXPECT_EQ(Drop(clip::files, file), "/home/ä.xps");
    EXPECT_EQ(test.events.back().event.GetMouseLocation(), KCPoint2D<short>(5, 7));
    accepts = false;
    EXPECT_EQ(Drop(clip::files, file), "");
    EXPECT_EQ(path, "") << "the view has heard that it left";
    test.handle = nullptr;
    EXPECT_EQ(Drop(clip::files, file), "");
}

TEST_F(DragAndDrop, TextsNameFilesInTwoWays) {
    EXPECT_EQ(Drop(clip::text, " https://www.kelvo.example/preset\n"), "https://www.kelvo.example/preset");
    EXPECT_EQ(Drop(clip::text, "<clip><region/><region><filename>/a.wav</filename></region></clip>"),
              "/a.wav");
    for (const char* text : {"hello", "", " \n", "<clip", "<clip/>", "https://other.example/"})
        EXPECT_EQ(Drop(clip::text, text), "") << text;
}

TEST_F(DragAndDrop, OtherProgramsMayDragAnything) {
    const std::string header = platform::list_of_files("/").substr(0, 20);
    const std::string narrow(20, '\0');
    EXPECT_EQ(Drop(clip::files, narrow + "/a"), "/a") << "without an end";
    EXPECT_EQ(Drop(clip::files, narrow + std::string(1022, 'a')).size(), 1022U);
    for (const std::string& list : {std::string(), header.substr(0, 19), header, header + "/",
                                    header + std::string("\x00\xD8", 2), narrow + std::string(1023, 'a')})
        EXPECT_EQ(Drop(clip::files, list), "") << list.size();
}

TEST_F(DragAndDrop, TheViewMayCloseMeanwhile) {
    const Dragged file(clip::files, platform::list_of_files("/a"));
    platform::enter(test.window, file, at);
    test.handle = [this](KEEventTypes, KCEventData*) {
        test.Close();
        return true;
    };
    EXPECT_EQ(platform::over(test.window, at), effect::none);
    EXPECT_EQ(platform::drop(test.window, at), effect::none);
}

TEST_F(DragAndDrop, AFileGoesOut) {
    scripted_user user;
    std::string longest = "/" + std::string(1021, 'b'), none = longest + "b", broken = "/\xFF";
    user.take_drag().take_drag(effect::move);
    BeginDragFilePath(longest);
    BeginDragFilePath(longest);
    BeginDragFilePath(none);
    BeginDragFilePath(broken);
    EXPECT_EQ(user.dragged, (std::vector{longest, longest}));
}

TEST(DataObject, GivesCopiesOfWhatItHas) {
    const Dragged dragged(clip::text, "hello");
    IDataObject& data = dragged;
    STGMEDIUM medium;
    EXPECT_EQ(data.get({clip::text}, medium), result::ok);
    EXPECT_EQ(medium.memory, "hello");
    EXPECT_EQ(data.has({clip::text}), result::ok);
    EXPECT_EQ(data.has({clip::files}), result::no_such_format);
    EXPECT_EQ(data.get({clip::text, 1, -1, platform::medium_kind::file}, medium), result::no_such_format);
    EXPECT_EQ(data.set({clip::text}, medium), result::not_implemented);

    void* other = nullptr;
    EXPECT_EQ(data.query(platform::interface_id::drop_source, other), result::no_interface);
    EXPECT_EQ(data.query(platform::interface_id::data_object, other), result::ok);
    EXPECT_EQ(static_cast<IDataObject*>(other)->release(), 1U);

    IEnumFORMATETC* formats = nullptr;
    EXPECT_EQ(data.formats(true, formats), result::not_implemented);
    EXPECT_EQ(data.formats(false, formats), result::ok);
    formats->release();
    EXPECT_EQ(CreateDataObject(nullptr, nullptr, 0, nullptr), result::bad_argument);
}

TEST(DataObject, ListsItsFormats) {
    FORMATETC formats[] = {{clip::text}, {clip::files}, {clip::text}}, out[3];
    IEnumFORMATETC *list = nullptr, *copy = nullptr;
    unsigned copied = 0;
    EXPECT_EQ(CreateEnumFormatEtc(0, formats, &list), result::bad_argument);
    ASSERT_EQ(CreateEnumFormatEtc(3, formats, &list), result::ok);
    EXPECT_EQ(list->skip(1), result::ok);
    EXPECT_EQ(list->clone(copy), result::ok);
    EXPECT_EQ(list->next(3, out, &copied), result::no);
    EXPECT_EQ(copied, 2U);
    EXPECT_EQ(out[0].format, clip::files);
    EXPECT_EQ(copy->next(1, out, nullptr), result::ok) << "it stands where the other one stood";
    EXPECT_EQ(out[0].format, clip::files);
    EXPECT_EQ(copy->skip(2), result::no);
    EXPECT_EQ(copy->reset(), result::ok);
    EXPECT_EQ(copy->next(3, out, nullptr), result::ok);
    list->release();
    copy->release();
}

} // namespace
