#pragma once
#include "foundation/text/string.h"
#include <memory>

class ZCaptionPainter;
class ZControl;
class ZXmlItem;

struct ZPresetRequest {
    // The name that is proposed without one is "Preset " and this number plus 1.
    int32_t number = 0;
    // Owns the dialog that asks for the name.
    ZControl* parent = nullptr;
    // The preset keeps its name and information, and nothing is asked.
    bool keepHeader = false;
    ZString name;
};

// Whatever can be stored as a preset. Every control is one.
class ZPresetObject {
public:
    virtual ~ZPresetObject() = default;

    // A small picture of a stored preset, for lists to show beside its name. Null for none.
    virtual std::shared_ptr<const ZCaptionPainter> MakePresetPicture(const ZXmlItem& preset) const;

    // Begins with SavePresetHeader, and gives false when that does.
    virtual bool SavePreset(ZXmlItem& preset, const ZPresetRequest& request) = 0;
    virtual bool ApplyPreset(const ZXmlItem& preset) = 0;
    // Whether the tree has anything that ApplyPreset reads. It may come from another editor, or from no editor at all.
    virtual bool HoldsSettings(const ZXmlItem& tree) const = 0;

    // Asks the user for "name" and "info" and writes them. False when the user cancels.
    static bool SavePresetHeader(ZXmlItem& preset, const ZPresetRequest& request);
};
