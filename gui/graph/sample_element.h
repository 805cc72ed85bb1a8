#pragma once
#include "audio/sample_render_settings.h"
#include "gui/draw/image.h"
#include "gui/graph/graph_element.h"

class ZAudioSample;

// A picture of a sample over time, its channels over each other. It is rendered again only when the view has changed.
class ZGraphBitmapElement : public ZGraphElement {
public:
    enum class Picture {
        // The least and the greatest value under each pixel.
        Waveform,
        // 20 Hz to 20 kHz across the graph; the louder, the more opaque.
        Spectrum,
    };

    ZGraphBitmapElement();
    ~ZGraphBitmapElement() override;

    // The sample is borrowed and may be null. Call this again after its values or the three fields below have changed.
    void SetSample(const ZAudioSample* sample);
    Picture picture = Picture::Waveform;
    ZAxis timeAxis = ZAxis::Horizontal;
    ZSampleRenderSettings settings;

    // In seconds, in a corner of the plot.
    bool showsLength = false;

    void Paint(ZGraphEditor& graph, ZDrawer& drawer) override;

private:
    class Layer;
    class WaveformLayer;
    class SpectrumLayer;

    // What the mask was rendered for.
    struct View {
        ZRect plot;
        ZAxes<ZGraphMapping> mapping;
        bool operator==(const View&) const = default;
    };

    void MakeLayers();
    void Render(const View& view);
    void PaintLength(const ZRect& plot, ZDrawer& drawer) const;

    const ZAudioSample* m_sample = nullptr;
    // Made by the first paint, so that a hidden picture costs nothing.
    std::vector<std::unique_ptr<Layer>> m_layers;
    std::optional<View> m_view;
    ZAlphaMask m_mask;
};
