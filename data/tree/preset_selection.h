#pragma once
#include "foundation/text/string.h"

class ZSettingsArchive;

// The preset that an object's settings came from. Both texts are empty when there is none.
struct ZPresetSelection {
    // The name isn't stored: it comes back as the reference's last part, unless the element has one all the same.
    void Serialize(const ZSettingsArchive& archive);

    ZString name;
    // The preset's folders and name, joined by "~".
    ZString reference;
    // Where the preset was among all presets, which tells it from its namesakes. Not stored.
    int32_t index = -1;
};
