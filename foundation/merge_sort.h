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

    // Pairs of runs into one, from runs of one element on. Nothing is skipped or done in another order: where the
    // comparison has a tolerance, that would change the result.
    const auto mergeRuns = [&](auto source, auto target, ptrdiff_t width) {
        for (ptrdiff_t start = 0; start < count; start += 2 * width) {
            auto left = source + start;
            const auto middle = source + std::min(start + width, count);
            auto right = middle;
            const auto end = source + std::min(start + 2 * width, count);
            auto to = target + start;
            while (left != middle && right != end)
                *to++ = std::move(secondGoesFirst(*left, *right) ? *right++ : *left++);
            std::move(right, end, std::move(left, middle, to));
        }
    };
    std::vector<Element> buffer(std::make_move_iterator(first), std::make_move_iterator(first + count));
    for (ptrdiff_t width = 1; width < count; width *= 4) {
        mergeRuns(buffer.begin(), first, width);
        if (2 * width < count)
            mergeRuns(first, buffer.begin(), 2 * width);
        if (2 * width < count && 4 * width >= count)
            std::move(buffer.begin(), buffer.end(), first);
    }
    if (failure)
        std::rethrow_exception(failure);
}
