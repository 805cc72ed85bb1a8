#pragma once
#include "foundation/text/string.h"

class ZSettingsArchive;

// The part of a graph that is in view, as shares of the whole. It is stored with the data that the graph shows.
struct ZGraphViewRange {
    // In a sub-element of that name, which is left out while everything is at its default. An axis that loads empty or
    // reaches beyond 0..1 shows all.
    void Serialize(const ZSettingsArchive& archive, const ZString& name);
    bool operator==(const ZGraphViewRange&) const = default;

    double minX = 0, maxX = 1;
    double minY = 0, maxY = 1;
    // The toggles of the two zoomers, stored as "LX" and "LY".
    bool toggleX = false, toggleY = false;
};
