#pragma once
#include "foundation/text/exception.h"
#include "gui/draw/drawer.h"
#include "gui/raster/blend_rows.h"

// Draws into a picture with the processor alone.
//
// The target's alpha changes in the modes Copy, Overlay and Average, and where an opaque AlphaBlend fills a rectangle.
// A line that the clip cuts runs between the pixels where it enters and leaves, so it may lie up to a pixel beside the
// whole line: repaint a slanted line as a whole. A filled circle may differ by a few levels there. A picture may be
// drawn onto itself.
class ZDrawerToZBitmap : public ZDrawer {
public:
    explicit ZDrawerToZBitmap(ZBitmap* target = nullptr, ZDrawerStyle* style = nullptr)
        : m_target(target)
        , m_style(style)
    {
    }

    // The drawer owns neither the bitmap nor the style.
    void SetTarget(ZBitmap* target) { m_target = target; }

    int32_t GetWidth() const override { return m_target ? m_target->GetWidth() : 0; }
    int32_t GetHeight() const override { return m_target ? m_target->GetHeight() : 0; }
    ZRect GetClipRect() const override { return m_target ? m_target->GetClipRect() : ZRect{}; }
    void SetClipRect(const ZRect& rect) override
    {
        if (m_target)
            m_target->SetClipRect(rect);
    }
    ZDrawerStyle* GetStyle() override { return m_style; }

    // blits.cpp
    void PatBlt(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode) override;
    // Copy copies all four channels, whatever the opacity.
    void BitBlt(
        const ZRect& destination, const ZBitmap& source, ZPoint origin, uint8_t opacity, ZBlendMode mode) override;
    void StretchBlt(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode) override;
    // The same with another sampling than the bilinear one.
    void StretchBlt(const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity,
        ZBlendMode mode, ZSampling sampling);
    void StretchBltH(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode) override;
    void StretchBltV(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode) override;
    void RotatedBlt(const ZRect& destination, const ZBitmap& source, const ZRect& part, float angle, uint8_t opacity,
        ZBlendMode mode) override;
    void StretchBltArc(const ZRect& destination, const ZBitmap& source, const ZRect& part, double firstAngle,
        double lastAngle, uint8_t opacity, ZBlendMode mode) override;

    // masks.cpp
    void AlphaMask(
        const ZRect& destination, const ZAlphaMask& mask, ZPoint origin, ZColor color, ZBlendMode mode) override;

    // lines.cpp. Lines are one pixel wide, whatever the pen.
    void LineTo(ZPoint point, const ZPen& pen) override;
    void LineToF(ZPointF point, const ZPen& pen) override;
    void EndLine() override { m_isInLine = false; }
    void Line(ZPoint from, ZPoint to, const ZPen& pen) override;
    void LineF(ZPointF from, ZPointF to, const ZPen& pen) override;
    void PolyLine(const ZPointArray& points, const ZPen& pen, ZPoint origin = {}) override;
    void PolyLineF(const ZPointFArray& points, const ZPen& pen, ZPoint origin = {}) override;

    // rectangles.cpp
    void Rectangle(const ZRect& rect, ZColor color, ZBlendMode mode) override;
    void FillRectangle(const ZRect& rect, ZColor color, ZBlendMode mode) override;
    void FillRectangleGradient(
        const ZRect& rect, ZColor first, ZColor second, Direction direction, ZBlendMode mode) override;

    // round_shapes.cpp
    void RoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode) override;
    void FillRoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode) override;
    void Circle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode) override;
    void FillCircle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode) override;

    // polygons.cpp. Pixels are inside or outside, without anything between.
    void FillTriangle(ZPoint a, ZPoint b, ZPoint c, ZColor color, ZBlendMode mode) override;
    void FillPolygon(const ZPointArray& points, ZColor color, ZBlendMode mode, ZPoint origin = {}) override;
    void FillPolygonF(const ZPointFArray& points, ZColor color, ZBlendMode mode, ZPoint origin = {}) override;
    void PaintHorizontalPolyLine(const ZPointFArray& points, const ZPen& pen, ZPoint origin = {}) override;
    void PaintHorizontalGraph(const ZPointFArray& points, int32_t baseline, const ZGraphColors& colors, ZBlendMode mode,
        ZPoint origin = {}) override;
    void PaintHorizontalIntervalGraph(const ZPointFArray& lower, const ZPointFArray& upper, ZColor color,
        ZBlendMode mode, ZPoint origin = {}) override;
    void SetPixel(ZPoint point, ZColor color) override;

protected:
    void TextOut(const ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color,
        ZBlendMode mode) override;

private:
    // Calls draw(target, rows) when there is something to draw on and the mode draws. What fails is left out.
    template <class DrawFunction> void Draw(const char* name, ZBlendMode mode, DrawFunction draw)
    {
        const ZBlendRows* rows = ZBlendRows::Find(mode);
        if (!m_target || !rows || m_target->GetClipRect().IsEmpty())
            return;
        Guard(name, [&] {
            m_target->ConvertToTrueColor();
            draw(*m_target, *rows);
        });
        m_target->Touch();
    }
    // As above, for draw(target, rows, source).
    template <class DrawFunction>
    void DrawPicture(const char* name, const ZBitmap& source, ZBlendMode mode, DrawFunction draw);

    ZBitmap* m_target;
    ZDrawerStyle* m_style;
    // A strip has begun; its end is kept in the target.
    bool m_isInLine = false;
};
