#pragma once
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>

// Runs the same job through our code and through a known library, in turn, and prints the best time of each and their
// ratio: below 1 we are quicker. Both functions give a number that depends on their result, and it must be the same.
// Where the two don't do quite the same work, the explanation says so; it is printed under a ratio worse than 1.5.
template <class Ours, class Theirs>
void CompareSpeed(const char* job, const char* library, Ours ours, Theirs theirs, const char* explanation = nullptr)
{
    using Clock = std::chrono::steady_clock;
    const auto measure = [](auto& function, double& best) {
        const auto start = Clock::now();
        const auto result = size_t(function());
        best = std::min(best, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
        return result;
    };
    double oursBest = 1e9;
    double theirsBest = 1e9;
    for (int i = 0; i < 9; ++i) {
        const size_t oursResult = measure(ours, oursBest);
        const size_t theirsResult = measure(theirs, theirsBest);
        if (oursResult != theirsResult) {
            std::printf("%s: ours gives %zu, %s %zu\n", job, oursResult, library, theirsResult);
            std::exit(1);
        }
    }
    std::printf(
        "%-48s %8.2f ms  %-36s %8.2f ms  ratio %.2f\n", job, oursBest, library, theirsBest, oursBest / theirsBest);
    if (explanation && oursBest > 1.5 * theirsBest)
        std::printf("    %s\n", explanation);
    std::fflush(stdout);
}
