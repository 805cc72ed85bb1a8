/*
 * Tests the generator editor from outside, by clicking, dragging and turning its controls and then
 * comparing settings, pixels or the wavetable with known numbers. A fixture opens the editor in a
 * window and keeps references into its generator, so a test can drive the controls and look at the
 * same settings directly. The wave is copied before and after a step, which shows whether an edit
 * got as far as the sound. Modal dialogs are answered by callbacks that must be registered before
 * the click that opens them. Static switches that a test changes are put back at its end. The last
 * test needs no editor and checks bar graphs alone.
 */
#include "data/tree/xml_item.h"
#include "gui/controls/button.h"
#include "gui/controls/edit.h"
#include "gui/controls/rotator.h"
#include "gui/controls/value_control.h"
#include "gui/core/caption_button.h"
#include "gui/core/global_settings.h"
#include "gui/describe/unit_links.h"
#include "gui/dialogs/dialog_services.h"
#include "gui/dialogs/documentation.h"
#include "gui/dialogs/file_dialog.h"
#include "gui/dialogs/testing/dialog_test.h"
#include "gui/editors/color_editor.h"
#include "gui/editors/generator/custom_shape.h"
#include "gui/editors/generator/editor.h"
#include "gui/editors/generator/steps_window.h"
#include "gui/editors/generator/viewer.h"
#include "gui/style/textured_styles.h"
#include "platform/testing/faults.h"
#include <cmath>
#include <filesystem>
#include <numbers>

namespace {

using SubWindow = ZSignalGeneratorEditor::SubWindow;

// Each name is searched below the control of the name before.
template <class Control = ZControl> Control& At(ZControl& parent, std::initializer_list<const char*> names)
{
    // Naming a panel first picks one of several controls that share a name. A name that isn't
    // found throws with that name as the message, which tells which step of the path failed.
    ZControl* control = &parent;
    for (const char* name : names)
        if (!(control = control->FindControl(name)))
            throw std::logic_error(name);
    // The cast to a reference throws std::bad_cast if the control has another type, so no test
    // goes on with a null pointer.
    return dynamic_cast<Control&>(*control);
}

// Finds the button by the result with which it ends the window, so the tests depend neither on its
// name nor on its text. Only direct children are searched.
ZButton& GetEndButton(const ZControl& window, ZModalResult result)
{
    for (ZControl* child : window.GetChildren())
        if (auto* button = dynamic_cast<ZButton*>(child); button && button->modalValue == result)
            return *button;
    throw std::logic_error("No such button.");
}

// Both run from 0 to 1, y upwards.
ZPoint InPlot(const ZGraphEditor& graph, double x, double y)
{
    // Pixels count downwards, so y runs from the plot's bottom to its top: 0 gives bottom, 1 gives
    // top, and 0.25 a quarter of the way up.
    const ZRect plot = graph.GetPlotRect();
    return {int32_t(std::lround(std::lerp(plot.left, plot.right, x))),
        int32_t(std::lround(std::lerp(plot.bottom, plot.top, y)))};
}

// The editor is a client of the test's window, and the references below lead into it. They are
// valid only as long as the editor lives.
class GeneratorEditor : public DialogTest {
protected:
    // The member initializers run before this body, so the editor is already in the window when
    // Open shows it.
    GeneratorEditor()
        : DialogTest(std::make_shared<ZTexturedStyles>())
    {
        InstallDialogServices();
        Open({900, 500});
    }

    // What an oscillator would play.
    std::vector<float> Wave() const
    {
        // A copy, since the table's entries change with the next edit. The tests rely on 8192
        // entries to a cycle: entry 2048 is a quarter of it, where a sine peaks.
        const float* entries = m_generator.GetWavetable().Entries();
        return {entries, entries + ZWavetable::Size};
    }
    ZControl& OpenWindow(SubWindow kind)
    {
        // This toggles, so the window must be closed before the call; an open one would be closed
        // instead. Its object stays after closing, and the returned reference with it.
        m_editor.ToggleSubWindow(kind);
        Tick();
        return *m_editor.GetSubWindow(kind);
    }
    // By its dial: a click on the text beside it asks for the text entry.
    void Turn(const ZControl& knob, int32_t pixelsUp) { Drag(knob, ZPoint{20, knob.GetHeight() / 2}, {0, -pixelsUp}); }
    void ClickCaptionButton(const ZControl& owner, const char* name)
    {
        // A name that no button has clicks nothing and raises no error, so the caller's next
        // expectation has to notice it.
        for (const auto& button : owner.GetCaptionButtons())
            if (button->name == name)
                Click(*owner.GetStyle().FindCaptionButtonControl(*button));
    }
    // Two partials, the second at half the level of the first.
    static double Partials(double angle) { return 0.5 * std::sin(angle) + 0.25 * std::sin(2 * angle); }
    // A file with that wave at 220 Hz.
    void WillOpen(const ZString& name, double (*wave)(double angle))
    {
        ZAudioSample tone(1, 24000);
        for (int32_t i = 0; i < tone.GetFrameCount(); ++i)
            tone.GetChannel(0)[i] = float(wave(2 * std::numbers::pi * 220 * i / tone.GetRate()));
        // The stream closes at the end of this function, before the dialog opens the file. For the
        // same reason the callback below holds its own copy of the name.
        ZFileStream file(Path(name), ZFileMode::Create);
        tone.SaveFlac(file);
        WhenModal([name](ZControl& window) {
            auto& dialog = dynamic_cast<ZFileDialog&>(window);
            // Folder and name are set separately, and then the dialog is ended as if the user had
            // confirmed it.
            dialog.SetPath(Path({}));
            dialog.SetFileName(name);
            dialog.EndModal(ZModal_Ok);
        });
    }

    // The window owns the editor. The two references below are initialized from this one, so it
    // has to be declared first.
    ZSignalGeneratorEditor& m_editor = AddClient<ZSignalGeneratorEditor>("Editor");
    ZSignalGenerator& m_generator = m_editor.GetGenerator();
    ZShapeSettings& m_settings = m_generator.settings;
};

TEST_F(GeneratorEditor, ButtonsMenuAndKnobChooseTheShape)
{
    // Count gives a reference to a running counter, so the number can be read again after each
    // action without asking anew.
    const int& changes = Count(m_editor.OnChange);
    auto& knob = At<ZValueControl>(m_editor, {"Shape", "Shape"});
    Click(At(m_editor, {"rect"}));
    // One click is one edit: a second OnChange would make a host do its work twice.
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(knob.GetLink()->GetDisplayText(), "Rectangle");
    EXPECT_EQ(Wave()[100], 1);

    RightClick(At(m_editor, {"Viewer"}));
    ClickRow(dynamic_cast<ZPopupMenu&>(*TopWindow()), 13);
    EXPECT_EQ(m_settings.shape, 13);
    // An unchanged sine would have its peak of 1 at this entry, a quarter into the cycle, so 0.5
    // shows that the menu's shape reached the table.
    EXPECT_NEAR(Wave()[2048], 0.5, 1e-3);

    const auto saw = Wave();
    // The shape is a floating-point number, so a short turn downwards leaves 13 and changes the
    // wave.
    Turn(knob, -10);
    EXPECT_LT(m_settings.shape, 13);
    EXPECT_NE(Wave(), saw);
    DoubleClick(knob, ZPoint{22, 22});
    EXPECT_EQ(dynamic_cast<ZPopupMenu&>(*TopWindow()).GetCount(), 16);
}

TEST_F(GeneratorEditor, TheViewerShiftsThePhase)
{
    ZControl& viewer = At(m_editor, {"Viewer"});
    // Dragging by the whole width would be one cycle, so a quarter of the width adds 0.25 to the
    // phase.
    Drag(viewer, {}, {viewer.GetWidth() / 4, 0});
    EXPECT_NEAR(m_settings.phase, 0.25, 0.005);
    // The wave has moved to the right by a quarter, so entry 0 now holds the sine at -0.25 of a
    // cycle, which is -1.
    EXPECT_NEAR(Wave()[0], -1, 1e-3);
    DoubleClick(viewer, ZPoint{10, 10});
    EXPECT_EQ(m_settings.phase, 0);
    // A notch is worth 0.01, so two downwards from 0 give -0.02.
    Wheel(viewer, -2);
    EXPECT_DOUBLE_EQ(m_settings.phase, -0.02);
    // 200 notches would lead to -0.02 + 2 = 1.98; the phase stops at 1.
    Wheel(viewer, 200);
    EXPECT_EQ(m_settings.phase, 1);

    // With Control held, a right click resets the value instead of opening the menu, so the main
    // window must still be on top.
    KeyDown(ZKey::Control);
    RightClick(viewer);
    EXPECT_EQ(m_settings.phase, 0);
    EXPECT_EQ(TopWindow(), &Window());
}

TEST_F(GeneratorEditor, TheViewerMarksThePlayPositionUnlessThatIsSwitchedOff)
{
    ZControl& viewer = At(m_editor, {"Viewer"});
    // The position is laid out with a margin of 5 pixels on both sides. The sine peaks at a
    // quarter of the cycle, so a point near the bottom is clear of the curve there.
    const ZPoint mark{5 + int32_t(std::lround((viewer.GetWidth() - 10) * 0.25)), viewer.GetHeight() - 10};
    const ZColor background = PixelAt(viewer, mark);
    // Only the part after the point counts: two whole cycles and 0.25 are marked at 0.25, where
    // the pixel above was taken.
    m_generator.playPosition = 2.25;
    viewer.Invalidate();
    ZControl& window = OpenWindow(SubWindow::Advanced);
    EXPECT_NE(PixelAt(viewer, mark), background);
    Click(At(window, {"Position"}));
    EXPECT_EQ(PixelAt(viewer, mark), background);
    // The switch is static and would stay off for the tests that follow in this process.
    ZSignalGenerator::showHighlightPosition = true;
}

TEST_F(GeneratorEditor, AViewerShowsAnyOscillatorAndMayLeaveThePhaseAlone)
{
    auto& viewer = At<ZSignalGeneratorViewer>(m_editor, {"Viewer"});
    // These are plain pixel fractions with y downwards, unlike InPlot: 0.25 is the upper half and
    // 0.75 the lower.
    const auto at = [&](double x, double y) { return ZPoint(viewer.GetWidth() * x, viewer.GetHeight() * y); };
    const ZPoint above = at(0.75, 0.25), below = at(0.75, 0.75);
    const ZColor background = PixelAt(viewer, above), wave = PixelAt(viewer, below);
    // If both colors were equal, the comparisons below would prove nothing, so the test ends here
    // in that case.
    ASSERT_NE(background, wave);
    // The sine is negative at 0.75 of the cycle. Flipping the sign from the middle on moves that
    // half above the center line, so the two pixels must swap their colors.
    viewer.oscillatorType = ZOscillatorType::SignFlip;
    viewer.oscillatorParameter = 0.5;
    // Without a phase to edit, the drag, the double click and the wheel below must leave the
    // generator alone, and the cursor must not promise a drag.
    viewer.phase = nullptr;
    viewer.Invalidate();
    Drag(viewer, {}, {50, 0});
    DoubleClick(viewer);
    Wheel(viewer, 1);
    EXPECT_EQ(m_settings.phase, 0);
    EXPECT_EQ(Cursor(), ZCursor::Arrow);
    EXPECT_EQ(PixelAt(viewer, above), wave);
    EXPECT_EQ(PixelAt(viewer, below), background);
}

TEST_F(GeneratorEditor, CurvesThatOtherCodeChangesShowAtOnce)
{
    ZControl& viewer = At(m_editor, {"Viewer"});
    ZShapeData& data = m_generator.shapeData;
    for (ZEnvelope* curve : {&data.envelope, &data.transform, &data.amplitudeTransform}) {
        // Throws away what was painted so far, so that the check after Tick sees only the repaint
        // caused by this curve.
        TakePainted(viewer);
        curve->NotifyChange(this);
        Tick();
        EXPECT_EQ(TakePainted(viewer).Intersected(viewer.GetRect()), viewer.GetRect());
    }
}

TEST_F(GeneratorEditor, AHostsParametersAndTheKnobsFollowEachOther)
{
    using enum ZGeneratorSetting;
    // The host's parameter is bound to the very number that the knob edits. The link therefore has
    // to carry notifications and repaints, not values.
    const struct {
        ZGeneratorSetting setting;
        const char *panel, *name;
        double* value;
    } cases[] = {{Shape, "Shape", "Shape", &m_settings.shape},
        {EnvelopeDepth, "Custom", "CustomShapeDepth", &m_settings.envelopeDepth},
        {StepDepth, "Step", "StepDepth", &m_settings.stepDepth},
        {Smoothness, "Smoothness", "Smooth", &m_settings.smoothness}};
    for (const auto& [setting, panel, name, value] : cases) {
        SCOPED_TRACE(name);
        auto& parameter = Add<ZRotator>("Parameter", std::make_unique<ZPercentParameter>(value, 0, 15));
        m_editor.LinkParameter(setting, parameter);
        Tick();
        auto& knob = At<ZRotator>(m_editor, {panel, name});
        const int& changes = Count(parameter.OnChange);
        Turn(knob, 20);
        EXPECT_GT(changes, 0);
        // Takes the mouse off the knob, so that a repaint for leaving it isn't mistaken for the
        // one that the parameter has to cause.
        MoveTo(m_editor);
        TakePainted(knob);
        parameter.SetNormalizedValue(0.01);
        Tick();
        // The painted area must cover the whole knob; a partly refreshed one would fail.
        EXPECT_EQ(TakePainted(knob).Intersected(knob.GetRect()), knob.GetRect());
    }
    // The shape can also be changed by its buttons, past the knob, and a linked parameter has to
    // hear of that as well.
    const int& changes = Count(At(Window(), {"Parameter"}).OnChange);
    Click(At(m_editor, {"saw"}));
    EXPECT_GT(changes, 0);
}

TEST_F(GeneratorEditor, AnOscillatorHasItsOwnWays)
{
    // Closes the window again after reading the text, because OpenWindow toggles: the next call
    // would otherwise close it and skip the opening that follows the changed flag.
    const auto showShape = [this] {
        auto& window = dynamic_cast<ZOscillatorCustomShape&>(OpenWindow(SubWindow::CustomShape));
        const ZString text = window.GetGraph().formatX(0.5);
        m_editor.ToggleSubWindow(SubWindow::CustomShape);
        return text;
    };
    Click(At<ZButton>(m_editor, {"ModeHarmonics"}));
    const int& requests = Count(m_generator.OnRebuildRequest);
    for (const bool isOscillator : {false, true}) {
        m_generator.isOscillator = isOscillator;
        EXPECT_EQ(showShape(), isOscillator ? "50.0%" : "3.00");
        const auto before = Wave();
        // The counter is a live reference, so its present value is copied for the comparison after
        // the click.
        const int former = requests;
        auto& graph = At<ZGraphEditor>(m_editor, {"Magnitudes"});
        // The two runs click different bars. With the same position, the second click would set a
        // bar to the level it already has, and there might be no edit to report.
        Click(graph, InPlot(graph, isOscillator ? 0.2 : 0.3, 0.8));
        // The host, which does nothing here, is to rebuild the wave.
        EXPECT_EQ(requests > former, isOscillator);
        // Just one of two things happens: a plain generator rebuilds its wave itself, while an
        // oscillator leaves the wave as it was and asks its host.
        EXPECT_EQ(Wave() == before, isOscillator);
    }
}

TEST_F(GeneratorEditor, HarmonicsAreConvertedDrawnTunedAndReset)
{
    const auto& levels = m_generator.harmonics.tables.levels;
    Click(At(m_editor, {"saw"}));
    Click(At(m_editor, {"ConvertToHarmonics"}));
    EXPECT_FALSE(At(m_editor, {"ConvertToHarmonics"}).IsEnabled());
    EXPECT_FALSE(At(m_editor, {"ModeNormal"}).IsVisible());
    // Harmonic n of a saw has the level 1/n, and the index starts at 0, so index 3 is the fourth
    // harmonic with 1/4.
    EXPECT_NEAR(levels[3], 0.25, 1e-3);

    // Two moves cross sixteen bars.
    auto& graph = At<ZGraphEditor>(m_editor, {"Magnitudes"});
    const auto saw = Wave();
    // With 32 bars in view, 8.5/32 is the middle of bar 8, and 23.5/32 that of bar 23.
    const ZPoint start = InPlot(graph, 8.5 / 32, 0.8);
    Drag(graph, start, InPlot(graph, 23.5 / 32, 0.8) - start);
    // The drag must fill the bars between its few mouse positions, but not touch the neighbors:
    // bar 7 keeps 1/8 and bar 24 keeps 1/25.
    for (int32_t i = 7; i <= 24; ++i)
        EXPECT_NEAR(levels[i], i == 7 || i == 24 ? 1.0 / (i + 1) : 0.8, 0.01) << i;
    EXPECT_NE(Wave(), saw);
    // The arrow key has to stay with the graph and not move the focus to the next control.
    PressKey(ZKey::Right);
    EXPECT_TRUE(graph.HasFocus());

    const float drawn = levels[8];
    KeyDown(ZKey::Control);
    // With Control, a pixel is worth 0.001, so 50 pixels up add 0.05. The sideways part must not
    // draw on other bars, which the later check of bar 10 confirms.
    Drag(graph, start, {100, -50});
    EXPECT_NEAR(levels[8], drawn + 0.05, 1e-6);
    RightClick(graph, start);
    EXPECT_EQ(levels[8], 0);
    KeyUp(ZKey::Control);
    // Without Control the same click opens a menu, whose first row clears the bar below the mouse
    // and no other.
    RightClick(graph, InPlot(graph, 9.5 / 32, 0.5));
    ClickRow(dynamic_cast<ZPopupMenu&>(*TopWindow()), 0);
    EXPECT_EQ(levels[9], 0);
    EXPECT_EQ(levels[10], drawn);

    // A view that starts at 0.5 and is 0.25 wide ends at 0.75. It is set on the phases, yet both
    // graphs share it, as the last click shows.
    At<ZGraphEditor>(m_editor, {"Phases"}).GetZoomer(ZAxis::Horizontal).SetView(0, 1, 0.5, 0.25, true);
    EXPECT_EQ(m_generator.viewRange.maxX, 0.75);
    Click(At(m_editor, {"Phases", "ZoomerX", "ZoomLock"}));
    EXPECT_TRUE(m_generator.viewRange.toggleX);
    // The left edge of the magnitudes is now at half of the 32 bars: (0.5 + 0.01 * 0.25) * 32 =
    // 16.08, which is bar 16.
    Click(graph, InPlot(graph, 0.01, 0.3));
    EXPECT_NEAR(levels[16], 0.3, 0.01);
}

TEST_F(GeneratorEditor, AButtonTogglesItsWindow)
{
    ZControl& button = At(m_editor, {"Advanced", "Advanced"});
    Click(button);
    ZControl* window = m_editor.GetSubWindow(SubWindow::Advanced);
    ASSERT_TRUE(window && window->IsShown());
    EXPECT_TRUE(At(*window, {"Transformations"}).IsCollapsed());
    // Closing only hides the window, so the pointer stays valid and the next click must bring back
    // the same object.
    m_editor.ToggleSubWindow(SubWindow::Advanced);
    EXPECT_FALSE(window->IsShown());
    Click(button);
    EXPECT_EQ(TopWindow(), window);

    // No empty room stays around the collapsed panel.
    const int32_t height = window->GetHeight();
    window->SetSize({window->GetWidth(), height + 100});
    window->RequestLayout();
    EXPECT_EQ(window->GetHeight(), height);
}

TEST_F(GeneratorEditor, AdvancedSettingsLoadASampleAndHavePresetsOfTheirOwn)
{
    auto& window = dynamic_cast<ZPresetWindow&>(OpenWindow(SubWindow::Advanced));
    ZControl& depth = At(window, {"Depth"});
    EXPECT_FALSE(depth.IsEnabled());
    // Registered before the click, because the click returns only after the file dialog has ended.
    WillOpen("tone.flac", Partials);
    Click(At(window, {"Load"}));
    EXPECT_TRUE(depth.IsEnabled());

    ZEventArgs reported;
    // Keeps a copy of the last arguments. Value tells the setting, and value2 the harmonic,
    // counted from 0: the control of the third one reports 2.
    m_generator.OnSettingChange.AddHandler(this, [&](ZEventArgs& args) { reported = args; });
    const auto sine = Wave();
    Drag(At<ZValueControl>(window, {"3phase"}), {}, {0, -20});
    EXPECT_EQ(std::pair(ZGeneratorSetting(reported.value), reported.value2),
        std::pair(ZGeneratorSetting::HarmonicPhase, int64_t(2)));
    Turn(At(window, {"Skew"}), 40);
    const auto skewed = Wave();
    EXPECT_NE(skewed, sine);
    ASSERT_TRUE(window.GetPresetManager().CreatePreset(nullptr, "Skewed"));

    Click(At(window, {"Clear"}));
    EXPECT_FALSE(depth.IsEnabled());
    At(window, {"Skew"}).ResetValue();
    Click(At(window, {"Invert"}));
    // At a quarter of the cycle the sine has its peak of 1, which the inversion makes -1. It also
    // shows that the sample and the skew are really gone.
    EXPECT_NEAR(Wave()[2048], -1, 1e-3);
    // The database holds one preset, so the next one is that made above. It brings back skew and
    // sample but leaves the inversion on, hence the negative of the earlier wave.
    ClickCaptionButton(window, "Next");
    EXPECT_TRUE(depth.IsEnabled());
    EXPECT_NEAR(Wave()[1000], -skewed[1000], 1e-5);

    ZControl& post = At(window, {"PostProcessing"});
    // The knob itself may be enabled while its panel is not, so the whole chain of parents is
    // asked.
    EXPECT_FALSE(At(post, {"Offset"}).IsEnabledUpToRoot());
    ClickCaptionButton(post, "Enable");
    Turn(At(post, {"Offset"}), 40);
    const auto clipped = Wave();
    // The comparison can be exact because the shifted wave is cut off at -1. Wrapping, switched on
    // below, folds the excess back in and gives another wave.
    EXPECT_EQ(std::ranges::min(clipped), -1);
    EXPECT_LT(std::ranges::max(clipped), 0.9);
    ClickCaptionButton(post, "Wrap");
    EXPECT_NE(Wave(), clipped);
}

TEST_F(GeneratorEditor, TheHarmonicsGeneratorAnalysesAFile)
{
    Click(At<ZButton>(m_editor, {"ModeHarmonics"}));
    Click(At(m_editor, {"Generator"}));
    ZControl& window = *m_editor.GetSubWindow(SubWindow::HarmonicsGenerator);
    auto& graph = At<ZGraphEditor>(window, {"Sample"});
    EXPECT_FALSE(graph.IsVisible());
    // With all harmonics present, no seed gives a sine.
    m_generator.harmonics.fullness = 1;
    const auto sine = Wave();
    const int64_t seed = m_generator.seed;
    Click(At(window, {"NewSeed"}));
    EXPECT_NE(m_generator.seed, seed);
    const auto seeded = Wave();
    EXPECT_NE(seeded, sine);
    Turn(At(window, {"Slope"}), 100);
    EXPECT_NE(Wave(), seeded);

    WillOpen("tone.flac", Partials);
    Click(At(window, {"File"}));
    const auto getMessage = [&] { return At<ZEdit>(window, {"Log"}).GetText(); };
    // Loading alone analyzes nothing. The message comes with the first drag, which chooses the
    // position in the sample.
    EXPECT_EQ(getMessage(), "");
    const ZString found = "Sample was analyzed successfully. Frequency: 220.0 Hz.";
    Drag(graph, InPlot(graph, 0.2, 0.5), {30, 0});
    EXPECT_EQ(getMessage(), found);
    EXPECT_GT(m_generator.analysis.position, 0.2);
    // Levels are relative to the strongest partial here: 0.25 / 0.5 = 0.5 for the second harmonic.
    EXPECT_NEAR(m_generator.harmonics.tables.levels[1], 0.5, 0.01);
    ZXmlItem preset;
    ASSERT_TRUE(m_editor.SavePreset(preset, {.keepHeader = true}));

    // Without a tone, the drawn harmonics stay.
    const auto tone = Wave();
    WillOpen("silence.flac", [](double) { return 0.0; });
    Click(At(window, {"File"}));
    const int& changes = Count(m_editor.OnChange);
    Drag(graph, InPlot(graph, m_generator.analysis.position, 0.5), {-30, 0});
    // The moved position is an edit by itself and is reported, although no pitch was found and the
    // wave stays the same.
    EXPECT_GT(changes, 0);
    EXPECT_EQ(getMessage(), "No pitch was found at this position of the sample.");
    EXPECT_EQ(Wave(), tone);

    // The window shows the sample that the editor's reset frees.
    m_editor.Reset();
    Tick();
    EXPECT_FALSE(graph.IsVisible());

    // A preset brings its sample back, but nobody reads the file before the window shows it.
    m_editor.ToggleSubWindow(SubWindow::HarmonicsGenerator);
    ASSERT_TRUE(m_editor.ApplyPreset(preset));
    EXPECT_FALSE(m_generator.analysis.sample.HasData());
    OpenWindow(SubWindow::HarmonicsGenerator);
    EXPECT_TRUE(graph.IsVisible());
    EXPECT_EQ(getMessage(), found);
    EXPECT_TRUE(m_generator.analysis.period.HasData());

    // One of the normal mode leaves only the path, from which the window has the sample again.
    ASSERT_TRUE(m_editor.ApplyPreset(ZXmlItem()));
    Tick();
    EXPECT_TRUE(graph.IsVisible());
}

TEST_F(GeneratorEditor, TheHarmonicsGeneratorHasPresetsAndRandomSettings)
{
    Click(At<ZButton>(m_editor, {"ModeHarmonics"}));
    auto& window = dynamic_cast<ZPresetWindow&>(OpenWindow(SubWindow::HarmonicsGenerator));
    Click(At(window, {"NewSeed"}));
    const auto seeded = Wave();
    // As the only preset in this database, it is what Next leads to after the random settings.
    ASSERT_TRUE(window.GetPresetManager().CreatePreset(nullptr, "Seeded"));
    ClickCaptionButton(window, "Random");
    EXPECT_NE(Wave(), seeded);
    ClickCaptionButton(window, "Next");
    EXPECT_EQ(Wave(), seeded);
}

TEST_F(GeneratorEditor, StepsAreDrawnWithAShapeAndCancelled)
{
    // Set directly and not by the knob, so the wave has to be rebuilt by hand before it is copied.
    m_settings.stepDepth = 1;
    m_generator.Apply();
    const auto before = Wave();
    ZStepData& steps = m_generator.shapeData.steps;
    Click(At(m_editor, {"Step", "edit"}));
    ZControl& window = *m_editor.GetSubWindow(SubWindow::Steps);
    auto& graph = At<ZGraphEditor>(window, {"graph"});

    auto& quantization = At<ZValueControl>(window, {"Quantization"});
    EXPECT_EQ(quantization.GetLink()->GetDisplayText(), "Off");
    // Over a range from 1 to 100, 2/99 is 1 + 2 = 3 levels: -1, 0 and 1.
    quantization.SetNormalizedValue(2.0 / 99);
    Click(At(window, {"Type5"}));
    // The middle of step 2 of 8. Height 0.6 stands for 2 * 0.6 - 1 = 0.2, which snaps to 0, and
    // the click also gives the step the chosen shape.
    Click(graph, InPlot(graph, 2.5 / 8, 0.6));
    EXPECT_EQ(m_settings.stepValues[2], 0);
    EXPECT_EQ(steps.types, (decltype(steps.types){0, 0, 5}));
    EXPECT_NE(Wave(), before);

    Click(At(window, {"RandomValues"}));
    // With three levels, a quantized value is a whole number; any other one would have missed the
    // quantization.
    for (const double value : m_settings.stepValues)
        EXPECT_EQ(value, std::round(value));
    Click(At(window, {"RandomShapes"}));
    // Eight steps are in use, so the ninth must keep its shape.
    EXPECT_EQ(steps.types[8], 0);
    At<ZValueControl>(window, {"Count"}).SetNormalizedValue(1);
    ClickCaptionButton(window, "StepBaseLowest");
    EXPECT_FALSE(steps.baseLowest);

    Click(GetEndButton(window, ZModal_Cancel));
    // Cancel takes back the count, the shapes and the base together, and the values too, as the
    // restored wave shows.
    EXPECT_EQ(steps, ZStepData());
    EXPECT_EQ(Wave(), before);

    // Escape closes it, too, and keeps the edits.
    ZControl& again = OpenWindow(SubWindow::Steps);
    Click(At(again, {"RandomShapes"}));
    PressKey(ZKey::Escape);
    EXPECT_FALSE(again.IsShown());
    EXPECT_NE(Wave(), before);
}

TEST_F(GeneratorEditor, AStepPresetIsBroughtIntoRange)
{
    ZControl& window = OpenWindow(SubWindow::Steps);
    ZXmlItem preset;
    // Values out of range are no damage. The count is brought to 32 and the quantization to 100,
    // while shape 37 becomes 0, since 36 is the highest.
    preset.SetAttribute("Count", 1000);
    preset.SetAttribute("Quantization", 1000);
    preset.SetAttribute("Types0", 37);
    preset.SetAttribute("Types1", 36);
    // A step without its value is damage, however. The preset is refused as a whole, and not even
    // its readable part is applied.
    ZXmlItem& item = preset.AddSubItem("Item7");
    WillAnswer("The preset is damaged");
    EXPECT_FALSE(window.ApplyPreset(preset));
    EXPECT_EQ(m_generator.shapeData.steps, ZStepData());

    // A decimal comma is read as well. Steps that the preset doesn't mention get 0.
    item.SetAttribute("value", "0,25");
    ASSERT_TRUE(window.ApplyPreset(preset));
    EXPECT_EQ(m_generator.shapeData.steps, (ZStepData{32, {0, 36}, true, 100}));
    EXPECT_EQ(m_settings.stepValues, (ZShapeSettings::StepValues{0, 0, 0, 0, 0, 0, 0, 0.25}));

    ZXmlItem stored;
    m_settings.stepValues[0] = 0.123456789012;
    window.SavePreset(stored, {.keepHeader = true});
    // Compared exactly: rounding to a float or to a few digits on the way through the text would
    // show here.
    EXPECT_EQ(stored.GetAttribute("Item0").ToDouble(), 0.123456789012);
    EXPECT_TRUE(stored.HasAttribute("Item31"));
}

TEST_F(GeneratorEditor, ADamagedPresetGivesAnErrorAndADamagedStateTheDefaults)
{
    const auto sine = Wave();
    Click(At(m_editor, {"saw"}));
    const ZShapeSettings before = m_settings;
    ZXmlItem state;
    ZXmlItem& damaged = state.AddSubItem("value");
    // Readable settings stand beside the damaged sample. If they were applied while reading, the
    // refused preset would leave them behind, even in the static switch.
    damaged.SetAttribute("Invert", true);
    damaged.SetAttribute("ShowHighlightPosition", false);
    damaged.AddSubItem("Operations").SetAttribute("Skew", 0.5);
    damaged.AddSubItem("CustomSample").SetAttribute("flac", true);
    for (ZControl* owner : {static_cast<ZControl*>(&m_editor), &OpenWindow(SubWindow::Advanced)}) {
        WillAnswer("The preset is damaged");
        EXPECT_FALSE(owner->ApplyPreset(damaged));
        EXPECT_EQ(m_settings, before);
        EXPECT_TRUE(ZSignalGenerator::showHighlightPosition);
    }
    // The two modes are read separately: the damaged one falls back to the defaults, while the
    // other still gets its count of 7.
    state.AddSubItem("OtherMode").SetAttribute("Count", 7);
    m_editor.LoadWindowState(state);
    EXPECT_EQ(Wave(), sine);
    EXPECT_EQ(m_generator.harmonicCount, 7);
}

// "Paste" asks this: another editor's settings would leave nothing but defaults.
TEST_F(GeneratorEditor, EachEditorKnowsItsOwnSettings)
{
    m_settings.phase = 0.5;
    ZColorEditor color(&Window(), "Color");
    ZEnvelopeGraphElement envelope;
    envelope.GetEnvelope().ResetToTwoPoints(0, 1);
    const std::vector<std::pair<const char*, ZPresetObject*>> owners = {{"generator", &m_editor},
        {"advanced", &OpenWindow(SubWindow::Advanced)}, {"harmonics", &OpenWindow(SubWindow::HarmonicsGenerator)},
        {"steps", &OpenWindow(SubWindow::Steps)}, {"color", &color}, {"envelope", &envelope}};
    // Each of the six writers is tried with each of the six readers, so a format that two owners
    // both accept is noticed.
    for (const auto& [writer, source] : owners) {
        ZXmlItem copy;
        source->SavePreset(copy, {.keepHeader = true});
        // The names are compared by address. That works because they come from the same entries of
        // owners as those on the right.
        for (const auto& [reader, owner] : owners) {
            // The advanced settings are a part of the generator's.
            const bool isExpected = source == owner || (writer == owners[0].first && reader == owners[1].first);
            EXPECT_EQ(owner->HoldsSettings(copy), isExpected) << writer << " to " << reader;
        }
    }
}

TEST_F(GeneratorEditor, TheEnvelopeMenusStepSequencerMakesTheCustomShape)
{
    // The hook is static. It is cleared at the end so that later tests don't get this step window.
    ZEnvelopeGraphMenu::askForSteps = AskForSteps;
    m_settings.envelopeDepth = 1;
    // Normalizing would scale the wave, and the levels checked at the end would no longer be those
    // drawn.
    m_generator.normalize = false;
    auto& graph = dynamic_cast<ZOscillatorCustomShape&>(OpenWindow(SubWindow::CustomShape)).GetGraph();
    EXPECT_EQ(graph.formatX(0.5), "3.00");
    const auto chooseFromGraph = [&](int32_t row) {
        RightClick(graph, InPlot(graph, 0.5, 0.1));
        ClickRow(dynamic_cast<ZPopupMenu&>(*TopWindow()), row);
    };
    graph.GetEnvelope().ResetToTwoPoints(0, 0);
    chooseFromGraph(0);
    EXPECT_TRUE(graph.GetEnvelope().IsDefaultCycle());
    for (const ZModalResult result : {ZModal_Cancel, ZModal_Ok}) {
        // Runs inside chooseFromGraph, while the step window is modal, so it must be registered
        // before the row is chosen.
        WhenModal([=, this](ZControl& window) {
            EXPECT_FALSE(window.FindControl("Types"));
            auto& bars = At<ZGraphEditor>(window, {"graph"});
            Click(bars, InPlot(bars, 1.5 / 8, 0.25));
            Click(GetEndButton(window, result));
        });
        chooseFromGraph(5);
        // Eight steps make sixteen points, two for each. After Cancel the curve must still be the
        // former one.
        EXPECT_EQ(graph.GetEnvelope().GetData().points.size() == 16, result == ZModal_Ok);
    }
    // The other steps have the levels that the triangle had.
    EXPECT_NEAR(Wave()[1000], 0.25, 1e-6);
    EXPECT_NEAR(Wave()[1050], -0.5, 0.02);
    EXPECT_NEAR(Wave()[2030], -0.5, 0.02);
    EXPECT_NEAR(Wave()[2070], 0.75, 1e-6);
    ZEnvelopeGraphMenu::askForSteps = nullptr;
}

TEST_F(GeneratorEditor, StateAndPresetsBringTheWaveBack)
{
    ZXmlItem untouched;
    Window().SaveWindowState(untouched);
    EXPECT_TRUE(untouched.FindSubItemDeep("value"));
    EXPECT_FALSE(untouched.FindSubItemDeep("OtherMode"));

    Click(At(m_editor, {"tri"}));
    Turn(At(m_editor, {"StepDepth"}), 60);
    // Without any step depth the comparisons below would pass for a plain triangle, too.
    ASSERT_GT(m_settings.stepDepth, 0);
    const auto stepped = Wave();
    // Switched off.
    m_generator.shapeData.transform.ResetToTwoPoints(1, 0);
    ASSERT_TRUE(m_editor.GetPresetManager().CreatePreset(nullptr, "Stepped"));
    Click(At(m_editor, {"ConvertToHarmonics"}));
    Click(At(m_editor, {"Random"}));
    const auto timbre = Wave();
    ZXmlItem state;
    Window().SaveWindowState(state);

    // Every hundredth entry is compared, with a little tolerance. The assertion leaves only this
    // lambda, and the test goes on.
    const auto expectWave = [this](const std::vector<float>& expected) {
        const auto wave = Wave();
        for (size_t i = 0; i < wave.size(); i += 100)
            ASSERT_NEAR(wave[i], expected[i], 1e-4) << i;
    };
    const ZPresetRef root = m_editor.GetPresetManager().GetDatabase()->GetRoot();
    // The last preset below the root is the one just made. It was saved in the normal mode and has
    // to switch the editor back to it.
    m_editor.GetPresetManager().LoadAsCurrent({root, &*std::prev(root->end())});
    expectWave(stepped);
    EXPECT_EQ(m_generator.currentPreset.name, "Stepped");
    EXPECT_TRUE(At(m_editor, {"ModeNormal"}).IsVisible());
    Window().LoadWindowState(state);
    expectWave(timbre);
    EXPECT_FALSE(At(m_editor, {"ModeNormal"}).IsVisible());
    // The page that wasn't shown is back, too.
    Click(At(m_editor, {"ModeShape"}));
    expectWave(stepped);
    // The transformation was switched off and never heard in the wave, so only this check shows
    // that its curve was saved as well.
    EXPECT_EQ(m_generator.shapeData.transform.GetData().points.front().y, 1);
}

TEST_F(GeneratorEditor, TheStateHasTheOtherModeOnlyIfSomethingWasSetThere)
{
    const auto hasOtherMode = [this] {
        ZXmlItem state;
        Window().SaveWindowState(state);
        return state.FindSubItemDeep("OtherMode") != nullptr;
    };
    // This setting belongs to the mode in use. It must not count as something set in the other
    // one, where all is still at its default.
    m_generator.shapeData.transformEnable = true;
    EXPECT_FALSE(hasOtherMode());
    m_generator.ResetSettings(true);
    m_generator.mode = ZGeneratorMode::Harmonics;
    // The same with the modes exchanged: the harmonics are now the current mode, until the
    // smoothness below gives the normal one something to save.
    m_generator.harmonics.tables.levels[2] = 0.5;
    EXPECT_FALSE(hasOtherMode());
    m_settings.smoothness = 0.5;
    EXPECT_TRUE(hasOtherMode());
}

TEST_F(GeneratorEditor, TheStateHoldsHarmonicsAboveTheChosenNumber)
{
    float& level = m_generator.harmonics.tables.levels[20];
    // In the normal mode the harmonics are saved as the other mode's settings, otherwise as the
    // current ones. Both ways must keep index 20 although only 4 harmonics are in use.
    for (const ZGeneratorMode mode : {ZGeneratorMode::Normal, ZGeneratorMode::Harmonics}) {
        m_generator.mode = mode;
        m_generator.harmonicCount = 4;
        level = 0.5;
        ZXmlItem state;
        Window().SaveWindowState(state);
        // Cleared after saving, so that the level can only come from the state.
        level = 0;
        Window().LoadWindowState(state);
        EXPECT_EQ(level, 0.5) << int32_t(mode);
    }
}

TEST_F(GeneratorEditor, NoFullDiskTakesTheSoundAwayUnasked)
{
    // The layout loads the state.
    Window().windowFlags.autoSaveState = true;
    Window().RequestLayout();
    const platform::testing::FullDisk full(20);
    // Nothing has been changed yet, so nothing would be lost, and the window may close without a
    // question.
    EXPECT_TRUE(Window().QueryClose());
    Click(At(m_editor, {"ConvertToHarmonics"}));
    // The answer no must keep the window open. Only the yes further down lets it close with its
    // settings unsaved.
    WillAnswer("lose its settings", false);
    EXPECT_FALSE(Window().QueryClose());
    WillAnswer("lose its settings");
    EXPECT_TRUE(Window().QueryClose());
}

TEST_F(GeneratorEditor, ADamagedStateIsKeptAndReported)
{
    const ZString path = Window().GetStateFilePath();
    ASSERT_TRUE(Window().SaveStateToFile());
    // One byte less is enough to make the file damaged while nearly all of it remains.
    std::filesystem::resize_file(path.ToUtf8(), std::filesystem::file_size(path.ToUtf8()) - 1);
    // The message has to name the file under which the damaged state is kept, so that the user can
    // find it.
    WillAnswer(path + ".damaged");
    Window().LoadStateFromFile();
    Tick();
    EXPECT_TRUE(ZFile::Exists(path + ".damaged"));
}

TEST_F(GeneratorEditor, TheManualCoversBothPagesAndAllWindows)
{
    // The documentation switch is global: it is on only while the page is written, and off again
    // before the expectations.
    ZGlobalSettings::Get().doc = 1;
    m_editor.SetHelpText("An oscillator.");
    ZFileStream file(WriteDocumentationPage(Window()));
    ZGlobalSettings::Get().doc = 0;
    std::string page(file.GetSize(), 0);
    file.Read(page.data(), std::ssize(page));
    // The texts come from different pages, windows and menus. No window was opened before, so
    // writing the page has to include them by itself.
    for (const char* text : {"Magnitudes graph", "custom shape editor</", "Random shapes", "Post-processing panel",
             "Harmonicity", "Envelope graph menu", "Snap to grid"})
        EXPECT_NE(page.find(text), page.npos) << text;
}

TEST_F(GeneratorEditor, ItsWindowsGoWithTheEditor)
{
    for (int32_t kind = 0; kind < 4; ++kind)
        OpenWindow(SubWindow(kind));
    // From here on the fixture's references lead nowhere and must not be used. The windows have to
    // vanish with the editor, and its parent must forget it.
    delete &m_editor;
    Tick();
    EXPECT_EQ(TopWindow(), &Window());
}

// Four values of its own.
struct Bars : ZBarGraphElement {
    std::array<double, 4> values{0, 1, 0, 1};

    int32_t GetCount() const override { return int32_t(values.size()); }
    double GetValue(int32_t index) const override { return values[index]; }
    void SetValue(int32_t index, float value) override { values[index] = value; }
};

TEST_F(ControlTest, BarsStandOrLieAndGrowFromTheirDefault)
{
    for (const bool isTransposed : {false, true}) {
        SCOPED_TRACE(isTransposed);
        Bars bars;
        bars.isTransposed = isTransposed;
        bars.hasTwoShades = true;
        bars.defaultValue = 0.5;
        auto& graph = Add<ZGraphEditor>("Graph");
        graph.minimalClientSize = {300, 200};
        graph.AddElement(bars);
        Open();
        // Lying bars have their level along x and are counted from the top. Since InPlot's y runs
        // upwards, their position is turned round: 0.1 becomes 0.9.
        const auto at = [&](double position, double level) {
            return isTransposed ? InPlot(graph, level, 1 - position) : InPlot(graph, position, level);
        };
        const auto pixel = [&](double position, double level) { return PixelAt(graph, at(position, level)); };
        // Positions 0.1, 0.4, 0.6 and 0.9 hit bars 0 to 3. From the default of 0.5, values of 0
        // fill the half below and values of 1 the half above, so 0.25 is filled in bars 0 and 2
        // but empty in 1 and 3.
        EXPECT_EQ(pixel(0.1, 0.25), pixel(0.6, 0.25));
        EXPECT_EQ(pixel(0.4, 0.75), pixel(0.9, 0.75));
        EXPECT_EQ(pixel(0.1, 0.75), pixel(0.4, 0.25));
        EXPECT_NE(pixel(0.1, 0.25), pixel(0.4, 0.75));
        EXPECT_NE(pixel(0.1, 0.25), pixel(0.1, 0.75));

        Drag(graph, at(0.1, 0.8), at(0.9, 0.8) - at(0.1, 0.8));
        for (const double value : bars.values)
            EXPECT_NEAR(value, 0.8, 0.01);
        KeyDown(ZKey::Control);
        const double drawn = bars.values[1];
        // 20 pixels towards lower levels, which is left for lying bars and down for standing ones.
        // At 0.001 a pixel this takes away 0.02.
        Drag(graph, at(0.3, 0.8), isTransposed ? ZPoint{-20, 0} : ZPoint{0, 20});
        EXPECT_NEAR(bars.values[1], drawn - 0.02, 1e-6);
        RightClick(graph, at(0.9, 0.8));
        // The reset goes to the element's default of 0.5 and not to 0.
        EXPECT_EQ(bars.values[3], 0.5);
        KeyUp(ZKey::Control);
    }
}

}
