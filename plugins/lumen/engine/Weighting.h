#pragma once

namespace qelt
{

/** The curves that a spectrum can be weighted with. */
enum class Weighting
{
    slope, kWeighting, iso226, velocity, placement, xCurve, nCurve, a, b, c, d, itu468,
    user1, user10 = user1 + 9       // only a slope program gives them a curve
};

/** What a choice of the parameter fftWeighting stands for. */
struct WeightingChoice
{
    static WeightingChoice fromParameter (int fftWeighting);

    Weighting weighting = Weighting::slope;
    double decibelsPerOctave = 0.0;
};

/** A built-in curve in decibels at a frequency in hertz, which is above 0. User curves are 0 dB, and so is a slope: it has
    a function of its own. */
double getWeighting (Weighting, double frequencyHz);
double getSlopeWeighting (double decibelsPerOctave, double centreHz, double frequencyHz);

} // namespace qelt
