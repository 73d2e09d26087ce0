/*
 * Checks a graph that zooms by dragging a rectangle and that edits an envelope through markers
 * standing on its vertices. The envelope lives in a parameter extension; the graph makes a marker
 * for each vertex from a template, and input on a marker changes the extension, which tells the
 * plug-in and adds undo steps. Changes that come from outside reach the markers after Idle or
 * Refresh, so tests call one of them before they compare. The graph is 200 by 100 pixels and the
 * vertices run from 0 to 1000 with y upwards, so vertex (250, 200) is at pixel (50, 80).
 */
#include "GUI/Graphs/ZoomVerticesGraph.h"

#include "GUI/Graphs/Marker.h"
#include "Params/ParamExtensions.h"
#include "support/GraphCase.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;
using Point = KCPoint2D<double>;

TEST(DisplayCoordinateSystem, ConvertsBothWays) {
    KCZoomVerticesGraph::DisplayCoordinateSystem display;
    display.SetDisplayArea({0, 0, 100, 200});
    // A zoom of 0 has to act like a zoom of 1, because a zoom parameter may stand at 0.
    for (const double zoom : {0.0, 1.0}) {
        display.SetZoom({zoom, zoom});
        EXPECT_EQ(display.convert(Point(500, 250)), (KCPoint2D<short>(100, 75)));
        EXPECT_EQ(display.convert(KCPoint2D<short>(50, 20)), Point(250, 800));
    }
    display.SetZoom({2, 1});
    // Zooming keeps the middle, so x = 500 stays at pixel 100. Results are held to 50 pixels
    // outside the area: y = 2000 would be -100 and becomes -50, as does x = 0 in the next line.
    EXPECT_EQ(display.convert(Point(500, 2000)), (KCPoint2D<short>(100, -50)));
    EXPECT_EQ(display.convert(Point(0, 0)), (KCPoint2D<short>(-50, 100)));
    // The position moves the middle of the view from 0.5 to 0.75 of the width. At zoom 2 the view
    // then reaches from 500 to 1000.
    display.SetPosition({0.25, 0}); // the right half
    EXPECT_EQ(display.convert(Point(750, 0)), (KCPoint2D<short>(100, 100)));
    // Pixel rows 10 and 20 are the values 900 and 800. They change places in the result, so that
    // its top is still the smaller number.
    EXPECT_EQ(display.convert(KURect<short>(10, 0, 20, 200)), (KURect<double>(800, 500, 900, 1000)));
    // A huge value must be limited before it becomes a short: the area's 200 pixels and the 50
    // beyond it.
    EXPECT_EQ(display.convert(Point(1e300, 0)).x, 250);
    // An empty area has no size to divide by, and the answer is the origin.
    display.SetDisplayArea({});
    EXPECT_EQ(display.convert(KCPoint2D<short>(50, 20)), Point());
}

/// A graph of 200 by 100, whose parameters are for zooming, or for an envelope.
struct ZoomGraphCase : GraphCase {
    // Follows the order in which the constructor describes these parameters, behind those of
    // GraphCase; a new one has to go into both places.
    enum KEParams : size_t { eZoomX = 3, eZoomY, eScrollX, eScrollY, eEnvelope };

    // The range from -0.5 to 0.5 means that state 500 is no scrolling, while state 0 is the far
    // left or bottom.
    static std::string Scroll(const char* name) {
        return std::string("<Parameter Name='") + name +
               "'><Scale><ScaleType>linear</ScaleType><Minimum>-0.5</Minimum><Maximum>0.5</Maximum>"
               "<Resolution>0.001</Resolution></Scale></Parameter>";
    }
    // Pairs a parameter's name with its role in the graph. ZoomFromAlg is set for every graph made
    // here, and the last text is put behind the flags.
    static std::string Graph(std::initializer_list<std::pair<const char*, const char*>> params,
                             const std::string& inside = "", const std::string& more = "") {
        return Control("Graph", "ZoomVerticesGraph", {0, 0, 100, 200}, inside,
                       Params(params) + "<Flags><ZoomFromAlg/></Flags>" + more);
    }
    // Other controls are listed before the graph, and the marker named Dot stands in the template
    // list rather than among the controls. The Envelope parameter refers to it by that name.
    explicit ZoomGraphCase(const std::string& graph, const std::string& look = "<NoHideMouse/>",
                           const std::string& others = "")
        : GraphCase(Controls(others + graph) + "<Control_Template_List>" + Marker("Dot", {}, look) +
                        "</Control_Template_List>",
                    Linear("ZoomX") + Linear("ZoomY") + Scroll("ScrollX") + Scroll("ScrollY") +
                        Linear("Envelope",
                               "<ExtensionClass Type='DynamicMarkers'><TemplateControl Name='Dot'/>"
                               "</ExtensionClass>")) {}

    void Drag(KCPoint2D<short> from, KCPoint2D<short> to) {
        gui->Press(from.x, from.y);
        gui->Move(to.x, to.y);
        gui->Release(to.x, to.y);
    }
    double RealWorld(size_t param) const { return plugin.GetParamRealWorld(param); }

    KCZoomVerticesGraph& graph = Get<KCZoomVerticesGraph>("Graph");
};

TEST(ZoomVerticesGraph, ADragWithAltAsksForItsRectangle) {
    ZoomGraphCase test(ZoomGraphCase::Graph(
        {{"ZoomX", "ZoomX"}, {"ZoomY", "ZoomY"}, {"ScrollX", "ScrollX"}, {"ScrollY", "ScrollY"}}));
    // Puts both scroll parameters on 0.0, the middle, which the drags below take as their start.
    for (const size_t scroll : {test.eScrollX, test.eScrollY}) test.SetState(scroll, 500);
    test.Drag({50, 20}, {150, 80}); // without Alt
    EXPECT_EQ(test.RealWorld(test.eZoomX), 0);
    test.gui->event.SetKeyModifier(eModifierAlt, true);
    // Two pixels of width are too few for a rectangle, even with 60 of height.
    test.Drag({50, 20}, {52, 80}); // a click
    EXPECT_EQ(test.RealWorld(test.eZoomX), 0);
    test.Drag({50, 20}, {150, 80});
    // The drag spans 100 of 200 pixels, hence zoom 2, and its middle is the graph's, hence no
    // scrolling. Vertically it spans 60 of 100, which is 1.67; the tolerance leaves room for the
    // steps of the parameter.
    EXPECT_EQ(test.RealWorld(test.eZoomX), 2);
    EXPECT_EQ(test.RealWorld(test.eScrollX), 0);
    EXPECT_NEAR(test.RealWorld(test.eZoomY), 1000 / 600.0, 0.05);
    // The graph has to take over the new zoom first, as the next drag is measured in what it shows
    // then.
    test.Refresh();
    test.Drag({100, 0}, {300, 90}); // the right half of what shows
    // The view covers 0.25 to 0.75. Its right half, with the drag cut off at the edge of the
    // graph, is 0.5 to 0.75: a quarter of the width, around 0.625, which is 0.125 from the middle.
    EXPECT_EQ(test.RealWorld(test.eZoomX), 4);
    EXPECT_EQ(test.RealWorld(test.eScrollX), 0.125);
}

TEST(ZoomVerticesGraph, AnAxisMayStayAsItIs) {
    ZoomGraphCase test(
        ZoomGraphCase::Graph({{"ZoomX", "ZoomX"}, {"ScrollX", "ScrollX"}, {"ZoomY", "ZoomY"}}));
    // ZoomY is there without ScrollY, and the drag is flat, so just the horizontal axis may
    // change.
    test.gui->event.SetKeyModifier(eModifierAlt, true);
    test.gui->Press(50, 20);
    test.gui->Move(150, 20);
    kvGS::KCGraphicStreamBinaryWriter writer;
    test.graph.GetDrawInstructions(writer);
    const StreamRecords records(writer);
    // The subtraction below is unsigned and would wrap around with fewer records.
    ASSERT_GE(records.size(), 4u);
    // The frame reaches 10 pixels above and below the graph, so that its horizontal edges lie
    // outside.
    EXPECT_EQ(records.Values(records.size() - 4), (std::vector<short>{50, -10, 150, -10, 150, 110, 50, 110}));
    test.gui->Release(150, 20);
    EXPECT_EQ(test.RealWorld(test.eZoomX), 2);
    EXPECT_EQ(test.RealWorld(test.eZoomY), 0);

    test.gui->Press(50, 20);
    test.gui->Move(150, 20);
    // Once released in the middle of a drag, the graph must ignore the end of it, and the zoom
    // stays at 2.
    test.graph.Release(); // the window went away meanwhile
    test.gui->Release(180, 20);
    EXPECT_EQ(test.RealWorld(test.eZoomX), 2);
}

/// Vertices at (0, 500), which stays, (250, 200), (500, 700) and (1000, 500).
struct EnvelopeCase : ZoomGraphCase {
    static std::string Envelope(const std::string& inside = "", const std::string& more = "") {
        return Graph({{"Envelope", "Vertices"}, {"X", "MouseHorizontal"}, {"Y", "MouseVertical"}}, inside,
                     more);
    }
    explicit EnvelopeCase(const std::string& graph = Envelope(), const std::string& look = "<NoHideMouse/>",
                          const std::string& others = "")
        : ZoomGraphCase(graph, look, others) {
        for (const Point vertex : {Point(0, 500), Point(250, 200), Point(500, 700), Point(1000, 500)})
            data.CreateVertex(vertex);
        // The first vertex must survive attempts to remove it, which the test with the keys relies
        // on.
        data.SetDeletable(0, false);
        // Comes after the vertices are made, so that the tests count undo steps from an empty
        // stack.
        gui->CreateUndoManager();
        Refresh();
    }

    /// The vertices, "!" behind the selected ones and "*" behind the master. Markers stand on them.
    std::string Vertices() const {
        std::string text;
        size_t vertex = 0;
        // Relies on the markers coming in the order of the vertices. Each place is compared with
        // its vertex on the way, and the count at the end shows whether a marker is lacking.
        gui->DoOnAllControls([&](KCGUIControl* control) {
            const auto* marker = dynamic_cast<const CMarker_X*>(control);
            if (!marker) return;
            const Point point = data.GetEnvelopePoint(vertex);
            const KCPoint2D<short> place(short(std::lround(point.x / 5)),
                                         short(100 - std::lround(point.y / 10)));
            EXPECT_EQ(marker->GetPositionRect().TopLeft(), place - KCPoint2D<short>(1, 1));
            text += std::to_string(std::lround(point.x)) + ',' + std::to_string(std::lround(point.y));
            if (marker->GetSelection() != 0) text += '!';
            if (data.GetMasterVertex() == int64_t(vertex)) text += '*';
            text += ' ';
            ++vertex;
        });
        EXPECT_EQ(vertex, data.size());
        return text;
    }
    /// How often the plug-in heard of the envelope since the last call, and how many undo steps there are.
    std::string Heard() {
        // The updates are cleared with each call, but the undo stack is not, so the second number
        // keeps growing during a test.
        const auto count = std::ranges::count(plugin.updated, size_t(eEnvelope));
        plugin.updated.clear();
        return std::to_string(count) + ' ' + std::to_string(gui->GetUndoStackSize());
    }

    // The cast throws if the parameter has an extension of another class, so a wrong setup fails
    // at once.
    KCParamExtensionDynamicMarkers& data =
        dynamic_cast<KCParamExtensionDynamicMarkers&>(*plugin.GetParam(eEnvelope)->GetParamExtension());
};

TEST(ZoomVerticesGraph, ADoubleClickAddsOrRemovesAVertex) {
    EnvelopeCase test;
    EXPECT_EQ(test.Vertices(), "0,500 250,200 500,700 1000,500 ");
    test.Heard();
    // Pixel (150, 10) is vertex (750, 900). The new vertex goes between its neighbours by x, and
    // becomes selected and master.
    test.gui->Click(150, 10, 2);
    test.Idle();
    EXPECT_EQ(test.Vertices(), "0,500 250,200 500,700 750,900!* 1000,500 ");
    EXPECT_EQ(test.Heard(), "1 1");
    test.gui->Click(50, 80, 2);
    test.Idle();
    // The vertex that moves up to the removed one's index becomes the master, without being
    // selected.
    EXPECT_EQ(test.Vertices(), "0,500 500,700* 750,900 1000,500 ");
    EXPECT_EQ(test.Heard(), "1 2");
    // Here the change comes from the plug-in, and the markers have to go as well.
    test.data.clear();
    test.Idle();
    EXPECT_EQ(test.Vertices(), "");
}

TEST(ZoomVerticesGraph, DragsMoveAVertex) {
    EnvelopeCase test;
    test.Heard();
    test.gui->Press(50, 80);
    test.gui->Move(60, 70);
    // During a drag neither the plug-in nor the undo stack hears of it; both do once, at the
    // release.
    EXPECT_EQ(test.Heard(), "0 0");
    test.gui->Move(150, 70); // the next vertex is at 100
    test.gui->Release(150, 70);
    // Pixel 150 would be x = 750, but the vertex stops at its neighbour's 500 and keeps its index.
    EXPECT_EQ(test.Vertices(), "0,500 500,300!* 500,700 1000,500 ");
    EXPECT_EQ(test.Heard(), "1 1");
    EXPECT_EQ(test.State(test.kX), 0) << "the parameter only says which places there are";

    test.gui->Press(100, 70);
    test.gui->Move(100, 60);
    test.data.UpdateVertex(1, {450, 350}); // the plug-in has places of its own
    test.Idle();
    // Losing the window ends the drag like a release does, with one message and one more undo
    // step, although the plug-in moved the vertex meanwhile.
    test.gui->DeactivateWindow();
    EXPECT_EQ(test.Heard(), "1 2");
}

/// The user has moved none of the vertices that the host restores.
TEST(ZoomVerticesGraph, ARestoredEnvelopeStaysAsItIs) {
    // Two, four and five vertices replace the original four, so the held marker's index may be
    // gone, be taken by another vertex, or have more behind it.
    for (const std::vector<Point>& restored :
         std::initializer_list<std::vector<Point>>{{{100, 100}, {900, 900}},
                                                   {{0, 0}, {300, 300}, {600, 600}, {900, 900}},
                                                   {{0, 0}, {200, 200}, {300, 300}, {600, 600}, {900, 900}}})
        for (const KCPoint2D<short> held : {KCPoint2D<short>(50, 80), KCPoint2D<short>(199, 50)}) {
            EnvelopeCase test(EnvelopeCase::Envelope(), "<NoHideMouse/>",
                              GraphCase::Control("Box", "Box", {200, 0, 250, 50}));
            test.gui->Press(held.x, held.y);
            test.gui->Move(held.x, 60);
            test.data.clear();
            for (const Point vertex : restored) test.data.CreateVertex(vertex);
            // The master gets the index of the held vertex, so an unchanged index does not mean an
            // unchanged vertex. With two vertices, index 3 does not even exist.
            test.data.SetMasterVertex(held.x == 50 ? 1 : 3);
            test.Refresh();
            test.Heard();
            test.gui->Release(held.x, 60);
            // Releasing must neither write the dragged place into the restored envelope nor report
            // it or add an undo step.
            EXPECT_EQ(test.Heard(), "0 0") << restored.size() << " at " << held.x;
            EXPECT_EQ(test.data.GetEnvelopeVec(), restored);

            // Other drags go on.
            test.gui->Press(10, 210);
            test.data.CreateVertex({950, 950});
            test.Refresh();
            Heard(test.Get<TestControl>("Box"));
            test.gui->Move(10, 220);
            EXPECT_EQ(Heard(test.Get<TestControl>("Box")), "drag ");
            test.gui->Release(10, 220);
        }
}

TEST(ZoomVerticesGraph, TheHostMayRestoreAnotherEnvelopeAsAVertexIsReleased) {
    // A release and the loss of the window both finish the edit, and both can call the host while
    // the marker is still at work.
    const std::function<void(EnvelopeCase&)> ends[] = {
        [](EnvelopeCase& test) { test.gui->Release(60, 70); },
        [](EnvelopeCase& test) { test.gui->DeactivateWindow(); }};
    for (const auto& end : ends) {
        EnvelopeCase test;
        // Connects the parameter to the host's automation, so that finishing the edit reaches the
        // callback below.
        test.plugin.SetAutomationRefCons(0, 1, 1);
        test.gui->Press(50, 80);
        test.gui->Move(60, 70);
        bool isFirst = true;
        test.instance.host.onOther = [&](const FakeHost::Entry&) {
            // Only the first call changes the envelope; the refresh inside may lead back to the
            // host, and would otherwise start over.
            if (!std::exchange(isFirst, false)) return;
            test.data.clear();
            test.Refresh();
        };
        end(test);
        EXPECT_EQ(test.Vertices(), "");
    }
}

TEST(ZoomVerticesGraph, AFingerMovesAVertex) {
    EnvelopeCase test;
    test.Heard();
    auto& marker = *test.graph.GetFirstMarkerUnderPoint({50, 80}, nullptr);
    KCEventData& event = test.gui->event;
    event.SetMouseClickCount(eClickTouch);
    event.SetMouseLocation({50, 80});
    KURect<double> limits;
    bool hideCursor = false;
    test.Send(marker.TouchDown(&event, &limits, hideCursor));
    event.SetMouseLocation({60, 70});
    // The distances are in thousandths: 10 of 200 pixels are 50 and 10 of 100 are 100, which takes
    // (250, 200) to (300, 300). The limits are those handed to TouchDown.
    test.Send(marker.TouchDrag(&event, 50, 100, &limits));
    test.Send(marker.TouchUp(&event));
    marker.Release();
    EXPECT_EQ(test.Vertices(), "0,500 300,300* 500,700 1000,500 ");
    // A touch sent straight to the marker tells the plug-in once, but leaves no undo step and
    // selects nothing.
    EXPECT_EQ(test.Heard(), "1 0");
}

TEST(ZoomVerticesGraph, KeysMoveAndRemoveVertices) {
    EnvelopeCase test;
    test.gui->Click(50, 80);
    test.Heard();
    // Up adds 1 to y and Page Down takes 10 away; Home changes nothing and sends no message.
    // Successive keys share one undo step.
    test.gui->Key(eKeyCodeUp);
    EXPECT_EQ(test.Vertices(), "0,500 250,201!* 500,700 1000,500 ");
    EXPECT_EQ(test.Heard(), "1 1");
    test.gui->Key(eKeyCodePageDown);
    test.gui->Key(eKeyCodeHome);
    EXPECT_EQ(test.Vertices(), "0,500 250,191!* 500,700 1000,500 ");
    EXPECT_EQ(test.Heard(), "1 1") << "the same step";

    test.gui->Click(0, 50);
    // With Shift the second click extends the selection, while the master stays where the first
    // click put it.
    test.gui->event.SetKeyModifier(eModifierShift, true);
    test.gui->Click(100, 30);
    test.gui->event.SetKeyModifier(eModifierShift, false);
    EXPECT_EQ(test.Vertices(), "0,500!* 250,191 500,700! 1000,500 ");
    EXPECT_TRUE(test.gui->Key(eKeyCodeBackspace));
    test.Idle();
    // Both selected vertices were to go, but the first is not deletable and stays.
    EXPECT_EQ(test.data.GetEnvelopeVec(), (std::vector<Point>{{0, 500}, {250, 191}, {1000, 500}}));
    EXPECT_EQ(test.Heard(), "1 2");
}

TEST(ZoomVerticesGraph, EachSetupShowsItsMaster) {
    EnvelopeCase test(EnvelopeCase::Envelope(), "<NoHideMouse/><Image ResID='8' Type='On'/>");
    // Both setups have the same envelope before the click, which then sets a master in the active
    // one alone.
    test.plugin.CopySetup();
    test.gui->Click(0, 50);
    // There is a picture for On but none for Off, so an empty text means that no marker is
    // selected in that setup.
    for (const char* images : {"8@-1,49 ", "", "8@-1,49 "}) {
        EXPECT_EQ(test.Images("Dot"), images);
        test.plugin.ToggleActiveSetup(eSetupActive);
        test.Idle();
    }
}

TEST(ZoomVerticesGraph, TheMasterMayEndWithTheRelease) {
    EnvelopeCase test(EnvelopeCase::Envelope("<ClearMasterVertexOnMouseUp/>"));
    test.gui->Press(50, 80);
    EXPECT_EQ(test.data.GetMasterVertex(), 1);
    test.gui->Release(50, 80);
    // The flag clears the master at the release, even though nothing was dragged; -1 stands for
    // none.
    EXPECT_EQ(test.data.GetMasterVertex(), -1);
    EXPECT_EQ(test.Written(test.graph), "<Class><ClearMasterVertexOnMouseUp/></Class>");
}

/// A skin finishes the graph once more.
TEST(ZoomVerticesGraph, KeepsItsMarkersInANewSkin) {
    EnvelopeCase test;
    const XML::CXMLElement skin = XMLText::Element("<C><Class/></C>");
    test.graph.UpdateFromXMLWithAlg(&skin, &test.plugin, false);
    // After the skin there must still be exactly one marker for each vertex, and a drag must move
    // the vertex and leave the X parameter at 0.
    test.Refresh();
    test.gui->Press(50, 80);
    test.gui->Move(60, 70);
    test.gui->Release(60, 70);
    EXPECT_EQ(test.Vertices(), "0,500 300,300!* 500,700 1000,500 ");
    EXPECT_EQ(test.State(test.kX), 0);

    test.graph.Move(20, 0);
    // Move counts from the original place, so (0, 0) undoes the shift, and the markers must return
    // with the graph.
    test.graph.Move(0, 0);
    EXPECT_EQ(test.Vertices(), "0,500 300,300!* 500,700 1000,500 ");
    test.graph.Move(20, 0);
    // The first marker, at (0, 50), has gone along by 20 pixels.
    EXPECT_TRUE(test.Get<CMarker_X>("Dot").IsPointInside({20, 50}, nullptr));
}

TEST(ZoomVerticesGraph, ItsMarkersShareItsState) {
    // The box surrounds the marker at (50, 80) and is listed before the graph, so it gets the
    // click just when graph and marker are out of the way.
    EnvelopeCase test(EnvelopeCase::Envelope("", "<Group Name='Page'/>"), "",
                      GraphCase::Control("Box", "Box", {70, 40, 90, 60}));
    auto& box = test.Get<TestControl>("Box");
    const auto expectOutOfReach = [&] {
        test.gui->Click(50, 80);
        EXPECT_EQ(Heard(box), "down up release ");
        EXPECT_EQ(test.data.GetMasterVertex(), -1);
    };
    test.gui->GroupHide("Page");
    expectOutOfReach();
    test.gui->GroupShow("Page");
    test.graph.SetAway(true);
    expectOutOfReach();
    test.graph.SetAway(false);
    test.graph.SetDisabled();
    // A marker made after the graph was disabled has to be disabled too, not just those that were
    // there.
    test.data.CreateVertex({600, 600});
    test.Idle();
    test.gui->DoOnAllControls(
        [](KCGUIControl* control) { EXPECT_EQ(control->IsDisabled(), control->GetName() != "Box"); });
    test.graph.ClearAllMarkers();
    EXPECT_EQ(test.gui->GetControlPtrByName("Dot"), nullptr);
}

TEST(ZoomVerticesGraph, DoesWithoutATemplateOrVertices) {
    // The envelope is bound to a role other than Vertices, and X has that role but no markers to
    // offer. The graph then has no data, and a double click adds nothing.
    EnvelopeCase test(ZoomGraphCase::Graph({{"Envelope", "MouseDown"}, {"X", "Vertices"}}));
    test.gui->Click(50, 80, 2);
    test.Refresh();
    EXPECT_EQ(test.graph.GetDynamicMarkersData(), nullptr);
    EXPECT_EQ(test.graph.GetMasterMarker(), -1);
    EXPECT_EQ(test.data.size(), 4u);

    // The extension names no template here, so the graph remains the one control, without markers.
    GraphCase bare(GraphCase::Controls(ZoomGraphCase::Graph({{"Envelope", "Vertices"}})),
                   GraphCase::Linear("Envelope", "<ExtensionClass Type='DynamicMarkers'/>"));
    bare.gui->Click(50, 80, 2);
    bare.Refresh();
    EXPECT_EQ(bare.gui->GetNumGUIControllers(), 1u);
}

} // namespace
