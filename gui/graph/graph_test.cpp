/*
 * Drives graphs, their elements and the envelope editor with simulated mouse and key input, then
 * checks the data, pixels and saved states that result. Positions are given in an element's data
 * range and turned into pixels through its current mapping, so they stay right after a zoom. The
 * counters from Count are references that go on counting after they are taken. Answers to modal
 * windows are set up before the call that opens them, since that call returns only when the window
 * is closed.
 */
#include "audio/sample.h"
#include "data/stream/memory_stream.h"
#include "gui/dialogs/dialog_services.h"
#include "gui/dialogs/documentation_writer.h"
#include "gui/dialogs/file_dialog.h"
#include "gui/dialogs/testing/dialog_test.h"
#include "gui/graph/audio_file_dialog.h"
#include "gui/graph/envelope_editor.h"
#include "gui/graph/marker_element.h"
#include "gui/graph/sample_element.h"
#include "platform/testing/faults.h"
#include <cmath>
#include <numbers>
#include <random>

namespace {

// Each caption ends with a bar, so a tick without a caption still shows, as a second bar in a row.
std::string Captions(const ZGraphAxis& axis)
{
    std::string text;
    for (const ZGraphAxisTick& tick : axis.GetTicks())
        text += tick.caption.ToUtf8() + "|";
    return text;
}

ZPoint PixelOf(const ZGraphElement& element, double x, double y)
{
    return {element.GetMapping().x.ToWholePixel(x), element.GetMapping().y.ToWholePixel(y)};
}

TEST(GraphAxis, Ticks)
{
    ZGraphAxis axis;
    axis.SetPercentTicks(-100, 100, 100);
    EXPECT_EQ(Captions(axis), "-100%|0%|100%|");
    axis.SetIntegerTicks(1, 5);
    // The fifth tick closes the last cell and has no caption. Five ticks make four cells, hence
    // 0.25 for the second one.
    EXPECT_EQ(Captions(axis), "1|2|3|4||");
    EXPECT_EQ(axis.GetTicks()[1].position, 0.25);
    axis.SetBarBeatTicks();
    EXPECT_EQ(Captions(axis), "1|1.2|1.3|1.4|2|2.2|2.3|2.4|3|3.2|3.3|3.4|4|4.2|4.3|4.4||");

    // The axis has 16 cells, then 7.
    EXPECT_EQ(axis.GetCaptionStride(0.05), 1u);
    // A cell is 0.0625 wide. Three cells, 0.1875, would already be enough for 0.15, but the stride
    // goes on to 4.
    EXPECT_EQ(axis.GetCaptionStride(0.15), 4u);
    axis.SetNumberTicks(0, 7, 1);
    // A cell is about 0.143 wide, so two are needed, although 2 does not divide the 7 cells.
    EXPECT_EQ(axis.GetCaptionStride(0.2), 2u);
}

using GraphTest = DialogTest;

TEST_F(GraphTest, LinkedGraphsZoomTogetherAndTheStateKeepsTheView)
{
    auto& first = Add<ZGraphEditor>("First");
    auto& second = Add<ZGraphEditor>("Second");
    ZGraphMarkerElement marker;
    second.AddElement(marker);
    second.LinkZoom(first, ZAxis::Horizontal);
    second.LinkZoom(first, ZAxis::Vertical);
    Open();
    // The zoomer takes the whole range, then the start and the size of the view: this shows
    // 0.25..0.75.
    first.GetZoomer(ZAxis::Horizontal).SetView(0, 1, 0.25, 0.5, true);
    // The vertical zoomer counts from the top. Start 0.1 and size 0.2 therefore show 0.7..0.9 of
    // the graph, with 0.9 at the upper edge.
    first.GetZoomer(ZAxis::Vertical).SetView(0, 1, 0.1, 0.2, true);
    EXPECT_EQ(PixelOf(marker, 0.25, 0.9), second.GetPlotRect().TopLeft());
    EXPECT_EQ(PixelOf(marker, 0.75, 0.7), second.GetPlotRect().BottomRight());

    ZXmlItem state;
    second.SaveWindowState(state);
    // The third graph is linked to neither of the others, so its view can come only from the
    // state.
    auto& third = Add<ZGraphEditor>("Third");
    third.LoadWindowState(state);
    EXPECT_EQ(third.GetView().maxX, 0.75);
    EXPECT_NEAR(third.GetView().minY, 0.7, 1e-9);
}

TEST_F(GraphTest, MarginsAndReadoutFollowTheLabels)
{
    auto& graph = AddClient<ZGraphEditor>("Graph");
    graph.formatX = [](double) { return "x"; };
    graph.formatY = [](double) { return "left"; };
    graph.formatRightY = [](double) { return "right"; };
    // The margins and the readout are worked out from the flags at each call, so the test sees a
    // changed flag without ApplyDisplayFlags.
    EXPECT_EQ(graph.GetAxisMargins().GetSize(), (ZSize{46, 22}));
    graph.hasRightLabels = true;
    EXPECT_EQ(graph.FormatPointReadout(0, 0), "x\nleft (right)");
    graph.hasLeftLabels = false;
    EXPECT_EQ(graph.FormatPointReadout(0, 0), "x\nright");
    // The left labels are already off, so no side has labels now, and without
    // hasMarginsWithoutLabels nothing is left of the margins.
    graph.hasRightLabels = graph.hasBottomLabels = graph.hasMarginsWithoutLabels = false;
    EXPECT_EQ(graph.GetAxisMargins().GetSize(), ZSize());
}

TEST_F(GraphTest, AGraphTellsOfItsResetAndItsDocumentationAndHasACurve)
{
    auto& graph = AddClient<ZGraphEditor>("Graph");
    const int &resets = Count(graph.OnReset), &documents = Count(graph.OnDocument);
    graph.Reset();
    EXPECT_EQ(std::pair(resets, documents), std::pair(1, 0));
    ZMemoryStream page;
    ZDocumentationWriter writer(page, {}, nullptr);
    graph.DocumentExtras(writer);
    EXPECT_EQ(documents, 1);
    // The factor 10 tells the two positions apart. The evaluator passes its x as both, which gives
    // 3 + 10 * 3.
    graph.curve = [](ZGraphEditor&, double from, double to) { return from + 10 * to; };
    EXPECT_EQ(ZGraphCurveEvaluator()(graph, 3), 33);
}

TEST_F(GraphTest, AMarkerIsDraggedOverAWaveformAndOutlivesItsGraph)
{
    auto& graph = AddClient<ZGraphEditor>("Graph");
    // So long that a pixel covers whole blocks of peaks.
    ZAudioSample sample(1, 1000000);
    // A single frame at a quarter of the length. It must survive the reduction to peaks to be seen
    // at x = 0.25.
    sample.GetChannel(0)[250000] = 1;
    ZGraphBitmapElement wave;
    wave.SetSample(&sample);
    double position = 0.5;
    ZGraphMarkerElement marker(&position);
    graph.AddElement(wave);
    // Added after the waveform, so that the marker lies on top and gets the mouse first.
    graph.AddElement(marker);
    Open();
    // The column is cut off rather than rounded, to hit the pixel that contains the frame. Silence
    // lies at 0.5 and the peak reaches up to 1, so 0.7 is inside the spike, while five pixels
    // further on there is only silence.
    const ZPoint peak{int32_t(wave.GetMapping().x.ToPixel(0.25)), PixelOf(wave, 0, 0.7).y};
    EXPECT_NE(PixelAt(graph, peak), PixelAt(graph, peak + ZPoint{5, 0}));

    const int& changes = Count(marker.OnChange);
    // This press misses the marker at 0.5, so the drag must change nothing.
    Drag(graph, PixelOf(marker, 0.2, 0.5), {20, 0});
    EXPECT_EQ(changes, 0);
    Drag(graph, PixelOf(marker, 0.5, 0.5), {1000, 0});
    // The drag goes far beyond the plot, and the position stops at the end of the range.
    EXPECT_EQ(position, 1);
    EXPECT_GT(changes, 0);
    // Both elements outlive the graph here. Their destructors run later and must find no graph to
    // leave.
    delete &graph;
    EXPECT_EQ(marker.GetGraph(), nullptr);
}

TEST_F(GraphTest, AGraphThatIsSwitchedOffLooksLikeThatAndStays)
{
    auto& graph = AddClient<ZGraphEditor>("Graph");
    double position = 0.5;
    ZGraphMarkerElement marker(&position);
    graph.AddElement(marker);
    Open();
    graph.SetChildrenEnabled(false);
    EXPECT_FALSE(graph.GetDrawFlags() & ZDraw_Enabled);
    // The drag starts right on the marker, so an unchanged position means that the input was
    // refused and not that it missed.
    Drag(graph, PixelOf(marker, 0.5, 0.5), {20, 0});
    EXPECT_EQ(position, 0.5);
}

TEST_F(GraphTest, ASampleIsShownAsWaveformOrSpectrumAlongEitherAxis)
{
    // A tone in the second half of the first channel. 632 Hz is the middle of the spectrum.
    ZAudioSample sample(2, 200000);
    for (int32_t i = 100000; i < 200000; ++i)
        sample.GetChannel(0)[i] = float(0.5 * std::sin(i * 2 * std::numbers::pi * 632 / 48000));
    auto& graph = AddClient<ZGraphEditor>("Graph");
    ZGraphBitmapElement image;
    graph.AddElement(image);
    Open();

    using enum ZGraphBitmapElement::Picture;
    for (const auto picture : {Waveform, Spectrum})
        for (const ZAxis axis : {ZAxis::Horizontal, ZAxis::Vertical}) {
            SCOPED_TRACE(testing::Message() << int(picture) << " along " << int(axis));
            image.picture = picture;
            image.timeAxis = axis;
            image.SetSample(&sample);
            Tick();
            // With time along the y axis the two coordinates change places, so the same checks
            // serve both directions.
            const auto isInked = [&](double time, double across) {
                const bool isAlongX = axis == ZAxis::Horizontal;
                return PixelAt(graph, isAlongX ? PixelOf(image, time, across) : PixelOf(image, across, time)).red > 120;
            };
            EXPECT_TRUE(isInked(0.8, 0.5));
            // The amplitude 0.5 takes the waveform from 0.25 to 0.75, which covers 0.7 but not
            // 0.8. The spectrum has its ink only around the tone at 0.5.
            EXPECT_EQ(isInked(0.8, 0.7), picture == Waveform);
            EXPECT_FALSE(isInked(0.8, 0.8));
            // The first half of the sample is silent. The check is made slightly off the middle,
            // where a waveform of silence would lie.
            EXPECT_FALSE(isInked(0.2, 0.51));

            // Both calls show the times 0.7..1. The vertical zoomer counts from the top, so there
            // the start is 0.
            graph.GetZoomer(axis).SetView(0, 1, axis == ZAxis::Horizontal ? 0.7 : 0, 0.3, true);
            Tick();
            EXPECT_TRUE(isInked(0.72, 0.503));
            // The next round needs the whole view again: the time 0.2 would lie outside the plot.
            graph.SetView(ZGraphViewRange());
        }
}

// Tests on an envelope editor that fills the window. The member initialiser adds the graph before
// the constructor's body opens the window, so the graph is laid out and At can be used from the
// start.
class EnvelopeGraphTest : public DialogTest {
protected:
    EnvelopeGraphTest() { Open(); }

    ZPoint At(double x, double y) { return PixelOf(m_graph.GetElement(), x, y); }
    const std::vector<ZEnvelopePoint>& Points() { return m_graph.GetEnvelope().GetData().points; }
    // Opens the graph's menu and clicks one row in each level. A clicked submenu becomes the top
    // window, where the next row is looked up; if the top window is no menu, the cast throws. The
    // right click is at x = 0.3, so commands for a segment apply to the one that covers this
    // position.
    void Choose(std::initializer_list<int32_t> rows)
    {
        RightClick(m_graph, At(0.3, 0.9));
        for (const int32_t row : rows)
            ClickRow(dynamic_cast<ZPopupMenu&>(*TopWindow()), row);
    }

    ZEnvelopeEditorGraph& m_graph = AddClient<ZEnvelopeEditorGraph>("Graph");
};

TEST_F(EnvelopeGraphTest, PointsAreAddedMovedSmoothedAndRemoved)
{
    const int& changes = Count(m_graph.OnChange);
    DoubleClick(m_graph, At(0.5, 0.8));
    ASSERT_EQ(Points().size(), 3u);
    EXPECT_NEAR(Points()[1].y, 0.8, 0.01);
    EXPECT_EQ(changes, 1);
    Wheel(m_graph, 2, At(0.5, 0.8));
    // Two steps of the wheel give 0.1, so one step is worth 0.05.
    EXPECT_NEAR(Points()[1].smoothing, 0.1, 1e-9);

    Drag(m_graph, At(0, 0), At(0.2, 0.4) - At(0, 0));
    // The first point keeps its x and follows the pointer only in y.
    EXPECT_EQ(Points()[0].x, 0);
    EXPECT_NEAR(Points()[0].y, 0.4, 0.01);

    m_graph.GetElement().Edit([](ZEnvelopeData& data) { data.snapToGridY = true; });
    Drag(m_graph, At(0.5, 0.8), At(2, 0.32) - At(0.5, 0.8));
    // The point cannot pass its right neighbour and stops at x = 1, while 0.32 snaps to the grid
    // line at 0.3. Two points now share this x, and the last one must keep its own y.
    EXPECT_EQ(Points()[1].x, 1);
    EXPECT_EQ(Points()[1].y, 0.3);
    EXPECT_EQ(Points()[2].y, 1);

    DoubleClick(m_graph, At(1, 1));
    // A double click on an end point does not remove it; the one below, on the inner point at the
    // same x, does.
    EXPECT_EQ(Points().size(), 3u);
    DoubleClick(m_graph, At(1, 0.3));
    EXPECT_EQ(Points().size(), 2u);
}

TEST_F(EnvelopeGraphTest, NoFullDiskTakesTheCurveAwayUnasked)
{
    InstallDialogServices();
    Window().windowFlags.autoSaveState = true;
    const platform::testing::FullDisk full(20);
    // The question appears in the middle of QueryClose. Answering no has to keep the window open.
    WillAnswer("lose its settings", false);
    EXPECT_FALSE(Window().QueryClose());
}

TEST_F(EnvelopeGraphTest, ACurveBendsTowardsThePointer)
{
    // The key stays down for both drags.
    KeyDown(ZKey::Control);
    for (const double start : {0, 1}) {
        m_graph.GetEnvelope().ResetToTwoPoints(start, 1 - start);
        // Rising from 0 to 1 the line is at 0.3 for x = 0.3, and falling it is at 0.3 for x = 0.7.
        // Each drag thus begins above the line and goes up, and the middle, 0.5 on a straight
        // line, has to rise in both cases.
        Drag(m_graph, At(0.3 + 0.4 * start, 0.5), {0, -50});
        EXPECT_GT(m_graph.GetEnvelope().Evaluate(0.5), 0.6);
    }
}

TEST_F(EnvelopeGraphTest, DrawingReplacesWhatItPasses)
{
    DoubleClick(m_graph, At(0.4, 0.1));
    // Drawn from right to left, over the point at 0.4, which would pull the curve down to 0.1 if
    // it stayed.
    Drag(m_graph, At(0.8, 0.7), At(0.2, 0.7) - At(0.8, 0.7), ZMouseButton::Middle);
    for (const double x : {0.25, 0.4, 0.75})
        EXPECT_NEAR(m_graph.GetEnvelope().Evaluate(x), 0.7, 0.01);
    // The stroke ends at 0.2, so the first point is not touched.
    EXPECT_EQ(Points().front().y, 0);
}

TEST_F(EnvelopeGraphTest, TheMenuSetsTypeAndModeAndResets)
{
    Choose({1, int32_t(ZEnvelopeCurveType::Saw)});
    EXPECT_EQ(Points()[0].type, ZEnvelopeCurveType::Saw);
    Choose({2, int32_t(ZEnvelopeMode::Bells)});
    EXPECT_EQ(m_graph.GetEnvelope().GetData().mode, ZEnvelopeMode::Bells);
    Choose({0});
    // After the reset the curve is the straight line from 0 to 1 again.
    EXPECT_NEAR(m_graph.GetEnvelope().Evaluate(0.3), 0.3, 1e-9);
}

TEST_F(EnvelopeGraphTest, TheLevelOfAnAudioFileBecomesTheCurve)
{
    // Prepares the answer to the next file dialog: it picks the named file in the test's folder
    // and confirms.
    const auto willOpen = [this](const char* name) {
        WhenModal([=](ZControl& window) {
            auto& dialog = dynamic_cast<ZFileDialog&>(window);
            dialog.SetPath(Path({}));
            dialog.SetFileName(name);
            dialog.EndModal(ZModal_Ok);
        });
    };
    ZAudioSample sample(1, 6400);
    // The negative value shows that the curve takes the level and not the sample itself: -0.5
    // becomes 0.5 in the first half, and the silent rest becomes 0.
    std::fill_n(sample.GetChannel(0), 3200, -0.5f);
    {
        // The inner scope closes the file before the dialog loads it.
        ZFileStream file(Path("half.flac"), ZFileMode::Create);
        sample.SaveFlac(file);
    }
    Write(Path("bad.wav"), "nothing");

    willOpen("bad.wav");
    WillAnswer("Error loading file");
    ZString chosen;
    EXPECT_FALSE(LoadAudioFileDialog(&m_graph, sample, "Load", "Load", &chosen, Path({})));
    // The chosen path is handed back even when loading fails.
    EXPECT_EQ(chosen, Path("bad.wav"));
    willOpen("half.flac");
    Choose({5});
    EXPECT_NEAR(m_graph.GetEnvelope().Evaluate(0.25), 0.5, 1e-3);
    EXPECT_EQ(m_graph.GetEnvelope().Evaluate(0.75), 0);
}

TEST_F(EnvelopeGraphTest, AWindowTakesAPresetInItsOwnRangeAndKeepsTheEnvelopeOutOfItsState)
{
    ZEnvelope cycle;
    cycle.ResetToDefaultCycle();
    ZEnvelopeEditorWindow window(&Window(), "Editor", "Shape", cycle);
    window.Open();
    const int& changes = Count(window.OnChange);
    ZXmlItem state;
    window.SaveWindowState(state);

    ZXmlItem preset;
    // An empty preset is refused and does not count as a change.
    EXPECT_FALSE(window.GetGraph().GetElement().ApplyPreset(preset));
    ASSERT_TRUE(m_graph.GetPresets().CreatePreset(nullptr, "Ramp"));
    // The window's graph finds the preset that the other graph has created, so both use the same
    // presets.
    ASSERT_TRUE(window.GetGraph().GetPresets().StepPreset(1));
    window.LoadWindowState(state);
    // The ramp is at a quarter of its range here. In the window's range of -1..1 that is -1 + 0.25
    // * 2 = -0.5. The state was saved before the preset was taken, so this value also shows that
    // loading it leaves the envelope alone.
    EXPECT_NEAR(cycle.Evaluate(0.25), -0.5, 1e-9);
    EXPECT_EQ(changes, 1);
}

TEST_F(EnvelopeGraphTest, AStateWithOtherRangesIsStretchedToTheAxes)
{
    ZXmlItem state;
    m_graph.SaveWindowState(state);
    // The saved points now belong to a range up to 4. On loading, the last one, at 1, becomes 1 /
    // 4 of the axis, whose own range stays as it was.
    state.GetOrAddSubItem("Element0").SetAttribute("MaxY", 4);
    m_graph.LoadWindowState(state);
    EXPECT_EQ(m_graph.GetEnvelope().GetData().yRange, ZEnvelopeRange());
    EXPECT_EQ(Points().back().y, 0.25);
}

TEST_F(EnvelopeGraphTest, APresetsPictureHasTheColorOfTheCurve)
{
    ZXmlItem preset;
    m_graph.GetElement().SavePreset(preset, {.keepHeader = true});
    ZCaption caption;
    caption.SetPainter(m_graph.GetElement().MakePresetPicture(preset));
    auto& label = Add<ZStatic>("Preset", caption);
    Tick();
    const ZBitmap picture = Picture(label);
    // The pixel with the most green in the whole picture stands for the curve. The end pointer is
    // the row after the last one and is not read.
    const ZColor curve
        = *std::ranges::max_element(picture.GetRow(0), picture.GetRow(picture.GetHeight()), {}, &ZColor::green);
    // The curve is grey.
    EXPECT_GT(curve.green, 100);
    EXPECT_EQ(curve.red, curve.green);
}

TEST_F(EnvelopeGraphTest, TheReadoutCoversTheCurve)
{
    // A level curve along the upper edge passes the corner in which the readout appears. The
    // readout shows only while the pointer is in the plot.
    m_graph.GetEnvelope().ResetToTwoPoints(1, 1);
    MoveTo(m_graph, At(0.9, 0.5));
    EXPECT_EQ(PixelAt(m_graph, At(0, 1) + ZPoint{7, 7}), ZPlainStyle::BarColor);
}

TEST_F(EnvelopeGraphTest, AHandlerMayDeleteTheGraph)
{
    // This pointer becomes null when the graph is deleted. After the press the reference m_graph
    // is dead, and only the pointer may be asked.
    const ZControlPtr graph(&m_graph);
    m_graph.OnChange.AddHandler(this, [this] { delete &m_graph; });
    Press(m_graph, At(0.5, 0.1), ZMouseButton::Middle);
    EXPECT_FALSE(graph);
}

TEST_F(EnvelopeGraphTest, RandomInputKeepsTheEndsAndTheRange)
{
    // The fixed seed repeats the same random numbers in each run, so a failure can be reproduced.
    std::mt19937 random(1);
    const auto pick = [&](int32_t count) { return int32_t(random() % uint32_t(count)); };
    for (int32_t i = 0; i < 150; ++i) {
        m_graph.GetElement().Edit([&](ZEnvelopeData& data) {
            // The counts limit what is tried: modes 0 to 2 and drawing types 0 to 12. Values added
            // to the enumerations beyond these need higher counts.
            data.mode = ZEnvelopeMode(pick(3));
            data.drawingType = ZEnvelopeCurveType(pick(13));
            data.snapToGridX = pick(2);
        });
        // Tenths from 0 to 1 with both ends, so the end points are hit as well.
        const ZPoint at = At(pick(11) / 10.0, pick(11) / 10.0);
        // Two of three rounds on average drag, by up to 300 pixels each way and often out of the
        // plot; the others add or remove points.
        if (pick(3))
            Drag(m_graph, at, {pick(600) - 300, pick(600) - 300}, pick(2) ? ZMouseButton::Left : ZMouseButton::Middle);
        else
            DoubleClick(m_graph, at);
        // Whatever was dragged, drawn or removed, the envelope must still begin at 0 and end at 1.
        // The checks stop the test at the first round that breaks this.
        ASSERT_EQ(Points().front().x, 0);
        ASSERT_EQ(Points().back().x, 1);
        for (const ZEnvelopePoint& point : Points()) {
            ASSERT_TRUE(point.y >= 0 && point.y <= 1);
        }
    }
}

}
