#pragma once
#include <juce_core/juce_core.h>
#include <vector>

namespace qelt
{

/** Runs frequency weightings that are written as small JavaScript programs: main(f) gives the gain in decibels at a
    frequency in hertz. A program finds the objects Lumen, S_Biquad and Math. */
struct SlopeCalculator
{
    /** Computes a result for every frequency. A program that fails, never ends, or wants too much memory ends with an
        error text and all results 0. The limits hold for the whole call. Results may be infinite or not a number, as
        the program gave them. */
    static bool evaluate (const std::vector<double>& frequencies, std::vector<double>& results,
                          double centreHz, double slopeDecibelsPerOctave,
                          const juce::String& program, juce::String& error);

    /** The program that computes a choice of the parameter fftWeighting; empty for the ten user choices. */
    static juce::String getBuiltInProgram (int weighting);
};

} // namespace qelt
