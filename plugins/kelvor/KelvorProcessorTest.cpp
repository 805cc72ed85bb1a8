#include "kelvor/KelvorProcessor.h"
#include "qelt/core/TestHost.h"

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
            sound.setSample (channel, i, sine[size_t (i)] * (channel < processor.getMainBusNumInputChannels() ? mainLevel : 1.0));

    play (processor, sound);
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
    prepare (processor, sampleRate);
    const auto sound = playSine (processor);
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
    set (processor, threshold, "-20");
    playSine (processor);
    set (processor, stereoMode, "Stereo");
    EXPECT_NEAR (getPeak (playSine (processor)), -14.2, 0.1);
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
        EXPECT_NEAR (getPeak (playSine (processor, 0.01)), -40.0, 0.1);
        set (processor, sidechainMode, "Ext. SC");
        EXPECT_NEAR (getPeak (playSine (processor, 0.01)), -54.2, 0.1);
    }
}

TEST (Kelvor, TakesTheBusesThatItCanProcess)
{
    expectBuses<KelvorProcessor> ({ { 1, 1, 0 }, { 1, 1, 1 }, { 2, 2, 0 }, { 2, 2, 1 }, { 2, 2, 2 } },
                                  { { 1, 1, 2 }, { 1, 2, 0 }, { 2, 1, 0 }, { 3, 3, 0 }, { 2, 2, 3 }, { 0, 0, 0 } });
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
    prepare (processor, sampleRate);
    processor.setParameterValue (quality, 1.0f);
    playSine (processor);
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
    prepare (processor, sampleRate);
    EXPECT_EQ (processor.getLatencySamples(), 184);
    playSine (processor);
    EXPECT_EQ (processor.getTailLengthSeconds(), 184 / sampleRate);
    processor.setNonRealtime (false);
    prepare (processor, sampleRate);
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
    prepare (processor, sampleRate);
    EXPECT_NEAR (get (KelvorProcessor::level), -200.0, 0.01);

    for (const auto* speed : { "Slow", "Fast" })
    {
        set (processor, meterSpeed, speed);
        playSine (processor);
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

    const auto use = playWhile (processor, [&] (int round)
    {
        processor.setParameterValue (quality, float (round % 3) * 0.5f);
        processor.setParameterValue (compressorMode, float (round % 11) * 0.1f);
        EXPECT_TRUE (state.saveAsUserPreset ("Preset " + juce::String (round)));
        EXPECT_TRUE (state.deleteCurrentUserPreset());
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
