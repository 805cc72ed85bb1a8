#pragma once
#include "foundation/text/string.h"

// A size in styled text: "120", "50%", or the name of one of the style's metrics.
struct ZSizeValue {
    enum class Kind { Pixels, Percent, StyleMetric };

    bool operator==(const ZSizeValue&) const = default;

    Kind kind = Kind::Pixels;
    // Pixels, percent, or a ZStdMetric.
    int32_t number = 0;
};

// An unknown name is the first metric.
ZSizeValue ParseSizeValue(std::u16string_view text);
