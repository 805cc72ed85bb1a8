/*
 * Plays sines, short notes and bad samples through the signal path and measures what comes out;
 * the gain law and the saturator are also checked on their own. Levels are taken from the last
 * second of a sound, after filters and gains have had time to settle. withInput() sets the knob's
 * decibels and its position together, as the path takes them separately. Where two runs are
 * compared, the tolerance leaves room for the random noise on the gain, which reaches 1.78e-4 of a
 * sample and differs from one path to the next.
 */
#include "quoin/dsp/SignalPath.h"

#include "sorrelton/dsp/ToneBurst.h"

#include <gtest/gtest.h>

using namespace quoin;
using sorrelton::test::ToneBurst;

namespace
{

constexpr double testRate = 44100.0;

/** The amplitude of one frequency in the last second. */
double amplitudeAt (const std::vector<double>& samples, double frequency = 1000.0)
{
    auto re = 0.0, im = 0.0;
    // Needs at least 44100 samples, or the unsigned start index would wrap round. One second holds
    // whole waves of each frequency that is a whole number of hertz, so harmonics of the tone
    // don't leak into the result.
    for (size_t i = samples.size() - 44100; i < samples.size(); ++i)
    {
        const auto phase = 2.0 * std::numbers::pi * frequency * i / testRate;
        re += samples[i] * std::cos (phase);
        im += samples[i] * std::sin (phase);
    }
    // A sine of amplitude 0.5 adds up to 0.5 * 44100 / 2 = 11025, and the factor turns that back
    // into 0.5, whatever its phase.
    return std::hypot (re, im) * 2.0 / 44100.0;
}

double decibels (double ratio)    { return 20.0 * std::log10 (ratio); }

// Ready to play as soon as it's made, so a test can also use one as a temporary.
struct TestPath : SignalPath
{
    TestPath()    { prepare (testRate); }
};

SignalPath::Controls withInput (float inputDb, float outputDb = 0.0f)
{
    SignalPath::Controls controls;
    controls.inputDb = inputDb;
    // -20 dB is position 0, 0 dB is 0.5 and 20 dB is 1. The default of -8 dB gives 0.3, which is
    // also the default position in Controls.
    controls.inputPosition = (inputDb + 20.0f) / 40.0f;
    controls.outputDb = outputDb;
    return controls;
}

} // namespace

TEST (QuoinCompressor, ApproximateDecibels)
{
    // 1e-300 stands for -6000 dB, so the approximation has to hold over the range of a double and
    // not just near full level.
    for (double level : { 1e-300, 0.001, 0.1, 1.0, 2.0 })
        EXPECT_NEAR (approxDecibels (level), decibels (level), 0.02);

    // Silence is below every threshold.
    for (double level : { 0.0, std::numeric_limits<double>::denorm_min() })
        EXPECT_LT (approxDecibels (level), -6000.0);
}

TEST (QuoinCompressor, GainLaw)
{
    // The first case has position 0, where the first setting is 1 and even a level of 0 dB isn't
    // reduced. In the negative cases the gain drops by 13.40 dB between levels of -10 and 0 dB,
    // more than the level rises, so a louder sound comes out quieter.
    struct { float inputDb; bool negative; double levelDb, gainDb; } cases[] = {
        { -20.0f, false,   0.0,   0.0 },
        {  -8.0f, false, -20.0,  -0.93 },
        {  20.0f, false, -50.0,   0.0 },
        {  20.0f, false, -20.0, -13.76 },
        {  20.0f, false,   0.0, -30.39 },
        {  20.0f, true,  -18.4,   0.0 },
        {  20.0f, true,  -10.0, -10.91 },
        {  20.0f, true,    0.0, -24.31 },
    };

    for (auto& c : cases)
    {
        SCOPED_TRACE (testing::Message() << c.inputDb << " " << c.negative << " " << c.levelDb);
        auto controls = withInput (c.inputDb);
        controls.negative = c.negative;
        CompressorCore core;
        core.configure (testRate, SignalPath::getCompressorSettings (controls));
        EXPECT_NEAR (core.computeGainDb (c.levelDb), c.gainDb, 0.006);
    }
}

TEST (QuoinCompressor, ForgetsALoudSoundInAPause)
{
    for (const auto& [negative, relaxed] : { std::pair (false, false), { true, false }, { false, true } })
    {
        auto controls = withInput (20.0f);
        controls.negative = negative;
        controls.relaxed = relaxed;
        // One core hears a second of a loud signal and six seconds of silence, the other nothing
        // at all. From then on they have to agree.
        CompressorCore core, fresh;

        for (auto* c : { &core, &fresh })
            c->configure (testRate, SignalPath::getCompressorSettings (controls));

        // Long enough for the level to reach zero.
        for (int i = 0; i < 7 * 44100; ++i)
            core.process (i < 44100 ? 5.0f : 0.0f);

        // Beats, since the release is what would differ.
        for (int i = 0; i < 44100; ++i)
        {
            // A beat lasts 441 samples, or 10 ms, and comes every 100 ms, so the gain has a pause
            // of 90 ms to recover in each time.
            const auto beat = i % 4410 < 441 ? 0.5f : 0.0f;
            ASSERT_NEAR (core.process (beat), fresh.process (beat), 1.0e-5) << i;
        }
    }
}

TEST (QuoinSaturation, LosesFundamentalWithLevel)
{
    // The last case loses 5.5 dB, which leaves a fundamental of 5.31 although the peak is only
    // 4.5. That is right for a flattened wave, whose fundamental is larger than its peak.
    struct { double amplitude, frequency, lossDb, peak; } cases[] = {
        { 0.001,   100.0, 0.0,  0.001 },
        { 0.001, 15000.0, 0.0,  0.001 },
        { 1.0,    1000.0, 0.12, 0.98 },
        { 5.0,    1000.0, 2.2,  3.57 },
        { 10.0,   1000.0, 5.5,  4.5 },
    };

    for (auto& c : cases)
    {
        SCOPED_TRACE (c.amplitude);
        SaturationStage stage;
        stage.configure (testRate);
        auto samples = makeSine<double> (c.amplitude, 2 * 44100, c.frequency);
        for (auto& sample : samples)
            sample = stage.process (sample);
        // The tolerance is 5 percent of the loss plus 0.02 dB, since a share alone would leave
        // none for the cases without loss. For 2.2 dB it comes to 0.13 dB.
        EXPECT_NEAR (decibels (c.amplitude / amplitudeAt (samples, c.frequency)), c.lossDb, c.lossDb * 0.05 + 0.02);
        EXPECT_NEAR (*std::max_element (samples.end() - 44100, samples.end()), c.peak, c.peak * 0.02);
    }
}

TEST (QuoinSignalPath, CompressesATone)
{
    TestPath path;
    auto samples = makeSine<double> (0.5, 3 * 44100);
    double* channels[] = { samples.data() };
    path.process (channels, 1, 3 * 44100, withInput (0.0f));
    // The two fixed trims add 0.4 dB together, so compressor and saturator take about 6.5 dB off
    // this tone.
    EXPECT_NEAR (decibels (amplitudeAt (samples) / 0.5), -6.1, 0.05);
}

TEST (QuoinSignalPath, AttacksAndReleasesByInputAndSwitches)
{
    using Controls = SignalPath::Controls;
    // A pointer to member names the one switch that a case turns on, and a null pointer means that
    // none is. The three cases with a switch share their input of 10 dB with the second one, so
    // their levels can be compared directly.
    struct { float inputDb; bool Controls::* switchOn; ToneBurst::Levels expectedDb; } cases[] = {
        { -8.0f, nullptr,             { -33.78,  -8.69,  -9.12, -35.03, -34.57 } },
        { 10.0f, nullptr,             { -24.96, -10.66, -16.67, -39.72, -29.89 } },
        { 10.0f, &Controls::deep,     { -24.30,  -8.87, -15.85, -38.87, -29.12 } },
        { 10.0f, &Controls::relaxed,  { -24.47,  -0.38, -16.03, -40.14, -33.44 } },
        { 10.0f, &Controls::negative, { -18.24,   3.49, -20.93, -41.95, -23.18 } },
        { 20.0f, nullptr,             { -29.87, -30.83, -31.71, -48.61, -32.82 } },
    };

    for (auto& c : cases)
    {
        SCOPED_TRACE (&c - cases);
        auto controls = withInput (c.inputDb);
        if (c.switchOn != nullptr)
            controls.*c.switchOn = true;

        ToneBurst burst;
        // Each case gets a new path, so no gain is left over from the one before.
        TestPath().process (burst.channels, 1, ToneBurst::length, controls);
        burst.expectLevels (c.expectedDb);
    }
}

TEST (QuoinSignalPath, OutputDoesNotDependOnTheBlocks)
{
    // What remains is the noise on the gain, which is never the same.
    const auto left = makeSine<float> (0.7, 4096), right = makeSine<float> (0.4, 4096, 330.0);

    for (bool dualMono : { false, true })
    {
        // Plays the same input through a new path each time. The last block may be shorter: with
        // 500 samples there are eight full blocks and one of 96.
        const auto run = [&] (int blockLength)
        {
            TestPath path;
            auto controls = withInput (10.0f);
            controls.dualMono = dualMono;
            auto output = std::vector { left, right };
            for (int start = 0; start < 4096; start += blockLength)
            {
                float* channels[] = { &output[0][start], &output[1][start] };
                path.process (channels, 2, std::min (blockLength, 4096 - start), controls);
            }
            return output;
        };

        const auto expected = run (4096);
        for (int length : { 1, 7, 64, 500 })
        {
            // The noise factor lies between 1 and 1.000178 in both runs, so two samples can differ
            // by nearly 1.8e-4 of their size. The small constant covers rounding close to zero.
            const auto output = run (length);
            for (int channel : { 0, 1 })
                for (int i = 0; i < 4096; ++i)
                    ASSERT_NEAR (output[channel][i], expected[channel][i],
                                 std::abs (expected[channel][i]) * 1.8e-4 + 1e-7)
                        << "sample " << i << " in blocks of " << length;
        }
    }
}

TEST (QuoinSignalPath, ABadSampleSilencesItsBlockOnly)
{
    // The last one is finite, but its square isn't.
    for (double bad : { std::nan (""), std::numeric_limits<double>::infinity(), 1e200 })
    {
        SCOPED_TRACE (bad);
        TestPath path;
        auto left = makeSine<double> (0.5, 1000), right = left;
        // Only the right channel is spoilt, yet both have to be silent. The square of 1e200 would
        // be 1e400, beyond the largest double of about 1.8e308.
        right[10] = bad;
        double* channels[] = { left.data(), right.data() };
        path.process (channels, 2, 1000, withInput (0.0f));
        EXPECT_EQ (left, std::vector<double> (1000));
        EXPECT_EQ (right, std::vector<double> (1000));

        // The same path goes on with one channel and has to reach the level that a new path
        // reaches in CompressesATone, so nothing of the bad block may remain in the first strip.
        auto samples = makeSine<double> (0.5, 3 * 44100);
        channels[0] = samples.data();
        path.process (channels, 1, 3 * 44100, withInput (0.0f));
        EXPECT_NEAR (decibels (amplitudeAt (samples) / 0.5), -6.1, 0.05);
    }
}

TEST (QuoinSignalPath, LinkAndSwitches)
{
    // What a loud left channel does to a quiet right one.
    const auto rightGain = [] (double leftFrequency, SignalPath::Controls controls)
    {
        TestPath path;
        auto left = makeSine<double> (1.0, 2 * 44100, leftFrequency), right = makeSine<double> (0.001, 2 * 44100);
        double* channels[] = { left.data(), right.data() };
        path.process (channels, 2, 2 * 44100, controls);
        // Measured at 1000 Hz, where the left channel's tone of 100 Hz doesn't count.
        return decibels (amplitudeAt (right) / 0.001);
    };

    const auto linked = withInput (20.0f);
    auto dualMono = linked, deep = linked;
    dualMono.dualMono = true;
    deep.deep = true;
    // Linked, the right channel is turned down by the left one's level; in dual mono it's far too
    // quiet to be reduced. The deep switch has to make the detector react less to the 100 Hz.
    EXPECT_LT (rightGain (100.0, linked), rightGain (100.0, dualMono) - 20.0);
    EXPECT_LT (rightGain (100.0, linked), rightGain (100.0, deep) - 3.0);
}

TEST (QuoinSignalPath, DualMonoIsSwitchedWithoutAJump)
{
    // With equal channels the switch makes no difference, whatever was played before.
    auto linked = withInput (10.0f), dualMono = linked;
    dualMono.dualMono = true;
    TestPath path, other;

    for (int part = 0; part < 8; ++part)
    {
        // The level changes every two parts and the switch at every part, so loud and quiet sound
        // is met both linked and in dual mono, with the gain still moving from the part before.
        auto expected = makeSine<double> (part % 4 < 2 ? 1.0 : 0.03, 4410), left = expected, right = expected;
        double* channels[] = { left.data(), right.data() };
        path.process (channels, 2, 4410, part % 2 == 0 ? linked : dualMono);
        channels[0] = expected.data();
        // The reference has one channel and so uses the first strip alone. The right channel,
        // which goes through the second strip, has to match it.
        other.process (channels, 1, 4410, linked);

        for (int i = 0; i < 4410; ++i)
            ASSERT_NEAR (right[i], expected[i], std::abs (expected[i]) * 4e-4 + 1e-7) << part << " " << i;
    }
}

TEST (QuoinSignalPath, LinkingMovesTheRightGainByAttackAndRelease)
{
    // First the left channel is the loud one, then the right one. A wave has four samples.
    for (const double leftLevel : { 1.0, 0.001 })
    {
        auto controls = withInput (10.0f);
        controls.relaxed = true;
        // At a quarter of the sample rate the samples are 0, 1, 0 and -1 times the level, so the
        // odd ones are the crests. The right level is 0.001 when the left is 1, and 1 when the
        // left is 0.001.
        auto left = makeSine<double> (leftLevel, 2 * 44100, testRate / 4),
             right = makeSine<double> (0.001 / leftLevel, 2 * 44100, testRate / 4);
        TestPath path;

        for (const bool dualMono : { true, false })
        {
            // Dual mono for the first second, linked from sample 44100 on. The check below begins
            // with crest 44101 against 44099, the last one before the switch, so a jump at the
            // switch itself would be caught.
            const int start = dualMono ? 0 : 44100;
            double* channels[] = { left.data() + start, right.data() + start };
            controls.dualMono = dualMono;
            path.process (channels, 2, 44100, controls);
        }

        // Every second sample is a crest.
        for (size_t i = 44101; i < right.size(); i += 2)
            ASSERT_NEAR (decibels (std::abs (right[i] / right[i - 2])), 0.0, 0.2) << leftLevel << " " << i;
    }
}

TEST (QuoinSignalPath, LinkedChannelsSoundAlikeWhateverOneOfThemHasPlayed)
{
    auto controls = withInput (20.0f);
    controls.negative = true;
    TestPath path;

    for (int second = 0; second < 4; ++second)
    {
        // At first the left channel is the louder one. Short notes, so that the gains keep moving.
        auto left = makeSine<double> (second == 0 ? 1.0 : 0.1, 44100), right = makeSine<double> (0.1, 44100);

        // A note starts every 5512 samples, an eighth of a second, and falls to about 0.69 of its
        // level before the next.
        for (size_t i = 0; i < left.size(); ++i)
            for (auto* sample : { &left[i], &right[i] })
                *sample *= std::exp (-3.0 * double (i % 5512) / 44100.0);

        double* channels[] = { left.data(), right.data() };
        // The first second lets the two gains drift apart. After that the channels are equal and
        // linked, and have two seconds to come together before the fourth is compared.
        controls.dualMono = second == 0;
        path.process (channels, 2, 44100, controls);

        for (size_t i = 0; i < left.size() && second == 3; ++i)
            ASSERT_NEAR (right[i], left[i], std::abs (left[i]) * 4e-4) << i;
    }
}

TEST (QuoinSignalPath, WithoutMixTheInputIsUntouched)
{
    TestPath path;
    const auto input = makeSine<float> (0.5, 1000);
    auto samples = input;
    float* channels[] = { samples.data() };
    auto controls = withInput (20.0f);
    controls.mixPercent = 0.0f;
    path.process (channels, 1, 1000, controls);
    // Exactly equal, without a tolerance. The first block after prepare() sets the mix at once, so
    // there's no glide during which some of the wet signal could be heard.
    EXPECT_EQ (samples, input);
}

TEST (QuoinSignalPath, KnobsAndBypassMoveTheSoundWithoutAStep)
{
    // bypassed is copied before dry loses its mix, so it's tested with the mix at 100 percent.
    auto loud = withInput (0.0f, 12.0f), dry = withInput (0.0f), bypassed = dry;
    dry.mixPercent = 0.0f;
    bypassed.bypassed = true;

    for (const auto& changed : { loud, dry, bypassed })
    {
        // Changed in the second third, which begins and ends close to the crest of a wave.
        constexpr int period = 300, third = 20 * period + period / 3;
        // A third has 6100 samples, or 20 1/3 waves, so the changes come at 120 and 240 degrees,
        // where the sine is at 0.87 and -0.87. Near a zero crossing a step in the gain would
        // hardly show. The wave itself, at a level of 2, bends by 2 * (2 pi / 300)^2, or about
        // 0.0009, well below the limit of 0.01.
        TestPath path;
        auto samples = makeSine<double> (1.0, 3 * third, testRate / period);

        for (int part = 0; part < 3; ++part)
        {
            double* channels[] = { samples.data() + part * third };
            path.process (channels, 1, third, part == 1 ? changed : withInput (0.0f));
        }

        // A step bends the curve far more than the wave itself does, which comes out with a level of up to 2.
        for (int i = third / 2; i < 3 * third; ++i)
            ASSERT_LT (std::abs (samples[i] - 2.0 * samples[i - 1] + samples[i - 2]), 0.01) << i;
    }
}

TEST (QuoinSignalPath, AfterAResetNewSettingsTakeEffectAtOnce)
{
    TestPath used, fresh;
    const auto play = [] (SignalPath& path, float outputDb)
    {
        // 441 samples are the 10 ms that a glide takes. Without the jump after a reset, the output
        // gain would still be on its way from 11.9 to 0.119 during the whole sound.
        auto samples = makeSine<double> (0.5, 441);
        double* channels[] = { samples.data() };
        path.process (channels, 1, 441, withInput (0.0f, outputDb));
        return samples;
    };

    play (used, 20.0f);
    used.reset();
    const auto sound = play (used, -20.0f), expected = play (fresh, -20.0f);

    for (size_t i = 0; i < sound.size(); ++i)
        ASSERT_NEAR (sound[i], expected[i], 1.0e-3) << i;
}

TEST (QuoinSignalPath, Meters)
{
    TestPath path;
    // The runs share one path on purpose, since the meter that isn't chosen has to keep its
    // reading from an earlier run.
    const auto run = [&] (double amplitude, int numChannels, SignalPath::Controls controls)
    {
        auto left = makeSine<double> (amplitude, 3 * 44100), right = left;
        double* channels[] = { left.data(), right.data() };
        path.process (channels, numChannels, 3 * 44100, controls);
    };

    run (0.0, 1, withInput (0.0f));
    EXPECT_EQ (path.getGrReading(), 0.635);

    // A sine of -18 dBFS RMS that passes unchanged.
    auto output = withInput (0.0f);
    // The dry signal is metered, so the amplitude below is what the meter gets: 0.178 / sqrt (2) =
    // 0.126, which is -18 dB. Two equal channels read 1.5 times as much as one, because the right
    // one counts half.
    output.mixPercent = 0.0f;
    output.metersGainReduction = false;

    for (const auto& [numChannels, reading] : { std::pair { 1, 0.6 }, { 2, 0.9 } })
    {
        run (0.178, numChannels, output);
        EXPECT_NEAR (path.getOutputReading(), reading, 0.01) << numChannels;
    }

    EXPECT_EQ (path.getGrReading(), 0.635);

    // A reading of 0.1 would be 20 * log10 (0.635 / 0.1), or about 16 dB of reduction, so this
    // tone has to be reduced by more than that.
    run (1.0, 1, withInput (20.0f));
    EXPECT_LT (path.getGrReading(), 0.1);
}
