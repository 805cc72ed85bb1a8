#pragma once
#include "qelt/dsp/Biquad.h"
#include "qelt/dsp/OnePole.h"
#include <complex>
#include <vector>

namespace qelt
{

/** A second-order section of an analog filter: H(s) = (c0 s^2 + c1 s + c2) / (c3 s^2 + c4 s + c5). The prototypes have
    their corner at 1 rad/s. */
struct AnalogBiquad
{
    double c0 = 0.0, c1 = 0.0, c2 = 1.0;
    double c3 = 0.0, c4 = 0.0, c5 = 1.0;

    static AnalogBiquad makeLowPass (double q);
    static AnalogBiquad makeHighPass (double q);
    static AnalogBiquad makeBandPass (double q);

    /** Gains are linear. With q <= 0 a peak and a high shelf are flat, and a low shelf is a plain gain. */
    static AnalogBiquad makePeak (double gain, double q);
    static AnalogBiquad makeLowShelf (double gain, double q);
    static AnalogBiquad makeHighShelf (double gain, double q);

    /** The section with its corner moved from 1 rad/s to a frequency. */
    AnalogBiquad movedTo (double hertz) const;

    /** The response at an angular frequency. */
    std::complex<double> getResponse (double w) const;

    /** Converts to a digital section whose corner lies at `frequency`, a fraction of the sample rate. */
    BiquadCoefficients toBiquad (double frequency) const;
};

/** A first-order section of an analog filter: H(s) = (c0 s + c1) / (c2 s + c3). */
struct AnalogFirstOrder
{
    double c0 = 0.0, c1 = 1.0;
    double c2 = 0.0, c3 = 1.0;

    /** Joins two first-order sections in series into one second-order section. */
    AnalogBiquad operator* (const AnalogFirstOrder& other) const;

    /** Converts to a digital section, like AnalogBiquad::toBiquad. */
    OnePoleCoefficients toOnePole (double frequency) const;
};

/** Analog sections in series. */
struct AnalogBiquadCascade : std::vector<AnalogBiquad>
{
    using std::vector<AnalogBiquad>::vector;

    /** The response at an angular frequency; 1 without any section. */
    std::complex<double> getResponse (double w) const;
};

/** A Chebyshev low pass of order 2 * sectionCount. Its gain is 1 at 0 Hz and ripples above 1. */
AnalogBiquadCascade makeChebyshevPrototype (int sectionCount, double rippleDecibels);

} // namespace qelt
