/*
 * Draws an envelope in a graph, and reads and writes it as a preset or as window state. m_envelope
 * points to the envelope in use, whether borrowed or owned, and m_ownEnvelope is set only for an
 * owned one. A preset is applied through Edit, which works on a copy and announces a real
 * difference; LoadState sets the data directly. Both bring a foreign curve in through ReadData and
 * CopyCurve, which fit it to the ranges of the present envelope.
 */
#include "gui/graph/envelope_element.h"
#include "data/tree/settings_archive.h"
#include "gui/controls/control_help.h"
#include "gui/core/caption.h"
#include "gui/core/global_settings.h"
#include "gui/graph/graph_editor.h"
#include "presets/preset_lookup.h"
#include <cmath>

namespace {

// The curve at each column of the area, kept within it.
ZPointFArray TraceCurve(const ZEnvelope& envelope, const ZAxes<ZGraphMapping>& mapping, const ZRect& area)
{
    // One value for each pixel column. A negative width counts as 0 and gives an empty curve.
    std::vector<double> values(size_t(std::max(area.Width(), 0)));
    // Begins at the value of the left column and goes on by the width of one pixel: at a scale of
    // 200 pixels, by 0.005.
    envelope.Fill(values.data(), mapping.x.ToValue(area.left), 1 / mapping.x.scale, int32_t(values.size()));
    ZPointFArray curve;
    // The size of the curve so far is the column's offset. With the limit as its first argument,
    // std::min returns the limit for a NaN, which so lands on the bottom row; std::clamp would let
    // it through.
    for (const double value : values)
        curve.push_back({area.left + double(curve.size()),
            std::max<double>(area.top, std::min<double>(area.bottom, mapping.y.ToPixel(value)))});
    return curve;
}

// Loading needs an element that it may change.
ZEnvelopeData ReadData(ZXmlItem item)
{
    ZEnvelopeData data;
    data.Serialize(ZSettingsArchive::Loading(item));
    return data;
}

// Stretches the points to the target's ranges, which stay.
void CopyCurve(ZEnvelopeData source, ZEnvelopeData& target)
{
    // A value keeps its relative place: 5 in a range from 0 to 10 becomes 0.5 in one from 0 to 1.
    // Equal ranges skip the arithmetic, so such points arrive without rounding. The clamp follows
    // in both cases and moves points outside the range to its nearest limit.
    const auto stretch = [](double& value, const ZEnvelopeRange& from, const ZEnvelopeRange& to) {
        if (from != to)
            value = std::lerp(to.minimum, to.maximum, (value - from.minimum) / from.GetWidth());
        value = std::clamp(value, to.minimum, to.maximum);
    };
    for (ZEnvelopePoint& point : source.points) {
        stretch(point.x, source.xRange, target.xRange);
        stretch(point.y, source.yRange, target.yRange);
    }
    // Only the points and these two settings are taken. Other fields, such as the override units,
    // stay those of the target.
    target.points = std::move(source.points);
    target.mode = source.mode;
    target.drawingType = source.drawingType;
}

// Reads the preset once into an envelope of its own, so that painting needs neither the preset nor
// the element that made the picture.
class PresetPicture : public ZCaptionPainter {
public:
    explicit PresetPicture(const ZXmlItem& preset) { m_envelope.SetData(ReadData(preset)); }

    ZSize Measure(ZDrawerStyle& style) const override { return {style.ScaleX(48), style.ScaleY(16)}; }

    void Paint(ZDrawer& drawer, const ZRect& rect, uint8_t) const override
    {
        const ZRect picture{rect.left, rect.top + 1, rect.right - 1, rect.bottom - 1};
        const ZEnvelopeData& data = m_envelope.GetData();
        // The whole ranges fill the picture, whatever part a graph may be zoomed to. The minimum
        // of y goes to the bottom, since pixel rows grow downwards.
        const ZAxes<ZGraphMapping> mapping{
            ZGraphMapping::Between(data.xRange.minimum, data.xRange.maximum, picture.left, picture.right),
            ZGraphMapping::Between(data.yRange.minimum, data.yRange.maximum, picture.bottom, picture.top)};
        drawer.PaintHorizontalPolyLine(
            TraceCurve(m_envelope, mapping, picture), {drawer.GetStyle()->GetStdColor(ZStdColor::Shape)});
    }

private:
    ZEnvelope m_envelope;
};

}

ZEnvelopeGraphElement::ZEnvelopeGraphElement()
{
    // Gives the element an envelope from the start, as the other methods use m_envelope without a
    // check.
    SetEnvelope(std::make_unique<ZEnvelope>());
}

void ZEnvelopeGraphElement::SetEnvelope(ZEnvelope& borrowed)
{
    // Setting the element's own envelope again has to end here, or the reset below would destroy
    // the envelope just set.
    if (&borrowed == m_envelope)
        return;
    // The handler leaves the old envelope before the reset below may destroy it. An envelope that
    // was borrowed must therefore still exist when another one is set.
    if (m_envelope)
        m_envelope->OnChange.RemoveHandlersOf(*this);
    m_envelope = &borrowed;
    m_ownEnvelope.reset();
    m_envelope->OnChange.AddHandler(this, [this] { NotifyChange(); });
    // Selection, hover and drag belong to points of the old curve and mean nothing in the new one.
    m_selected = m_hovered = std::nullopt;
    m_drag.reset();
    Invalidate();
}

void ZEnvelopeGraphElement::SetEnvelope(std::unique_ptr<ZEnvelope> owned)
{
    SetEnvelope(*owned);
    // Must come last, as the other overload resets m_ownEnvelope.
    m_ownEnvelope = std::move(owned);
}

// Runs the change on a copy, so the envelope goes from one finished state to the next. If the copy
// ends up equal, nothing is set or announced.
void ZEnvelopeGraphElement::Edit(const std::function<void(ZEnvelopeData&)>& change)
{
    ZEnvelopeData data = GetData();
    change(data);
    if (data == GetData())
        return;
    m_envelope->SetData(std::move(data));
    m_envelope->NotifyChange(this);
}

ZGraphDataRange ZEnvelopeGraphElement::GetDataRange() const
{
    const ZEnvelopeData& data = GetData();
    return {data.xRange.minimum, data.xRange.maximum, data.yRange.minimum, data.yRange.maximum};
}

void ZEnvelopeGraphElement::UpdateMapping(ZGraphEditor& graph)
{
    ZGraphElement::UpdateMapping(graph);
    graph.gridCells = {GetData().overrideUnitsX, GetData().overrideUnitsY};
}

void ZEnvelopeGraphElement::Paint(ZGraphEditor& graph, ZDrawer& drawer)
{
    const ZRect plot = graph.GetPlotRect();
    const ZColor ink = GetColor(graph);
    const int32_t lineWidth = graph.ScaleLength(2);
    // Where the curve leaves a zoomed plot, it runs on outside the clip.
    const ZRect reach = ZInsets{0, -4 * lineWidth, 0, -4 * lineWidth}.Shrink(plot);
    if (const ZClipScope clip(drawer, ZInsets{0, -1, 0, -1}.Shrink(plot)); !clip.IsEmpty()) {
        ZColor wash = ink;
        // The line's alpha divided by 5: 255 gives 51. The row of value 0, passed on below, is
        // clamped to the plot, because zooming or a range without 0 can put it outside.
        wash.alpha /= 5;
        PaintFilledCurve(drawer, TraceCurve(*m_envelope, GetMapping(), reach),
            std::clamp(GetMapping().y.ToWholePixel(0), plot.top, plot.bottom), wash, {ink, lineWidth});
    }
    if (GetData().mode == ZEnvelopeMode::Drawing)
        return;
    for (size_t i = 0; i < GetData().points.size(); ++i) {
        const ZEnvelopePoint& point = GetData().points[i];
        const ZPoint center{GetMapping().x.ToWholePixel(point.x), GetMapping().y.ToWholePixel(point.y)};
        // The clip ended with the block above, so each point is tested against the plot here. An
        // empty m_hovered or m_selected equals no index, and then no point is marked.
        if (plot.Contains(center))
            drawer.FillCircle(center, graph.ScaleLength(i == m_hovered ? 5 : 4),
                i == m_selected ? graph.GetStyleColor(ZStdColor::Green) : ink, ZBlendMode::AlphaBlend);
    }
}

void ZEnvelopeGraphElement::WriteHelp(ZXmlItem& item) const
{
    WriteControlHelp(item, "Envelope graph", "Envelope graph lets you shape a curve by its points. ",
        {"<control>Left mouse button</control> selects and moves a point.",
            "<control>Double-click</control> adds a point, or removes the one under the pointer.",
            "<control>Ctrl + left mouse button</control> bends the curve, and changes the width of a bell.",
            "<control>Middle mouse button</control> draws.",
            "<control>Mouse wheel</control> over a point changes its smoothing.",
            "<control>Right mouse button</control> shows the menu."});
}

void ZEnvelopeGraphElement::WriteDocumentation(ZGraphEditor& graph, ZDocumentationWriter& writer)
{
    if (ZGlobalSettings::Get().doc != 2)
        m_menu.Document(graph, writer);
}

bool ZEnvelopeGraphElement::SavePreset(ZXmlItem& preset, const ZPresetRequest& request)
{
    // The element may be gone once the user has entered a name.
    ZEnvelopeData data = GetData();
    if (!SavePresetHeader(preset, request))
        return false;
    data.Serialize(ZSettingsArchive::Storing(preset));
    return true;
}

bool ZEnvelopeGraphElement::ApplyPreset(const ZXmlItem& preset)
{
    if (!HoldsSettings(preset))
        return false;
    // The index belongs to the old points, and the preset may have fewer.
    m_selected.reset();
    Edit([&](ZEnvelopeData& data) { CopyCurve(ReadData(preset), data); });
    return true;
}

bool ZEnvelopeGraphElement::HoldsSettings(const ZXmlItem& tree) const
{
    return tree.HasSubItem("Point") || tree.HasAttribute("ENVPRESET");
}

std::shared_ptr<const ZCaptionPainter> ZEnvelopeGraphElement::MakePresetPicture(const ZXmlItem& preset) const
{
    return std::make_shared<PresetPicture>(ExpandPreset(preset));
}

bool ZEnvelopeGraphElement::SaveState(ZXmlItem& item)
{
    // A borrowed envelope is left to its owner to save, and the result tells that nothing was
    // stored.
    if (m_ownEnvelope)
        m_envelope->Serialize(ZSettingsArchive::Storing(item));
    return m_ownEnvelope != nullptr;
}

void ZEnvelopeGraphElement::LoadState(const ZXmlItem& item)
{
    if (!m_ownEnvelope)
        return;
    // The ranges are the program's, and the axes were made for them.
    ZEnvelopeData data = ReadData(item);
    // Keeps the ranges as stored, which CopyCurve needs to stretch from, while data gets the
    // present ones to stretch to. A point stored at 1 in a range from 0 to 2 lands at 0.5 in one
    // from 0 to 1.
    ZEnvelopeData stored = data;
    data.xRange = GetData().xRange;
    data.yRange = GetData().yRange;
    CopyCurve(std::move(stored), data);
    // Bypasses Edit, so this method doesn't itself call the envelope's NotifyChange for restored
    // data, and has to invalidate on its own.
    m_envelope->SetData(std::move(data));
    Invalidate();
}
