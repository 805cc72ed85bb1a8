#pragma once

#include "testing/Signals.h"

#include <gtest/gtest.h>

#include <array>
#include <numeric>

namespace sorrelton::test
{

/** For tests of a compressor's timing: half a second of a quiet tone at 44.1 kHz, 100 ms of it at full scale. */
struct ToneBurst
{
    static constexpr int length = 22050, start = 8820, end = 13230;

    /** In dB: before the burst, in its first 2 ms, at its end, 50 ms and 190 ms after it. */
    using Levels = std::array<double, 5>;

    ToneBurst()
    {
        for (int i = 0; i < length; ++i)
            if (i < start || i >= end)
                samples[i] *= 0.05;
    }

    void expectLevels (const Levels& expected) const
    {
        const std::pair<int, int> parts[] = {
            { start - 441, 441 }, { start, 88 }, { end - 441, 441 }, { end + 2205, 441 }, { length - 441, 441 } };

        for (size_t i = 0; i < expected.size(); ++i)
        {
            const auto [from, count] = parts[i];
            const auto* part = samples.data() + from;
            const auto energy = std::inner_product (part, part + count, part, 0.0);
            EXPECT_NEAR (10.0 * std::log10 (2.0 * energy / count), expected[i], 0.02) << "level " << i;
        }
    }

    std::vector<double> samples = makeSine<double> (1.0, length);
    double* const channels[1] = { samples.data() };
};

} // namespace sorrelton::test
