#pragma once
#include "data/tree/xml_item.h"
#include "foundation/text/datetime.h"
#include "install/apply/dialogs.h"

// How new presets reach the user's own, which are never replaced. The preset library does it; here is only what an
// installation asks of it. Any thread. Both throw when the new presets could not be saved.
class ZPresetMerger {
public:
    virtual ~ZPresetMerger() = default;

    // Brings the presets of a new file, with its time, into the file of that path. Asks when the user's file can't be
    // read.
    virtual void MergePresetFile(const ZString& path, ZStream& content, const ZDateTime& time, ZDialogs& dialogs) = 0;
    // Adds those presets of the tree that the file doesn't have.
    virtual void AddPresets(const ZString& path, ZXmlItem& presets) = 0;
};
