/*
 * Plays KelvorProcessor the way a host would and checks what comes out: parameter texts, levels,
 * clicks, latencies, meters, and how the audio thread behaves. A typical test sets parameters,
 * calls prepare, sends a second of sound through play and measures the end of it, after the
 * compressor has settled. What is set before prepare counts from the first sample; what is set
 * while sound is playing takes the path of a change, with its fades. Buffers hold the main
 * channels first and those of the side chain after them.
 */
#include "kelvor/KelvorProcessor.h"
#include "qelt/testing/TestHost.h"
#include "testing/Messages.h"

using namespace qelt;
using namespace qelt::kelvor;
using namespace qelt::testHost;

static constexpr double sampleRate = 44100.0;

/** A second of a loud sine; the main input may be softer than the side chain. */
static juce::AudioBuffer<double> playSine (KelvorProcessor& processor, double mainLevel = 1.0)
{
    const auto sine = makeSine<double> (1.0, int (sampleRate));
    juce::AudioBuffer<double> sound (processor.getTotalNumInputChannels(), int (sampleRate));

    for (int channel = 0; channel < sound.getNumChannels(); ++channel)
        for (int i = 0; i < sound.getNumSamples(); ++i)
            sound.setSample (channel, i,
                             sine[size_t (i)] * (channel < processor.getMainBusNumInputChannels() ? mainLevel : 1.0));

    play (processor, sound);
    return sound;
}

/** In decibels, at the end, when the compressor has settled. */
static double getPeak (const juce::AudioBuffer<double>& sound, int channel = 0)
{
    // The last tenth of a second, so a sound must have at least 4410 samples.
    return juce::Decibels::gainToDecibels (sound.getMagnitude (channel, sound.getNumSamples() - 4410, 4410));
}

//==============================================================================
// Hosts keep automation by index and position, projects by name and text: none of it may change.
TEST (Kelvor, ShowsItsParametersToTheHost)
{
    // The texts of a continuous parameter are those at its ends and in its middle.
    const struct { const char* name; const char* hostName; const char* label; bool hasSteps; const char* start;
                   const char* texts; } cases[] = {
        { "SideHP",         "SC Filter Freq",   "Hz", false, "120",       "40|150|260" },
        { "SideHPOn",       "SC Filter On",     "",   true,  "On",        "Off|On" },
        { "Attack",         "Attack",           "ms", false, "10",        "0.10|7.7|600" },
        { "CompressorMode", "Mode",             "",   true,  "0.0",
          "0.0|0.1|0.2|0.3|0.4|0.5|0.6|0.7|0.8|0.9|1.0" },
        { "Release",        "Release",          "ms", false, "100",       "5.0|100|2000" },
        { "Ratio",          "Ratio",            ":1", false, "4.0",       "1.1|2.0|10.9" },
        { "Threshold",      "Thresh.",          "dB", false, "-10.0",     "-48.0|-24.0|0.0" },
        { "Knee",           "Knee",             "",   false, "0.50",      "0.00|0.50|1.00" },
        { "Makeup",         "Makeup",           "dB", false, "0.0",       "-12.0|0.0|12.0" },
        { "DryMix",         "DryMix",           "%",  false, "0.0",       "0.0|50.0|100.0" },
        { "Output",         "Output",           "dB", false, "0.0",       "-12.0|0.0|12.0" },
        { "StereoMode",     "Stereo Mode",      "",   true,  "Stereo",    "Mono|Stereo" },
        { "Quality",        "Quality",          "",   true,  "Precise",   "Live|Eco|Precise" },
        { "Bypass",         "Bypass",           "",   true,  "Off",       "Off|On" },
        { "SidechainMode",  "Sidechain Mode",   "",   true,  "Int. SC",   "Int. SC|Ext. SC" },
        { "DeltaMode",      "Delta",            "",   true,  "Off",       "Off|On" },
        { "MeterRange",     "Meter Range",      "",   true,  "6 dB",
          "2 dB|3 dB|4 dB|6 dB|9 dB|12 dB|18 dB|24 dB|32 dB" },
        { "MeterMode",      "Meter Mode",       "",   true,  "Relative",  "Relative|Absolute" },
        { "MeterSource",    "Meter Source",     "",   true,  "Effective", "Internal|Effective" },
        { "MeterSpeed",     "Meter Speed",      "",   true,  "Slow",      "Slow|Fast" },
    };

    KelvorProcessor processor;
    // Must hold before the loop, which uses each parameter's index as the row in cases; the rows
    // are in the order of ParameterIndex.
    ASSERT_EQ (processor.getParameters().size(), int (std::size (cases)));
    EXPECT_EQ (processor.getBypassParameter(), processor.getParameters()[bypass]);

    for (auto* shown : processor.getParameters())
    {
        const auto& c = cases[shown->getParameterIndex()];
        SCOPED_TRACE (c.name);
        EXPECT_EQ (processor.getParams().getParameter (shown->getParameterIndex()).getName(), c.name);
        EXPECT_EQ (shown->getName (100), c.hostName);
        EXPECT_EQ (shown->getLabel(), c.label);
        EXPECT_EQ (shown->getCurrentValueAsText(), c.start);
        EXPECT_EQ (shown->getText (shown->getDefaultValue(), 100), c.start);
        EXPECT_TRUE (shown->isAutomatable());

        const auto texts = juce::StringArray::fromTokens (c.texts, "|", "");
        EXPECT_EQ (shown->getAllValueStrings(), c.hasSteps ? texts : juce::StringArray());
        EXPECT_EQ (shown->getNumSteps(),
                   c.hasSteps ? texts.size() : juce::AudioProcessor::getDefaultNumParameterSteps());

        for (int i = 0; i < texts.size(); ++i)
        {
            // The texts are spread evenly over 0 to 1: three lie at 0, 0.5 and 1, the eleven modes
            // 0.1 apart. Each row has two or more, so this doesn't divide by zero.
            const float position = float (i) / float (texts.size() - 1);
            EXPECT_EQ (shown->getText (position, 100), texts[i]);
            // A shown text is rounded, so the way back needs a tolerance. In the middle of Attack
            // stands 7.7, while the geometric mean of 0.1 and 600 is about 7.75; on a logarithmic
            // scale 7.7 lies at about 0.4993.
            EXPECT_NEAR (shown->getValueForText (texts[i]), position, 0.001f);
        }
    }

    // "9 dB" is the fifth of nine steps, at 4 / 8, and must be found without its unit.
    EXPECT_EQ (processor.getParameters()[meterRange]->getValueForText ("9"), 0.5f) << "typed into the host's field";
}

TEST (Kelvor, Compresses)
{
    KelvorProcessor processor;
    set (processor, compressorMode, "0.9");
    set (processor, threshold, "-20");
    prepare (processor, sampleRate);
    const auto sound = playSine (processor);
    // The sine comes in at 0 dB and the ratio has its default of 4. Plain arithmetic would give
    // -20 + 20 / 4 = -15 dB; the expected level lies 0.8 dB above that. Further tests count on the
    // same number, so a new default ratio would move them as well.
    EXPECT_NEAR (getPeak (sound), -14.2, 0.1);
    EXPECT_NEAR (getPeak (sound, 1), -14.2, 0.1);
}

TEST (Kelvor, SettingsReachTheEngineThatTakesOver)
{
    KelvorProcessor processor;
    prepare (processor, sampleRate);
    set (processor, stereoMode, "Mono");
    set (processor, compressorMode, "0.9");
    playSine (processor);
    // Changed while the processor runs in mono, so the stereo side has to know of it when it takes
    // over. Its output must then have the same level as in Compresses.
    set (processor, threshold, "-20");
    playSine (processor);
    set (processor, stereoMode, "Stereo");
    EXPECT_NEAR (getPeak (playSine (processor)), -14.2, 0.1);
}

/** In decibels: the peak of the fourth difference, in which a wave of 200 Hz vanishes and a step is 16 dB louder. */
static double getClick (const juce::AudioBuffer<double>& sound)
{
    double peak = 0.0;

    for (int channel = 0; channel < sound.getNumChannels(); ++channel)
    {
        const auto* x = sound.getReadPointer (channel);

        // For a sine the fourth difference scales by (2 sin (pi f / rate))^4: 200 Hz at 44100 Hz
        // comes out about 124 dB lower. Whatever is found above -60 dB can't be the wave itself.
        for (int i = 4; i < sound.getNumSamples(); ++i)
            peak = std::max (peak, std::abs (x[i] - 4.0 * x[i - 1] + 6.0 * x[i - 2] - 4.0 * x[i - 3] + x[i - 4]));
    }

    return juce::Decibels::gainToDecibels (peak);
}

TEST (Kelvor, SwitchesWithoutAClickOrABurst)
{
    const struct { int parameter; const char* from; const char* to; } cases[] = {
        { deltaMode, "Off", "On" },       { deltaMode, "On", "Off" },       { bypass, "Off", "On" },
        { stereoMode, "Stereo", "Mono" }, { stereoMode, "Mono", "Stereo" },
        { quality, "Precise", "Eco" },    { quality, "Eco", "Live" },       { quality, "Live", "Precise" },
        { compressorMode, "0.9", "0.8" }, { compressorMode, "0.9", "0.2" },
        { compressorMode, "0.8", "0.9" },
    };

    // Mode 0.9 has neither feedback nor a second release stage, 0.5 has both. The third run
    // repeats the first with the latencies for Ardour.
    const std::pair<const char*, bool> runs[] = { { "0.9", false }, { "0.5", false }, { "0.9", true } };

    for (const auto& [mode, isInArdour] : runs)
    {
        for (const auto& c : cases)
        {
            SCOPED_TRACE (testing::Message() << c.parameter << " " << c.to << " in mode " << mode);
            KelvorProcessor processor (isInArdour);
            set (processor, compressorMode, mode);
            set (processor, threshold, "-20");
            set (processor, output, "6");
            // Comes after the mode, so in the rows about compressorMode the value of from replaces
            // that of the run.
            set (processor, c.parameter, c.from);
            prepare (processor, sampleRate);

            // Each second begins and ends at the crest of a wave.
            const auto playSecond = [&]
            {
                juce::AudioBuffer<double> sound (4, int (sampleRate));

                // 200 whole waves fill the second, so the next buffer continues without a jump. At
                // a crest a gap shows at its largest, while at a zero crossing it could pass
                // unnoticed.
                for (int i = 0; i < sound.getNumSamples(); ++i)
                    for (int channel = 0; channel < 4; ++channel)
                        sound.setSample (channel, i, 0.5 * std::cos (2.0 * std::numbers::pi * 200.0 * i / sampleRate));

                play (processor, sound);
                return sound;
            };

            const auto before = playSecond();
            set (processor, c.parameter, c.to);
            const auto after = playSecond();
            const auto loudest = std::max (getPeak (before), getPeak (after));
            EXPECT_LT (getClick (after), -60.0);
            // Looks at the whole second, not just its end: a burst right after the switch must not
            // rise more than 0.2 dB above the louder of the two settled levels.
            EXPECT_LT (juce::Decibels::gainToDecibels (after.getMagnitude (0, 0, int (sampleRate))), loudest + 0.2);
        }
    }
}

// The threshold counts at once: the makeup gain that belonged to the former one mustn't stay.
TEST (Kelvor, NoChangeOfStateIsLouderThanBothStates)
{
    juce::MemoryBlock project;
    // Each way leads back to the plain sound that the round began with, by another route through
    // the preset code.
    const std::pair<const char*, std::function<void (KelvorProcessor&)>> ways[] = {
        { "A/B",        [] (auto& p) { p.getPresetState().selectA(); } },
        { "undo",       [] (auto& p) { p.getPresetState().undo(); } },
        { "program",    [] (auto& p) { p.setCurrentProgram (1); } },
        { "reset",      [] (auto& p) { p.getPresetState().reloadCurrentPreset(); } },
        { "project",    [&] (auto& p) { p.setStateInformation (project.getData(), int (project.getSize())); } }
    };

    for (const char* chosenQuality : { "Live", "Eco", "Precise" })
    {
        for (const auto& [name, goBack] : ways)
        {
            KelvorProcessor processor;
            set (processor, quality, chosenQuality);
            prepare (processor, sampleRate, 32);

            const auto playBass = [&]
            {
                // A quarter of full scale is about -12 dB: just below the default threshold of -10
                // dB, but far above the one that the other state sets.
                const auto sine = makeSine<double> (0.25, int (sampleRate), 50.0);
                juce::AudioBuffer<double> sound (4, int (sampleRate));

                for (int channel = 0; channel < 4; ++channel)
                    sound.copyFrom (channel, 0, sine.data(), int (sampleRate));

                play (processor, sound, 32);
                return sound;
            };

            const double plain = getPeak (playBass());
            processor.getStateInformation (project);
            auto& state = processor.getPresetState();
            state.copyAToB();
            state.selectB();
            // Positions, not values: 0.375 of the way from -48 to 0 dB is a threshold of -30 dB,
            // 0.875 from -12 to 12 dB is a makeup of 9 dB. If that makeup stayed for a moment
            // without its threshold, the plain sound would be 9 dB too loud.
            state.setParameterValues ({ { sideHPOn, 0.0f }, { threshold, 0.375f }, { makeup, 0.875f },
                                        { quality, 1.0f } });
            playBass();
            const double compressed = getPeak (playBass());
            goBack (processor);
            const auto after = playBass();
            EXPECT_NEAR (getPeak (after), plain, 0.1) << name << ", " << chosenQuality;
            EXPECT_LT (juce::Decibels::gainToDecibels (after.getMagnitude (0, 0, int (sampleRate))),
                       std::max (plain, compressed) + 0.5) << name << ", " << chosenQuality;
        }
    }
}

// Automation passes "Eco" on its way to "Live", and the states A and B may differ in both settings.
TEST (Kelvor, ChangesInQuickSuccessionDontClick)
{
    // In samples: about 1, 7 and 23 milliseconds, so that a change can meet the one before it at
    // different stages.
    for (const int pause : { 50, 300, 1000 })
    {
        KelvorProcessor processor;
        set (processor, compressorMode, "0.9");
        set (processor, threshold, "-20");
        prepare (processor, sampleRate);
        juce::AudioBuffer<double> sound (4, 2 * int (sampleRate));
        int position = 0;

        for (int i = 0; i < sound.getNumSamples(); ++i)
            for (int channel = 0; channel < 4; ++channel)
                sound.setSample (channel, i, 0.5 * std::cos (2.0 * std::numbers::pi * 200.0 * i / sampleRate));

        const auto playUntil = [&] (int end)
        {
            // Refers to the memory of sound, so play leaves its output there and the pieces join
            // into one recording.
            juce::AudioBuffer<double> part (sound.getArrayOfWritePointers(), 4, position, end - position);
            play (processor, part, 50);
            position = end;
        };

        playUntil (int (sampleRate));
        set (processor, quality, "Live");
        playUntil (position + pause);
        set (processor, stereoMode, "Mono");
        playUntil (position + pause);
        set (processor, quality, "Eco");
        playUntil (sound.getNumSamples());
        // The latency of Eco, the last choice; a step that was held up must not leave that of
        // Live, which is 0.
        EXPECT_EQ (processor.getReportedLatency(), 171);
        // From 0.5 to 1.5 seconds: it leaves out the compressor's start, and the changes, from 1
        // second on, lie in the middle.
        const juce::AudioBuffer<double> settled (sound.getArrayOfWritePointers(), 4, int (sampleRate) / 2,
                                                 int (sampleRate));
        EXPECT_LT (getClick (settled), -60.0) << pause;
    }
}

// A project's state and the first automation may come after the host has prepared the plug-in, or has stopped it.
TEST (Kelvor, StartsWithTheSettingsOfTheFirstBlock)
{
    const auto change = [] (KelvorProcessor& processor)
    {
        set (processor, output, "-12");
        set (processor, threshold, "-20");
        set (processor, stereoMode, "Mono");
        set (processor, quality, "Eco");
        set (processor, bypass, "Off");
    };

    const auto playAndCompare = [] (KelvorProcessor& processor, const juce::AudioBuffer<double>& expected)
    {
        const auto sound = playSine (processor);

        // Exact equality, since from the first sample on there may be no trace of a fade or of
        // former settings.
        for (int i = 0; i < sound.getNumSamples(); ++i)
            ASSERT_EQ (sound.getSample (0, i), expected.getSample (0, i)) << i;
    };

    KelvorProcessor reference;
    change (reference);
    prepare (reference, sampleRate);
    const auto expected = playSine (reference);

    KelvorProcessor processor;
    set (processor, bypass, "On");
    prepare (processor, sampleRate);

    // A block without samples may come before the first sound. It must not use up startsAfresh, or
    // the settings made after it would fade in.
    juce::AudioBuffer<double> empty (4, 0);
    juce::MidiBuffer midi;
    processor.processBlock (empty, midi);

    // By the host's automation, and as a state, of which the processor hears at once.
    change (processor);
    playAndCompare (processor, expected);

    // Saved while the expected settings are in force. Then other settings and a second of sound
    // fill the engine, and reset has to make it forget both.
    juce::MemoryBlock state;
    processor.getStateInformation (state);
    set (processor, output, "12");
    set (processor, stereoMode, "Stereo");
    set (processor, quality, "Precise");
    playSine (processor);
    processor.reset();
    processor.setStateInformation (state.getData(), int (state.getSize()));
    playAndCompare (processor, expected);
}

TEST (Kelvor, SoundOfLongAgoDoesNotComeBack)
{
    const struct { int parameter; const char* away; const char* back; } cases[] = {
        { stereoMode, "Mono", "Stereo" }, { bypass, "On", "Off" },
    };

    for (const auto& c : cases)
    {
        KelvorProcessor processor;
        prepare (processor, sampleRate);
        playSine (processor);
        set (processor, c.parameter, c.away);
        playSine (processor);
        // A silent second while the other setting is in force. Sound from the first second that
        // still sat in a delay or filter would come out after switching back.
        playSine (processor, 0.0);
        set (processor, c.parameter, c.back);
        // A main level of 0 silences the main input alone; the side chain channels keep playing,
        // but by default they aren't listened to.
        EXPECT_LT (playSine (processor, 0.0).getMagnitude (0, 0, int (sampleRate)), 1.0e-12) << c.away;
    }
}

// A single channel takes samples of any size. They may be loud, but they must not stay.
TEST (Kelvor, MonoTrackRecoversFromAnySample)
{
    // Mode 0.0 has neither feedback nor a second release stage, 0.3 has both, and in feedback a
    // wild value could keep itself alive.
    for (const auto* mode : { "0.0", "0.3" })
    {
        // NaN spreads through any sum it enters, -3.0e38 lies near the end of float's range, and
        // 1.0e300 is far beyond it.
        for (const double wild : { std::nan (""), 1.0e12, -3.0e38, 1.0e300 })
        {
            KelvorProcessor processor;
            ASSERT_TRUE (setLayout (processor, 1, 1, 1));
            set (processor, compressorMode, mode);
            prepare (processor, sampleRate);
            playSine (processor);
            const double before = getPeak (playSine (processor));

            juce::AudioBuffer<double> burst (2, 100);
            burst.clear();
            std::fill_n (burst.getWritePointer (0), 100, wild);
            play (processor, burst);

            // Gives the release time to finish: the second stage of mode 0.3 has times of up to
            // 2.1 seconds. A NaN left in the engine would fail the check below, as it is near
            // nothing.
            for (int second = 0; second < 5; ++second)
                playSine (processor);

            EXPECT_NEAR (getPeak (playSine (processor)), before, 0.5) << mode << ", " << wild;
        }
    }
}

TEST (Kelvor, ListensToTheSidechain)
{
    for (const int numSidechain : { 1, 2 })
    {
        KelvorProcessor processor;
        ASSERT_TRUE (setLayout (processor, 2, 2, numSidechain));
        set (processor, compressorMode, "0.9");
        set (processor, threshold, "-20");
        prepare (processor, sampleRate);
        // The main input at 0.01, or -40 dB, stays below the threshold and passes unchanged,
        // though the side chain is at 0 dB.
        EXPECT_NEAR (getPeak (playSine (processor, 0.01)), -40.0, 0.1);
        set (processor, sidechainMode, "Ext. SC");
        // Now the side chain at 0 dB sets the gain: -40 - 14.2 = -54.2 dB, also when its one
        // channel serves both main channels.
        EXPECT_NEAR (getPeak (playSine (processor, 0.01)), -54.2, 0.1);
    }
}

TEST (Kelvor, TakesTheBusesThatItCanProcess)
{
    // Channels of main input, output and side chain. The first list has to be taken, the second
    // refused, such as 1, 1, 2 with more side chain than main channels.
    expectBuses<KelvorProcessor> ({ { 1, 1, 0 }, { 1, 1, 1 }, { 2, 2, 0 }, { 2, 2, 1 }, { 2, 2, 2 } },
                                  { { 1, 1, 2 }, { 1, 2, 0 }, { 2, 1, 0 }, { 3, 3, 0 }, { 2, 2, 3 }, { 0, 0, 0 } });
}

TEST (Kelvor, TellsTheLatencyOfEachQuality)
{
    const struct { const char* quality; double rate; int latency; } cases[] = {
        { "Live", 44100.0, 0 }, { "Eco", 44100.0, 171 }, { "Precise", 44100.0, 184 }, { "Live", 96000.0, 0 },
    };

    KelvorProcessor processor;
    EXPECT_GT (processor.getTailLengthSeconds(), 0.0) << "JUCE asks before it prepares the plug-in";

    for (const auto& c : cases)
    {
        set (processor, quality, c.quality);
        processor.prepareToPlay (c.rate, 512);
        EXPECT_EQ (processor.getLatencySamples(), c.latency) << c.quality;
    }

    // While it plays, the host hears of it a moment later.
    prepare (processor, sampleRate);
    processor.setParameterValue (quality, 1.0f);
    playSine (processor);
    EXPECT_EQ (processor.getLatencySamples(), 0) << "not from the audio thread";

    // The latency that the host sees changes by way of the message thread, so the test has to run
    // the messages itself.
    EXPECT_TRUE (runMessagesUntil ([&] { return processor.getLatencySamples() == 184; }));
}

TEST (Kelvor, IsLaterInArdourByAFewSamplesAndNothingElse)
{
    for (const double rate : { 44100.0, 96000.0 })
    {
        for (const char* chosenQuality : { "Live", "Eco", "Precise" })
        {
            for (const char* isBypassed : { "Off", "On" })
            {
                KelvorProcessor elsewhere (false), inArdour (true);
                juce::AudioBuffer<double> sounds[2];

                for (auto* processor : { &elsewhere, &inArdour })
                {
                    set (*processor, quality, chosenQuality);
                    set (*processor, bypass, isBypassed);
                    prepare (*processor, rate);
                    sounds[processor == &inArdour] = playSine (*processor);
                }

                const int latency = inArdour.getLatencySamples(), delay = latency - elsewhere.getLatencySamples();
                EXPECT_EQ (latency % 8, 0);
                // The latency is raised to the next multiple of 8 and no further: 171 becomes 176,
                // a delay of 5, while 184 = 23 * 8 stays.
                ASSERT_TRUE (delay >= 0 && delay < 8) << delay;

                // The samples before delay have no counterpart. From there on the two must agree
                // exactly, with bypass too, whose signal has to be delayed alike.
                for (int i = delay; i < int (sampleRate); ++i)
                    ASSERT_EQ (sounds[1].getSample (1, i), sounds[0].getSample (1, i - delay))
                        << i << ", " << chosenQuality << " at " << rate << ", bypass " << isBypassed;
            }
        }
    }
}

TEST (Kelvor, EditorHearsOnlyOfALatencyThatItChangedItself)
{
    KelvorProcessor processor;
    prepare (processor, sampleRate);
    EXPECT_FALSE (processor.takeLatencyChanged());

    // As when the audio thread is busy, and has to find the change itself.
    processor.getPresetState().setParameterValue (quality, 0.5);
    playSine (processor);
    EXPECT_TRUE (processor.takeLatencyChanged());
    EXPECT_EQ (processor.getReportedLatency(), 171);

    processor.getParameters()[quality]->setValue (0.0f);
    // The editor changes something else right after the host's step. No block is played before the
    // checks, and the new latency must still count as the host's.
    processor.setParameterValue (threshold, 0.5f);
    EXPECT_EQ (processor.getReportedLatency(), 0);
    EXPECT_FALSE (processor.takeLatencyChanged()) << "that was the host's automation";

    // The second of two quick steps waits for the first one's fade.
    playSine (processor);
    processor.setParameterValue (quality, 0.5f);
    // About 23 ms of silence, enough for the processor to take up the first step and report its
    // latency.
    juce::AudioBuffer<double> block (4, 1000);
    block.clear();
    play (processor, block);
    EXPECT_TRUE (processor.takeLatencyChanged());
    processor.setParameterValue (quality, 1.0f);
    playSine (processor);
    EXPECT_TRUE (processor.takeLatencyChanged());
    EXPECT_EQ (processor.getReportedLatency(), 184);

    // Some hosts prepare the plug-in anew because of the first step's latency.
    processor.setParameterValue (quality, 0.5f);
    play (processor, block);
    EXPECT_TRUE (processor.takeLatencyChanged());
    processor.setParameterValue (quality, 1.0f);
    // prepareEngine takes the flag over while the second step is still waiting, so that step
    // counts as the editor's here as well.
    prepare (processor, sampleRate);
    EXPECT_TRUE (processor.takeLatencyChanged());
}

TEST (Kelvor, RendersOfflineAtTheHighestQualityIfAsked)
{
    // Set on one instance and read by another: the option is shared and outlives both.
    ASSERT_TRUE (KelvorProcessor().setAlwaysHighestQuality (true));
    KelvorProcessor processor;
    set (processor, quality, "Live");

    // Some hosts prepare the plug-in for it, others only say it with each block.
    for (const bool preparesForIt : { true, false })
    {
        for (const bool offline : { true, false })
        {
            const int latency = offline ? 184 : 0;
            processor.setNonRealtime (offline);

            if (preparesForIt)
            {
                prepare (processor, sampleRate);
                EXPECT_EQ (processor.getLatencySamples(), latency);
            }

            playSine (processor);
            // Comes straight from the engine, while the latency told to the host needs the message
            // loop. Without a new prepare, this shows the switch at once.
            EXPECT_EQ (processor.getTailLengthSeconds(), latency / sampleRate) << preparesForIt;
        }
    }

    // The option outlives this test, so it must be put back for the others.
    processor.setAlwaysHighestQuality (false);
}

TEST (Kelvor, ProgramsLeaveTheQualityAlone)
{
    KelvorProcessor processor;
    set (processor, quality, "Live");
    set (processor, threshold, "-20");
    processor.setCurrentProgram (1);
    EXPECT_EQ (processor.getParams().getParameter (quality).getText(), "Live");
    EXPECT_EQ (processor.getParams().getParameter (threshold).getText(), "-10.0");
}

TEST (Kelvor, SnapPointsCanBeEditedInTheSettings)
{
    EXPECT_EQ (KelvorProcessor().getParams().getParameter (knee).getSnapPointsText(),
               "0.00,0.10,0.20,0.30,0.40,0.50,0.60,0.70,0.80,0.90,1.00");
    const auto file = SettingsFile::open ("QELT Kelvor.conf");
    const auto before = file->getSetting ("snap", "Knee").value_or ("");
    file->setSetting ("snap", "Knee", "0.25,0.75");
    EXPECT_EQ (KelvorProcessor().getParams().getParameter (knee).getSnapPointsText(), "0.00,0.25,0.75,1.00");
    // The file is shared with the instances of other tests, so the former text goes back.
    file->setSetting ("snap", "Knee", before);
}

TEST (Kelvor, MetersFollowTheSound)
{
    KelvorProcessor processor;
    const auto get = [&] (int id)
    {
        processor.requestValue (id);
        processor.serveRequests();
        EXPECT_TRUE (processor.isValueValid (id));
        return double (processor.getStoredValue (id));
    };

    set (processor, compressorMode, "0.9");
    set (processor, threshold, "-20");
    prepare (processor, sampleRate);
    // Nothing has played yet, so the level of 0 is raised to 1.0e-10 and reads as -200 dB.
    EXPECT_NEAR (get (KelvorProcessor::level), -200.0, 0.01);

    for (const auto* speed : { "Slow", "Fast" })
    {
        set (processor, meterSpeed, speed);
        playSine (processor);
        // The meter's gain is linear. As the sine comes in at 0 dB, the gain in decibels equals
        // the output level expected in Compresses.
        EXPECT_NEAR (juce::Decibels::gainToDecibels (get (KelvorProcessor::gain)), -14.2, 0.3) << speed;
        EXPECT_NEAR (get (KelvorProcessor::level), 0.0, 2.0);
    }
}

//==============================================================================
TEST (Kelvor, AudioThreadGoesOnWhateverOthersDo)
{
    KelvorProcessor processor;
    prepare (processor, sampleRate);
    auto& state = processor.getPresetState();
    juce::MemoryBlock project;

    // The lambda works while the processor plays and asks for the end by returning true in round
    // 11, after quality has gone through its three steps and the mode through its eleven.
    const auto use = playWhile (processor, [&] (int round)
    {
        processor.setParameterValue (quality, float (round % 3) * 0.5f);
        processor.setParameterValue (compressorMode, float (round % 11) * 0.1f);
        EXPECT_TRUE (state.saveAsUserPreset ("Preset " + juce::String (round)));
        EXPECT_TRUE (state.deleteUserPreset (state.getParameters().getCurrentProgram(), state.getCurrentProgramName()));
        state.copyAToB();
        state.undo();
        processor.setCurrentProgram (round % 14);
        processor.getStateInformation (project);
        processor.setStateInformation (project.getData(), int (project.getSize()));

        for (int id = 0; id < KelvorProcessor::numDataIds; ++id)
            processor.fetchValue (id);

        return round >= 11;
    });

    EXPECT_EQ (use, RealtimeUse());
}

TEST (Kelvor, AudioThreadMayChangeEveryParameterItself)
{
    KelvorProcessor processor;
    prepare (processor, sampleRate);
    juce::AudioBuffer<float> buffer (4, 64);
    buffer.clear();
    juce::MidiBuffer midi;

    for (auto* parameter : processor.getParameters())
    {
        for (const float value : { 0.0f, 0.5f, 1.0f })
        {
            const auto use = watchRealtime ([&]
            {
                // A host may apply automation on the audio thread, so the change itself is watched
                // together with the block that takes it up.
                parameter->setValue (value);
                processor.processBlock (buffer, midi);
            });

            EXPECT_EQ (use, RealtimeUse()) << parameter->getName (100);
        }
    }
}

TEST (Kelvor, ResourcesAreFoundByName)
{
    int size = 0;
    const auto* help = kelvorProduct.getNamedResource ("help_json", size);
    ASSERT_NE (help, nullptr);
    // A zero follows the data and isn't counted in size, so a text can also be read as a C string,
    // as happens with defaultHelp_xml below.
    EXPECT_EQ (help[size], 0);
    EXPECT_EQ (juce::JSON::parse (juce::String::fromUTF8 (help, size))["help"]
                   .getDynamicObject()->getProperties().size(), 17);
    EXPECT_EQ (juce::StringArray::fromLines (
                   juce::String::fromUTF8 (kelvorProduct.getNamedResource ("ru_labels_utf8_txt", size)))[10],
               juce::String::fromUTF8 ("дБ"));

    // Unknown names give null and a size of 0. A file name with a dot is unknown as well, since
    // the names have an underscore there. size still holds a former length here, so the call has
    // to clear it.
    for (const auto* missing : { "authors_txt", "help.json", "", static_cast<const char*> (nullptr) })
    {
        EXPECT_EQ (kelvorProduct.getNamedResource (missing, size), nullptr);
        EXPECT_EQ (size, 0);
    }

    // What the products share.
    const auto* noise = kelvorProduct.getNamedResource ("Knob_Noise_png", size);
    EXPECT_EQ (juce::ImageFileFormat::loadFrom (noise, size_t (size)).getBounds(), juce::Rectangle<int> (192, 192));
    const auto defaultHelp = juce::parseXML (kelvorProduct.getNamedResource ("defaultHelp_xml", size));
    ASSERT_NE (defaultHelp, nullptr);
    EXPECT_EQ (defaultHelp->getNumChildElements(), 7);
}
