/*
 * Draws frames, plain fills and gradients of rectangles whose corners may come in any order and
 * belong to the rectangle. Frames go through ShapePainter, which cuts each row and column to the
 * clip; blended fills cut the whole area first and then go row by row. A vertical gradient is a
 * pile of one-row calls to FillRectangle, while a horizontal one blends the same prepared row of
 * colours again and again.
 */
#include "gui/raster/drawer_to_bitmap.h"
#include "gui/raster/shape_painter.h"
#include <vector>

void ZDrawerToZBitmap::Rectangle(const ZRect& rect, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerToZBitmap::Rectangle", mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        const ShapePainter painter(target, rows, color);
        const auto [left, top, right, bottom] = WithOrderedCorners(rect);
        painter.Row(left, right, top);
        painter.Row(left, right, bottom);
        // Leaves out the corners, which the rows have drawn and which would blend twice. 64 bits
        // keep top + 1 from overflowing at INT32_MAX.
        painter.Column(left, int64_t(top) + 1, int64_t(bottom) - 1);
        painter.Column(right, int64_t(top) + 1, int64_t(bottom) - 1);
    });
}

void ZDrawerToZBitmap::FillRectangle(const ZRect& rect, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerToZBitmap::FillRectangle", mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        ZRect area = WithOrderedCorners(rect);
        // These two cases replace the pixels, alpha included, so nothing has to be mixed.
        if (mode == ZBlendMode::Copy || (mode == ZBlendMode::AlphaBlend && color.alpha == 255)) {
            target.FillRect(area, color);
            return;
        }
        if (target.Clip(area))
            for (int32_t y = area.top; y <= area.bottom; ++y)
                rows.fill(target.GetRow(y) + area.left, area.Width(), color, 255);
    });
}

void ZDrawerToZBitmap::FillRectangleGradient(
    const ZRect& rect, ZColor first, ZColor second, Direction direction, ZBlendMode mode)
{
    const ZRect whole = WithOrderedCorners(rect);
    // The colour between the ends, which belong to the whole rectangle wherever the clip cuts it.
    const auto colorAt = [&](int64_t position, int64_t start, int64_t end) {
        // From 3 to 13, position 8 gets 5 * 255 / 10 = 127. The divisor is at least 1, so a single
        // column or row gets first.
        const auto weight = uint32_t((position - start) * 255 / std::max<int64_t>(end - start, 1));
        const auto mix
            = [weight](uint32_t from, uint32_t to) { return uint8_t((to * weight + from * (255 - weight)) >> 8); };
        // The shift divides by 256, not 255, so 255 mixed with 255 gives 254; the ends are
        // returned unmixed to stay exact.
        return weight == 0  ? first
            : weight == 255 ? second
                            : ZColor{mix(first.blue, second.blue), mix(first.green, second.green),
                                  mix(first.red, second.red), mix(first.alpha, second.alpha)};
    };
    Draw("ZDrawerToZBitmap::FillRectangleGradient", mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        ZRect area = whole;
        if (!target.Clip(area))
            return;
        if (direction != Direction::LeftToRight) {
            for (int32_t y = area.top; y <= area.bottom; ++y)
                FillRectangle({area.left, y, area.right, y}, colorAt(y, whole.top, whole.bottom), mode);
            return;
        }
        std::vector<ZColor> colors;
        for (int32_t x = area.left; x <= area.right; ++x)
            colors.push_back(colorAt(x, whole.left, whole.right));
        for (int32_t y = area.top; y <= area.bottom; ++y) {
            ZColor* row = target.GetRow(y) + area.left;
            rows.draw(row, colors.data(), area.Width(), 255);
            // As every rectangle filled with an opaque colour.
            if (mode == ZBlendMode::AlphaBlend)
                for (size_t i = 0; i < colors.size(); ++i)
                    row[i].alpha = colors[i].alpha == 255 ? 255 : row[i].alpha;
        }
    });
}
