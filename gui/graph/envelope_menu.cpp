#include "gui/graph/envelope_menu.h"
#include "audio/sample.h"
#include "gui/controls/popup_menu.h"
#include "gui/graph/audio_file_dialog.h"
#include "gui/graph/envelope_element.h"
#include "gui/graph/graph_editor.h"
#include <cmath>

namespace {

constexpr int32_t LevelCount = 64;

// The RMS of all channels in one of LevelCount equal stretches.
double MeasureLevel(const ZAudioSample& sample, int64_t stretch)
{
    const int64_t first = stretch * sample.GetFrameCount() / LevelCount;
    const int64_t end = std::max((stretch + 1) * sample.GetFrameCount() / LevelCount, first + 1);
    double sum = 0;
    for (int32_t channel = 0; channel < sample.GetChannelCount(); ++channel)
        for (const double value : std::span(sample.GetChannel(channel) + first, size_t(end - first)))
            sum += value * value;
    return std::sqrt(sum / double((end - first) * sample.GetChannelCount()));
}

}

void ZEnvelopeGraphMenu::Show(ZGraphEditor& graph)
{
    const auto addChoice
        = [this](ZPopupMenu& menu, const char* text, bool isChosen, std::function<void(ZEnvelopeData&)> change) {
              menu.AddItem(text, isChosen ? std::optional(ZStdIcon::Ok) : std::nullopt, 0)
                  .OnChoose.AddHandler(this, [this, change] { m_element.Edit(change); });
          };
    const ZEnvelopeData& now = m_element.GetEnvelope().GetData();
    ZPopupMenu& menu = ZPopupMenu::Create(graph);
    menu.AddItem("Reset", ZStdIcon::Reset, 0).OnChoose.AddHandler(this, &ZEnvelopeGraphMenu::Reset);

    ZPopupMenu& types = menu.AddItem("Curve type", ZStdIcon::Graph, 0).AddSubMenu();
    const auto selected = m_element.GetSelectedPoint();
    const ZEnvelopeCurveType current = selected ? now.points[*selected].type : now.drawingType;
    for (size_t i = 0; i < std::size(ZEnvelopeCurveTypeWords); ++i) {
        const auto type = ZEnvelopeCurveType(i);
        addChoice(types, ZEnvelopeCurveTypeWords[i], type == current, [this, type](ZEnvelopeData& data) {
            data.drawingType = type;
            if (const auto index = m_element.GetSelectedPoint())
                data.points[*index].type = type;
        });
    }

    ZPopupMenu& modes = menu.AddItem("Mode", ZStdIcon::Pencil, 0).AddSubMenu();
    for (size_t i = 0; i < std::size(ZEnvelopeModeWords); ++i) {
        const auto mode = ZEnvelopeMode(i);
        addChoice(modes, ZEnvelopeModeWords[i], mode == now.mode, [mode](ZEnvelopeData& data) { data.mode = mode; });
    }

    addChoice(menu, "Snap to grid X", now.snapToGridX, [](ZEnvelopeData& data) { data.snapToGridX ^= true; });
    addChoice(menu, "Snap to grid Y", now.snapToGridY, [](ZEnvelopeData& data) { data.snapToGridY ^= true; });
    if (askForSteps)
        menu.AddItem("Step sequencer", ZStdIcon::Radirarirarir, 0)
            .OnChoose.AddHandler(this, &ZEnvelopeGraphMenu::EditSteps);
    menu.AddItem("Level of an audio file", ZStdIcon::Audio, 0)
        .OnChoose.AddHandler(this, &ZEnvelopeGraphMenu::LoadAudioLevel);
    menu.ShowAtCursor();
}

void ZEnvelopeGraphMenu::Reset()
{
    if (ZGraphEditor* graph = m_element.GetGraph(); graph && m_formerFormatX)
        graph->formatX = std::exchange(m_formerFormatX, {});
    m_element.Edit([](ZEnvelopeData& data) {
        data.mode = ZEnvelopeMode::Normal;
        data.ResetToTwoPoints(data.yRange.minimum, data.yRange.maximum);
    });
}

void ZEnvelopeGraphMenu::EditSteps()
{
    const std::weak_ptr life = m_life;
    ZGraphEditor* graph = m_element.GetGraph();
    const auto steps = graph ? askForSteps(*graph, m_steps) : std::nullopt;
    if (!steps || life.expired())
        return;
    m_steps = *steps;
    m_element.Edit([&](ZEnvelopeData& data) {
        const auto levelOf = [&](double step) {
            return std::lerp(data.yRange.minimum, data.yRange.maximum, std::clamp((step + 1) / 2, 0.0, 1.0));
        };
        data.mode = ZEnvelopeMode::Normal;
        data.ResetToTwoPoints(levelOf(steps->front()), levelOf(steps->back()));
        for (size_t i = 1; i < steps->size(); ++i) {
            const double x = std::lerp(data.xRange.minimum, data.xRange.maximum, double(i) / double(steps->size()));
            for (const double step : {(*steps)[i - 1], (*steps)[i]})
                data.points.emplace(data.points.end() - 1, x, levelOf(step));
        }
    });
}

void ZEnvelopeGraphMenu::LoadAudioLevel()
{
    const std::weak_ptr life = m_life;
    ZAudioSample sample;
    if (!LoadAudioFileDialog(m_element.GetGraph(), sample) || life.expired())
        return;
    if (ZGraphEditor* graph = m_element.GetGraph()) {
        if (!m_formerFormatX)
            m_formerFormatX = graph->formatX;
        const ZEnvelopeRange range = m_element.GetEnvelope().GetData().xRange;
        graph->formatX = [range, seconds = sample.GetFrameCount() / sample.GetRate()](
                             double x) { return FormatGraphTime((x - range.minimum) / range.GetWidth() * seconds); };
    }
    m_element.Edit([&](ZEnvelopeData& data) {
        const auto levelAt = [&](int32_t stretch) {
            return std::lerp(data.yRange.minimum, data.yRange.maximum, std::min(MeasureLevel(sample, stretch), 1.0));
        };
        data.mode = ZEnvelopeMode::Normal;
        data.ResetToTwoPoints(levelAt(0), levelAt(LevelCount - 1));
        for (int32_t i = 1; i < LevelCount - 1; ++i)
            data.points.emplace(data.points.end() - 1,
                std::lerp(data.xRange.minimum, data.xRange.maximum, i / (LevelCount - 1.0)), levelAt(i));
    });
}
