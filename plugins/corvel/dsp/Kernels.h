#pragma once
#include <span>

namespace corvel
{

/** Equal all-pass stages in a row. Each gives y = gain x + s and stores x - gain y, which returns as s `length` samples
    later. */
struct AllpassStages
{
    static constexpr int longest = 72;      // samples

    /** How many floats behind the last sample `processStages` may read and overwrite. */
    static constexpr int margin = longest + 15;

    float gain = 0.0f;
    int length = 1, count = 0;

    /** Each stage has `stride` floats of the memory: twice its length, rounded up to whole vectors of 16. Its next
        `length` values of s begin at `start`. */
    float* memory = nullptr;
    int stride = 0, start = 0;
};

/** Second-order sections in a row, for two channels: each section has a pair of values. */
struct StereoSections
{
    static constexpr int most = 16;
    using Pairs = float[2 * most];

    int count = 0;      // even; sections that change nothing fill the rest
    Pairs b0, b1, b2, a1, a2;
    struct { Pairs s1, s2; } state {};
};

/** The inner loops that gain from wide vectors. They are one source (KernelBody.h) compiled for several instruction
    sets; all of them give the same bits. */
struct Kernels
{
    /** The output is another array than the input. Both go on for the margin. */
    void (*processStages) (AllpassStages&, const float* input, float* output, int count);

    /** In place. Both pointers may be the same. */
    void (*processSections) (StereoSections&, float* left, float* right, int count);
};

/** The kernels of every instruction set that this machine can run, the fastest last. */
std::span<const Kernels> getAllKernels();

inline const Kernels& getKernels()      { static const auto& best = getAllKernels().back(); return best; }

} // namespace corvel
