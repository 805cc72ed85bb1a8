#pragma once
#include <cmath>
#include <numbers>
#include <utility>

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
        const double distance = getDistance (target);
        current = std::abs (distance) > tolerance ? current + distance * std::exp2 (-seconds * rate) : target;
    }

    /** Whether the next step moves the value, or `force` is set. */
    bool isMoving (double target, double tolerance = defaultTolerance)
    {
        return std::exchange (force, false) || std::abs (getDistance (target)) > tolerance;
    }

    float getValue() const      { return float (current); }

    /** The rate at which a step of 50 ms covers this share of the way. */
    static double getRate (double share)        { return -20.0 * std::log2 (share); }

    bool circular = false;      // the values are angles in radians, and take the short way round
    bool force = false;         // isMoving is true once more, for one more frame

private:
    double getDistance (double target) const
    {
        constexpr double turn = 2.0 * std::numbers::pi;
        const double distance = target - current;
        return circular ? distance + turn * std::floor (0.5 - distance / turn) : distance;
    }

    double current = 0.0;
};

} // namespace qelt::lumen
