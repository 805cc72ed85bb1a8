#pragma once
#include "data/tree/settings_archive.h"

// The preset that settings were last taken from; both texts are empty when there is none.
struct ZCurrentPreset {
    ZString name;
    // See GetPresetReference.
    ZString reference;
    // Where it was among all presets, which tells it from its namesakes. Not stored.
    int32_t index = -1;

    // Only the reference is stored; the name is its last part.
    void Serialize(const ZSettingsArchive& archive)
    {
        ZXmlItem& element = archive.GetElement();
        if (!archive.IsStoring()) {
            reference = element.GetAttributeText("CurrentPresetID");
            name = element.GetAttributeText("CurrentPresetName", reference.Mid(reference.ReverseFind(u'~') + 1));
        } else if (!reference.IsEmpty()) {
            element.SetAttribute("CurrentPresetID", reference);
        }
    }
};
