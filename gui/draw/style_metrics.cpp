#include "gui/draw/drawer.h"
#include <algorithm>

// Their positions are the numbers that styles and styled text use.
static constexpr struct {
    const char* name;
    int32_t value;
} metrics[] = {
    {"XSpaceInZContent", 4},
    {"YSpaceInZContent", 4},
    {"XBorderInZContent", 6},
    {"YBorderInZContent", 3},
    {"DefLayoutSpace", 4},
    {"DefGridLayoutSpace", 4},
    {"ScrollerLayoutSpace", 4},
    {"LabelSpace", 6},
    {"DefaultListBoxItemHeight", 20},
    {"ListBoxItemCheckBoxSize", 14},
    {"DefaultTreeItemHeight", 20},
    {"TreeItemCheckBoxSize", 14},
    {"TabSetLeftSize", 8},
    {"TabSetRightSize", 8},
    {"TabSetOverlapSize", 0},
    {"MenuBarLeftSize", 8},
    {"MenuBarRightSize", 8},
    {"MenuBarOverlapSize", 0},
    {"MaxStdIconSizeX", 24},
    {"MaxStdIconSizeY", 24},
    {"MaxStdBitmapSizeX", 24},
    {"MaxStdBitmapSizeY", 24},
    {"HSplitterSize", 6},
    {"VSplitterSize", 6},
    {"WindowBorderSizeX", 4},
    {"WindowBorderSizeY", 4},
    {"NoColor2ForTextAndShapes", 0},
    {"AutoColorInvertLimit", 0},
    {"AutoColorInvertPhysical", 0},
    {"BarMeterLineSize", 1},
    {"BarMeterAlpha", 128},
    {"BarMeterBackgroundAlpha", 128},
    {"BarMeterColorize", 0},
    {"BarMeterMinLightness", 0},
    {"SelectorGradient", 0},
    {"SelectorAlpha", 128},
    {"ValueButtonAlpha", 128},
    {"ValueButtonColorize", 0},
    {"GraphGridAlpha", 128},
    {"GraphGridSmallAlpha", 128},
    {"GraphUnitsAlpha", 128},
    {"PointGraphAlpha", 128},
    {"PointGraphAxisAlpha", 128},
    {"UnitAlphaValueButton", 128},
    {"UnitAlphaSwitcher", 128},
    {"UnitAlphaTracker", 128},
    {"UnitAlphaProgressBar", 128},
    {"UnitColorizeValueButton", 0},
    {"UnitColorizeSwitcher", 0},
    {"UnitColorizeTracker", 0},
};

static constexpr struct Names {
    constexpr Names()
    {
        std::ranges::transform(metrics, all, [](const auto& metric) { return metric.name; });
    }
    const char* all[std::size(metrics)] = {};
} names;
constexpr ZKeywordTable ZStyleMetricNames(names.all);

int32_t GetDefaultMetric(int32_t number)
{
    return number >= 0 && number < std::ssize(metrics) ? metrics[number].value : 0;
}
