#pragma once
#include "audio/generator/signal_generator.h"
#include "gui/editors/generator/bar_element.h"

// A generator's step sequence. With shapes it shows the curve that they make, otherwise bars.
class ZStepGraphElement : public ZBarGraphElement {
public:
    ZStepGraphElement(ZSignalGenerator& generator, bool withShapes);

    // Each step that is edited gets this shape, unless it is negative.
    int32_t selectedType = -1;

    void Paint(ZGraphEditor& graph, ZDrawer& drawer) override;

protected:
    int32_t GetCount() const override { return std::min(m_steps.count, ZShapeSettings::MaxSteps); }
    double GetValue(int32_t index) const override { return m_generator.settings.stepValues[index]; }
    void SetValue(int32_t index, float value) override;

private:
    ZSignalGenerator& m_generator;
    ZStepData& m_steps;
    const bool m_withShapes;
};
