// The inner loops, compiled as common/KernelVariants.h describes.

constexpr int lanes = vectorBytes / 4;      // floats in a vector

typedef float Vector __attribute__ ((vector_size (lanes * 4)));
typedef float InArray __attribute__ ((vector_size (lanes * 4), aligned (4)));
typedef int Mask __attribute__ ((vector_size (lanes * 4)));
typedef int MaskInArray __attribute__ ((vector_size (lanes * 4), aligned (4)));

INLINE Vector load (const float* from)          { return *(const InArray*) from; }
INLINE void store (float* to, Vector x)         { *(InArray*) to = x; }

//==================================================================================================
// A round is as many samples as a stage is long. Within it no sample depends on another, so a round goes through all
// stages side by side. Several rounds go at once, to hide the latency: what a stage stores in one round stays in the
// registers for the next.

constexpr int mostVectors = (AllpassStages::longest + lanes - 1) / lanes;

constexpr int getMostRounds (int vectors)       { return vectors < 6 ? 6 / vectors : 1; }

// The last round may be cut short. Then the values that it didn't use stay in front of those that it stored.
template <int vectors, int rounds>
void processRounds (const AllpassStages& stages, const float* input, float* output, bool cutShort)
{
    const Vector gain = stages.gain - Vector {};
    const int length = stages.length, start = stages.start, newStart = cutShort ? length : 0;
    Vector x[rounds][vectors];

    for (int r = 0; r < rounds; ++r)
        for (int v = 0; v < vectors; ++v)
            x[r][v] = load (input + r * length + v * lanes);

    float* memory = stages.memory;

    for (int i = 0; i < stages.count; ++i, memory += stages.stride)
    {
        Vector stored[vectors];

        for (int v = 0; v < vectors; ++v)
            stored[v] = load (memory + start + v * lanes);

        for (int r = 0; r < rounds; ++r)
        {
            if (r == rounds - 1 && cutShort)
                for (int v = 0; v < vectors; ++v)
                    store (memory + v * lanes, stored[v]);

            for (int v = 0; v < vectors; ++v)
            {
                const Vector y = gain * x[r][v] + stored[v];
                stored[v] = x[r][v] - gain * y;
                x[r][v] = y;
            }
        }

        for (int v = 0; v < vectors; ++v)
            store (memory + newStart + v * lanes, stored[v]);
    }

    // What a round writes too much, the next one overwrites.
    for (int r = 0; r < rounds; ++r)
        for (int v = 0; v < vectors; ++v)
            store (output + r * length + v * lanes, x[r][v]);
}

struct RoundFunctions
{
    void (*get[mostVectors + 1][getMostRounds (1) + 1]) (const AllpassStages&, const float*, float*, bool) = {};
};

template <int vectors = 1, int rounds = 1>
constexpr RoundFunctions makeRoundFunctions (RoundFunctions functions = {})
{
    functions.get[vectors][rounds] = &processRounds<vectors, rounds>;

    if constexpr (rounds < getMostRounds (vectors))
        return makeRoundFunctions<vectors, rounds + 1> (functions);
    else if constexpr (vectors < mostVectors)
        return makeRoundFunctions<vectors + 1, 1> (functions);
    else
        return functions;
}

constexpr RoundFunctions roundFunctions = makeRoundFunctions();

void processStages (AllpassStages& stages, const float* input, float* output, int count)
{
    const int length = stages.length, vectors = (length + lanes - 1) / lanes;
    const int most = getMostRounds (vectors) * length;

    while (count > 0)
    {
        const int n = count < most ? count : most, rounds = (n + length - 1) / length, rest = n % length;
        roundFunctions.get[vectors][rounds] (stages, input, output, rest != 0);
        stages.start = rest;
        input += n;
        output += n;
        count -= n;
    }
}

//==================================================================================================
// All sections work at the same time, each a sample behind the one before, so that none waits for another. A block ends
// with a few steps more than it has samples. The states are the same as if each sample had gone through the whole chain
// by itself.

// A vector with both channels of some neighbouring sections.
constexpr int sectionsInRow = lanes / 2;
constexpr int sectionOfLane[] = { 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6, 7, 7 };

struct Row
{
    Vector b0, b1, b2, a1, a2, s1, s2, output;
};

// The last two lanes of `before`, then all but the last two of `own`.
template <int... lane>
INLINE Vector moveOn (Vector before, Vector own, std::integer_sequence<int, lane...>)
{
    return __builtin_shufflevector (before, own, (lanes - 2 + lane)...);
}

// Each section takes what the one before it gave at the last step. At the edges of a block some sections have no sample
// to work on, and keep their state.
template <bool atEdge, int rowCount>
INLINE void step (Row (&rows)[rowCount], float left, float right, int time, int count)
{
    for (int i = rowCount - 1; i >= 0; --i)
    {
        Row& r = rows[i];
        Vector before {};

        if (i == 0)
        {
            before[lanes - 2] = left;
            before[lanes - 1] = right;
        }
        else
        {
            before = rows[i - 1].output;
        }

        const Vector x = moveOn (before, r.output, std::make_integer_sequence<int, lanes>());
        const Vector y = r.b0 * x + r.s1;
        const Vector s1 = (r.b1 * x + r.s2) - r.a1 * y, s2 = r.b2 * x - r.a2 * y;
        r.output = y;

        if (atEdge)
        {
            const Mask samples = time - i * sectionsInRow - *(const MaskInArray*) sectionOfLane;
            const Mask busy = (samples >= 0) & (samples < count);
            r.s1 = busy ? s1 : r.s1;
            r.s2 = busy ? s2 : r.s2;
        }
        else
        {
            r.s1 = s1;
            r.s2 = s2;
        }
    }
}

template <int sectionCount>
void processSectionCount (StereoSections& s, float* left, float* right, int count)
{
    constexpr int rowCount = (sectionCount + sectionsInRow - 1) / sectionsInRow;
    constexpr int delay = sectionCount - 1, outputLane = delay % sectionsInRow * 2;
    auto& state = s.state;
    Row rows[rowCount];

    for (int i = 0; i < rowCount; ++i)
    {
        const int at = i * lanes;
        rows[i] = { load (s.b0 + at), load (s.b1 + at), load (s.b2 + at), load (s.a1 + at), load (s.a2 + at),
                    load (state.s1 + at), load (state.s2 + at), Vector {} };
    }

    const auto write = [&] (int time) INLINE_LAMBDA
    {
        left[time - delay] = rows[rowCount - 1].output[outputLane];
        right[time - delay] = rows[rowCount - 1].output[outputLane + 1];
    };

    int time = 0;

    for (; time < delay && time < count; ++time)
        step<true> (rows, left[time], right[time], time, count);

    for (; time < count; ++time)
    {
        step<false> (rows, left[time], right[time], time, count);
        write (time);
    }

    for (; time < count + delay; ++time)
    {
        step<true> (rows, 0.0f, 0.0f, time, count);

        if (time >= delay)
            write (time);
    }

    for (int i = 0; i < rowCount; ++i)
    {
        store (state.s1 + i * lanes, rows[i].s1);
        store (state.s2 + i * lanes, rows[i].s2);
    }
}

void processSections (StereoSections& sections, float* left, float* right, int count)
{
    static constexpr void (*byPairCount[]) (StereoSections&, float*, float*, int) = {
        nullptr, processSectionCount<2>, processSectionCount<4>, processSectionCount<6>, processSectionCount<8>,
        processSectionCount<10>, processSectionCount<12>, processSectionCount<14>, processSectionCount<16> };

    byPairCount[sections.count / 2] (sections, left, right, count);
}

constexpr Kernels kernels { processStages, processSections };
