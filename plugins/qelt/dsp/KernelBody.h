// The inner loops, compiled as common/KernelVariants.h describes.

constexpr int widest = vectorBytes / 8;     // doubles

// A vector of n doubles, and its unaligned form for loads and stores.
template <int n>
struct Vector
{
    typedef double Type __attribute__ ((vector_size (n * 8)));
    // The lowered alignment lets load and store work at the address of any double; a plain Type
    // would entitle the compiler to assume an address aligned to the whole vector.
    typedef double InArray __attribute__ ((vector_size (n * 8), aligned (8)));
};

template <>
struct Vector<1>
{
    typedef double Type;
    typedef double InArray;
};

template <int n>
using Wide = typename Vector<n>::Type;

template <int n>
INLINE Wide<n> load (const double* from)                { return *(const typename Vector<n>::InArray*) from; }

template <int n>
INLINE void store (double* to, Wide<n> x)               { *(typename Vector<n>::InArray*) to = x; }

// Element t of the result is element Order::at (t) of a followed by b.
template <int n, typename Order, std::size_t... t>
INLINE Wide<n> pick (Wide<n> a, Wide<n> b, std::index_sequence<t...>)
{
    // The builtin shuffles vectors only. For a single double the order has one element: 0 for a, 1
    // for b.
    if constexpr (n == 1)
        return Order::at (0) == 0 ? a : b;
    else
        return __builtin_shufflevector (a, b, Order::at (int (t))...);
}

template <int n, typename Order>
INLINE Wide<n> pick (Wide<n> a, Wide<n> b)              { return pick<n, Order> (a, b, std::make_index_sequence<n>()); }

// A sample is `lanes` doubles wide (1, or 2 for stereo). The following shuffles never split a sample.
template <int lanes> struct Evens   { static constexpr int at (int t) { return t / lanes * 2 * lanes + t % lanes; } };
// With n = 4 and two lanes, Evens takes elements 0 1 4 5 of a and b together, and Odds 2 3 6 7.
template <int lanes> struct Odds    { static constexpr int at (int t) { return Evens<lanes>::at (t) + lanes; } };
// Repeats one value for every lane of a sample: with n = 4 and two lanes the elements are 0 0 1 1,
// so only the first n / lanes loaded values count.
template <int lanes> struct Spread  { static constexpr int at (int t) { return t / lanes; } };

// Turns the order of the samples round but keeps the lanes inside each: 2 3 0 1 for n = 4 and two
// lanes.
template <int n, int lanes>
struct Reversed     { static constexpr int at (int t) { return n - lanes - t / lanes * lanes + t % lanes; } };

// Interleaves the samples of a and b; `half` 0 gives the first vector of the result, 1 the second.
template <int n, int lanes, int half>
struct Zipped
{
    static constexpr int at (int t)
    {
        // `sample` counts along the interleaved result, and its odd numbers come from b. With n =
        // 4, one lane and half 1, the samples 4 to 7 are the elements 2 6 3 7.
        const int sample = t / lanes + half * n / lanes;
        return sample / 2 * lanes + t % lanes + sample % 2 * n;
    }
};

//==================================================================================================
double dotProduct (const double* a, const double* b, int count)
{
    constexpr int n = widest;
    // There are eight running sums at every width, so n must divide 8. Sum 6 gets the products 6,
    // 14, 22 and so on, whether it is element 6 of one vector or element 2 of the second of two.
    Wide<n> sums[8 / n] = {};

    for (int i = 0; i < count; i += 8)
        for (int part = 0; part < 8 / n; ++part)
            sums[part] += load<n> (a + i + part * n) * load<n> (b + i + part * n);

    // The order of the additions decides the last bits, so every vector width uses the same order.
    double s[8];
    for (int part = 0; part < 8 / n; ++part)
        store<n> (s + part * n, sums[part]);

    return ((s[7] + s[5]) + (s[3] + s[1])) + ((s[6] + s[4]) + (s[2] + s[0]));
}

// Computes `vectors` vectors of outputs at once: enough independent sums to hide the latency of an addition.
template <int vectors>
INLINE void convolvePart (const double* taps, int tapCount, const double* input, int hop, double* output)
{
    constexpr int n = widest;
    Wide<n> sums[vectors] = {};

    for (int t = 0; t < tapCount; ++t)
    {
        // Subtracting zero spreads the tap over the vector and keeps its value, even -0.0; adding
        // zero would turn that into +0.0.
        const Wide<n> tap = taps[t] - Wide<n> {};

        for (int v = 0; v < vectors; ++v)
            sums[v] += tap * load<n> (input + t * hop + v * n);
    }

    for (int v = 0; v < vectors; ++v)
        store<n> (output + v * n, sums[v]);
}

void convolve (const double* taps, int tapCount, const double* input, int hop, double* output, int count)
{
    constexpr int most = 8 * widest;
    int i = 0;

    for (; i + most <= count; i += most)
        convolvePart<8> (taps, tapCount, input + i, hop, output + i);

    for (; i + 4 * widest <= count; i += 4 * widest)
        convolvePart<4> (taps, tapCount, input + i, hop, output + i);

    // The last vector may go past count: with widest = 4 and a count of 42, the loops write 32
    // outputs and then three times 4, so 44 in all.
    for (; i < count; i += widest)
        convolvePart<1> (taps, tapCount, input + i, hop, output + i);
}

//==================================================================================================
// The discrete Fourier transform of `radix` complex values, in place.
template <int radix, typename V>
INLINE void transform (V* re, V* im)
{
    // The sign is that of e^(-2 pi i j k / radix): for radix 4, the values 0 1 0 0 give 1, -i, -1,
    // i. In the branches for 2, 3 and 5, element 0 changes only after the other outputs have used
    // it.
    if constexpr (radix == 2)
    {
        const V r = re[1], i = im[1];
        re[1] = re[0] - r;  im[1] = im[0] - i;
        re[0] += r;         im[0] += i;
    }
    else if constexpr (radix == 3)
    {
        constexpr double sine = 0.8660254037844387;
        const V sumR = re[1] + re[2],           sumI = im[1] + im[2];
        const V difR = sine * (re[1] - re[2]),  difI = sine * (im[1] - im[2]);
        const V midR = re[0] - 0.5 * sumR,      midI = im[0] - 0.5 * sumI;
        re[0] += sumR;          im[0] += sumI;
        re[1] = midR + difI;    im[1] = midI - difR;
        re[2] = midR - difI;    im[2] = midI + difR;
    }
    else if constexpr (radix == 4)
    {
        const V r0 = re[0] + re[2], r1 = re[0] - re[2], r2 = re[1] + re[3], r3 = re[1] - re[3];
        const V i0 = im[0] + im[2], i1 = im[0] - im[2], i2 = im[1] + im[3], i3 = im[1] - im[3];
        re[0] = r0 + r2;    im[0] = i0 + i2;
        re[1] = r1 + i3;    im[1] = i1 - r3;
        re[2] = r0 - r2;    im[2] = i0 - i2;
        re[3] = r1 - i3;    im[3] = i1 + r3;
    }
    else
    {
        static_assert (radix == 5);
        constexpr double c1 = 0.30901699437494745, s1 = 0.9510565162951535;
        constexpr double c2 = -0.8090169943749473, s2 = 0.5877852522924732;
        // Outputs 1 and 4 are built from the same sums and differ only in signs, and so are 2 and
        // 3; that halves the multiplications.
        const V sum1R = re[1] + re[4], sum1I = im[1] + im[4], dif1R = re[1] - re[4], dif1I = im[1] - im[4];
        const V sum2R = re[2] + re[3], sum2I = im[2] + im[3], dif2R = re[2] - re[3], dif2I = im[2] - im[3];
        const V mid1R = re[0] + c1 * sum1R + c2 * sum2R,    mid1I = im[0] + c1 * sum1I + c2 * sum2I;
        const V mid2R = re[0] + c2 * sum1R + c1 * sum2R,    mid2I = im[0] + c2 * sum1I + c1 * sum2I;
        const V out1R = s1 * dif1R + s2 * dif2R,            out1I = s1 * dif1I + s2 * dif2I;
        const V out2R = s2 * dif1R - s1 * dif2R,            out2I = s2 * dif1I - s1 * dif2I;
        re[0] += sum1R + sum2R;     im[0] += sum1I + sum2I;
        re[1] = mid1R + out1I;      im[1] = mid1I - out1R;
        re[4] = mid1R - out1I;      im[4] = mid1I + out1R;
        re[2] = mid2R + out2I;      im[2] = mid2I - out2R;
        re[3] = mid2R - out2I;      im[3] = mid2I + out2R;
    }
}

template <typename V, typename W>
INLINE void rotate (V& re, V& im, W c, W s)
{
    // The new real part waits in r because the next line still needs the old one.
    const V r = re * c - im * s;
    im = re * s + im * c;
    re = r;
}

// Joins `radix` neighbouring runs of `rest` doubles for each finished bin i, and spreads the
// results `done` runs apart. With done = 2 and radix 3, bin 1 reads runs 3 4 5 and writes runs 1 3
// 5, so input and output must be different arrays. rest must be a multiple of n.
template <int n, int radix>
void pass (const double* input, double* output, int size, int done, int rest, const double* twiddles)
{
    for (int i = 0; i < done; ++i, twiddles += 2 * (radix - 1))
    {
        for (int k = 0; k < rest; k += n)
        {
            Wide<n> re[radix], im[radix];

            for (int j = 0; j < radix; ++j)
            {
                re[j] = load<n> (input + (i * radix + j) * rest + k);
                im[j] = load<n> (input + (i * radix + j) * rest + k + size);

                // Factor 0 would be 1 and isn't in the table, so the pair for j starts at 2 * j -
                // 2.
                if (j > 0)
                    rotate (re[j], im[j], twiddles[2 * j - 2], twiddles[2 * j - 1]);
            }

            transform<radix> (re, im);

            for (int j = 0; j < radix; ++j)
            {
                store<n> (output + (i + done * j) * rest + k, re[j]);
                store<n> (output + (i + done * j) * rest + k + size, im[j]);
            }
        }
    }
}

// Reads the signal itself, where real and imaginary samples alternate, and writes them to separate
// halves, as the later passes expect. All twiddle factors are 1 here, so nothing is rotated.
template <int n, int lanes, int radix>
void firstPass (const double* input, double* output, int size, int rest)
{
    for (int k = 0; k < rest; k += n)
    {
        Wide<n> re[radix], im[radix];

        for (int j = 0; j < radix; ++j)
        {
            const auto a = load<n> (input + 2 * (j * rest + k)), b = load<n> (input + 2 * (j * rest + k) + n);
            re[j] = pick<n, Evens<lanes>> (a, b);
            im[j] = pick<n, Odds<lanes>> (a, b);
        }

        transform<radix> (re, im);

        for (int j = 0; j < radix; ++j)
        {
            store<n> (output + j * rest + k, re[j]);
            store<n> (output + j * rest + k + size, im[j]);
        }
    }
}

// The last pass has no inner run left to vectorise, so its vectors run across the finished bins.
template <int n, int lanes>
void lastPass (const double* input, double* output, int size, int done, const double* twiddles)
{
    for (int i = 0; i < done * lanes; i += n)
    {
        Wide<n> parts[2][4];

        for (int part = 0; part < 2; ++part)
        {
            const auto* from = input + 4 * i + part * size;
            const auto a = load<n> (from), b = load<n> (from + n), c = load<n> (from + 2 * n),
                       d = load<n> (from + 3 * n);
            // The four parts of a bin stand side by side, so two rounds of Evens and Odds sort
            // them: the first separates samples 0 2 4 6 from 1 3 5 7, the second takes 0 4 for
            // part 0, 1 5 for part 1, and so on.
            const auto evens1 = pick<n, Evens<lanes>> (a, b), evens2 = pick<n, Evens<lanes>> (c, d);
            const auto odds1 = pick<n, Odds<lanes>> (a, b),   odds2 = pick<n, Odds<lanes>> (c, d);
            parts[part][0] = pick<n, Evens<lanes>> (evens1, evens2);
            parts[part][1] = pick<n, Evens<lanes>> (odds1, odds2);
            parts[part][2] = pick<n, Odds<lanes>> (evens1, evens2);
            parts[part][3] = pick<n, Odds<lanes>> (odds1, odds2);
        }

        auto& [re, im] = parts;

        for (int j = 1; j < 4; ++j)
        {
            // This table holds `done` cosines and then `done` sines for each j, so with done = 16
            // and j = 2 they start at 32 and 48.
            const auto c = load<n> (twiddles + (2 * j - 2) * done + i / lanes);
            const auto s = load<n> (twiddles + (2 * j - 1) * done + i / lanes);
            rotate (re[j], im[j], pick<n, Spread<lanes>> (c, c), pick<n, Spread<lanes>> (s, s));
        }

        transform<4> (re, im);

        for (int j = 0; j < 4; ++j)
        {
            store<n> (output + done * lanes * j + i, re[j]);
            store<n> (output + done * lanes * j + i + size, im[j]);
        }
    }
}

// Converts the bins from `bin` on, and their mirror images, in whole vectors. Returns the first bin left over.
template <int n, int lanes>
int toSpectrum (const double* input, double* output, int half, int bin, const double* twiddles)
{
    constexpr int bins = n / lanes;
    const int size = half * lanes;

    // A vector must not pass the middle. With half = 16 and 4 bins, the first round takes bins 1
    // to 4 and 12 to 15, the second 5 to 8 and 8 to 11. Bin 8 is its own mirror image and comes
    // out the same both times.
    for (; 2 * (bin + bins - 1) <= half; bin += bins)
    {
        const int mirror = half - bin - bins + 1;
        const auto aR = load<n> (input + bin * lanes), aI = load<n> (input + bin * lanes + size);
        auto bR = load<n> (input + mirror * lanes), bI = load<n> (input + mirror * lanes + size);
        bR = pick<n, Reversed<n, lanes>> (bR, bR);
        bI = pick<n, Reversed<n, lanes>> (bI, bI);

        // The spectra of the samples at even places and of those at odd places.
        const auto evenR = 0.5 * (aR + bR), evenI = 0.5 * (aI - bI);
        // The odd part is a difference divided by i, which makes real parts out of imaginary ones
        // and the reverse.
        auto oddR = 0.5 * (aI + bI), oddI = 0.5 * (bR - aR);
        const auto c = load<n> (twiddles + bin), s = load<n> (twiddles + bin + half / 2 + 1);
        rotate (oddR, oddI, pick<n, Spread<lanes>> (c, c), pick<n, Spread<lanes>> (s, s));

        const auto re = evenR + oddR, im = evenI + oddI;
        // The mirror bin is the conjugate of even minus odd, hence the turned sign of the
        // imaginary part. Its samples go back to ascending order before they are stored.
        auto mirrorR = evenR - oddR, mirrorI = oddI - evenI;
        mirrorR = pick<n, Reversed<n, lanes>> (mirrorR, mirrorR);
        mirrorI = pick<n, Reversed<n, lanes>> (mirrorI, mirrorI);

        store<n> (output + 2 * bin * lanes, pick<n, Zipped<n, lanes, 0>> (re, im));
        store<n> (output + 2 * bin * lanes + n, pick<n, Zipped<n, lanes, 1>> (re, im));
        store<n> (output + 2 * mirror * lanes, pick<n, Zipped<n, lanes, 0>> (mirrorR, mirrorI));
        store<n> (output + 2 * mirror * lanes + n, pick<n, Zipped<n, lanes, 1>> (mirrorR, mirrorI));
    }

    return bin;
}

//==================================================================================================
// Calls function (std::integral_constant<int, n>()) with the widest vectors that fill a length exactly.
template <int n = widest, typename Function>
INLINE void withWidth (int length, Function&& function)
{
    // Halves the width until it divides the length, so the passes need no loop for a remainder: a
    // length of 12 gets vectors of 4, not 8. A width of 1 fits any length.
    if constexpr (n == 1)
        function (std::integral_constant<int, 1>());
    else if (length % n == 0)
        function (std::integral_constant<int, n>());
    else
        withWidth<n / 2> (length, function);
}

template <int lanes, int radix>
void runPass (const double* input, double* output, int size, int done, int rest, const double* twiddles)
{
    if (done == 1)
        withWidth (rest, [&] (auto n) INLINE_LAMBDA
        {
            // The shuffles need at least one whole sample in a vector. rest is a multiple of
            // lanes, so the raised width still fills it.
            firstPass<(n < lanes ? lanes : n), lanes, radix> (input, output, size, rest);
        });
    else
        withWidth (rest, [&] (auto n) INLINE_LAMBDA { pass<n, radix> (input, output, size, done, rest, twiddles); });
}

template <int lanes>
void fftPasses (const FftSetup& setup, const double* input, double* output, double* other)
{
    const int size = setup.halfSize * lanes;
    const double* twiddles = setup.twiddles;
    int done = 1;

    for (int p = 0; p < setup.passCount; ++p)
    {
        const int radix = setup.radices[p];
        const int rest = size / done / radix;

        // Without done > 1, a transform with a single pass of radix 4 would come here, but its
        // input is still interleaved and needs firstPass.
        if (radix == 4 && rest == lanes && done > 1)
            withWidth (done * lanes, [&] (auto n) INLINE_LAMBDA
            {
                lastPass<(n < lanes ? lanes : n), lanes> (input, output, size, done, setup.lastTwiddles);
            });
        else if (radix == 2)    runPass<lanes, 2> (input, output, size, done, rest, twiddles);
        else if (radix == 3)    runPass<lanes, 3> (input, output, size, done, rest, twiddles);
        else if (radix == 4)    runPass<lanes, 4> (input, output, size, done, rest, twiddles);
        else                    runPass<lanes, 5> (input, output, size, done, rest, twiddles);

        twiddles += 2 * (radix - 1) * done;
        done *= radix;
        input = output;
        output = other;
        // After the first pass the two work arrays take turns, and the caller's input is no longer
        // read through this pointer. The result is in `output` after an odd number of passes, else
        // in `other`.
        other = const_cast<double*> (input);
    }
}

template <int lanes>
void fftToSpectrum (const FftSetup& setup, const double* input, double* output)
{
    const int half = setup.halfSize;

    // Bin 0 and the bin at half the sample rate are both real, so they share the first two places.
    for (int lane = 0; lane < lanes; ++lane)
    {
        const double re = input[lane], im = input[half * lanes + lane];
        output[lane] = re + im;
        output[lanes + lane] = re - im;
    }

    const int bin = toSpectrum<widest, lanes> (input, output, half, 1, setup.splitTwiddles);
    toSpectrum<lanes, lanes> (input, output, half, bin, setup.splitTwiddles);
}

// The order must be that of the members of Kernels. The versions for one and two lanes have the
// same type, so the compiler wouldn't notice an exchange.
constexpr Kernels kernels { dotProduct, convolve, fftPasses<1>, fftPasses<2>, fftToSpectrum<1>, fftToSpectrum<2> };
