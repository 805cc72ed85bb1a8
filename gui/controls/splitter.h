#pragma once
#include "gui/controls/statics.h"
#include "gui/core/binding.h"

// Children in rows and columns, with bars between them that the user drags.
class ZSplitter : public ZPanel {
public:
    // A row or a column.
    struct Line {
        // A weight until the first layout, then pixels.
        ZValueBinding<double> size;
        // Only of columns: the size at the end of the last drag.
        ZValueBinding<double> committedSize;
        // Otherwise the line keeps its minimal size, unless none of its kind stretches.
        bool stretchable = true;
        // As last measured.
        int32_t minimalSize = 1;
    };

    ZSplitter(ZControl* parent, ZString name, bool framed = false);

    // The children fill the cells row by row.
    void ReadDescription(const ZXmlItem& item) override;

    // Cells that remain keep their controls.
    void SetColumns(int32_t columns, int32_t rows = 1);
    // A child, or null. Its layout ratios become the weights of a column and a row that have none yet.
    void SetCellControl(int32_t column, int32_t row, ZControl* child);
    // Horizontal means columns.
    Line& GetLine(ZAxis axis, int32_t index) { return m_lines[axis].at(index); }

    // Design pixels on each side of a bar.
    int32_t border = 2;
    // New room is shared equally, instead of in proportion to the sizes.
    bool growsEqually = false;

    ZResizability GetResizability() const override;
    bool HasOwnHelp() const override { return true; }
    ZCursor GetCursorAt(ZPoint point) override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    ZSize GetContentMinimalSize() override;
    void OnPlacementChanged() override;
    void PaintContent(ZDrawer& drawer) override;
    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseMove(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;

private:
    // Gap i lies behind line i.
    using Gaps = ZAxes<std::optional<size_t>>;

    // Calls the function with column, row and control of each visible cell.
    template <class Function> void ForEachCell(Function&& function) const;
    int32_t GetGapSize(ZAxis axis) const;
    int32_t GetLineStart(ZAxis axis, size_t line) const;
    int32_t GetLineEnd(ZAxis axis, size_t line) const { return GetLineStart(axis, line + 1) - GetGapSize(axis); }
    Gaps HitTest(ZPoint point) const;
    void DistributeSizes(int32_t available, std::vector<Line>& lines) const;

    ZAxes<std::vector<Line>> m_lines;
    // By row, then column.
    std::vector<std::vector<ZControlPtr<>>> m_cells;
    Gaps m_dragged;
    // From the end of the line before the dragged gap to the pointer.
    ZAxes<int32_t> m_grabOffset;
};
