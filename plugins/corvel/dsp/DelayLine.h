#pragma once
#include <cmath>
#include <juce_dsp/juce_dsp.h>

namespace corvel
{

/** A delay line that is read and written in stretches: first read a stretch, then write the one that follows it. The
    interpolations are those of juce::dsp::DelayLine, sample for sample.

    A stretch may be no longer than its shortest delay less one sample, or one sample long. */
class DelayLine
{
public:
    /** Makes room for delays up to this length; what was stored is lost. */
    void prepare (double longestDelay, int longestStretch)
    {
        buffer.assign ((size_t) juce::nextPowerOfTwo ((int) std::ceil (longestDelay) + longestStretch + 4), 0.0f);
        reset();
    }

    void reset()
    {
        std::fill (buffer.begin(), buffer.end(), 0.0f);
        next = 0;
    }

    /** Reads with linear interpolation and a delay, in samples, for each output sample. If the stretch was written
        first, pass its length as alreadyWritten; then delays down to 0 work. */
    void readLinear (float* output, const float* delays, int count, int alreadyWritten = 0) const
    {
        const unsigned start = next - (unsigned) alreadyWritten;

        for (int i = 0; i < count; ++i)
        {
            const auto whole = (unsigned) delays[i];
            const float fraction = delays[i] - (float) whole;
            const float newer = at (start + (unsigned) i - whole), older = at (start + (unsigned) i - whole - 1);
            output[i] = newer + fraction * (older - newer);
        }
    }

    /** Reads with one delay for the whole stretch, which is much faster. */
    void readLinear (float* output, float delay, int count, int alreadyWritten = 0) const
    {
        const auto whole = (unsigned) delay;
        const float fraction = delay - (float) whole;
        const unsigned start = next - (unsigned) alreadyWritten - whole - 1;
        const size_t first = start & (buffer.size() - 1);

        const auto interpolate = [&] (auto&& get)
        {
            for (int i = 0; i < count; ++i)
                output[i] = get (i + 1) + fraction * (get (i) - get (i + 1));
        };

        if (first + (size_t) count < buffer.size())
            interpolate ([samples = buffer.data() + first] (int i) { return samples[i]; });
        else
            interpolate ([&] (int i) { return at (start + (unsigned) i); });
    }

    void readWhole (float* output, int delay, int count) const
    {
        for (int i = 0; i < count; ++i)
            output[i] = at (next + (unsigned) (i - delay));
    }

    void write (const float* input, int count)
    {
        const size_t start = next & (buffer.size() - 1);
        const int untilEnd = std::min (count, (int) (buffer.size() - start));
        std::copy (input, input + untilEnd, buffer.data() + start);
        std::copy (input + untilEnd, input + count, buffer.data());
        next += (unsigned) count;
    }

private:
    friend class ThiranReader;

    float at (unsigned position) const      { return buffer[position & (buffer.size() - 1)]; }

    std::vector<float> buffer;      // its size is a power of two
    unsigned next = 0;              // where the next sample goes
};

/** Reads a delay line with a first-order all-pass interpolation, which keeps high frequencies in a loop alive. Each
    sample needs the one before it, so several readers are quickest when they take turns. */
class ThiranReader
{
public:
    /** Sets the delay, 2 samples or more, and goes to the sample that is `ahead` of the next stretch's first. */
    void start (const DelayLine& line, float delay, int ahead)
    {
        auto whole = (unsigned) delay;
        float fraction = delay - (float) whole;

        if (fraction < 0.618f)
        {
            fraction += 1.0f;
            --whole;
        }

        alpha = (1.0f - fraction) / (1.0f + fraction);
        samples = line.buffer.data();
        mask = (unsigned) line.buffer.size() - 1;
        position = line.next + (unsigned) ahead - whole;
        older = samples[(position - 1) & mask];
    }

    float next()
    {
        const float newer = samples[position++ & mask];
        output = older + alpha * (newer - output);
        older = newer;
        return output;
    }

private:
    const float* samples = nullptr;
    unsigned mask = 0, position = 0;
    float alpha = 0.0f, older = 0.0f, output = 0.0f;
};

} // namespace corvel
