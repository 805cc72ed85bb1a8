#include "corvel/dsp/SteepFilter.h"

namespace corvel
{

void SteepFilter::setSections (const FilterSections& design)
{
    static constexpr decltype (processAll) byRowCount[] = {
        &SteepFilter::processRows<1>, &SteepFilter::processRows<2>, &SteepFilter::processRows<3>,
        &SteepFilter::processRows<4>, &SteepFilter::processRows<5>, &SteepFilter::processRows<6>,
        &SteepFilter::processRows<7>, &SteepFilter::processRows<8> };

    const int sectionCount = design.size();
    jassert (sectionCount > 0 && sectionCount <= 2 * (int) mostRows);
    processAll = byRowCount[(sectionCount - 1) / 2];

    // JUCE sorts the sections by resonance. One after the other in that order, the strongest together raise the
    // rounding noise to 30 dB below the signal; taken from both ends in turn they leave it below 80 dB.
    const auto coefficients = [&] (int place)
    {
        const int section = place % 2 == 0 ? place / 2 : sectionCount - 1 - place / 2;
        return place < sectionCount ? BiquadCoefficients (*design[section]) : BiquadCoefficients();
    };

    for (int i = 0; i < (int) mostRows; ++i)
    {
        using C = BiquadCoefficients;
        const C first = coefficients (2 * i), second = coefficients (2 * i + 1);
        const auto lanes = [&] (float C::* c) { return Vector { first.*c, first.*c, second.*c, second.*c }; };
        rows[(size_t) i] = { lanes (&C::b0), lanes (&C::b1), lanes (&C::b2), lanes (&C::a1), lanes (&C::a2) };
    }
}

void SteepFilter::reset()
{
    states = {};
}

void SteepFilter::process (float* left, float* right, int count)
{
    (this->*processAll) (left, right, count);
}

/** Each row takes what the one before it gave at the last step. At the edges of a block some sections have no sample to
    work on, and keep their state. */
template <bool atEdge, size_t rowCount>
inline StereoSample SteepFilter::step (const std::array<Row, rowCount>& rows, std::array<State, rowCount>& states,
                                       StereoSample input, int time, int count)
{
    for (size_t i = rowCount; i-- > 0;)
    {
        State& s = states[i];
        const auto before = s.filter;
        const StereoSample ofFirst = __builtin_shufflevector (s.output, s.output, 0, 1);
        const Vector x = i == 0 ? __builtin_shufflevector (input, ofFirst, 0, 1, 2, 3)
                                : __builtin_shufflevector (states[i - 1].output, s.output, 2, 3, 4, 5);
        s.output = s.filter.process (rows[i], x);

        if (atEdge)
        {
            const Mask times = time - 2 * (int) i - Mask { 0, 0, 1, 1 };
            const Mask busy = (times >= 0) & (times < count);
            s.filter.s1 = busy ? s.filter.s1 : before.s1;
            s.filter.s2 = busy ? s.filter.s2 : before.s2;
        }
    }

    return __builtin_shufflevector (states.back().output, states.back().output, 2, 3);
}

template <size_t rowCount>
void SteepFilter::processRows (float* left, float* right, int count)
{
    constexpr int delay = 2 * (int) rowCount - 1;

    // Local ones stay in the registers.
    std::array<Row, rowCount> r;
    std::array<State, rowCount> s;
    std::copy_n (rows.begin(), rowCount, r.begin());
    std::copy_n (states.begin(), rowCount, s.begin());
    int time = 0;

    for (; time < std::min (delay, count); ++time)
        step<true> (r, s, StereoSample { left[time], right[time] }, time, count);

    for (; time < count; ++time)
    {
        const StereoSample y = step<false> (r, s, StereoSample { left[time], right[time] }, time, count);
        left[time - delay] = y[0];
        right[time - delay] = y[1];
    }

    for (; time < count + delay; ++time)
    {
        const StereoSample y = step<true> (r, s, StereoSample {}, time, count);

        if (time >= delay)
        {
            left[time - delay] = y[0];
            right[time - delay] = y[1];
        }
    }

    std::copy (s.begin(), s.end(), states.begin());
}

} // namespace corvel
