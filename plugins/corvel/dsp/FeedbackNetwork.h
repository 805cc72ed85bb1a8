#pragma once
#include "corvel/dsp/Allpass.h"
#include "corvel/dsp/Biquad.h"
#include "corvel/dsp/DelayLine.h"
#include "corvel/dsp/EngineSettings.h"
#include <optional>

namespace corvel
{

/** Delay lines that feed one another through mixing matrices. In the loop of each stand a chain of all-pass stages, a
    damping filter and the gain that makes it decay.

    Works on stretches of samples that are shorter than every delay, so that each step runs over a whole stretch. */
template <int lineCount>
class FeedbackNetwork
{
public:
    static constexpr int longestStretch = 128;
    static constexpr float shortestDelay = 2.0f;        // samples
    static constexpr int modulatedLineCount = 2;        // in every room
    static constexpr int bufferSize = longestStretch + AllpassStages::margin;
    using Matrix = std::array<std::array<float, lineCount>, lineCount>;      // [from][to]

    struct Line
    {
        bool modulated = false;                             // destination 1 modulates this line's length
        float length = 1.0f, shortest = 1.0f, longest = 1.0f;       // samples
        float loopLength = 1.0f;                            // the length including the all-pass chain
        float decayGain = 0.0f, chainGain = 0.0f;
        float left = 0.0f, right = 0.0f;                    // shares of the outputs

        DelayLine delay;
        AllpassChain chain;
    };

    /** A Householder matrix, which mixes every line into all others without loss. */
    static Matrix householder (int size)
    {
        Matrix m {};

        for (int from = 0; from < size; ++from)
            for (int to = 0; to < size; ++to)
                m[(size_t) from][(size_t) to] = ((from == to ? (float) size : 0.0f) - 2.0f) / (float) size;

        return m;
    }

    void prepare (double longestDelay)
    {
        for (auto& l : lines)
            l.delay.prepare (longestDelay, longestStretch);
    }

    void reset()
    {
        for (auto& l : lines)
        {
            l.delay.reset();
            l.chain.reset();
        }

        readers = {};
        dampingStates = {};
        readingPlace.reset();
        fadeSamplesLeft = 0;
    }

    void setLength (Line& line, float samples, float spread)
    {
        line.length = std::max (shortestDelay, samples);
        line.shortest = std::max (shortestDelay, (1.0f - spread) * line.length);
        line.longest = (1.0f + spread) * line.length;
    }

    void setChainGain (Line& line, float gain)
    {
        line.chainGain = gain;
        line.chain.setGain (juce::jlimit (-1.0f, 1.0f, gain));
    }

    void setDecay (float seconds, float sampleRate)
    {
        for (auto& l : lines)
            l.decayGain = std::pow (10.0f, -3.0f * l.loopLength / (seconds * sampleRate));
    }

    /** Finds the delay times of the coming samples. Returns how many of them `process` may be given at once. */
    int beginStretch (const Modulation& modulation, int count)
    {
        count = std::min (count, longestStretch);
        float shortest = std::numeric_limits<float>::max();

        for (int k = 0; k < lineCount; ++k)
        {
            const Line& line = lines[(size_t) k];
            float* t = times[(size_t) k].data();
            const float range = line.longest - line.shortest;
            const bool swings = line.modulated && modulation[1] != nullptr;

            if (swings)
                for (int i = 0; i < count; ++i)
                    t[i] = line.shortest + range * std::abs (modulation[1][i]);
            else
                std::fill (t, t + count, line.modulated ? line.shortest + range * 0.5f : line.length);

            if (modulation[2] != nullptr)
            {
                for (int i = 0; i < count; ++i)
                    t[i] = std::max (shortestDelay, t[i] + t[i] * modulation[2][i] * timeDepth);

                shortest = std::min (shortest, *std::min_element (t, t + count));
            }

            shortest = std::min (shortest, line.shortest);
        }

        return std::min (count, (int) shortest - 1);
    }

    void process (const float* input, const Modulation& modulation, float* left, float* right, int count)
    {
        readLines (modulation, count);

        for (size_t k = 0; k < lineCount; ++k)
        {
            Line& line = lines[k];
            float* u = spare[k].data();

            for (int i = 0; i < count; ++i)
                u[i] = input[i] - u[i];

            if (modulation[3] == nullptr)
                line.chain.process (u, chained[k].data(), count);
            else
                line.chain.process (u, modulatedGains (line.chainGain, modulation[3], count), chained[k].data(), count);
        }

        damp (count);

        for (size_t k = 0; k < lineCount; ++k)
            for (int i = 0; i < count; ++i)
                mixed[k][(size_t) i] *= modulation[5] == nullptr ? lines[k].decayGain
                                                                 : modulatedDecayGain (lines[k], modulation[5][i]);

        Buffers* from = &mixed;
        Buffers* to = &spare;

        for (const Matrix& m : matrices)
        {
            mix (m, *from, *to, count);
            std::swap (from, to);
        }

        for (size_t k = 0; k < lineCount; ++k)
            lines[k].delay.write ((*from)[k].data(), count);

        for (int i = 0; i < count; ++i)
        {
            float l = 0.0f, r = 0.0f;

            for (size_t k = 0; k < lineCount; ++k)
            {
                l += chained[k][(size_t) i] * lines[k].left;
                r += chained[k][(size_t) i] * lines[k].right;
            }

            left[i] = l;
            right[i] = r;
        }
    }

    std::array<Line, lineCount> lines;
    std::vector<Matrix> matrices;       // applied one after the other
    BiquadCoefficients damping;
    float timeDepth = 0.0f;             // how far destination 2 moves the delays
    float decaySeconds = 1.0f, decaySpan = 0.0f;    // destination 5 adds up to the span
    float sampleRate = 44100.0f;

private:
    /** Lines are filtered four at a time; the last few vectors have lanes to spare. */
    static constexpr size_t vectorCount = (lineCount + 3) / 4;
    using Buffers = std::array<std::array<float, bufferSize>, 4 * vectorCount>;

    /** Destination 1 moves the modulated lines' reading place when it is switched on or off. A jump would click and a
        glide bend the pitch, so the sound from the former place fades out. A switch back turns the fade round: the
        modulation goes on where it stopped. */
    void fadeFromFormerPlace (const Modulation& modulation, int count)
    {
        const bool isModulated = modulation[1] != nullptr;
        const int fadeLength = (int) (0.1f * sampleRate);

        if (readingPlace.has_value() && isModulated != wasModulated)
        {
            formerPlace = *readingPlace;
            fadeSamplesLeft = fadeLength - fadeSamplesLeft;
        }

        readingPlace = isModulated ? std::abs (modulation[1][count - 1]) : 0.5f;
        wasModulated = isModulated;
        const int fading = std::min (count, fadeSamplesLeft);

        if (fading == 0)
            return;

        for (size_t k = 0; k < lineCount; ++k)
        {
            const Line& line = lines[k];

            if (! line.modulated)
                continue;

            std::array<float, longestStretch> former;
            line.delay.readLinear (former.data(), line.shortest + (line.longest - line.shortest) * formerPlace, fading);

            for (int i = 0; i < fading; ++i)
            {
                const float share = (float) (fadeSamplesLeft - i) / (float) fadeLength;
                spare[k][(size_t) i] += (former[(size_t) i] - spare[k][(size_t) i]) * share;
            }
        }

        fadeSamplesLeft -= fading;
    }

    /** Reads the delay lines into `spare`: the modulated ones with linear interpolation, the others all in one loop. */
    void readLines (const Modulation& modulation, int count)
    {
        std::array<size_t, lineCount - modulatedLineCount> steady;
        size_t steadyCount = 0;

        for (size_t k = 0; k < lineCount; ++k)
        {
            if (! lines[k].modulated)
                steady[steadyCount++] = k;
            else if (modulation[1] != nullptr || modulation[2] != nullptr)
                lines[k].delay.readLinear (spare[k].data(), times[k].data(), count);
            else
                lines[k].delay.readLinear (spare[k].data(), times[k][0], count);
        }

        jassert (steadyCount == steady.size());
        const int samplesWithOneDelay = modulation[2] == nullptr ? count : 1;
        auto local = readers;       // stay in the registers

        for (int i = 0; i < count;)
        {
            for (size_t r = 0; r < steady.size(); ++r)
                local[r].start (lines[steady[r]].delay, times[steady[r]][(size_t) i], i);

            for (const int end = i + samplesWithOneDelay; i < end; ++i)
                for (size_t r = 0; r < steady.size(); ++r)
                    spare[steady[r]][(size_t) i] = local[r].next();
        }

        readers = local;
        fadeFromFormerPlace (modulation, count);
    }

    const float* modulatedGains (float gain, const float* change, int count)
    {
        for (int i = 0; i < count; ++i)
            gains[(size_t) i] = std::copysign (juce::jlimit (0.0f, 0.9f, std::abs (gain) + change[i]), gain);

        return gains.data();
    }

    float modulatedDecayGain (const Line& line, float change) const
    {
        const float seconds = juce::jlimit (0.2f, 40.0f, change * decaySpan + decaySeconds);
        return std::pow (10.0f, line.loopLength * (-3.0f / sampleRate) / seconds);
    }

    void damp (int count)
    {
        auto filters = dampingStates;

        for (size_t i = 0; i < (size_t) count; ++i)
        {
            for (size_t v = 0; v < vectorCount; ++v)
            {
                const auto* from = &chained[4 * v];
                const Vector x { from[0][i], from[1][i], from[2][i], from[3][i] };
                const Vector y = filters[v].process (damping, x);

                for (size_t lane = 0; lane < 4; ++lane)
                    mixed[4 * v + lane][i] = y[lane];
            }
        }

        dampingStates = filters;
    }

    static void mix (const Matrix m, const Buffers& __restrict from, Buffers& __restrict to, int count)
    {
        for (size_t line = 0; line < lineCount; ++line)
        {
            for (size_t i = 0; i < (size_t) count; ++i)
            {
                float sum = 0.0f;

                for (size_t k = 0; k < lineCount; ++k)
                    sum += m[k][line] * from[k][i];

                to[line][i] = sum;
            }
        }
    }

    Buffers times {}, chained {}, mixed {}, spare {};
    std::array<ThiranReader, lineCount - modulatedLineCount> readers;
    std::array<Biquad<Vector>, vectorCount> dampingStates {};
    std::array<float, bufferSize> gains {};

    // Where the modulated lines were last read, from 0 at their shortest to 1 at their longest; nowhere after a reset.
    std::optional<float> readingPlace;
    bool wasModulated = false;
    float formerPlace = 0.5f;
    int fadeSamplesLeft = 0;
};

/** The same modulation signals, advanced by some samples. */
inline Modulation skip (Modulation m, int samples)
{
    for (auto& signal : m)
        if (signal != nullptr)
            signal += samples;

    return m;
}

} // namespace corvel
