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
        previousOutput = 0.0f;
    }

    /** With the delay in samples for each output sample. `alreadyWritten` is the stretch's length if it was written
        first: then delays down to 0 will do. */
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

    /** A first-order all-pass interpolation, which keeps high frequencies in a loop alive. */
    void readThiran (float* output, const float* delays, int count)
    {
        for (int i = 0; i < count; ++i)
        {
            if (delays[i] != thiranDelay)
                setThiranDelay (delays[i]);

            const float newer = at (next + (unsigned) i - thiranWhole), older = at (next + (unsigned) i - thiranWhole - 1);
            previousOutput = thiranExact ? newer : older + alpha * (newer - previousOutput);
            output[i] = previousOutput;
        }
    }

    void readWhole (float* output, int delay, int count) const
    {
        for (int i = 0; i < count; ++i)
            output[i] = at (next + (unsigned) (i - delay));
    }

    void write (const float* input, int count)
    {
        for (int i = 0; i < count; ++i)
            buffer[(next + (unsigned) i) & (buffer.size() - 1)] = input[i];

        next += (unsigned) count;
    }

private:
    float at (unsigned position) const      { return buffer[position & (buffer.size() - 1)]; }

    void setThiranDelay (float delay)
    {
        thiranDelay = delay;
        thiranWhole = (unsigned) delay;
        float fraction = delay - (float) thiranWhole;

        if (fraction < 0.618f && thiranWhole > 1)
        {
            fraction += 1.0f;
            --thiranWhole;
        }

        thiranExact = fraction == 0.0f;
        alpha = (1.0f - fraction) / (1.0f + fraction);
    }

    std::vector<float> buffer;      // a power of two
    unsigned next = 0;              // where the next sample goes
    float thiranDelay = -1.0f, alpha = 0.0f, previousOutput = 0.0f;
    unsigned thiranWhole = 0;
    bool thiranExact = false;
};

} // namespace corvel
