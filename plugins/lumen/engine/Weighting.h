#pragma once
#include <span>

namespace qelt
{

/** The curves that a spectrum can be weighted with. */
enum class Weighting
{
    slope, kWeighting, iso226, velocity, placement, xCurve, nCurve, a, b, c, d, itu468,
    user1, user10 = user1 + 9       // 0 dB: only a slope program gives them a curve
};

/** What a choice of the parameter fftWeighting stands for. */
struct WeightingChoice
{
    static WeightingChoice fromParameter (int fftWeighting);

    Weighting weighting = Weighting::slope;
    double decibelsPerOctave = 0.0;
};

/** Computes a built-in curve in decibels; both spans have the same length. The centre and the slope matter to
    Weighting::slope only. */
void computeWeighting (Weighting, double centreHz, double decibelsPerOctave,
                       std::span<const double> frequencies, std::span<double> decibels);

} // namespace qelt
