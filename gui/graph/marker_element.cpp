/*
 * Draws a vertical line at a bound position and lets the pointer drag it: a press close to the
 * line stores a grip, moves write the clamped position back, and a release or leave drops the
 * grip.
 */
#include "gui/graph/marker_element.h"
#include "gui/graph/graph_editor.h"
#include <cmath>

void ZGraphMarkerElement::Paint(ZGraphEditor& graph, ZDrawer& drawer)
{
    const ZRect plot = graph.GetPlotRect();
    const int32_t x = GetMapping().x.ToWholePixel(position.Get());
    if (plot.Contains({x, plot.top}))
        drawer.FillRectangle(
            {x, plot.top, x + graph.ScaleLength(2) - 1, plot.bottom}, GetColor(graph), ZBlendMode::AlphaBlend);
}

bool ZGraphMarkerElement::IsAt(const ZGraphEditor& graph, ZPoint point) const
{
    return graph.GetPlotRect().Contains(point)
        && std::abs(GetMapping().x.ToPixel(position.Get()) - point.x) <= graph.ScaleLength(6);
}

bool ZGraphMarkerElement::ProcessEvent(ZGraphEditor& graph, const ZMouseInput& input)
{
    if (input.kind == ZInput::LeftDown && IsAt(graph, input.point)) {
        // Keeping the offset stops the line from jumping to the pointer: pressed at 103 with the
        // line at 100, the grip is -3, and a move to 110 puts the line at 107.
        m_grip = GetMapping().x.ToPixel(position.Get()) - input.point.x;
        return true;
    }
    if (input.IsRelease() || input.kind == ZInput::Leave)
        m_grip.reset();
    if (input.kind != ZInput::Move || !m_grip)
        return false;
    if (position.Set(std::clamp(GetMapping().x.ToValue(input.point.x + *m_grip), 0.0, 1.0)))
        NotifyChange();
    return true;
}

std::optional<ZCursor> ZGraphMarkerElement::GetCursor(const ZGraphEditor& graph, ZPoint point) const
{
    return m_grip || IsAt(graph, point) ? std::optional(ZCursor::Link) : std::nullopt;
}
