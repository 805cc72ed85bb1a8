#pragma once

namespace qelt
{

/** The static curve of the feed-forward compressor: unity, a polynomial knee, the power law of the ratio, and a tail
    for levels above about 5. Levels are linear. */
class GainComputer
{
public:
    GainComputer()      { setup (1.0, 0.5, 2.0, true); }

    /** The ratio counts in steps of 0.1 and up to 10.9. A knee of 1 is the hardest. With the knee rule the knee starts
        close to the threshold, without it at level 0. */
    void setup (double threshold, double knee, double ratio, bool kneeRule);

    double getGain (double level) const
    {
        if (level <= kneeStart || inverseRatio == 1.0)
            return 1.0;

        if (level < kneeEnd)
        {
            const auto b = level - kneeStart;
            return 1.0 + (k3 + k4 * b) * b * b * b / level;
        }

        if (level >= crossover)
            return level <= loudest ? 1.0 / (level + tailOffset) + tailGain : highestOutput / level;

        return scale * evaluate (level) / level;
    }

private:
    double evaluate (double x) const
    {
        const auto x2 = x * x, x4 = x2 * x2;
        return (row[0] + row[1] * x) + (row[2] + row[3] * x) * x2
                + ((row[4] + row[5] * x) + (row[6] + row[7] * x) * x2) * x4 + row[8] * x4 * x4;
    }

    double findCrossover() const;

    const double* row = nullptr;            // a row of gainCurveTable: the polynomial that approximates the power law
    double inverseRatio = 1.0, scale = 1.0;
    double kneeStart = 0.0, kneeEnd = 0.0, k3 = 0.0, k4 = 0.0;
    double crossover = 0.0, tailOffset = 0.0, tailGain = 0.0;
    double loudest = 0.0, highestOutput = 0.0;      // from this level on the output stays at its highest
};

/** The static curve of the feedback compressor, over the level of its output. */
class AnalyticCurve
{
public:
    AnalyticCurve()     { setup (1.0, 0.5, 2.0); }

    /** Shapes the curve so that its gain at the threshold equals that of the feed-forward curve. */
    void setup (double threshold, double knee, double ratio);

    double getGain (double outputLevel) const       { return getPoint (outputLevel).gain; }

    /** The gain at one level, and the curve's slope there. */
    struct Point { double gain, slope; };
    Point getPoint (double outputLevel) const;

private:
    void placeKnee (double halfWidth);

    double threshold = 1.0, logThreshold = 0.0, exponent = -1.0;
    double widthToStart = 1.0;              // how far the knee starts below the threshold, for a half width of 1
    double kneeStart = 0.0, kneeEnd = 0.0, k3 = 0.0, k4 = 0.0;
};

} // namespace qelt
