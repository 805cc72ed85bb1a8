/*
 * Runs whole signals through the tone generator and the parts it is built from, and compares the
 * levels that come out with calculated figures. runBlocks cuts a signal into blocks and puts the
 * processed samples back in place, runGenerator does so for a generator in mono, and getPeak reads
 * the level of a chosen stretch. The generators are tuned between blocks, so the tests also cover
 * how a new tuning reaches the next block. Positions in the signals are counted against the fade
 * of one second, which is 44100 samples here.
 */
#include "lumen/engine/ToneGenerator.h"
#include "testing/RealtimeCheck.h"
#include "testing/Signals.h"
#include <gtest/gtest.h>
#include <algorithm>
#include <complex>

using namespace qelt;

namespace
{

/** Runs a signal through a process function in blocks of the given length. */
template <typename Process>
std::vector<double> runBlocks (std::vector<double> signal, Process&& process, int blockLength = 32)
{
    // The last block may be shorter: 44100 samples in blocks of 32 make 1378 full blocks and one
    // of 4.
    for (std::size_t start = 0; start < signal.size(); start += std::size_t (blockLength))
    {
        Block<double> block;
        block.count = std::min (blockLength, int (signal.size() - start));
        std::copy_n (signal.begin() + std::ptrdiff_t (start), block.count, block.samples);
        process (block);
        std::copy_n (block.samples, block.count, signal.begin() + std::ptrdiff_t (start));
    }

    return signal;
}

// The stretch must lie within the signal, as the index isn't checked. For a sine it has to span at
// least half a cycle, or the peak may fall outside.
double getPeak (const std::vector<double>& signal, std::size_t start, std::size_t length)
{
    double peak = 0.0;
    for (auto i = start; i < start + length; ++i)
        peak = std::max (peak, std::abs (signal[i]));
    return peak;
}

std::vector<double> runGenerator (ToneGenerator& generator, std::vector<double> signal, int blockLength = 32)
{
    return runBlocks (std::move (signal), [&] (Block<double>& block) { generator.process (block); }, blockLength);
}

} // namespace

TEST (AuditoryBand, PassesTheBandOnly)
{
    // Gains of the analog band pass, most with the ear's bandwidth, which is 132.7 Hz at 1 kHz.
    struct { double band, sampleRate, frequency, decibels, tolerance; std::optional<double> quality {}; } cases[] = {
        { 1000.0,   48000.0,    1000.0,     0.0,    0.01 },
        { 1000.0,   48000.0,    933.65,     -3.17,  0.03 },
        { 1000.0,   48000.0,    1066.35,    -2.88,  0.03 },
        { 10000.0,  44100.0,    10000.0,    0.0,    0.2 },
        { 10000.0,  44100.0,    5000.0,     -22.7,  1.5 },
        { 15000.0,  44100.0,    15000.0,    0.0,    1.5 },
        { 1000.0,   48000.0,    2000.0,     -5.12,  0.05,   1.0 },
    };
    // The last case can be checked by hand: an octave above a band of quality 1 the gain is 1 /
    // sqrt (1 + 1.5 * 1.5) = 0.555, or -5.12 dB.
    for (const auto& c : cases)
    {
        // A new filter for each case, so that nothing of the case before still rings in it.
        AuditoryBandFilter<double> filter;
        filter.setBand (AuditoryBand::design (c.band, c.sampleRate, c.quality));
        const auto length = int (c.sampleRate);
        const auto output = runBlocks (makeSine<double> (1.0, length, c.frequency, c.sampleRate),
                                       [&] (Block<double>& block) { filter.process (block); });

        // Correlates the output with the test frequency, which gives its amplitude whatever the
        // phase. The first half second is left out while the filter settles. Over the other length
        // / 2 samples a sine of amplitude A sums to about A * length / 4, hence the factor 4 /
        // length below.
        std::complex<double> sum;
        for (int i = length / 2; i < length; ++i)
            sum += output[std::size_t (i)] * std::polar (1.0, -2.0 * std::numbers::pi * c.frequency * i / c.sampleRate);
        EXPECT_NEAR (20.0 * std::log10 (std::abs (sum) * 4.0 / length), c.decibels, c.tolerance)
            << c.frequency << " Hz through " << c.band << " Hz";
    }
}

TEST (BandEnvelopeFollower, GivesTheMeanPower)
{
    // A sine of amplitude 1 has a mean square of 0.5. The expected power stays well below that at
    // 100 Hz and comes closer as the frequency rises.
    struct { double frequency, power; } cases[] = { { 100.0, 0.320 }, { 440.0, 0.487 }, { 1000.0, 0.4975 },
                                                    { 3000.0, 0.4997 } };

    for (const auto& c : cases)
    {
        BandEnvelopeFollower<double> envelope;
        envelope.prepare (44100.0);
        const auto power = runBlocks (makeSine<double> (1.0, 44100, c.frequency), [&] (Block<double>& block)
        {
            // The follower reads one block and writes another, so the input is copied before the
            // block is overwritten.
            const auto input = block;
            envelope.process (input, block);
        });
        EXPECT_NEAR (power.back(), c.power, 0.001) << c.frequency;
    }
}

TEST (ToneGenerator, FadesInAndOutInMonoAndStereo)
{
    ToneGenerator generator;
    generator.prepare (44100.0);
    EXPECT_FALSE (generator.isSounding());

    generator.setFrequencyAndLevel (1000.0, -14.0);
    // The tone counts as sounding from the call on, before a block has been processed.
    EXPECT_TRUE (generator.isSounding());
    auto output = runGenerator (generator, std::vector<double> (88200));
    // Halfway through the fade the level of -14 dB, a gain of 0.1995, is halved. The 100 samples
    // hold more than two cycles of 1 kHz, so a peak is among them.
    EXPECT_NEAR (getPeak (output, 22050 - 50, 100), 0.1 * 0.9976, 0.001);
    EXPECT_NEAR (getPeak (output, 80000, 100), 0.1995, 0.0005);

    generator.switchOff();
    output = runGenerator (generator, std::vector<double> (44100));
    EXPECT_NEAR (getPeak (output, 22050 - 50, 100), 0.1 * 0.9976, 0.001);
    EXPECT_FALSE (generator.isSounding());

    generator.setFrequencyAndLevel (1000.0, 0.0);
    Block<S_Sample> block;
    block.count = 32;
    // Feeds silence and gives the peak of the second channel over the last two blocks, since the
    // peak is reset until then. Those 64 samples are about 1.5 cycles of 1 kHz.
    const auto runStereo = [&] (int blocks)
    {
        double peak = 0.0;
        for (int i = 0; i < blocks; ++i)
        {
            std::fill (block.begin(), block.end(), S_Sample (0.0));
            generator.process (block);
            for (const auto& frame : block)
                peak = i < blocks - 2 ? 0.0 : std::max (peak, std::abs (frame[1]));
        }
        return peak;
    };
    // 1400 blocks are 44800 samples, just more than the fade takes.
    EXPECT_NEAR (runStereo (1400), 1.0, 0.01);
    generator.switchOff();
    // 689 blocks are 22048 samples, half of the fade.
    EXPECT_NEAR (runStereo (689), 0.5, 0.01) << "a second of fading in stereo too";
    runStereo (691);
    EXPECT_FALSE (generator.isSounding());
}

TEST (ToneGenerator, RetunesWithoutAJump)
{
    ToneGenerator generator;
    generator.setFrequencyAndLevel (1000.0, 0.0);
    generator.prepare (44100.0);
    runGenerator (generator, std::vector<double> (44100));      // 1000 cycles
    // The phase that the sine should have. It starts at 0 because the fade-in ended after a whole
    // number of cycles.
    double cycles = 0.0;

    // As when the pointer moves.
    for (double frequency = 1000.0; frequency < 12000.0; frequency *= 1.01)
    {
        generator.setFrequencyAndLevel (frequency, 0.0);

        for (const double sample : runGenerator (generator, std::vector<double> (100)))
        {
            // A retune may change only the step from sample to sample, not the phase reached so
            // far. It has to take effect with the first sample of the next block.
            ASSERT_NEAR (sample, std::sin (2.0 * std::numbers::pi * cycles), 1.0e-6) << frequency;
            cycles += frequency / 44100.0;
        }
    }

    // Above half the sample rate there must be silence, not an alias.
    generator.setFrequencyAndLevel (30000.0, 0.0);
    EXPECT_EQ (getPeak (runGenerator (generator, std::vector<double> (100)), 0, 100), 0.0);

    // No block runs between these calls. The unusable frequencies must leave nothing behind that
    // spoils the valid one after them.
    generator.setFrequencyAndLevel (std::nan (""), 0.0);
    generator.setFrequencyAndLevel (0.0, 0.0);
    generator.setFrequencyAndLevel (1000.0, 0.0);
    EXPECT_GT (getPeak (runGenerator (generator, std::vector<double> (100)), 0, 100), 0.9);
}

TEST (ToneGenerator, DynamicModesAreAsLoudAsTheBand)
{
    const auto input = makeSine<double> (0.5, 88200);
    struct { ToneGenerator::Mode mode; double frequency, lowest, highest; } cases[] = {
        { ToneGenerator::Mode::dynamicSine,     1000.0,     0.34,   0.36 },     // 0.5 / sqrt (2)
        { ToneGenerator::Mode::dynamicSine,     8000.0,     0.0,    0.02 },
        { ToneGenerator::Mode::dynamicNoise,    1000.0,     0.3,    2.0 },
        { ToneGenerator::Mode::bandPass,        1000.0,     0.499,  0.501 },
        { ToneGenerator::Mode::bandPass,        8000.0,     0.0,    0.02 },
    };
    for (const auto& c : cases)
    {
        ToneGenerator generator;
        // The static level is a gain of 0.1995, so the dynamic sine at 1 kHz can't reach its lower
        // limit of 0.34 by using that level.
        generator.setFrequencyAndLevel (c.frequency, -14.0);
        generator.setMode (c.mode);
        generator.prepare (44100.0);
        // Measured well after the fade-in has ended at sample 44100.
        const auto peak = getPeak (runGenerator (generator, input), 80000, 4000);
        EXPECT_GE (peak, c.lowest) << int (c.mode) << " at " << c.frequency;
        EXPECT_LE (peak, c.highest) << int (c.mode) << " at " << c.frequency;
    }
}

TEST (TriangularNoise, IsReproducible)
{
    TriangularNoise noise { 1 };
    // The sum of two successive states is scaled to the range from 0 to 4 and then centred. Here
    // it is 1.379 - 2 = -0.621, and the second state stays behind as the seed.
    EXPECT_DOUBLE_EQ (noise.next(), (1103527590 + 377401575) / 1073741823.5 - 2.0);
    EXPECT_EQ (noise.seed, 377401575u);
}

TEST (ToneGenerator, EachOneHasItsOwnNoiseWhateverTheBlocks)
{
    const auto input = makeSine<double> (0.5, 20000);
    std::vector<double> outputs[2];

    for (auto& output : outputs)
    {
        ToneGenerator generator;
        generator.setFrequencyAndLevel (9000.0, -14.0);
        generator.setMode (ToneGenerator::Mode::dynamicNoise);
        generator.prepare (44100.0);
        output = runGenerator (generator, input);
    }
    EXPECT_NE (outputs[0], outputs[1]);

    // Without noise the output has to be the same to the last bit, however the signal is cut.
    for (const auto mode
         : { ToneGenerator::Mode::staticSine, ToneGenerator::Mode::dynamicSine, ToneGenerator::Mode::bandPass })
    {
        for (auto& output : outputs)
        {
            ToneGenerator generator;
            generator.setMode (mode);
            generator.setFrequencyAndLevel (9000.0, -14.0);
            generator.prepare (44100.0);
            // The first output is made in blocks of 32 samples, the second in blocks of 7, which
            // leaves one sample for the last block.
            output = runGenerator (generator, input, &output == outputs ? 32 : 7);
        }
        EXPECT_EQ (outputs[0], outputs[1]);
    }
}

TEST (ToneGenerator, LeavesTheAudioThreadAlone)
{
    ToneGenerator generator;
    generator.prepare (44100.0);
    Block<double> mono;
    Block<S_Sample> stereo;
    mono.count = stereo.count = 32;
    std::fill (mono.begin(), mono.end(), 0.1);
    std::fill (stereo.begin(), stereo.end(), S_Sample (0.1));

    for (const auto mode : { ToneGenerator::Mode::staticSine, ToneGenerator::Mode::dynamicSine,
                             ToneGenerator::Mode::dynamicNoise, ToneGenerator::Mode::bandPass })
    {
        // Stays outside the watched part because it allocates. The tuning is still taken over
        // inside, by the first process call.
        generator.setFrequencyAndLevel (12000.0, -14.0);
        EXPECT_EQ (watchRealtime ([&]
        {
            generator.setMode (mode);
            generator.process (mono);
            generator.process (stereo);
        }), RealtimeUse());
    }
}
