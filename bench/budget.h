#pragma once
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>

// At 60 Hz.
constexpr double FrameMilliseconds = 1000.0 / 60;

inline double ProcessorMilliseconds(const std::function<void()>& job)
{
    const std::clock_t start = std::clock();
    job();
    return 1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC;
}

// For work that no library does alike: prints the median processor time beside the milliseconds that it may take.
inline void ReportAgainstBudget(const char* job, double budget, const std::function<void()>& run)
{
    double times[16];
    std::ranges::generate(times, [&] { return ProcessorMilliseconds(run); });
    std::ranges::sort(times);
    const double median = times[std::size(times) / 2];
    std::printf("%-52s %8.3f ms  budget %5.1f ms  ratio %.2f\n", job, median, budget, median / budget);
}
