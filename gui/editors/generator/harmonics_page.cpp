/*
 * Lets the user set how many harmonics the wave has and draw their levels and phases as two bar
 * graphs. The controls write straight into the generator, and their handlers then tell the editor
 * to apply or report the change. Both graphs share the generator's view range and have their zoom
 * linked, so they show the same harmonics. Refresh reattaches that range and rebuilds the ticks
 * from the current count.
 */
#include "gui/editors/generator/harmonics_page.h"
#include "foundation/text/format.h"
#include "gui/controls/button.h"
#include "gui/controls/drag_value_control.h"
#include "gui/core/layout.h"
#include "gui/describe/number_link.h"
#include "gui/editors/generator/editor.h"
#include "gui/graph/graph_editor.h"

// The bars borrow the generator's tables and count by reference, so m_generator has to be declared
// before them and the generator has to outlive the page.
ZHarmonicsPage::ZHarmonicsPage(ZControl* parent, ZSignalGeneratorEditor& editor)
    : ZPanel(parent, "ModeHarmonics", false)
    , m_editor(editor)
    , m_generator(editor.GetGenerator())
    , m_levels(m_generator.harmonics.tables.levels, m_generator.harmonicCount)
    , m_phases(m_generator.harmonics.tables.phases, m_generator.harmonicCount)
{
    SetHelpText("<name>Harmonics mode</name> builds the wave from sines at multiples of its frequency. Draw their "
                "levels and phases with the left mouse button, and hold <control>Ctrl</control> to fine-tune one.");
    AddButtons();

    auto& graphs = AddLayout<ZLineLayout>(ZAxis::Vertical);
    ZGraphEditor& levels = AddGraph(graphs, "Magnitudes", "Level", m_levels, ZGeneratorSetting::Magnitudes,
        "<name>Magnitudes graph</name> contains the levels of the individual harmonics. The highlighted bars are "
        "octaves, thus the 1st, 2nd, 4th, 8th harmonic etc.");
    ZGraphEditor& phases = AddGraph(graphs, "Phases", "Phase", m_phases, ZGeneratorSetting::Phases,
        "<name>Phases graph</name> contains the phases of the individual harmonics. The highlighted bars are octaves, "
        "thus the 1st, 2nd, 4th, 8th harmonic etc.");
    // The phase graph's horizontal zoomer serves both graphs, so the one on the level graph is
    // hidden. AddGraph has already applied the flags with it visible, which is why they are
    // applied again.
    phases.LinkZoom(levels, ZAxis::Horizontal);
    phases.LinkZoom(levels, ZAxis::Vertical);
    levels.showsZoomer.x = false;
    levels.ApplyDisplayFlags();
    // Has to follow both AddGraph calls, because it reaches the axes through the graph that each
    // bar element belongs to.
    Refresh();
}

void ZHarmonicsPage::AddButtons()
{
    auto& side = AddLayout<ZSideLayout>(ZSide::Left);
    auto& grid = AddLayout<ZGridLayout>(2);
    auto link = std::make_unique<ZIntegerParameter>(&m_generator.harmonicCount, 1, ZHarmonicTables::Size);
    link->defaultValue = 32;
    auto& count = *new ZValueButton(this, "Harmonics", std::move(link));
    count.layoutBorder.x = 8;
    AddLabeledControl(*this, "Harmonics", count);
    // The link has already stored the new count when this runs. The bars read it by reference, but
    // the ticks are built from it and have to be rebuilt.
    count.OnChange.AddHandler(this, [this] {
        RebuildHarmonicAxis();
        m_editor.ApplyChange();
    });
    auto& presets = grid.Add<ZPanel>("", false);
    presets.layoutRatio.y = 0;
    m_editor.AddPresetsAndRandomizeButtons(presets.AddLayout<ZSideLayout>(ZSide::Top));

    auto& generator = side.Add<ZButton>("Generator", "Generator");
    generator.minimalClientSize.width = 32;
    side.SetSpace(generator, 8);
    generator.SetHelpText("<name>Generator</name> button shows a powerful harmonics generator, which can create "
                          "unlimited number of various timbres and even analyze a sample and extract harmonics from "
                          "it.");
    m_editor.ConnectWindowButton(generator, ZSignalGeneratorEditor::SubWindow::HarmonicsGenerator);

    auto& random = side.Add<ZButton>("Random", ZStdIcon::Randomize);
    random.SetHelpText("<name><img icon=randomize> Randomize</name> button selects random parameters for the harmonics "
                       "generator, so you can use it to get a random sound character instantly. Hold "
                       "<control>Ctrl</control> to slightly modify existing generator settings instead of completely "
                       "changing them.");
    // Ctrl passes a strength of 0.1 instead of 1. The harmonics are generated from the new
    // settings before the change is applied, and the generator window, if there is one, is
    // refreshed because its knobs show those settings.
    random.OnClick.AddHandler(this, [this](ZClickArgs& click) {
        m_generator.RandomizeHarmonicsSettings(click.modifiers & ZModifier::Control ? 0.1 : 1);
        m_generator.GenerateHarmonics();
        if (ZControl* generator = m_editor.GetSubWindow(ZSignalGeneratorEditor::SubWindow::HarmonicsGenerator))
            generator->Refresh();
        m_editor.ApplyChange();
    });
}

ZGraphEditor& ZHarmonicsPage::AddGraph(ZLayout& layout, const char* name, const char* label, ZHarmonicsGraph& bars,
    ZGeneratorSetting setting, const char* help)
{
    auto& graph = layout.Add<ZGraphEditor>(name);
    graph.SetHelpText(help);
    graph.controlType = ZControlType::NoBackground;
    graph.showsZoomer.y = false;
    graph.hasBottomLabels = false;
    graph.ApplyDisplayFlags();
    // Turns a position from 0 to 1 into a harmonic number counted from 1. With 32 harmonics 0.5
    // gives 17, while 1 would give 33 and is clamped to 32. A count of at least 1 keeps the
    // clamp's bounds in order.
    graph.formatX = [this](double x) {
        const int32_t count = std::max(m_generator.harmonicCount, 1);
        return ZFormat("{0}", std::clamp(int32_t(x * count) + 1, 1, count));
    };
    graph.yAxis.SetPercentTicks(0, 100, 25);
    graph.AddElement(bars, true);
    // The bars have already written to the table. An oscillator leaves the rest to the editor;
    // otherwise the settings block is copied and the wave rebuilt here, before the change is
    // reported.
    bars.OnChange.AddHandler(this, [this, setting] {
        m_generator.NotifySettingChange(setting);
        if (m_generator.isOscillator)
            return m_editor.ApplyChange();
        m_generator.CopySettingsBlock();
        m_generator.RebuildWave();
        m_editor.ReportChange();
    });

    auto& side = graph.AddLayout<ZSideLayout>(ZSide::Left);
    auto& text = side.Add<ZStatic>("GraphName");
    text.SetVerticalText(label);
    text.layoutRatio.y = 100;
    graph.MoveLayoutToFront(side);
    return graph;
}

// Ticks run from 0 to the count in steps of one harmonic. With a count of 0 the axes are left
// cleared.
void ZHarmonicsPage::RebuildHarmonicAxis()
{
    for (const ZHarmonicsGraph* bars : {&m_levels, &m_phases}) {
        ZGraphAxis& axis = bars->GetGraph()->xAxis;
        axis.Clear();
        if (m_generator.harmonicCount > 0)
            axis.SetNumberTicks(0, m_generator.harmonicCount, 1);
    }
    Invalidate();
}

void ZHarmonicsPage::Refresh()
{
    for (const ZHarmonicsGraph* bars : {&m_levels, &m_phases})
        bars->GetGraph()->SetView(&m_generator.viewRange);
    RebuildHarmonicAxis();
}
