#pragma once

#include "SmallDsp.h"

namespace sorrelton
{

enum class OnePole { lowPass, highPass, lowShelf, highShelf };

/** A first-order filter. A shelf adds the band below or above the corner once more, times the shelf amount. */
template <OnePole kind>
class OnePoleSection
{
public:
    /** New coefficients leave the state as it is. */
    void setup (double sampleRate, double cornerHz, double newShelfAmount = 0.0)
    {
        coefficient = onePoleCoefficient (sampleRate, cornerHz);
        shelfAmount = newShelfAmount;
    }

    void reset()    { state = 0.0; }

    double process (double x)
    {
        state += (x - state) * coefficient;

        if constexpr (kind == OnePole::lowPass)
            return state;
        else if constexpr (kind == OnePole::highPass)
            return x - state;
        else if constexpr (kind == OnePole::lowShelf)
            return x + shelfAmount * state;
        else
            return x + shelfAmount * (x - state);
    }

private:
    double coefficient = 0.0, shelfAmount = 0.0, state = 0.0;
};

using LowPass   = OnePoleSection<OnePole::lowPass>;
using HighPass  = OnePoleSection<OnePole::highPass>;
using LowShelf  = OnePoleSection<OnePole::lowShelf>;
using HighShelf = OnePoleSection<OnePole::highShelf>;

} // namespace sorrelton
