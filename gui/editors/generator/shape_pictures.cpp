#include "gui/editors/generator/shape_pictures.h"
#include <cmath>
#include <map>

namespace {

// Pictures have twice their design size, so that they stay sharp on a dense display.
constexpr int32_t Density = 2;
constexpr double HalfLineWidth = 0.6 * Density;
constexpr double FillCoverage = 64;

// How much of the pixel row lies between two heights.
double GetOverlap(int32_t row, double top, double bottom)
{
    return std::max(0.0, std::min(row + 1.0, bottom) - std::max(double(row), top));
}

// The values run from lowest to 1; the outline begins and ends at the level of 0.
ZAlphaMask DrawCurve(std::span<const float> values, double lowest, ZSize size)
{
    ZAlphaMask mask(size.width * Density, size.height * Density);
    mask.scaleDivisor = Density;
    const int32_t width = mask.GetWidth(), height = mask.GetHeight();
    const auto toY
        = [&](double value) { return HalfLineWidth + (1 - value) / (1 - lowest) * (height - 2 * HalfLineWidth); };
    const double baseline = toY(0);
    const auto curveAt = [&](int32_t column) {
        const bool isInside = column > 0 && column < width - 1;
        return isInside ? toY(values[size_t(column - 1) * (values.size() - 1) / size_t(width - 3)]) : baseline;
    };

    for (int32_t x = 0; x < width; ++x) {
        const double y = curveAt(x);
        const auto [top, bottom] = std::minmax({curveAt(x - 1), y, curveAt(x + 1)});
        for (int32_t row = 0; row < height; ++row) {
            const double fill = FillCoverage * GetOverlap(row, std::min(y, baseline), std::max(y, baseline));
            const double line = 255 * GetOverlap(row, top - HalfLineWidth, bottom + HalfLineWidth);
            mask.GetRow(row)[x] = uint8_t(std::lround(std::max(fill, line)));
        }
    }
    return mask;
}

const ZAlphaMask& GetPicture(std::span<const float> values, double lowest, ZSize size)
{
    static auto& pictures = *new std::map<std::pair<const float*, int32_t>, ZAlphaMask>;
    ZAlphaMask& picture = pictures[{values.data(), size.width}];
    if (picture.IsEmpty())
        picture = DrawCurve(values, lowest, size);
    return picture;
}

}

const ZAlphaMask& GetShapeIcon(ZSignalShape shape)
{
    return GetPicture(GetSignalShape(shape), -1, {32, 22});
}

const ZAlphaMask& GetShapePreview(ZSignalShape shape)
{
    return GetPicture(GetSignalShape(shape), -1, {61, 41});
}

const ZAlphaMask& GetStepShapeIcon(int32_t type)
{
    return GetPicture(GetStepShape(type).values, 0, {32, 32});
}
