#pragma once
#include "corvel/dsp/Vector.h"
#include <map>
#include <vector>

namespace corvel
{

/** Half-band low-pass for halving and doubling the sample rate: two branches of all-pass sections, the second of them a
    sample late. */
class HalfBandFilter
{
public:
    /** Order 4, 6, 8, 10 or 12. The slope is a 100th of the sample rate wide if it is steep, else a 20th with a deeper
        stop band. Any other order gives one section in each branch. */
    HalfBandFilter (int order, bool steep)
    {
        static const std::map<std::pair<int, bool>, std::vector<AllpassSection>> designs {
            { { 4, true },   { { 0.242126396f, 0.628770948f }, { 0.859088493f, 0.965123548f } } },
            { { 4, false },  { { 0.120732118f, 0.390362187f }, { 0.663202022f, 0.890786833f } } },
            { { 6, true },   { { 0.127141414f, 0.400567898f }, { 0.652824589f, 0.820416389f },
                               { 0.917694283f, 0.976311452f } } },
            { { 6, false },  { { 0.060297391f, 0.215971445f }, { 0.41259072f, 0.604358626f },
                               { 0.772715654f, 0.923886139f } } },
            { { 8, true },   { { 0.0771150813f, 0.265968531f }, { 0.482070625f, 0.665104151f },
                               { 0.796820462f, 0.88410151f }, { 0.941251457f, 0.982005417f } } },
            { { 8, false },  { { 0.0358327888f, 0.13409014f }, { 0.272040129f, 0.42432487f },
                               { 0.572057188f, 0.706292152f }, { 0.827124774f, 0.941503108f } } },
            { { 10, true },  { { 0.0514576174f, 0.186219063f }, { 0.359786561f, 0.529951373f },
                               { 0.672547593f, 0.781025753f }, { 0.859088493f, 0.914181569f },
                               { 0.954020987f, 0.985475023f } } },
            { { 10, false }, { { 0.0236683142f, 0.090565559f }, { 0.189894762f, 0.307857572f },
                               { 0.431573181f, 0.55167824f }, { 0.663202022f, 0.765214686f },
                               { 0.860015542f, 0.952472838f } } },
            { { 12, true },  { { 0.0366815022f, 0.136547625f }, { 0.274631759f, 0.423138617f },
                               { 0.561098698f, 0.67754005f }, { 0.769741834f, 0.839889625f },
                               { 0.892260818f, 0.93154196f }, { 0.962094548f, 0.987816371f } } },
            { { 12, false }, { { 0.0167746668f, 0.0650131927f }, { 0.139021488f, 0.2309413f },
                               { 0.332501112f, 0.436494235f }, { 0.537661053f, 0.632960955f },
                               { 0.721418402f, 0.803780868f }, { 0.88218584f, 0.95996874f } } },
        };

        if (const auto design = designs.find ({ order, steep }); design != designs.end())
            sections = design->second;
        else
            sections = { { 0.236471027f, 0.71454215f } };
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
