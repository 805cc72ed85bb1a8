/*
 * Keeps the ticks along one side of a graph as positions from 0 to 1 with captions. The Set
 * methods clear the list and refill it through AddTick, and GetCaptionStride thins the captions
 * out by the number of ticks.
 */
#include "gui/graph/graph_axis.h"
#include "foundation/text/format.h"
#include <algorithm>
#include <cmath>

void ZGraphAxis::AddTick(double position, ZString caption, int32_t level)
{
    m_ticks.push_back({position, std::move(caption), level});
}

void ZGraphAxis::SetTicks(int32_t first, int32_t last, int32_t step, const char* unit)
{
    Clear();
    // An empty range leaves no ticks, and a step of 0 or less would not end the loop.
    if (last <= first || step <= 0)
        return;
    // The wider type keeps value += step from overflowing when last is near the int32_t limit.
    for (int64_t value = first; value <= last; value += step)
        AddTick(double(value - first) / (double(last) - first), ZFormat("{0}{1}", value, unit));
}

void ZGraphAxis::SetPercentTicks(int32_t minimum, int32_t maximum, int32_t step)
{
    SetTicks(minimum, maximum, step, "%");
}

void ZGraphAxis::SetNumberTicks(int32_t first, int32_t last, int32_t step)
{
    SetTicks(first, last, step, "");
}

void ZGraphAxis::SetIntegerTicks(int32_t first, int32_t end, int32_t step)
{
    SetNumberTicks(first, end, step);
    // The end is no cell of its own. From 0 to 4 the captions 0 to 3 stay, and 4 gives way to a
    // bare tick.
    std::erase_if(m_ticks, [](const ZGraphAxisTick& tick) { return tick.position == 1; });
    AddTick(1, {});
}

void ZGraphAxis::SetBarBeatTicks()
{
    Clear();
    for (int32_t i = 0; i < 16; ++i) {
        const int32_t bar = i / 4 + 1, beat = i % 4 + 1;
        // For i = 5 that is "2.2" at 0.3125, with a fainter line as it is not a bar's first beat.
        AddTick(i / 16.0, beat == 1 ? ZFormat("{0}", bar) : ZFormat("{0}.{1}", bar, beat), beat == 1 ? 0 : 1);
    }
    AddTick(1, {});
}

size_t ZGraphAxis::GetCaptionStride(double distance) const
{
    const size_t cellCount = std::max<size_t>(m_ticks.size(), 2) - 1;
    const auto least = size_t(std::clamp(std::ceil(distance * double(cellCount)), 1.0, double(cellCount)));
    // With 17 ticks and a distance of 0.15, least is 3. That doesn't divide the 16 cells but 4
    // does, so the last tick is met.
    for (size_t stride = least; stride <= 2 * least; ++stride)
        if (cellCount % stride == 0)
            return stride;
    return least;
}
