#pragma once

#include <GraphicStream/Engine.h>
#include <Platform/geometry.h>

#include <cairo.h>

#include <cmath>
#include <map>
#include <memory>
#include <string>
#include <utility>

/// Draws a graphics stream with cairo. One object draws any number of streams, and keeps their images:
/// windows of one thread that share it need far less memory.
class CairoEngine : public kvGS::KCGraphicStreamEngineBase {
public:
    /// Draws within the context's clip. The result is the walk's, or -1 when cairo gave up.
    int Draw(cairo_t* context, char* stream);
    /// The pixels around all that was drawn since the last call; empty: nothing was.
    platform::rect TakeDrawn() { return std::exchange(m_Drawn, {}); }

    int BeginStream(kvGS::SGSStream& record) override { return Begin(record.rect); }
    int EndStream(kvGS::SGSCommandHeader&) override { return End(); }
    int BeginFrame(kvGS::SGSFrame& record) override { return Begin(record.rect); }
    int EndFrame(kvGS::SGSCommandHeader&) override { return End(); }
    int RotateFrame(kvGS::SGSFrameRotate& record) override;
    int DrawOldStyle(kvGS::SGSOldStyleDraw&) override { return 0; }
    int DrawImage(kvGS::SGSDrawImage& record) override;
    int DrawImageMultipleClips(kvGS::SGSDrawImageMultipleClips& record) override;
    int DrawTheText(kvGS::SGSDrawText& record) override;
    int DrawOval(kvGS::SGSDrawOval& record) override;
    int DrawVertices(kvGS::SGSDrawVertices& record) override;
    int ClipVertices(kvGS::SGSDrawVertices& record) override;
    int ClipRect(kvGS::SGSClipRect& record) override;
    int ClipMultipleRects(kvGS::SGSClipMultipleRects& record) override;
    kvGS::KCStResContainerGraphicStream* NewResContainerData(FM::KCStPath& path) override;
    void CloseRedundantResContainers() override {} // the next stream may want them again

private:
    struct Vertex {
        double x, y;
        bool operator==(const Vertex&) const = default;
    };

    int Begin(const kvGS::SGSRect& rect);
    int End();
    void Image(int id, const kvGS::SGSRect& place);
    void ReadVertices(const kvGS::SGSDrawVertices& record);
    bool HasOneColor() const;
    void SetColor(const kvGS::SGSRGBAColor& color);
    void SetStyle(const kvGS::SGSDrawVertices& record) const;
    void AddPolygon() const;
    void AddFilledPolygon() const;
    template <class Visit> void EachTriangle(int method, Visit visit) const;
    void AddStrip() const;
    void ShadeTriangles(int method);
    void NoteDrawing(double left = -HUGE_VAL, double top = -HUGE_VAL, double right = HUGE_VAL,
                     double bottom = HUGE_VAL);
    void AddRect(const kvGS::SGSRect& rect);
    void AddRects();
    void Clip();
    class Font;
    Font& SetFont(const kvGS::SGSFont& font);

    std::map<std::pair<std::string, int>, std::shared_ptr<Font>> m_Fonts; ///< by name and flags
    cairo_t* m_Cairo = nullptr;
    platform::rect m_Drawn;
    std::vector<Vertex> m_Points;             ///< in pixels of the frame
    std::vector<kvGS::SGSRGBAColor> m_Colors; ///< one for all, or one for each point
};
