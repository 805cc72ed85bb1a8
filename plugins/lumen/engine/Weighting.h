#pragma once

namespace qelt
{

/** A curve that a spectrum can be weighted with. */
struct Weighting
{
    enum class Kind
    {
        slope, kWeighting, iso226, velocity, placement, xCurve, nCurve, a, b, c, d, itu468,
        user1, user10 = user1 + 9       // only a slope program gives them a curve
    };

    /** What a choice of the parameter fftWeighting stands for. */
    static Weighting fromParameter (int fftWeighting);

    /** The built-in curve at a frequency above 0. */
    double getDecibels (double frequencyHz) const;

    bool operator== (const Weighting&) const = default;

    Kind kind = Kind::slope;
    double decibelsPerOctave = 0.0;     // of a slope
    double centreHz = 1000.0;           // where a slope has 0 dB
};

} // namespace qelt
