#include "kelvor/KelvorProcessor.h"
#include "testing/RealtimeCheck.h"
#include "testing/Signals.h"
#include <gtest/gtest.h>
#include <thread>

using namespace qelt;
using namespace qelt::kelvor;

static constexpr double sampleRate = 44100.0;

static void set (KelvorProcessor& processor, int index, const char* text)
{
    ASSERT_TRUE (processor.getParams().getParameter (index).setValueFromText (text)) << text;
}

static void prepare (KelvorProcessor& processor)
{
    processor.setRateAndBufferSizeDetails (sampleRate, 512);
    processor.prepareToPlay (sampleRate, 512);
}

static bool setLayout (KelvorProcessor& processor, int numInputs, int numOutputs, int numSidechain)
{
    juce::AudioProcessor::BusesLayout layout;
    layout.inputBuses = { juce::AudioChannelSet::canonicalChannelSet (numInputs), juce::AudioChannelSet::canonicalChannelSet (numSidechain) };
    layout.outputBuses = { juce::AudioChannelSet::canonicalChannelSet (numOutputs) };
    return processor.setBusesLayout (layout);
}

/** A second of a loud sine; the main input may be softer than the side chain. */
static juce::AudioBuffer<double> play (KelvorProcessor& processor, double mainLevel = 1.0)
{
    const auto sine = makeSine<double> (1.0, int (sampleRate));
    juce::AudioBuffer<double> sound (processor.getTotalNumInputChannels(), int (sampleRate));

    for (int channel = 0; channel < sound.getNumChannels(); ++channel)
        for (int i = 0; i < sound.getNumSamples(); ++i)
            sound.setSample (channel, i, sine[size_t (i)] * (channel < processor.getMainBusNumInputChannels() ? mainLevel : 1.0));

    juce::MidiBuffer midi;

    for (int start = 0; start < sound.getNumSamples(); start += 512)
    {
        juce::AudioBuffer<double> block (sound.getArrayOfWritePointers(), sound.getNumChannels(), start,
                                         juce::jmin (512, sound.getNumSamples() - start));
        processor.processBlock (block, midi);
    }

    return sound;
}

/** In decibels, at the end, when the compressor has settled. */
static double getPeak (const juce::AudioBuffer<double>& sound, int channel = 0)
{
    return juce::Decibels::gainToDecibels (sound.getMagnitude (channel, sound.getNumSamples() - 4410, 4410));
}

//==============================================================================
TEST (Kelvor, Compresses)
{
    KelvorProcessor processor;
    set (processor, compressorMode, "0.9");
    set (processor, threshold, "-20");
    prepare (processor);
    const auto sound = play (processor);
    EXPECT_NEAR (getPeak (sound), -14.2, 0.1);
    EXPECT_NEAR (getPeak (sound, 1), -14.2, 0.1);
}

TEST (Kelvor, SettingsReachTheEngineThatTakesOver)
{
    KelvorProcessor processor;
    prepare (processor);
    set (processor, stereoMode, "Mono");
    set (processor, compressorMode, "0.9");
    play (processor);
    set (processor, threshold, "-20");
    play (processor);
    set (processor, stereoMode, "Stereo");
    EXPECT_NEAR (getPeak (play (processor)), -14.2, 0.1);
}

TEST (Kelvor, ListensToTheSidechain)
{
    for (const int numSidechain : { 1, 2 })
    {
        KelvorProcessor processor;
        ASSERT_TRUE (setLayout (processor, 2, 2, numSidechain));
        set (processor, compressorMode, "0.9");
        set (processor, threshold, "-20");
        prepare (processor);
        EXPECT_NEAR (getPeak (play (processor, 0.01)), -40.0, 0.1);
        set (processor, sidechainMode, "Ext. SC");
        EXPECT_NEAR (getPeak (play (processor, 0.01)), -54.2, 0.1);
    }
}

TEST (Kelvor, TakesTheBusesThatItCanProcess)
{
    const struct { int inputs, outputs, sidechain; bool supported; } cases[] = {
        { 1, 1, 0, true }, { 1, 1, 1, true }, { 1, 1, 2, false },
        { 2, 2, 0, true }, { 2, 2, 1, true }, { 2, 2, 2, true },
        { 1, 2, 0, false }, { 2, 1, 0, false }, { 3, 3, 0, false }, { 2, 2, 3, false }, { 0, 0, 0, false },
    };

    for (const auto& c : cases)
    {
        KelvorProcessor processor;
        EXPECT_EQ (setLayout (processor, c.inputs, c.outputs, c.sidechain), c.supported) << c.inputs << " " << c.outputs << " " << c.sidechain;
    }
}

TEST (Kelvor, TellsTheLatencyOfEachQuality)
{
    const struct { const char* quality; double rate; int latency; } cases[] = {
        { "Live", 44100.0, 0 }, { "Eco", 44100.0, 171 }, { "Precise", 44100.0, 184 }, { "Live", 96000.0, 0 },
    };

    KelvorProcessor processor;

    for (const auto& c : cases)
    {
        set (processor, quality, c.quality);
        processor.prepareToPlay (c.rate, 512);
        EXPECT_EQ (processor.getLatencySamples(), c.latency) << c.quality;
    }

    // While it plays, the host hears of it a moment later.
    prepare (processor);
    processor.setParameterValue (quality, 1.0f);
    play (processor);
    juce::MessageManager::getInstance()->runDispatchLoopUntil (200);
    EXPECT_EQ (processor.getLatencySamples(), 184);
    EXPECT_TRUE (processor.takeLatencyChanged());
}

TEST (Kelvor, RendersOfflineAtTheHighestQualityIfAsked)
{
    KelvorProcessor().getPresetState().getSettings().setSetting ("rendering", "always_highest_quality", "yes");
    KelvorProcessor processor;
    set (processor, quality, "Live");
    processor.setNonRealtime (true);
    prepare (processor);
    EXPECT_EQ (processor.getLatencySamples(), 184);
    play (processor);
    EXPECT_EQ (processor.getTailLengthSeconds(), 184 / sampleRate);
    processor.setNonRealtime (false);
    prepare (processor);
    EXPECT_EQ (processor.getLatencySamples(), 0);
    processor.getPresetState().getSettings().setSetting ("rendering", "always_highest_quality", "no");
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
    EXPECT_EQ (KelvorProcessor().getParams().getParameter (knee).getSnapPointsText(), "0.00,0.10,0.20,0.30,0.40,0.50,0.60,0.70,0.80,0.90,1.00");
    const auto file = SettingsFile::open ("QELT Kelvor.conf");
    const auto before = file->getSetting ("snap", "Knee").value_or ("");
    file->setSetting ("snap", "Knee", "0.25,0.75");
    EXPECT_EQ (KelvorProcessor().getParams().getParameter (knee).getSnapPointsText(), "0.00,0.25,0.75,1.00");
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
    prepare (processor);
    EXPECT_NEAR (get (KelvorProcessor::level), -200.0, 0.01);

    for (const auto* speed : { "Slow", "Fast" })
    {
        set (processor, meterSpeed, speed);
        play (processor);
        EXPECT_NEAR (juce::Decibels::gainToDecibels (get (KelvorProcessor::gain)), -14.2, 0.3) << speed;
        EXPECT_NEAR (get (KelvorProcessor::level), 0.0, 2.0);
    }
}

//==============================================================================
TEST (Kelvor, AudioThreadGoesOnWhateverOthersDo)
{
    KelvorProcessor processor;
    prepare (processor);
    std::atomic<bool> stop { false };

    std::thread editor ([&]
    {
        auto& state = processor.getPresetState();
        juce::MemoryBlock project;

        for (int i = 0; ! stop; ++i)
        {
            processor.setParameterValue (quality, float (i % 3) * 0.5f);
            processor.setParameterValue (compressorMode, float (i % 11) * 0.1f);
            state.saveAsUserPreset ("Preset " + juce::String (i));
            state.deleteCurrentUserPreset();
            state.copyAToB();
            state.undo();
            processor.setCurrentProgram (i % 14);
            processor.getStateInformation (project);
            processor.setStateInformation (project.getData(), int (project.getSize()));

            for (int id = 0; id < KelvorProcessor::numDataIds; ++id)
                processor.fetchValue (id);
        }
    });

    const auto sine = makeSine<float> (0.5, 512);
    juce::AudioBuffer<float> buffer (4, 512);
    juce::MidiBuffer midi;
    RealtimeUse use;

    for (int block = 0; block < 3000 && use == RealtimeUse(); ++block)
    {
        for (int channel = 0; channel < 4; ++channel)
            buffer.copyFrom (channel, 0, sine.data(), 512);

        // The host holds it around each block.
        const juce::ScopedLock scopedLock (processor.getCallbackLock());
        use = watchRealtime ([&] { processor.processBlock (buffer, midi); });
    }

    stop = true;
    editor.join();
    EXPECT_EQ (use, RealtimeUse());
}

TEST (Kelvor, ResourcesAreFoundByName)
{
    int size = 0;
    const auto* help = kelvorProduct.getNamedResource ("help_json", size);
    ASSERT_NE (help, nullptr);
    EXPECT_EQ (help[size], 0);
    EXPECT_EQ (juce::JSON::parse (juce::String::fromUTF8 (help, size))["help"].getDynamicObject()->getProperties().size(), 17);
    EXPECT_EQ (juce::StringArray::fromLines (juce::String::fromUTF8 (kelvorProduct.getNamedResource ("ru_labels_utf8_txt", size)))[10],
               juce::String::fromUTF8 ("дБ"));
    EXPECT_EQ (kelvorProduct.getNamedResource ("authors_txt", size), nullptr);
}
