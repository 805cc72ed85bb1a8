#pragma once
#include "foundation/text/keyword_table.h"
#include <vector>

class ZSettingsArchive;

// How the curve runs from a point to the next. The repeating types come 64 curvature² times.
enum class ZEnvelopeCurveType : int32_t {
    Quadratic,
    Quartic,
    Power,
    Free, // A Bézier curve whose control point the curvature and the setting move.
    DoubleQuartic, // Two halves that bend in opposite directions.
    DoublePower,
    SmoothFlat, // A cubic that is level at both points.
    SmoothThrough, // A cubic that follows the neighbouring points and never overshoots.
    Stairs,
    Pulses,
    Saw,
    Triangles,
    Sines,
};
inline constexpr const char* ZEnvelopeCurveTypeWords[] = {"Mode 1", "Mode 2", "Mode 3", "Free 1", "Double 1",
    "Double 2", "Smooth 1", "Smooth 2", "Stairs", "Pulses", "Saw", "Triangles", "Sines"};
inline constexpr ZKeywordTable ZEnvelopeCurveTypeNames(ZEnvelopeCurveTypeWords);

// How the corner at a point is rounded.
enum class ZEnvelopeSmoothingType : int32_t {
    TowardsPoint, // A Bézier curve with the point as its control point.
    AlongSlopes, // A cubic that takes up the slopes of the curves on both sides.
};
inline constexpr const char* ZEnvelopeSmoothingTypeWords[] = {"Mode 1", "Mode 2"};
inline constexpr ZKeywordTable ZEnvelopeSmoothingTypeNames(ZEnvelopeSmoothingTypeWords);

enum class ZEnvelopeMode : int32_t {
    Normal,
    Drawing, // The same curve; the editor draws instead of moving points.
    Bells, // A straight line from the first point to the last, and on it a bell for each point between.
};
inline constexpr const char* ZEnvelopeModeWords[] = {"Normal", "Drawing", "Bells"};
inline constexpr ZKeywordTable ZEnvelopeModeNames(ZEnvelopeModeWords);

struct ZEnvelopePoint {
    // Stored as a number. A point with both Placed and End goes before others at the same position.
    enum Flag : int32_t { Placed = 1, End = 2, SymmetricSpan = 8, WholeItemCount = 128, DefaultFlags = 140 };

    ZEnvelopePoint() = default;
    ZEnvelopePoint(double x, double y)
        : x(x)
        , y(y)
        , flags(DefaultFlags | Placed)
    {
    }
    ZEnvelopePoint(double x, double y, double curvature)
        : x(x)
        , y(y)
        , curvature(curvature)
    {
    }
    bool operator==(const ZEnvelopePoint&) const = default;

    double x = 0;
    double y = 0;
    int32_t flags = DefaultFlags;
    // Type, curvature (-1..1) and setting (-1..1) shape the curve to the next point. For a bell the setting is its
    // width.
    ZEnvelopeCurveType type = ZEnvelopeCurveType::Quartic;
    double curvature = 0;
    double setting = 0;
    // The share of the point's span that is rounded, 0..1.
    double smoothing = 0;
    ZEnvelopeSmoothingType smoothingType = ZEnvelopeSmoothingType::TowardsPoint;
};

struct ZEnvelopeRange {
    double GetWidth() const { return maximum - minimum; }
    bool operator==(const ZEnvelopeRange&) const = default;

    double minimum = 0;
    double maximum = 1;
};

// All that an envelope stores, as a plain value: a copy is a snapshot.
struct ZEnvelopeData {
    // Positions that differ by no more than this are the same. Two points at one position make a jump.
    static constexpr double Tolerance = 1e-10;

    // The stretch of x that belongs to a point: halfway to its neighbours, or the smaller of those on both sides.
    ZEnvelopeRange GetPointSpan(int32_t index) const;
    // Sorts the points, limits their settings, drops those that are no numbers and resets ranges that are empty.
    void Tidy();
    // An element without points loads as the line from 0 to 1. A preset holds neither snapping nor units.
    void Serialize(const ZSettingsArchive& archive);
    void ResetToTwoPoints(double startValue, double endValue);
    bool operator==(const ZEnvelopeData&) const = default;

    std::vector<ZEnvelopePoint> points;
    ZEnvelopeRange xRange, yRange;
    ZEnvelopeMode mode = ZEnvelopeMode::Normal;
    bool assignable = false;

    // For the editor: the type of the points that it draws, snapping, and the number of grid cells (0: its own).
    ZEnvelopeCurveType drawingType = ZEnvelopeCurveType::Quartic;
    bool snapToGridX = false, snapToGridY = false;
    int32_t overrideUnitsX = 0, overrideUnitsY = 0;
};
