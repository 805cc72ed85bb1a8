/*
 * Runs the compressor's signal path on generated tones and compares levels, exact samples and
 * meter readings with expected ones. The tests take a path that is already prepared at 44100 Hz
 * and hand it arrays of channel pointers, which it overwrites in place. A path carries state from
 * one call of process to the next, so several tests depend on the order of their calls, while
 * others take a new path to start from nothing. Exact comparisons stand where two runs must do the
 * same arithmetic, tolerances where a level is measured.
 */
#include "bramblet/dsp/SignalPath.h"

#include "sorrelton/dsp/ToneBurst.h"

#include <gtest/gtest.h>

using namespace bramblet;
using sorrelton::test::ToneBurst;
using Mode = BrambletEngine::Mode;

namespace
{

constexpr double testRate = 44100.0;

// The mean square is doubled so that a sine of amplitude 1, whose mean square is 0.5, reads 0 dB.
// Needs at least 44100 samples, since the unsigned start index would wrap around below that. Pure
// silence gives minus infinity.
double decibelsOfLastSecond (const std::vector<double>& samples)
{
    auto sum = 0.0;
    for (size_t i = samples.size() - 44100; i < samples.size(); ++i)
        sum += samples[i] * samples[i];
    return 10.0 * std::log10 (sum / 44100.0 * 2.0);
}

struct TestPath : SignalPath
{
    TestPath()    { prepare (testRate); }
};

} // namespace

TEST (BrambletSignalPath, CompressesAFullScaleTone)
{
    // The rows differ only in makeup gain, which must come through in full: -15.8 + 6 = -9.8 dB.
    struct { double amount; float makeupDb; double expectedDb; } cases[] = {
        { 0.5, 0.0f, -15.8 },
        { 0.5, 6.0f, -9.8 },
    };

    for (auto& c : cases)
    {
        SCOPED_TRACE (c.makeupDb);
        TestPath path;
        // Only the last of the three seconds is measured, so the gain has two seconds to settle.
        auto samples = makeSine<double> (1.0, 3 * 44100);
        double* channels[] = { samples.data() };
        path.process (channels, 1, 3 * 44100, { Mode::slow, c.amount, c.makeupDb });
        EXPECT_NEAR (decibelsOfLastSecond (samples), c.expectedDb, 0.05);
    }
}

TEST (BrambletSignalPath, AttacksAndReleasesByItsTiming)
{
    struct { double amount; Mode mode; ToneBurst::Levels expectedDb; } cases[] = {
        { 0.0, Mode::slow,      { -25.39,   0.60,  -1.33, -26.97, -26.26 } },
        { 0.5, Mode::fast,      { -30.13,  -9.54, -17.33, -38.10, -31.32 } },
        { 0.5, Mode::slow,      { -28.67,  -3.23, -14.14, -37.87, -33.64 } },
        { 0.5, Mode::automatic, { -30.29, -13.45, -17.67, -42.14, -38.58 } },
        { 1.0, Mode::fast,      { -45.09, -28.28, -36.74, -52.42, -45.67 } },
        { 1.0, Mode::automatic, { -45.43, -32.53, -37.40, -60.75, -58.88 } },
    };

    for (auto& c : cases)
    {
        // The trace shows the index of the row, as two rows may share an amount or a mode.
        SCOPED_TRACE (&c - cases);
        ToneBurst mono, left, right;
        // Two equal channels must give the levels of a single one, so one row of expectations
        // serves all three bursts.
        double* const stereo[] = { left.channels[0], right.channels[0] };
        // Each call has a temporary path of its own, so that the mono run leaves no gain reduction
        // behind for the stereo run.
        TestPath().process (mono.channels, 1, ToneBurst::length, { c.mode, c.amount });
        TestPath().process (stereo, 2, ToneBurst::length, { c.mode, c.amount });

        for (auto* burst : { &mono, &left, &right })
            burst->expectLevels (c.expectedDb);
    }
}

TEST (BrambletSignalPath, OutputDoesNotDependOnTheBlocks)
{
    for (auto mode : { Mode::fast, Mode::automatic })
    {
        for (int numChannels : { 1, 2 })
        {
            const auto left = makeSine<float> (0.7, 4096), right = makeSine<float> (0.4, 4096, 330.0);

            // Switches to bypass and back on the way.
            const auto run = [&] (int blockLength)
            {
                TestPath path;
                auto output = std::vector { left, right };
                for (int start = 0; start < 4096;)
                {
                    // Cuts blocks at multiples of 1024, so that the bypass switches at the same
                    // samples for each block length. With blocks of 500, the one at 1000 shrinks
                    // to 1024 - 1000 = 24 samples, and the next starts at 1024, where bypass
                    // begins. It ends at 2048.
                    const auto length = std::min (blockLength, (start / 1024 + 1) * 1024 - start);
                    float* channels[] = { &output[0][start], &output[1][start] };
                    path.process (channels, numChannels, length, { mode, 0.6, 3.0f, start / 1024 == 1 });
                    start += length;
                }
                // The meter is part of the result, so it too must match to the last bit.
                return std::pair { output, path.getVuReading() };
            };

            // Even this run takes four blocks of 1024 samples, because of the cuts.
            const auto expected = run (4096);
            for (int length : { 1, 7, 64, 500 })
                EXPECT_EQ (run (length), expected) << numChannels << " channels in blocks of " << length;
        }
    }
}

TEST (BrambletSignalPath, ABadSampleSilencesItsBlockOnly)
{
    for (auto bad : { std::numeric_limits<float>::quiet_NaN(), -std::numeric_limits<float>::infinity() })
    {
        const auto input = makeSine<float> (0.5, 1000);
        TestPath path, fresh;

        auto block = input, other = input;
        // One bad sample in the second channel must silence the first one as well, whose own
        // samples are all finite.
        block[10] = bad;
        float* channels[] = { other.data(), block.data() };
        path.process (channels, 2, 1000, {});
        EXPECT_EQ (block, std::vector<float> (1000));
        EXPECT_EQ (other, std::vector<float> (1000));

        // The next block must sound as from a path that never met the bad sample: nothing of it
        // may stay in the state.
        block = other = input;
        path.process (channels, 2, 1000, {});

        auto expected = input, expectedOther = input;
        float* expectedChannels[] = { expectedOther.data(), expected.data() };
        fresh.process (expectedChannels, 2, 1000, {});
        EXPECT_EQ (block, expected);
        // A NaN kept by the meter would fail this comparison, too.
        EXPECT_GT (path.getVuReading(), 0.0);
    }
}

TEST (BrambletSignalPath, BypassFadesToTheInputAndBack)
{
    TestPath path;
    const auto input = makeSine<double> (0.5, 1000);

    const auto run = [&] (bool bypassed)
    {
        auto samples = input;
        double* channels[] = { samples.data() };
        path.process (channels, 1, 1000, { Mode::slow, 1.0, 0.0f, bypassed });
        return samples;
    };

    // The calls build on each other: this one leaves the path compressing, so that the next has
    // something to fade from.
    run (false);
    const auto entering = run (true);
    // Sample 5 is still on its way to the input, and by sample 999 the fade is over. The following
    // bypassed block then equals the input from its first sample, as no second fade begins.
    EXPECT_GT (std::abs (entering[5] - input[5]), 0.01);
    EXPECT_NEAR (entering[999], input[999], 1e-12);
    EXPECT_NEAR (run (true)[0], input[0], 1e-12);
    EXPECT_GT (std::abs (run (false)[900] - input[900]), 0.01);
}

TEST (BrambletSignalPath, AHitOnTheFirstSampleComesThrough)
{
    for (const bool bypassed : { true, false })
    {
        const auto getPeak = [&] (int start)
        {
            TestPath path;
            std::vector<double> samples (2000);
            std::fill_n (&samples[start], 20, 0.1);
            double* channels[] = { samples.data() };
            // The makeup gain of 6 dB, a factor of about 2, sets the compressed and the bypassed
            // signal apart, so a fade from the wrong one at the start would change the peak.
            path.process (channels, 1, 2000, { Mode::slow, 0.0, 6.0f, bypassed });
            return std::ranges::max (samples);
        };

        // The hit in the middle is the reference. A path that faded in would pass it in full but
        // weaken the one at sample 0.
        EXPECT_NEAR (getPeak (0) / getPeak (1000), 1.0, 0.01) << bypassed;
    }
}

// A host that rests while it is stopped goes on elsewhere, or starts its export.
TEST (BrambletSignalPath, SoundAfterARestartIsNotCompressedForTheOneBefore)
{
    const auto play = [] (SignalPath& path)
    {
        auto samples = makeSine<double> (0.5, 4410);
        double* channels[] = { samples.data() };
        path.process (channels, 1, 4410, { Mode::slow, 0.8 });
        return samples;
    };

    TestPath path;
    const auto fresh = play (path);
    // Shows that the state matters at all. Without it, the checks after reset and prepare would
    // prove nothing.
    EXPECT_NE (play (path), fresh);
    path.reset();
    EXPECT_EQ (play (path), fresh);
    path.prepare (testRate);
    EXPECT_EQ (play (path), fresh);
}

TEST (BrambletSignalPath, ChannelsShareTheirGain)
{
    TestPath path;
    auto left = makeSine<double> (1.0, 44100), right = std::vector<double> (44100);
    double* channels[] = { left.data(), right.data() };
    path.process (channels, 2, 44100, { Mode::slow, 0.5 });
    // Exactly zero: the loud channel may lend its gain, but none of its signal.
    EXPECT_EQ (right, std::vector<double> (44100));

    // A quiet channel is turned down with the loud one.
    const auto quietGain = [] (double loudAmplitude)
    {
        TestPath linked;
        auto loud = makeSine<double> (loudAmplitude, 88200, 300.0), quiet = makeSine<double> (0.001, 88200);
        double* both[] = { loud.data(), quiet.data() };
        linked.process (both, 2, 88200, { Mode::slow, 0.5 });
        return decibelsOfLastSecond (quiet);
    };

    // Beside an equally quiet channel there is little to compress, so the difference is what the
    // loud one causes.
    EXPECT_LT (quietGain (1.0), quietGain (0.001) - 6.0);
}

TEST (BrambletSignalPath, Meters)
{
    TestPath path;
    const auto run = [&] (double amplitude, int length, SignalPath::Controls controls)
    {
        auto samples = makeSine<double> (amplitude, length);
        double* channels[] = { samples.data() };
        path.process (channels, 1, length, controls);
    };

    run (0.0, 3 * 44100, {});
    // 0.65 is where the needle rests without reduction.
    EXPECT_NEAR (path.getGrReading(), 0.65, 1e-4);
    EXPECT_EQ (path.getVuReading(), 0.0);

    // A host that halts the plug-in doesn't move the needle.
    path.prepare (testRate);
    // After 10 ms a needle that had started from zero would still be on its way up.
    run (0.0, 441, {});
    EXPECT_NEAR (path.getGrReading(), 0.65, 1e-4);

    // 2.5 dB of reduction are seen, too, and stay while the compressor is bypassed, also when the host halts it.
    run (0.25, 3 * 44100, { Mode::slow, 8.0 / 48.0 });
    // The reading follows the gain: -2.5 dB is a factor of 10^(-2.5 / 20) = 0.75.
    EXPECT_NEAR (path.getGrReading(), 0.65 * 0.75, 0.01);
    run (0.25, 3 * 44100, { Mode::slow, 8.0 / 48.0, 0.0f, true });
    path.reset();
    run (0.25, 3 * 44100, { Mode::slow, 8.0 / 48.0, 0.0f, true });
    EXPECT_NEAR (path.getGrReading(), 0.65 * 0.75, 0.01);

    // Returning from 15 dB of reduction, the faster meter is slower than a VU meter: it holds on to the peak.
    for (bool toVu : { true, false })
    {
        // 15 dB would bring the needle to about 0.65 * 0.18 = 0.12. Each round drives it down anew
        // for three seconds, so the first leaves no trace in the second.
        SignalPath::Controls controls { Mode::fast, 0.5 };
        controls.grMeterToVu = toVu;
        run (1.0, 3 * 44100, controls);
        EXPECT_LT (path.getGrReading(), 0.25);
        run (0.0, 44100 * 3 / 4, controls);
        // After three quarters of a second of silence, the needle must be back near 0.65 with
        // grMeterToVu, and must not be without it.
        EXPECT_EQ (path.getGrReading() > 0.64, toVu);
    }
}
