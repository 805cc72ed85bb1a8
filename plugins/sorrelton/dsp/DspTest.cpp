/*
 * Checks the clipper at single points, and feeds the meter held levels, each run going on from the
 * reading that the last one left.
 */
#include "MeterFollower.h"
#include "SoftClip.h"

#include <gtest/gtest.h>

using namespace sorrelton;

TEST (SoftClip, IsOddAndBounded)
{
    EXPECT_NEAR (softClip (0.001), 0.0010042698, 1e-10);
    EXPECT_NEAR (softClip (1.0), 0.76184, 1e-5);
    EXPECT_NEAR (softClip (-2.0), -0.96372, 1e-5);
    EXPECT_NEAR (softClip (100.0), 1.00674, 1e-5);
}

TEST (MeterFollower, SettlesAtItsInputWithTheGivenTimes)
{
    MeterFollower follower;
    follower.setup (44100, BiquadCoefficients::lowPassOfBandwidth (44100, 40, 2), 1, 300);

    double reading = 0.0;
    const auto run = [&] (double input, int milliseconds)
    {
        for (int i = 0; i < 441 * milliseconds / 10; ++i)
            reading = follower.process (input);
        return reading;
    };

    EXPECT_NEAR (run (0.635, 3000), 0.635, 1e-6);
    // The fall itself takes 1 ms, so what is still missing here is mostly the lag of the 40 Hz
    // low-pass.
    EXPECT_NEAR (run (0.3175, 10), 0.371, 0.002);
    EXPECT_NEAR (run (0.3175, 990), 0.3175, 1e-4);
    // After 100 of the 300 ms, 0.01^(1/3) or 21.5 % of the step of 0.3175 is left, which makes
    // 0.567. The low-pass delays that to 0.56.
    EXPECT_NEAR (run (0.635, 100), 0.56, 0.005);
    EXPECT_NEAR (run (0.635, 200), 0.6315, 0.001);
}
