#pragma once
#include "dsp/graph_view_range.h"
#include "foundation/text/units.h"
#include "gui/controls/zoomer.h"
#include "gui/core/caption_button.h"
#include "gui/graph/graph_axis.h"
#include "gui/graph/graph_element.h"
#include <functional>

// A plot with axes and two zoomers, in which elements show and edit data. The whole graph spans 0..1 both ways.
//
//     auto& graph = layout.Add<ZGraphEditor>("Graph");
//     graph.xAxis.SetPercentTicks(0, 100, 10);
//     graph.AddElement(m_marker);
class ZGraphEditor : public ZControl {
public:
    ZGraphEditor(ZControl* parent, ZString name);
    ~ZGraphEditor() override;

    // Later elements are painted over earlier ones and get the mouse first. The graph doesn't own them. With takeRange
    // the readout speaks in the data range of the first element.
    void AddElement(ZGraphElement& element, bool takeRange = false);
    void RemoveElement(ZGraphElement& element);

    // --- Axes and readout ---

    ZGraphAxis xAxis, yAxis, rightAxis;
    // Above 0: so many equal cells in place of the grid lines at the ticks.
    ZAxes<int32_t> gridCells;
    // The grid line nearest to the position, in 0..1.
    double SnapToGrid(ZAxis axis, double position) const;

    // After a change of these, call ApplyDisplayFlags.
    ZAxes<bool> showsZoomer{true, true};
    bool hasBottomLabels = true, hasLeftLabels = true, hasRightLabels = false;
    bool hasMarginsWithoutLabels = true;
    void ApplyDisplayFlags();
    ZInsets GetAxisMargins() const;
    ZRect GetPlotRect() const { return GetAxisMargins().Shrink(GetClientRect()); }

    // An empty formatter leaves its value out of the readout.
    using Formatter = std::function<ZString(double)>;
    Formatter formatX = FormatPercent, formatY = FormatPercent, formatRightY = FormatPercent;
    ZString FormatYReadout(double y) const;
    ZString FormatPointReadout(double x, double y) const;
    // What the plot shows while the pointer is in it.
    ZString GetReadout() const;

    // --- View ---

    const ZGraphViewRange& GetView() const { return m_view.Get(); }
    // Takes a value, or a variable that then follows the zoomers.
    void SetView(const ZValueBinding<ZGraphViewRange>& view);
    ZZoomer& GetZoomer(ZAxis axis) const { return *m_zoomers[axis]; }
    // From now on both graphs show the other's view along that axis.
    void LinkZoom(ZGraphEditor& other, ZAxis axis);
    // Executed after the user has zoomed or scrolled.
    ZEvent OnZoom;

    // A curve of the program's own between two positions; see ZGraphCurveEvaluator.
    std::function<double(ZGraphEditor& graph, double from, double to)> curve;

    // Executed after Reset, and with the ZDocumentationWriter by DocumentExtras.
    ZEvent OnReset;
    ZEventOf<ZDocumentArgs> OnDocument;

    // While its children are disabled, so is the plot.
    uint8_t GetDrawFlags() const override;
    bool ProcessKeyboardEvent(const ZInputEvent& event) override;
    ZCursor GetCursorAt(ZPoint point) override;
    void WriteHelpInfo(ZXmlItem& item) const override;
    void Reset() override;
    void DocumentExtras(ZDocumentationWriter& writer) override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    ZSize GetContentMinimalSize() override;
    void OnPlacementChanged() override;
    void PaintContent(ZDrawer& drawer) override;

private:
    void TakeViewFromZoomers();
    void UpdateMappings();
    // From 0..1 of the whole graph.
    ZGraphMapping GetMapping(ZAxis axis) const;
    std::vector<ZGraphAxisTick> GetGridLines(ZAxis axis) const;
    ZColor GetTextColor(ZStdMetric alpha) const;
    void PaintGrid(ZDrawer& drawer, ZAxis axis) const;
    void PaintCaptions(ZDrawer& drawer, const ZGraphAxis& axis, ZPlacement side) const;
    void PaintReadout(ZDrawer& drawer) const;

    std::vector<ZGraphElement*> m_elements;
    ZAxes<ZZoomer*> m_zoomers;
    ZValueBinding<ZGraphViewRange> m_view;
    bool m_takesRange = false;
    std::optional<ZPoint> m_pointer;
};

// Gives the value of a graph's curve at one position.
struct ZGraphCurveEvaluator {
    double operator()(ZGraphEditor& graph, double x) const { return graph.curve(graph, x, x); }
};
