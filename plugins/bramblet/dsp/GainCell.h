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

    struct Weights { double rising, falling; };

    Weights getWeights (double gain) const
    {
        // In this order, min and max turn a NaN into 1.
        const auto bounded = std::max (lowest, std::min (1.0, gain * 0.6));
        const auto position = std::bit_cast<uint64_t> (bounded) - std::bit_cast<uint64_t> (lowest);
        const auto* const point = points + (position >> stepBits);
        const auto fraction
            = static_cast<double> (static_cast<int64_t> (position & (stepLength - 1))) * (1.0 / stepLength);
        return { point[0].rising + (point[1].rising - point[0].rising) * fraction,
                 point[0].falling + (point[1].falling - point[0].falling) * fraction };
    }

private:
    // 128 steps for each halving of the gain, so that the bits of a floating-point number serve as the index.
    static constexpr double lowest = 1.0 / 64.0;
    static constexpr int stepBits = 52 - 7;
    static constexpr uint64_t stepLength = uint64_t (1) << stepBits;
    static constexpr int numSteps = 6 * 128;

    Weights points[numSteps + 2];
};

/** Two compressor stages side by side, one on each path. A cell is a variable gain, and a detector that drives it with
    the cell's last output. */
class GainCells
{
public:
    void setup (double sampleRate)
    {
        detectorFilter.coefficients
            = sorrelton::BiquadCoefficients::lowPass (sampleRate, std::min (20000.0, 0.49 * sampleRate), 0.75);
    }

    /** Compresses a sample of path A and of path B. A detector hears both channels of its feedback. */
    void process (Stereo& a, Stereo& b, Stereo feedbackA, Stereo feedbackB, const TimingCurves (&timing)[2])
    {
        const auto inverseDrives = 1.0 / detect (0.5 * sumsOf (feedbackA, feedbackB), timing);
        const auto gainA = getGain (a, previousA, inverseDrives[0]), gainB = getGain (b, previousB, inverseDrives[1]);
        const auto isSound = abs (leftOf (a, b)) > 1.0e-9;
        gainRatios = isSound ? leftOf (gainA, gainB) : Stereo { 2.325581395, 2.325581395 };

        previousA = a *= gainA;
        previousB = b *= gainB;
    }

private:
    /** Runs the detectors of A and B, and returns the drives: 0.67 at rest, more for a louder feedback. */
    Stereo detect (Stereo feedback, const TimingCurves (&timing)[2])
    {
        const auto level = detectorFilter.process (abs (feedback));
        const auto a = timing[0].getWeights (gainRatios[0]), b = timing[1].getWeights (gainRatios[1]);
        const auto weights = level > envelope ? Stereo { a.rising, b.rising } : Stereo { a.falling, b.falling };
        envelope = level + (envelope - level) * weights;
        return clamp (0.67 + envelope * 1280.0, 0.67, 2000.0);
    }

    /** The variable gain, which is about 1 / drive. */
    static Stereo getGain (Stereo x, Stereo previousOutput, double inverseDrive)
    {
        const auto bias = clamp (0.14 * previousOutput, -19.5, 19.5) + 0.1;
        auto gain = inverseDrive + bias / sqrt (x * x + 179.0);

        // A soft bend towards 0: ln (1 + e^(gain * sharpness)) / sharpness. Further up it changes nothing, but
        // would overflow.
        const auto bends = gain * curveSharpness < 40.0;
        if (_mm_movemask_pd ((Stereo) bends) != 0)
            for (int channel = 0; channel < 2; ++channel)
                if (bends[channel])
                    gain[channel] = std::log1p (std::exp (gain[channel] * curveSharpness)) / curveSharpness;

        return gain;
    }

    static constexpr double curveSharpness = 464.0;

    Stereo previousA {}, previousB {};

    // Of A and B, in place of two channels.
    sorrelton::BiquadSection<Stereo> detectorFilter;
    Stereo envelope {}, gainRatios { 1.0, 1.0 };
};

} // namespace bramblet
