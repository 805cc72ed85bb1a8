/*
 * Checks the reverb from the outside, by the audio it returns, against decay times, stored
 * samples, level limits and other runs of itself. Nearly every test builds an Engine, which
 * prepares the reverb and then sets its parameters, sends noise, an impulse or a sine through it
 * in place, and reads the result from the same buffer. The noise comes from a fixed seed, so two
 * runs get identical input and can be compared sample for sample. Level checks often look only at
 * a late stretch of the buffer, once the tail has built up or the input has ended.
 */
#include "corvel/dsp/ReverbEngine.h"
#include "testing/RealtimeCheck.h"
#include <gtest/gtest.h>

using namespace corvel;

namespace
{
    using Buffer = juce::AudioBuffer<float>;

    // The generator starts from the same seed in each call, so equal arguments give equal noise,
    // from -0.5 up to 0.5. The channels are filled one after the other: a longer buffer begins its
    // first channel with the same samples, but its second channel with different ones.
    Buffer makeNoise (int channels, int samples)
    {
        juce::Random random (3);
        Buffer buffer (channels, samples);

        for (int c = 0; c < channels; ++c)
            for (int i = 0; i < samples; ++i)
                buffer.setSample (c, i, random.nextFloat() - 0.5f);

        return buffer;
    }

    // Keeps the order the reverb demands, prepare before setParameters, so that a test can start
    // with the first block. The 512 samples given to prepare don't limit the tests, which also
    // pass far longer blocks.
    struct Engine
    {
        explicit Engine (const EngineSettings& s, double sampleRate = 44100.0, int channels = 2)
        {
            engine.prepare ({ sampleRate, 512, (juce::uint32) channels });
            engine.setParameters (s);
        }

        void process (Buffer& buffer, int start, int count)
        {
            // Set for each call, as a plug-in does in its audio callback: a dying tail would
            // otherwise reach denormal numbers, which many processors compute very slowly.
            const juce::ScopedNoDenormals noDenormals;
            engine.process (juce::dsp::AudioBlock<float> (buffer).getSubBlock ((size_t) start, (size_t) count));
        }

        void process (Buffer& buffer)       { process (buffer, 0, buffer.getNumSamples()); }

        ReverbEngine engine;
    };

    // Compares with ==, without tolerance, so a NaN makes the buffers unequal even when both hold
    // it at the same place. The sizes aren't compared: b needs at least the channels and samples
    // of a.
    bool isEqual (const Buffer& a, const Buffer& b)
    {
        for (int c = 0; c < a.getNumChannels(); ++c)
            if (! std::equal (a.getReadPointer (c), a.getReadPointer (c) + a.getNumSamples(), b.getReadPointer (c)))
                return false;

        return true;
    }

    /** The time to fall by 60 dB, from the stretch between -5 and -35 dB. */
    double measureDecay (const Buffer& impulseResponse, double sampleRate)
    {
        const float* x = impulseResponse.getReadPointer (0);
        // One element more than there are samples. It stays 0, so the sum below can start from it
        // at the last sample.
        std::vector<double> energy ((size_t) impulseResponse.getNumSamples() + 1);

        // Summed backwards, so that each element holds the energy still to come from that sample
        // on. This curve never rises, unlike the ragged response itself, and therefore crosses
        // each level just once.
        for (int i = impulseResponse.getNumSamples(); --i >= 0;)
            energy[(size_t) i] = energy[(size_t) i + 1] + (double) x[i] * x[i];

        const auto timeOf = [&] (double decibels)
        {
            const auto reached = std::find_if (energy.begin(), energy.end(), [&] (double e)
            {
                // Energy is a power, hence the division by 10 and not 20: -5 dB is 0.316 of the
                // whole energy, -35 dB 0.000316. The final 0 lies below both, so the search finds
                // a place unless the response is silent.
                return e < energy[0] * std::pow (10.0, decibels / 10.0);
            });
            return (double) (reached - energy.begin()) / sampleRate;
        };

        // The two points are 30 dB apart, and doubling their distance gives the time for 60 dB.
        // Leaving out the first 5 dB keeps the onset from bending the result.
        return 2.0 * (timeOf (-35.0) - timeOf (-5.0));
    }
}

TEST (ReverbEngine, DecayTimes)
{
    // The second number is what measureDecay has to find, not what was set: a setting of 20 s
    // rings for 15.3 s.
    struct { float set, measured; } cases[] = { { 0.5f, 0.505f }, { 1.98f, 1.81f }, { 5.0f, 4.30f }, { 20.0f, 15.3f } };

    // The tolerance is a share of the expected time. For 15.3 s it allows about 0.31 s at 44.1 kHz
    // and 0.92 s at 96 kHz.
    for (const auto& [sampleRate, tolerance] : { std::pair (44100.0, 0.02), std::pair (96000.0, 0.06) })
    {
        for (auto& c : cases)
        {
            EngineSettings s;
            s.decaySeconds = c.set;
            Engine engine (s, sampleRate);
            // One second more than the setting leaves enough tail after the -35 dB point. At 20 s
            // the buffer lasts 21 s, in which a decay of 15.3 s falls by some 82 dB, so the
            // missing rest hardly shifts the curve.
            Buffer buffer (2, (int) (sampleRate * (c.set + 1.0)));
            buffer.clear();
            buffer.setSample (0, 0, 1.0f);
            buffer.setSample (1, 0, 1.0f);
            engine.process (buffer);
            EXPECT_NEAR (measureDecay (buffer, sampleRate), c.measured, tolerance * c.measured)
                << sampleRate << " Hz, " << c.set << " s";
        }
    }
}

// Songs that were mixed with Corvel must sound the same with every later version. The samples come from a plain form of
// the engine that takes one at a time and is made of JUCE's delay lines and filters; any wrong constant moves them.
TEST (ReverbEngine, TheSoundStaysWhatItIs)
{
    // Takes the settings by value and changes only the first slot, so the named sets below stay as
    // they are and can serve several cases.
    const auto modulating = [] (int destination, float depth, EngineSettings s)
    {
        s.slotDestination[0] = destination;
        s.slotDepth[0] = depth;
        s.slots[0].rateHz = 0.75f;
        return s;
    };

    const EngineSettings
        bright { .preDelayMs = 12.5f, .decaySeconds = 0.5f, .characterA = 0.75f, .characterB = 0.8f, .characterC = 0.7f,
                 .lowShelfDb = -6.0f, .highShelfDb = 6.0f, .mix = 0.7f, .stereoInput = true },
        dark { .decaySeconds = 20.0f, .characterA = 1.0f, .characterB = 0.1f, .characterC = 0.4f,
               .lowShelfDb = 8.0f, .highShelfDb = -12.0f },
        sparse { .decaySeconds = 5.0f, .characterA = 0.2f, .characterB = 0.3f, .stereoInput = true },
        mild { .decaySeconds = 3.0f, .characterA = 0.4f, .characterB = 0.3f };

    // Left and right, an eighth and a quarter of a second after a burst of noise began.
    struct { double sampleRate; EngineSettings settings; float samples[4]; } cases[] = {
        { 44100, { .decaySeconds = 1.98f }, { -0.01306f, -0.02354f, -0.04581f, -0.03299f } },
        { 48000, bright, { 0.02890f, -0.18378f, 0.00162f, -0.00066f } },
        { 48000, modulating (2, 0.09f, dark), { 0.08502f, 0.01306f, -0.01022f, -0.01452f } },
        { 96000, modulating (2, 0.12f, sparse), { 0.03772f, -0.01005f, -0.03186f, -0.07372f } },
        { 192000, { .decaySeconds = 3.0f }, { -0.01238f, -0.00786f, 0.00394f, 0.00330f } },
        { 32000, { .decaySeconds = 3.0f }, { 0.01447f, -0.05601f, 0.04291f, 0.03518f } },
        { 44100, modulating (3, 0.4f, mild), { 0.03840f, 0.00771f, 0.06230f, 0.00624f } },
        { 44100, modulating (4, 0.4f, mild), { 0.01328f, -0.00955f, -0.03565f, -0.02499f } },
        { 44100, modulating (5, 0.4f, mild), { -0.05500f, 0.01171f, -0.00246f, 0.01437f } },
        { 44100, modulating (6, 0.4f, mild), { -0.04053f, 0.03712f, 0.01059f, 0.03455f } },
    };

    for (const auto& c : cases)
    {
        // Whole samples, rounded down: 44100 Hz gives 5512 and 11025. Other rounding would read
        // neighbouring samples, which the stored values don't fit.
        const int eighth = (int) c.sampleRate / 8, quarter = (int) c.sampleRate / 4;
        auto buffer = makeNoise (2, 2000);
        // Keeps the noise and fills the rest with zeros. The additional sample makes the index
        // quarter valid.
        buffer.setSize (2, quarter + 1, true, true);
        Engine (c.settings, c.sampleRate).process (buffer);

        // Even i reads the left channel and odd i the right; the first two values belong to the
        // eighth, the last two to the quarter. A failure prints the index of its case.
        for (int i = 0; i < 4; ++i)
            EXPECT_NEAR (buffer.getSample (i % 2, i < 2 ? eighth : quarter), c.samples[i], 1.0e-4f) << &c - cases;
    }
}

TEST (ReverbCore, ItsHalvesCanRunAtOtherRates)
{
    // The first two numbers divide the sample rate. A third of 44100 Hz still carries sound up to
    // 7350 Hz, well past the 2500 Hz of the filter below, so treble is missing only where both
    // halves run at a sixteenth.
    struct { int a, b; bool hasTreble; } cases[] = { { 3, 16, true }, { 16, 16, false }, { 16, 1, true } };

    for (const auto& c : cases)
    {
        auto buffer = makeNoise (2, 44100);
        ReverbCore core (c.a, c.b);
        core.prepare (44100.0, 44100);
        core.setParameters ({ .characterB = 0.0f });
        core.process (buffer.getArrayOfWritePointers(), 2, 44100);
        EXPECT_GT (buffer.getRMSLevel (0, 22050, 22050), 0.01f);

        // Nothing above 1378 Hz passes through a sixteenth of the sample rate.
        auto first = makeHighPass (2500.0f, 44100.0, 12), second = first;
        processBoth (first, second, buffer.getWritePointer (0), 44100);
        // The limit is about -130 dB, close to the rounding of float. Comparing with hasTreble
        // checks both directions: treble must be absent in the second case and present in the
        // others. The first half second is left out, as the filters start up there.
        EXPECT_EQ (buffer.getRMSLevel (0, 22050, 22050) > 3.0e-7f, c.hasTreble) << &c - cases;
    }
}

TEST (ReverbEngine, RingsAtEverySampleRate)
{
    for (const double sampleRate : { 8000, 11025, 16000, 22050, 88200, 132300, 176400, 384000, 768000, 1536000 })
    {
        for (const float character : { 0.1f, 0.8f })
        {
            auto buffer = makeNoise (2, (int) (0.1 * sampleRate));
            // Noise for 0.1 s, silence up to 0.3 s, and the level is taken from the last 0.05 s.
            // At 8000 Hz that is 800 samples of noise and a look at samples 2000 to 2399, where
            // only the tail can sound.
            const int end = (int) (0.3 * sampleRate), last = (int) (0.05 * sampleRate);
            buffer.setSize (2, end, true, true);
            Engine ({ .decaySeconds = 1.0f, .characterB = character }, sampleRate).process (buffer);
            EXPECT_GT (buffer.getRMSLevel (0, end - last, last), 0.001f) << sampleRate << " " << character;
            // Eight times the peak of the noise, a bound that a network building up instead of
            // decaying would break.
            EXPECT_LT (buffer.getMagnitude (0, end), 4.0f) << sampleRate << " " << character;
        }
    }
}

TEST (ReverbEngine, BlocksOfAnyLengthGiveTheSameSamples)
{
    EngineSettings modulated;
    modulated.preDelayMs = 12.3f;
    modulated.decaySeconds = 2.0f;
    modulated.slots[0].rateHz = 0.75f;
    modulated.slotDestination = { 2, 0, 0 };
    modulated.slotDepth = { 0.12f, 0.0f, 0.0f };

    EngineSettings stereo = modulated;
    stereo.stereoInput = true;

    // Every destination at once, from an oscillator, the input and the wet signal.
    EngineSettings busy = stereo;
    busy.slotDestination = { 1, 7, 10 };
    busy.slotDepth = { 0.5f, 0.5f, 0.3f };
    busy.slotStage = { 0, 0, 1 };
    busy.slots[1].source = busy.slots[2].source = 0;
    busy.slots[1].releaseMs = busy.slots[2].releaseMs = 50.0f;

    for (const double sampleRate : { 48000.0, 96000.0 })
    {
        for (const auto& settings : { modulated, stereo, busy })
        {
            for (const int channels : { 1, 2 })
            {
                // Plays the same noise in three parts of 4096 samples and changes the settings
                // only between them. The changes thus fall on the same samples for every block
                // length, and nothing but the cutting differs.
                const auto play = [&] (int blockLength)
                {
                    Engine engine (settings, sampleRate, channels);
                    auto buffer = makeNoise (channels, 3 * 4096);

                    for (int third = 0; third < 3; ++third)
                    {
                        for (int done = 0; done < 4096; done += blockLength)
                        {
                            // An empty block before each real one must leave no trace, neither in
                            // the sound nor in the progress of a glide.
                            engine.process (buffer, 4096 * third + done, 0);
                            // The last block of a third is cut to fit: with 500 samples there are
                            // eight full blocks and one of 96.
                            engine.process (buffer, 4096 * third + done, std::min (blockLength, 4096 - done));
                        }

                        // During the second third all that can glide does, and then the modulation stops.
                        auto changed = settings;
                        changed.decaySeconds = 4.0f;
                        changed.characterB = changed.characterC = changed.mix = 0.7f;
                        changed.highShelfDb = 3.0f;

                        // The settings made here hold for the third that follows, so the
                        // modulation is off in the last one. What is set after the last third is
                        // never heard.
                        if (third == 1)
                            changed.slotDestination = {};

                        engine.engine.setParameters (changed);
                    }

                    return buffer;
                };

                const auto whole = play (4096);
                // Without this, an engine that only gives silence would pass the comparisons
                // below.
                EXPECT_GT (whole.getMagnitude (0, whole.getNumSamples()), 0.01f);

                for (const int blockLength : { 1, 7, 64, 500 })
                    EXPECT_TRUE (isEqual (play (blockLength), whole)) << blockLength << " samples at " << sampleRate;
            }
        }
    }
}

TEST (ReverbEngine, AfterAResetNewSettingsTakeEffectAtOnce)
{
    const EngineSettings settings { .decaySeconds = 4.0f, .characterB = 0.7f, .mix = 0.5f };
    Engine fresh (settings), used ({ .decaySeconds = 1.0f });
    auto former = makeNoise (2, 4096), sound = makeNoise (2, 4096), expected = sound;

    used.process (former);
    // The reset has to come before the new settings. Without it they would count as a change
    // during playing, and the mix and decay time would glide from their old values.
    used.engine.reset();
    used.engine.setParameters (settings);
    used.process (sound);
    fresh.process (expected);
    EXPECT_TRUE (isEqual (sound, expected));
}

TEST (ReverbEngine, TheFirstSoundHasTheRoomOfTheSecond)
{
    // A Tank takes characterC as its room size, which glides once it has played. If the first
    // sound already glided there from the default size, it would differ from the second, which
    // starts with the size in place.
    const EngineSettings small { .characterC = 0.7f, .stereoInput = true };
    Engine engine (small);
    auto first = makeNoise (2, 8192), second = first;

    engine.process (first);
    engine.engine.reset();
    engine.process (second);
    EXPECT_TRUE (isEqual (first, second));
}

TEST (ReverbEngine, JumpingSettingsDoNotClick)
{
    const EngineSettings plain { .decaySeconds = 2.0f }, dry { .decaySeconds = 2.0f, .mix = 0.0f },
                         dense { .decaySeconds = 2.0f, .characterA = 1.0f },
                         bright { .decaySeconds = 2.0f, .characterB = 0.8f, .highShelfDb = 6.0f },
                         longer { .decaySeconds = 20.0f }, stereo { .decaySeconds = 2.0f, .stereoInput = 1.0f },
                         modulated { .decaySeconds = 2.0f, .slotDestination = { 2 }, .slotDepth = { 0.12f },
                                     .slots = { { { .rateHz = 0.75f } } } };

    struct { EngineSettings from, to; } cases[] = { { dry, plain }, { plain, dry }, { plain, dense },
                                                    { plain, bright }, { plain, longer }, { plain, stereo },
                                                    { stereo, plain }, { plain, modulated }, { modulated, plain } };

    for (const auto& c : cases)
    {
        Engine engine (c.from);
        Buffer buffer (2, 3 * 44100);

        // A sine of about 200 Hz, since 0.0285 * 44100 / 2π = 200, equal in both channels and far
        // below the 5 kHz where clicks are sought.
        for (int i = 0; i < buffer.getNumSamples(); ++i)
            for (const int channel : { 0, 1 })
                buffer.setSample (channel, i, 0.5f * std::sin (0.0285f * (float) i));

        // Two seconds let the reverb of the sine settle, so that the change of settings is the
        // only event in the last second.
        const int jump = 2 * 44100;
        engine.process (buffer, 0, jump);
        engine.engine.setParameters (c.to);
        engine.process (buffer, jump, 44100);

        // What a click has above 5 kHz, while the tone has nothing there.
        for (const auto* section : juce::dsp::FilterDesign<float>::designIIRHighpassHighOrderButterworthMethod (
                 5000.0f, 44100.0, 8))
        {
            Filter filter { *section };

            // Each section runs over the entire channel before the next one starts, which amounts
            // to a chain. Starting at sample 0 lets the filter's own onset die away before the
            // jump.
            for (int i = 0; i < buffer.getNumSamples(); ++i)
                buffer.setSample (0, i, filter.process (buffer.getSample (0, i)));
        }

        // Only the second after the jump counts. The limit lies 42 dB below the sine's peak of
        // 0.5.
        EXPECT_LT (buffer.getMagnitude (0, jump, 44100), 0.004f) << &c - cases;
    }
}

TEST (ReverbEngine, ABadSampleIsForgotten)
{
    // The last value is finite, but near enough to the largest float, 3.4e38, that squaring it
    // overflows.
    for (const float bad : { std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity(), 1.0e38f })
    {
        Engine engine ({});
        auto buffer = makeNoise (2, 1024);
        buffer.setSample (1, 100, bad);
        engine.process (buffer);

        buffer = makeNoise (2, 8192);
        engine.process (buffer);
        // Taken from the second half, because the engine starts afresh and its tail needs time to
        // return. A NaN level fails both checks, as comparisons with NaN are false.
        const float level = buffer.getRMSLevel (0, 4096, 4096);
        EXPECT_GT (level, 0.001f);
        EXPECT_LT (level, 1.0f);
    }
}

TEST (ReverbEngine, NewParametersAllocateNothing)
{
    Engine engine ({}, 48000.0);
    auto buffer = makeNoise (2, 512);
    juce::Random random (5);

    for (int i = 0; i < 50; ++i)
    {
        EngineSettings s;
        s.preDelayMs = 250.0f * random.nextFloat();
        s.decaySeconds = 0.5f + 19.5f * random.nextFloat();
        s.characterA = random.nextFloat();
        s.characterB = random.nextFloat();
        s.characterC = random.nextFloat();
        s.highShelfDb = 6.0f * random.nextFloat();
        s.stereoInput = random.nextBool();
        s.inputHighPassOn = random.nextBool();
        // Draws from 0 to 10, so destinations are switched on, off and over from block to block,
        // and two slots may share one.
        s.slotDestination = { random.nextInt (11), random.nextInt (11), random.nextInt (11) };
        s.slotDepth = { random.nextFloat(), -random.nextFloat(), random.nextFloat() };
        s.slots[0].shapeCode = random.nextInt (6);
        s.slots[0].rateHz = 5.0f;
        s.slots[1].source = 0;

        // Setting and processing are watched together, since both belong to the audio thread. The
        // noise for the next round is made outside, because building a buffer allocates.
        EXPECT_EQ (watchRealtime ([&]
        {
            engine.engine.setParameters (s);
            engine.process (buffer);
        }), RealtimeUse());

        // Stops the test at the first bad block, so the failure belongs to the settings just
        // drawn.
        ASSERT_TRUE (std::isfinite (buffer.getMagnitude (0, 512)));
        buffer = makeNoise (2, 512);
    }
}

TEST (ReverbEngine, EveryDestinationIsHeard)
{
    const auto play = [] (int destination, float depth)
    {
        EngineSettings s;
        s.mix = 0.5f;
        // The 20000 samples last 0.45 s, in which 3 Hz completes more than one cycle and so moves
        // the destination both ways.
        s.slots[0].rateHz = 3.0f;
        s.slotDestination[0] = destination;
        s.slotDepth[0] = depth;
        auto buffer = makeNoise (2, 20000);
        Engine (s).process (buffer);
        return buffer;
    };

    // Destination 0 modulates nothing. The depth is the same as below, so the destination is the
    // only difference.
    const auto still = play (0, 0.5f);

    for (const int destination : { 1, 2, 3, 4, 5, 6, 7, 8, 10 })
    {
        const auto moved = play (destination, 0.5f);
        EXPECT_FALSE (isEqual (moved, still)) << destination;
        // A loose bound on the loudness, against a modulation that makes the reverb swell out of
        // control; that it is heard at all is checked above.
        EXPECT_NEAR (moved.getRMSLevel (0, 10000, 10000), still.getRMSLevel (0, 10000, 10000), 0.5f) << destination;
    }

    // Destination 9 is missing from the list because it must leave the sound exactly as it is.
    EXPECT_TRUE (isEqual (play (9, 0.5f), still));
}

TEST (ReverbEngine, EveryArrangementSounds)
{
    for (int mode = 0; mode < 4; ++mode)
    {
        for (int recordSet = 0; recordSet < 5; ++recordSet)
        {
            for (const int channels : { 1, 2 })
            {
                EngineSettings s;
                s.mode = mode;
                s.recordSet = recordSet;
                s.decaySeconds = 3.0f;
                // Gives record sets 1 and 3 the stereo input, which covers both kinds of input
                // without doubling the 40 runs.
                s.stereoInput = recordSet % 2 == 1;
                Engine engine (s, 44100.0, channels);
                auto buffer = makeNoise (channels, 44100);
                // Silences the second half, so both levels below come from the tail alone: a tenth
                // of a second right after the noise and the last tenth of the buffer.
                buffer.applyGain (22050, 22050, 0.0f);
                engine.process (buffer);

                for (int c = 0; c < channels; ++c)
                {
                    // The reverb rings on after the input, and dies away.
                    const float early = buffer.getRMSLevel (c, 22050, 4410), late = buffer.getRMSLevel (c, 39690, 4410);
                    EXPECT_GT (early, 0.001f) << mode << " " << recordSet << " " << c;
                    EXPECT_LT (late, early) << mode << " " << recordSet << " " << c;
                }
            }
        }
    }
}

TEST (ReverbEngine, PreDelay)
{
    // Long enough apart that the first sound of both is the same, only later.
    const auto play = [] (float preDelayMs)
    {
        EngineSettings s;
        s.preDelayMs = preDelayMs;
        Buffer buffer (2, 8000);
        buffer.clear();
        buffer.setSample (0, 0, 1.0f);
        Engine (s).process (buffer);
        return buffer;
    };

    const auto direct = play (0.0f), late = play (100.0f);
    // 100 ms are 4410 samples, which must be exactly 0. The impulse stood at sample 0 of this
    // channel, so any dry signal in the default mix would fail here too.
    EXPECT_EQ (late.getMagnitude (0, 4410), 0.0f);

    for (int i = 0; i < 3000; ++i)
        ASSERT_NEAR (late.getSample (0, i + 4410), direct.getSample (0, i), 1.0e-4f) << i;
}

TEST (ReverbEngine, WhatIsSwitchedOnBringsNothingOldBack)
{
    EngineSettings plain, delayed, stereo;
    // A short decay for all three, so that the three silent seconds below are enough for the tail
    // to vanish.
    plain.decaySeconds = delayed.decaySeconds = stereo.decaySeconds = 0.5f;
    delayed.preDelayMs = 200.0f;
    stereo.stereoInput = true;

    for (const auto& s : { delayed, stereo })
    {
        Engine engine (s);
        auto buffer = makeNoise (2, 44100);
        engine.process (buffer);

        // The tail dies away. The delay line, or the second tank, still holds the noise.
        engine.engine.setParameters (plain);
        // The content isn't kept, so the buffer has to be cleared before it can serve as silent
        // input.
        buffer.setSize (2, 3 * 44100);
        buffer.clear();
        engine.process (buffer);

        // Switches the delay or stereo input back on while the input is silent, so whatever sounds
        // now must be left over from the noise.
        engine.engine.setParameters (s);
        buffer.clear();
        engine.process (buffer);
        // The second examined here is longer than the 200 ms of delay, so old noise in the line
        // would have come out by its end. The limit is -100 dB.
        EXPECT_LT (buffer.getMagnitude (0, 44100), 1.0e-5f) << s.preDelayMs;
    }
}
