#pragma once
#include "foundation/color.h"
#include <cstddef>

// How a row crosses a picture that is turned and scaled. u runs along the row, in pixels of the picture.
struct ZTurnedRow {
    struct Axis {
        // The part that is shown, and the size of the picture that it belongs to.
        float first, last;
        int32_t size;
        float turn, center, offset;

        float Locate(float u) const { return offset + (turn * u + center); }
        // At quarter turns the edge pixels lie a hair outside. Also false for what is no number.
        bool Contains(float u) const { return Locate(u) >= first - 1.f / 256 && Locate(u) <= last + 1.f / 256; }
        float At(float u) const { return Locate(u) < first ? first : Locate(u) > last ? last : Locate(u); }
    };

    float GetU(int64_t position) const { return float(position) * step + start; }

    float step, start;
    Axis columns, lines;
};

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
    void (*rows)(
        ZColor* row, size_t count, const ZColor* upper, const ZColor* lower, uint16_t upperShare, uint16_t lowerShare);

    // Each pixel from the four around its place. The picture has at least 2 x 2 pixels, and the row covers nothing
    // else.
    void (*turned)(ZColor* row, int32_t count, const ZColor* source, const ZTurnedRow& place, int64_t position);

    static const ZMixRows& Get();
};
