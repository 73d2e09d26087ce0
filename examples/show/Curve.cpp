/*
 * Puts a picture together from single graph items and saves it as a PNG. A plug-in without a
 * parameter "Curve", or without graph data behind it, gives no picture and no error. The
 * background, the grid and the labels are made here, the curve belongs to the plug-in; all four
 * write their drawing instructions into one stream, which SavePicture then renders.
 */
#include "Picture.h"
#include "Shows.h"

#include <Drawing/Shapes.h>
#include <Drawing/TextAndTexture.h>

#include <cstdio>

/// The curve on a grid of levels and frequencies. Graphs are 1000 units wide and high.
int ShowCurve(cALGORITHM& plugin, const FM::KCStPath& folder) {
    plugin.DoIdle(kRefreshDisplay);
    const sCONTROL_PARAM* param = plugin.GetParam(plugin.GetParamIDFromName("Curve"));
    KCGraphDataBase* const curve = param ? param->GetGraphDataObject(plugin.GetActiveSetup()) : nullptr;
    if (!curve) return 0;
    KCRGBAColor night(22, 26, 34, 255);
    const KCRGBAColor grey(58, 66, 80, 255), silver(160, 170, 185, 255);
    KTResContainerType*& container = plugin.ResourceContainer();
    KCDrawGraph_ColorRect background(container);
    background.SetFillColor(night);
    KCDrawGraph_LineSeries grid(container);
    grid.SetLineThickness(1);
    KCDrawGraph_Text labels(container);
    const auto addLine = [&](KCPoint2D<short> from, KCPoint2D<short> to, const char* text) {
        // The number of lines so far is the next free index, and the label takes the same one.
        const auto line = unsigned(grid.GetGraphSize());
        grid.SetLine(line, {from, to, grey});
        PluginViewManager::KCTextObject label;
        label.SetTextColor(silver);
        label.SetText(text);
        // From graph units to the 600 by 300 picture, with y turned round: the line for 0 dB at y
        // 500 has its label at 286 - 150 = 136.
        label.SetCurrentDrawPosition({short(from.x * 0.6 + 6), short(286 - from.y * 0.3)});
        labels.SetText(line, label);
    };
    for (int level = -12; level <= 12; level += 6) {
        // 25 units for each dB around the middle: -12 dB lies at 200, +12 dB at 800.
        const auto y = short(500 + 25 * level);
        addLine({0, y}, {1000, y}, (KCFixedString<15>(level) << " dB").c_str());
    }
    // A decade is a third of the width, about 333 units.
    for (const auto& [x, text] :
         {std::pair<short, const char*>(233, "100 Hz"), {566, "1 kHz"}, {900, "10 kHz"}})
        addLine({x, 0}, {x, 1000}, text);

    kvGS::SGSStream stream;
    stream.rect = {0, 0, 600, 300};
    kvGS::KCGraphicStreamBinaryWriter writer;
    writer.OpenStream(stream);
    // Later items cover earlier ones, so the background comes first and the curve last.
    for (KCGraphDataBase* item :
         std::initializer_list<KCGraphDataBase*>{&background, &grid, &labels, curve}) {
        item->SetDrawableRect({0, 0, 300, 600});
        item->GetDrawInstructions(writer);
    }
    writer.CloseFrame(kvGS::eEndStream);

    const FM::KCStPath picture(folder, "Curve.png");
    const int error = SavePicture(writer, picture);
    if (!error) std::printf("\nIts curve is drawn in %s\n", picture.GetNativePathString().c_str());
    return error;
}
