#pragma once
#include "audio/sample_render_settings.h"
#include "gui/graph/graph_element.h"

class ZAudioSample;

// The waveform of a sample: the least and the greatest value under each column of pixels, a lane for each channel.
class ZGraphBitmapElement : public ZGraphElement {
public:
    ZGraphBitmapElement() { opacity = 0.75f; }

    // The sample is borrowed and may be null. Call this again after its values or the settings have changed.
    void SetSample(const ZAudioSample* sample);

    ZSampleRenderSettings settings;
    // In seconds, in a corner of the plot.
    bool showsLength = false;

    void Paint(ZGraphEditor& graph, ZDrawer& drawer) override;

private:
    struct Column {
        float lowest = 0, highest = 0;
    };
    // What the columns were measured for: the frames at the plot's left edge and under one pixel.
    struct Extent {
        double start = 0, step = 0;
        int32_t width = 0;
        bool operator==(const Extent&) const = default;
    };

    void Measure(const Extent& extent);

    const ZAudioSample* m_sample = nullptr;
    Extent m_extent;
    std::vector<std::vector<Column>> m_lanes;
};
