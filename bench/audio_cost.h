/*
 * Times a callback on short blocks of noise and scales the result to a second of audio.
 * measureProcessor sets up the buses, prepares the processor for blocks of blockLength, and passes
 * its processBlock to measure, which owns the noise and the clock.
 */
#pragma once
#include <juce_audio_processors/juce_audio_processors.h>

#include <chrono>

inline constexpr int blockLength = 512;

/** Milliseconds for a second of audio: the best of many short runs, since other programs only ever add to it. The noise
    is longer than what the processor's branch prediction remembers. */
template <typename Sample, typename Process> double measure(int numChannels, double sampleRate, Process&& process)
{
    constexpr int numBlocks = 64;
    const juce::ScopedNoDenormals noDenormals;
    /* The fixed seed gives each measurement the same noise. */
    juce::Random random(1);
    juce::AudioBuffer<Sample> noise(numChannels, numBlocks * blockLength), buffer(numChannels, blockLength);
    for (int channel = 0; channel < numChannels; ++channel)
        for (int i = 0; i < noise.getNumSamples(); ++i)
            noise.setSample(channel, i, static_cast<Sample>(random.nextFloat() - 0.5f));

    auto best = std::chrono::duration<double, std::milli>::max();
    for (int run = 0; run < 25; ++run) {
        const auto start = std::chrono::steady_clock::now();
        for (int block = 0; block < numBlocks; ++block) {
            /* The callback works in place, so each block starts from a fresh copy; the copying is
               timed too. */
            for (int channel = 0; channel < numChannels; ++channel)
                buffer.copyFrom(channel, 0, noise, channel, block * blockLength, blockLength);
            process(buffer);
        }
        best = std::min<decltype(best)>(best, std::chrono::steady_clock::now() - start);
    }
    /* A run has 64 * 512 = 32768 frames, so 1 ms for it becomes about 1.46 ms at 48 kHz. */
    return best.count() * sampleRate / noise.getNumSamples();
}

template <typename Sample> double measureProcessor(juce::AudioProcessor& processor, int numChannels, double sampleRate)
{
    const auto channels = juce::AudioChannelSet::canonicalChannelSet(numChannels);
    processor.setBusesLayout({{channels}, {channels}});
    processor.prepareToPlay(sampleRate, blockLength);
    juce::MidiBuffer midi;
    return measure<Sample>(numChannels, sampleRate, [&](auto& buffer) { processor.processBlock(buffer, midi); });
}
