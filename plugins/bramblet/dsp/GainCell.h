#pragma once
#include "bramblet/dsp/Colour.h"
#include "sorrelton/dsp/BiquadSection.h"

#include <array>
#include <bit>

namespace bramblet
{

/** How fast a cell's detector follows its input. */
struct CellTiming
{
    double attackMs, releaseMs;
    double releaseAtMaxMs;  // the release time at 32 dB of gain reduction and more
    bool adaptiveAttack;    // the attack time also depends on the gain reduction
};

/** A detector's smoothing weights for a timing, tabulated over the cell's gain. */
class TimingCurves
{
public:
    void setup (double sampleRate, const CellTiming&);

    double getWeight (bool rising, double gain) const
    {
        // In this order, min and max turn a NaN into 1.
        const auto bounded = std::max (lowest, std::min (1.0, gain * 0.6));
        const auto position = std::bit_cast<uint64_t> (bounded) - std::bit_cast<uint64_t> (lowest);
        const auto* const point = (rising ? attack : release).data() + (position >> stepBits);
        const auto fraction
            = static_cast<double> (static_cast<int64_t> (position & (stepLength - 1))) * (1.0 / stepLength);
        return point[0] + (point[1] - point[0]) * fraction;
    }

private:
    // 128 steps for each halving of the gain, so that the bits of a floating-point number serve as the index.
    static constexpr double lowest = 1.0 / 64.0;
    static constexpr int stepBits = 52 - 7;
    static constexpr uint64_t stepLength = uint64_t (1) << stepBits;
    static constexpr int numSteps = 6 * 128;

    std::array<double, numSteps + 2> attack, release;
};

/** One compressor stage: a variable gain, and the detector that drives it with the stage's own last output. */
class GainCell
{
public:
    void setup (double sampleRate)
    {
        detectorFilter.coefficients
            = sorrelton::BiquadCoefficients::lowPass (sampleRate, std::min (20000.0, 0.49 * sampleRate), 0.75);
    }

    /** Runs the detector and returns the drive for apply(): 0.67 at rest, more for a louder feedback signal. */
    double detect (double feedback, const TimingCurves& timing)
    {
        const auto level = detectorFilter.process (std::abs (feedback));
        envelope = level + (envelope - level) * timing.getWeight (level > envelope, gainRatio);
        return std::clamp (0.67 + envelope * 1280.0, 0.67, 2000.0);
    }

    /** Applies the variable gain, which is about 1 / drive, to a sample. */
    double apply (double x, double drive)
    {
        const auto bias = std::clamp (0.14 * previousOutput, -19.5, 19.5) + 0.1;
        auto gain = 1.0 / drive + bias / std::sqrt (x * x + 179.0);

        // A soft bend towards 0: ln (1 + e^(gain * sharpness)) / sharpness. Further up it changes nothing, but
        // would overflow.
        if (gain * curveSharpness < 40.0)
            gain = std::log1p (std::exp (gain * curveSharpness)) / curveSharpness;

        gainRatio = std::abs (x) > 1.0e-9 ? gain : 2.325581395;
        previousOutput = gain * x;
        return previousOutput;
    }

private:
    static constexpr double curveSharpness = 464.0;

    sorrelton::BiquadSection detectorFilter;
    double envelope = 0.0, previousOutput = 0.0, gainRatio = 1.0;
};

} // namespace bramblet
