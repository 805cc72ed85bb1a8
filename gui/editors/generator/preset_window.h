#pragma once
#include "gui/presets/preset_manager.h"

class ZPanel;
class ZSignalGenerator;

// The base of the generator's windows. Each edits some settings in place and has presets of these alone. It executes
// OnChange after every edit; applying the settings is left to whoever listens.
class ZPresetWindow : public ZControl {
public:
    bool SavePreset(ZXmlItem& preset, const ZPresetRequest& request) override;
    bool ApplyPreset(const ZXmlItem& preset) override;
    // Also after the settings were changed from outside.
    void Refresh() override;

    ZPresetManager& GetPresetManager() { return m_presets; }

protected:
    ZPresetWindow(ZControl& owner, ZString name, const ZString& title, const char* presetOwnerName);

    // Where the controls go that scroll on a small screen: all but the buttons that end the window. Its place in the
    // order of the Tab key is that of the first call.
    ZPanel& GetContent();

    // For a damaged preset it throws, and has changed nothing.
    virtual void SerializePreset(const ZSettingsArchive& archive) = 0;
    // Between loading a preset and showing it.
    virtual void OnPresetRead() { }
    // The window may be gone afterwards.
    void ReportChange() { OnChange.ExecuteImmediately({this}); }

private:
    ZPanel* m_content = nullptr;
    ZPresetManager m_presets;
};

// Loading may add to an element, so the function gets a copy. False when it threw: the owner may be gone then.
bool LoadPresetOrShowError(
    ZControl& owner, const ZXmlItem& preset, const std::function<void(const ZSettingsArchive&)>& load);
// Loading is tried on a spare generator first, so that a damaged element throws before it has changed anything.
void SerializeAllOrNothing(ZSignalGenerator& generator, void (ZSignalGenerator::*part)(const ZSettingsArchive&),
    const ZSettingsArchive& archive);
