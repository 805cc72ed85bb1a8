/*
 * Checks Lumen through a test host: its presets and parameters, the spectra and tones it gives for
 * known sound, and its work beside another thread. A typical test sets parameters, prepares the
 * processor, plays a buffer and waits until a spectrum is finished. In place of the editor,
 * fetchValue tells whether a value is there and getStoredValue returns it. The waiting loops have
 * no time limit, so a test must play enough sound for a frame, with a visible plot on the source
 * it asks for.
 */
#include "lumen/LumenProcessor.h"
#include "qelt/core/Instances.h"
#include "qelt/testing/TestHost.h"
#include <lumen_resources.h>

using namespace qelt;
using namespace qelt::lumen;
using namespace qelt::testHost;

// Medium precision has frames of 9600 samples, so its bins are 48000 / 9600 = 5 Hz apart and tones
// of whole kilohertz lie exactly on a bin. The exact comparisons with getTone depend on that.
static constexpr double sampleRate = 48000.0;

/** Channel after channel, each has a sine of 1000, 2000, 3000, 4000 Hz. */
static juce::AudioBuffer<double> makeTones (int numChannels, int length)
{
    // The main bus has the first channels: with a mono bus and a stereo side chain, the bus gets
    // 1000 Hz and the side chain 2000 and 3000 Hz.
    juce::AudioBuffer<double> sound (numChannels, length);

    for (int channel = 0; channel < numChannels; ++channel)
        sound.copyFrom (channel, 0, makeSine<double> (1.0, length, 1000.0 * (channel + 1), sampleRate).data(), length);

    return sound;
}

// Subtracts b from a copy of a and takes the peak of all channels, so 0.0 stands for equal samples
// throughout. Both need the same length, and b at least the channels of a.
static double getLargestDifference (const juce::AudioBuffer<double>& a, const juce::AudioBuffer<double>& b)
{
    auto difference = a;

    for (int channel = 0; channel < a.getNumChannels(); ++channel)
        difference.addFrom (channel, 0, b, channel, 0, b.getNumSamples(), -1.0);

    return difference.getMagnitude (0, difference.getNumSamples());
}

/** The frequency of the highest bin, in kHz; 0 for silence. */
static double getTone (const Spectrum& spectrum, size_t lane)
{
    // Starts at a small power instead of 0, so that rounding noise doesn't count as a tone. Lane 0
    // is left and lane 1 right; a mono bus is expected to give the same in both.
    double highest = 1.0e-6, frequency = 0.0;

    for (size_t i = 0; i < spectrum.bins.size(); ++i)
    {
        const auto& bin = spectrum.bins[i];
        const double power = bin.real[lane] * bin.real[lane] + bin.imaginary[lane] * bin.imaginary[lane];

        if (power > highest)
        {
            highest = power;
            frequency = spectrum.frequencies[i] / 1000.0;
        }
    }

    return frequency;
}

//==============================================================================
TEST (LumenParameters, FactoryPresetsHoldWhatTheirFileSays)
{
    LumenProcessor processor;
    const auto presets
        = juce::parseXML (juce::String::fromUTF8 (lumen_resources::presets_xml, lumen_resources::presets_xmlSize));
    // Has to agree with the number of factory slots in createParameterSet; with the 30 user slots
    // it makes the 39 programs below.
    ASSERT_EQ (presets->getNumChildElements(), 9);
    int slot = 0;

    for (const auto* preset : presets->getChildIterator())
    {
        processor.setCurrentProgram (slot);
        EXPECT_EQ (processor.getProgramName (slot++), preset->getStringAttribute ("_Name_"));
        const auto& values = *preset->getFirstChildElement();

        for (int i = 0; i < values.getNumAttributes(); ++i)
        {
            const auto& name = values.getAttributeName (i);

            // File and instance names are string values and not in the list of parameters, where
            // the search for them would fail.
            if (const auto& parameters = processor.getParams();
                ! name.startsWith ("plotSourceFile") && ! name.startsWith ("plotSourceInstance"))
            {
                const auto found = std::find_if (parameters.begin(), parameters.end(), [&] (auto& p)
                {
                    return p->getName() == name;
                });
                ASSERT_NE (found, parameters.end()) << name;
                EXPECT_EQ ((*found)->getText(), values.getAttributeValue (i)) << name;
            }
        }
    }

    EXPECT_EQ (processor.getNumPrograms(), 39);
}

TEST (LumenParameters, StartWithTheDefaultPreset)
{
    LumenProcessor processor;
    // 5 general ones, 4 plots with 10 each and another 5.
    EXPECT_EQ (processor.getParameters().size(), 50);
    // createParameterSet gives 11, "Slope 6.5 dB/Oct", as the default, so this text shows that a
    // new processor takes its values from a preset.
    EXPECT_EQ (get (processor, fftWeighting), "Slope 3 dB/Oct");
    EXPECT_EQ (get (processor, getPlotParameter (0, plotColour)), "Cold Spectr.");
    EXPECT_EQ (get (processor, getPlotParameter (3, plotDecode)), "Diff");

    for (auto* parameter : processor.getParameters())
        EXPECT_EQ (parameter->isAutomatable(), parameter->getName (100).contains ("Offset"))
            << parameter->getName (100);
}

TEST (LumenParameters, UserPresetsComeBackInTheNextInstance)
{
    const auto name = juce::String::fromUTF8 ("Übersicht");
    juce::StringArray saved, loaded;

    {
        LumenProcessor processor;

        // Every value moves by at least 0.3, to 0.8 from the lower half and to 0.2 from the upper,
        // so that the saved preset can't be mistaken for the starting values.
        for (auto* parameter : processor.getParameters())
            parameter->setValueNotifyingHost (parameter->getValue() < 0.5f ? 0.8f : 0.2f);

        processor.getPresetState().setStringParameter ("plotSourceFile_2", "Reference.wav");
        ASSERT_TRUE (processor.getPresetState().saveAsUserPreset (name).wasOk());

        for (int i = 0; i < numParameters; ++i)
            saved.add (get (processor, i));
    }

    // The first processor is gone by now, so the preset has to come from storage.
    LumenProcessor processor;
    const int slot = processor.getParams().getFirstUserSlot();
    EXPECT_EQ (processor.getProgramName (slot), name);
    processor.setCurrentProgram (slot);

    for (int i = 0; i < numParameters; ++i)
        loaded.add (get (processor, i));

    EXPECT_EQ (loaded, saved) << loaded.joinIntoString (", ");
    EXPECT_EQ (processor.getParams().getStringValue ("plotSourceFile_2"), "Reference.wav");
}

//==============================================================================
TEST (Lumen, ShowsTheSpectraOfItsBuses)
{
    // The tones of left and right, in kHz.
    const struct { int numMain, numSidechain; double input[2], sidechain[2]; } cases[] = {
        { 1, 0, { 1, 1 }, { 1, 1 } }, { 1, 1, { 1, 1 }, { 2, 2 } }, { 1, 2, { 1, 1 }, { 2, 3 } },
        { 2, 0, { 1, 2 }, { 1, 2 } }, { 2, 1, { 1, 2 }, { 3, 3 } }, { 2, 2, { 1, 2 }, { 3, 4 } },
    };

    // In the rows without a side chain, the tones of the main bus are expected in its place.
    for (const auto& c : cases)
    {
        SCOPED_TRACE (testing::Message() << c.numMain << " + " << c.numSidechain);
        LumenProcessor processor;
        ASSERT_TRUE (setLayout (processor, c.numMain, c.numMain, c.numSidechain));
        // The side chain is analysed just while a visible plot shows it, so the test counts on
        // plot 1 being visible from the start. Otherwise the wait below would never end.
        set (processor, getPlotParameter (1, plotSource), "Sidechain");
        processor.prepareToPlay (sampleRate, 500);
        EXPECT_FALSE (processor.fetchValue (LumenProcessor::newInputSpectrum));
        EXPECT_FALSE (processor.fetchValue (LumenProcessor::newSidechainSpectrum));

        auto sound = makeTones (processor.getTotalNumInputChannels(), 9600);
        const auto before = sound;
        play (processor, sound);
        EXPECT_EQ (getLargestDifference (sound, before), 0.0);

        for (const auto& [id, tones] : { std::pair { LumenProcessor::newInputSpectrum, c.input },
                                         { LumenProcessor::newSidechainSpectrum, c.sidechain } })
        {
            while (! processor.fetchValue (id))
                std::this_thread::yield();

            const auto spectrum = processor.getStoredValue (id);
            ASSERT_NE (Spectrum::from (spectrum), nullptr);
            EXPECT_EQ (getTone (*Spectrum::from (spectrum), 0), tones[0]);
            EXPECT_EQ (getTone (*Spectrum::from (spectrum), 1), tones[1]);
            EXPECT_FALSE (processor.fetchValue (id)) << "it isn't new any more";
        }

        // Other instances show it, too.
        const auto shared = LumenProcessor::getSpectraOfInstance (processor.getInstanceName(), Precision::medium,
                                                                  Window::hann);
        // The fetches above make no difference here: getSpectraOfInstance doesn't look at
        // lastSerial and also returns spectra that the editor has already taken.
        ASSERT_FALSE (shared.empty());
        EXPECT_EQ (getTone (*shared.back(), 0), c.input[0]);

        processor.fetchValue (LumenProcessor::busIsMono);
        processor.fetchValue (LumenProcessor::sidechainIsActive);
        EXPECT_EQ (bool (processor.getStoredValue (LumenProcessor::busIsMono)), c.numMain == 1);
        EXPECT_EQ (bool (processor.getStoredValue (LumenProcessor::sidechainIsActive)), c.numSidechain > 0);
    }
}

// The returned pointer keeps the spectrum alive when a later fetch replaces the stored value.
static Spectrum::Ptr waitForInputSpectrum (LumenProcessor& processor)
{
    while (! processor.fetchValue (LumenProcessor::newInputSpectrum))
        std::this_thread::yield();

    return dynamic_cast<Spectrum*> (processor.getStoredValue (LumenProcessor::newInputSpectrum).getObject());
}

TEST (Lumen, AnalysesWithTheChosenPrecisionAndWindow)
{
    // The height of a sine's own bin is the window's mean over its root mean square.
    const struct { const char* precision; const char* window; int frameLength; size_t numBins; double height; }
    // At 48 kHz the frames last 0.1, 0.2 and 0.4 seconds. A full spectrum has one bin more than
    // half the length, so 4800 gives 2401. Hann's height is its mean of 0.5 over a root mean
    // square of sqrt (0.375) = 0.6124, which makes 0.8165.
    cases[] = {
        { "Low",    "None", 4800,  2401, 1.0 },
        { "Medium", "Hann", 9600,  4801, 0.8165 },
        { "Medium", "BH4",  9600,  4801, 0.7063 },
        { "High",   "BH7",  19200, 4800, 0.6166 },      // at first all of the short frame
    };

    // The settings change while the processor plays.
    LumenProcessor processor;
    prepare (processor, sampleRate);

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.window);
        set (processor, fftPrecision, c.precision);
        set (processor, fftWindowType, c.window);
        // Applies the new settings before the sound is played. The fetch after it takes away a
        // spectrum left by the previous case, which the wait would otherwise return.
        processor.dispatchIfFree();
        processor.fetchValue (LumenProcessor::newInputSpectrum);
        auto sound = makeTones (4, c.frameLength);
        play (processor, sound);

        const auto spectrum = waitForInputSpectrum (processor);
        ASSERT_EQ (spectrum->bins.size(), c.numBins);
        // 1000 Hz is bin 100 where the bins are 10 Hz apart, and bin 200 at 5 Hz. High precision
        // uses 200, too, because its first spectrum has 4800 bins and not 9601.
        const auto& bin = spectrum->bins[c.frameLength == 4800 ? 100 : 200];
        EXPECT_NEAR (std::hypot (bin.real[0], bin.imaginary[0]), c.height, 1.0e-4);

        processor.fetchValue (LumenProcessor::binWidth);
        EXPECT_EQ (double (processor.getStoredValue (LumenProcessor::binWidth)), sampleRate / c.frameLength);
    }
}

TEST (Lumen, SpectrumAndToneDoNotDependOnTheBlocks)
{
    for (const auto* mode : { "Static Sine", "Dynamic Sine", "Bandpass" })
    {
        juce::AudioBuffer<double> expectedSound;
        Spectrum::Ptr expectedSpectrum;

        // The first size plays the whole sound at once and is the reference for the others, of
        // which 33 doesn't divide 9600.
        for (const int blockSize : { 9600, 1, 33, 500 })
        {
            SCOPED_TRACE (testing::Message() << mode << " in blocks of " << blockSize);
            LumenProcessor processor;
            set (processor, toneGeneratorMode, mode);
            prepare (processor, sampleRate, blockSize);
            processor.sendValue (LumenProcessor::startTone, juce::Array<juce::var> { 3000.0, -6.0 });
            processor.fetchValue (LumenProcessor::newInputSpectrum);
            auto sound = makeTones (4, 9600);
            play (processor, sound, blockSize);
            const auto spectrum = waitForInputSpectrum (processor);

            if (expectedSpectrum == nullptr)
            {
                // Makes sure that the tone sounds at all; the comparisons below would also hold
                // for one that never starts.
                EXPECT_GT (getLargestDifference (sound, makeTones (4, 9600)), 0.05);
                expectedSound = sound;
                expectedSpectrum = spectrum;
            }

            EXPECT_EQ (getLargestDifference (sound, expectedSound), 0.0);
            // Has to end the test on a difference, because memcmp could then read past the end of
            // the shorter list. It compares bits, so even a rounding difference fails.
            ASSERT_EQ (spectrum->bins.size(), expectedSpectrum->bins.size());
            EXPECT_EQ (std::memcmp (spectrum->bins.data(), expectedSpectrum->bins.data(),
                                    spectrum->bins.size() * sizeof (Spectrum::Bin)), 0);
        }
    }
}

TEST (Lumen, GoesOnAtSampleRatesThatAreNonsense)
{
    // getAnalysisSampleRate turns the first two into 44100 and limits the last to
    // highestSampleRate.
    for (const double rate : { 0.0, -1.0, 1.0e12 })
    {
        LumenProcessor processor;
        processor.prepareToPlay (rate, 500);
        processor.sendValue (LumenProcessor::startTone, juce::Array<juce::var> { 500.0, -6.0 });
        auto sound = makeTones (4, 1000);
        play (processor, sound);
        EXPECT_TRUE (std::isfinite (sound.getRMSLevel (0, 0, 1000))) << rate;
    }
}

TEST (Lumen, AnalysesWhileAPlotIsVisible)
{
    LumenProcessor processor;
    processor.prepareToPlay (sampleRate, 500);

    for (int plot = 0; plot < numPlots; ++plot)
        set (processor, getPlotParameter (plot, plotVisible), "Off");

    // No plot shows this sound, so it must not reach the analyser. The silence that follows is one
    // whole frame and has to give a spectrum without a tone.
    auto sound = makeTones (4, 9600);
    processor.fetchValue (LumenProcessor::newInputSpectrum);
    play (processor, sound);
    set (processor, getPlotParameter (3, plotVisible), "On");
    auto silence = sound;
    silence.clear();
    play (processor, silence);
    EXPECT_EQ (getTone (*waitForInputSpectrum (processor), 0), 0.0);

    // Frames with the sound from before and after a gap would have a click. This bit of sound is too short for a frame.
    auto click = makeTones (4, 100);
    // After 100 samples of tone the plot is hidden, and the first unheard block ends the sound in
    // the analyser. Were the 100 samples kept, the next frame would begin with them and show a
    // tone.
    play (processor, click);
    set (processor, getPlotParameter (3, plotVisible), "Off");
    play (processor, silence);
    set (processor, getPlotParameter (3, plotVisible), "On");
    play (processor, silence);
    EXPECT_EQ (getTone (*waitForInputSpectrum (processor), 0), 0.0);
}

TEST (Lumen, TakesTheBusesThatItCanShow)
{
    // Each row has the channels of main input, main output and side chain. The first list must be
    // accepted and the second refused, for example a stereo bus with a side chain of 3 channels.
    expectBuses<LumenProcessor> ({ { 1, 1, 0 }, { 1, 1, 2 }, { 2, 2, 1 } },
                                 { { 1, 2, 0 }, { 2, 1, 0 }, { 3, 3, 0 }, { 2, 2, 3 }, { 0, 0, 0 } });
}

TEST (Lumen, TestToneStaysOutOfRenderedFiles)
{
    for (const int numChannels : { 1, 2 })
    {
        LumenProcessor processor;
        ASSERT_TRUE (setLayout (processor, numChannels, numChannels, 0));
        processor.prepareToPlay (sampleRate, 500);
        processor.sendValue (LumenProcessor::startTone, juce::Array<juce::var> { 500.0, -6.0 });

        juce::AudioBuffer<double> sound (numChannels, 2 * int (sampleRate));
        sound.clear();
        processor.setNonRealtime (true);
        play (processor, sound);
        EXPECT_EQ (sound.getMagnitude (0, sound.getNumSamples()), 0.0);

        processor.setNonRealtime (false);
        play (processor, sound);

        // Measured in the second of the two seconds, when the tone has reached its full level: -6
        // dB is 10 ^ (-6 / 20) = 0.501.
        for (int channel = 0; channel < numChannels; ++channel)
            EXPECT_NEAR (sound.getMagnitude (channel, int (sampleRate), int (sampleRate)), 0.501, 0.001);

        processor.sendValue (LumenProcessor::stopTone, {});
        // The tone may still die away during this pass, and the buffer holds the sound from
        // before. So it is cleared and played once more before silence is expected.
        play (processor, sound);
        sound.clear();
        play (processor, sound);
        EXPECT_EQ (sound.getMagnitude (0, sound.getNumSamples()), 0.0);
    }
}

TEST (Lumen, SpectraTellThePlaybacksApart)
{
    // No editor is open: other instances show these spectra, too.
    PlayHead playHead;
    LumenProcessor processor;
    set (processor, getPlotParameter (1, plotSource), "Sidechain");
    processor.setPlayHead (&playHead);
    processor.prepareToPlay (sampleRate, 500);
    // 7200 samples are 2400 short of a frame of 9600, so the first of the following sounds
    // completes it and each further one moves the frame on by a quarter.
    juce::AudioBuffer<double> sound (4, 7200);
    sound.clear();
    play (processor, sound);
    sound.setSize (4, 2400, true);

    // From now on each of these sounds completes a frame.
    for (const auto& [playing, playback] : { std::pair (false, 1), { true, 2 }, { true, 2 }, { false, 2 },
                                             { true, 3 } })
    {
        // Takes what is left from the round before, so that the wait below gets the spectrum of
        // this round's sound.
        for (const auto id : { LumenProcessor::newInputSpectrum, LumenProcessor::newSidechainSpectrum })
            processor.fetchValue (id);

        // prepareToPlay has begun playback 1. Just the change from stopped to playing raises the
        // number; going on or stopping keeps it.
        playHead.playing = playing;
        play (processor, sound);

        for (const auto id : { LumenProcessor::newInputSpectrum, LumenProcessor::newSidechainSpectrum })
        {
            while (! processor.fetchValue (id))
                std::this_thread::yield();

            EXPECT_EQ (Spectrum::from (processor.getStoredValue (id))->playback, playback);
        }
    }
}

TEST (Lumen, TellsOnceThatPlaybackHasStarted)
{
    PlayHead playHead;
    LumenProcessor processor;
    processor.setPlayHead (&playHead);
    processor.prepareToPlay (sampleRate, 500);
    juce::AudioBuffer<double> sound (4, 500);
    sound.clear();

    const auto hasStarted = [&]
    {
        play (processor, sound);
        processor.fetchValue (LumenProcessor::playbackHasStarted);
        return bool (processor.getStoredValue (LumenProcessor::playbackHasStarted));
    };

    // prepareEngine sets the flag and each request clears it, so the next answer is false without
    // a new start.
    EXPECT_TRUE (hasStarted()) << "prepared anew";
    EXPECT_FALSE (hasStarted());
    playHead.playing = true;
    EXPECT_TRUE (hasStarted());
    EXPECT_FALSE (hasStarted());
    playHead.playing = false;
    EXPECT_FALSE (hasStarted());
}

TEST (Lumen, KeepsTheUsersSlopePrograms)
{
    const auto program = juce::String::fromUTF8 ("////Für mich\nfunction main(f) { return 0; }");
    const int user1 = 28;

    {
        LumenProcessor processor;
        EXPECT_EQ (processor.slopeKey (1), "Slope_1_5_dB_Oct");
        EXPECT_EQ (processor.slopeKey (23), "ITU_R_468_weighting");
        EXPECT_FALSE (processor.hasUserSlopeScript (user1));
        EXPECT_EQ (processor.getUserSlopeName (user1), "");
        EXPECT_TRUE (processor.setUserSlopeScript (user1, program).wasOk());
    }

    LumenProcessor processor;
    EXPECT_EQ (processor.getUserSlopeScript (user1), program);
    EXPECT_EQ (processor.getUserSlopeName (user1), juce::String::fromUTF8 ("Für mich"));
    set (processor, fftWeighting, "User 1");
    EXPECT_EQ (processor.getUserSlopeScript (LumenProcessor::currentWeighting), program);
    // Text that isn't Base64 must count as no program. "User_2" is the key that slopeKey makes for
    // value 29.
    processor.getPresetState().getSettings().setSetting ("slope", "User_2", "no base 64!");
    EXPECT_FALSE (processor.hasUserSlopeScript (user1 + 1));
    processor.setUserSlopeScript (user1, {});
    EXPECT_FALSE (processor.hasUserSlopeScript (user1));
}

//==============================================================================
TEST (Lumen, AudioThreadGoesOnWhateverOthersDo)
{
    LumenProcessor processor;
    prepare (processor, sampleRate);
    // Also picks the next precision: its remainders 0, 1 and 2 are sent as 0, 0.5 and 1, which
    // stand for Low, Medium and High.
    int numSpectra = 0;

    const auto use = playWhile (processor, [&] (int round)
    {
        // A new precision begins a new frame, so it changes only when one has been completed.
        for (int id = 0; id < LumenProcessor::numDataIds; ++id)
            if (processor.fetchValue (id) && id == LumenProcessor::newInputSpectrum)
                processor.setParameterValue (fftPrecision, float (++numSpectra % 3) * 0.5f);

        LumenProcessor::getSpectraOfInstance (processor.getInstanceName(), Precision::low, Window (round / 1000 % 4));

        if (round % 100 == 0)
        {
            // Moves on to the next of the four modes every 100 rounds, with a frequency from 100
            // to 10000 Hz in steps of 100.
            processor.setParameterValue (toneGeneratorMode, float (round / 100 % 4) / 3.0f);
            processor.sendValue (LumenProcessor::startTone, juce::Array<juce::var> { 100.0 + round % 10000, -20.0 });
        }

        // Where both threads share a core, each block would otherwise wait for a whole time slice.
        std::this_thread::yield();
        return numSpectra >= 10;
    });

    EXPECT_EQ (use, RealtimeUse());
}
