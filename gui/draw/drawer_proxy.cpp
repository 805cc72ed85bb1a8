/*
 * Moves drawing calls from a control's coordinates into those of the drawer beneath it. Each
 * method makes one call to the method of the same name on m_inner, adding m_origin to whatever
 * says where to paint and passing on the rest as it came: parts of bitmaps, lengths, angles,
 * colours, pens and modes. Nothing is stored or put off here, so the inner drawer sees the calls
 * in the order they were made. When m_inner is itself a proxy, its own origin is added in turn, so
 * the shifts of nested controls add up.
 */
#include "gui/draw/drawer_proxy.h"

void ZDrawerProxy::PatBlt(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    // The part is counted in the bitmap's own pixels, so it must not move with the control. With
    // m_origin 10,20 a destination of 1,2,3,4 becomes 11,22,13,24, while a part of 5,5,6,6 stays
    // as it is.
    m_inner.PatBlt(destination + m_origin, source, part, opacity, mode);
}

void ZDrawerProxy::BitBlt(
    const ZRect& destination, const ZBitmap& source, ZPoint origin, uint8_t opacity, ZBlendMode mode)
{
    // Here origin is a point in the source bitmap, unlike the origin of PolyLine, which is a place
    // on the target. Adding m_origin to it would shift the picture inside its rectangle.
    m_inner.BitBlt(destination + m_origin, source, origin, opacity, mode);
}

void ZDrawerProxy::AlphaMask(
    const ZRect& destination, const ZAlphaMask& mask, ZPoint origin, ZColor color, ZBlendMode mode)
{
    m_inner.AlphaMask(destination + m_origin, mask, origin, color, mode);
}

void ZDrawerProxy::StretchBlt(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    m_inner.StretchBlt(destination + m_origin, source, part, opacity, mode);
}

void ZDrawerProxy::StretchBltF(
    const ZRectF& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    // Fractions are kept for the inner drawer to round. Rounding before the shift could hit
    // another pixel: with halves going to the even number, 1.5 moved by 11 is 12.5 and gives 12,
    // but 2 + 11 gives 13.
    m_inner.StretchBltF(destination + m_origin, source, part, opacity, mode);
}

void ZDrawerProxy::StretchBltH(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    m_inner.StretchBltH(destination + m_origin, source, part, opacity, mode);
}

void ZDrawerProxy::StretchBltV(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    m_inner.StretchBltV(destination + m_origin, source, part, opacity, mode);
}

void ZDrawerProxy::RotatedBlt(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, float angle, uint8_t opacity, ZBlendMode mode)
{
    m_inner.RotatedBlt(destination + m_origin, source, part, angle, opacity, mode);
}

void ZDrawerProxy::StretchBltArc(const ZRect& destination, const ZBitmap& source, const ZRect& part, double firstAngle,
    double lastAngle, uint8_t opacity, ZBlendMode mode)
{
    m_inner.StretchBltArc(destination + m_origin, source, part, firstAngle, lastAngle, opacity, mode);
}

void ZDrawerProxy::LineTo(ZPoint point, const ZPen& pen)
{
    // The line under way is known to the inner drawer alone, so proxies that share it also share
    // that line.
    m_inner.LineTo(point + m_origin, pen);
}

void ZDrawerProxy::LineToF(ZPointF point, const ZPen& pen)
{
    m_inner.LineToF(point + m_origin, pen);
}

void ZDrawerProxy::EndLine()
{
    // There is no position to move, but the inner drawer received the points of LineTo and has to
    // be told.
    m_inner.EndLine();
}

void ZDrawerProxy::Line(ZPoint from, ZPoint to, const ZPen& pen)
{
    m_inner.Line(from + m_origin, to + m_origin, pen);
}

void ZDrawerProxy::LineF(ZPointF from, ZPointF to, const ZPen& pen)
{
    m_inner.LineF(from + m_origin, to + m_origin, pen);
}

void ZDrawerProxy::PolyLine(const ZPointArray& points, const ZPen& pen, ZPoint origin)
{
    // Moving the origin shifts the whole line without copying the array. The points stay as they
    // are; moving them too would count the shift twice.
    m_inner.PolyLine(points, pen, origin + m_origin);
}

void ZDrawerProxy::PolyLineF(const ZPointFArray& points, const ZPen& pen, ZPoint origin)
{
    m_inner.PolyLineF(points, pen, origin + m_origin);
}

void ZDrawerProxy::Rectangle(const ZRect& rect, ZColor color, ZBlendMode mode)
{
    m_inner.Rectangle(rect + m_origin, color, mode);
}

void ZDrawerProxy::FillRectangle(const ZRect& rect, ZColor color, ZBlendMode mode)
{
    m_inner.FillRectangle(rect + m_origin, color, mode);
}

void ZDrawerProxy::FillRectangleGradient(
    const ZRect& rect, ZColor first, ZColor second, Direction direction, ZBlendMode mode)
{
    m_inner.FillRectangleGradient(rect + m_origin, first, second, direction, mode);
}

void ZDrawerProxy::RoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode)
{
    m_inner.RoundRectangle(rect + m_origin, radius, color, mode);
}

void ZDrawerProxy::FillRoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode)
{
    m_inner.FillRoundRectangle(rect + m_origin, radius, color, mode);
}

void ZDrawerProxy::Circle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode)
{
    // A radius is a length and not a place, so the centre alone moves.
    m_inner.Circle(center + m_origin, radius, color, mode);
}

void ZDrawerProxy::FillCircle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode)
{
    m_inner.FillCircle(center + m_origin, radius, color, mode);
}

void ZDrawerProxy::FillTriangle(ZPoint a, ZPoint b, ZPoint c, ZColor color, ZBlendMode mode)
{
    m_inner.FillTriangle(a + m_origin, b + m_origin, c + m_origin, color, mode);
}

void ZDrawerProxy::FillPolygon(const ZPointArray& points, ZColor color, ZBlendMode mode, ZPoint origin)
{
    m_inner.FillPolygon(points, color, mode, origin + m_origin);
}

void ZDrawerProxy::FillPolygonF(const ZPointFArray& points, ZColor color, ZBlendMode mode, ZPoint origin)
{
    m_inner.FillPolygonF(points, color, mode, origin + m_origin);
}

void ZDrawerProxy::PaintHorizontalPolyLine(const ZPointFArray& points, const ZPen& pen, ZPoint origin)
{
    m_inner.PaintHorizontalPolyLine(points, pen, origin + m_origin);
}

void ZDrawerProxy::PaintHorizontalGraph(
    const ZPointFArray& points, int32_t baseline, const ZGraphColors& colors, ZBlendMode mode, ZPoint origin)
{
    // The baseline goes through unmoved like the points, which relies on the inner drawer counting
    // it from the origin as well.
    m_inner.PaintHorizontalGraph(points, baseline, colors, mode, origin + m_origin);
}

void ZDrawerProxy::PaintHorizontalIntervalGraph(
    const ZPointFArray& lower, const ZPointFArray& upper, ZColor color, ZBlendMode mode, ZPoint origin)
{
    m_inner.PaintHorizontalIntervalGraph(lower, upper, color, mode, origin + m_origin);
}

void ZDrawerProxy::SetPixel(ZPoint point, ZColor color)
{
    m_inner.SetPixel(point + m_origin, color);
}

void ZDrawerProxy::TextOut(
    const ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color, ZBlendMode mode)
{
    m_inner.TextOut(font, rect + m_origin, text, flags, color, mode);
}
