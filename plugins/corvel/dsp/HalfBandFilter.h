#pragma once
#include "corvel/dsp/Biquad.h"

namespace corvel
{

/** Half-band low-pass for halving and doubling the sample rate: two branches of all-pass sections, one of them a
    sample late. */
class HalfBandFilter
{
public:
    StereoSample process (StereoSample x)
    {
        const StereoSample y = 0.5f * (branchA.process (x) + delayed);
        delayed = branchB.process (x);
        return y;
    }

    void reset()    { *this = {}; }

private:
    struct Branch
    {
        StereoSample process (StereoSample x)
        {
            for (auto& s : sections)
            {
                const StereoSample y = s.a * (x - s.y2) + s.x2;
                s.x2 = s.x1;
                s.x1 = x;
                s.y2 = s.y1;
                s.y1 = y;
                x = y;
            }

            return x;
        }

        struct Section
        {
            float a;
            StereoSample x1 {}, x2 {}, y1 {}, y2 {};
        };

        std::array<Section, 4> sections;
    };

    Branch branchA { { { { 0.0358327888f }, { 0.272040129f }, { 0.572057188f }, { 0.827124774f } } } };
    Branch branchB { { { { 0.13409014f }, { 0.42432487f }, { 0.706292152f }, { 0.941503108f } } } };
    StereoSample delayed {};
};

} // namespace corvel
