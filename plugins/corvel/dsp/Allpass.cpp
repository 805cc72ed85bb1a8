#include "corvel/dsp/Allpass.h"
#include "corvel/dsp/Vector.h"
#include <algorithm>
#include <cstring>

namespace corvel
{

namespace
{
    constexpr int lanes = 4;
    constexpr int longestStretch = 8 * lanes;       // what fits into the registers

    inline Vector load (const float* p)
    {
        Vector v;
        std::memcpy (&v, p, sizeof (v));
        return v;
    }

    inline void store (float* p, Vector v)  { std::memcpy (p, &v, sizeof (v)); }
}

void AllpassChain::setStages (int newCount, int newLength)
{
    stageCount = newCount;
    length = newLength;
    stride = (length + readAhead + lanes - 1) / lanes * lanes;
    memory.assign ((size_t) (stageCount * stride), 0.0f);
    index = 0;
}

void AllpassChain::reset()
{
    std::fill (memory.begin(), memory.end(), 0.0f);
    index = 0;
}

/** `count` samples, held in registers all the way. With `partial` the last vector has lanes that aren't ours. */
template <int vectors, bool partial>
void AllpassChain::processStretch (float* samples, int count)
{
    const int used = count - (vectors - 1) * lanes;
    const Mask ours = Mask { 0, 1, 2, 3 } < Mask { used, used, used, used };
    const Vector g { gain, gain, gain, gain };
    Vector x[vectors];

    for (int v = 0; v < vectors; ++v)
        x[v] = load (samples + v * lanes);

    const Vector behind = x[vectors - 1];
    float* stage = memory.data() + index;

    for (int i = 0; i < stageCount; ++i, stage += stride)
    {
        for (int v = 0; v < vectors; ++v)
        {
            const Vector stored = load (stage + v * lanes);
            const Vector y = g * x[v] + stored;
            const Vector next = x[v] - g * y;
            store (stage + v * lanes, partial && v == vectors - 1 ? (ours ? next : stored) : next);
            x[v] = y;
        }
    }

    if (partial)
        x[vectors - 1] = ours ? x[vectors - 1] : behind;

    for (int v = 0; v < vectors; ++v)
        store (samples + v * lanes, x[v]);
}

void AllpassChain::process (float* samples, int count)
{
    using Stretch = void (AllpassChain::*) (float*, int);
    static constexpr Stretch whole[] = {
        &AllpassChain::processStretch<1, false>, &AllpassChain::processStretch<2, false>,
        &AllpassChain::processStretch<3, false>, &AllpassChain::processStretch<4, false>,
        &AllpassChain::processStretch<5, false>, &AllpassChain::processStretch<6, false>,
        &AllpassChain::processStretch<7, false>, &AllpassChain::processStretch<8, false> };
    static constexpr Stretch partial[] = {
        &AllpassChain::processStretch<1, true>, &AllpassChain::processStretch<2, true>,
        &AllpassChain::processStretch<3, true>, &AllpassChain::processStretch<4, true>,
        &AllpassChain::processStretch<5, true>, &AllpassChain::processStretch<6, true>,
        &AllpassChain::processStretch<7, true>, &AllpassChain::processStretch<8, true> };

    while (count > 0)
    {
        const int n = std::min ({ count, length - index, longestStretch });
        (this->*(n % lanes == 0 ? whole : partial)[(n - 1) / lanes]) (samples, n);
        index = index + n < length ? index + n : 0;
        samples += n;
        count -= n;
    }
}

void AllpassChain::process (float* samples, const float* gains, int count)
{
    for (int n = 0; n < count; ++n)
    {
        float x = samples[n];

        for (float* stored = memory.data() + index; stored < memory.data() + memory.size(); stored += stride)
        {
            const float y = gains[n] * x + *stored;
            *stored = x - gains[n] * y;
            x = y;
        }

        samples[n] = x;
        index = (index + 1) % length;
    }
}

void Diffuser::prepare (double sampleRate)
{
    static constexpr int delays[] = { 126, 180, 269, 444, 151, 205, 245, 405 };     // at 32 kHz

    for (size_t i = 0; i < stages.size(); ++i)
    {
        stages[i].setStages (1, std::max (1, (int) ((float) delays[i] * (float) sampleRate / 32000.0f)));
        stages[i].setGain (0.625f);
    }
}

void Diffuser::reset()
{
    for (auto& s : stages)
        s.reset();
}

void Diffuser::process (float* samples, int count, int activeStages)
{
    for (int i = 0; i < std::min (activeStages, (int) stages.size()); ++i)
        stages[(size_t) i].process (samples, count);
}

} // namespace corvel
