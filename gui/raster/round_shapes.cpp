/*
 * Draws round rectangles and circles, as outlines or filled, by leaving the geometry to
 * round_shapes. Each method wraps the target, the blend functions and the colour in a temporary
 * ShapePainter, through which the shape's pixels are cut to the clip and blended.
 */
#include "gui/draw/round_shapes.h"
#include "gui/raster/drawer_to_bitmap.h"
#include "gui/raster/shape_painter.h"

void ZDrawerToZBitmap::RoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerToZBitmap::RoundRectangle", mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        // The painter copies the clip when it is made, so it is built inside the callback, for
        // this one drawing.
        round_shapes::RoundRectangle(ShapePainter(target, rows, color), rect, radius);
    });
}

void ZDrawerToZBitmap::Circle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerToZBitmap::Circle", mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        round_shapes::Circle(ShapePainter(target, rows, color), center, radius);
    });
}

void ZDrawerToZBitmap::FillRoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerToZBitmap::FillRoundRectangle", mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        round_shapes::FillRoundRectangle(ShapePainter(target, rows, color), rect, radius);
    });
}

void ZDrawerToZBitmap::FillCircle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerToZBitmap::FillCircle", mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        round_shapes::FillCircle(ShapePainter(target, rows, color), center, radius);
    });
}
