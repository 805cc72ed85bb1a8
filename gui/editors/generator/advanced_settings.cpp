/*
 * Builds a window whose controls are bound by address to the fields of one generator, so that an
 * edit lands there without a copy in between. ReportChange follows each kind of edit, whether it
 * comes from m_controls, a caption button or the sample buttons. Refresh works the other way and
 * brings the enabled states in line with the generator. The Add methods fill the lists that
 * Refresh walks, so they have to run before it.
 */
#include "gui/editors/generator/advanced_settings.h"
#include "foundation/text/format.h"
#include "gui/controls/button.h"
#include "gui/controls/check_box.h"
#include "gui/core/caption_button.h"
#include "gui/core/layout.h"
#include "gui/dialogs/message_box.h"
#include "gui/graph/audio_file_dialog.h"
#include "gui/graph/envelope_editor.h"

using Display = ZNumberSetting::Display;
using Setting = ZGeneratorSetting;

// The generator is held by reference and its fields by address, so it has to outlive the window.
// The callback given to m_controls captures this, which ties the controls to this very object.
ZOscillatorAdvancedSettingsWindow::ZOscillatorAdvancedSettingsWindow(ZControl& owner, ZSignalGenerator& generator)
    : ZPresetWindow(owner, "SignalGenerator_AdvancedSettings", "Advanced settings", "ZOscillator_AdvancedSettings")
    , m_generator(generator)
    , m_controls(generator, [this] { ReportChange(); })
{
    minimalClientSize.width = 300;
    AddCloseButton(*this);

    auto& columns = GetContent().AddLayout<ZSideLayout>(ZSide::Top);
    auto &left = columns.Add<ZPanel>("Left", false), &right = columns.Add<ZPanel>("Right", false);
    left.layoutRatio.y = right.layoutRatio.y = 100;
    AddSwitches(left.AddLayout<ZSideLayout>(ZSide::Top));
    AddCustomSample(left.AddLayout<ZSideLayout>(ZSide::Top));
    AddShape(left.AddLayout<ZSideLayout>(ZSide::Top));
    AddHarmonics(right.AddLayout<ZSideLayout>(ZSide::Top));
    AddPostProcessing(right.AddLayout<ZSideLayout>(ZSide::Top));
    // Takes no layout, because the panel becomes the client control of the content itself instead
    // of a section in one of the two columns.
    AddTransformations();
    // Comes last: without it the depth knob and the clear button would stay enabled for a
    // generator that has no sample.
    Refresh();
}

void ZOscillatorAdvancedSettingsWindow::AddSwitches(ZLayout& layout)
{
    // Invert is the one switch here that names a ZGeneratorSetting; the others are plain flags.
    ZPanel& panel = AddSection(layout, "Settings", "Settings", 2,
        "<name>Settings panel</name> contains some global settings of the oscillator.");
    panel.collapsable = true;
    m_controls.AddCheckBox(panel,
        {"Normalize", "Normalize", &m_generator.normalize,
            "<name>Normalize</name> switch enables normalization to -1..+1. Disable it when the wave is to keep the "
            "levels that you have drawn."});
    m_controls.AddCheckBox(panel,
        {"Invert", "Invert", &m_generator.invert,
            "<name>Invert</name> switch simply inverts the output shape vertically.", Setting::Invert});
    m_controls.AddCheckBox(panel,
        {"Crossfading", "Enable crossfading", &m_generator.interpolateShapeChanges,
            "<name>Enable crossfading</name> enables interpolation between shapes when the shape is changing. It "
            "costs some CPU power, but avoids zipper noise."});
    // Tested once, while the window is built: a window that is kept and reopened neither gains nor
    // loses this box when playPosition changes its sign later. The flag belongs to the class and
    // not to m_generator, so it is shared by all generators.
    if (m_generator.playPosition >= 0)
        m_controls.AddCheckBox(panel,
            {"Position", "Show position", &ZSignalGenerator::showHighlightPosition,
                "<name>Show position</name> makes the editor display a position indicator."});
    m_controls.AddCheckBox(panel,
        {"Interpolate10", "Interpolate between 1 and 0", &m_generator.interpolate10,
            "<name>Interpolate between 1 and 0</name> smoothens the discontinuity between 1 and 0 values, which is "
            "inevitable for shapes such as saw or rect for example. It suits high-frequency oscillators; a "
            "low-frequency oscillator may need the sharp edge."});
}

void ZOscillatorAdvancedSettingsWindow::AddCustomSample(ZLayout& layout)
{
    ZPanel& panel = AddSection(layout, "CustomSample", "Custom sample", 2,
        "<name>Custom sample panel</name> contains parameters of the custom sample that you can load and mix with the "
        "other sources. The whole file becomes one period of the wave, and is stored with limited precision.");
    ZControl& depth = m_controls.AddKnob(panel,
        {"Depth", "Depth", &m_generator.settings.sampleDepth, 0, 1, 0, Display::Percent, Setting::SampleDepth,
            "<name>Depth</name> controls the amount of custom sample mix. At 0% the sample is not used, at 100% it "
            "replaces the other sources."});

    auto& buttons = panel.AddLayout<ZSideLayout>(ZSide::Bottom);
    auto& load = buttons.Add<ZButton>("Load", "Load sample");
    load.SetHelpText("<name>Load sample</name> button displays a file selection window, which lets you select the "
                     "custom sample file.");
    load.OnClick.AddHandler(this, &ZOscillatorAdvancedSettingsWindow::OnLoadSample);
    auto& clear = buttons.Add<ZButton>("Clear", "Clear sample");
    clear.SetHelpText("<name>Clear sample</name> button removes the custom sample if it has been loaded.");
    // The sample has to go first, because Refresh reads hasCustomSample to decide whether the
    // depth knob and this button stay enabled.
    clear.OnClick.AddHandler(this, [this] {
        m_generator.ClearCustomSample();
        Refresh();
        ReportChange();
    });
    // The load button is left out of the group: it has to work while there is no sample yet.
    m_sampleControls = {&depth, &clear};
}

void ZOscillatorAdvancedSettingsWindow::AddShape(ZLayout& layout)
{
    ZPanel& panel = AddSection(layout, "Shape", "Shape", 4,
        "<name>Shape panel</name> contains parameters performing various transformations on the signal shape. "
        "Modulating them needs a lot of CPU power, because the wave is built anew for each change.");
    ZShapeSettings& settings = m_generator.settings;
    // The name "Phase" is used again below to find the knob, so the two strings have to stay the
    // same.
    m_controls.AddKnobs(panel,
        {
            {"Phase", "Phase", &settings.phase, -1, 1, 0, Display::CenteredPhase, Setting::Phase},
            {"Skew", "Skew", &settings.skew, -1, 1, 0, Display::CenteredPercent, Setting::Skew},
            {"FullSkew", "Full skew", &settings.fullSkew, -1, 1, 0, Display::CenteredPercent, Setting::FullSkew},
            {"Halve", "Halve", &settings.halve, -1, 1, 0, Display::CenteredPercent, Setting::Halve},
        });
    // The editor's viewer shifts the phase, too.
    m_generator.OnSettingChange.AddHandler(panel.FindControl("Phase"), &ZControl::Refresh);
}

// The fundamental comes first, then a level and a phase for each added harmonic. Both take the
// loop index as their last value, which tells apart the harmonics that share one
// ZGeneratorSetting.
void ZOscillatorAdvancedSettingsWindow::AddHarmonics(ZLayout& layout)
{
    ZPanel& panel = AddSection(layout, "Harmonics", "Harmonics", 3,
        "<name>Harmonics panel</name> lets you add separate harmonics of the original signal. F is the fundamental; "
        "each further row has a level and a phase.");
    m_controls.AddValueButton(
        panel, {"F", "F", &m_generator.shapeData.fundamental, -1, 1, 1, Display::CenteredPercent});
    // The fundamental has no phase, so the cell where the further rows have theirs is left empty.
    // The cast is unchecked and relies on the panel's last layout being a grid.
    static_cast<ZGridLayout*>(panel.GetLastLayout())->SkipCell();

    ZShapeSettings& settings = m_generator.settings;
    for (int32_t i = 0; i < ZShapeSettings::AddedHarmonicCount; ++i) {
        // A name of one digit and its terminator: i = 0 gives "1", i = 8 gives "9". The digits end
        // there, so more than nine added harmonics would need another way to make the name.
        const char row[] = {char('1' + i), 0};
        m_controls.AddValueButton(panel,
            {row, row, &settings.harmonicLevels[i], -1, 1, 0, Display::CenteredPercent, Setting::HarmonicLevel, "", i});
        // The name counts from 1 like the row, "1phase" for i = 0, while the index that is passed
        // on counts from 0. Without a caption of its own, the phase shares that of the level
        // beside it.
        m_controls.AddValueButton(panel,
            {ZFormat("{0}phase", i + 1), nullptr, &settings.harmonicPhases[i], 0, 1, 0, Display::Phase,
                Setting::HarmonicPhase, "", i});
    }
}

void ZOscillatorAdvancedSettingsWindow::AddPostProcessing(ZLayout& layout)
{
    ZPanel& panel = AddSection(layout, "PostProcessing", "Post-processing", 4,
        "<name>Post-processing panel</name> lets you post-process the shape after all the previous generator items.");
    ZShapeSettings& settings = m_generator.settings;
    m_controls.AddKnobs(panel,
        {
            {"Offset", "Offset", &settings.postAdd, -1, 1, 0, Display::CenteredPercent, Setting::PostAdd},
            {"Scale", "Scale", &settings.postScale, 0, 10, 1, Display::Percent, Setting::PostScale},
        });
    // Caption buttons are not made by m_controls, so its callback doesn't reach them and the
    // change has to be reported from here.
    panel.AddCaptionButton(std::make_unique<ZCaptionButton>("Wrap", "Wrap", &settings.postWrap))
        .OnToggle.AddHandler(this, [this] { ReportChange(); });
    AddEnableSwitch(panel, settings.postEnable);
}

void ZOscillatorAdvancedSettingsWindow::AddTransformations()
{
    auto& panel = *new ZPanel(&GetContent(), "Transformations");
    GetContent().SetClientControl(&panel);
    // GetResizability asks this panel whether it is collapsed. It can cope with null, which the
    // pointer is until this line has run.
    m_transformations = &panel;
    panel.SetCaption("Transformations", ZCaptionType::Normal);
    panel.collapsable = true;

    auto& row = panel.AddLayout<ZLineLayout>(ZAxis::Horizontal);
    // Both graphs are built alike: the envelope is edited in place, m_controls is connected to the
    // graph, and a switch in the caption turns that one transformation on or off.
    const auto addGraph
        = [&](const char* name, const char* caption, ZEnvelope& envelope, bool& isEnabled, const char* help) {
              auto& graph = row.Add<ZEnvelopeEditorGraph>(name, &envelope, caption, 220);
              graph.SetCaptionType(ZCaptionType::Small);
              graph.SetHelpText(help);
              m_controls.Connect(graph);
              AddEnableSwitch(graph, isEnabled);
          };
    ZShapeData& data = m_generator.shapeData;
    addGraph("Transform", "Shape", data.transform, data.transformEnable,
        "<name>Shape transformation graph</name> lets you perform arbitrary modification of the graph shape. The X "
        "axis is the position in the new wave, the Y axis the position in the original one that is taken for it.");
    addGraph("AmplitudeTransform", "Amplitude", data.amplitudeTransform, data.amplitudeTransformEnable,
        "<name>Amplitude transformation graph</name> lets you perform arbitrary modification of the graph amplitude. "
        "The X axis is the original level, the Y axis the new one.");
    // One enabled transformation is enough to keep the panel in its normal size. The choice is
    // made once, for the state that the window is built with.
    if (!data.transformEnable && !data.amplitudeTransformEnable)
        panel.SetSizeMode(ZSizeMode::Alternative);
}

// The address of isEnabled is kept in the switch, so it has to be a field of the generator or
// something else that outlives the control, never a local variable.
void ZOscillatorAdvancedSettingsWindow::AddEnableSwitch(ZControl& control, bool& isEnabled)
{
    auto button = std::make_unique<ZEnableSwitch>("Enable", &isEnabled, &control, ZEnableSwitch::Scope::Children);
    // The plain pointer has to be taken before the move below empties the unique_ptr. The list
    // doesn't own the switches; it serves Refresh alone.
    m_enableSwitches.push_back(button.get());
    control.AddCaptionButton(std::move(button)).OnToggle.AddHandler(this, [this] { ReportChange(); });
}

// Leaving the dialog without a sample, or a failure to set it, ends the method early, with nothing
// refreshed and no change reported. After a success, Refresh enables the depth knob and the clear
// button.
void ZOscillatorAdvancedSettingsWindow::OnLoadSample()
{
    ZAudioSample sample;
    if (!LoadAudioFileDialog(this, sample, "Load a custom sample", "AudioFileAnalysis"))
        return;
    if (!RunOrShowError(this, [&] { m_generator.SetCustomSample(sample); }))
        return;
    Refresh();
    ReportChange();
}

// Only the transformations have a use for more height, and the remembered size may be from when they were open.
ZResizability ZOscillatorAdvancedSettingsWindow::GetResizability() const
{
    // The width can be changed at any time, the height just while the transformations are open.
    return {true, m_transformations && !m_transformations->IsCollapsed()};
}

void ZOscillatorAdvancedSettingsWindow::SerializePreset(const ZSettingsArchive& archive)
{
    // One function of the generator serves both directions: the archive determines whether the
    // settings are stored or loaded.
    SerializeAllOrNothing(m_generator, &ZSignalGenerator::SerializeShapeOperations, archive);
}

bool ZOscillatorAdvancedSettingsWindow::HoldsSettings(const ZXmlItem& tree) const
{
    // Either part is enough: a tree with "CustomSample" but no "Operations" is accepted, too.
    return tree.HasSubItem("Operations") || tree.HasSubItem("CustomSample");
}

// Needed whenever the generator has changed by other means than these controls, such as a loaded
// sample. The editor that opens this window also connects it to the generator's OnRefresh.
void ZOscillatorAdvancedSettingsWindow::Refresh()
{
    m_sampleControls.SetEnabled(m_generator.shapeData.hasCustomSample);
    // The flags behind the switches may have been written directly, without a click, so every
    // switch has to update the control that it governs.
    for (ZEnableSwitch* button : m_enableSwitches)
        button->UpdateTarget();
    ZPresetWindow::Refresh();
}
