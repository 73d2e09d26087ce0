/*
 * Turns small streams into SVG and compares the resulting text, whole or in parts. A helper opens
 * a stream, lets the test write its records, closes it, runs the engine over the block and prints
 * the element tree that the engine filled. The tests thus cover the way from writer call to
 * markup, including mirrored axes, logical sizes and drawing methods that leave no shape.
 */
#include "GraphicStream/ToSVG.h"

#include "GraphicStream/Writer.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

using namespace kvGS;

const KCRGBAColor Red(255, 0, 0, 255);

/// The document of what `draw` writes into a stream of 400 by 300.
std::string SVGOf(const std::function<void(KCGraphicStreamBinaryWriter&)>& draw) {
    KCGraphicStreamBinaryWriter writer;
    SGSStream stream;
    stream.rect = {0, 0, 400, 300};
    writer.OpenStream(stream);
    draw(writer);
    // The engine reads record by record up to this end, so it has to be written before the stream
    // is run.
    writer.CloseFrame(eEndStream);
    XML::CXMLElement root("svg");
    KCGraphicStreamToSVG engine(&root);
    EXPECT_EQ(engine.ExecStream(static_cast<char*>(writer.GetStreamMemObj().GetPtr())), 0);
    return XMLText::Text(root);
}

TEST(StreamToSVG, WritesADocument) {
    // The text's y of 10 is half the height 20, because it is centred vertically. The image has no
    // rectangle of its own and takes the frame's width and height.
    const SGSFrame frame({-5, 7, 12345, 20}, 0);
    const std::string text = SVGOf([&](auto& writer) {
        writer.SpecialText(eResourcesBaseURL, "/Some/X.bundle").SpecialText(eRemark, "a < b");
        writer.OpenFrame(frame).CloseFrame(eEndFrame); // leaves no trace
        writer.OpenFrame(frame).DrawTheText("Hi", 0, eRight, eVCenter).DrawPNG(12, {});
        writer.RotateFrame({}).CloseFrame(eEndFrame);
        // Drawn outside a frame, the line gets a nested svg of the stream's own size, 400 by 300.
        writer.DrawLine(Red, {1, 2}, {3, 4}, 1, false, 0xFFFF);
    });
    EXPECT_EQ(text,
              "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\" "
              "version=\"1.1\" width=\"400px\" height=\"300px\" "
              "xml:base=\"file:///Some/X.bundle/Contents/Resources/PNG_/\"><desc>a &lt; b</desc>"
              "<g transform=\"translate(-5, 7)\" width=\"12345\" height=\"20\">"
              "<text font-family=\"Tahoma\" font-size=\"12\" x=\"2345\" y=\"10\" "
              "style=\"text-anchor: end;dominant-baseline: middle;\" fill=\"#000000\">Hi</text>"
              "<image width=\"12345\" height=\"20\" href=\"12.png\"/>"
              "<rf angleDegrees=\"0\" xOffset=\"0\" yOffset=\"0\"/></g>"
              "<svg width=\"400\" height=\"300\" preserveAspectRatio=\"none\">"
              "<g transform=\"translate(0, 0) scale(1, 1)\">"
              "<polyline points=\"1 2 3 4\" fill=\"none\" stroke=\"#ff0000\" stroke-width=\"1.00000px\" "
              "stroke-pattern=\"65535\" vector-effect=\"non-scaling-stroke\"/></g></svg></svg>");
}

TEST(StreamToSVG, PlacesShapes) {
    const auto svgOf = [](int method, SGSSize logical, SGSScale scale) {
        return SVGOf([&](auto& writer) {
            const KCPoint2D<short> points[] = {{1, 2}, {3, 4}};
            // The colours are in the stream, but the flag that makes them count is not set. The
            // shapes must therefore show draw_color, where 0, 128, 255 gives #0080ff.
            const KCRGBColor colors[] = {{9, 9, 9}, {8, 8, 8}};
            SGSDrawVertices vertices;
            vertices.method = method;
            vertices.logical_size = logical;
            vertices.scale = scale;
            vertices.draw_color = {0, 128, 255, 255};
            writer.Data(points, 2, ePoint2D).Data(colors, 2, eRGBColor).DrawVertices(vertices);
        });
    };
    // A negative scale mirrors the axis, and a shift by the full extent brings the shape back into
    // view: x becomes 400 - x in the first case. With a logical size, that size becomes the
    // viewBox and gives the shift, 500 here, and just the sign of the scale remains, so 0.2 and
    // -0.1 turn into 1 and -1.
    const struct {
        int method;
        SGSSize logical;
        SGSScale scale;
        const char* parts[3];
    } cases[] = {
        {ePolygon, {}, {-1, 1, 1}, {"translate(400, 0) scale(-1, 1)", "<polygon", "fill=\"#0080ff\""}},
        {eLineStrip,
         {1000, 500},
         {0.2f, -0.1f, 1},
         {"viewBox=\"0 0 1000 500\"", "translate(0, 500) scale(1, -1)", "<polyline points=\"1 2 3 4\""}},
        {eTriangleStrip, {}, {}, {"<polyline", "fill=\"none\"", "stroke=\"#0080ff\""}},
    };
    for (const auto& c : cases) {
        const std::string text = svgOf(c.method, c.logical, c.scale);
        for (const char* part : c.parts)
            EXPECT_NE(text.find(part), std::string::npos) << part << " in " << text;
    }
    // Searching from position 1 skips the root's own tag, so a hit would be a nested drawing.
    // These methods, and below a draw command without points, must not produce one.
    for (const int method : {int(eTriangleFan), int(ePoints), 0})
        EXPECT_EQ(svgOf(method, {}, {}).find("<svg", 1), std::string::npos);
    EXPECT_EQ(SVGOf([](auto& writer) { writer.DrawVertices(SGSDrawVertices()); }).find("<svg", 1),
              std::string::npos);
}

TEST(StreamToSVG, KeepsStraightLinesApart) {
    // Each pair of points is a line of its own. One polyline through all four would also join 3 4
    // to 5 6 and could not carry two colours.
    const std::string text = SVGOf([](auto& writer) {
        const KCPoint2D<short> points[] = {{1, 2}, {3, 4}, {5, 6}, {7, 8}};
        const KCRGBColor colors[] = {{1, 1, 1}, {1, 1, 1}, {2, 2, 2}, {2, 2, 2}};
        SGSDrawVertices vertices;
        vertices.method = eStraightLines;
        vertices.flags.Set(SGSDrawVertices::eColorsInData);
        writer.Data(points, 4, ePoint2D).Data(colors, 4, eRGBColor).DrawVertices(vertices);
    });
    EXPECT_NE(text.find("points=\"1 2 3 4\" fill=\"none\" stroke=\"#010101\""), std::string::npos) << text;
    EXPECT_NE(text.find("points=\"5 6 7 8\" fill=\"none\" stroke=\"#020202\""), std::string::npos) << text;
}

TEST(StreamToSVG, NumbersItsNames) {
    XML::CXMLElement root("svg");
    KCGraphicStreamToSVG engine(&root);
    KCFixedString<31> names;
    // This call uses up the first name, so the next one ends in B.
    engine.NextID(names);
    EXPECT_STREQ(engine.NextID(names), "AAAAAAAAAAAAAAAB");
}

} // namespace
