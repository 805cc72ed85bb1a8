#pragma once
#include "install/apply/preset_merger.h"

// Brings the presets that come with a package into the user's preset files. Each change leaves the file as it was
// before under the same name followed by "backup".
class ZPresetFileMerger : public ZPresetMerger {
public:
    void MergePresetFile(const ZString& path, ZStream& content, const ZDateTime& time, ZDialogs& dialogs) override;
    void AddPresets(const ZString& path, ZXmlItem& presets) override;
};
