/*
 * Tests ZMergeSort for stability, for comparisons with a tolerance, with natural name order and
 * with a comparison that throws. Where possible the expected result comes from std::sort on
 * elements that are all different, so that only one order is right. The tolerance test instead
 * spells out a result that depends on the order of the merges.
 */
#include "foundation/merge_sort.h"
#include "foundation/text/fold.h"
#include <gtest/gtest.h>
#include <random>

TEST(MergeSort, IsStable)
{
    std::mt19937 random(1);
    // The number of passes decides whether the result has to be moved back from the buffer: 8
    // elements take 3 passes and end in the range, 9 take 4 and end in the buffer.
    for (size_t count : {0, 1, 2, 7, 8, 9, 31, 100, 1000}) {
        std::vector<std::pair<int, int>> small;
        // The index makes each pair unique. Sorting whole pairs therefore gives what a stable sort
        // by the first number must give.
        for (size_t i = 0; i < count; ++i)
            small.emplace_back(int(random() % 20), int(i));
        std::vector<std::pair<int, ZString>> large;
        // Leading zeros make the order of the texts that of the numbers.
        for (auto& item : small)
            large.emplace_back(item.first, ZString::FromInt(item.second, 10, 30, u'0'));
        auto expectedSmall = small;
        auto expectedLarge = large;
        std::sort(expectedSmall.begin(), expectedSmall.end());
        std::sort(expectedLarge.begin(), expectedLarge.end());
        const auto compare = [](auto& a, auto& b) { return a.first - b.first; };
        ZMergeSort(small, compare);
        ZMergeSort(large, compare);
        EXPECT_EQ(small, expectedSmall);
        EXPECT_EQ(large, expectedLarge);
    }
}

TEST(MergeSort, MergesPairsFirstWhenCloseValuesCountAsEqual)
{
    // No neighbours are out of order, but 5 meets 3 when the two pairs are merged.
    std::vector<int> values = {5, 4, 3, 2};
    // The pairs 5, 4 and 3, 2 stay as they are. Then 3 and 2 both go before 5, being more than 1
    // below it, and 5, 4 follow.
    ZMergeSort(values, [](int a, int b) { return a - b > 1; });
    EXPECT_EQ(values, (std::vector<int>{3, 2, 5, 4}));
}

TEST(MergeSort, SortsNames)
{
    ZStringArray names = {"Preset 10", "b", u"\u00C4ther 2", "Preset 9", "A"};
    ZMergeSort(names, CompareNatural);
    EXPECT_EQ(names, ZStringArray({"A", u"\u00C4ther 2", "b", "Preset 9", "Preset 10"}));
}

TEST(MergeSort, LosesNothingWhenTheComparisonThrows)
{
    ZStringArray names;
    for (int i = 0; i < 100; ++i)
        names.push_back(ZString::FromInt(100 - i, 10, 30, u'0'));
    auto expected = names;
    std::sort(expected.begin(), expected.end());
    // Sorting these 100 descending names takes 316 comparisons, so even the last limit, 295, is
    // reached and throws.
    for (int limit = 1; limit < 300; limit += 7) {
        int calls = 0;
        auto sorted = names;
        EXPECT_THROW(ZMergeSort(sorted,
                         [&](auto& a, auto& b) {
                             if (++calls == limit)
                                 throw 1;
                             return a > b;
                         }),
            int);
        // The order after a failure is open, so both sides are sorted and only the contents are
        // compared.
        std::sort(sorted.begin(), sorted.end());
        EXPECT_EQ(sorted, expected);
    }
}
