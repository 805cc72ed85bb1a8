/*
 * Turns analog filter prototypes into digital coefficients. A section comes from a factory or from
 * two multiplied first-order sections, with its corner at 1 rad/s. toBiquad and toOnePole then map
 * it to a fraction of the sample rate by the bilinear transform, while movedTo shifts it to hertz
 * for reading the analog response. Only an unmoved prototype suits the conversion, which takes 1
 * rad/s as the corner.
 */
#include "qelt/dsp/AnalogFilter.h"
#include <numbers>

namespace qelt
{

using std::numbers::pi;

// The bilinear transform's factor that puts 1 rad/s on a frequency; 0 from half the sample rate on.
static double getPrewarp (double frequency)
{
    // On the unit circle s = k (1 - 1/z) / (1 + 1/z) becomes j k tan (pi f), so this k yields s =
    // j at f. At 0.25 it is 1.
    return frequency < 0.5 ? 1.0 / std::tan (pi * frequency) : 0.0;
}

AnalogBiquad AnalogBiquad::makeLowPass (double q)       { return { 0.0, 0.0, 1.0, 1.0, 1.0 / q, 1.0 }; }
AnalogBiquad AnalogBiquad::makeHighPass (double q)      { return { 1.0, 0.0, 0.0, 1.0, 1.0 / q, 1.0 }; }
AnalogBiquad AnalogBiquad::makeBandPass (double q)      { return { 0.0, 1.0 / q, 0.0, 1.0, 1.0 / q, 1.0 }; }

AnalogBiquad AnalogBiquad::makePeak (double gain, double q)
{
    if (! (q > 0.0))
        return {};

    const auto a = std::sqrt (gain);
    // At s = j the outer terms cancel, and a / q over 1 / (a q) leaves a * a, the gain. With gain
    // 4 and q 2 that is 1 / 0.25.
    return { 1.0, a / q, 1.0, 1.0, 1.0 / (a * q), 1.0 };
}

AnalogBiquad AnalogBiquad::makeLowShelf (double gain, double q)
{
    if (! (q > 0.0))
        return { 0.0, 0.0, gain, 0.0, 0.0, 1.0 };

    const auto a = std::sqrt (gain);
    return { a, a * std::sqrt (a) / q, a * a, a, std::sqrt (a) / q, 1.0 };
}

AnalogBiquad AnalogBiquad::makeHighShelf (double gain, double q)
{
    if (! (q > 0.0))
        return {};

    const auto a = std::sqrt (gain);
    return { a * a, a * std::sqrt (a) / q, a, 1.0, std::sqrt (a) / q, a };
}

AnalogBiquad AnalogBiquad::movedTo (double hertz) const
{
    const auto w = 2.0 * pi * hertz;
    return { c0 / (w * w), c1 / w, c2, c3 / (w * w), c4 / w, c5 };
}

std::complex<double> AnalogBiquad::getResponse (double w) const
{
    return std::complex (c2 - c0 * w * w, c1 * w) / std::complex (c5 - c3 * w * w, c4 * w);
}

BiquadCoefficients AnalogBiquad::toBiquad (double frequency) const
{
    const auto k = getPrewarp (frequency);
    const auto norm = k * k * c3 + k * c4 + c5;
    return { (k * k * c0 + k * c1 + c2) / norm, 2.0 * (c2 - k * k * c0) / norm, (k * k * c0 - k * c1 + c2) / norm,
             -2.0 * (c5 - k * k * c3) / norm, -(k * k * c3 - k * c4 + c5) / norm };
}

AnalogBiquad AnalogFirstOrder::operator* (const AnalogFirstOrder& other) const
{
    return { c0 * other.c0, c0 * other.c1 + c1 * other.c0, c1 * other.c1,
             c2 * other.c2, c2 * other.c3 + c3 * other.c2, c3 * other.c3 };
}

OnePoleCoefficients AnalogFirstOrder::toOnePole (double frequency) const
{
    const auto k = getPrewarp (frequency);
    const auto norm = c3 + k * c2;

    return { (c1 + k * c0) / norm, (c1 - k * c0) / norm, -(c3 - k * c2) / norm };
}

std::complex<double> AnalogBiquadCascade::getResponse (double w) const
{
    std::complex<double> response = 1.0;

    for (const auto& section : *this)
        response *= section.getResponse (w);

    return response;
}

AnalogBiquadCascade makeChebyshevPrototype (int sectionCount, double rippleDecibels)
{
    AnalogBiquadCascade sections;
    const auto order = 2.0 * sectionCount;
    const auto epsilon = std::sqrt (std::pow (10.0, rippleDecibels / 10.0) - 1.0);
    const auto v = std::asinh (1.0 / epsilon) / order;

    for (int k = 1; k <= sectionCount; ++k)
    {
        const auto theta = (2 * k - 1) * pi / (2.0 * order);
        const auto sigma = -std::sin (theta) * std::sinh (v);
        const auto omega = std::cos (theta) * std::cosh (v);
        const auto p = sigma * sigma + omega * omega;
        // The pole pair sigma +- j omega gives s^2 - 2 sigma s + p. With p on top as well, each
        // section has gain 1 at 0 Hz, which is a low point of the ripple at an even order.
        sections.push_back ({ 0.0, 0.0, p, 1.0, -2.0 * sigma, p });
    }

    return sections;
}

} // namespace qelt
