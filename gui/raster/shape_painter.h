#pragma once
#include "gui/draw/image.h"
#include "gui/raster/blend_rows.h"
#include <algorithm>

// Draws the pixels of a shape in one colour and blend mode, as far as they lie in the target's clip. Coordinates have
// 64 bits, so that shapes may add to any 32-bit coordinate without care.
class ShapePainter {
public:
    ShapePainter(ZBitmap& target, const ZBlendRows& rows, ZColor color)
        : m_target(target)
        , m_clip(target.GetClipRect())
        , m_fill(rows.fill)
        , m_color(color)
    {
    }

    const ZRect& GetClip() const { return m_clip; }

    void Pixel(int64_t x, int64_t y, uint8_t coverage = 255) const
    {
        if (x >= m_clip.left && x <= m_clip.right && y >= m_clip.top && y <= m_clip.bottom)
            m_fill(m_target.GetRow(int32_t(y)) + x, 1, m_color, coverage);
    }

    void Row(int64_t left, int64_t right, int64_t y) const
    {
        left = std::max<int64_t>(left, m_clip.left);
        right = std::min<int64_t>(right, m_clip.right);
        if (left <= right && y >= m_clip.top && y <= m_clip.bottom)
            m_fill(m_target.GetRow(int32_t(y)) + left, int32_t(right - left + 1), m_color, 255);
    }

    void Column(int64_t x, int64_t top, int64_t bottom) const
    {
        top = std::max<int64_t>(top, m_clip.top);
        bottom = std::min<int64_t>(bottom, m_clip.bottom);
        for (int64_t y = top; y <= bottom; ++y)
            Pixel(x, y);
    }

private:
    ZBitmap& m_target;
    const ZRect m_clip;
    decltype(ZBlendRows::fill) m_fill;
    const ZColor m_color;
};
