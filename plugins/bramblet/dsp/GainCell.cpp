/*
 * Fills the table from which a detector reads its smoothing weights, with one point for each step
 * of gain from 1/64 to 1 and one beyond, as getWeights() interpolates towards the next point even
 * at gain 1.
 */
#include "bramblet/dsp/GainCell.h"

namespace bramblet
{

void TimingCurves::setup (double sampleRate, const CellTiming& timing)
{
    const auto attackAtRestMs = timing.attackMs * 0.5 / 0.35;
    const auto attackAtMaxMs = timing.attackMs * 2.0 * 0.35;

    for (int i = 0; i < numSteps + 2; ++i)
    {
        // Counting up the bits of a double walks through the gains: 128 steps lead from 1/64 to
        // 1/32, the next 128 to 1/16.
        const auto gain = std::bit_cast<double> (std::bit_cast<uint64_t> (lowest) + i * stepLength);
        // The gain in dB below 1 as a part of 32 dB: a gain of 0.5 is 6.02 dB, which gives 0.19.
        const auto reduction = std::clamp (std::log (gain) * -8.685889638065037 / 32.0, 0.0, 1.0);

        const auto attackMs = timing.adaptiveAttack ? attackAtRestMs + (attackAtMaxMs - attackAtRestMs) * reduction
                                                    : timing.attackMs;
        const auto releaseMs = timing.releaseMs + (timing.releaseAtMaxMs - timing.releaseMs) * reduction;

        points[i].rising = (1.0 - std::cos (std::numbers::pi * decayCoefficient (attackMs, sampleRate))) * 0.5;
        points[i].falling = decayCoefficient (releaseMs, sampleRate);
    }
}

} // namespace bramblet
