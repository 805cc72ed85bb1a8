#pragma once
#include "audio/sample.h"

struct ZPlayback {
    // In frames of the source; it may lie before the start.
    double position = 0;
    // Frames of the source for each frame of the destination. With 0 or less nothing sounds.
    double rate = 1;
    float gain = 1;
    // Only into two channels; see MixStereoPanWidth.
    float pan = 0;
    float width = 1;
    // A further gain for each frame of the destination, or null.
    const float* frameGains = nullptr;
    // Adds to what the destination holds, instead of replacing it.
    bool add = false;
};

// Renders the source into all frames of another sample, with cubic interpolation, and gives the position after them.
// Channel i comes from the source's channel i modulo their number. Before the source's start, and from two frames
// before its end, there is silence. Allocates nothing.
double PlaySample(const ZAudioSample& source, ZAudioSample& destination, const ZPlayback& playback);

// Plays `length` frames of the source's first channel, from `start` on, so that they fill the output.
void StretchSample(const ZAudioSample& source, double start, double length, std::span<float> out);
