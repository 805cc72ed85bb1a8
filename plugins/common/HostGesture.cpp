#include "common/HostGesture.h"

namespace common
{

void HostGesture::begin()
{
    stopTimer();

    if (! std::exchange (hasBegun, true))
        parameter.beginChangeGesture();
}

void HostGesture::end()
{
    if (hasBegun && WheelNotch::depth > 0)
        startTimer (500);
    else
        endNow();
}

void HostGesture::endNow()
{
    stopTimer();

    if (std::exchange (hasBegun, false))
        parameter.endChangeGesture();
}

} // namespace common
