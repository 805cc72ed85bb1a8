/*
 * Draws shapes as small pictures in three ways. The button icon is an alpha mask computed pixel by
 * pixel from coverage and cached for each shape. The menu preview and the step icon are bitmaps
 * drawn with a drawer, column by column: a fill for each sample, then one line over the collected
 * points. Both start from a fully transparent background in the line's own colour.
 */
#include "gui/editors/generator/shape_pictures.h"
#include "gui/raster/drawer_to_bitmap.h"
#include <cmath>
#include <map>

namespace {

// Icons have twice their design size, so that they stay sharp on a dense display.
constexpr int32_t Density = 2;
constexpr double HalfLineWidth = 0.6 * Density;
constexpr double FillCoverage = 64;

// How much of the pixel row lies between two heights.
double GetOverlap(int32_t row, double top, double bottom)
{
    // Row 3 with heights from 3.25 to 10 gives 4 - 3.25 = 0.75. The outer maximum turns rows
    // outside the span into 0.
    return std::max(0.0, std::min(row + 1.0, bottom) - std::max(double(row), top));
}

// The outline begins and ends at the level of 0.
ZAlphaMask DrawIcon(std::span<const float> values)
{
    ZAlphaMask mask(32 * Density, 22 * Density);
    mask.scaleDivisor = Density;
    const int32_t width = mask.GetWidth(), height = mask.GetHeight();
    // Half a line width is kept free at both ends, so the line is not cut off at the extremes:
    // with 44 rows, 1 lands at 1.2 and -1 at 42.8.
    const auto toY = [&](double value) { return HalfLineWidth + (1 - value) / 2 * (height - 2 * HalfLineWidth); };
    const double baseline = toY(0);
    const auto curveAt = [&](int32_t column) {
        const bool isInside = column > 0 && column < width - 1;
        // Of 64 columns, 1 to 62 run from the first sample to the last. Columns 0 and 63 give the
        // baseline, as do -1 and 64, which the loop asks for as neighbours.
        return isInside ? toY(values[size_t(column - 1) * (values.size() - 1) / size_t(width - 3)]) : baseline;
    };

    for (int32_t x = 0; x < width; ++x) {
        const double y = curveAt(x);
        // Spanning the neighbours' heights keeps the line unbroken where the curve jumps.
        const auto [top, bottom] = std::minmax({curveAt(x - 1), y, curveAt(x + 1)});
        for (int32_t row = 0; row < height; ++row) {
            const double fill = FillCoverage * GetOverlap(row, std::min(y, baseline), std::max(y, baseline));
            const double line = 255 * GetOverlap(row, top - HalfLineWidth, bottom + HalfLineWidth);
            // The larger value is used because the sum could reach 64 + 255 = 319, too much for a
            // byte.
            mask.GetRow(row)[x] = uint8_t(std::lround(std::max(fill, line)));
        }
    }
    return mask;
}

ZColor WithAlpha(ZColor color, int32_t alpha)
{
    color.alpha = uint8_t(alpha);
    return color;
}

// Black, unless the colour is dark itself.
ZColor GetFillColor(ZColor line)
{
    // A line of 100, 50, 0 gets the fill 255, 127, 0; black gets white; from a brightest channel
    // of 128 the fill is black.
    const int32_t brightest = std::max({line.red, line.green, line.blue});
    const auto raise = [&](int32_t level) {
        return uint8_t(brightest == 0 ? 255 : brightest < 128 ? level * 255 / brightest : 0);
    };
    return ZColor::Rgb(raise(line.red), raise(line.green), raise(line.blue), line.alpha);
}

}

const ZAlphaMask& GetShapeIcon(ZSignalShape shape)
{
    // Entries of a std::map stay in place when others are added, so references returned earlier
    // remain valid.
    static auto& icons = *new std::map<ZSignalShape, ZAlphaMask>;
    ZAlphaMask& icon = icons[shape];
    if (icon.IsEmpty())
        icon = DrawIcon(GetSignalShape(shape));
    return icon;
}

ZBitmap DrawShapePreview(ZDrawerStyle& style, ZSignalShape shape)
{
    const std::span<const float> cycle = GetSignalShape(shape);
    const ZColor color = style.GetStdColor(ZStdColor::Text);
    const int32_t width = style.ScaleX(60) | 1, height = style.ScaleY(40);
    ZBitmap preview(width, height | 1);
    preview.scalable = false;
    preview.Fill(WithAlpha(color, 0));
    ZDrawerToZBitmap drawer(&preview);

    const int32_t middle = preview.GetHeight() / 2;
    // With a height of 40 the bitmap has 41 rows and the middle is 20, so 1 lands on row 0 and -1
    // on row 40.
    const auto toY = [&](float value) { return middle - value * (height & ~1) / 2.0; };
    ZPointFArray outline{{0, toY(cycle.back())}};
    for (int32_t x = 0; x < width; ++x) {
        // Rounding can reach cycle.size() when the picture is more than twice as wide as the cycle
        // has samples; the remainder wraps that to sample 0.
        const double y = toY(cycle[size_t(std::lround(double(cycle.size()) / width * x)) % cycle.size()]);
        drawer.FillRectangle(
            {x, middle, x, int32_t(std::lround(y))}, WithAlpha(color, (color.alpha + 1) / 4), ZBlendMode::Overlay);
        outline.push_back({double(x), y});
    }
    outline.push_back({double(width), toY(cycle.front())});
    drawer.PolyLineF(outline, {WithAlpha(color, 255), 1, ZBlendMode::Overlay});
    return preview;
}

ZBitmap DrawStepShapeIcon(ZDrawerStyle& style, int32_t type)
{
    constexpr int32_t Size = 32, Bottom = Size - 1;
    const std::span<const float> values = GetStepShape(type).values;
    const ZColor color = style.GetStdColor(ZStdColor::Shape);
    ZBitmap icon(Size, Size);
    icon.Fill(WithAlpha(color, 0));
    ZDrawerToZBitmap drawer(&icon);

    ZPointFArray outline{{0, Bottom}};
    for (int32_t x = 0; x < Size; ++x) {
        // The stride is a whole number: 256 values give 8, so column 31 reads value 248. Fewer
        // than 32 values would give a stride of 0 and a flat picture.
        const double height = Bottom * values[values.size() / Size * size_t(x)];
        drawer.FillRectangle({x, Bottom - int32_t(height), x, Bottom}, GetFillColor(color), ZBlendMode::Overlay);
        outline.push_back({double(x), Bottom - height});
    }
    outline.push_back({Bottom, Bottom});
    drawer.PolyLineF(outline, {WithAlpha(color, 255), 1, ZBlendMode::Overlay});
    return icon;
}
