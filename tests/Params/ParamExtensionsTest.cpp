/*
 * Exercises the extensions a parameter can carry: images, menus, markers and a matrix. Menus and
 * markers keep their contents in separate Data objects, one per setup, and SetDataPtr chooses the
 * one that later calls work on. Without such data the calls must do no harm. The last marker test
 * runs a whole plugin instance and changes setups from a second thread.
 */
#include "Params/ParamExtensions.h"

#include "Platform/menus.h"
#include "support/TestClock.h"
#include "support/TestPlugin.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

using Point = KCPoint2D<double>;

KTResContainerType* NoContainer = nullptr;

// Gives the extension as XML text, so a test can compare all that it would save at once.
std::string Written(const KCParamExtension& extension) {
    XML::CXMLElement element("ExtensionClass");
    extension.WriteToXML(&element);
    return XMLText::Text(element);
}

TEST(ImageExtension, KeepsWhatCanBeShown) {
    // The image without ResID, the empty animation and the unknown element are dropped, which
    // leaves two entries.
    const XML::CXMLElement element = XMLText::Element(
        "<E><Image ResID='5'/><Image/><Animation/><Other/><Animation><Time>100</Time><ImageList>"
        "<Image ResID='8'/><Image ResID='9'/></ImageList></Animation></E>");
    const TestClock clock(1060);
    KCParamExtensionImage images(NoContainer);
    images.ReadFromXML(&element);
    EXPECT_EQ(images.GetImageDataSize(), 2u);
    EXPECT_EQ(images.GetImagePtr(-1, 0), nullptr);
    EXPECT_EQ(images.GetImagePtr(2, 0), nullptr);
    // At clock 1060 the cycle of 100 has run for 60, past the first image's share of 50, so 9 is
    // showing.
    EXPECT_EQ(images.GetImagePtr(1, 0)->GetResID(), 9); // now; its first image stands for it when written

    const std::unique_ptr<KCParamExtension> copy(images.CreateCopy());
    EXPECT_EQ(Written(*copy), "<ExtensionClass Type=\"ImageList\"><Image ResID=\"5\">5</Image>"
                              "<Image ResID=\"8\">8</Image></ExtensionClass>");
    // The copy must own its images, not share pointers with the source.
    EXPECT_NE(static_cast<KCParamExtensionImage&>(*copy).GetImagePtr(0, 0), images.GetImagePtr(0, 0));
}

TEST(MenuExtension, GivesEachSetupItsOwnMenu) {
    KCParamExtensionMenu menu(NoContainer);
    EXPECT_EQ(menu.GetKCMenuRef(), nullptr);
    // Without data the reference leads to a place that isn't kept, so what is assigned is gone on
    // the next call.
    menu.GetKCMenuRef() = reinterpret_cast<KSMenu*>(&menu); // nobody's
    EXPECT_EQ(menu.GetKCMenuRef(), nullptr);
    menu.SetCurrentState(3);
    menu.DestroyMenu();
    EXPECT_EQ(menu.GetCurrentState(), -1);

    const std::unique_ptr<KCParamExtension::Data> a(menu.CreateData()), b(menu.CreateData());
    const auto makeMenu = [&](KCParamExtension::Data* data) {
        menu.SetDataPtr(data);
        // The menu goes to whichever data was set just before. The calls below end with a, so
        // state 4 is stored there.
        return menu.GetKCMenuRef() = reinterpret_cast<KSMenu*>(platform::create_menu());
    };
    const KSMenu* const menuOfB = makeMenu(b.get());
    const KSMenu* const menuOfA = makeMenu(a.get());
    menu.SetCurrentState(4);
    // The argument is the target: b receives state 4 but keeps its own menu. Copies never take
    // over a menu, so none has two owners and would be destroyed twice.
    a->CopyContent(b.get());
    const std::unique_ptr<KCParamExtension::Data> c(a->CreateCopy());
    menu.DestroyMenu();
    EXPECT_FALSE(platform::is_menu(menuOfA));
    EXPECT_EQ(menu.GetKCMenuRef(), nullptr);
    menu.SetDataPtr(c.get());
    EXPECT_EQ(menu.GetKCMenuRef(), nullptr);
    EXPECT_EQ(menu.GetCurrentState(), 4);
    menu.SetDataPtr(b.get());
    EXPECT_EQ(menu.GetKCMenuRef(), menuOfB);
    EXPECT_EQ(menu.GetCurrentState(), 4);
    menu.DestroyMenu();
    EXPECT_FALSE(platform::is_menu(menuOfB));
}

class Markers : public testing::Test {
protected:
    Markers() {
        markers.SetDataPtr(data.get());
        // Added out of order on purpose; the markers have to sort them by x.
        for (const double x : {700, 200, 450}) markers.CreateVertex({x, 10});
    }
    std::vector<double> Xs() const {
        std::vector<double> xs;
        for (const Point& point : markers.GetEnvelopeVec()) xs.push_back(point.x);
        return xs;
    }

    // Must stay before data, whose initializer calls it.
    KCParamExtensionDynamicMarkers markers{NoContainer};
    std::unique_ptr<KCParamExtension::Data> data{markers.CreateData()};
};

TEST_F(Markers, StayInOrder) {
    EXPECT_EQ(Xs(), (std::vector<double>{200, 450, 700}));
    // Each move starts from the result of the one before. Coordinates are limited to 0 to 1000,
    // and x must stay 1e-10 away from its neighbours: 800 stops just below 700. In the last row
    // the neighbour is at 1e-10, which leaves only 0.
    const struct {
        size_t index;
        Point to, result;
    } moves[] = {{1, {800, -5}, {700 - 1e-10, 0}},
                 {2, {1200, 1200}, {1000, 1000}},
                 {0, {-1, 5}, {0, 5}},
                 {1, {-7, 5}, {1e-10, 5}},
                 {0, {900, 5}, {0, 5}}};
    for (const auto& move : moves) {
        markers.UpdateVertex(move.index, move.to);
        EXPECT_EQ(markers.GetEnvelopePoint(move.index), move.result) << move.to.x;
        EXPECT_EQ(markers.find(move.result), move.index);
    }
    // An unknown point gives the number of markers, one past the last index.
    EXPECT_EQ(markers.find({3, 3}), 3u);
    markers.LockVertex(2, true, true);
    markers.UpdateVertex(2, {500, 500});
    EXPECT_EQ(markers.GetEnvelopePoint(2), Point(1000, 1000));
    markers.SetDeletable(2, false);
    // Marker 2 isn't deletable and 7 doesn't exist, so only the call for 0 removes one.
    markers.DisposeVertex(2);
    markers.DisposeVertex(0);
    markers.DisposeVertex(7);
    EXPECT_EQ(markers.size(), 2u);
}

TEST_F(Markers, BelongToASetup) {
    const std::unique_ptr<KCParamExtension::Data> copy(data->CreateCopy());
    markers.SetMasterVertex(1);
    markers.clear();
    EXPECT_EQ(markers.size(), 0u);
    EXPECT_EQ(markers.GetMasterVertex(), -1);
    // Copying back into the data in use brings the three markers back at once, without another
    // SetDataPtr.
    copy->CopyContent(data.get());
    EXPECT_EQ(markers.size(), 3u);
    // With no data, changes are ignored, and find returns 0, which equals the size.
    markers.SetDataPtr(nullptr);
    markers.CreateVertex({1, 1});
    markers.UpdateVertex(0, {1, 1});
    markers.SetMasterVertex(1);
    markers.clear();
    EXPECT_EQ(markers.size() + markers.find({1, 1}), 0u);
    EXPECT_EQ(markers.GetMasterVertex(), -1);
}

TEST(MarkersOfAnInstance, MarkTheirParameterForUpdate) {
    TestInstance instance("<Parameters><Parameter Name='Envelope'><ExtensionClass Type='DynamicMarkers'>"
                          "<TemplateControl Name='Dot'/></ExtensionClass></Parameter></Parameters>");
    instance.Start();
    sCONTROL_PARAM* param = instance.plugin->GetParam(0);
    ASSERT_NE(param, nullptr);
    auto* markers = dynamic_cast<KCParamExtensionDynamicMarkers*>(param->GetParamExtension());
    ASSERT_NE(markers, nullptr);
    EXPECT_EQ(Written(*markers),
              "<ExtensionClass Type=\"DynamicMarkers\"><TemplateControl Name=\"Dot\"/></ExtensionClass>");
    markers->SetRefcon(instance.plugin.get(), 0);
    // Cleared first, so that the 3 can only come from CreateVertex, which finds the parameter
    // through the plugin and index given to SetRefcon.
    param->ToUpdate = 0;
    markers->CreateVertex({1, 2});
    EXPECT_EQ(param->ToUpdate, 3);

    std::thread remote([&] {
        for (int i = 0; i < 300; ++i) {
            instance.plugin->ToggleActiveSetup(eSetupActive);
            instance.plugin->CopySetup();
        }
    });
    // No values are checked here, because the outcome depends on timing; the point is that both
    // threads get through. Removing a marker in two of three rounds keeps the list small.
    for (int i = 0; i < 1000; ++i) { // the user changes them meanwhile
        markers->CreateVertex({double(i), 2});
        markers->UpdateVertex(markers->size() / 2, {5, 5});
        if (i % 3) markers->DisposeVertex(0);
    }
    // The thread uses the instance by reference, so it must end before the instance goes; a
    // std::thread destroyed unjoined would also terminate the program.
    remote.join();
}

TEST(MatrixExtension, HasASize) {
    KCParamExtensionMatrix matrix(NoContainer);
    matrix.numRows = 2;
    matrix.numColumns = 3;
    // Columns come first, as x, and rows second. Neither is written to the XML.
    EXPECT_EQ(matrix.size(), KCPoint2D<short>(3, 2));
    EXPECT_EQ(Written(matrix), "<ExtensionClass Type=\"Matrix\"/>");
}

} // namespace
