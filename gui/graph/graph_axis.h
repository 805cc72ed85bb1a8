#pragma once
#include "foundation/text/string.h"
#include <vector>

struct ZGraphAxisTick {
    // 0..1 of the whole axis.
    double position = 0;
    ZString caption;
    // Above 0 the grid line is fainter.
    int32_t level = 0;
};

// The grid lines and captions along one side of a graph. Main thread only; a change shows at the graph's next paint.
class ZGraphAxis {
public:
    const std::vector<ZGraphAxisTick>& GetTicks() const { return m_ticks; }
    void Clear() { m_ticks.clear(); }
    void AddTick(double position, ZString caption, int32_t level = 0);

    // These replace the ticks. The first and the last value lie at the ends of the axis.
    void SetPercentTicks(int32_t minimum, int32_t maximum, int32_t step);
    void SetNumberTicks(int32_t first, int32_t last, int32_t step);
    // For cells: each is captioned at its start, and the tick at the end has no caption.
    void SetIntegerTicks(int32_t first, int32_t end, int32_t step = 1);
    // Four bars of four beats: "1", "1.2" ... "4.4".
    void SetBarBeatTicks();

    // The least n such that every nth tick lies that far from the next. One that also meets the last tick is preferred.
    size_t GetCaptionStride(double distance) const;

private:
    void SetTicks(int32_t first, int32_t last, int32_t step, const char* unit);

    std::vector<ZGraphAxisTick> m_ticks;
};
