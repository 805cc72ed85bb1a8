#pragma once
#include "audio/generator/signal_generator.h"
#include "gui/editors/generator/bar_element.h"

// A borrowed step sequence. With a generator it shows the curve that the steps' shapes make, otherwise bars.
class ZStepGraphElement : public ZBarGraphElement {
public:
    // A generator's own steps and values come with it.
    ZStepGraphElement(ZStepData& steps, ZShapeSettings::StepValues& values, ZSignalGenerator* generator);

    // Each step that is edited gets this shape, unless it is negative.
    int32_t selectedType = -1;

    void Paint(ZGraphEditor& graph, ZDrawer& drawer) override;

protected:
    int32_t GetCount() const override { return std::min(m_steps.count, ZShapeSettings::MaxSteps); }
    double GetValue(int32_t index) const override { return m_values[index]; }
    void SetValue(int32_t index, float value) override;

private:
    ZStepData& m_steps;
    ZShapeSettings::StepValues& m_values;
    ZSignalGenerator* const m_generator;
};
