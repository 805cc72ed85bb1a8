/*
 * Shows a generator's step sequence in a graph and writes edits straight back into the generator.
 * SetValue reports each write to the host at once. With shapes, Paint renders the real curve of
 * the steps; otherwise the base class draws its bars.
 */
#include "gui/editors/generator/step_element.h"
#include "audio/generator/render.h"
#include "gui/graph/graph_editor.h"
#include "gui/style/painter.h"

ZStepGraphElement::ZStepGraphElement(ZSignalGenerator& generator, bool withShapes)
    : m_generator(generator)
    , m_steps(generator.shapeData.steps)
    , m_withShapes(withShapes)
{
    minimum = -1;
}

void ZStepGraphElement::SetValue(int32_t index, float value)
{
    m_generator.settings.stepValues[index] = value;
    m_generator.NotifySettingChange(ZGeneratorSetting::StepValue, index);
    // With no type selected, a step keeps its shape and only its value changes.
    if (selectedType >= 0) {
        m_steps.types[index] = selectedType;
        m_generator.NotifySettingChange(ZGeneratorSetting::StepType, index);
    }
}

void ZStepGraphElement::Paint(ZGraphEditor& graph, ZDrawer& drawer)
{
    if (!m_withShapes)
        return ZBarGraphElement::Paint(graph, drawer);
    const ZRect plot = graph.GetPlotRect();
    const ZClipScope clip(drawer, plot);
    if (clip.IsEmpty())
        return;

    std::array<float, ZWavetable::Size> curve;
    RenderSteps(m_steps, m_generator.settings, curve);
    const ZGraphMapping& toY = GetMapping().y;
    ZPointFArray points;
    for (int64_t column = 0, start = 0; column < plot.Width(); ++column) {
        // The greatest sample since the column before. An empty span gives the sample at its start.
        const int64_t end = column * ZWavetable::Size / plot.Width();
        // With four samples to a pixel, column 3 covers samples 8 to 11. As column stays below the
        // width, end stays below Size and can be read even for an empty span.
        const double value = *std::max_element(&curve[std::exchange(start, end)], &curve[end]);
        points.push_back({double(plot.left + column), toY.ToPixel((std::clamp(value, -1.0, 1.0) + 1) / 2)});
    }
    const ZColor lineColor = GetColor(graph);
    PaintFilledCurve(drawer, points, toY.ToWholePixel(0.5), Faded(lineColor, 100), {lineColor, graph.ScaleLength(2)});
}
