/*
 * Feeds a looped sound to a plug-in, block by block, at the speed of the clock. The constructor
 * prepares the plug-in before it starts the thread, which then processes until it is told to stop.
 * The count of played samples ties both sides together: the thread advances it, and waitFor
 * watches it while it runs messages.
 */
#include "Player.h"

static constexpr int blockSize = 512;

Player::Player (HostedPlugin& pluginToUse, Sound soundToPlay)
    : plugin (pluginToUse), sound (std::move (soundToPlay))
{
    plugin.prepare (sound.samples.getNumChannels(), sound.sampleRate, blockSize, HostedPlugin::Timing::realTime);
    // The thread is the last member, so it is destroyed first: jthread asks it to stop and joins
    // it while the sound and the counters still exist.
    thread = std::jthread ([this] (std::stop_token stop) { play (stop); });
}

void Player::waitFor (double seconds)
{
    for (const auto end = samplesPlayed + juce::int64 (seconds * sound.sampleRate); samplesPlayed < end;)
        runMessages (10);
}

void Player::play (std::stop_token stop)
{
    const int length = sound.samples.getNumSamples();
    juce::AudioBuffer<float> input (sound.samples.getNumChannels(), blockSize);
    juce::AudioBuffer<float> block (plugin.getNumBlockChannels(), blockSize);
    const auto start = std::chrono::steady_clock::now();

    while (! stop.stop_requested())
    {
        const auto position = samplesPlayed.load();
        input.clear();

        // The remainder starts the sound again at its end, even within a block. With a length of
        // 1000, position 512 reads 512 to 999 and then 0 to 23. An empty sound must not get here,
        // because of the division.
        if (length > 0 && ! muted)
            for (int channel = 0; channel < input.getNumChannels(); ++channel)
                for (int i = 0; i < blockSize; ++i)
                    input.setSample (channel, i, sound.samples.getSample (channel, int ((position + i) % length)));

        plugin.processBlock (block, input, 0);
        samplesPlayed += blockSize;
        // The wait is reckoned from the start and not from the last block, so small delays don't
        // add up.
        const std::chrono::duration<double> played (double (samplesPlayed) / sound.sampleRate);
        std::this_thread::sleep_until (start + played);
    }
}
