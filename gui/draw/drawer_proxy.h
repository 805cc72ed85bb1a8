/*
 * Lets a control paint as if its top left corner were 0,0. Positions get the origin added on their
 * way to the inner drawer and the clip rectangle gets it subtracted on its way back, so callers
 * never see the inner coordinates. Clip and pixels belong to the inner drawer; a proxy holds just
 * a shift, a size and a style, which makes it cheap to create for one paint and to nest.
 */
#pragma once
#include "gui/draw/drawer.h"

// Draws onto another drawer from a corner of its own, so that a control paints in its own coordinates, and brings the
// control's style.
class ZDrawerProxy : public ZDrawer {
public:
    // A size of 0 means the rest of the inner drawer from the origin on. Without a style, the inner drawer's is used.
    ZDrawerProxy(ZDrawer& inner, ZPoint origin, ZSize size = {}, ZDrawerStyle* style = nullptr)
        : m_inner(inner)
        , m_origin(origin)
        , m_size(size)
        , m_style(style)
    {
    }

    // Width and height are decided apart: a size of {30, 0} fixes the width and lets the height
    // run to the inner drawer's end. The size is merely reported, and the drawing methods cut
    // nothing off at it; that takes a clip rectangle.
    int32_t GetWidth() const override { return m_size.width ? m_size.width : GetInnerEnd().x; }
    int32_t GetHeight() const override { return m_size.height ? m_size.height : GetInnerEnd().y; }
    // An inner clip of 10,20,19,29 reads as 0,0,9,9 when the origin is 10,20.
    ZRect GetClipRect() const override { return m_inner.GetClipRect() - m_origin; }
    // The new clip stays on the inner drawer after the proxy is gone, so whoever narrows it has to
    // put it back.
    void SetClipRect(const ZRect& rect) override { m_inner.SetClipRect(rect + m_origin); }
    // Through nested proxies the search goes inwards until one has a style. The result is null if
    // the innermost drawer has none either.
    ZDrawerStyle* GetStyle() override { return m_style ? m_style : m_inner.GetStyle(); }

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

    void LineTo(ZPoint point, const ZPen& pen) override;
    void LineToF(ZPointF point, const ZPen& pen) override;
    void EndLine() override;
    void Line(ZPoint from, ZPoint to, const ZPen& pen) override;
    void LineF(ZPointF from, ZPointF to, const ZPen& pen) override;
    // The default origin counts for calls made on a ZDrawerProxy itself. Through a ZDrawer
    // reference that class's own defaults apply, since default arguments aren't virtual.
    void PolyLine(const ZPointArray& points, const ZPen& pen, ZPoint origin = {}) override;
    void PolyLineF(const ZPointFArray& points, const ZPen& pen, ZPoint origin = {}) override;

    void Rectangle(const ZRect& rect, ZColor color, ZBlendMode mode) override;
    void FillRectangle(const ZRect& rect, ZColor color, ZBlendMode mode) override;
    void FillRectangleGradient(
        const ZRect& rect, ZColor first, ZColor second, Direction direction, ZBlendMode mode) override;
    void RoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode) override;
    void FillRoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode) override;
    void Circle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode) override;
    void FillCircle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode) override;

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
    // The inner drawer's size seen from the origin: 100 x 80 from 10,20 leaves 90,60. An origin
    // beyond the inner size gives negative numbers.
    ZPoint GetInnerEnd() const { return ZPoint{m_inner.GetWidth(), m_inner.GetHeight()} - m_origin; }

    // Held by reference, so the inner drawer has to outlive the proxy.
    ZDrawer& m_inner;
    const ZPoint m_origin;
    const ZSize m_size;
    // Not owned: the caller keeps the style alive for as long as the proxy is used.
    ZDrawerStyle* m_style;
};
