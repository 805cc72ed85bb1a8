/*
 * Checks the filter designs, the running filters and the Hermite curves against values that follow
 * from theory. Digital designs are judged by evaluating their transfer function at chosen
 * frequencies, analog ones through getResponse, and the running filters by feeding them samples.
 * Most designs are probed where the gain is known exactly: at 0 Hz, at the corner and at the top
 * of the range.
 */
#include "qelt/dsp/AnalogFilter.h"
#include "qelt/dsp/Decibels.h"
#include "qelt/dsp/HermiteCurve.h"
#include <gtest/gtest.h>
#include <numbers>

using namespace qelt;

namespace
{

double getMagnitude (const BiquadCoefficients& c, double frequency)
{
    // This is z^-1, one sample of delay, hence the negative angle. The feedback terms are
    // subtracted below because the coefficients are stored negated.
    const auto z = std::polar (1.0, -2.0 * std::numbers::pi * frequency);
    return std::abs ((c.b0 + c.b1 * z + c.b2 * z * z) / (1.0 - c.c1 * z - c.c2 * z * z));
}

} // namespace

TEST (Biquad, DesignsHaveTheirGains)
{
    const auto lowPass = BiquadCoefficients::makeLowPass (0.1, butterworthQ);
    const auto highPass = BiquadCoefficients::makeHighPass (0.1, butterworthQ);
    const auto allPass = BiquadCoefficients::makeAllPass (0.1, 0.5);
    const auto lowShelf = BiquadCoefficients::makeLowShelf (0.1, -6.0, 0.7);
    // The high pass needs 0.51 because its limit itself still goes through the normal design,
    // while the other three already switch over at 0.5.
    const BiquadCoefficients beyond[] = { BiquadCoefficients::makeLowPass (0.5, 0.7),
                                          BiquadCoefficients::makeHighPass (0.51, 0.7),
                                          BiquadCoefficients::makeAllPass (0.5, 0.7),
                                          BiquadCoefficients::makeLowShelf (0.5, -6.0, 0.7) };

    // The designs are held by reference, so they have to be named objects that outlive the table.
    // At the corner a low or high pass has a gain equal to its q, and the shelf has half its
    // decibels, -3 of -6.
    struct { const char* name; const BiquadCoefficients& design; double frequency, gain; } cases[] = {
        { "low pass, 0 Hz",         lowPass,    0.0,    1.0 },
        { "low pass, corner",       lowPass,    0.1,    butterworthQ },
        { "low pass, top",          lowPass,    0.5,    0.0 },
        { "high pass, 0 Hz",        highPass,   0.0,    0.0 },
        { "high pass, corner",      highPass,   0.1,    butterworthQ },
        { "high pass, top",         highPass,   0.5,    1.0 },
        { "all pass",               allPass,    0.13,   1.0 },
        { "low shelf, 0 Hz",        lowShelf,   0.0,    decibelsToGain (-6.0) },
        { "low shelf, corner",      lowShelf,   0.1,    decibelsToGain (-3.0) },
        { "low shelf, top",         lowShelf,   0.5,    1.0 },
        { "low pass too high",      beyond[0],  0.2,    1.0 },
        { "high pass too high",     beyond[1],  0.2,    0.0 },
        { "all pass too high",      beyond[2],  0.2,    1.0 },
        { "low shelf too high",     beyond[3],  0.2,    decibelsToGain (-6.0) },
    };
    for (const auto& c : cases)
        EXPECT_NEAR (getMagnitude (c.design, c.frequency), c.gain, 1.0e-12) << c.name;

    // At a quarter of the sample rate the tangent is 1, so norm = 2 + sqrt (2) = 3.4142. Then b0 =
    // 1 / 3.4142 = 0.2929 and c2 = -(2 - 1.4142) / 3.4142 = -0.1716.
    const auto quarter = BiquadCoefficients::makeLowPass (0.25, butterworthQ);
    EXPECT_NEAR (quarter.b0, 0.2928932188134524, 1.0e-15);
    EXPECT_NEAR (quarter.c2, -0.1715728752538099, 1.0e-15);
}

TEST (Biquad, TwoLanesGiveTheBitsOfTwoFilters)
{
    const auto design = BiquadCoefficients::makeLowShelf (0.01, -3.02, 0.7);
    Biquad<double> left (design), right (design);
    Biquad<S_Sample> both (design);

    for (int i = 0; i < 100; ++i)
    {
        // The two lanes get unrelated signals, so that swapped or mixed lanes would show up.
        const auto l = std::sin (i * 0.3), r = std::cos (i * i * 0.1);
        const auto output = both.process ({ l, r });
        // The comparison is exact, without a tolerance: both versions have to do the same
        // operations in the same order. Each process call advances the state, so it may run just
        // once per sample and filter.
        ASSERT_EQ (output[0], left.process (l));
        ASSERT_EQ (output[1], right.process (r));
    }
}

TEST (Biquad, SettledFiltersGoOnWithoutAStep)
{
    BiquadChain<double, 2> chain;
    chain[0].setCoefficients (BiquadCoefficients::makeLowShelf (0.01, -6.0, 0.7));
    chain[1].setCoefficients (BiquadCoefficients::makeLowPass (0.01, 0.7));
    // The first section settles at 0.5 and hands its output, about 0.25, to the second as its
    // constant input. From a cleared state, corners as low as 0.01 would give a long transient
    // instead.
    chain.settle (0.5);

    double samples[50];
    std::fill (std::begin (samples), std::end (samples), 0.5);
    chain.processBlock (samples, 50);

    for (const auto sample : samples)
        EXPECT_NEAR (sample, 0.5 * decibelsToGain (-6.0), 1.0e-12);
}

TEST (AnalogFilter, PrototypesHaveTheirGains)
{
    // The peak now lies at 1000 Hz, but getResponse takes rad/s, so the table probes it at 2000
    // pi.
    const auto movedPeak = AnalogBiquad::makePeak (4.0, 2.0).movedTo (1000.0);
    // The factors (s + 0.5) / (s + 2) and (s + 2) / (s + 0.5) are inverses. Their product has 1,
    // 2.5, 1 both above and below, so the gain is 1 at any w.
    const auto shelves = AnalogFirstOrder { 1.0, 0.5, 1.0, 2.0 } * AnalogFirstOrder { 1.0, 2.0, 1.0, 0.5 };

    // A shelf of gain 4 has sqrt (4) = 2 at its corner. The high shelf reaches its full gain only
    // towards infinity, for which 1.0e9 stands in.
    struct { const char* name; AnalogBiquad section; double w, gain; } cases[] = {
        { "low pass at its corner",     AnalogBiquad::makeLowPass (3.0),            1.0,    3.0 },
        { "high pass at its corner",    AnalogBiquad::makeHighPass (3.0),           1.0,    3.0 },
        { "band pass at its centre",    AnalogBiquad::makeBandPass (3.0),           1.0,    1.0 },
        { "peak",                       AnalogBiquad::makePeak (4.0, 2.0),          1.0,    4.0 },
        { "peak without quality",       AnalogBiquad::makePeak (4.0, 0.0),          1.0,    1.0 },
        { "low shelf",                  AnalogBiquad::makeLowShelf (4.0, 0.7),      0.0,    4.0 },
        { "low shelf, corner",          AnalogBiquad::makeLowShelf (4.0, 0.7),      1.0,    2.0 },
        { "low shelf without quality",  AnalogBiquad::makeLowShelf (4.0, 0.0),      9.0,    4.0 },
        { "high shelf",                 AnalogBiquad::makeHighShelf (4.0, 0.7),     1.0e9,  4.0 },
        { "high shelf, corner",         AnalogBiquad::makeHighShelf (4.0, 0.7),     1.0,    2.0 },
        { "moved peak",                 movedPeak,  2000.0 * std::numbers::pi,              4.0 },
        { "two first orders",           shelves,                                    3.7,    1.0 },
    };
    for (const auto& c : cases)
        EXPECT_NEAR (std::abs (c.section.getResponse (c.w)), c.gain, 1.0e-9) << c.name;

    EXPECT_EQ (AnalogBiquadCascade().getResponse (5.0), 1.0);
}

TEST (AnalogFilter, DigitalSectionsMeetTheAnalogOnesAtTheDesignFrequency)
{
    const auto analog = AnalogBiquad::makePeak (4.0, 2.0);
    // The design frequency 0.2 corresponds to 1 rad/s, the peak's centre, so the full gain of 4
    // has to appear there, without the shift that the bilinear transform has elsewhere.
    const auto digital = analog.toBiquad (0.2);
    EXPECT_NEAR (getMagnitude (digital, 0.0), 1.0, 1.0e-12);
    EXPECT_NEAR (getMagnitude (digital, 0.2), 4.0, 1.0e-12);

    const auto onePole = AnalogFirstOrder { 1.0, 0.5, 1.0, 2.0 }.toOnePole (0.2);
    const auto z = std::polar (1.0, -0.4 * std::numbers::pi);
    const std::complex<double> s (0.0, 1.0);
    // Here the complex values are subtracted before taking the magnitude, so the phase has to
    // agree too. The z above is z^-1 at 0.2, and s = j is the matching analog point.
    EXPECT_NEAR (std::abs ((onePole.b0 + onePole.b1 * z) / (1.0 - onePole.c1 * z) - (s + 0.5) / (s + 2.0)),
                 0.0, 1.0e-12);
}

TEST (AnalogFilter, ChebyshevPrototypeRipplesAboveOne)
{
    const auto prototype = makeChebyshevPrototype (4, 0.05);
    ASSERT_EQ (prototype.size(), 4u);

    double highest = 0.0, lowest = 2.0;
    // The pass band of the prototype ends at 1 rad/s. Within it the gain has to stay between 1 and
    // the ripple's top.
    for (double w = 0.0; w <= 1.0; w += 0.001)
    {
        highest = std::max (highest, std::abs (prototype.getResponse (w)));
        lowest = std::min (lowest, std::abs (prototype.getResponse (w)));
    }
    // The scan may step slightly past a ripple's peak, hence the wider tolerance.
    EXPECT_NEAR (gainToDecibels (highest), 0.05, 1.0e-4);
    EXPECT_NEAR (lowest, 1.0, 1.0e-9);
    // The Chebyshev polynomial of order 8 is 18817 at 2, and epsilon is 0.1076 for 0.05 dB. Their
    // product puts the gain 66.13 dB below the ripple's top, which itself lies 0.05 dB above 1.
    EXPECT_NEAR (gainToDecibels (std::abs (prototype.getResponse (2.0))), -66.08, 0.01);
    EXPECT_TRUE (makeChebyshevPrototype (0, 0.05).empty());
}

TEST (Hermite, FollowsACubic)
{
    const auto curve = [] (double x) { return x * x * x - 2.0 * x * x + 5.0; };
    const auto slope = [] (double x) { return 3.0 * x * x - 4.0 * x; };

    // Two values and two slopes determine a cubic, so the interpolation has to reproduce this one
    // everywhere: at the knots 0.5 and 3, between them, and at -1 and 4 outside.
    for (const auto x : { -1.0, 0.5, 1.2, 3.0, 4.0 })
        EXPECT_NEAR (interpolateHermite (0.5, curve (0.5), slope (0.5), 3.0, curve (3.0), slope (3.0), x),
                     curve (x), 1.0e-12);
}

TEST (HermiteCurve, SlopesFollowTheFlatterSideOfAStep)
{
    // The knots are 1 apart. For 0, 5, 6 the steps 5 and 1 are within a factor of ten, so the
    // middle slope is 6 / 2 = 3. For 0, 0, 100 the flat side wins and the middle slope is 0, which
    // keeps the curve from dipping before the step.
    const struct { std::vector<double> values, slopes; } cases[] = {
        { { 0, 1, 2 },      { 1, 1, 1 } },
        { { 0, 0, 100 },    { 0, 0, 100 } },
        { { 100, 0, 0 },    { -100, 0, 0 } },
        { { 0, 5, 6 },      { 5, 3, 1 } },
        { { 1 },            { 0 } },
        { {},               {} },
    };

    for (const auto& c : cases)
    {
        HermiteCurve curve;
        for (std::size_t i = 0; i < c.values.size(); ++i)
            curve.xs.push_back (double (i));
        curve.computeSlopes (c.values, curve.slopes);
        EXPECT_EQ (curve.slopes, c.slopes) << &c - cases;
    }
}

TEST (HermiteCurve, FindsTheNearestKnot)
{
    const HermiteCurve curve { { 0, 1, 2 }, {}, {} };
    // The point 1.5 is equally far from knots 1 and 2 and goes to the later one. Points beyond
    // either end stay at the end knot.
    for (const auto& [x, knot] : { std::pair (-1.0, 0u), { 1.4, 1u }, { 1.5, 2u }, { 9.0, 2u } })
        EXPECT_EQ (curve.nearestKnot (x, 0), knot) << x;
}
