#pragma once
#include "foundation/color.h"
#include "foundation/text/keyword_table.h"
#include <algorithm>
#include <vector>

// Coordinates may lie anywhere, so sums saturate at the ends of the 32-bit range.
constexpr int32_t ZClampCoordinate(int64_t value)
{
    return value < INT32_MIN ? INT32_MIN : value > INT32_MAX ? INT32_MAX : int32_t(value);
}

struct ZPoint {
    int32_t x = 0;
    int32_t y = 0;

    ZPoint operator+(ZPoint other) const
    {
        return {ZClampCoordinate(int64_t(x) + other.x), ZClampCoordinate(int64_t(y) + other.y)};
    }
    ZPoint operator-(ZPoint other) const
    {
        return {ZClampCoordinate(int64_t(x) - other.x), ZClampCoordinate(int64_t(y) - other.y)};
    }
    bool operator==(const ZPoint&) const = default;
};

struct ZPointF {
    double x = 0;
    double y = 0;

    ZPointF operator+(ZPoint offset) const { return {x + offset.x, y + offset.y}; }
    bool operator==(const ZPointF&) const = default;
};

struct ZSize {
    int32_t width = 0;
    int32_t height = 0;

    bool operator==(const ZSize&) const = default;
};

// Pixels from left to right and from top to bottom, all four edges belonging to it: one pixel is {x, y, x, y}.
struct ZRect {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = -1;
    int32_t bottom = -1;

    static ZRect OfSize(int32_t width, int32_t height) { return {0, 0, width - 1, height - 1}; }

    // For rectangles that were clipped or are known to be small: the width of others may overflow.
    int32_t Width() const { return right - left + 1; }
    int32_t Height() const { return bottom - top + 1; }
    bool IsEmpty() const { return right < left || bottom < top; }
    bool Contains(ZPoint point) const
    {
        return point.x >= left && point.x <= right && point.y >= top && point.y <= bottom;
    }
    ZRect Intersected(const ZRect& other) const
    {
        return {left > other.left ? left : other.left, top > other.top ? top : other.top,
            right < other.right ? right : other.right, bottom < other.bottom ? bottom : other.bottom};
    }
    // The bounds of both; an empty one adds nothing.
    ZRect United(const ZRect& other) const
    {
        if (IsEmpty() || other.IsEmpty())
            return IsEmpty() ? other : *this;
        return {left < other.left ? left : other.left, top < other.top ? top : other.top,
            right > other.right ? right : other.right, bottom > other.bottom ? bottom : other.bottom};
    }
    ZPoint TopLeft() const { return {left, top}; }
    ZPoint BottomRight() const { return {right, bottom}; }
    static ZRect OfCorners(ZPoint topLeft, ZPoint bottomRight)
    {
        return {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y};
    }
    ZRect operator+(ZPoint offset) const { return OfCorners(TopLeft() + offset, BottomRight() + offset); }
    ZRect operator-(ZPoint offset) const { return OfCorners(TopLeft() - offset, BottomRight() - offset); }
    bool operator==(const ZRect&) const = default;
};

inline ZRect WithOrderedCorners(const ZRect& rect)
{
    return {std::min(rect.left, rect.right), std::min(rect.top, rect.bottom), std::max(rect.left, rect.right),
        std::max(rect.top, rect.bottom)};
}

struct ZRectF {
    double left = 0;
    double top = 0;
    double right = -1;
    double bottom = -1;

    ZRectF operator+(ZPoint offset) const
    {
        return {left + offset.x, top + offset.y, right + offset.x, bottom + offset.y};
    }
    bool operator==(const ZRectF&) const = default;
};

using ZPointArray = std::vector<ZPoint>;
using ZPointFArray = std::vector<ZPointF>;

// How a drawn colour and the pixel below it become the new pixel. Style files name them; the numbers are part of files.
enum class ZBlendMode : int32_t {
    None,
    AlphaBlend,
    Combine,
    Modulate,
    Screen,
    ModulateScreen,
    ScreenModulate,
    Color,
    ColorWithSaturation,
    ColorMulSaturation,
    CopyS,
    CopyV,
    Copy,
    Overlay,
    Invert,
    Add,
    Subtract,
    Average,
    Min,
    Max,
    Lighten,
    Darken,
    Difference,
    IncContrast,
    DecContrast,
    LightenByContrast,
    DarkenByContrast,
};
extern const ZKeywordTable ZBlendModeNames;

// How a picture fills a rectangle of another size. HPattern repeats it from left to right and stretches its height.
enum class ZFillMode : uint8_t { Stretch, HPattern, VPattern, Pattern, Disabled };
extern const ZKeywordTable ZFillModeNames;

// From the first colour to the second; a double one returns to the first, an inverted one begins with the second.
enum class ZGradient : int32_t {
    Vertical,
    VerticalInverted,
    VerticalDouble,
    VerticalDoubleInverted,
    Horizontal,
    HorizontalInverted,
    HorizontalDouble,
    HorizontalDoubleInverted,
};
extern const ZKeywordTable ZGradientNames;

struct ZPen {
    ZColor color;
    int32_t width = 1;
    ZBlendMode mode = ZBlendMode::AlphaBlend;
};
