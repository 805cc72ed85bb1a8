#pragma once
#include "foundation/text/string.h"

class ZSettingsArchive;

// The preset that an object's settings came from. Both texts are empty when there is none.
struct ZPresetSelection {
    // Only the reference is stored. Unless the element has a name too, the name loads as the reference's last part.
    void Serialize(const ZSettingsArchive& archive);

    ZString name;
    // The preset's folders and name, joined by "~".
    ZString reference;
    // Where the preset was among all presets, which tells it from its namesakes. Not stored.
    int32_t index = -1;
};
