/*
 * Builds a window that shows wave viewers side by side above or beside two bar graphs, all filled
 * from data the window itself holds. The viewers share one signal generator, and a change in any
 * of them applies it. Each graph draws its own set of sample bars, which it reads and edits
 * through the overridden value methods.
 */
#include "tools/guiview/generator_gallery.h"
#include "gui/core/layout.h"
#include "gui/editors/generator/bar_element.h"
#include "gui/editors/generator/viewer.h"
#include "gui/graph/graph_editor.h"

namespace {

class ZSampleBars : public ZBarGraphElement {
protected:
    int32_t GetCount() const override { return int32_t(m_values.size()); }
    double GetValue(int32_t index) const override { return m_values[index]; }
    void SetValue(int32_t index, float value) override { m_values[index] = value; }

private:
    // The values fall from 1 to 0 and rise again to 0.75, so the bars show both full and empty
    // heights and their order can be seen.
    std::array<double, 8> m_values{1, 0.75, 0.5, 0.25, 0, 0.25, 0.5, 0.75};
};

class ZGeneratorGallery : public ZControl {
public:
    ZGeneratorGallery();

private:
    ZSignalGenerator m_generator;
    ZSampleBars m_upright, m_transposed;
};

ZGeneratorGallery::ZGeneratorGallery()
    : ZControl(nullptr, "GeneratorParts")
{
    MakeTopLevelWindow(nullptr, "Parts of the signal generator");

    auto& viewers = AddLayout<ZSideLayout>(ZSide::Top);
    using enum ZOscillatorType;
    for (const auto type : {Plain, PhaseKnee, HardSync, Gate, PhaseQuantize}) {
        // Every viewer gets the same generator; type and parameter are set on the viewer, so one
        // generator is seen through five oscillators.
        auto& viewer = viewers.Add<ZSignalGeneratorViewer>("Viewer", m_generator);
        viewer.minimalClientSize = {160, 120};
        viewer.oscillatorType = type;
        viewer.oscillatorParameter = 0.25;
        // Only the plain wave can be shifted.
        if (type != Plain)
            viewer.phase = nullptr;
        viewer.OnChange.AddHandler(this, [this] { m_generator.Apply(); });
    }

    auto& graphs = AddLayout<ZLineLayout>(ZAxis::Horizontal);
    for (ZSampleBars* bars : {&m_upright, &m_transposed}) {
        bars->hasTwoShades = true;
        bars->defaultValue = 0.5;
        auto& graph = graphs.Add<ZGraphEditor>("Bars");
        graph.minimalClientSize = {400, 300};
        graph.AddElement(*bars);
    }
    // The sole setting in which the two graphs differ, so they can be compared bar by bar.
    m_transposed.isTransposed = true;
}

}

std::unique_ptr<ZControl> BuildGeneratorGallery()
{
    return std::make_unique<ZGeneratorGallery>();
}
