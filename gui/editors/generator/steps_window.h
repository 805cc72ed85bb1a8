#pragma once
#include "gui/editors/generator/preset_window.h"
#include "gui/editors/generator/step_element.h"

// The step sequencer. It edits 2 to 32 steps of a generator in place. "Cancel" puts back what they were when the window
// was made; every other way of closing keeps the edits.
class ZRadiRarirari : public ZPresetWindow {
public:
    ZRadiRarirari(ZControl& owner, ZSignalGenerator& generator);
    // Without shapes it edits the values only.
    ZRadiRarirari(ZControl& owner, ZString name, ZSignalGenerator& generator, bool withShapes);

    void Refresh() override;
    bool HoldsSettings(const ZXmlItem& tree) const override;

protected:
    void SerializePreset(const ZSettingsArchive& archive) override;
    void OnPresetRead() override { NotifyHost(); }

private:
    void PutStepsBack();
    void AddTypeButtons();
    void AddGeneratorControls();
    void OnRandomValues();
    void OnRandomShapes();
    void OnStepsChanged();
    void NotifyHost();

    ZSignalGenerator& m_generator;
    ZStepData& m_steps;
    ZShapeSettings::StepValues& m_values;
    const bool m_withShapes;
    ZStepGraphElement m_element;
    // What "Cancel" puts back.
    ZStepData m_keptSteps;
    ZShapeSettings::StepValues m_keptValues;
};

// Lets the user edit values from -1 to 1 in a modal step sequencer. None unless it is ended with "Ok".
std::optional<std::vector<double>> AskForSteps(ZControl& owner, std::span<const double> values);
