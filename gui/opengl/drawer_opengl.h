#pragma once
#include "foundation/text/exception.h"
#include "gui/draw/drawer.h"
#include "gui/opengl/batch.h"
#include "platform/window/window.h"
#include <array>

class ZOpenGLTexture;

// Draws into a window with OpenGL, between BeginPaint and EndPaint; outside a frame it draws nothing. Main thread only.
//
// Rectangles, round shapes, polygons, masks and text cover the same pixels as in software. Lines are smoothed and have
// the pen's width. Of the blend modes it has Modulate, Copy, Invert, Add and Subtract; the others blend by alpha.
class ZDrawerOpenGL : public ZDrawer {
public:
    // The window must have OpenGL and outlive the drawer. Without an off-screen buffer, which the driver may lack as
    // well, every frame begins black.
    explicit ZDrawerOpenGL(platform::window::Window& window, bool useOffscreenBuffer = true);
    ~ZDrawerOpenGL() override;

    // True when the frame begins with the picture of the one before, so that only what has changed needs painting. The
    // scale enlarges the whole frame on the screen; what is drawn keeps its coordinates.
    bool BeginPaint(ZSize size, ZPointF scale = {1, 1});
    // Shows the frame. The shade lies over it on the screen, and does not become part of the picture.
    void EndPaint(ZColor shade = {});
    // Inside a frame: what it holds so far, opaque.
    void GetScreenShot(ZBitmap& target);

    // On the screen.
    int32_t GetWidth() const override { return m_shownSize.width; }
    int32_t GetHeight() const override { return m_shownSize.height; }
    ZRect GetClipRect() const override { return m_clip; }
    void SetClipRect(const ZRect& rect) override
    {
        m_clip = rect.Intersected(ZRect::OfSize(m_size.width, m_size.height));
    }

    // blits.cpp
    void PatBlt(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode) override;
    void BitBlt(
        const ZRect& destination, const ZBitmap& source, ZPoint origin, uint8_t opacity, ZBlendMode mode) override;
    void AlphaMask(
        const ZRect& destination, const ZAlphaMask& mask, ZPoint origin, ZColor color, ZBlendMode mode) override;
    void StretchBlt(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode) override;
    void StretchBltF(
        const ZRectF& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode) override;
    void StretchBltH(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode) override;
    void StretchBltV(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode) override;
    void RotatedBlt(const ZRect& destination, const ZBitmap& source, const ZRect& part, float angle, uint8_t opacity,
        ZBlendMode mode) override;
    void StretchBltArc(const ZRect& destination, const ZBitmap& source, const ZRect& part, double firstAngle,
        double lastAngle, uint8_t opacity, ZBlendMode mode) override;

    // lines.cpp. In a strip the colour may change from point to point; width and mode are the first point's.
    void LineTo(ZPoint point, const ZPen& pen) override;
    void LineToF(ZPointF point, const ZPen& pen) override;
    void EndLine() override { m_strip.reset(); }
    void Line(ZPoint from, ZPoint to, const ZPen& pen) override;
    void LineF(ZPointF from, ZPointF to, const ZPen& pen) override;
    void PolyLine(const ZPointArray& points, const ZPen& pen, ZPoint origin = {}) override;
    void PolyLineF(const ZPointFArray& points, const ZPen& pen, ZPoint origin = {}) override;
    void PaintHorizontalPolyLine(const ZPointFArray& points, const ZPen& pen, ZPoint origin = {}) override;
    void PaintHorizontalGraph(const ZPointFArray& points, int32_t baseline, const ZGraphColors& colors, ZBlendMode mode,
        ZPoint origin = {}) override;
    void PaintHorizontalIntervalGraph(const ZPointFArray& lower, const ZPointFArray& upper, ZColor color,
        ZBlendMode mode, ZPoint origin = {}) override;

    // shapes.cpp
    void Rectangle(const ZRect& rect, ZColor color, ZBlendMode mode) override;
    void FillRectangle(const ZRect& rect, ZColor color, ZBlendMode mode) override;
    // Unlike elsewhere, a reversed rectangle stays empty.
    void FillRectangleGradient(
        const ZRect& rect, ZColor first, ZColor second, Direction direction, ZBlendMode mode) override;
    void RoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode) override;
    void FillRoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode) override;
    void Circle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode) override;
    void FillCircle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode) override;
    void FillTriangle(ZPoint a, ZPoint b, ZPoint c, ZColor color, ZBlendMode mode) override;
    void FillPolygon(const ZPointArray& points, ZColor color, ZBlendMode mode, ZPoint origin = {}) override;
    void FillPolygonF(const ZPointFArray& points, ZColor color, ZBlendMode mode, ZPoint origin = {}) override;
    // Blends by alpha.
    void SetPixel(ZPoint point, ZColor color) override;

protected:
    void TextOut(const ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color,
        ZBlendMode mode) override;

private:
    static constexpr int32_t MaxMaskRadius = 64;

    struct Strip {
        ZPen pen;
        ZPointF point;
        std::optional<ZPoint> pixel; // the same point, when it came from LineTo
        bool hasSegment = false;
    };
    struct Repeat {
        bool across = false, down = false;
    };

    // Calls draw() inside a frame, unless the clip is empty. What fails is left out.
    template <class DrawFunction> void Draw(const char* name, DrawFunction draw)
    {
        if (!m_clip.IsEmpty() && Bind())
            Guard(name, draw);
    }
    ZOpenGLBatch& GetBatch(const ZOpenGLBatch::State& state);

    static std::shared_ptr<const platform::window::Gl> GetFunctions(platform::window::Window& window);
    static void InterruptFrame();
    bool Bind();
    bool PrepareOffscreenBuffer();
    void DeleteOffscreenBuffer();

    // Cuts the part to the bitmap and moves it to its place in the texture.
    static const ZOpenGLTexture* GetTexture(const ZBitmap& source, ZRect& part, bool tiled);
    void PaintGLTexture(
        const ZRectF& destination, const ZBitmap& source, ZRect part, Repeat repeat, uint8_t opacity, ZBlendMode mode);
    void ContinueStrip(ZPointF point, std::optional<ZPoint> pixel, const ZPen& pen);
    void AddSegment(ZPointF from, ZColor fromColor, ZPointF to, const ZPen& pen);
    void AddPixelSegment(ZPoint from, ZColor fromColor, ZPoint to, const ZPen& pen, bool withStart);
    template <class Points> void FillSpans(const Points& points, ZPoint origin, ZColor color, ZBlendMode mode);

    platform::window::Window& m_window;
    const std::shared_ptr<const platform::window::Gl> m_gl;
    ZOpenGLBatch m_batch;
    ZSize m_size, m_shownSize;
    ZRect m_clip;
    bool m_isInFrame = false;
    std::optional<Strip> m_strip;

    GLuint m_framebuffer = 0;
    GLuint m_offscreenTexture = 0;
    ZSize m_offscreenSize;

    // By radius, from 1; made at their first use.
    std::array<ZAlphaMask, MaxMaskRadius> m_cornerMasks, m_circleMasks;
};
