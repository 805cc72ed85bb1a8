/*
 * Builds the context menu of an envelope graph and carries out its commands. AddItems fills the
 * menu for both the popup and the documentation, and the commands change the curve through the
 * element's Edit. Reset, EditSteps and LoadAudioLevel go back to Normal mode and start from two
 * end points; the latter two then insert their points before the last one. Those two also wait for
 * a dialog, during which the menu may vanish, so they test m_life before touching a member again.
 */
#include "gui/graph/envelope_menu.h"
#include "audio/sample.h"
#include "gui/controls/popup_menu.h"
#include "gui/dialogs/documentation_writer.h"
#include "gui/graph/audio_file_dialog.h"
#include "gui/graph/envelope_element.h"
#include "gui/graph/graph_editor.h"
#include <cmath>

namespace {

// Both the number of stretches a recording is cut into and the number of points in the resulting
// curve.
constexpr int32_t LevelCount = 64;
// How many steps the sequencer gets while m_steps is still empty.
constexpr int32_t FirstStepCount = 8;

constexpr const char* MenuHelp
    = "<name>Envelope graph menu</name> opens with the right mouse button on an envelope graph."
      "<li><b>Reset</b> replaces the curve by a straight line from the lowest level to the highest.</li>"
      "<li><b>Curve type</b> shapes the part of the curve that you have clicked, and the parts that you add "
      "afterwards. <control>Ctrl + left mouse button</control> then bends it, or changes the number of its stairs, "
      "pulses or waves.</li>"
      "<li><b>Mode</b> decides what the points mean. In <b>Normal</b> the curve runs through them, in <b>Drawing</b> "
      "they are hidden and the left mouse button draws, and in <b>Bells</b> each adds a bell to a straight line.</li>"
      "<li><b>Snap to grid X</b> and <b>Snap to grid Y</b> keep the points that you move on the grid's lines.</li>"
      "<li><b>Step sequencer</b> replaces the curve by steps that you draw in a window of their own.</li>"
      "<li><b>Level of an audio file</b> replaces the curve by the course of a recording's level.</li>";

// The envelope's levels in the middle of each step, from -1 to 1.
std::vector<double> SampleSteps(const ZEnvelope& envelope)
{
    const ZEnvelopeData& data = envelope.GetData();
    const double width = data.xRange.GetWidth() / FirstStepCount;
    std::vector<double> steps(FirstStepCount);
    // Starts half a step in: for a range of 0 to 1 the step is 0.125 wide and the first level is
    // taken at 0.0625.
    envelope.Fill(steps.data(), data.xRange.minimum + width / 2, width, FirstStepCount);
    // In a range of 0 to 10 the level 7.5 becomes 2 * 0.75 - 1 = 0.5.
    for (double& step : steps)
        step = std::clamp(2 * (step - data.yRange.minimum) / data.yRange.GetWidth() - 1, -1.0, 1.0);
    return steps;
}

// The RMS of all channels in one of LevelCount equal stretches.
double MeasureLevel(const ZAudioSample& sample, int64_t stretch)
{
    // Multiplying before dividing makes the stretches join without gaps. Of 100 frames, stretch 1
    // gets those from 1 up to, but not including, 3.
    const int64_t first = stretch * sample.GetFrameCount() / LevelCount;
    // A recording with fewer frames than stretches would have empty ones, and the mean would
    // divide by 0. With 10 frames, stretch 0 runs from 0 to 0 and is widened to one frame.
    const int64_t end = std::max((stretch + 1) * sample.GetFrameCount() / LevelCount, first + 1);
    double sum = 0;
    for (int32_t channel = 0; channel < sample.GetChannelCount(); ++channel)
        for (const double value : std::span(sample.GetChannel(channel) + first, size_t(end - first)))
            sum += value * value;
    // The mean is taken over the values of all channels together. A full-scale sine gives about
    // 0.71.
    return std::sqrt(sum / double((end - first) * sample.GetChannelCount()));
}

}

void ZEnvelopeGraphMenu::Show(ZGraphEditor& graph)
{
    ZPopupMenu& menu = ZPopupMenu::Create(graph);
    AddItems(menu);
    menu.ShowAtCursor();
}

void ZEnvelopeGraphMenu::Document(ZGraphEditor& graph, ZDocumentationWriter& writer)
{
    // This menu is local and ends with the function, unlike the one that Show creates.
    ZPopupMenu menu(&graph, "EnvelopeGraphMenu");
    AddItems(menu);
    menu.SetHelpText(MenuHelp);
    menu.ShowAt(graph.ToScreen({}));
    writer.OpenSubWindow(menu);
}

void ZEnvelopeGraphMenu::AddItems(ZPopupMenu& menu)
{
    // Adds an item that is ticked if it is the present choice. The change is copied into the
    // handler, since it runs after AddItems has returned.
    const auto addChoice
        = [this](ZPopupMenu& list, const char* text, bool isChosen, std::function<void(ZEnvelopeData&)> change) {
              list.AddItem(text, isChosen ? std::optional(ZStdIcon::Ok) : std::nullopt, 0)
                  .OnChoose.AddHandler(this, [this, change] { m_element.Edit(change); });
          };
    const ZEnvelopeData& now = m_element.GetEnvelope().GetData();
    menu.AddItem("Reset", ZStdIcon::Reset, 0).OnChoose.AddHandler(this, &ZEnvelopeGraphMenu::Reset);

    ZPopupMenu& types = menu.AddItem("Curve type", ZStdIcon::Graph, 0).AddSubMenu();
    const auto selected = m_element.GetSelectedPoint();
    // Without a selected point the tick shows the type that new points will get.
    const ZEnvelopeCurveType current = selected ? now.points[*selected].type : now.drawingType;
    for (size_t i = 0; i < std::size(ZEnvelopeCurveTypeWords); ++i) {
        // The position in the word list is the enum's value, so both must keep the same order. The
        // modes below work alike.
        const auto type = ZEnvelopeCurveType(i);
        addChoice(types, ZEnvelopeCurveTypeWords[i], type == current, [this, type](ZEnvelopeData& data) {
            data.drawingType = type;
            // Asked again when the item is chosen, as the envelope may have lost points while the
            // menu was open.
            if (const auto index = m_element.GetSelectedPoint())
                data.points[*index].type = type;
        });
    }

    ZPopupMenu& modes = menu.AddItem("Mode", ZStdIcon::Pencil, 0).AddSubMenu();
    for (size_t i = 0; i < std::size(ZEnvelopeModeWords); ++i) {
        const auto mode = ZEnvelopeMode(i);
        addChoice(modes, ZEnvelopeModeWords[i], mode == now.mode, [mode](ZEnvelopeData& data) { data.mode = mode; });
    }

    // Flips the value found when the item is chosen, not the one the tick was made from.
    addChoice(menu, "Snap to grid X", now.snapToGridX, [](ZEnvelopeData& data) { data.snapToGridX ^= true; });
    addChoice(menu, "Snap to grid Y", now.snapToGridY, [](ZEnvelopeData& data) { data.snapToGridY ^= true; });
    if (askForSteps)
        menu.AddItem("Step sequencer", ZStdIcon::Radirarirarir, 0)
            .OnChoose.AddHandler(this, &ZEnvelopeGraphMenu::EditSteps);
    menu.AddItem("Level of an audio file", ZStdIcon::Audio, 0)
        .OnChoose.AddHandler(this, &ZEnvelopeGraphMenu::LoadAudioLevel);
}

void ZEnvelopeGraphMenu::Reset()
{
    // Undoes what LoadAudioLevel did to the readout. The exchange empties the stored formatter, so
    // the next file stores the graph's own again.
    if (ZGraphEditor* graph = m_element.GetGraph(); graph && m_formerFormatX)
        graph->formatX = std::exchange(m_formerFormatX, {});
    m_element.Edit([this](ZEnvelopeData& data) {
        data.mode = ZEnvelopeMode::Normal;
        // Also sets the curve for the case that there are no reset points.
        data.ResetToTwoPoints(data.yRange.minimum, data.yRange.maximum);
        if (!m_element.resetPoints.empty())
            data.points = m_element.resetPoints;
    });
}

void ZEnvelopeGraphMenu::EditSteps()
{
    const std::weak_ptr life = m_life;
    ZGraphEditor* graph = m_element.GetGraph();
    if (!graph)
        return;
    // From the second time on, the sequencer opens with its own last values, even if the curve has
    // been edited since.
    const auto steps = askForSteps(*graph, m_steps.empty() ? SampleSteps(m_element.GetEnvelope()) : m_steps);
    if (!steps || life.expired())
        return;
    // Only reached while the menu still exists; m_steps is a member.
    m_steps = *steps;
    m_element.Edit([&](ZEnvelopeData& data) {
        const auto levelOf = [&](double step) {
            // -1 becomes the lowest level, 0 the middle and 1 the highest.
            return std::lerp(data.yRange.minimum, data.yRange.maximum, std::clamp((step + 1) / 2, 0.0, 1.0));
        };
        data.mode = ZEnvelopeMode::Normal;
        data.ResetToTwoPoints(levelOf(steps->front()), levelOf(steps->back()));
        // Each border between two steps gets two points at the same x, one for each side's level,
        // which makes a vertical jump. Four steps give borders at 0.25, 0.5 and 0.75 of the range,
        // so 6 points and the two ends.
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
    // The dialog fills the sample. Neither m_element nor another member may be used before life
    // has been tested.
    if (!LoadAudioFileDialog(m_element.GetGraph(), sample) || life.expired())
        return;
    if (ZGraphEditor* graph = m_element.GetGraph()) {
        // A second file must not store the formatter that the first one has installed.
        if (!m_formerFormatX)
            m_formerFormatX = graph->formatX;
        const ZEnvelopeRange range = m_element.GetEnvelope().GetData().xRange;
        // The formatter stays in the graph after this function, so it holds copies of the range
        // and the length. The x range stands for the whole recording: its middle is read out as
        // half the recording's time.
        graph->formatX = [range, seconds = sample.GetFrameCount() / sample.GetRate()](
                             double x) { return FormatMilliseconds((x - range.minimum) / range.GetWidth() * seconds); };
    }
    m_element.Edit([&](ZEnvelopeData& data) {
        const auto levelAt = [&](int32_t stretch) {
            // Samples may exceed full scale, so the level is capped at 1.
            return std::lerp(data.yRange.minimum, data.yRange.maximum, std::min(MeasureLevel(sample, stretch), 1.0));
        };
        data.mode = ZEnvelopeMode::Normal;
        data.ResetToTwoPoints(levelAt(0), levelAt(LevelCount - 1));
        // The first and the last stretch are the end points already; the 62 others lie at i / 63
        // of the range.
        for (int32_t i = 1; i < LevelCount - 1; ++i)
            data.points.emplace(data.points.end() - 1,
                std::lerp(data.xRange.minimum, data.xRange.maximum, i / (LevelCount - 1.0)), levelAt(i));
    });
}
