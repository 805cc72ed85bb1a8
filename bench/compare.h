#pragma once
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <sys/resource.h>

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

// The same for work that uses several processors or other programs: prints the best processor time of each side too,
// with that of the programs which it has waited for. Before each run comes a preparation that is not measured.
template <class Prepare, class Ours, class Theirs>
void CompareSpeedAndLoad(const char* job, const char* library, Prepare prepare, Ours ours, Theirs theirs)
{
    const auto getProcessorTime = [] {
        rusage children;
        getrusage(RUSAGE_CHILDREN, &children);
        double milliseconds = 1e3 * double(std::clock()) / CLOCKS_PER_SEC;
        for (const timeval& time : {children.ru_utime, children.ru_stime})
            milliseconds += 1e3 * double(time.tv_sec) + 1e-3 * double(time.tv_usec);
        return milliseconds;
    };
    struct Best {
        double elapsed = 1e9;
        double processor = 1e9;
    } oursBest, theirsBest;
    const auto measure = [&](auto& function, Best& best) {
        prepare();
        const auto start = std::chrono::steady_clock::now();
        const double processorStart = getProcessorTime();
        const auto result = size_t(function());
        best.processor = std::min(best.processor, getProcessorTime() - processorStart);
        best.elapsed = std::min(
            best.elapsed, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
        return result;
    };
    for (int i = 0; i < 5; ++i) {
        const size_t oursResult = measure(ours, oursBest);
        const size_t theirsResult = measure(theirs, theirsBest);
        if (oursResult != theirsResult) {
            std::printf("%s: ours gives %zu, %s %zu\n", job, oursResult, library, theirsResult);
            std::exit(1);
        }
    }
    const auto print = [](const char* what, double our, const char* whose, double their) {
        std::printf("%-48s %8.2f ms  %-36s %8.2f ms  ratio %.2f\n", what, our, whose, their, our / their);
    };
    print(job, oursBest.elapsed, library, theirsBest.elapsed);
    print("    processor time", oursBest.processor, "", theirsBest.processor);
    std::fflush(stdout);
}
