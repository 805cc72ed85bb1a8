#pragma once
#include "foundation/text/string.h"
#include <array>
#include <chrono>

// The numbers behind a progress window. Line 0 is the whole operation; each further line is the progress inside one
// unit of the line above it.
class ZProgressModel {
public:
    using Clock = std::chrono::steady_clock;
    static constexpr int32_t MaxLines = 4;

    struct Line {
        double minimum = 0;
        double maximum = 1;
        // As it was set, without the lines below.
        double value = 0;
    };

    // All lines begin with this range.
    ZProgressModel(double minimum, double maximum);

    int32_t GetLineCount() const { return m_lineCount; }
    void SetLineCount(int32_t count);
    // Throws for an index outside 0 to MaxLines - 1, as do the functions below.
    const Line& GetLine(int32_t index) const;

    // Both clamp the value, and a change sends the lines below back to their start. A value at the start of the range
    // restarts the clock: with SetValue in any line, with SetRange in line 0.
    void SetValue(int32_t index, double value);
    void SetRange(int32_t index, Line range);

    // The value and the finished part of the line below.
    double GetPosition(int32_t index) const;
    // Elapsed, estimated and remaining time, one a line.
    ZString GetStatistics(Clock::time_point now = Clock::now()) const;

private:
    double GetFraction(int32_t index) const;
    void Assign(int32_t index, Line line);

    std::array<Line, MaxLines> m_lines;
    int32_t m_lineCount = 1;
    Clock::time_point m_start = Clock::now();
};
