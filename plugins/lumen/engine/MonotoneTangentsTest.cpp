/*
 * Compares computeMonotoneTangents with expected slopes, from no points at all up to a steep step
 * that needs limiting.
 */
#include "lumen/engine/MonotoneTangents.h"
#include <gtest/gtest.h>
#include <cmath>

TEST (MonotoneTangents, KeepTheDatasShape)
{
    const double x[] = { 0, 1, 2, 3 };
    // The secants of the last case are 0.1, 9.9 and 0.1, so the inner slopes start at 5. That is
    // 50 times the outer secants, and 1 * 1 + 50 * 50 = 2501.
    const auto limited = 3.0 / std::sqrt (2501.0);
    struct { std::vector<double> y, expected; } cases[] = {
        { {},                       {} },
        { { 5 },                    { 0 } },
        { { 0, 2 },                 { 2, 2 } },
        { { 0, 1, 0 },              { 1, 0, -1 } },
        { { 0, 1, 1, 2 },           { 1, 0, 0, 1 } },
        { { 0, 1, 4, 9 },           { 1, 2, 4, 5 } },
        { { 0, 0.1, 10, 10.1 },     { 0.1 * limited, 5 * limited, 5 * limited, 0.1 * limited } },
    };
    for (const auto& c : cases)
    {
        // Stale contents of another size show that the output is resized and overwritten.
        std::vector<double> tangents { 7, 7 };
        qelt::computeMonotoneTangents (std::vector<double> (x, x + c.y.size()), c.y, tangents);
        ASSERT_EQ (tangents.size(), c.expected.size());
        for (std::size_t i = 0; i < tangents.size(); ++i)
            EXPECT_NEAR (tangents[i], c.expected[i], 1.0e-9) << c.y.size() << " points, at " << i;
    }
}
