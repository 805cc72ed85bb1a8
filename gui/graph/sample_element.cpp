#include "gui/graph/sample_element.h"
#include "audio/sample.h"
#include "foundation/text/format.h"
#include "gui/graph/graph_editor.h"
#include <cmath>

void ZGraphBitmapElement::SetSample(const ZAudioSample* sample)
{
    m_sample = sample;
    m_extent = {};
    Invalidate();
}

void ZGraphBitmapElement::Measure(const Extent& extent)
{
    m_extent = extent;
    m_lanes.clear();
    const auto frameAt = [&](int32_t column) {
        return int32_t(std::clamp(extent.start + column * extent.step, 0.0, m_sample->GetFrameCount() - 1.0));
    };
    for (int32_t channel = 0; channel < m_sample->GetChannelCount(); ++channel) {
        if (settings.channel != ZSampleRenderSettings::AllChannels && settings.channel != channel)
            continue;
        const float* values = m_sample->GetChannel(channel);
        std::vector<Column>& lane = m_lanes.emplace_back();
        // Neighbours share a frame, so that a steep wave has no gaps.
        for (int32_t i = 0; i < extent.width; ++i) {
            const auto [lowest, highest] = std::minmax_element(values + frameAt(i), values + frameAt(i + 1) + 1);
            lane.push_back({*lowest, *highest});
        }
    }
}

void ZGraphBitmapElement::Paint(ZGraphEditor& graph, ZDrawer& drawer)
{
    if (!m_sample || !m_sample->HasData())
        return;
    const ZRect plot = graph.GetPlotRect();
    const auto& [x, y] = GetMapping();
    const double frames = m_sample->GetFrameCount();
    if (const Extent extent{x.ToValue(plot.left) * frames, frames / x.scale, plot.Width()}; extent != m_extent)
        Measure(extent);

    const ZColor ink = GetColor(graph);
    const double laneCount = double(m_lanes.size());
    for (size_t lane = 0; lane < m_lanes.size(); ++lane) {
        const auto toPixel = [&](float value) {
            const double share = (value - settings.lowestValue) / (settings.highestValue - settings.lowestValue);
            return y.ToWholePixel((laneCount - 1 - double(lane) + std::clamp(share, 0.0, 1.0)) / laneCount);
        };
        int32_t at = plot.left;
        for (const Column& column : m_lanes[lane]) {
            const ZRect bar = plot.Intersected({at, toPixel(column.highest), at, toPixel(column.lowest)});
            if (!bar.IsEmpty())
                drawer.FillRectangle(bar, ink, ZBlendMode::AlphaBlend);
            ++at;
        }
    }
    if (showsLength) {
        const int64_t milliseconds = std::llround(frames * 1000 / m_sample->GetRate());
        drawer.AlignedTextOut(drawer.GetStyle()->GetStdFont(ZStdFont::Large1), ZInsets{4, 4, 4, 4}.Shrink(plot),
            ZFormat("{0}.{1;03}", milliseconds / 1000, milliseconds % 1000), ZText_Right | ZText_Bottom,
            graph.GetStyleColor(ZStdColor::Text), ZBlendMode::AlphaBlend);
    }
}
