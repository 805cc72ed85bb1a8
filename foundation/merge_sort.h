#pragma once
#include <algorithm>
#include <exception>
#include <iterator>
#include <ranges>
#include <utility>
#include <vector>

// Sorts any range with random access. The comparison gives a number as those of fold.h do; the second element goes
// first only when it is above 0, so equal elements keep their order. Unlike std::sort it may call elements equal that
// are merely close to each other. When it throws, all elements are still there, in some order.
//
//     ZMergeSort(names, CompareNatural);
template <std::ranges::random_access_range Range, class Compare> void ZMergeSort(Range&& range, Compare compare)
{
    using Element = std::ranges::range_value_t<Range>;
    const auto first = std::ranges::begin(range);
    const auto count = ptrdiff_t(std::ranges::distance(range));
    if (count < 2)
        return;

    std::exception_ptr failure;
    const auto secondGoesFirst = [&](const Element& a, const Element& b) {
        try {
            return !failure && compare(a, b) > 0;
        } catch (...) {
            failure = std::current_exception();
            return false;
        }
    };

    // Short runs by insertion.
    constexpr ptrdiff_t RunLength = 8;
    for (ptrdiff_t start = 0; start < count; start += RunLength) {
        const ptrdiff_t end = std::min(start + RunLength, count);
        for (ptrdiff_t i = start + 1; i < end; ++i) {
            if (!secondGoesFirst(first[i - 1], first[i]))
                continue;
            Element element = std::move(first[i]);
            ptrdiff_t to = i;
            do
                first[to] = std::move(first[to - 1]);
            while (--to > start && secondGoesFirst(first[to - 1], element));
            first[to] = std::move(element);
        }
    }

    // Then pairs of runs into one, from here to there and back.
    const auto mergeRuns = [&](auto source, auto target, ptrdiff_t width) {
        for (ptrdiff_t start = 0; start < count; start += 2 * width) {
            auto left = source + start;
            const auto middle = source + std::min(start + width, count);
            auto right = middle;
            const auto end = source + std::min(start + 2 * width, count);
            auto to = target + start;
            if (right != end && secondGoesFirst(right[-1], *right))
                while (left != middle && right != end)
                    *to++ = std::move(secondGoesFirst(*left, *right) ? *right++ : *left++);
            std::move(right, end, std::move(left, middle, to));
        }
    };
    if (count > RunLength) {
        std::vector<Element> buffer(std::make_move_iterator(first), std::make_move_iterator(first + count));
        for (ptrdiff_t width = RunLength; width < count; width *= 4) {
            mergeRuns(buffer.begin(), first, width);
            mergeRuns(first, buffer.begin(), 2 * width);
        }
        std::move(buffer.begin(), buffer.end(), first);
    }
    if (failure)
        std::rethrow_exception(failure);
}
