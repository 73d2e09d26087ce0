/*
 * Sets up graphs with dependent controls from XML and compares what they draw, cover and write
 * back. A graph draws the curves of its parameters first and then its dependents, markers among
 * them, so many tests read the images or frames of the graph's own stream. Others move, reskin,
 * hide or delete the graph or a marker and check that positions and references follow. One test
 * draws while a second thread replaces the setups.
 */
#include "GUI/Graphs/Graph.h"

#include "Drawing/LineStrips.h"
#include "support/GraphCase.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

// The draw area equals the place of the graph; the clipping area is 10 pixels smaller on each
// side.
const std::string kArea = GraphCase::Rect("DrawArea", {20, 50, 120, 250}),
                  kClippingArea = GraphCase::Rect("ClippingArea", {30, 60, 110, 240});

std::string Dependents(std::initializer_list<const char*> names) {
    std::string list = "<DependentsList>";
    for (const char* name : names) list += std::string("<Dependent>") + name + "</Dependent>";
    return list + "</DependentsList>";
}
/// At (50, 20), 200 by 100.
std::string Graph(const std::string& inside, const std::string& more = "", const char* type = "Graph") {
    return GraphCase::Control("Graph", type, {20, 50, 120, 250}, inside, more);
}

TEST(Graph, DrawsItsCurvesAndThenItsDependents) {
    GraphCase test(GraphCase::Controls(
        Graph(kClippingArea,
              Dependents({"Box", "Dot", "Hidden"}) + GraphCase::Params({{"X", "None"}, {"Y", "None"}})) +
        GraphCase::Control("Box", "Box", {40, 70, 50, 80}) + GraphCase::Marker("Dot", {}) +
        GraphCase::Marker("Hidden", {}, "", "<Flags><Hidden/></Flags>")));
    KCDrawGraph_LineStrip curve(test.instance.container);
    curve.ResizeGraph(2);
    // Only Y gets a curve, so the stream should name a single parameter although X is registered
    // too.
    test.plugin.GetParam(GraphCase::kY)->SetGraphDataObject(curve);

    kvGS::KCGraphicStreamBinaryWriter writer;
    // The texts compared below are partly remarks, so the writer has to be told to include them.
    writer.ActivateRemarks(true);
    auto& graph = test.Get<KCGraph>("Graph");
    graph.GetDrawInstructions(writer);
    const StreamRecords records(writer);
    std::string texts;
    std::vector<KURect<short>> frames;
    for (size_t i = 0; i < records.size(); ++i) {
        const int code = records.As<kvGS::SGSCommandHeader>(i).code;
        const int purpose = code == kvGS::eDataHere ? records.As<kvGS::SGSData>(i).purpose : 0;
        if (purpose == kvGS::eRemark || purpose == kvGS::eMetaData) texts += records.Text(i) + '|';
        if (code == kvGS::eBeginFrame) frames.push_back(SGSRectToKTRects(records.As<kvGS::SGSFrame>(i).rect));
    }
    // The marker comes before the box although the box is listed first, and the hidden marker
    // leaves nothing.
    EXPECT_EQ(texts, "ParamID: 1|Graph Marker  \"Dot\" (Marker)|Graph Dependent  \"Box\" (Box)|");
    ASSERT_EQ(frames.size(), 5u);
    // Frames are nested and count from the corner of the one around them. The clipping area starts
    // at (60, 30) and the graph at (50, 20), which gives 10 here and -10 for the curve inside it.
    // The box at (70, 40) is again 10 from the clipping corner.
    EXPECT_EQ(frames[0], (KURect<short>{10, 10, 90, 190})) << "what is clipped";
    EXPECT_EQ(frames[1], (KURect<short>{-10, -10, 90, 190})) << "the curve";
    EXPECT_EQ(frames[2], (KURect<short>{-10, -10, 90, 190})) << "the marker may go anywhere";
    EXPECT_EQ(frames[4], (KURect<short>{10, 10, 20, 20})) << "the box";
}

TEST(Graph, IsDrawnWhileAnotherThreadCopiesTheSetup) {
    GraphCase test(GraphCase::Controls(
        Graph("", GraphCase::Params({{"X", "None"}})) +
        GraphCase::Control(
            "Toggle", "Toggle", {0, 0, 9, 9}, "",
            "<ParameterList><Param Name='X'><ParamDependantGraphWin/></Param></ParameterList>")));
    KCDrawGraph_LineStrip curve(test.instance.container);
    // Many points make each drawing pass longer, so that it overlaps with the copying.
    curve.ResizeGraph(1000);
    test.plugin.GetParam(GraphCase::kX)->SetGraphDataObject(curve);
    test.SetState(GraphCase::kX, 500);
    // Switches and copies the setups as often as the loop below draws, so both work on the same
    // curve data.
    std::thread remote([&] {
        for (int i = 0; i < 300; ++i) {
            test.plugin.ToggleActiveSetup(eSetupActive);
            test.plugin.CopySetup();
        }
    });
    std::string names;
    for (int i = 0; i < 300; ++i) {
        kvGS::KCGraphicStreamBinaryWriter writer;
        for (const char* control : {"Graph", "Toggle"})
            test.Get<KCGUIControl>(control).GetDrawInstructions(writer);
        test.plugin.GetGraphDataAsGraphicStream(writer);
        names = StreamRecords(writer).Names();
    }
    // The thread uses the plugin, so it has to end before the test leaves its scope.
    remote.join();
    // A stream that held only an address would point to old data once a copy replaces the points;
    // they have to be in the stream themselves.
    EXPECT_EQ(names.find("DataPtr"), std::string::npos) << "the copy replaces the points: " << names;
}

TEST(Graph, MarkersStandOnTheirCurve) {
    for (const char* type : {"Graph", "ZoomVerticesGraph"}) {
        for (const std::string inside : {"", "<DrawDependentsOutsideClippingRect/>"}) {
            const GraphCase test(GraphCase::Controls(
                Graph(kClippingArea + inside, Dependents({"Dot"}), type) + GraphCase::Marker("Dot", {})));
            // The graph spans x from 50 to 250 and y from 20 to 120, so its middle is (150, 70);
            // the image is placed one pixel left of and above it. Neither the type of graph nor
            // drawing outside the clipping area may change this.
            EXPECT_EQ(test.Images("Graph"), "100@149,69 ") << type << inside;
            // The marker gives the same place when it is drawn on its own.
            EXPECT_EQ(test.Images("Graph"), test.Images("Dot"));
        }
    }
}

TEST(Graph, ItsAreasGoWithIt) {
    GraphCase test(
        GraphCase::Controls(Graph(kClippingArea, Dependents({"Dot"})) + GraphCase::Marker("Dot", {})));
    auto& graph = test.Get<KCGraph>("Graph");
    // Move takes the new corner, not a distance: from (50, 20) to (150, 20) shifts the clipping
    // area by 100 to the right and nothing down.
    graph.Move(150, 20);
    EXPECT_EQ(test.Written(graph),
              R"(<Class><ClippingArea left="160" top="30" width="180" height="80"/></Class>)");
    EXPECT_EQ(graph.GetMarkersBoundsRect(), graph.GetDrawableRect());

    const XML::CXMLElement skin =
        XMLText::Element("<C><ControlRect left='0' top='0' width='100' height='100'/></C>");
    // The skin also shrinks the graph to 100 by 100. The clipping area only follows the corner and
    // keeps its 180 by 80, but the marker is placed anew from the middle (50, 50).
    graph.UpdateFromXMLWithAlg(&skin, &test.plugin, false);
    EXPECT_EQ(test.Written(graph),
              R"(<Class><ClippingArea left="10" top="10" width="180" height="80"/></Class>)");
    EXPECT_EQ(test.Images("Dot"), "100@49,49 ") << "it has no place of its own";
}

TEST(Graph, WritesWhatItRead) {
    // Compared as a whole below, so the elements stand in the order and the form in which the
    // graph writes them.
    const std::string all = R"(<BKGColor red="1" green="2" blue="3" alpha="4"/>)"
                            R"(<ImageList Type="Gloss"><Image ResID="100"/></ImageList>)"
                            R"(<DrawArea left="60" top="30" width="100" height="50"/>)"
                            R"(<ClippingArea left="70" top="30" width="10" height="50"/>)"
                            "<DrawDependentsOutsideClippingRect/><FixedMarkersZOrder/>";
    GraphCase test(GraphCase::Controls(Graph(all)));
    auto& graph = test.Get<KCGraph>("Graph");
    EXPECT_EQ(test.Written(graph), "<Class>" + all + "</Class>");
    // The gloss image is drawn at the corner of the graph, not at that of its draw area, (60, 30).
    EXPECT_EQ(test.Images("Graph"), "100@50,20 ");

    const XML::CXMLElement skin = XMLText::Element(
        "<C><ImageList Type='Gloss' Value='off'/><BKGColor red='0' green='0' blue='0'/></C>");
    graph.UpdateFromXMLWithAlgSelf(&skin, &test.plugin);
    // The skin turns the gloss off and blanks the background. It names neither the areas nor the
    // drawing outside the clipping area, and these are gone as well; only the fixed order of the
    // markers stays.
    EXPECT_EQ(test.Written(graph), "<Class><FixedMarkersZOrder/></Class>");
}

TEST(Graph, BearsToDependOnItself) {
    const GraphCase test(GraphCase::Controls(
        Graph("<ImageList Type='Gloss'><Image ResID='100'/></ImageList>", Dependents({"Graph", "Nobody"}))));
    // Drawing itself as a dependent must not recurse, and the name Nobody is passed over. The
    // second pass shows that the first leaves nothing behind that would stop the drawing.
    for (int pass = 0; pass < 2; ++pass) EXPECT_EQ(test.Images("Graph"), "100@50,20 ");
}

TEST(Graph, ItAndItsMarkersMayGo) {
    for (const char* first : {"Graph", "Dot"}) {
        const GraphCase test(
            GraphCase::Controls(Graph("", Dependents({"Dot"})) + GraphCase::Marker("Dot", {})));
        test.gui->DeleteControl(&test.Get<KCGUIControl>(first), true);
        kvGS::KCGraphicStreamBinaryWriter writer;
        test.gui->GetDrawInstructions(writer);
        // Without the graph the marker is still drawn in its place; without the marker the graph
        // has no image to draw.
        EXPECT_EQ(StreamRecords(writer).Images(), first == std::string("Graph") ? "100@149,69 " : "");
        // A click on the former place must not reach the deleted control through a pointer that
        // someone kept.
        test.gui->Click(149, 69);
    }
}

TEST(Graph, HiddenChildrenAreOutOfReachWithIt) {
    const GraphCase test(GraphCase::Controls(
        GraphCase::Marker("Dot", {}, "", "<Flags><ChildControl/></Flags>") + Graph("", Dependents({"Dot"}))));
    // The marker is found first although it stands before the graph in the description.
    EXPECT_EQ(test.gui->GetControlNameByLocation({149, 69}), "Dot");
    test.Get<KCGraph>("Graph").Hide();
    // Hiding the graph alone is enough: its child marker can't be found either, though it was not
    // hidden itself.
    EXPECT_EQ(test.gui->GetControlNameByLocation({149, 69}), "");
}

TEST(Graph, AClickStepsItsParameters) {
    GraphCase test(GraphCase::Controls(Graph("", GraphCase::Params({{"X", "None"}, {"On", "MouseDown"}}))));
    test.gui->Click(60, 30);
    // Only the parameter registered for MouseDown steps; X, registered for nothing, keeps its
    // state.
    EXPECT_EQ(test.State(GraphCase::kOn), 1);
    EXPECT_EQ(test.State(GraphCase::kX), 0);
    // The graph says no although the rectangle overlaps it.
    EXPECT_FALSE(test.Get<KCGraph>("Graph").DoYouIntersect({0, 0, 200, 200}, nullptr));
}

} // namespace
