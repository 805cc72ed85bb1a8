#pragma once
#include "gui/core/control_types.h"
#include "gui/core/input.h"
#include "gui/draw/drawer.h"
#include <optional>

class ZDocumentationWriter;
class ZGraphEditor;
class ZXmlItem;

struct ZGraphDataRange {
    double minX = 0, maxX = 1;
    double minY = 0, maxY = 1;
};

// Between the values of one axis and the pixels of the graph.
struct ZGraphMapping {
    // The values low and high lie at the two pixels.
    static ZGraphMapping Between(double low, double high, int32_t lowPixel, int32_t highPixel);

    double ToPixel(double value) const { return origin + (value + offset) * scale; }
    double ToValue(double pixel) const { return (pixel - origin) / scale - offset; }
    // For painting: rounded, and within reach of the integers however far the graph is zoomed.
    int32_t ToWholePixel(double value) const;
    bool operator==(const ZGraphMapping&) const = default;

    double offset = 0;
    // Pixels for one unit; negative on the y axis.
    double scale = 1;
    double origin = 0;
};

// Something that a ZGraphEditor shows in its plot. It belongs to whoever made it, and may die before or after the
// graph.
class ZGraphElement : public ZEventTarget {
public:
    ZGraphElement() = default;
    ~ZGraphElement() override;
    ZGraphElement(const ZGraphElement&) = delete;
    ZGraphElement& operator=(const ZGraphElement&) = delete;

    // Null until the element is added, and after the graph's end.
    ZGraphEditor* GetGraph() const { return m_graph; }
    void Invalidate();

    ZStdColor color = ZStdColor::Shape;
    // Replaces the style's colour unless its alpha is 0.
    ZColor fixedColor = ZColor::Rgb(255, 255, 255, 0);
    float opacity = 1;
    ZColor GetColor(const ZGraphEditor& graph) const;

    ZAxes<bool> followsZoom{true, true};
    const ZAxes<ZGraphMapping>& GetMapping() const { return m_mapping; }
    virtual ZGraphDataRange GetDataRange() const { return {}; }

    // --- For the graph, in its coordinates ---

    // After each change of view or layout, and before painting and input.
    virtual void UpdateMapping(ZGraphEditor& graph);
    // The clip is the plot and a small rim.
    virtual void Paint(ZGraphEditor& graph, ZDrawer& drawer) = 0;
    // True keeps the event from the elements below.
    virtual bool ProcessEvent(ZGraphEditor&, const ZMouseInput&) { return false; }
    virtual std::optional<ZCursor> GetCursor(const ZGraphEditor&, ZPoint) const { return {}; }
    // The pixel whose values the readout shows in place of the pointer's.
    virtual std::optional<ZPointF> GetReadoutPoint() const { return {}; }
    virtual void WriteHelp(ZXmlItem&) const { }
    // See ZControl::DocumentExtras.
    virtual void WriteDocumentation(ZGraphEditor&, ZDocumentationWriter&) { }
    // With the window's state. True when something was written.
    virtual bool SaveState(ZXmlItem&) { return false; }
    virtual void LoadState(const ZXmlItem&) { }

private:
    friend class ZGraphEditor;

    ZGraphEditor* m_graph = nullptr;
    ZAxes<ZGraphMapping> m_mapping;
};

// An element whose data the user can change.
class ZGraphDataElement : public ZGraphElement {
public:
    // Executed at once after each edit; a handler may delete the element and the graph.
    ZEvent OnChange;

protected:
    void NotifyChange();
};

// How curves look: a line over a fill that reaches to the baseline. There is a point in each column of pixels.
void PaintFilledCurve(ZDrawer& drawer, const ZPointFArray& points, int32_t baseline, ZColor fill, const ZPen& pen);
