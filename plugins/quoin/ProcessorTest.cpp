/*
 * Tests the processor without an editor: the texts of its values, saving and loading the state,
 * and bypass. saveState turns the binary state into one line of XML, so that whole states can be
 * compared as text.
 */
#include "quoin/Processor.h"

#include <gtest/gtest.h>

using quoin::Processor;

static juce::String saveState (Processor& processor)
{
    juce::MemoryBlock block;
    processor.getStateInformation (block);
    const auto xml = juce::AudioProcessor::getXmlFromBinary (block.getData(), static_cast<int> (block.getSize()));
    return xml->toString (juce::XmlElement::TextFormat().singleLine().withoutHeader());
}

TEST (QuoinProcessor, NumbersHaveTheirUnit)
{
    const Processor processor;
    EXPECT_EQ (processor.inputParam->getCurrentValueAsText(), "-8.0 dB");
    EXPECT_EQ (processor.mixParam->getCurrentValueAsText(), "100.0 %");
}

TEST (QuoinProcessor, StateSurvivesARoundTrip)
{
    Processor processor;
    // Values are stored on a scale from 0 to 1: Input at -8 gives (-8 + 20) / 40 = 0.3. The
    // further digits come from single precision.
    EXPECT_EQ (saveState (processor),
               "<SorreltonQuoin Input=\"0.300000011920929\" Output=\"0.699999988079071\" Mix=\"1.0\" MeterType=\"1.0\" "
               "Deep=\"0.0\" Relaxed=\"0.0\" DualMono=\"0.0\" Negative=\"0.0\" Bypass=\"0.0\"/>");

    *processor.inputParam = 20.0f;
    *processor.meterTypeParam = 0;
    *processor.negativeParam = true;
    const auto expected = saveState (processor);
    juce::MemoryBlock block;
    processor.getStateInformation (block);

    Processor restored;
    restored.setStateInformation (block.getData(), static_cast<int> (block.getSize()));
    EXPECT_EQ (saveState (restored), expected);
    EXPECT_EQ (*restored.inputParam, 20.0f);

    // The state of another product.
    juce::AudioProcessor::copyXmlToBinary (*juce::parseXML ("<SorreltonBramblet Input=\"0.0\"/>"), block);
    // The root element has another name, so nothing may be loaded. Otherwise Input would fall to
    // 0.0, which stands for -20 dB.
    restored.setStateInformation (block.getData(), static_cast<int> (block.getSize()));
    EXPECT_EQ (saveState (restored), expected);
}

TEST (QuoinProcessor, BypassPassesTheInputAndFreezesTheMeter)
{
    Processor processor;
    processor.prepareToPlay (44100.0, 64);
    *processor.inputParam = 20.0f;
    juce::MidiBuffer midi;
    juce::AudioBuffer<double> buffer (2, 4096);

    const auto fill = [&]
    {
        for (int i = 0; i < buffer.getNumSamples(); ++i)
            for (int channel : { 0, 1 })
                buffer.setSample (channel, i, std::sin (i * 0.1));
    };

    fill();
    processor.processBlock (buffer, midi);
    EXPECT_NE (buffer.getSample (1, 1000), std::sin (100.0));
    const auto reading = processor.getMeterReading();
    // MeterType starts at gain reduction, which by MeterLaw.h reads 0.635 at rest. A steady
    // reading below 0.6 means at least about 0.5 dB of reduction.
    EXPECT_LT (reading, 0.6);

    *processor.bypassParam = true;
    fill();
    processor.processBlock (buffer, midi);
    // Compared exactly: bypass must not even round the samples.
    EXPECT_EQ (buffer.getSample (1, 1000), std::sin (100.0));
    // The reading has to stay where the last active block left it, not return to rest.
    EXPECT_EQ (processor.getMeterReading(), reading);
}
