// Links: gui_editors platform_window_testing
// Drags in each of the signal generator's editors: the processor time from a move of the pointer until the wave is
// rebuilt and all windows are painted, in software. The windows are large, and the wave uses every operation.
#include "bench/budget.h"
#include "bench/scratch_home.h"
#include "gui/core/global_settings.h"
#include "gui/core/windows.h"
#include "gui/editors/generator/editor.h"
#include "gui/graph/graph_editor.h"
#include "gui/style/textured_styles.h"
#include "platform/window/testing/scripted_desktop.h"
#include <cmath>
#include <cstdio>

namespace {

namespace window = platform::window;
using SubWindow = ZSignalGeneratorEditor::SubWindow;

// Holds a window with the editor and plays drags on it through the scripted desktop. Open, Find
// and Refresh set a scene, Drag and its two variants move the pointer, and Report measures each
// move with the Tick that handles it.
class Bench : public ZEventTarget {
public:
    explicit Bench(window::testing::ScriptedDesktop& desktop)
        : m_desktop(desktop)
    {
        m_root.windowFlags.autoSaveState = false;
        m_root.MakeTopLevelWindow(nullptr, "Bench");
        m_root.SetClientControl(&m_editor);
        m_root.SetPlacementSize({1600, 900});
        m_root.Open();
        // Lets Drag notice whether its moves have changed anything.
        m_editor.OnChange.AddHandler(this, [this] { ++m_changeCount; });
    }

    // Must run before RunHarmonicsMode, which converts the same generator for good.
    void RunNormalMode()
    {
        m_generator.settings = {.shape = 6.5,
            .envelopeDepth = 0.5,
            .stepDepth = 0.3,
            .smoothness = 0.3,
            .sampleDepth = 0.2,
            .skew = 0.2,
            .fullSkew = 0.2,
            .halve = 0.1,
            .harmonicLevels = {0.3, 0.2, 0.2, 0.1, 0.1, 0.1, 0.1},
            .postEnable = true};
        m_generator.shapeData.transformEnable = m_generator.shapeData.amplitudeTransformEnable = true;
        m_generator.SetCustomSample(MakeTone(1));
        // The settings above are written straight into the generator, so the editor has to be told
        // before the first drag.
        Refresh();
        // The inner control has the same name as the one around it, hence the two searches.
        TurnKnob("shape knob", *Find(m_root, "Shape").FindControl("Shape"));
        Drag("phase, in the viewer", Find(m_root, "Viewer"), {100, 100}, {3, 0});

        ZControl& steps = Open(SubWindow::Steps);
        DragInPlot("steps", Find(steps, "graph"), {0.05, 0.3});
        steps.CloseWindow();

        ZControl& advanced = Open(SubWindow::Advanced);
        TurnKnob("advanced settings, a knob", Find(advanced, "Skew"));
        DragInPlot("advanced settings, a transformation", Find(advanced, "Transform"), {0, 0});
        advanced.CloseWindow();

        ZControl& graph = Find(Open(SubWindow::CustomShape), "EnvelopeEditorGraph");
        DragInPlot("envelope, a point", graph, {0.75, 0});
        DragInPlot("envelope, drawing", graph, {0.05, 0.3}, ZMouseButton::Middle);
        // Puts 249 points at steps of 1/250 between the two ends. The sine of whole radians
        // scatters their heights, and the remainder takes the curve types in turn, so each occurs
        // many times.
        m_generator.shapeData.envelope.Edit([](ZEnvelopeData& data) {
            data.ResetToTwoPoints(-1, 1);
            for (int32_t i = 1; i < 250; ++i) {
                ZEnvelopePoint& point = data.points.emplace_back(i / 250.0, std::sin(i), 0.2);
                point.type = ZEnvelopeCurveType(i % std::size(ZEnvelopeCurveTypeWords));
                point.smoothing = 0.3;
            }
        });
        DragInPlot("envelope, one of 250 points of all curve types", graph, {0, 0});
        m_generator.shapeData.envelope.Edit([](ZEnvelopeData& data) { data.mode = ZEnvelopeMode::Bells; });
        // Starts in the upper right corner of the plot and goes straight down, 3 pixels at a time.
        DragInPlot("envelope, with 250 bells", graph, {1, 1}, ZMouseButton::Left, {0, 3});
        graph.CloseWindow();
    }

    void RunHarmonicsMode()
    {
        m_generator.harmonicCount = 256;
        m_generator.ConvertToHarmonics();
        // 300 seconds are the five minutes of the jobs below. Refresh must follow, as the sample
        // is set behind the editor's back.
        m_generator.analysis.sample = MakeTone(300);
        Refresh();
        DragInPlot("256 harmonics", Find(m_root, "Magnitudes"), {0.05, 0.3});

        ZControl& harmonics = Open(SubWindow::HarmonicsGenerator);
        TurnKnob("harmonics generator, a knob", Find(harmonics, "Slope"));
        auto& graph = dynamic_cast<ZGraphEditor&>(Find(harmonics, "Sample"));
        // The position is read again for each of the two drags, because the first one has moved
        // the mark.
        DragInPlot("mark in five minutes of stereo", graph, {m_generator.analysis.position, 0.5});
        m_generator.analysis.averaging = 256;
        DragInPlot("the same, averaging 256 periods", graph, {m_generator.analysis.position, 0.5});
        // The value from move / 200 runs from 0 to 0.15, so each call asks for another view.
        Report("scrolling that sample",
            [&](int32_t move) { graph.GetZoomer(ZAxis::Horizontal).SetView(0, 1, move / 200.0, 0.8, true); });
    }

private:
    // Odd, so that the median is a measured value: times[15], with 15 values on each side.
    static constexpr int32_t MoveCount = 31;

    static ZAudioSample MakeTone(int32_t seconds)
    {
        ZAudioSample tone(2, 48000 * seconds);
        // A sawtooth from -0.8 to nearly 0.8 with a period of 400 frames, which is 120 Hz. Both
        // channels are the same.
        for (int32_t i = 0; i < tone.GetFrameCount(); ++i)
            tone.GetChannel(0)[i] = tone.GetChannel(1)[i] = float(i % 400) / 250 - 0.8f;
        return tone;
    }

    static ZControl& Find(ZControl& parent, const char* name) { return *parent.FindControl(name); }

    // Handles the waiting events, runs the timer, and then handles the events that the timer has
    // caused. Without the second pump, those would fall into the next measurement.
    static void Tick()
    {
        window::pump();
        ZWindows::Get().OnTimer();
        window::pump();
    }

    void Refresh()
    {
        m_generator.OnRefresh.ExecuteImmediately({this});
        Tick();
    }

    ZControl& Open(SubWindow kind)
    {
        // This toggles, so the window must be closed when Open is called. RunNormalMode therefore
        // closes each window after its drags.
        m_editor.ToggleSubWindow(kind);
        ZControl& opened = *m_editor.GetSubWindow(kind);
        opened.SetPosition({100, 20});
        opened.SetSize({1100, 1000});
        Tick();
        return opened;
    }

    static void Report(const char* job, const std::function<void(int32_t move)>& act)
    {
        std::array<double, MoveCount> times;
        // Only the processor time of the action and its Tick counts. After sorting, the middle
        // value is the median and the last one the worst. With frames of 16.67 ms, a median of
        // 8.33 ms is printed as 0.50 frames.
        for (int32_t move = 0; move < MoveCount; ++move)
            times[move] = ProcessorMilliseconds([&] {
                act(move);
                Tick();
            });
        std::ranges::sort(times);
        const double median = times[MoveCount / 2];
        std::printf("%-48s %6.2f ms  worst %6.2f ms  frames at 60 Hz %.2f\n", job, median, times.back(),
            median / FrameMilliseconds);
    }

    void Drag(const char* job, ZControl& control, ZPoint from, ZPoint step, ZMouseButton button = ZMouseButton::Left)
    {
        // The control counts from its own corner, the desktop from that of the screen.
        const ZPoint start = control.ToScreen(from);
        ZWindows::Get().AllowPresses();
        m_desktop.moveTo({start.x, start.y});
        m_desktop.press(button);
        Tick();
        // Reset after the press, so that only changes caused by the moves count.
        m_changeCount = 0;
        Report(job, [&](int32_t) { m_desktop.moveBy({step.x, step.y}); });
        m_desktop.release(button);
        Tick();
        // At least 15 of the 31 moves must have caused a change. A drag beside its control would
        // otherwise be reported as wonderfully cheap. The button is released first, in either
        // case.
        if (m_changeCount < MoveCount / 2)
            throw std::logic_error("That drag has missed its control.");
    }

    // Presses 20 pixels from the left at half the height and moves up one pixel at a time, 31 in
    // all.
    void TurnKnob(const char* job, ZControl& knob) { Drag(job, knob, {20, knob.GetHeight() / 2}, {0, -1}); }

    // From a point in 0..1 of the plot.
    void DragInPlot(
        const char* job, ZControl& graph, ZPointF from, ZMouseButton button = ZMouseButton::Left, ZPoint step = {7, -3})
    {
        const ZRect plot = dynamic_cast<ZGraphEditor&>(graph).GetPlotRect();
        // The fraction 0 is the bottom and 1 the top, against the direction of the pixels: between
        // a bottom of 210 and a top of 10, 0.3 gives 150. The default step leads 217 pixels to the
        // right and 93 up in 31 moves.
        const double x = std::lerp(plot.left, plot.right, from.x), y = std::lerp(plot.bottom, plot.top, from.y);
        Drag(job, graph, {int32_t(x), int32_t(y)}, step, button);
    }

    window::testing::ScriptedDesktop& m_desktop;
    ZControl m_root{nullptr, "Bench"};
    // The order of these members matters: the editor needs the root as its parent, and the
    // generator is a part of the editor.
    ZSignalGeneratorEditor& m_editor = *new ZSignalGeneratorEditor(&m_root, "Editor");
    ZSignalGenerator& m_generator = m_editor.GetGenerator();
    int32_t m_changeCount = 0;
};

}

int main()
{
    const ScratchHome home;
    window::testing::ScriptedDesktop desktop({1920, 1080});
    ZWindows::Get().Start(std::make_shared<ZTexturedStyles>());
    ZGlobalSettings::Get().gpu = 0;
    {
        // The block destroys the bench and its windows before Stop.
        Bench bench(desktop);
        bench.RunNormalMode();
        bench.RunHarmonicsMode();
    }
    ZWindows::Get().Stop();
}
