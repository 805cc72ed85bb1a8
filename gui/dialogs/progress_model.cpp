/*
 * Turns up to four nested ranges into a position and a time estimate. Both setters clamp the value
 * and pass it to Assign, which stores a real change and resets the lines below. For reading,
 * GetPosition and GetFraction call each other down through the lines in use.
 */
#include "gui/dialogs/progress_model.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "foundation/text/units.h"
#include <algorithm>
#include <cmath>

static bool IsNear(double a, double b)
{
    return std::abs(a - b) < 1e-10;
}

// What is no number, such as 0 of 0 bytes, becomes the minimum.
static ZProgressModel::Line Clamped(ZProgressModel::Line line)
{
    // The order of the arguments matters: both comparisons with NaN are false, so std::min passes
    // it on and std::max then picks the minimum.
    line.value = std::max(line.minimum, std::min(line.value, line.maximum));
    return line;
}

ZProgressModel::ZProgressModel(double minimum, double maximum)
{
    m_lines.fill({minimum, maximum, minimum});
}

void ZProgressModel::SetLineCount(int32_t count)
{
    m_lineCount = std::clamp(count, 1, MaxLines);
}

const ZProgressModel::Line& ZProgressModel::GetLine(int32_t index) const
{
    if (index < 0 || index >= MaxLines)
        throw ZException("Index out of range.");
    return m_lines[size_t(index)];
}

void ZProgressModel::SetValue(int32_t index, double value)
{
    const Line& old = GetLine(index);
    const Line line = Clamped({old.minimum, old.maximum, value});
    // This comes before Assign, so even a repeated minimum restarts the clock.
    if (line.value == line.minimum)
        m_start = Clock::now();
    Assign(index, line);
}

void ZProgressModel::SetRange(int32_t index, Line range)
{
    if (index == 0 && IsNear(range.value, range.minimum))
        m_start = Clock::now();
    Assign(index, Clamped(range));
}

void ZProgressModel::Assign(int32_t index, Line line)
{
    const Line& old = GetLine(index);
    // Repeating the same numbers must not throw away the progress of the lines below.
    if (IsNear(old.value, line.value) && IsNear(old.minimum, line.minimum) && IsNear(old.maximum, line.maximum))
        return;
    m_lines[size_t(index)] = line;
    for (size_t below = size_t(index) + 1; below < m_lines.size(); ++below)
        m_lines[below].value = m_lines[below].minimum;
}

double ZProgressModel::GetPosition(int32_t index) const
{
    const Line& line = GetLine(index);
    // One unit of this line is the whole line below: 3 of 0 to 10, with 150 of 100 to 200 below,
    // gives 3 + 0.5 = 3.5.
    return Clamped({line.minimum, line.maximum, line.value + (index + 1 < m_lineCount ? GetFraction(index + 1) : 0)})
        .value;
}

double ZProgressModel::GetFraction(int32_t index) const
{
    const Line& line = GetLine(index);
    // An empty range counts as finished, which also avoids a division by zero.
    return IsNear(line.minimum, line.maximum) ? 1 : (GetPosition(index) - line.minimum) / (line.maximum - line.minimum);
}

ZString ZProgressModel::GetStatistics(Clock::time_point now) const
{
    const int64_t elapsed = std::chrono::duration_cast<std::chrono::seconds>(now - m_start).count();
    ZString estimated, remaining;
    if (const double fraction = GetFraction(0); fraction > 1e-8) {
        // After 60 seconds at a fraction of 0.25 the total is 240 and 180 remain. Near zero both
        // texts stay empty.
        const auto total = int64_t(double(elapsed) / fraction);
        estimated = FormatTimeSpan(total);
        remaining = FormatTimeSpan(total - elapsed);
    }
    return ZFormat("Elapsed: {0}\nEstimated: {1}\nRemaining: {2}", FormatTimeSpan(elapsed), estimated, remaining);
}
