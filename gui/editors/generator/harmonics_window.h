#pragma once
#include "gui/editors/generator/preset_window.h"
#include "gui/editors/generator/setting_controls.h"
#include "gui/graph/marker_element.h"
#include "gui/graph/sample_element.h"

class ZEdit;

// Makes a generator's harmonics from a seed and a few knobs, or takes them from a sample.
class ZHarmonicsGeneratorWindow : public ZPresetWindow {
public:
    ZHarmonicsGeneratorWindow(ZControl& owner, ZSignalGenerator& generator);

    // Once the window is shown, also reads the sample of a preset or state.
    void Refresh() override;
    bool HoldsSettings(const ZXmlItem& tree) const override;

protected:
    void SerializePreset(const ZSettingsArchive& archive) override;
    void OnPresetRead() override;

private:
    void AddGenerator(ZLayout& layout);
    void AddPostProcessor(ZLayout& layout);
    void AddAnalyzer();
    ZGraphEditor& AddSampleGraph(
        ZLayout& layout, const char* name, const char* caption, ZGraphBitmapElement& image, const char* help);
    void Generate();
    void Analyse();
    void OnLoadFile();
    void ShowSettings();
    void ShowAnalysis();

    ZSignalGenerator& m_generator;
    const ZSettingControls m_controls;
    ZGraphBitmapElement m_sampleImage, m_periodImage;
    ZGraphMarkerElement m_positionMark;
    ZControl* m_ratioKnob;
    ZValueControl* m_detection;
    ZEdit* m_log;
    // Shown while there is a sample.
    std::vector<ZControl*> m_sampleControls;
};
