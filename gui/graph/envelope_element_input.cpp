/*
 * Turns mouse input on an envelope graph into edits of the envelope's points. ProcessEvent first
 * refreshes the hovered point, then starts a drag through BeginDrag, and hands later moves of the
 * same touch point to MovePoint, Bend or DrawTo. These work with the drag's start and a copy of a
 * point kept in m_drag, and change the envelope through Edit. ToPixel and ToPoint convert between
 * the envelope's ranges and pixels by the element's mapping. New and moved points keep the list
 * sorted by x, which the binary search in FindPlace needs.
 */
#include "gui/graph/envelope_element.h"
#include "gui/graph/graph_editor.h"
#include <cmath>

namespace {

// Design pixels.
constexpr int32_t HitRadius = 8;
// The horizontal way the pointer must go before the next point is drawn, except at the edges of
// the range.
constexpr int32_t DrawingStep = 6;
// A drag of this length changes a curvature or setting by 1, half of the way from -1 to 1.
constexpr int32_t FullBendDistance = 100;

constexpr double SmoothingPerNotch = 0.05;
// With a point's usual setting of 0 a bell is a needle.
constexpr double NewBellWidth = 0.5;

// The index that a new point at x gets: behind its equals, but between the end points.
size_t FindPlace(const std::vector<ZEnvelopePoint>& points, double x)
{
    // With points at 0, 0.5, 0.5 and 1, a new one at 0.5 gets index 3. One at 1 would get 4 and is
    // held at 3, before the end point.
    const size_t place = size_t(std::ranges::upper_bound(points, x, {}, &ZEnvelopePoint::x) - points.begin());
    return points.size() < 2 ? place : std::clamp<size_t>(place, 1, points.size() - 1);
}

}

std::optional<size_t> ZEnvelopeGraphElement::IfValid(std::optional<size_t> index) const
{
    return index && *index < GetData().points.size() ? index : std::nullopt;
}

ZPointF ZEnvelopeGraphElement::ToPixel(const ZEnvelopePoint& point) const
{
    return {GetMapping().x.ToPixel(point.x), GetMapping().y.ToPixel(point.y)};
}

// The pixel may lie outside the plot: the result is clamped to the ranges.
ZEnvelopePoint ZEnvelopeGraphElement::ToPoint(const ZGraphEditor& graph, ZPointF pixel) const
{
    const auto toValue = [&](ZAxis axis, double at, const ZEnvelopeRange& range, bool snaps) {
        double value = GetMapping()[axis].ToValue(at);
        // The grid counts in 0..1 of the range. In a range of 0 to 200 the value 130 lies at 0.65;
        // with lines at each quarter it snaps to 0.75, which is 150.
        if (snaps)
            value = std::lerp(
                range.minimum, range.maximum, graph.SnapToGrid(axis, (value - range.minimum) / range.GetWidth()));
        return std::clamp(value, range.minimum, range.maximum);
    };
    const ZEnvelopeData& data = GetData();
    ZEnvelopePoint point(toValue(ZAxis::Horizontal, pixel.x, data.xRange, data.snapToGridX),
        toValue(ZAxis::Vertical, pixel.y, data.yRange, data.snapToGridY));
    // New points take the curve type last chosen in the menu.
    point.type = data.drawingType;
    return point;
}

std::optional<size_t> ZEnvelopeGraphElement::FindPointAt(const ZGraphEditor& graph, ZPoint pixel) const
{
    if (GetData().mode == ZEnvelopeMode::Drawing)
        return {};
    const auto& points = GetData().points;
    std::optional<size_t> found;
    // Starts as the hit radius and shrinks to the nearest distance so far. On a tie the later
    // point wins, unless it is the last one.
    double least = graph.ScaleLength(HitRadius);
    for (size_t i = 0; i < points.size(); ++i) {
        const ZPointF at = ToPixel(points[i]);
        const double distance = std::hypot(at.x - pixel.x, at.y - pixel.y);
        // A point that lies on an end point wins, or it could never be moved away again.
        if (distance < least || (distance == least && i + 1 < points.size())) {
            least = distance;
            found = i;
        }
    }
    return found;
}

std::optional<size_t> ZEnvelopeGraphElement::FindSegmentAt(ZPoint pixel) const
{
    const auto& points = GetData().points;
    if (points.size() < 2)
        return {};
    // No curve starts at the last point.
    if (m_hovered)
        return std::min(*m_hovered, points.size() - 2);
    // FindPlace gives 1 to size - 1, the point behind the pixel, so the segment starts one
    // earlier. Pixels beside the curve thus fall to the first or last segment.
    return FindPlace(points, GetMapping().x.ToValue(pixel.x)) - 1;
}

bool ZEnvelopeGraphElement::ProcessEvent(ZGraphEditor& graph, const ZMouseInput& input)
{
    // A second finger neither moves nor ends the drag of the first.
    if (m_drag && input.touchPoint != m_drag->touchPoint)
        return true;
    if (m_drag && input.kind == ZInput::Move) {
        switch (m_drag->kind) {
        case Drag::Kind::Move: MovePoint(graph, input.point); break;
        case Drag::Kind::Bend: Bend(graph, input.point); break;
        case Drag::Kind::Draw: DrawTo(graph, input.point); break;
        }
        return true;
    }
    // Ends the drag but goes on, so that the hovered point is found anew at the place of release.
    if (input.IsRelease() || input.kind == ZInput::Leave)
        m_drag.reset();
    // Other input during a drag, such as the wheel, is swallowed.
    if (m_drag)
        return true;

    const bool isInside = input.kind != ZInput::Leave && graph.GetClientRect().Contains(input.point);
    // Has to precede the switch: the wheel, BeginDrag, FindSegmentAt and AddOrRemovePoint use
    // m_hovered without checking it against the envelope again.
    m_hovered = isInside ? FindPointAt(graph, input.point) : std::nullopt;
    // A point at the plot's edge can be hit from outside the plot, so a hovered point counts there
    // too.
    if (!m_hovered && !(isInside && graph.GetPlotRect().Contains(input.point)))
        return false;
    switch (input.kind) {
    case ZInput::LeftDown:
    case ZInput::MiddleDown: return BeginDrag(graph, input);
    case ZInput::LeftDoubleClick:
        if (GetData().mode == ZEnvelopeMode::Drawing || input.HasCtrl())
            return false;
        AddOrRemovePoint(graph, input.point);
        return true;
    case ZInput::RightUp:
        // Selected before the menu is built, because the menu marks the type of the selected
        // point.
        m_selected = FindSegmentAt(input.point);
        m_menu.Show(graph);
        return true;
    case ZInput::Wheel:
        if (!m_hovered)
            return false;
        // The element may be gone after Edit, so only the return follows.
        Edit([&](ZEnvelopeData& data) {
            double& smoothing = data.points[*m_hovered].smoothing;
            smoothing = std::clamp(smoothing + SmoothingPerNotch * input.GetWheelSteps(), 0.0, 1.0);
        });
        return true;
    default: return false;
    }
}

bool ZEnvelopeGraphElement::BeginDrag(const ZGraphEditor& graph, const ZMouseInput& input)
{
    const bool isBending = input.IsLeftButton() && input.HasCtrl();
    // The middle button draws in each mode, the left one only in Drawing mode and without Ctrl.
    if (!isBending && (!input.IsLeftButton() || GetData().mode == ZEnvelopeMode::Drawing)) {
        // Drawing inserts and erases points, after which the old indices would stand for others.
        m_selected = m_hovered = std::nullopt;
        // The drag starts with the very point that DrawTo is about to compute. Equal x values pass
        // its distance check, so a mere click draws too.
        m_drag = Drag{Drag::Kind::Draw, input.touchPoint, input.point, ToPoint(graph, ZPointF() + input.point)};
        DrawTo(graph, input.point);
        return true;
    }
    m_selected = isBending ? FindSegmentAt(input.point) : m_hovered;
    // The copy of the point lets MovePoint and Bend compute from the whole way since the start.
    // Snapping and clamping therefore don't add up from move to move.
    if (m_selected)
        m_drag = Drag{isBending ? Drag::Kind::Bend : Drag::Kind::Move, input.touchPoint, input.point,
            GetData().points[*m_selected]};
    return m_selected.has_value();
}

void ZEnvelopeGraphElement::MovePoint(const ZGraphEditor& graph, ZPoint pointer)
{
    // Someone else may have removed points during the drag.
    if (!GetSelectedPoint())
        return;
    const size_t index = *m_selected;
    // Moves the point's first position by the pointer's way, so a point that was gripped beside
    // its centre doesn't jump to the pointer.
    const ZEnvelopePoint target = ToPoint(graph, ToPixel(m_drag->point) + (pointer - m_drag->start));
    Edit([&](ZEnvelopeData& data) {
        auto& points = data.points;
        points[index].y = target.y;
        // The end points change only their level. Others stop at their neighbours: between 0.2 and
        // 0.5 a target of 0.7 becomes 0.5.
        if (index > 0 && index + 1 < points.size())
            points[index].x = std::max(points[index - 1].x, std::min(points[index + 1].x, target.x));
    });
}

void ZEnvelopeGraphElement::Bend(const ZGraphEditor& graph, ZPoint pointer)
{
    if (!GetSelectedPoint())
        return;
    const size_t index = *m_selected;
    const ZPoint moved = pointer - m_drag->start;
    const double unit = graph.ScaleLength(FullBendDistance);
    Edit([&](ZEnvelopeData& data) {
        ZEnvelopePoint& point = data.points[index];
        const bool isBell = data.mode == ZEnvelopeMode::Bells;
        // A positive curvature makes a rising curve sag and a falling one bulge; both are to follow the pointer.
        const bool falls = index + 1 < data.points.size() && data.points[index + 1].y < point.y;
        // Pixels count downwards. At a scale of 100 percent, 50 pixels down add 0.5 to a rising
        // curve's curvature and take 0.5 from a falling one's.
        if (!isBell)
            point.curvature = std::clamp(m_drag->point.curvature + (falls ? -moved.y : moved.y) / unit, -1.0, 1.0);
        // Sideways movement sets a bell's width or the setting of a Free curve; the other types
        // keep their setting.
        if (isBell || point.type == ZEnvelopeCurveType::Free)
            point.setting = std::clamp(m_drag->point.setting + moved.x / unit, -1.0, 1.0);
    });
}

// Replaces the points that the pointer has passed since the last one that was drawn.
void ZEnvelopeGraphElement::DrawTo(const ZGraphEditor& graph, ZPoint pointer)
{
    const ZEnvelopePoint next = ToPoint(graph, ZPointF() + pointer);
    const double last = m_drag->point.x;
    // ToPoint clamps to exactly these limits. The edge is exempt from the step, or a last point
    // drawn 3 pixels before it would keep the pointer from setting the end point's level.
    const bool isAtEdge = next.x == GetData().xRange.minimum || next.x == GetData().xRange.maximum;
    if (next.x != last && !isAtEdge
        && std::abs((next.x - last) * GetMapping().x.scale) < graph.ScaleLength(DrawingStep))
        return;
    // Stored before Edit, after which the element may be gone. The change below still needs the
    // former x, which is in last.
    m_drag->point = next;
    Edit([&](ZEnvelopeData& data) {
        // The erasing below leaves out the first and the last point, so both must exist.
        if (data.points.size() < 2)
            data.ResetToTwoPoints(next.y, next.y);
        auto& points = data.points;
        const auto isPassed = [&](const ZEnvelopePoint& point) {
            // The point drawn last is kept, one at the new x is replaced. From 0.2 to 0.5, points
            // at 0.3 and 0.5 go and one at 0.2 stays.
            return point.x == next.x || (point.x > std::min(last, next.x) && point.x < std::max(last, next.x));
        };
        points.erase(std::remove_if(points.begin() + 1, points.end() - 1, isPassed), points.end() - 1);
        // At the ends only the level is taken over, so the end points keep their x.
        if (next.x <= points.front().x)
            points.front().y = next.y;
        else if (next.x >= points.back().x)
            points.back().y = next.y;
        else
            points.insert(points.begin() + FindPlace(points, next.x), next);
    });
}

// The end points stay.
void ZEnvelopeGraphElement::AddOrRemovePoint(const ZGraphEditor& graph, ZPoint pointer)
{
    Edit([&](ZEnvelopeData& data) {
        auto& points = data.points;
        if (!m_hovered) {
            ZEnvelopePoint point = ToPoint(graph, ZPointF() + pointer);
            if (data.mode == ZEnvelopeMode::Bells)
                point.setting = NewBellWidth;
            // Set within the change, as the element may be gone once Edit returns.
            m_selected = m_hovered = FindPlace(points, point.x);
            points.insert(points.begin() + *m_selected, point);
        } else if (*m_hovered > 0 && *m_hovered + 1 < points.size()) {
            points.erase(points.begin() + *m_hovered);
            // Erasing shifts the indices behind the point, so neither may be kept.
            m_selected = m_hovered = std::nullopt;
        }
    });
}

std::optional<ZCursor> ZEnvelopeGraphElement::GetCursor(const ZGraphEditor& graph, ZPoint point) const
{
    // During a drag its kind decides, wherever the pointer is.
    if (m_drag)
        return m_drag->kind == Drag::Kind::Draw ? ZCursor::Pen : ZCursor::Link;
    if (FindPointAt(graph, point))
        return ZCursor::Link;
    if (GetData().mode == ZEnvelopeMode::Drawing && graph.GetPlotRect().Contains(point))
        return ZCursor::Pen;
    return {};
}

std::optional<ZPointF> ZEnvelopeGraphElement::GetReadoutPoint() const
{
    // While a point is moved, ProcessEvent leaves m_hovered alone, so the readout follows the
    // point even where it is snapped or held back. Drawing clears it, and the graph then reads out
    // the pointer.
    const auto index = IfValid(m_hovered);
    return index ? std::optional(ToPixel(GetData().points[*index])) : std::nullopt;
}
