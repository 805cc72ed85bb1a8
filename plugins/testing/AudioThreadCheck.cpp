/*
 * Takes the effect through the mono and then the stereo layout, and for each runs the same 60
 * blocks in float, then in double if the effect supports it. Each run prepares the effect anew,
 * and releases it at the end so that the next layout can be set. Only the call of processBlock is
 * watched; parameter changes and buffers are made before it, as they may allocate themselves.
 */
#include "AudioThreadCheck.h"

#include "RealtimeCheck.h"

#include <gtest/gtest.h>

template <typename Sample>
static void playBlocks (juce::AudioProcessor& processor)
{
    constexpr int announcedLength = 256;
    const auto numChannels = processor.getTotalNumInputChannels();
    processor.setProcessingPrecision (std::is_same_v<Sample, double> ? juce::AudioProcessor::doublePrecision
                                                                     : juce::AudioProcessor::singlePrecision);
    processor.prepareToPlay (48000.0, announcedLength);

    juce::Random random (1);
    juce::MidiBuffer midi;

    for (int block = 0; block < 60; ++block)
    {
        const int lengths[] = { announcedLength, 0, 1, 5 * announcedLength };
        // The lengths repeat every four blocks, so the NaN lands in blocks 15, 35 and 55 with 1280
        // samples each, while 5, 25 and 45 are empty.
        const auto isBad = block % 10 == 5;
        SCOPED_TRACE (testing::Message() << numChannels << " channels, " << sizeof (Sample) * 8 << " bits, block " << block);

        for (auto* parameter : processor.getParameters())
            if (random.nextInt (4) == 0)
                parameter->setValueNotifyingHost (random.nextFloat());

        juce::AudioBuffer<Sample> buffer (numChannels, lengths[block % 4]);
        for (int channel = 0; channel < numChannels; ++channel)
            for (int i = 0; i < buffer.getNumSamples(); ++i)
                buffer.setSample (channel, i, isBad && i == 0 ? std::numeric_limits<Sample>::quiet_NaN()
                                                              : static_cast<Sample> (random.nextFloat() - 0.5f));

        EXPECT_EQ (watchRealtime ([&] { processor.processBlock (buffer, midi); }), RealtimeUse());

        // One NaN or infinity makes the whole sum non-finite. The blocks after a bad one must be
        // finite again, so a NaN that stays in a filter's state is found.
        auto sum = Sample();
        for (int channel = 0; channel < numChannels; ++channel)
            for (int i = 0; i < buffer.getNumSamples(); ++i)
                sum += buffer.getSample (channel, i);

        // A bypassed effect may pass on what it gets.
        ASSERT_TRUE (isBad || std::isfinite (sum));
    }

    processor.releaseResources();
}

void checkAudioThread (juce::AudioProcessor& processor)
{
    for (const auto& channels : { juce::AudioChannelSet::mono(), juce::AudioChannelSet::stereo() })
    {
        juce::AudioProcessor::BusesLayout layout;
        layout.inputBuses.add (channels);
        layout.outputBuses.add (channels);
        ASSERT_TRUE (processor.setBusesLayout (layout));

        playBlocks<float> (processor);
        if (processor.supportsDoublePrecisionProcessing())
            playBlocks<double> (processor);
    }
}
