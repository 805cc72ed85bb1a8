/*
 * Brings an envelope's data into the form that its curve relies on, and moves it to and from
 * settings. Loading replaces the points, then runs Tidy, and falls back to two points if none are
 * left. Tidy repairs the ranges, drops unusable points, limits the rest and sorts them.
 * GetPointSpan reads neighbours by index, so it counts on that order.
 */
#include "dsp/envelope_data.h"
#include "data/tree/settings_archive.h"
#include "foundation/merge_sort.h"
#include <cmath>

namespace {

// Keeps every coefficient of the curves finite.
constexpr double CoordinateLimit = 1e15;
constexpr int32_t MostGridCells = 1024;

// Never returns 0. Within the tolerance `left` wins, unless `right` alone is a point that goes
// first; so points at one position keep their order if the sort passes the earlier one as `left`.
int32_t ComparePoints(const ZEnvelopePoint& left, const ZEnvelopePoint& right)
{
    const double distance = left.x - right.x;
    if (std::abs(distance) > ZEnvelopeData::Tolerance)
        return distance > 0 ? 1 : -1;
    const auto goesFirst = [](const ZEnvelopePoint& point) {
        return (point.flags & ZEnvelopePoint::Placed) && (point.flags & ZEnvelopePoint::End);
    };
    return !goesFirst(left) && goesFirst(right) ? 1 : -1;
}

void Limit(double& value, double low, double high)
{
    // std::clamp would let NaN through. The 0 that replaces it lies within the limits of every
    // caller here.
    value = std::isnan(value) ? 0 : std::clamp(value, low, high);
}

void SerializePoint(const ZSettingsArchive& archive, ZEnvelopePoint& point)
{
    const ZEnvelopePoint standard;
    archive.Serialize("X", point.x, standard.x);
    archive.Serialize("Y", point.y, standard.y);
    archive.Serialize("Type", point.type, standard.type, ZEnvelopeCurveTypeNames);
    archive.Serialize("SmoothingType", point.smoothingType, standard.smoothingType, ZEnvelopeSmoothingTypeNames);
    archive.Serialize("Flags", point.flags, standard.flags);
    archive.Serialize("Curvature", point.curvature, standard.curvature);
    archive.Serialize("Setting", point.setting, standard.setting);
    archive.Serialize("Smoothing", point.smoothing, standard.smoothing);
}

} // namespace

ZEnvelopeRange ZEnvelopeData::GetPointSpan(int32_t index) const
{
    // An index out of range throws. For bells, or a lone point, the span reaches a fifth of the x
    // range to each side: 0.3..0.7 for a point at 0.5 in 0..1.
    const ZEnvelopePoint& point = points.at(index);
    double left = 0.2 * xRange.GetWidth();
    double right = left;
    if (mode != ZEnvelopeMode::Bells && points.size() > 1) {
        // An end point mirrors its one neighbour.
        const size_t before = index > 0 ? index - 1 : 1;
        const size_t after = size_t(index) + 1 < points.size() ? index + 1 : before;
        // Half distances make neighbouring spans meet without overlapping, so rounded corners
        // cannot run into each other. With points at 0, 0.4 and 1 the middle one gets 0.2 and 0.3,
        // thus 0.2..0.7, or 0.2..0.6 when symmetric.
        left = std::abs(point.x - points[before].x) / 2;
        right = std::abs(points[after].x - point.x) / 2;
        if (point.flags & ZEnvelopePoint::SymmetricSpan)
            left = right = std::min(left, right);
    }
    return {point.x - left, point.x + right};
}

void ZEnvelopeData::Tidy()
{
    // Comparisons with NaN are false, so NaN fails here just as infinity does.
    const auto isUsable = [](double value) { return std::abs(value) <= CoordinateLimit; };
    for (ZEnvelopeRange* range : {&xRange, &yRange})
        if (!isUsable(range->minimum) || !isUsable(range->maximum) || range->GetWidth() <= Tolerance)
            *range = {};
    for (int32_t* units : {&overrideUnitsX, &overrideUnitsY})
        *units = std::clamp(*units, 0, MostGridCells);

    // Must come before the sort: NaN as a position would compare as equal to every other. A bad
    // curvature, setting or smoothing does not cost the point; it is limited below.
    std::erase_if(points, [&](const ZEnvelopePoint& point) { return !isUsable(point.x) || !isUsable(point.y); });
    for (ZEnvelopePoint& point : points) {
        Limit(point.curvature, -1, 1);
        Limit(point.setting, -1, 1);
        Limit(point.smoothing, 0, 1);
    }
    ZMergeSort(points, ComparePoints);
}

void ZEnvelopeData::Serialize(const ZSettingsArchive& archive)
{
    const ZEnvelopeData standard;
    archive.Serialize("Assignable", assignable, standard.assignable);
    archive.Serialize("Mode", mode, standard.mode, ZEnvelopeModeNames);
    archive.Serialize("DrawingMode", drawingType, standard.drawingType, ZEnvelopeCurveTypeNames);
    // When a preset is loaded, these four keep the values that the data had before.
    if (!archive.IsPreset()) {
        archive.Serialize("SnapToGridX", snapToGridX, standard.snapToGridX);
        archive.Serialize("SnapToGridY", snapToGridY, standard.snapToGridY);
        archive.Serialize("OverrideUnitsX", overrideUnitsX, standard.overrideUnitsX);
        archive.Serialize("OverrideUnitsY", overrideUnitsY, standard.overrideUnitsY);
    }
    archive.Serialize("MinX", xRange.minimum, standard.xRange.minimum);
    archive.Serialize("MinY", yRange.minimum, standard.yRange.minimum);
    archive.Serialize("MaxX", xRange.maximum, standard.xRange.maximum);
    archive.Serialize("MaxY", yRange.maximum, standard.yRange.maximum);

    // "ENVPRESET" stands for the two default points. It is read, but never written.
    ZXmlItem& element = archive.GetElement();
    if (archive.IsStoring()) {
        // Loading ignores the Point items while this attribute is present, so a stored element
        // must not keep it.
        element.RemoveAttribute("ENVPRESET");
        archive.DropStored("Point");
        for (ZEnvelopePoint& point : points)
            SerializePoint(archive.For(element.AddSubItem("Point")), point);
        return;
    }
    // Edit hands over a copy that still holds the old points, and the loop below only appends.
    points.clear();
    if (!element.HasAttribute("ENVPRESET"))
        for (ZXmlItem& item : element.SubItems("Point"))
            SerializePoint(archive.For(item), points.emplace_back());
    // Goes before the check for points, since it may drop the last of them. It also repairs
    // xRange, which gives the two new points their positions.
    Tidy();
    if (points.empty())
        ResetToTwoPoints(0, 1);
}

void ZEnvelopeData::ResetToTwoPoints(double startValue, double endValue)
{
    // Only the first is Placed: the last must stay behind a point that is dragged up to it.
    points = {{xRange.minimum, startValue}, {xRange.maximum, endValue, 0}};
    // With DefaultFlags of 140 the first point ends up with 143 and the last with 142, so only the
    // first is sorted ahead of others at its position.
    for (ZEnvelopePoint& point : points)
        point.flags |= ZEnvelopePoint::End;
}
