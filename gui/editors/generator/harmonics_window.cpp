/*
 * Edits the settings from which a generator makes its harmonics, and extracts harmonics from a
 * sample file. Knobs write straight into the generator and then run one of two paths: Generate
 * makes the harmonics anew, while Analyse first examines the sample again and generates only if
 * that gave a result. Both end by reporting the change. Refresh brings the controls in line with
 * the generator and, once the window is shown, reads a sample that is still due. What is visible
 * depends on whether there is a sample.
 */
#include "gui/editors/generator/harmonics_window.h"
#include "gui/controls/button.h"
#include "gui/controls/edit.h"
#include "gui/controls/switcher.h"
#include "gui/core/layout.h"
#include "gui/core/windows.h"
#include "gui/describe/named_value.h"
#include "gui/graph/audio_file_dialog.h"
#include "gui/graph/graph_editor.h"

using Setting = ZGeneratorSetting;
constexpr auto Percent = ZNumberSetting::Display::Percent;

// The position mark edits analysis.position in place, and knobs made through m_controls end in
// Generate. AddAnalyzer sets the control pointers that ShowSettings dereferences, so it has to run
// before the first Refresh.
ZHarmonicsGeneratorWindow::ZHarmonicsGeneratorWindow(ZControl& owner, ZSignalGenerator& generator)
    : ZPresetWindow(
          owner, "SignalGenerator_Harmonics_Generator", "Harmonics generator", "ZOscillator_HarmonicGenerator")
    , m_generator(generator)
    , m_controls(generator, [this] { Generate(); })
    , m_positionMark(&generator.analysis.position)
{
    SetHelpText("<name>Harmonics generator</name> is a powerful tool, that can generate various harmonics-based "
                "timbres and even analyze a sample file and extract harmonics from it.");
    AddCloseButton(*this);
    auto& top = GetContent().AddLayout<ZSideLayout>(ZSide::Top);
    AddGenerator(top);
    AddPostProcessor(top);
    AddAnalyzer();

    // Draws all settings anew at full strength and frees the sample. Refresh then hides the
    // controls that need a sample, and Generate makes harmonics to match the new settings.
    GetPresetManager().OnPostProcess.AddHandler(this, [this] {
        m_generator.RandomizeHarmonicsSettings(1);
        m_generator.analysis.sample.Free();
        Refresh();
        Generate();
    });
    // The generator's reset frees the sample, and leaves its path.
    m_generator.analysis.isReloadDue |= !m_generator.analysis.sample.HasData();
    Refresh();
}

void ZHarmonicsGeneratorWindow::AddGenerator(ZLayout& layout)
{
    ZPanel& panel = AddSection(layout, "Generator", "Generator", 4,
        "<name>Generator panel</name> contains parameters of the harmonics generator. They change the timbre by "
        "degrees; only <reference>Random seed</reference> changes its structure completely.");
    panel.layoutRatio.y = 100;
    ZHarmonicSettings& values = m_generator.harmonics;
    m_controls.AddKnobs(panel,
        {
            {"Harmonicity", "Harmonicity", &values.harmonicity, -1, 1, 0.5, Percent, Setting::Harmonicity,
                "<name>Harmonicity</name> controls the ratio between natural harmonics and those which sound "
                "disharmonic (despite the title \"harmonics\"). High values favour the octaves and fifths of the "
                "fundamental, low values the others."},
            {"Slope", "Slope", &values.slope, -1, 1, -0.5, Percent, Setting::Slope,
                "<name>Slope</name> defines the amount of higher harmonics compared to lower ones."},
            {"Fullness", "Fullness", &values.fullness, 0, 1, 0.5, Percent, Setting::Fullness,
                "<name>Fullness</name> controls the number of generated harmonics."},
            {"FundamentalMinimum", "Fundamental", &values.fundamentalMinimum, 0, 1, 0.75, Percent,
                Setting::FundamentalMinimum,
                "<name>Fundamental</name> controls the minimum level of the fundamental (the 1st harmonic)."},
        });
    auto& seed = panel.AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZButton>("NewSeed", "Random seed");
    seed.SetHelpText("<name>Random seed</name> button generates a new series of harmonics. Pressing this button will "
                     "create a whole new timbre.");
    // Only the seed is drawn anew; this handler leaves the knob settings alone.
    seed.OnClick.AddHandler(this, [this] {
        m_generator.DrawNewSeed();
        Generate();
    });
}

// These knobs share m_controls with the generator's, so turning one runs the whole generation
// again rather than a separate pass over the finished harmonics.
void ZHarmonicsGeneratorWindow::AddPostProcessor(ZLayout& layout)
{
    ZPanel& panel = AddSection(layout, "PostProcessor", "Post-processor", 4,
        "<name>Post-processor panel</name> contains parameters of the harmonics post-processor. It works on the mix "
        "of the generator and the sample analyzer.");
    panel.layoutRatio.y = 100;
    ZHarmonicSettings& values = m_generator.harmonics;
    m_controls.AddKnobs(panel,
        {
            {"Sharpen", "Sharpen", &values.sharpen, -1, 1, 0, Percent, Setting::Sharpen,
                "<name>Sharpen</name> is a sort of soft compression/expanding unit."},
            {"Noise", "Noise", &values.noise, 0, 1, 0, Percent, Setting::Noise,
                "<name>Noise</name> defines amount of noise added to the timbre. Noise can make the results dirty "
                "providing much richer timbres."},
            {"Clean", "Clean", &values.clean, 0, 1, 0, Percent, Setting::Clean,
                "<name>Clean</name> controls the threshold of a gate. It basically attenuates or removes harmonics "
                "below this level making the output cleaner."},
            {"Compress", "Compress", &values.compress, 0, 1, 0, Percent, Setting::Compress,
                "<name>Compress</name> reduces the dynamic range of the harmonics by increasing levels of the quiet "
                "ones, but keeping the levels of the loud ones."},
            {"Harmonize", "Harmonize", &values.harmonize, 0, 1, 0, Percent, Setting::Harmonize,
                "<name>Harmonize</name> creates additional higher harmonics from existing ones."},
        });
}

void ZHarmonicsGeneratorWindow::AddAnalyzer()
{
    // Takes the layout that was last added to the content, so adding another one before this call
    // would move the section. As client control the panel then gets the space that is left.
    ZPanel& panel = AddSection(*GetContent().GetLastLayout(), "SampleAnalyzer", "Sample analyzer", 6,
        "<name>Sample analyzer panel</name> contains parameters of the sample analyzer.");
    GetContent().SetClientControl(&panel);
    ZSampleAnalysis& analysis = m_generator.analysis;
    // Uses m_controls, because a new ratio only mixes what is already there and needs no new
    // analysis. The pointer is kept since ShowSettings decides separately whether this knob is
    // visible.
    m_ratioKnob = &m_controls.AddKnob(panel,
        {"SampleRatio", "Sample ratio", &m_generator.harmonics.sampleRatio, 0, 1, 1, Percent, Setting::SampleRatio,
            "<name>Sample ratio</name> controls the ratio between the harmonics generator and the sample analyzer. 0% "
            "disables the analyzer, 100% the generator."});

    // Knobs made through this one run Analyse instead of Generate, as averaging changes what is
    // extracted from the sample.
    const ZSettingControls analysing(m_generator, [this] { Analyse(); });
    // The empty braces stand where other knobs name the setting to report, so this one names none.
    ZControl& averaging = analysing.AddKnob(panel,
        {"SampleAveraging", "Averaging", &analysis.averaging, 1, 256, 1, ZNumberSetting::Display::Factor, {},
            "<name>Averaging</name> controls the number of iterations performed when extracting the sample "
            "harmonics."});
    // The link holds an index of its own and is not bound to the analysis. The handler below
    // copies it into detectionMode and ShowSettings copies it back, so the names have to stand in
    // the order of the ZDetectionMode values.
    auto link = std::make_unique<ZNamedValue>(ZDetectionModeNames, int32_t(ZDetectionMode::AccurateByPitch));
    m_detection = new ZSwitcher(&panel, "DetectionMode", std::move(link));
    AddLabeledControl(panel, "Detection mode", *m_detection);
    m_detection->SetHelpText(
        "<name>Detection mode</name> controls the algorithm used to detect the signal properties. <b>Quick</b> looks "
        "at one block of the sample, <b>Accurate by detection</b> at several, and <b>Accurate by pitch</b> also "
        "refines the result until neighbouring periods match best.");
    m_detection->OnChange.AddHandler(this, [this] {
        m_generator.analysis.detectionMode = ZDetectionMode(m_detection->GetLink()->GetIndex());
        Analyse();
    });

    auto& file = panel.AddLayout<ZSideLayout>(ZSide::Top).Add<ZButton>("File", "Load file");
    file.SetHelpText("<name>Load file</name> button lets you select a sample file to analyse.");
    file.OnClick.AddHandler(this, &ZHarmonicsGeneratorWindow::OnLoadFile);
    m_log = &panel.AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZEdit>("Log", ZString(), false);
    m_log->SetReadOnly(true);

    auto& graphs = panel.AddLayout<ZLineLayout>(ZAxis::Horizontal);
    ZGraphEditor& sample = AddSampleGraph(graphs, "Sample", "Sample", m_sampleImage,
        "<name>Sample graph</name> shows the analyzed sample and contains a position mark which shows the position in "
        "the sample which is analyzed and from which the harmonics are extracted. Drag the line to move it.");
    m_positionMark.color = ZStdColor::Green;
    // Added after the image, which AddSampleGraph has already put into the graph. Moving the mark
    // changes the analysed position, hence the call to Analyse.
    sample.AddElement(m_positionMark);
    m_positionMark.OnChange.AddHandler(this, &ZHarmonicsGeneratorWindow::Analyse);
    ZGraphEditor& period = AddSampleGraph(graphs, "SamplePeriod", "Period", m_periodImage,
        "<name>Period graph</name> shows the image of one period of the analyzed signal.");
    // The ratio knob is left out, because it can stay visible without a sample.
    m_sampleControls = {&averaging, m_detection, m_log, &sample, &period};
}

ZGraphEditor& ZHarmonicsGeneratorWindow::AddSampleGraph(
    ZLayout& layout, const char* name, const char* caption, ZGraphBitmapElement& image, const char* help)
{
    auto& graph = layout.Add<ZGraphEditor>(name);
    graph.SetCaption(caption, ZCaptionType::Small);
    graph.SetHelpText(help);
    graph.minimalClientSize = {250, 150};
    graph.yAxis.SetPercentTicks(-100, 100, 50);
    // Graph positions run from 0 to 1 and amplitudes from -1 to 1: 0.5 is silence, and 0.75
    // becomes 2 * 0.75 - 1 = 0.5, or 50%.
    graph.formatY = [](double y) { return FormatPercent(2 * y - 1); };
    graph.AddElement(image);
    return graph;
}

void ZHarmonicsGeneratorWindow::Generate()
{
    m_generator.GenerateHarmonics();
    ReportChange();
}

// Log and period image are updated in either case, so a failed analysis still shows its message.
// The change is reported even if no harmonics were generated, since the position, averaging or
// mode may have changed.
void ZHarmonicsGeneratorWindow::Analyse()
{
    m_generator.AnalyseSample();
    ShowAnalysis();
    // Where there is no tone, harmonics that have nothing to do with the sample would replace the user's.
    if (m_generator.analysis.isAvailable)
        m_generator.GenerateHarmonics();
    ReportChange();
}

void ZHarmonicsGeneratorWindow::OnLoadFile()
{
    // Loads into a local, so that the current sample and its path stay as they are if the dialog
    // returns false.
    ZAudioSample sample;
    if (!LoadAudioFileDialog(this, sample, "Analyse audio file", "AudioFileAnalysis"))
        return;
    ZSampleAnalysis& analysis = m_generator.analysis;
    // The path has to be read before the move, which leaves sample in an unspecified state.
    analysis.filePath = sample.GetFilePath();
    analysis.sample = std::move(sample);
    // The data is already in memory; with the flag still set, Refresh would read the file again.
    analysis.isReloadDue = false;
    Refresh();
    Generate();
}

void ZHarmonicsGeneratorWindow::SerializePreset(const ZSettingsArchive& archive)
{
    SerializeAllOrNothing(m_generator, &ZSignalGenerator::SerializeHarmonicsGenerator, archive);
}

// This one attribute identifies the settings, so it must remain among those written for the
// harmonics generator.
bool ZHarmonicsGeneratorWindow::HoldsSettings(const ZXmlItem& tree) const
{
    return tree.HasAttribute("Harmonicity");
}

// Generates without reporting a change, unlike Generate.
void ZHarmonicsGeneratorWindow::OnPresetRead()
{
    m_generator.GenerateHarmonics();
}

// Kept apart from ShowSettings so that Analyse can update the results without touching visibility
// or layout.
void ZHarmonicsGeneratorWindow::ShowAnalysis()
{
    m_log->AssignText(m_generator.analysis.message);
    m_periodImage.SetSample(&m_generator.analysis.period);
}

// The first ShowSettings shows the current state before any slow reading. While the window is
// hidden a due reload is left for a later Refresh. After reading, the settings are shown again,
// because visibility depends on whether the sample has data.
void ZHarmonicsGeneratorWindow::Refresh()
{
    ShowSettings();
    if (!m_generator.analysis.isReloadDue || !IsShown())
        return;
    // An hour of MP3 takes many seconds, in which the user is to see the window.
    RepaintWindow();
    // Lives to the end of the method, so it also covers the second ShowSettings.
    const ZWaitCursor cursor;
    m_generator.analysis.ReloadSample();
    ShowSettings();
}

void ZHarmonicsGeneratorWindow::ShowSettings()
{
    // Holds the layout back while several controls change visibility, until the method returns.
    const ZLayoutPause pause(*this);
    const ZSampleAnalysis& analysis = m_generator.analysis;
    // Harmonics from an earlier analysis can be available without the sample itself, and their
    // share can then still be set.
    m_ratioKnob->SetVisible(analysis.sample.HasData() || analysis.isAvailable);
    for (ZControl* control : m_sampleControls)
        control->SetVisible(analysis.sample.HasData());
    m_detection->GetLink()->SetIndex(int32_t(analysis.detectionMode));
    m_sampleImage.SetSample(&analysis.sample);
    ShowAnalysis();
    // Names the base class on purpose: a plain Refresh() would call this window's override, which
    // calls ShowSettings, without end.
    ZPresetWindow::Refresh();
}
