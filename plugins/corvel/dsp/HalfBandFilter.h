#pragma once
#include "corvel/dsp/Biquad.h"

namespace corvel
{

/** Half-band low-pass for halving and doubling the sample rate: two branches of all-pass sections, the second of them a
    sample late. */
class HalfBandFilter
{
public:
    /** In place, two channels. Both pointers may be the same. */
    void process (float* left, float* right, int count)
    {
        for (int i = 0; i < count; ++i)
        {
            Vector x { left[i], right[i], left[i], right[i] };

            for (auto& s : sections)
            {
                const Vector y = s.a * (x - s.y2) + s.x2;
                s.x2 = s.x1;
                s.x1 = x;
                s.y2 = s.y1;
                s.y1 = y;
                x = y;
            }

            left[i] = 0.5f * (x[0] + delayed[2]);
            right[i] = 0.5f * (x[1] + delayed[3]);
            delayed = x;
        }
    }

    void reset()    { *this = {}; }

private:
    /** Lanes: both channels of the first branch, both of the second. */
    struct Section
    {
        Section (float first, float second) : a { first, first, second, second } {}

        Vector a, x1 {}, x2 {}, y1 {}, y2 {};
    };

    std::array<Section, 4> sections { { { 0.0358327888f, 0.13409014f }, { 0.272040129f, 0.42432487f },
                                        { 0.572057188f, 0.706292152f }, { 0.827124774f, 0.941503108f } } };
    Vector delayed {};
};

} // namespace corvel
