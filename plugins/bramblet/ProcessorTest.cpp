/*
 * Checks the processor from outside, as a host would use it: saved state, AAX identifiers, needle
 * positions, and the meter flag taken from the stored settings. State is compared as a single line
 * of XML, so names, order and number format all count.
 */
#include "bramblet/Processor.h"

#include <gtest/gtest.h>

using bramblet::Processor;

static juce::String saveState (Processor& processor)
{
    juce::MemoryBlock block;
    processor.getStateInformation (block);
    const auto xml = juce::AudioProcessor::getXmlFromBinary (block.getData(), static_cast<int> (block.getSize()));
    return xml->toString (juce::XmlElement::TextFormat().singleLine().withoutHeader());
}

TEST (BrambletProcessor, StateSurvivesARoundTrip)
{
    Processor processor;
    // The numbers are positions within each range, not plain values. A makeup of 0 dB in -12 to 36
    // is 12 / 48 = 0.25, and timing index 1 of 0 to 2 is 0.5.
    EXPECT_EQ (saveState (processor),
               "<SorreltonBramblet Compress=\"0.0\" Makeup=\"0.25\" Timing=\"0.5\" VuMode=\"0.0\" Bypass=\"0.0\"/>");

    *processor.compressParam = 24.0f;
    *processor.timingParam = 2;
    *processor.bypassParam = true;
    const auto expected
        = "<SorreltonBramblet Compress=\"0.5\" Makeup=\"0.25\" Timing=\"1.0\" VuMode=\"0.0\" Bypass=\"1.0\"/>";
    EXPECT_EQ (saveState (processor), expected);

    juce::MemoryBlock block;
    processor.getStateInformation (block);
    Processor restored;
    restored.setStateInformation (block.getData(), static_cast<int> (block.getSize()));
    EXPECT_EQ (saveState (restored), expected);

    // Data too short to hold any XML must leave the parameters as they were, not reset them.
    restored.setStateInformation ("VC2!", 4);
    EXPECT_EQ (saveState (restored), expected);
}

TEST (BrambletProcessor, AAXCodes)
{
    const Processor processor;
    const auto codeOf = [&] (const juce::AudioChannelSet& layout, bool forAudioSuite)
    {
        // Puts the highest byte first in memory, so that the four bytes read as text in the order
        // of the letters.
        const auto code = juce::ByteOrder::swapIfLittleEndian (
            static_cast<juce::uint32> (processor.getAAXPluginIDForMainBusConfig (layout, layout, forAudioSuite)));
        return std::string (reinterpret_cast<const char*> (&code), 4);
    };

    EXPECT_EQ (codeOf (juce::AudioChannelSet::stereo(), false), "jcaa");
    EXPECT_EQ (codeOf (juce::AudioChannelSet::mono(), true), "jyab");
}

TEST (BrambletProcessor, NeedlePositions)
{
    Processor processor;
    processor.prepareToPlay (44100.0, 512);
    juce::MidiBuffer midi;
    // Three seconds in a single block give the needle time to settle before it is read.
    juce::AudioBuffer<float> buffer (2, 44100 * 3);

    buffer.clear();
    processor.processBlock (buffer, midi);
    // Silence needs no gain reduction, so this is where the needle rests in "GR" mode.
    EXPECT_NEAR (processor.getNeedlePosition(), 0.65, 1e-4);
    *processor.vuModeParam = 1;
    // No new block is needed after the switch, since the mode is looked up when the position is
    // read. Silence puts the level at the exact lower stop.
    EXPECT_EQ (processor.getNeedlePosition(), 0.108);

    // Past the compressor, so that the level is known. 0 VU is a sine of -18 dBFS RMS.
    *processor.bypassParam = true;
    // A peak of 0.178 is about -15 dBFS, and a sine's RMS lies 3 dB lower, at -18, hence 0 VU.
    // Full scale is 15 dB above that and shows the upper stop.
    for (auto [amplitude, expected] : { std::pair { 0.178f, 0.891 }, { 1.0f, 0.94 } })
    {
        for (int i = 0; i < buffer.getNumSamples(); ++i)
            for (int channel : { 0, 1 })
                buffer.setSample (channel, i, amplitude * std::sin (static_cast<float> (i) * 0.1f));
        processor.processBlock (buffer, midi);
        EXPECT_NEAR (processor.getNeedlePosition(), expected, 0.002);
    }
}

TEST (BrambletProcessor, ReadsTheMeterSpeedFromTheSettings)
{
    EXPECT_TRUE (Processor().grMeterToVu);

    for (const bool toVu : { true, false })
    {
        const auto result = sorrelton::changeSettings ("Bramblet", [&] (const juce::XmlElement*)
        {
            juce::XmlElement settings ("A");
            settings.setAttribute ("setGRmeterToVU", toVu ? 1 : 0);
            return settings;
        });
        ASSERT_TRUE (result.wasOk());
        // The constructor is what copies the setting into the flag, so each check needs a new
        // processor made after the change.
        EXPECT_EQ (Processor().grMeterToVu, toVu);
    }
}
