#include "foundation/fold.h"
#include "foundation/merge_sort.h"
#include <gtest/gtest.h>
#include <random>

TEST(MergeSort, IsStable)
{
    std::mt19937 random(1);
    for (size_t count : {0, 1, 2, 7, 8, 9, 31, 100, 1000}) {
        std::vector<std::pair<int, int>> small;
        for (size_t i = 0; i < count; ++i)
            small.emplace_back(int(random() % 20), int(i));
        std::vector<std::pair<int, ZString>> large;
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

TEST(MergeSort, SortsNames)
{
    ZStringArray names = {"Preset 10", "b", u"\u00C4ther 2", "Preset 9", "A"};
    ZMergeSort(names, CompareNatural);
    EXPECT_EQ(names, ZStringArray({"A", u"\u00C4ther 2", "b", "Preset 9", "Preset 10"}));
}

TEST(MergeSort, LeavesTheRangeAloneWhenTheComparisonThrows)
{
    std::vector<double> numbers(100);
    for (size_t i = 0; i < numbers.size(); ++i)
        numbers[i] = double(100 - i);
    const auto original = numbers;
    int calls = 0;
    EXPECT_THROW(ZMergeSort(numbers, [&](double a, double b) {
        if (++calls == 400)
            throw 1;
        return a > b;
    }), int);
    EXPECT_EQ(numbers, original);
}
