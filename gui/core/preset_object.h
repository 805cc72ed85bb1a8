#pragma once
#include "foundation/text/string.h"
#include <optional>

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

    // Whether ReadPresetName needs the whole preset instead of its header.
    virtual bool HasCustomState() const { return false; }
    // The plain text to show for a preset; none when it has no "name".
    virtual std::optional<ZString> ReadPresetName(const ZXmlItem& preset) const;

    // Begins with SavePresetHeader, and gives false when that does.
    virtual bool SavePreset(ZXmlItem& preset, const ZPresetRequest& request) = 0;
    virtual bool ApplyPreset(const ZXmlItem& preset) = 0;

    // Asks the user for "name" and "info" and writes them. False when the user cancels.
    static bool SavePresetHeader(ZXmlItem& preset, const ZPresetRequest& request);
};
