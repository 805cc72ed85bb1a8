#pragma once
#include <algorithm>
#include <iterator>
#include <memory>
#include <ranges>
#include <type_traits>
#include <utility>
#include <vector>

// Sorts any range with random access. The comparison gives a number as those of fold.h do; the second element goes first
// only when it is above 0, so equal elements keep their order. Unlike std::sort it may call elements equal that are
// merely close to each other. When it throws, the range is as it was.
//
//     ZMergeSort(names, CompareNatural);
template <std::ranges::random_access_range Range, class Compare>
void ZMergeSort(Range&& range, Compare compare)
{
    using Element = std::ranges::range_value_t<Range>;
    const auto first = std::ranges::begin(range);
    const auto count = size_t(std::ranges::distance(range));
    if (count < 2)
        return;

    // What is dear to move is sorted by its address and moved once, at the end.
    constexpr bool isSmall = std::is_trivially_copyable_v<Element> && sizeof(Element) <= 16;
    using Key = std::conditional_t<isSmall, Element, Element*>;
    const auto secondGoesFirst = [&compare](const Key& a, const Key& b) {
        if constexpr (isSmall)
            return compare(a, b) > 0;
        else
            return compare(std::as_const(*a), std::as_const(*b)) > 0;
    };

    const std::unique_ptr<Key[]> keys(new Key[2 * count]);
    Key* source = keys.get();
    Key* target = source + count;
    for (size_t i = 0; i < count; ++i) {
        if constexpr (isSmall)
            source[i] = first[ptrdiff_t(i)];
        else
            source[i] = std::addressof(first[ptrdiff_t(i)]);
    }

    // Short runs by insertion, then pairs of runs into one.
    constexpr size_t RunLength = 8;
    for (size_t start = 0; start < count; start += RunLength) {
        const size_t end = std::min(start + RunLength, count);
        for (size_t i = start + 1; i < end; ++i) {
            const Key key = source[i];
            size_t to = i;
            for (; to > start && secondGoesFirst(source[to - 1], key); --to)
                source[to] = source[to - 1];
            source[to] = key;
        }
    }
    for (size_t width = RunLength; width < count; width *= 2) {
        for (size_t start = 0; start < count; start += 2 * width) {
            const Key* left = source + start;
            const Key* const middle = source + std::min(start + width, count);
            const Key* right = middle;
            const Key* const end = source + std::min(start + 2 * width, count);
            Key* to = target + start;
            if (right == end || !secondGoesFirst(right[-1], *right)) {
                std::copy(left, end, to);
                continue;
            }
            while (left != middle && right != end)
                *to++ = secondGoesFirst(*left, *right) ? *right++ : *left++;
            std::copy(right, end, std::copy(left, middle, to));
        }
        std::swap(source, target);
    }

    if constexpr (isSmall) {
        std::copy(source, source + count, first);
    } else {
        std::vector<Element> sorted;
        sorted.reserve(count);
        for (size_t i = 0; i < count; ++i)
            sorted.push_back(std::move(*source[i]));
        std::move(sorted.begin(), sorted.end(), first);
    }
}
