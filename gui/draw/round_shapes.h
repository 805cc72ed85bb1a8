#pragma once
#include "gui/draw/geometry.h"
#include <algorithm>
#include <cmath>

// The pixels of circles and round rectangles, the same for every drawer. A painter has GetClip(), Pixel(x, y,
// coverage = 255) and Row(left, right, y), for outlines also Column(x, top, bottom); it takes 64-bit coordinates and
// leaves out what lies beyond its clip. The coverage is computed in single precision: other pixels would come
// otherwise.
namespace round_shapes {

// Beyond this a radius has no square in 32 bits, and no curve that anyone could see as one.
constexpr int64_t MaxOutlineRadius = 46340;

// The arcs of an outline in all four corners, each about its own centre. A step along the arc takes two pixels, one on
// each side of it.
template <class Painter>
void DrawArcs(const Painter& painter, int64_t left, int64_t top, int64_t right, int64_t bottom, int64_t radius)
{
    const auto drawFour = [&](int64_t x, int64_t y, uint8_t coverage) {
        painter.Pixel(right + x, bottom + y, coverage);
        painter.Pixel(right + x, top - y, coverage);
        painter.Pixel(left - x, bottom + y, coverage);
        painter.Pixel(left - x, top - y, coverage);
    };
    if (radius == 0)
        return;
    for (int64_t x = 1;; ++x) {
        const float height = std::sqrt(float((radius + x) * (radius - x)));
        const auto outer = int64_t(height + 1);
        const auto coverage = uint8_t(std::abs(float(outer) - height) * -255 + 255);
        drawFour(x, outer, coverage);
        if (outer <= x)
            return;
        drawFour(outer, x, coverage);
        drawFour(x, outer - 1, 255 - coverage);
        // The two halves of a corner's arc meet on the diagonal.
        if (outer == x + 1)
            return;
        drawFour(outer - 1, x, 255 - coverage);
    }
}

// The coverage of a filled shape's pixel, by its distance from the centre.
inline uint8_t DiscCoverage(int64_t radius, int64_t x, int64_t y)
{
    const float inside = float(radius) - std::sqrt(float(x * x + y * y)) + 1;
    return uint8_t(std::lrintf(std::clamp(inside, 0.f, 1.f) * 255));
}

template <class Painter> void RoundRectangle(const Painter& painter, const ZRect& rect, int32_t radius)
{
    const ZRect ordered = WithOrderedCorners(rect);
    const int64_t left = ordered.left, top = ordered.top, right = ordered.right, bottom = ordered.bottom;
    const int64_t r = std::clamp<int64_t>(radius, 0, std::min(right - left, bottom - top) / 2);
    painter.Row(left + r, right - r - 1, top);
    painter.Row(left + r, right - r - 1, bottom);
    painter.Column(left, top + r, bottom - r - 1);
    painter.Column(right, top + r, bottom - r - 1);
    painter.Pixel(right - r, bottom);
    painter.Pixel(right - r, top);
    painter.Pixel(right, bottom - r);
    painter.Pixel(left, bottom - r);
    if (r <= MaxOutlineRadius)
        DrawArcs(painter, left + r, top + r, right - r, bottom - r, r);
}

template <class Painter> void Circle(const Painter& painter, ZPoint center, int32_t radius)
{
    const ZRect& clip = painter.GetClip();
    const int64_t x = center.x, y = center.y, r = radius;
    if (std::abs(r) > MaxOutlineRadius || x - r > clip.right || x + r < clip.left || y - r > clip.bottom
        || y + r < clip.top)
        return;
    painter.Pixel(x, y + r);
    painter.Pixel(x, y - r);
    painter.Pixel(x + r, y);
    painter.Pixel(x - r, y);
    DrawArcs(painter, x, y, x, y, r);
}

template <class Painter> void FillRoundRectangle(const Painter& painter, const ZRect& rect, int32_t radius)
{
    const ZRect& clip = painter.GetClip();
    const ZRect ordered = WithOrderedCorners(rect);
    const int64_t left = ordered.left, top = ordered.top, right = ordered.right, bottom = ordered.bottom;
    const int64_t r = std::clamp<int64_t>(radius, 0, std::min(right - left, bottom - top) / 2);
    // The corners' centres.
    const int64_t first = left + r;
    const int64_t last = right - r;
    for (int64_t y = std::max<int64_t>(top, clip.top); y <= std::min<int64_t>(bottom, clip.bottom); ++y) {
        const int64_t height = y < top + r ? y - (top + r) : std::max<int64_t>(y - (bottom - r), 0);
        if (height == 0) {
            painter.Row(left, right, y);
            continue;
        }
        const float distance = float(std::abs(height)) - 0.5f;
        const auto width = std::min(r, int64_t(std::sqrt(std::max(float(r * r) - distance * distance, 0.f)) + 0.99f));
        if (std::abs(height) != r) {
            painter.Pixel(first - width, y, DiscCoverage(r, width, height));
            painter.Row(first - width + 1, last + width - 1, y);
            painter.Pixel(last + width, y, DiscCoverage(r, width, height));
            continue;
        }
        // The outermost rows are smoothed all along.
        for (int64_t x = std::max(first - width, int64_t(clip.left)); x < std::min(first, int64_t(clip.right) + 1); ++x)
            painter.Pixel(x, y, DiscCoverage(r, x - first, height));
        painter.Row(first, last - 1, y);
        for (int64_t x = std::max(last, int64_t(clip.left)); x <= std::min(last + width, int64_t(clip.right)); ++x)
            painter.Pixel(x, y, DiscCoverage(r, x - last, height));
    }
}

template <class Painter> void FillCircle(const Painter& painter, ZPoint center, int32_t radius)
{
    const ZRect& clip = painter.GetClip();
    const int64_t r = radius;
    // From here on coordinates count from the centre.
    const int64_t clipLeft = int64_t(clip.left) - center.x;
    const int64_t clipRight = int64_t(clip.right) - center.x;
    const int64_t first = std::max(-r, int64_t(clip.top) - center.y);
    const int64_t last = std::min(r, int64_t(clip.bottom) - center.y);
    for (int64_t y = first; y <= last; ++y) {
        const double distance = double(std::abs(y)) - 0.5;
        const auto square = float(double(r * r) - distance * distance);
        if (square < 0)
            continue;
        const auto width = int64_t(std::sqrt(square) + 0.5f);
        const int64_t left = std::max(-width, clipLeft);
        const int64_t right = std::min(width, clipRight);
        if (left > right)
            continue;
        const auto drawSmooth = [&](int64_t x) { painter.Pixel(center.x + x, center.y + y, DiscCoverage(r, x, y)); };
        // The uppermost and the lowest row are smoothed all along, the others at their ends.
        if ((y == first && y < 0) || y == last) {
            for (int64_t x = left; x <= right; ++x)
                drawSmooth(x);
            continue;
        }
        drawSmooth(left);
        painter.Row(center.x + left + 1, center.x + right - 1, center.y + y);
        if (right > left)
            drawSmooth(right);
    }
}

}
