#include "qelt/dsp/RealFft.h"
#include "qelt/dsp/Kernels.h"
#include <algorithm>
#include <cstdint>
#include <numbers>
#include <vector>

// The values at even places become the real parts, those at odd places the imaginary parts of half as many complex
// values. These are transformed, and one more step gets the spectrum of the real values out of the result.
//
// The complex transform goes through the sizes 1, radix 1, radix 1 * radix 2 ... Between the passes the finished bins
// of all part transforms stand side by side: bin `i` of part `k` at i * parts + k, real parts in the first half of the
// array and imaginary parts in the second. So a pass reads and writes long runs, which fill vectors without any
// shuffling, and its twiddle factors are the same along a run.

namespace qelt
{

namespace
{

struct Twiddle { double re, im; };

// e^(-2 pi j k / n), exact at the multiples of an eighth turn.
Twiddle getTwiddle (std::int64_t k, std::int64_t n)
{
    k %= n;
    const auto eighth = 8 * k / n;
    const auto rest = 8 * k - eighth * n;
    const auto angle = double (eighth % 2 == 0 ? rest : n - rest) / double (n) * (std::numbers::pi / 4.0);
    auto cosine = std::cos (angle), sine = std::sin (angle);

    if (eighth % 4 == 1 || eighth % 4 == 2)
        std::swap (cosine, sine);

    return { eighth >= 2 && eighth < 6 ? -cosine : cosine, eighth < 4 ? -sine : sine };
}

std::unique_ptr<const FftSetup> makeSetup (int size)
{
    if (size < 2 || size % 2 != 0)
        return nullptr;

    auto setup = std::make_unique<FftSetup>();
    setup->size = size;
    setup->halfSize = size / 2;

    // Fours go last: the last pass is written for them, and they leave the others with runs that fill vectors.
    int rest = size / 2;
    const auto takeOut = [&] (int radix)
    {
        rest /= radix;
        setup->radices[setup->passCount++] = radix;
    };

    while (rest % 5 == 0)   takeOut (5);
    while (rest % 3 == 0)   takeOut (3);

    if ((rest & 0x55555555) == 0)
        takeOut (2);

    while (rest % 4 == 0)   takeOut (4);

    if (rest != 1)
        return nullptr;

    std::vector<Twiddle> passes;
    int done = 1;

    for (int p = 0; p < setup->passCount; ++p)
    {
        const auto radix = setup->radices[p];

        for (int i = 0; i < done; ++i)
            for (int j = 1; j < radix; ++j)
                passes.push_back (getTwiddle (std::int64_t (i) * j, done * radix));

        done *= radix;
    }

    // The last two tables have their real parts before their imaginary parts. Wide vectors read a little beyond them.
    constexpr std::size_t spare = 8;
    const auto quarter = std::size_t (size / 8), splits = std::size_t (size / 4 + 1);
    setup->storage = std::make_unique<double[]> (2 * passes.size() + 6 * quarter + 2 * splits + spare);
    auto* to = setup->storage.get();

    setup->twiddles = to;
    for (const auto& t : passes)
    {
        *to++ = t.re;
        *to++ = t.im;
    }

    setup->lastTwiddles = to;
    for (int j = 1; j < 4; ++j, to += 2 * quarter)
        for (std::size_t i = 0; i < quarter; ++i)
        {
            const auto t = getTwiddle (std::int64_t (i) * j, size / 2);
            to[i] = t.re;
            to[i + quarter] = t.im;
        }

    setup->splitTwiddles = to;
    for (std::size_t i = 0; i < splits; ++i)
    {
        const auto t = getTwiddle (std::int64_t (i), size);
        to[i] = t.re;
        to[i + splits] = t.im;
    }

    return setup;
}

} // namespace

void createFftSetup (FftHandle& handle, int size)
{
    handle.setup = makeSetup (size);
    handle.size = size;
}

void destroyFftSetup (FftHandle& handle)
{
    handle = {};
}

// The spectrum as half as many complex values whose transform is the signal; real and imaginary parts change places,
// which turns the direction of the transform round.
static void fromSpectrum (const FftSetup& setup, const double* input, double* output)
{
    const auto half = setup.halfSize;
    const auto* cosines = setup.splitTwiddles;
    const auto* sines = cosines + half / 2 + 1;

    const auto dc = input[0], nyquist = input[1];
    output[0] = dc - nyquist;
    output[1] = dc + nyquist;

    for (int bin = 1; 2 * bin <= half; ++bin)
    {
        const auto mirror = half - bin;
        const auto aR = input[2 * bin], aI = input[2 * bin + 1];
        const auto bR = input[2 * mirror], bI = input[2 * mirror + 1];
        const auto evenR = aR + bR, evenI = aI - bI;
        const auto difR = aR - bR, difI = aI + bI;
        const auto oddR = difR * cosines[bin] + difI * sines[bin];
        const auto oddI = difI * cosines[bin] - difR * sines[bin];
        output[2 * bin] = evenI + oddR;
        output[2 * bin + 1] = evenR - oddI;
        output[2 * mirror] = oddR - evenI;
        output[2 * mirror + 1] = evenR + oddI;
    }
}

static void transformForward (const FftSetup& setup, int lanes, const double* input, double* output, double* scratch)
{
    const auto& kernels = getKernels();
    const auto passes = lanes == 1 ? kernels.fftPasses : kernels.fftPassesTwoLanes;
    const auto toSpectrum = lanes == 1 ? kernels.fftToSpectrum : kernels.fftToSpectrumTwoLanes;

    // The passes write both arrays by turns and had best end in the scratch array, but the first can't write what it
    // reads.
    const bool odd = setup.passCount % 2 != 0;
    auto *first = odd ? scratch : output, *second = odd ? output : scratch;

    if (first == input)
        std::swap (first, second);

    passes (setup, input, first, second);
    const auto* result = setup.passCount == 0 ? input : odd ? first : second;

    if (result != output || setup.passCount == 0)
        return toSpectrum (setup, result, output);

    toSpectrum (setup, result, scratch);
    std::copy_n (scratch, setup.size * lanes, output);
}

static void transformBackward (const FftSetup& setup, const double* input, double* output, double* scratch)
{
    const bool odd = setup.passCount % 2 != 0;
    auto *first = odd ? output : scratch, *second = odd ? scratch : output;

    fromSpectrum (setup, input, first);
    getKernels().fftPasses (setup, first, second, first);

    for (int i = 0; i < setup.halfSize; ++i)
    {
        output[2 * i] = scratch[i + setup.halfSize];
        output[2 * i + 1] = scratch[i];
    }
}

// Storage for one transform whose caller has none to spare.
#define SCRATCH_ON_STACK(T, count) \
    static_cast<T*> (__builtin_alloca_with_align (std::size_t (count) * sizeof (T), 512))

void realFft (const FftSetup& setup, const double* input, double* output, double* scratch, FftDirection direction)
{
    if (scratch == nullptr)
        scratch = SCRATCH_ON_STACK (double, setup.size);

    if (direction == FftDirection::forward)
        transformForward (setup, 1, input, output, scratch);
    else
        transformBackward (setup, input, output, scratch);
}

void realFft (const FftSetup& setup, const S_Sample* input, S_Sample* output, S_Sample* scratch)
{
    if (scratch == nullptr)
        scratch = SCRATCH_ON_STACK (S_Sample, setup.size);

    transformForward (setup, 2, reinterpret_cast<const double*> (input), reinterpret_cast<double*> (output),
                      reinterpret_cast<double*> (scratch));
}

} // namespace qelt
