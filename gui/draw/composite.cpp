/*
 * Builds the larger drawing operations of ZDrawer from its virtual ones: nine-part frames,
 * pictures fitted into an area, and gradients; ZClipScope limits where they paint. The right and
 * bottom sides of a rectangle belong to it, so a neighbouring piece starts one further on, and a
 * width of 10 pixels is an extent of 9. Sizes are worked out in 64 bits and brought back to 32 for
 * the final rectangles.
 */
#include "foundation/text/exception.h"
#include "gui/draw/drawer.h"
#include <algorithm>
#include <cmath>

// One less than the width and height, in numbers that never overflow.
static int64_t ExtentX(const ZRect& rect)
{
    return int64_t(rect.right) - rect.left;
}
static int64_t ExtentY(const ZRect& rect)
{
    return int64_t(rect.bottom) - rect.top;
}

void ZDrawer::BlitByFillMode(const ZRect& destination, const ZBitmap& source, const ZRect& part, ZFillMode fillMode,
    uint8_t opacity, ZBlendMode mode)
{
    // Tested as a bit before the switch, so a mode combined with Disabled draws nothing instead of
    // throwing.
    if (source.IsEmpty() || (uint8_t(fillMode) & uint8_t(ZFillMode::Disabled)))
        return;
    switch (fillMode) {
    case ZFillMode::Stretch: return StretchBlt(destination, source, part, opacity, mode);
    // The letters cross: HPattern goes with StretchBltV, and VPattern with StretchBltH.
    case ZFillMode::HPattern: return StretchBltV(destination, source, part, opacity, mode);
    case ZFillMode::VPattern: return StretchBltH(destination, source, part, opacity, mode);
    case ZFillMode::Pattern: return PatBlt(destination, source, part, opacity, mode);
    default: throw ZException("Invalid bitmap layout flags specified for processing.");
    }
}

// Tries the simple cases first: a plain copy when the size already fits, then a single fill when
// there are no corners, and only then the nine parts. The result is 1 unless the corners had to be
// scaled.
double ZDrawer::BlitNineSlice(const ZRect& destination, const ZBitmap& source, const ZRect& part, ZSize corner,
    const SliceModes& fillModes, uint8_t opacity, ZBlendMode mode, double scale)
{
    if (source.IsEmpty())
        return 1;
    const int64_t width = ExtentX(destination);
    const int64_t height = ExtentY(destination);
    const bool isUnscaled = std::abs(scale - 1) < 1e-10;
    if (width == ExtentX(part) && height == ExtentY(part) && (corner == ZSize() || isUnscaled)) {
        BitBlt(destination, source, part.TopLeft(), opacity, mode);
        return 1;
    }
    // Less than half of the source, so that something remains between the corners: a source 10
    // wide allows 4 at each side and leaves 2.
    const int32_t fromX = std::clamp(corner.width, 0, (source.GetWidth() - 1) / 2);
    const int32_t fromY = std::clamp(corner.height, 0, (source.GetHeight() - 1) / 2);
    if (!fromX && !fromY) {
        BlitByFillMode(destination, source, part, fillModes.center, opacity, mode);
        return 1;
    }

    int32_t toX = fromX;
    int32_t toY = fromY;
    // Corners are copied pixel by pixel only if both fit side by side; two of 8 need a width of
    // 16, which is an extent of 15.
    const bool isCopied = isUnscaled && width + 1 >= 2 * fromX && height + 1 >= 2 * fromY;
    if (!isCopied) {
        // Written so that a scale that is not a number becomes 0 as well.
        scale = scale > 0 ? scale : 0;
        // Both directions lower the same scale, so corners keep their proportions. An extent of 12
        // with corners of 8 gives 12 / 16 = 0.75, and corners of 6. A destination with its sides
        // reversed gives 0.
        if (fromX)
            scale = std::clamp(double(width) / (2 * fromX), 0.0, scale);
        if (fromY)
            scale = std::clamp(double(height) / (2 * fromY), 0.0, scale);
        // Rounding down keeps the two corners from overlapping.
        toX = int32_t(fromX * scale);
        toY = int32_t(fromY * scale);
    }

    // Three columns and rows: what lies at the sides, and between them.
    struct Range {
        int32_t first, last;
    };
    // With first 0, last 99 and a side of 8 the ranges are 0 to 7, 8 to 91 and 92 to 99. Source
    // and destination are split alike, so equal indexes belong together.
    const auto split = [](int64_t first, int64_t last, int32_t side, Range(&ranges)[3]) {
        const auto range = [](int64_t from, int64_t to) { return Range{ZClampCoordinate(from), ZClampCoordinate(to)}; };
        ranges[0] = range(first, first + side - 1);
        ranges[1] = range(first + side, last - side);
        ranges[2] = range(last - side + 1, last);
    };
    Range fromColumns[3], fromRows[3], toColumns[3], toRows[3];
    split(part.left, part.right, fromX, fromColumns);
    split(part.top, part.bottom, fromY, fromRows);
    split(destination.left, destination.right, toX, toColumns);
    split(destination.top, destination.bottom, toY, toRows);
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            const bool isSide = column != 1;
            const bool isEnd = row != 1;
            // Without a side its range runs backwards, as from 0 to -1, and must not be drawn. The
            // middle then takes its place.
            if ((isSide && !toX) || (isEnd && !toY))
                continue;
            const ZRect from
                = {fromColumns[column].first, fromRows[row].first, fromColumns[column].last, fromRows[row].last};
            const ZRect to = {toColumns[column].first, toRows[row].first, toColumns[column].last, toRows[row].last};
            // Edges and center follow their fill modes; corners are never repeated, only copied or
            // stretched.
            if (!isSide || !isEnd)
                BlitByFillMode(to, source, from,
                    isSide      ? fillModes.leftAndRight
                        : isEnd ? fillModes.topAndBottom
                                : fillModes.center,
                    opacity, mode);
            else if (isCopied)
                BitBlt(to, source, from.TopLeft(), opacity, mode);
            else
                StretchBlt(to, source, from, opacity, mode);
        }
    }
    return scale;
}

// Empty when there is nothing to draw.
static ZRect FitRect(const ZRect& area, const ZRect& part, uint8_t fitFlags, ZSize size)
{
    const int64_t areaWidth = ExtentX(area);
    const int64_t areaHeight = ExtentY(area);
    // A negative width in size means that the part is the picture itself. Otherwise size gives the
    // proportions, and 100 pixels become an extent of 99.
    int64_t width = size.width < 0 ? ExtentX(part) : int64_t(size.width) - 1;
    int64_t height = size.width < 0 ? ExtentY(part) : int64_t(size.height) - 1;
    // Also keeps zeros out of the divisions below.
    if (width <= 0 || height <= 0 || areaWidth <= 0 || areaHeight <= 0)
        return {};
    if (width > areaWidth || height > areaHeight) {
        // Compares the proportions without dividing, in floating point because the product of two
        // extents can exceed 64 bits. For 200 by 100 in an area of 100 by 100, tall is 20000 and
        // wide 10000, so the width becomes 100 and the height 10000 / 200 = 50.
        const double tall = double(areaHeight) * double(width);
        const double wide = double(areaWidth) * double(height);
        if (tall < wide) {
            width = int64_t(tall / double(height));
            height = areaHeight;
        } else {
            height = int64_t(wide / double(width));
            width = areaWidth;
        }
    }
    // Filling changes the extent through the reference, so the rectangle built at the end sees it.
    // In the middle, an extent of 49 between 0 and 99 starts at (99 - 49 + 1) / 2 = 25 and ends at
    // 74, with 25 pixels free on both sides.
    const auto place = [](int64_t start, int64_t end, int64_t& extent, bool fill, bool atStart, bool atEnd) {
        if (fill)
            extent = end - start;
        return fill || atStart ? start : atEnd ? end - extent : start + (end - start - extent + 1) / 2;
    };
    const int64_t x
        = place(area.left, area.right, width, fitFlags & ZFit_FillWidth, fitFlags & ZFit_Left, fitFlags & ZFit_Right);
    const int64_t y
        = place(area.top, area.bottom, height, fitFlags & ZFit_FillHeight, fitFlags & ZFit_Top, fitFlags & ZFit_Bottom);
    return {int32_t(x), int32_t(y), int32_t(x + width), int32_t(y + height)};
}

static bool IsSameSize(const ZRect& a, const ZRect& b)
{
    return ExtentX(a) == ExtentX(b) && ExtentY(a) == ExtentY(b);
}

ZRect ZDrawer::BlitFitted(const ZRect& area, const ZBitmap& source, const ZRect& part, uint8_t fitFlags,
    uint8_t opacity, ZBlendMode mode, ZSize size)
{
    const ZRect destination = FitRect(area, part, fitFlags, size);
    if (!destination.IsEmpty()) {
        // Compared with the part and not with size: a part that stands for a larger picture is
        // stretched to that picture's place.
        if (IsSameSize(destination, part))
            BitBlt(destination, source, part.TopLeft(), opacity, mode);
        else
            StretchBlt(destination, source, part, opacity, mode);
    }
    return destination;
}

ZRect ZDrawer::BlitMaskFitted(const ZRect& area, const ZAlphaMask& mask, const ZRect& part, uint8_t fitFlags,
    ZColor color, ZBlendMode mode, ZSize size)
{
    const ZRect destination = FitRect(area, part, fitFlags, size);
    // AlphaMask can't scale, so a mask of another size is drawn as a coloured bitmap.
    if (!destination.IsEmpty()) {
        if (IsSameSize(destination, part))
            AlphaMask(destination, mask, part.TopLeft(), color, mode);
        else
            StretchBlt(destination, mask.GetColoredBitmap(color), part, 255, mode);
    }
    return destination;
}

// Reads the gradient's number as bits: 1 swaps the colours, 2 mirrors, 4 makes it horizontal. So 5
// is horizontal with swapped colours, and a new kind has to fit this pattern.
void ZDrawer::FillGradient(const ZRect& rect, ZColor first, ZColor second, ZGradient gradient, ZBlendMode mode)
{
    // Unsigned, so that a negative value is also above the last kind and draws nothing.
    const auto kind = uint32_t(gradient);
    if (kind > uint32_t(ZGradient::HorizontalDoubleInverted))
        return;
    const bool isInverted = kind & 1;
    const bool isDouble = kind & 2;
    const bool isHorizontal = kind & 4;
    if (isInverted)
        std::swap(first, second);
    const Direction direction = isHorizontal ? Direction::LeftToRight : Direction::TopToBottom;
    if (isDouble)
        FillMirroredGradient(rect, first, second, direction, mode);
    else
        FillRectangleGradient(rect, first, second, direction, mode);
}

void ZDrawer::FillMirroredGradient(const ZRect& rect, ZColor edge, ZColor center, Direction direction, ZBlendMode mode)
{
    if (rect.IsEmpty())
        return;
    const bool isVertical = direction == Direction::TopToBottom;
    // Pointers to members let the same steps split either the height or the width.
    const auto start = isVertical ? &ZRect::top : &ZRect::left;
    const auto end = isVertical ? &ZRect::bottom : &ZRect::right;
    // From 0 to 9 the middle is 4, and the halves are 0 to 4 and 5 to 9. The sum needs 64 bits.
    const auto middle = int32_t((int64_t(rect.*start) + rect.*end) / 2);
    ZRect half = rect;
    half.*end = middle;
    FillRectangleGradient(half, edge, center, direction, mode);
    // One row or column has no second half; corners in the wrong order would paint one outside.
    if (middle == rect.*end)
        return;
    half.*start = middle + 1;
    half.*end = rect.*end;
    FillRectangleGradient(half, center, edge, direction, mode);
}

// Starts from the saved clip and not from the current one, so a second call may choose an area
// outside the first. When the result is empty the drawer keeps its former clip, and the caller has
// to skip the drawing.
void ZClipScope::Set(const ZRect& rect, bool intersect)
{
    const ZRect clip = intersect ? rect.Intersected(m_saved) : rect;
    m_isEmpty = clip.IsEmpty();
    if (m_isEmpty)
        return;
    m_drawer.SetClipRect(clip);
    m_isChanged = true;
}

void ZClipScope::Restore()
{
    if (m_isChanged)
        m_drawer.SetClipRect(m_saved);
    // Makes a second call harmless, such as the destructor's after an explicit one.
    m_isChanged = false;
}
