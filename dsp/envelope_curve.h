#pragma once
#include "dsp/curve.h"
#include "dsp/envelope_data.h"

// The function that an envelope's points describe. Before the first point and after the last it keeps their values; at
// a jump it has the value to the right; without points it is 0.
class ZEnvelopeCurve {
public:
    // The data must be tidy.
    explicit ZEnvelopeCurve(const ZEnvelopeData& data = {});

    // At most ChunkSize positions, in any order, become their values.
    static constexpr int32_t ChunkSize = 256;
    void Transform(double* values, int32_t count) const;

private:
    // Holds from its start to that of the next. The function takes x - origin: in absolute positions the coefficients
    // of a narrow segment would cancel each other.
    struct Segment {
        double start;
        double origin;
        ZCurveFunction function;
    };

    void AddBells(const ZEnvelopeData& data);
    void AddSegments(const ZEnvelopeData& data);
    void Add(double start, double origin, const ZCurveFunction& function);

    std::vector<Segment> m_segments;
    std::vector<ZGaussianCurve> m_bells;
    ZEnvelopeRange m_extent;
};
