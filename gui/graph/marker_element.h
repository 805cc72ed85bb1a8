#pragma once
#include "gui/core/binding.h"
#include "gui/graph/graph_element.h"

// A vertical line that the user drags across the graph.
class ZGraphMarkerElement : public ZGraphDataElement {
public:
    explicit ZGraphMarkerElement(ZValueBinding<double> position = 0.0)
        : position(position)
    {
    }

    // 0..1.
    ZValueBinding<double> position;

    void Paint(ZGraphEditor& graph, ZDrawer& drawer) override;
    bool ProcessEvent(ZGraphEditor& graph, const ZMouseInput& input) override;
    std::optional<ZCursor> GetCursor(const ZGraphEditor& graph, ZPoint point) const override;

private:
    bool IsAt(const ZGraphEditor& graph, ZPoint point) const;

    // While dragging: pixels from the pointer to the line.
    std::optional<double> m_grip;
};
