/*
 * Shows a stack of borrowed elements over a common grid, with captions, zoomers and a readout. The
 * zoomers hold the visible part of each axis; TakeViewFromZoomers copies it to m_view, from which
 * GetMapping and the elements' mappings follow. Painting runs through the elements from first to
 * last, and mouse input and the cursor from last to first, so that the topmost is asked first. An
 * element and its graph point to each other, and both links are undone when an element is removed
 * or the graph ends.
 */
#include "gui/graph/graph_editor.h"
#include "data/tree/settings_archive.h"
#include "foundation/text/format.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"
#include <cmath>

namespace {

constexpr ZAxis BothAxes[] = {ZAxis::Horizontal, ZAxis::Vertical};
// Pixels around the plot, into which the marks of points at its edge may reach.
constexpr int32_t Rim = 5;

// Saved states are found by index, so the elements must be added in the same order before loading.
ZString GetStateName(size_t elementIndex)
{
    return ZFormat("Element{0}", int32_t(elementIndex));
}

}

ZGraphEditor::ZGraphEditor(ZControl* parent, ZString name)
    : ZControl(parent, std::move(name), ZControlType::Display)
{
    // A graph has no use for keys.
    focusByClickOnly = true;
    auto& layout = AddLayout<ZCornerLayout>();
    for (const ZAxis axis : BothAxes) {
        const bool isX = axis == ZAxis::Horizontal;
        auto* zoomer = new ZZoomer(this, isX ? "ZoomerX" : "ZoomerY", axis, 0, 1, ZZoomer::AllButtons, 1e-8);
        // The zoomers don't save their state, because SaveWindowState stores the view for both.
        zoomer->enableSaveState = false;
        // The view is taken over first, so that the handlers of OnZoom find the new one.
        zoomer->OnChange.AddHandler(this, [this] {
            TakeViewFromZoomers();
            OnZoom.ExecuteImmediately({this});
        });
        layout.AttachControl(*zoomer, isX ? ZCornerLayout::Target::Bottom : ZCornerLayout::Target::Right);
        m_zoomers[axis] = zoomer;
    }
}

ZGraphEditor::~ZGraphEditor()
{
    // The elements are not owned and may live on, so they must not keep a pointer to this graph.
    for (ZGraphElement* element : m_elements)
        element->m_graph = nullptr;
}

void ZGraphEditor::AddElement(ZGraphElement& element, bool takeRange)
{
    // An element is in one graph at a time. Adding it again to the same graph moves it to the top.
    if (element.m_graph)
        element.m_graph->RemoveElement(element);
    // Only the first element's wish counts, as GetReadout takes the data range from m_elements[0].
    if (m_elements.empty())
        m_takesRange = takeRange;
    m_elements.push_back(&element);
    element.m_graph = this;
    // Gives the element a valid mapping before its first paint or mouse event.
    element.UpdateMapping(*this);
    Invalidate();
}

void ZGraphEditor::RemoveElement(ZGraphElement& element)
{
    // An element of another graph is left as it is, with its link intact.
    if (!std::erase(m_elements, &element))
        return;
    element.m_graph = nullptr;
    Invalidate();
}

// --- Layout and view ---

void ZGraphEditor::ApplyDisplayFlags()
{
    // A change of showsZoomer takes effect here, and the plot may change its size with it.
    for (const ZAxis axis : BothAxes)
        m_zoomers[axis]->SetVisible(showsZoomer[axis]);
    RequestLayout();
    UpdateMappings();
}

ZInsets ZGraphEditor::GetAxisMargins() const
{
    if (!hasMarginsWithoutLabels && !hasBottomLabels && !hasLeftLabels && !hasRightLabels)
        return {};
    // The rim is in real pixels, the room for labels in design pixels. At 100 percent a labelled
    // left margin is 5 + 36 = 41 wide.
    const auto margin = [this](bool hasLabels, int32_t room) { return Rim + (hasLabels ? ScaleLength(room) : 0); };
    return {margin(hasLeftLabels, 36), Rim, margin(hasRightLabels, 36), margin(hasBottomLabels, 12)};
}

ZSize ZGraphEditor::GetContentMinimalSize()
{
    // Leaves the plot at least 60 by 30 design pixels beside the margins.
    const ZSize margins = GetAxisMargins().GetSize();
    return {margins.width + ScaleLength(60), margins.height + ScaleLength(30)};
}

void ZGraphEditor::OnPlacementChanged()
{
    // The mappings depend on the plot's rectangle, so they come after the base class has dealt
    // with the new placement.
    ZControl::OnPlacementChanged();
    UpdateMappings();
}

void ZGraphEditor::UpdateMappings()
{
    for (ZGraphElement* element : m_elements)
        element->UpdateMapping(*this);
}

ZGraphMapping ZGraphEditor::GetMapping(ZAxis axis) const
{
    const ZRect plot = GetPlotRect();
    const ZGraphViewRange& view = GetView();
    // The vertical mapping runs from the bottom to the top, as values grow upwards and pixels
    // downwards. Its scale is therefore negative.
    return axis == ZAxis::Horizontal ? ZGraphMapping::Between(view.minX, view.maxX, plot.left, plot.right)
                                     : ZGraphMapping::Between(view.minY, view.maxY, plot.bottom, plot.top);
}

// The vertical zoomer counts from the top, the view from the bottom.
void ZGraphEditor::TakeViewFromZoomers()
{
    const ZZoomer &x = *m_zoomers.x, &y = *m_zoomers.y;
    // A vertical zoomer that starts at 0.1 and spans 0.5 shows the values from 0.4 to 0.9. The
    // limits catch sums that rounding has carried beyond 0 or 1.
    m_view.Set({x.GetStart(), std::min(x.GetStart() + x.GetSpan(), 1.0), std::max(1 - y.GetStart() - y.GetSpan(), 0.0),
        1 - y.GetStart(), x.IsLocked(), y.IsLocked()});
    UpdateMappings();
    Invalidate();
}

void ZGraphEditor::SetView(const ZValueBinding<ZGraphViewRange>& view)
{
    m_view.Assign(view);
    // A copy, since TakeViewFromZoomers, which also runs on a zoomer's change, overwrites m_view.
    const ZGraphViewRange wanted = GetView();
    m_zoomers.x->SetView(0, 1, wanted.minX, wanted.maxX - wanted.minX);
    // The reverse of the flip in TakeViewFromZoomers: the zoomer starts at the view's upper edge.
    m_zoomers.y->SetView(0, 1, 1 - wanted.maxY, wanted.maxY - wanted.minY);
    m_zoomers.x->BindLock(wanted.toggleX);
    m_zoomers.y->BindLock(wanted.toggleY);
    // Reads back what the zoomers now hold, so that the view agrees with them.
    TakeViewFromZoomers();
}

void ZGraphEditor::LinkZoom(ZGraphEditor& other, ZAxis axis)
{
    m_zoomers[axis]->LinkTo(*other.m_zoomers[axis]);
    // Each graph follows the other's zooming. TakeViewFromZoomers doesn't raise OnZoom itself, so
    // the two don't call each other in circles. Linking the second axis as well adds no second
    // handler.
    other.OnZoom.AddHandlerOnce(this, &ZGraphEditor::TakeViewFromZoomers);
    OnZoom.AddHandlerOnce(&other, &ZGraphEditor::TakeViewFromZoomers);
    TakeViewFromZoomers();
}

// --- Grid and readout ---

std::vector<ZGraphAxisTick> ZGraphEditor::GetGridLines(ZAxis axis) const
{
    // A number of cells replaces the axis's ticks as the grid, for painting and for snapping.
    if (gridCells[axis] <= 0)
        return (axis == ZAxis::Horizontal ? xAxis : yAxis).GetTicks();
    std::vector<ZGraphAxisTick> lines;
    // Four cells need five lines, at 0, 0.25, 0.5, 0.75 and 1.
    for (int32_t i = 0; i <= gridCells[axis]; ++i)
        lines.push_back({double(i) / gridCells[axis], {}, 0});
    return lines;
}

double ZGraphEditor::SnapToGrid(ZAxis axis, double position) const
{
    const std::vector<ZGraphAxisTick> lines = GetGridLines(axis);
    // The position is in 0..1 of the whole axis, not of the visible part. Halfway between two
    // lines the one that comes first in the list wins.
    const auto nearest
        = std::ranges::min_element(lines, {}, [=](const auto& line) { return std::abs(line.position - position); });
    // Without lines there is nothing to snap to, and the position stays.
    return nearest == lines.end() ? position : nearest->position;
}

ZString ZGraphEditor::FormatYReadout(double y) const
{
    // A side counts only if its labels are shown and it has a formatter. With both sides the right
    // value follows in brackets.
    const ZString left = hasLeftLabels && formatY ? formatY(y) : ZString();
    if (!hasRightLabels || !formatRightY)
        return left;
    return left.IsEmpty() ? formatRightY(y) : ZFormat("{0} ({1})", left, formatRightY(y));
}

ZString ZGraphEditor::FormatPointReadout(double x, double y) const
{
    return ZFormat("{0}\n{1}", formatX ? formatX(x) : ZString(), FormatYReadout(y));
}

ZString ZGraphEditor::GetReadout() const
{
    std::optional<ZPointF> point;
    // The pointer is the fallback; an element's own point replaces it below.
    if (m_pointer && GetPlotRect().Contains(*m_pointer))
        point = ZPointF() + *m_pointer;
    for (const ZGraphElement* element : m_elements)
        if (const auto own = element->GetReadoutPoint())
            point = own;
    if (!point)
        return {};
    // The default range applies if the first element was added without takeRange.
    const ZGraphDataRange range
        = m_takesRange && !m_elements.empty() ? m_elements[0]->GetDataRange() : ZGraphDataRange();
    // The mapping gives 0..1 of the axis, which is then spread over the data range: 0.25 in a
    // range of 20 to 220 is 70.
    return FormatPointReadout(std::lerp(range.minX, range.maxX, GetMapping(ZAxis::Horizontal).ToValue(point->x)),
        std::lerp(range.minY, range.maxY, GetMapping(ZAxis::Vertical).ToValue(point->y)));
}

// --- Painting ---

ZColor ZGraphEditor::GetTextColor(ZStdMetric alpha) const
{
    ZColor color = GetStyleColor(ZStdColor::Text);
    // The metric scales the text colour's own alpha: 200 with a metric of 128 gives 100. The clamp
    // keeps the result within a byte.
    color.alpha = uint8_t(color.alpha * std::clamp(GetStyle().GetMetric(alpha), 0, 255) / 255);
    return color;
}

void ZGraphEditor::PaintGrid(ZDrawer& drawer, ZAxis axis) const
{
    const ZRect plot = GetPlotRect();
    // Leaves out the plot's outermost pixels, where PaintContent draws the frame; a translucent
    // line there would be blended twice.
    const ZRect inside = ZInsets{1, 1, 1, 1}.Shrink(plot);
    const ZGraphMapping mapping = GetMapping(axis);
    for (const ZGraphAxisTick& tick : GetGridLines(axis)) {
        const int32_t at = mapping.ToWholePixel(tick.position);
        // Equal left and right coordinates make a line one pixel wide, as the edges belong to the
        // rectangle. Ticks outside the visible part end up empty and are skipped.
        const ZRect line = inside.Intersected(
            axis == ZAxis::Horizontal ? ZRect{at, plot.top, at, plot.bottom} : ZRect{plot.left, at, plot.right, at});
        if (!line.IsEmpty())
            drawer.FillRectangle(line,
                GetTextColor(tick.level ? ZStdMetric::GraphGridSmallAlpha : ZStdMetric::GraphGridAlpha),
                ZBlendMode::AlphaBlend);
    }
}

// Where there is no room for all captions, only every second has one, or every third and so on.
void ZGraphEditor::PaintCaptions(ZDrawer& drawer, const ZGraphAxis& axis, ZPlacement side) const
{
    const ZRect plot = GetPlotRect();
    const ZRect& client = GetClientRect();
    const ZFont& small = GetStyle().GetFont(ZStdFont::Small, this, GetDrawFlags());
    const bool isX = side == ZPlace_Bottom;
    const ZGraphMapping mapping = GetMapping(isX ? ZAxis::Horizontal : ZAxis::Vertical);
    const std::vector<ZGraphAxisTick>& ticks = axis.GetTicks();
    // The room one caption needs along the axis: a line's height at the sides, and at the bottom
    // the widest caption with a gap, if that is more.
    int32_t room = small.GetLineHeight();
    for (size_t i = 0; isX && i < ticks.size(); ++i)
        room = std::max(room, small.MeasureText(ticks[i].caption).width + ScaleLength(6));

    // The scale is in pixels for the whole axis and negative for the vertical one. A room of 40 on
    // 400 pixels is a distance of 0.1, which with 16 cells captions every second tick.
    const size_t stride = axis.GetCaptionStride(room / std::abs(mapping.scale));
    ZRect taken;
    for (size_t i = 0; i < ticks.size(); i += stride) {
        const ZGraphAxisTick& tick = ticks[i];
        const int32_t at = mapping.ToWholePixel(tick.position);
        // The stride counts from the first tick of the whole axis, visible or not, so the same
        // captions stay while the view is moved.
        if (tick.caption.IsEmpty() || !plot.Contains(isX ? ZPoint{at, plot.top} : ZPoint{plot.left, at}))
            continue;
        const ZSize size = small.MeasureText(tick.caption);
        ZPoint corner{side == ZPlace_Left ? plot.left - Rim - size.width : plot.right + Rim, at - size.height / 2};
        if (isX)
            corner = {at - size.width / 2, plot.bottom + 3};
        // The right edge is inclusive, hence the 1. The left limit is applied last, so a caption
        // wider than the control keeps its beginning.
        corner.x = std::max(client.left, std::min(corner.x, client.right + 1 - size.width));
        corner.y = std::max(client.top, corner.y);
        const ZRect rect = ZRect::OfSize(size.width, size.height) + corner;
        // The control's edge may have pushed the caption onto its neighbour.
        if (!rect.Intersected(taken).IsEmpty())
            continue;
        drawer.AlignedTextOut(small, rect, tick.caption, ZText_SingleLine, GetTextColor(ZStdMetric::GraphUnitsAlpha),
            ZBlendMode::AlphaBlend);
        // Only drawn captions count; one that was skipped doesn't block the next.
        taken = rect;
    }
}

// In the upper corner that is further from the pointer.
void ZGraphEditor::PaintReadout(ZDrawer& drawer) const
{
    const ZString text = GetReadout();
    if (text.IsEmpty())
        return;
    const ZInsets padding{ScaleLength(8), ScaleLength(4), ScaleLength(8), ScaleLength(4)};
    const ZSize size = GetFont().MeasureText(text), border = padding.GetSize();
    const ZRect area = ZInsets{Rim, Rim, Rim, Rim}.Shrink(GetPlotRect());
    // Starts in the left corner, and stays there if there is no pointer. A pointer in the left
    // half sends it to the right.
    ZRect box = ZRect::OfSize(size.width + border.width, size.height + border.height) + area.TopLeft();
    if (m_pointer && m_pointer->x < (area.left + area.right) / 2)
        box = box + ZPoint{area.right - box.right, 0};
    GetStyle().PaintPart(ZStylePart::Readout, drawer, box, {});
    drawer.AlignedTextOut(
        GetFont(), padding.Shrink(box), text, ZText_HCenter, GetStyleColor(ZStdColor::Text), ZBlendMode::AlphaBlend);
}

void ZGraphEditor::PaintContent(ZDrawer& drawer)
{
    const ZRect plot = GetPlotRect();
    if (plot.IsEmpty())
        return;
    // An element's data may have changed its ranges since the last paint, so the mappings are
    // renewed before anything uses them.
    UpdateMappings();
    for (const ZAxis axis : BothAxes)
        PaintGrid(drawer, axis);
    drawer.Rectangle(plot, GetTextColor(ZStdMetric::PointGraphAxisAlpha), ZBlendMode::AlphaBlend);
    if (hasBottomLabels)
        PaintCaptions(drawer, xAxis, ZPlace_Bottom);
    if (hasLeftLabels)
        PaintCaptions(drawer, yAxis, ZPlace_Left);
    if (hasRightLabels)
        PaintCaptions(drawer, rightAxis, ZPlace_Right);

    // Negative insets widen the plot by the rim, so that marks at its edge are not cut off. The
    // frame and captions are already painted, as they lie partly outside this clip.
    const ZClipScope clip(drawer, ZInsets{-Rim, -Rim, -Rim, -Rim}.Shrink(plot).Intersected(GetClientRect()));
    if (clip.IsEmpty())
        return;
    for (ZGraphElement* element : m_elements)
        element->Paint(*this, drawer);
    // Comes last, to lie on top of the elements.
    PaintReadout(drawer);
}

// --- Input, help and state ---

uint8_t ZGraphEditor::GetDrawFlags() const
{
    // With its children disabled the graph itself is painted as disabled too, and
    // ProcessKeyboardEvent then passes mouse input by the elements.
    return uint8_t(ZControl::GetDrawFlags() & (AreChildrenEnabled() ? 0xFF : ~ZDraw_Enabled));
}

bool ZGraphEditor::ProcessKeyboardEvent(const ZInputEvent& event)
{
    if (!event.IsMouse() || !AreChildrenEnabled())
        return ZControl::ProcessKeyboardEvent(event);
    const ZMouseInput input{event, event.position - GetWindowPosition()};
    // Without a pointer the readout shows only a point that an element reports.
    m_pointer = event.kind == ZInput::Leave ? std::nullopt : std::optional(input.point);
    Invalidate();
    // The elements compare pixels with their data, so their mappings must be current before they
    // see the event.
    UpdateMappings();

    // An element's handler may delete this graph; self then turns empty, and the loop returns
    // without touching a member.
    const ZControlPtr self(this);
    // Handlers may also remove elements, so the index is compared with the size before each use.
    for (size_t i = m_elements.size(); i-- > 0;)
        if (i < m_elements.size() && (m_elements[i]->ProcessEvent(*this, input) || !self))
            return true;
    return ZControl::ProcessKeyboardEvent(event);
}

ZCursor ZGraphEditor::GetCursorAt(ZPoint point)
{
    // The same order as for input, so the cursor is that of the topmost element that has one.
    for (size_t i = m_elements.size(); i-- > 0;)
        if (const auto cursor = m_elements[i]->GetCursor(*this, point))
            return *cursor;
    return ZControl::GetCursorAt(point);
}

void ZGraphEditor::WriteHelpInfo(ZXmlItem& item) const
{
    ZControl::WriteHelpInfo(item);
    for (const ZGraphElement* element : m_elements)
        element->WriteHelp(item);
}

void ZGraphEditor::Reset()
{
    ZControl::Reset();
    // The handlers run after the control's own reset and can build on it.
    OnReset.ExecuteImmediately({this});
}

void ZGraphEditor::DocumentExtras(ZDocumentationWriter& writer)
{
    OnDocument.ExecuteImmediately({{this}, &writer});
    for (ZGraphElement* element : m_elements)
        element->WriteDocumentation(*this, writer);
}

bool ZGraphEditor::SaveWindowState(ZXmlItem& item)
{
    ZControl::SaveWindowState(item);
    ZGraphViewRange(GetView()).Serialize(ZSettingsArchive::Storing(item), "Zoom");
    for (size_t i = 0; i < m_elements.size(); ++i) {
        // The item is made first, as the element writes into it, and removed again if the element
        // has nothing to save. The other elements keep their numbers.
        ZXmlItem& state = item.GetOrAddSubItem(GetStateName(i));
        if (!m_elements[i]->SaveState(state))
            state.Remove();
    }
    return true;
}

void ZGraphEditor::LoadWindowState(const ZXmlItem& item)
{
    ZControl::LoadWindowState(item);
    // The archive gets a copy, as the item itself is const.
    ZXmlItem copy = item;
    ZGraphViewRange view;
    view.Serialize(ZSettingsArchive::Loading(copy), "Zoom");
    // Goes through the zoomers, so they, m_view and the mappings agree before the elements load.
    SetView(view);
    // An element without a stored state is left as it is.
    for (size_t i = 0; i < m_elements.size(); ++i)
        if (const ZXmlItem* state = item.FindSubItem(GetStateName(i)))
            m_elements[i]->LoadState(*state);
}
