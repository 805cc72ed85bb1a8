#pragma once

namespace quoin
{

/** A setting that moves to each new value in a straight line, since a step would click. */
class Glide
{
public:
    /** Arrives after this many samples, or at once with 0. */
    void setTarget (double newTarget, int samples)
    {
        if (samples > 0 && newTarget == target)
            return;     // it may be on its way there

        target = newTarget;
        samplesLeft = samples;

        if (samples > 0)
            step = (target - value) / samples;
        else
            value = target;
    }

    bool isMoving() const    { return samplesLeft > 0; }

    double next()
    {
        if (samplesLeft > 0)
            value = --samplesLeft > 0 ? value + step : target;

        return value;
    }

private:
    double value = 0.0, target = 0.0, step = 0.0;
    int samplesLeft = 0;
};

} // namespace quoin
