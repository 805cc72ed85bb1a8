#include "corvel/dsp/SteepFilter.h"

namespace corvel
{

void SteepFilter::setSections (const FilterSections& design)
{
    const int sectionCount = design.size();
    rows.assign ((size_t) (sectionCount + 1) / 2, Row());

    // JUCE sorts the sections by resonance. One after the other in that order, the strongest together raise the rounding
    // noise to 30 dB below the signal; taken from both ends in turn they leave it below 80 dB.
    const auto coefficients = [&] (int place)
    {
        return place < sectionCount ? BiquadCoefficients (*design[place % 2 == 0 ? place / 2 : sectionCount - 1 - place / 2])
                                    : BiquadCoefficients();
    };

    for (size_t i = 0; i < rows.size(); ++i)
    {
        const BiquadCoefficients first = coefficients (2 * (int) i), second = coefficients (2 * (int) i + 1);
        const auto lanes = [&] (float BiquadCoefficients::* c) { return Vector { first.*c, first.*c, second.*c, second.*c }; };

        rows[i].b0 = lanes (&BiquadCoefficients::b0);
        rows[i].b1 = lanes (&BiquadCoefficients::b1);
        rows[i].b2 = lanes (&BiquadCoefficients::b2);
        rows[i].a1 = lanes (&BiquadCoefficients::a1);
        rows[i].a2 = lanes (&BiquadCoefficients::a2);
    }
}

void SteepFilter::reset()
{
    for (auto& row : rows)
    {
        row.filter = {};
        row.output = Vector {};
    }
}

/** Each row takes what the one before it gave at the last step. At the edges of a block some sections have no sample to
    work on, and keep their state. */
template <bool atEdge>
void SteepFilter::step (StereoSample input, int time, int count)
{
    for (size_t i = rows.size(); i-- > 0;)
    {
        Row& row = rows[i];
        const auto before = row.filter;
        const Vector x = i == 0 ? __builtin_shufflevector (input, __builtin_shufflevector (row.output, row.output, 0, 1), 0, 1, 2, 3)
                                : __builtin_shufflevector (rows[i - 1].output, row.output, 2, 3, 4, 5);
        row.output = row.filter.process (row, x);

        if (atEdge)
        {
            using Mask = int __attribute__ ((vector_size (16)));
            const int first = time - 2 * (int) i;
            const Mask times { first, first, first - 1, first - 1 };
            const Mask busy = (times >= 0) & (times < count);
            row.filter.s1 = busy ? row.filter.s1 : before.s1;
            row.filter.s2 = busy ? row.filter.s2 : before.s2;
        }
    }
}

void SteepFilter::process (float* left, float* right, int count)
{
    const int delay = 2 * (int) rows.size() - 1;

    for (int time = 0; time < count + delay; ++time)
    {
        if (time >= delay && time < count)
            step<false> (StereoSample { left[time], right[time] }, time, count);
        else
            step<true> (time < count ? StereoSample { left[time], right[time] } : StereoSample {}, time, count);

        if (time >= delay)
        {
            left[time - delay] = rows.back().output[2];
            right[time - delay] = rows.back().output[3];
        }
    }
}

} // namespace corvel
