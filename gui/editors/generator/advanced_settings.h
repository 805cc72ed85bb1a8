#pragma once
#include "gui/editors/generator/preset_window.h"
#include "gui/editors/generator/setting_controls.h"

class ZEnableSwitch;

// The settings of the normal mode that the editor's page has no room for. Its presets hold all but the switches.
class ZOscillatorAdvancedSettingsWindow : public ZPresetWindow {
public:
    ZOscillatorAdvancedSettingsWindow(ZControl& owner, ZSignalGenerator& generator);

    void Refresh() override;
    ZResizability GetResizability() const override;
    bool HoldsSettings(const ZXmlItem& tree) const override;

protected:
    void SerializePreset(const ZSettingsArchive& archive) override;

private:
    void AddSwitches(ZLayout& layout);
    void AddCustomSample(ZLayout& layout);
    void AddShape(ZLayout& layout);
    void AddHarmonics(ZLayout& layout);
    void AddPostProcessing(ZLayout& layout);
    void AddTransformations();
    void AddEnableSwitch(ZControl& control, bool& isEnabled);
    void OnLoadSample();

    ZSignalGenerator& m_generator;
    const ZSettingControls m_controls;
    // Enabled while there is a custom sample.
    ZControlGroup m_sampleControls;
    std::vector<ZEnableSwitch*> m_enableSwitches;
    ZPanel* m_transformations = nullptr;
};
