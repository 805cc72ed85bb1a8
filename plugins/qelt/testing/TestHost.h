#pragma once
#include "qelt/core/QeltProcessor.h"
#include "testing/RealtimeCheck.h"
#include "testing/Signals.h"
#include <gtest/gtest.h>
#include <thread>

/** Helpers with which the tests of both products play the host for a processor. */
namespace qelt::testHost
{

inline void set (QeltProcessor& processor, int index, const char* text)
{
    ASSERT_TRUE (processor.getParams().getParameter (index).setValueFromText (text)) << text;
}

inline juce::String get (QeltProcessor& processor, int index)
{
    return processor.getParams().getParameter (index).getText();
}

inline void prepare (QeltProcessor& processor, double sampleRate, int blockSize = 512)
{
    processor.setRateAndBufferSizeDetails (sampleRate, blockSize);
    processor.prepareToPlay (sampleRate, blockSize);
}

inline bool setLayout (QeltProcessor& processor, int numInputs, int numOutputs, int numSidechain)
{
    juce::AudioProcessor::BusesLayout layout;
    layout.inputBuses = { juce::AudioChannelSet::canonicalChannelSet (numInputs),
                          juce::AudioChannelSet::canonicalChannelSet (numSidechain) };
    layout.outputBuses = { juce::AudioChannelSet::canonicalChannelSet (numOutputs) };
    return processor.setBusesLayout (layout);
}

struct PlayHead : juce::AudioPlayHead
{
    juce::Optional<PositionInfo> getPosition() const override
    {
        PositionInfo position;
        position.setIsPlaying (playing);
        return position;
    }

    bool playing = false;
};

/** Numbers of channels. */
struct Buses { int inputs, outputs, sidechain; };

template <typename Processor>
void expectBuses (std::initializer_list<Buses> supported, std::initializer_list<Buses> refused)
{
    for (const bool expected : { true, false })
    {
        for (const auto& [inputs, outputs, sidechain] : expected ? supported : refused)
        {
            Processor processor;
            EXPECT_EQ (setLayout (processor, inputs, outputs, sidechain), expected)
                << inputs << " " << outputs << " " << sidechain;
        }
    }
}

/** Processes the sound in place. The sound has the channels of all input buses. */
inline void play (QeltProcessor& processor, juce::AudioBuffer<double>& sound, int blockSize = 500)
{
    juce::MidiBuffer midi;

    for (int start = 0; start < sound.getNumSamples(); start += blockSize)
    {
        juce::AudioBuffer<double> block (sound.getArrayOfWritePointers(), sound.getNumChannels(), start,
                                         juce::jmin (blockSize, sound.getNumSamples() - start));
        processor.processBlock (block, midi);
    }
}

/** Plays at least 3000 blocks of 512 samples while another thread calls `disturb` with the number of the round, again
    and again until it returns true. Returns the allocations, locks and file operations of the blocks. */
inline RealtimeUse playWhile (QeltProcessor& processor, const std::function<bool (int round)>& disturb)
{
    std::atomic<bool> enough { false }, stop { false };

    std::thread editor ([&]
    {
        for (int round = 0; ! stop; ++round)
            if (disturb (round))
                enough = true;
    });

    const auto sine = makeSine<float> (0.5, 512);
    juce::AudioBuffer<float> buffer (processor.getTotalNumInputChannels(), 512);
    juce::MidiBuffer midi;
    RealtimeUse use;

    for (int block = 0; (block < 3000 || ! enough) && use == RealtimeUse(); ++block)
    {
        for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
            buffer.copyFrom (channel, 0, sine.data(), 512);

        {
            // A host holds the callback lock around each block.
            const juce::ScopedLock scopedLock (processor.getCallbackLock());
            use = watchRealtime ([&] { processor.processBlock (buffer, midi); });
        }

        std::this_thread::yield();
    }

    stop = true;
    editor.join();
    return use;
}

} // namespace qelt::testHost
