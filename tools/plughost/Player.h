#pragma once

#include "Files.h"
#include "HostedPlugin.h"

#include <thread>

/** Plays a sound through a plug-in in a loop, in real time and on a thread of its own, until it is destroyed. */
class Player
{
public:
    /** Prepares the plug-in for the sound's channels and sample rate. The plug-in must outlive the player. */
    Player (HostedPlugin&, Sound);

    /** Runs messages until this much more has been played, which takes longer on a busy machine. */
    void waitFor (double seconds);

    /** From now on the plug-in gets silence, as from a host whose transport stands. */
    void mute()    { muted = true; }

private:
    void play (std::stop_token);

    HostedPlugin& plugin;
    const Sound sound;
    std::atomic<juce::int64> samplesPlayed = 0;
    std::atomic<bool> muted = false;
    std::jthread thread;
};
