#pragma once
#include <cmath>

namespace qelt::lumen
{

/** A value that glides to its target. */
class Smoother
{
public:
    static constexpr double defaultTolerance = 0.00001;

    /** A step covers the share 2^(-seconds * rate) of the way: the higher the rate and the longer the step, the less
        it moves, and a step of 0 seconds jumps. So call it in steps of a fixed length. */
    void advance (double target, double seconds, double rate, double tolerance = defaultTolerance)
    {
        const double distance = target - current;
        current = std::abs (distance) > tolerance ? current + distance * std::exp2 (-seconds * rate) : target;
    }

    float getValue() const      { return float (current); }

    /** The rate at which a step of 50 ms covers this share of the way. */
    static double getRate (double share)        { return -20.0 * std::log2 (share); }

private:
    double current = 0.0;
};

} // namespace qelt::lumen
