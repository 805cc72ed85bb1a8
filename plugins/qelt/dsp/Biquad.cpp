/*
 * Computes digital second-order sections straight from a corner frequency and a q. The designs
 * hold no state: each divides its terms by the denominator's leading one and negates the feedback,
 * as the sum in Biquad::process expects. Frequencies beyond the usable range are answered first,
 * before any trigonometry. The q has to be above 0, since the designs divide by it.
 */
#include "qelt/dsp/Biquad.h"
#include "qelt/dsp/Decibels.h"
#include <numbers>

namespace qelt
{

using std::numbers::pi;

BiquadCoefficients BiquadCoefficients::makeLowPass (double frequency, double q)
{
    if (frequency >= 0.5)
        return {};

    const auto k = 1.0 / std::tan (pi * frequency);
    const auto norm = k / q + k * k + 1.0;
    return { 1.0 / norm, 2.0 / norm, 1.0 / norm,
             -2.0 * (1.0 - k * k) / norm, -(k * k - k / q + 1.0) / norm };
}

BiquadCoefficients BiquadCoefficients::makeHighPass (double frequency, double q)
{
    if (frequency > 0.5)
        return { 0.0, 0.0, 0.0, 0.0, 0.0 };

    const auto w = 2.0 * pi * frequency;
    const auto cosine = std::cos (w);
    const auto alpha = std::sin (w) / (2.0 * q);
    const auto norm = 1.0 + alpha;
    return { (1.0 + cosine) / 2.0 / norm, -(1.0 + cosine) / norm, (1.0 + cosine) / 2.0 / norm,
             2.0 * cosine / norm, -(1.0 - alpha) / norm };
}

BiquadCoefficients BiquadCoefficients::makeAllPass (double frequency, double q)
{
    if (frequency >= 0.5)
        return {};

    const auto w = 2.0 * pi * frequency;
    const auto cosine = std::cos (w);
    const auto alpha = std::sin (w) / (2.0 * q);
    const auto norm = 1.0 + alpha;
    // The numerator is the denominator in reverse order, which makes the magnitude 1 at every
    // frequency and leaves only a phase shift. A change to one side has to be mirrored on the
    // other.
    return { (1.0 - alpha) / norm, -2.0 * cosine / norm, 1.0,
             2.0 * cosine / norm, -(1.0 - alpha) / norm };
}

BiquadCoefficients BiquadCoefficients::makeLowShelf (double frequency, double gainDecibels, double q)
{
    if (frequency >= 0.5)
        return { decibelsToGain (gainDecibels), 0.0, 0.0, 0.0, 0.0 };

    // Half the gain in decibels, which is what the shelf has at its corner. The gain at 0 Hz is a
    // * a.
    const auto a = std::sqrt (decibelsToGain (gainDecibels));
    const auto w = 2.0 * pi * frequency;
    const auto cosine = std::cos (w);
    const auto slope = 2.0 * std::sqrt (a) * std::sin (w) / (2.0 * q);
    const auto norm = (a + 1.0) + (a - 1.0) * cosine + slope;
    return { a * ((a + 1.0) - (a - 1.0) * cosine + slope) / norm,
             2.0 * a * ((a - 1.0) - (a + 1.0) * cosine) / norm,
             a * ((a + 1.0) - (a - 1.0) * cosine - slope) / norm,
             2.0 * ((a - 1.0) + (a + 1.0) * cosine) / norm,
             -((a + 1.0) + (a - 1.0) * cosine - slope) / norm };
}

} // namespace qelt
