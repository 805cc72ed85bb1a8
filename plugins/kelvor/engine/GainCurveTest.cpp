/*
 * Checks the static curves of both compressors: gains in decibels at chosen levels, the power law
 * over the whole range of ratios, the rounding of the ratio, and where the knee starts.
 */
#include "kelvor/engine/GainCurve.h"
#include "qelt/dsp/Decibels.h"
#include <gtest/gtest.h>

using namespace qelt;

TEST (GainCurve, HasItsGains)
{
    GainComputer forward;
    forward.setup (decibelsToGain (-10.0), 0.5, 4.0, true);

    // Above the knee the gain is close to the plain ratio: at 0 dB, 10 dB over the threshold
    // become 2.5, a gain of -7.5 dB. The last two cases both come out at -2.582 dB.
    struct { double level, gain; } cases[] = {
        { -20.0, -0.085 }, { -10.0, -0.966 }, { -6.0, -2.843 }, { 0.0, -7.531 }, { 6.0, -11.966 }, { 20.0, -22.810 },
        { 30.0, -32.582 }, { 100.0, -102.582 }      // the output no longer rises, nor falls
    };
    for (const auto& c : cases)
        EXPECT_NEAR (gainToDecibels (forward.getGain (decibelsToGain (c.level))), c.gain, 5.0e-4) << c.level;

    EXPECT_EQ (forward.getGain (0.0), 1.0);
}

// Every row of the table, at levels that reach the polynomial, its end and the tail: the gain follows the ratio.
TEST (GainCurve, FollowsEveryRatio)
{
    for (int tenths = 11; tenths <= 109; ++tenths)
    {
        GainComputer forward;
        AnalyticCurve back;
        const auto ratio = tenths / 10.0;
        forward.setup (1.0, 1.0, ratio, true);
        back.setup (1.0, 1.0, ratio);

        for (const auto level : { 1.5, 3.0, 5.0, 7.0 })
        {
            const auto output = std::pow (level, 1.0 / ratio);
            EXPECT_NEAR (forward.getGain (level) * level / output, 1.0, 0.02) << ratio << ":1 at " << level;
            // The feedback curve reads the output, and output^(1 - ratio) times the level gives
            // the output again, so only rounding remains. The forward curve approximates by
            // polynomial and gets 2 %.
            EXPECT_NEAR (back.getGain (output) * level / output, 1.0, 1.0e-9) << ratio << ":1 at " << level;
        }
    }
}

TEST (GainCurve, CountsTheRatioInTenths)
{
    const auto getGain = [] (double ratio)
    {
        GainComputer curve;
        curve.setup (0.1, 0.5, ratio, true);
        return curve.getGain (1.0);
    };

    EXPECT_EQ (getGain (3.95), getGain (3.9));
    // Just under 41 tenths, plus the 1.0e-6 in setup, still truncates to 41.
    EXPECT_EQ (getGain (4.1 - 1.0e-9), getGain (4.1));      // as it comes back from a host's float
    EXPECT_LT (getGain (4.1), getGain (4.0));
    EXPECT_EQ (getGain (12.0), getGain (10.9));
    // 10.5 tenths truncate to 10, which is 1:1 and leaves the gain at exactly 1.
    EXPECT_EQ (getGain (1.05), 1.0);
}

TEST (GainCurve, KneeRuleSetsTheStartOfTheKnee)
{
    GainComputer curve;
    curve.setup (0.1, 1.0, 4.0, true);
    // The half width is 0.005 here, which puts the start of the knee at about 0.0856, between
    // these two levels.
    EXPECT_EQ (curve.getGain (0.0855), 1.0);
    EXPECT_LT (curve.getGain (0.0862), 1.0);

    curve.setup (0.1, 1.0, 4.0, false);
    EXPECT_NE (curve.getGain (0.05), 1.0);
}
