#pragma once
#include "corvel/dsp/Vector.h"
#include <vector>

namespace corvel
{

/** Half-band low-pass for halving and doubling the sample rate: two branches of all-pass sections, the second of them a
    sample late. */
class HalfBandFilter
{
public:
    /** For order 8, `steep` chooses between a steep slope and a gentle one with a deep stop band. Any other order gives
        one section in each branch. */
    HalfBandFilter (int order, bool steep)
    {
        if (order != 8)
            sections = { { 0.236471027f, 0.71454215f } };
        else if (steep)
            sections = { { 0.0771150813f, 0.265968531f }, { 0.482070625f, 0.665104151f },
                         { 0.796820462f, 0.88410151f }, { 0.941251457f, 0.982005417f } };
        else
            sections = { { 0.0358327888f, 0.13409014f }, { 0.272040129f, 0.42432487f },
                         { 0.572057188f, 0.706292152f }, { 0.827124774f, 0.941503108f } };
    }

    /** In place, two channels. Both pointers may be the same. */
    void process (float* left, float* right, int count)
    {
        for (int i = 0; i < count; ++i)
        {
            Vector x { left[i], right[i], left[i], right[i] };

            for (auto& section : sections)
                x = section.process (x);

            left[i] = 0.5f * (x[0] + delayed[2]);
            right[i] = 0.5f * (x[1] + delayed[3]);
            delayed = x;
        }
    }

    void reset()
    {
        for (auto& s : sections)
            s.x1 = s.x2 = s.y1 = s.y2 = Vector {};

        delayed = Vector {};
    }

private:
    /** Lanes: both channels of the first branch, both of the second. */
    struct AllpassSection
    {
        AllpassSection (float first, float second) : a { first, first, second, second } {}

        Vector process (Vector x)
        {
            const Vector y = a * (x - y2) + x2;
            x2 = x1;
            x1 = x;
            y2 = y1;
            y1 = y;
            return y;
        }

        Vector a, x1 {}, x2 {}, y1 {}, y2 {};
    };

    std::vector<AllpassSection> sections;
    Vector delayed {};
};

} // namespace corvel
