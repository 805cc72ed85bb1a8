#pragma once

#include "sorrelton/dsp/Stereo.h"

#include <cmath>
#include <numbers>

namespace sorrelton
{

/** The coefficient g of the one-pole low-pass s += (x - s) * g. It is the tangent of the usual smoothing factor. */
inline double onePoleCoefficient (double sampleRate, double cornerHz)
{
    return std::tan (1.0 / (1.0 + sampleRate / (2.0 * std::numbers::pi * cornerHz)));
}

enum class OnePole { lowPass, highPass, lowShelf, highShelf };

/** A first-order filter. A shelf adds the band below or above the corner once more, times the shelf amount. */
template <OnePole kind, typename Sample = double>
class OnePoleSection
{
public:
    /** New coefficients leave the state as it is. */
    void setup (double sampleRate, double cornerHz, double shelfAmount = 0.0)
    {
        coefficient = onePoleCoefficient (sampleRate, cornerHz);

        switch (kind)
        {
            case OnePole::lowPass:      break;
            case OnePole::highPass:     outputGain = 1.0 - coefficient; break;
            case OnePole::lowShelf:     outputGain = shelfAmount; break;
            case OnePole::highShelf:    outputGain = shelfAmount * (1.0 - coefficient); break;
        }
    }

    void reset()    { state = Sample(); }

    Sample process (Sample x)
    {
        // x minus the new state is (1 - coefficient) times the difference to the old one, which is known earlier.
        const Sample difference = x - state;
        state += difference * coefficient;

        switch (kind)
        {
            case OnePole::lowPass:      return state;
            case OnePole::highPass:     return difference * outputGain;
            case OnePole::lowShelf:     return x + state * outputGain;
            case OnePole::highShelf:    return x + difference * outputGain;
        }
    }

private:
    double coefficient = 0.0, outputGain = 0.0;
    Sample state {};
};

using LowPass   = OnePoleSection<OnePole::lowPass>;
using HighPass  = OnePoleSection<OnePole::highPass>;
using HighShelf = OnePoleSection<OnePole::highShelf>;

using StereoHighPass  = OnePoleSection<OnePole::highPass, Stereo>;
using StereoLowShelf  = OnePoleSection<OnePole::lowShelf, Stereo>;
using StereoHighShelf = OnePoleSection<OnePole::highShelf, Stereo>;

} // namespace sorrelton
