#pragma once
#include <cstdint>

// How a picture of a sample is scaled.
struct ZSampleRenderSettings {
    static constexpr int32_t AllChannels = -1;

    // The range of a spectrum, in dB.
    float lowestLevel = -140, highestLevel = 0;
    // The range of a waveform.
    float lowestValue = -1, highestValue = 1;
    int32_t channel = AllChannels;
};
