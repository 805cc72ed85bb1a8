/*
 * Runs all-pass stages in series, in two ways. The chain lays out one block of memory for its
 * stages and leaves the arithmetic to the kernels, while the diffuser takes its own rings one
 * after another over the whole block. Positions are kept between calls, so a signal may come in
 * pieces.
 */
#include "corvel/dsp/Allpass.h"
#include <algorithm>

namespace corvel
{

void AllpassChain::setStages (int count, int length)
{
    stages.count = count;
    stages.length = std::min (length, AllpassStages::longest);      // which is enough up to 1.6 MHz
    // The length is rounded up to a multiple of 16, then doubled: 22 samples take 64 floats.
    stages.stride = 2 * ((stages.length + 15) / 16 * 16);
    memory.resize ((size_t) (count * stages.stride));
    stages.memory = memory.data();
    reset();
}

void AllpassChain::reset()
{
    std::fill (memory.begin(), memory.end(), 0.0f);
    stages.start = 0;
}

void AllpassChain::process (const float* input, const float* gains, float* output, int count)
{
    // The copy takes the changing gains, so the chain's own gain survives. Only the position is
    // handed back at the end.
    AllpassStages single = stages;

    for (int i = 0; i < count; ++i)
    {
        single.gain = gains[i];
        getKernels().processStages (single, input + i, output + i, 1);
    }

    stages.start = single.start;
}

//==============================================================================
void Diffuser::prepare (double sampleRate)
{
    static constexpr int delays[] = { 126, 180, 269, 444, 151, 205, 245, 405 };     // at 32 kHz

    // At 44.1 kHz the first delay becomes 173 samples. A ring needs at least one, since process
    // takes the position modulo its size.
    for (size_t i = 0; i < stages.size(); ++i)
        stages[i].stored.resize ((size_t) std::max (1, (int) ((float) delays[i] * (float) sampleRate / 32000.0f)));

    reset();
}

void Diffuser::reset()
{
    for (auto& s : stages)
    {
        std::fill (s.stored.begin(), s.stored.end(), 0.0f);
        s.next = 0;
    }
}

void Diffuser::process (float* samples, int count, int activeStages)
{
    constexpr float gain = 0.625f;

    for (int i = 0; i < std::min (activeStages, (int) stages.size()); ++i)
    {
        Stage& stage = stages[(size_t) i];

        for (int done = 0; done < count;)
        {
            // Stops at the ring's end, so the inner loop needs no wrap.
            const int n = std::min (count - done, (int) (stage.stored.size() - stage.next));
            float* __restrict x = samples + done;
            float* __restrict stored = stage.stored.data() + stage.next;

            for (int k = 0; k < n; ++k)
            {
                const float y = gain * x[k] + stored[k];
                // An input of 1 into silence gives 0.625 now and stores 0.609375, which comes out
                // one ring length later.
                stored[k] = x[k] - gain * y;
                x[k] = y;
            }

            stage.next = (stage.next + (size_t) n) % stage.stored.size();
            done += n;
        }
    }
}

} // namespace corvel
