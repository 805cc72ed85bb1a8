/*
 * Edits the steps of a generator directly, through references to its step data and values, so
 * there is nothing to apply at the end. Edits in the graph are reported to the host by the graph
 * element; the other changes of steps go through OnStepsChanged, which refreshes, tells the host
 * and reports. Cancel writes back copies taken in the constructor. AskForSteps reuses the window
 * without shapes on a generator of its own, to edit a plain list of numbers.
 */
#include "gui/editors/generator/steps_window.h"
#include "data/tree/settings_archive.h"
#include "foundation/random.h"
#include "foundation/text/format.h"
#include "gui/controls/button.h"
#include "gui/controls/rotator.h"
#include "gui/controls/statics.h"
#include "gui/core/caption_button.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"
#include "gui/describe/number_link.h"
#include "gui/editors/generator/shape_pictures.h"
#include "gui/graph/graph_editor.h"
#include <cmath>

namespace {

constexpr int32_t MinSteps = 2, MaxSteps = ZShapeSettings::MaxSteps, MaxLevels = ZStepData::MaxQuantization;

// The number of levels; a single one is "Off".
class ZQuantizationLink : public ZIntegerParameter {
public:
    explicit ZQuantizationLink(int32_t* levels)
        : ZIntegerParameter(levels, 1, MaxLevels)
    {
        defaultValue = 1;
    }

    ZCharacterFilter GetCharacterFilter() const override { return ZCharacterFilter::Any; }

protected:
    ZString Format(int32_t levels) const override { return levels == 1 ? "Off" : ZIntegerParameter::Format(levels); }
    // Takes back what Format shows, in any case of letters: "Off" is 1, and other text is read as
    // a number.
    std::optional<Number> Parse(const ZString& text) const override
    {
        return EqualNoCaseFolded(text, u"Off") ? 1 : ZIntegerParameter::Parse(text);
    }
};

}

ZRadiRarirari::ZRadiRarirari(ZControl& owner, ZSignalGenerator& generator)
    : ZRadiRarirari(owner, "SignalGenerator_RadiRarirarir", generator, true)
{
    SetHelpText(
        "<name>Signal generator step sequencer editor</name> controls the step sequencer shape. You can have various "
        "numbers of steps each with a different value and shape. Note that for classic rectangular shapes the output "
        "can be very rough, hence it may be worth considering using <reference>Smoothness</reference> parameter to "
        "smooth out the resulting shape. This will use additional CPU power of course, but that should be negligible "
        "unless you modulate any of the signal generator parameters.");
}

ZRadiRarirari::ZRadiRarirari(ZControl& owner, ZString name, ZSignalGenerator& generator, bool withShapes)
    : ZPresetWindow(owner, std::move(name), "Step sequencer", "ZRadiRarirari")
    , m_generator(generator)
    , m_steps(generator.shapeData.steps)
    , m_values(generator.settings.stepValues)
    , m_withShapes(withShapes)
    , m_element(generator, withShapes)
{
    // This changes the generator at once, and before the copies for Cancel are taken: a count of 1
    // becomes 2 and stays 2 after Cancel.
    m_steps.count = std::clamp(m_steps.count, MinSteps, MaxSteps);

    ZPanel& content = GetContent();
    auto& graph = *new ZGraphEditor(&content, "graph");
    content.SetClientControl(&graph);
    graph.AddElement(m_element, true);
    graph.minimalClientSize = {300, 200};
    graph.showsZoomer = {false, false};
    graph.ApplyDisplayFlags();
    // With 8 steps, x = 0.5 gives step 5. The right edge, x = 1, would give 9 and is held at 8.
    graph.formatX
        = [this](double x) { return ZFormat("{0}", std::min(int32_t(x * m_steps.count) + 1, m_steps.count)); };
    m_element.followsZoom = {false, false};
    // The element's SetValue has already told the host which step changed, so reporting is enough
    // here.
    m_element.OnChange.AddHandler(this, [this] { ReportChange(); });

    m_keptSteps = m_steps;
    m_keptValues = m_values;
    AddCancelButton(*this).cancel.OnClick.AddHandler(this, &ZRadiRarirari::PutStepsBack);

    if (withShapes)
        AddTypeButtons();
    // The grid has to be the last layout when the knobs are added, so the type buttons, which
    // bring their own layout, come first. A knob takes two columns: four hold the count and the
    // quantization, two the count alone.
    content.AddLayout<ZGridLayout>(withShapes ? 4 : 2);
    AddRotator(
        content, "Number of steps", "Count", std::make_unique<ZIntegerParameter>(&m_steps.count, MinSteps, MaxSteps))
        .OnChange.AddHandler(this, &ZRadiRarirari::OnStepsChanged);
    if (withShapes)
        AddGeneratorControls();
    // Sets up the axes for the first time, which needs the graph that AddElement has connected to
    // the element.
    Refresh();
}

// The whole step data is put back, quantization and base included, and the host is then told of
// the steps within the restored count.
void ZRadiRarirari::PutStepsBack()
{
    m_steps = m_keptSteps;
    m_values = m_keptValues;
    OnStepsChanged();
}

void ZRadiRarirari::AddTypeButtons()
{
    auto& panel = GetContent().AddLayout<ZSideLayout>(ZSide::Left).Add<ZPanel>("Types");
    ZLayout& top = panel.AddLayout<ZSideLayout>(ZSide::Top);
    ZLayout& grid = panel.AddLayout<ZGridLayout>(4);
    ZControlStyle style = GetDrawerStyle();
    for (int32_t type = 0; type < ZStepShape::TypeCount; ++type) {
        ZCaption icon;
        icon.SetIcon(std::make_shared<const ZBitmap>(DrawStepShapeIcon(style, type)));
        // Type 0 stands alone above the grid; the other types fill its four columns.
        auto& button = (type ? grid : top).Add<ZButton>(ZFormat("Type{0}", type), icon);
        button.switchable = button.unswitchable = true;
        // The buttons share one variable that holds the type of the pressed one. The graph element
        // reads the same variable and gives that type to each step it edits.
        button.BindSwitchVariable(&m_element.selectedType);
        button.SetSwitchedValue(type);
        // A click can also release another button, so the whole panel is redrawn.
        button.OnClick.AddHandler(&panel, &ZControl::Invalidate);
    }
}

void ZRadiRarirari::AddGeneratorControls()
{
    AddCaptionButton(std::make_unique<ZCaptionButton>("StepBaseLowest", "Base on 0%", &m_steps.baseLowest))
        .OnToggle.AddHandler(this, &ZRadiRarirari::OnStepsChanged);
    // The quantization shapes the editing only, not the wave.
    AddRotator(GetContent(), "Quantization", "Quantization", std::make_unique<ZQuantizationLink>(&m_steps.quantization))
        .OnChange.AddHandler(this, &ZRadiRarirari::Refresh);

    auto& row = GetContent().AddLayout<ZSideLayout>(ZSide::Top);
    auto& values = row.Add<ZButton>("RandomValues", ZCaption("Random values", ZStdIcon::Randomize));
    values.SetHelpText("<name><img icon=randomize> Random values</name> button generates random sequence of values, "
                       "but keeps the shape of each step.");
    values.OnClick.AddHandler(this, &ZRadiRarirari::OnRandomValues);
    auto& shapes = row.Add<ZButton>("RandomShapes", ZCaption("Random shapes", ZStdIcon::Randomize));
    shapes.SetHelpText("<name><img icon=randomize> Random shapes</name> button generates random sequence of shapes, "
                       "but keeps the values of each step.");
    shapes.OnClick.AddHandler(this, &ZRadiRarirari::OnRandomShapes);
}

void ZRadiRarirari::OnRandomValues()
{
    // Five levels make the highest 4: a share of 0.3 gives round(1.2) = 1, then 1/4, and the value
    // -0.5. With a single level the share is used unrounded, which also avoids dividing by 0.
    const int32_t highestLevel = m_steps.quantization - 1;
    for (double& value : std::span(m_values).first(m_steps.count)) {
        const double share = ZRandomState::Shared().NextFraction();
        value = float(2 * (highestLevel > 0 ? std::round(share * highestLevel) / highestLevel : share) - 1);
    }
    OnStepsChanged();
}

void ZRadiRarirari::OnRandomShapes()
{
    // Steps beyond the count keep their types, and show them again when the count is raised.
    for (int32_t& type : std::span(m_steps.types).first(m_steps.count))
        type = int32_t(ZRandomState::Shared().Next() % ZStepShape::TypeCount);
    OnStepsChanged();
}

// The report comes last, since the window may be gone after it. Callers must not touch members
// afterwards either.
void ZRadiRarirari::OnStepsChanged()
{
    Refresh();
    NotifyHost();
    ReportChange();
}

// Also runs after a preset was loaded, when any step may be different. Steps beyond the count are
// not reported.
void ZRadiRarirari::NotifyHost()
{
    for (int32_t i = 0; i < m_steps.count; ++i) {
        m_generator.NotifySettingChange(ZGeneratorSetting::StepValue, i);
        m_generator.NotifySettingChange(ZGeneratorSetting::StepType, i);
    }
}

void ZRadiRarirari::Refresh()
{
    ZGraphEditor& graph = *m_element.GetGraph();
    // The axis ends one past the count because each step takes the space up to the next tick: 8
    // steps run from 1 to 9.
    graph.xAxis.SetIntegerTicks(1, m_steps.count + 1);
    // Without shapes there is no control for the quantization, so the stored one is ignored and
    // editing stays free.
    m_element.quantization = m_withShapes ? m_steps.quantization : 1;
    const int32_t lowest = m_withShapes && m_steps.baseLowest ? 0 : -1;
    // Quantized values are labelled by level, so 5 levels read 0 to 4; otherwise the axis shows
    // percent.
    if (m_element.quantization > 1)
        graph.yAxis.SetNumberTicks(0, m_element.quantization - 1, 1);
    else
        graph.yAxis.SetPercentTicks(100 * lowest, 100, 20);
    // A height of 0.25 reads -50% when the base is -1 and 25% when it is 0. Here the switch
    // changes labels only; the stored values are left alone.
    graph.formatY = [lowest](double y) { return FormatPercent(std::lerp(lowest, 1, y)); };
    // The base class refreshes the controls, so it runs after the axes and the element are up to
    // date.
    ZPresetWindow::Refresh();
}

void ZRadiRarirari::SerializePreset(const ZSettingsArchive& archive)
{
    SerializeAllOrNothing(m_generator, &ZSignalGenerator::SerializeStepSequence, archive);
    // The envelope's steps have no such switch, and leave the generator's alone.
    if (archive.IsStoring() && !m_withShapes)
        archive.GetElement().RemoveAttribute("BaseLowest");
}

// One Item0, as an attribute or as a sub-item, is enough. Its content is not looked at, so damage
// shows up only when the preset is loaded.
bool ZRadiRarirari::HoldsSettings(const ZXmlItem& tree) const
{
    return tree.HasAttribute("Item0") || tree.HasSubItem("Item0");
}

std::optional<std::vector<double>> AskForSteps(ZControl& owner, std::span<const double> values)
{
    // The window edits in place, so it gets a separate generator and the caller's values stay as
    // they are.
    const auto generator = std::make_unique<ZSignalGenerator>();
    // As a reference it follows the user's changes, so the result can be longer or shorter than
    // the input.
    int32_t& count = generator->shapeData.steps.count;
    ZShapeSettings::StepValues& edited = generator->settings.stepValues;
    count = int32_t(std::min<size_t>(values.size(), MaxSteps));
    // The zeros fill in for missing steps: a single value of 0.5 comes up as two steps, 0.5 and 0,
    // because the window raises the count to 2.
    edited = {};
    std::ranges::copy(values.first(count), edited.begin());
    // The edits are in the generator however the window was closed; without "Ok" they are dropped
    // along with it.
    if (ZRadiRarirari(owner, "EnvelopeRadiRarirarirEditor", *generator, false).ShowModal() != ZModal_Ok)
        return {};
    return std::vector(edited.begin(), edited.begin() + count);
}
