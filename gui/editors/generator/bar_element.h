#pragma once
#include "gui/graph/graph_element.h"
#include <map>

// Values side by side as bars, which the user draws with the left button, fine-tunes with Ctrl, and resets with the
// right button. OnChange is executed once for each stroke of the pointer, whatever the number of bars that it crossed.
class ZBarGraphElement : public ZGraphDataElement {
public:
    double minimum = 0, maximum = 1;
    // The level from which bars grow, and what a reset gives.
    double defaultValue = 0;
    // From 2 on: the number of levels that drawn values snap to.
    int32_t quantization = 1;
    // The bars stand one below the other, and grow to the right.
    bool isTransposed = false;
    // Every second bar is fainter.
    bool hasTwoShades = false;

    void Paint(ZGraphEditor& graph, ZDrawer& drawer) override;
    bool ProcessEvent(ZGraphEditor& graph, const ZMouseInput& input) override;
    std::optional<ZCursor> GetCursor(const ZGraphEditor& graph, ZPoint point) const override;

protected:
    virtual int32_t GetCount() const = 0;
    virtual double GetValue(int32_t index) const = 0;
    virtual void SetValue(int32_t index, float value) = 0;
    // The column is the bar's share of the plot, over its whole height, or width.
    virtual void PaintBar(ZDrawer& drawer, int32_t index, const ZRect& column, const ZRect& bar, ZColor color);

private:
    struct Stroke {
        bool isResetting = false;
        // The pointer at the last move. While fine-tuning it is put back here.
        ZPoint point;
        std::optional<int32_t> tunedBar;
    };

    // Both in 0..1: x along the row of bars, y along a bar.
    ZPointF ToShares(double x, double y) const;
    // -1 and the count stand for all that lies before and behind the bars.
    int32_t GetIndexAt(ZPoint point) const;
    bool IsBar(int32_t index) const { return index >= 0 && index < GetCount(); }
    double GetValueAt(double x, double y) const;
    bool OnRightPress(ZGraphEditor& graph, const ZMouseInput& input);
    void DrawTo(Stroke& stroke, ZPoint point);
    void FineTune(ZGraphEditor& graph, Stroke& stroke, const ZMouseInput& input);

    // By touch point, while a button is held.
    std::map<int32_t, Stroke> m_strokes;
};
