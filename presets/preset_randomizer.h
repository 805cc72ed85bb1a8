#pragma once
#include "data/tree/xml_item.h"
#include <optional>

struct ZRandomSettings {
    // None when there are fewer than two presets to draw from.
    std::optional<ZXmlItem> preset;
    bool allowsPostProcessing = true;
};

// Draws a preset and mixes a few others into it. They come from the folder "Randomizer" or "Randomizer Multi", or from
// one of the folders in that, or without these from the whole database. Folders and presets are drawn by their weight,
// "Probability" followed by the suffix; a folder's "Merge", "Iterations" and "AllowPostProcessing" set the rest.
ZRandomSettings MakeRandomSettings(const ZXmlItem& root, const ZString& weightSuffix, ZRandomState& random);
