/*
 * Wraps an envelope element in a ready-made graph, and such a graph in a window of its own.
 * OnChange is handed on from the element to the graph to the window, each time at once and not
 * posted. The ticks of the axes are set once, from the ranges that the envelope has during
 * construction.
 */
#include "gui/graph/envelope_editor.h"
#include "gui/describe/description.h"

static void SetPercentTicks(ZGraphAxis& axis, const ZEnvelopeRange& range)
{
    // The clamp keeps the cast within int32_t, and also the difference below, which is at most
    // 2e8.
    const auto toPercent = [](double value) { return int32_t(std::clamp(value * 100, -1e8, 1e8)); };
    const int32_t minimum = toPercent(range.minimum), maximum = toPercent(range.maximum);
    // The last argument is a tenth of the range, but at least 1: 0 to 1 gives 10, while 0 to 0.05
    // gives 5 / 10 = 0 and so 1.
    axis.SetPercentTicks(minimum, maximum, std::max((maximum - minimum) / 10, 1));
}

ZEnvelopeEditorGraph::ZEnvelopeEditorGraph(ZControl* parent, ZString name, ZEnvelope* envelope, const ZString& caption,
    int32_t minimalSize, bool showPresetName)
    : ZGraphEditor(parent, std::move(name))
{
    if (envelope)
        m_element.SetEnvelope(*envelope);
    else
        GetEnvelope().ResetToTwoPoints(0, 1);
    // Only the window's state saves a curve that belongs to the graph itself.
    stateIsWork = !envelope;
    AddElement(m_element, true);
    m_element.OnChange.AddHandler(this, [this] { OnChange.ExecuteImmediately({this}); });
    SetPercentTicks(xAxis, GetEnvelope().GetData().xRange);
    SetPercentTicks(yAxis, GetEnvelope().GetData().yRange);
    minimalClientSize = {minimalSize, minimalSize};

    m_presets.SetOwner(&m_element, "ZEnvelope", this);
    if (!caption.IsEmpty()) {
        SetCaption(caption, ZCaptionType::Normal);
        m_presets.CreatePresetBar(*this, {.showName = showPresetName, .menuMode = true});
    }
}

ZEnvelopeEditorWindow::ZEnvelopeEditorWindow(ZControl* owner, ZString name, const ZString& caption, ZEnvelope& envelope)
    : ZControl(nullptr, std::move(name), ZControlType::Window)
    , m_graph(new ZEnvelopeEditorGraph(this, "EnvelopeEditorGraph", &envelope, {}, 400))
{
    SetCaptionType(ZCaptionType::Normal);
    MakeTopLevelWindow(owner, caption);
    SetClientControl(m_graph);
    m_graph->SetHelpText("<name>Graph editor</name> lets you edit the envelope graph.");
    // The graph was made with an empty caption and so has no preset row. Its manager puts the row
    // into this window instead.
    m_graph->GetPresets().CreatePresetBar(*this, {.menuMode = true});
    m_graph->OnChange.AddHandler(this, [this] { OnChange.ExecuteImmediately({this}); });
}

void RegisterGraphKeywords()
{
    // The caption isn't empty, so a graph from a description gets the preset row.
    ZGuiTypeRegistry::Get().Register(
        "grapheditor", [](ZControl* parent) { return new ZEnvelopeEditorGraph(parent, "", nullptr, "0"); });
}
