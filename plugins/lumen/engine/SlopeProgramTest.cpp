/*
 * Checks frequency weightings from three sides: the built-in curves against reference values, the
 * built-in programs against those curves, and programs written here against expected results and
 * error texts. The local evaluate runs one program with a centre of 1000 Hz and hands back all
 * that the call produced. The cases in the tables stand alone, except in the WeightingCurve test,
 * whose steps run on one object, so that their order matters.
 */
#include "lumen/engine/SlopeProgram.h"
#include "lumen/engine/WeightingCurve.h"
#include <gtest/gtest.h>
#include <cmath>

using namespace qelt;

namespace
{

struct Outcome
{
    bool succeeded;
    std::vector<double> results;
    juce::String error;
};

Outcome evaluate (const juce::String& program, std::vector<double> frequencies = { 1000.0 }, double slope = 0.0)
{
    // Two results of 77 are put in beforehand, so that a call which does not resize or overwrite
    // them shows up.
    Outcome outcome { false, { 77.0, 77.0 }, {} };
    outcome.succeeded = SlopeCalculator::evaluate (frequencies, outcome.results, 1000.0, slope, program, outcome.error);
    return outcome;
}

} // namespace

TEST (Weighting, HasItsReferenceValues)
{
    // A slope of 3 dB per octave around 1000 Hz gives 3 * log2 (0.1) = -9.966 at 100 Hz and 3 *
    // log2 (6.3) = 7.966 at 6300 Hz.
    struct { const char* name; int choice; double at100, at1000, at6300; } cases[] = {
        { "slope of 3 dB",  4,      -9.966, 0.0,    7.966 },
        { "X curve",        17,     -9.966, 0.0,    12.932 },
        { "N curve",        18,     -9.966, 0.0,    15.966 },
        { "A",              19,     -19.145, 0.0,   -0.116 },
        { "B",              20,     -5.648, 0.0,    -1.888 },
        { "C",              21,     -0.300, 0.0,    -1.993 },
        { "D",              22,     -7.203, 0.0,    7.629 },
        { "ITU-R 468",      23,     -19.889, -0.039, 12.178 },
        { "ISO 226",        24,     -12.48, -0.01381, -6.81 },
        { "K",              25,     -1.173, 0.654,  3.986 },
        { "placement",      26,     6.912,  0.0,    -6.007 },
        { "velocity",       27,     -13.089, 0.0,   9.980 },
        { "user",           28,     0.0,    0.0,    0.0 },
    };
    for (const auto& c : cases)
    {
        const auto weighting = Weighting::fromParameter (c.choice);
        EXPECT_NEAR (weighting.getDecibels (100.0), c.at100, 0.001) << c.name;
        EXPECT_NEAR (weighting.getDecibels (1000.0), c.at1000, 0.001) << c.name;
        EXPECT_NEAR (weighting.getDecibels (6300.0), c.at6300, 0.001) << c.name;
    }
    EXPECT_EQ (Weighting::fromParameter (0).decibelsPerOctave, 0.0);
    // The user choices run from 28 to 37, so this is the tenth and last of them.
    EXPECT_EQ (Weighting::fromParameter (37).kind, Weighting::Kind::user10);
}

TEST (WeightingCurve, FollowsItsWeightingProgramAndFrequencies)
{
    // One after the other, on the same curve.
    struct { int choice; const char* script; bool active; double at500, at2000; const char* error; } steps[] = {
        { 0,    "",                                                 false,  0.0,    0.0,    "" },
        { 4,    "",                                                 true,   -3.0,   3.0,    "" },
        { 10,   "",                                                 true,   -6.0,   6.0,    "" },
        { 10,   "function main(f) { return Lumen.slope_dB_Oct }",   true,   6.0,    6.0,    "" },
        { 28,   "function main(f) { if (f > 999) throw 'too high'; return 1 }", true, 0.0, 0.0, "Line 1: too high" },
        { 28,   "",                                                 true,   0.0,    0.0,    "" },
        { 28,   "function main(f) { return Lumen.lin2db(500 - f) }", true,  -500.0, 0.0,    "" },
        { 28,   "function main(f) { return f / Lumen.slope_center_freq_Hz }", true, 0.5, 2.0, "" },
    };

    WeightingCurve curve;
    curve.setFrequencies ({ 500.0, 2000.0 });

    // The fourth step keeps the choice of the third and changes only the script, which takes the
    // place of the built-in slope: 6 at both frequencies instead of -6 and 6. The fifth throws at
    // 2000 Hz only, yet 500 Hz loses its 1 as well, and the sixth must clear the error text again.
    for (const auto& step : steps)
    {
        SCOPED_TRACE (testing::Message() << step.choice << " " << step.script);
        curve.setWeighting (Weighting::fromParameter (step.choice), step.script);
        EXPECT_EQ (curve.isActive(), step.active);
        // In the seventh step lin2db gets 0 at 500 Hz and -1500 at 2000 Hz; the curve holds -500
        // and 0 for them.
        EXPECT_NEAR (curve.getCurve().at (0), step.at500, 1.0e-12);
        EXPECT_NEAR (curve.getCurve().at (1), step.at2000, 1.0e-12);
        EXPECT_EQ (curve.getLastScriptError(), step.error);
    }

    // The last step's program is still in force and is run anew for the new frequency: 3000 / 1000
    // = 3.
    curve.setFrequencies ({ 3000.0 });
    EXPECT_EQ (curve.getCurve(), std::vector { 3.0 });
}

TEST (SlopeCalculator, BuiltInProgramsAgreeWithTheBuiltInCurves)
{
    std::vector<double> frequencies;
    // Steps of 1 percent from 4 Hz to 100 kHz make about 1000 points, all computed in one
    // evaluation and so within its limits.
    for (double f = 4.0; f < 100000.0; f *= 1.01)
        frequencies.push_back (f);

    // Choices 0 to 27 have a program; 28, the first user choice, has none.
    for (int i = 0; i < 28; ++i)
    {
        const auto weighting = Weighting::fromParameter (i);
        // The slope must be handed over, as choices 1 to 16 share one program text.
        const auto outcome = evaluate (SlopeCalculator::getBuiltInProgram (i), frequencies,
                                       weighting.decibelsPerOctave);
        ASSERT_TRUE (outcome.succeeded) << i << ": " << outcome.error;

        for (std::size_t k = 0; k < frequencies.size(); ++k)
            ASSERT_NEAR (outcome.results[k], weighting.getDecibels (frequencies[k]), 1.0e-6)
                << i << " at " << frequencies[k];
    }
    EXPECT_TRUE (SlopeCalculator::getBuiltInProgram (28).isEmpty());
}

TEST (SlopeCalculator, OffersItsObjects)
{
    // With five points, pwl finds 1.5 halfway between the values 10 and 30, which gives 20. At -1
    // the first line goes on downwards with its slope of 10, giving -10. The serial case has two
    // constant sections, 3 / 1 and 2 / 1, whose product is 6.
    struct { const char* expression; double expected; } cases[] = {
        { "Lumen.lin2db(Lumen.db2lin(6))",                                              6.0 },
        { "Lumen.interpolate(0, 0, 1, 1, 1, 1, 0.5)",                                   0.5 },
        { "Lumen.pwl(5, [0, 1, 2], [0, 10, 30])",                                       90.0 },
        { "Lumen.pwl(1.5, [0, 1, 2, 3, 4], [0, 10, 30, 0, 7])",                         20.0 },
        { "Lumen.pwl(-1, [0, 1, 2], [0, 10, 30])",                                      -10.0 },
        { "Lumen.pwl_logx(10, [1, 100], [0, 2])",                                       1.0 },
        { "S_Biquad.lowpassFlt(0.7071).applyf0(1000).getResponse(2*Math.PI*1000)",      0.7071 },
        { "S_Biquad.peakFlt(4, 1).getResponse(1)",                                      4.0 },
        { "S_Biquad.bandpassFlt(2).getResponse(1)",                                     1.0 },
        { "S_Biquad.highshelfFlt(4, 0).getResponse(100)",                               1.0 },
        { "S_Biquad.lowshelfFlt(4, 0).getResponse(100)",                                4.0 },
        { "S_Biquad.serial(0, 3, 0, 1, 0, 2, 0, 1).getResponse(1)",                     6.0 },
        { "S_Biquad.getResponse(5)",                                                    1.0 },
        // A wrong number or kind of arguments gives undefined.
        { "S_Biquad.lowpassFlt() === undefined && S_Biquad.lowpassFlt(1, 2) === undefined "
          "&& Lumen.pwl(1, [1], [1]) === undefined", 1.0 },
        { "Lumen.pwl(1, [1, 2], [1]) === undefined && Lumen.pwl(1, 2, 3) === undefined && Lumen.debug(1) === undefined",
          1.0 },
        { "'3'",                                                                        3.0 },
        { "undefined",                                                                  0.0 },
        { "'x'",                                                                        0.0 },
        { "-Infinity",                                                                  -INFINITY },
    };
    for (const auto& c : cases)
    {
        const auto outcome = evaluate ("////Name\nfunction main(f) { return " + juce::String (c.expression) + "; }");
        EXPECT_TRUE (outcome.succeeded) << c.expression << ": " << outcome.error;
        ASSERT_EQ (outcome.results.size(), 1u);
        // The equality is for -INFINITY: the difference of two equal infinities is not a number,
        // and no comparison with that holds.
        EXPECT_TRUE (outcome.results[0] == c.expected || std::abs (outcome.results[0] - c.expected) < 1.0e-9)
            << c.expression << " gives " << outcome.results[0];
    }

    // applyf0 gives a separate filter, so the gain of 2 that a gets afterwards leaves b at 1, and
    // the sum is 2 + 1 = 3.
    EXPECT_EQ (evaluate ("var a = S_Biquad.lowpassFlt(1), b = a.applyf0(1); a.applyGain(2);"
                         "function main(f) { return a.getResponse(0) + b.getResponse(0) }").results[0], 3.0);
}

TEST (SlopeCalculator, FailuresGiveAFlatCurveAndAText)
{
    // Texts name the line when the error arises in the program's code. A missing main, or one that
    // is no function, is noticed only when it is to be called from outside, and has no line.
    struct { const char* program; const char* error; } cases[] = {
        { "",                                                       "main() function not found" },
        { "var main;",                                              "main() function not found" },
        { "function main(f) { return main(f); }",                   "Line 1: Too much recursion" },
        { "function main(f) {\n while (f > 0); }",                  "Line 2: Execution timed-out" },
        { "function main(f) { throw 'no'; return 1 }",              "Line 1: no" },
        { "function main(f) { return x }",                          "Line 1: x is not defined" },
        { "function main(f) { return",                              "Line 1: Found the end when expecting }" },
        { "var main = 5",                                           "This is not a function" },
        // Each call is quick enough, but not all of them.
        { "function main(f) { for (var i = 0; i < 20000; i++); return 1 }",    "Line 1: Execution timed-out" },
    };
    for (const auto& c : cases)
    {
        // A thousand frequencies make the last case run 1000 * 20000 = 20 million turns, which
        // brings the whole evaluation over its time limit.
        const auto outcome = evaluate (c.program, std::vector<double> (1000, 1000.0));
        EXPECT_FALSE (outcome.succeeded) << c.program;
        EXPECT_EQ (outcome.error, c.error);
        EXPECT_EQ (outcome.results, std::vector<double> (1000, 0.0)) << c.program;
    }
}
