#pragma once
#include "foundation/color.h"
#include <cstddef>

// The inner loops of resampling, for the processor at hand. All variants give the same pixels.
struct ZMixRows {
    // Two neighbours' shares for the four channels of each, in 256ths.
    struct alignas(16) Shares {
        uint16_t values[8];
    };

    // Each pixel from two neighbours in the source, of which the left one is given. Works on 4 pixels at a time: all
    // arrays are that much longer if need be.
    void (*neighbours)(ZColor* row, size_t count, const ZColor* source, const int32_t* positions, const Shares* shares);
    // Each pixel from one of both rows. The shares are 256ths.
    void (*rows)(ZColor* row, size_t count, const ZColor* upper, const ZColor* lower, uint16_t upperShare, uint16_t lowerShare);

    static const ZMixRows& Get();
};
