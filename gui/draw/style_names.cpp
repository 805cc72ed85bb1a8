#include "gui/draw/style_names.h"
#include <algorithm>

static constexpr const char* iconNames[] = {"left", "right", "up", "down", "leftthin", "rightthin", "upthin",
    "downthin", "righttriangle", "lefttriangle", "uptriangle", "downtriangle", "add", "delete", "duplicate", "report",
    "list", "eye", "rotate-left", "rotate-right", "reorder", "sort", "sortdown", "minus", "mul", "div", "close",
    "maximize", "unmaximize", "minimize", "help", "collapse", "collapseh", "fullscreen", "showpopup", "load", "save",
    "saveas", "download", "upload", "export", "import", "directory", "directoryup", "drive", "ok", "cancel", "enable",
    "pencil", "selector", "eraser", "hand", "aim", "arrow", "undo", "redo", "snaphorizontal", "snapvertical", "grid",
    "fadeout", "fadein", "lock", "unlock", "clipboardcopy", "clipboardpaste", "play", "mute", "pause", "record",
    "start", "stop", "repeat", "rewindleft", "rewindright", "nextsong", "prevsong", "input", "sidechain", "output",
    "invertphase", "panic", "sound", "zoomin", "zoomout", "zoomdefault", "parallel", "serial", "swap", "feedback",
    "bullet1", "bullet2", "bullet3", "checkboxoff", "checkboxon", "checkboxgrayed", "www", "mail", "message", "phone",
    "video", "audio", "midi", "facebook", "twitter", "youtube", "thumbup", "thumbdown", "starfull", "starempty",
    "heartfull", "heartempty", "presets", "randomize", "process", "settings", "menu", "reset", "meters", "metervu",
    "analyse", "normalize", "search", "dragndrop", "keyboard", "tap", "eq", "graph", "clock", "layout", "morphing",
    "network", "link", "bypass", "user", "signal", "pin", "bell", "radirarirarir"};
static_assert(std::size(iconNames) == size_t(ZStdIcon::Radirarirarir) + 1);
constexpr ZKeywordTable ZStdIconNames(iconNames);

static constexpr const char* bitmapNames[] = {"yes", "no", "notice", "question", "exclamation"};
constexpr ZKeywordTable ZStdBitmapNames(bitmapNames);

static constexpr const char* fontNames[]
    = {"normal", "bold", "italic", "small", "large1", "large2", "large3", "large4"};
constexpr ZKeywordTable ZStdFontNames(fontNames);

static constexpr const char* colorNames[] = {"text", "shape", "red", "green", "blue"};
constexpr ZKeywordTable ZStdColorNames(colorNames);

static constexpr struct {
    const char* name;
    int32_t value;
} metrics[] = {
    {"XSpaceInZContent", 6},
    {"YSpaceInZContent", 4},
    {"XBorderInZContent", 4},
    {"YBorderInZContent", 2},
    {"DefLayoutSpace", 0},
    {"DefGridLayoutSpace", 0},
    {"ScrollerLayoutSpace", 0},
    {"LabelSpace", 8},
    {"DefaultListBoxItemHeight", 24},
    {"ListBoxItemCheckBoxSize", 16},
    {"DefaultTreeItemHeight", 24},
    {"TreeItemCheckBoxSize", 16},
    {"TabSetLeftSize", 16},
    {"TabSetRightSize", 16},
    {"TabSetOverlapSize", 0},
    {"MenuBarLeftSize", 8},
    {"MenuBarRightSize", 8},
    {"MenuBarOverlapSize", 0},
    {"MaxStdIconSizeX", 32},
    {"MaxStdIconSizeY", 16},
    {"MaxStdBitmapSizeX", 32},
    {"MaxStdBitmapSizeY", 32},
    {"HSplitterSize", 4},
    {"VSplitterSize", 4},
    {"WindowBorderSizeX", 8},
    {"WindowBorderSizeY", 8},
    {"NoColor2ForTextAndShapes", 0},
    {"AutoColorInvertLimit", 0},
    {"AutoColorInvertPhysical", 0},
    {"BarMeterLineSize", 1},
    {"BarMeterAlpha", 255},
    {"BarMeterBackgroundAlpha", 28},
    {"BarMeterColorize", 0},
    {"BarMeterMinLightness", 0},
    {"SelectorGradient", 0},
    {"SelectorAlpha", 56},
    {"ValueButtonAlpha", 56},
    {"ValueButtonColorize", 0},
    {"GraphGridAlpha", 40},
    {"GraphGridSmallAlpha", 16},
    {"GraphUnitsAlpha", 180},
    {"PointGraphAlpha", 255},
    {"PointGraphAxisAlpha", 64},
    {"UnitAlphaValueButton", 255},
    {"UnitAlphaSwitcher", 255},
    {"UnitAlphaTracker", 255},
    {"UnitAlphaProgressBar", 255},
    {"UnitColorizeValueButton", 0},
    {"UnitColorizeSwitcher", 0},
    {"UnitColorizeTracker", 0},
};
static_assert(std::size(metrics) == size_t(ZStdMetric::UnitColorizeTracker) + 1);

static constexpr struct MetricNames {
    constexpr MetricNames()
    {
        std::ranges::transform(metrics, all, [](const auto& metric) { return metric.name; });
    }
    const char* all[std::size(metrics)] = {};
} metricNames;
constexpr ZKeywordTable ZStdMetricNames(metricNames.all);

int32_t GetDefaultMetric(ZStdMetric metric)
{
    return metrics[size_t(metric)].value;
}

bool IsMetricScaled(ZStdMetric metric)
{
    return metric <= ZStdMetric::LabelSpace
        || (metric >= ZStdMetric::TabSetLeftSize && metric <= ZStdMetric::WindowBorderSizeY);
}
