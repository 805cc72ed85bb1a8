#include "apps/manager/window/flow_panel.h"
#include "gui/core/layout.h"
#include <algorithm>

namespace {

class ZFlowLayout : public ZLayout {
public:
    explicit ZFlowLayout(ZControl& owner)
        : ZLayout(owner)
    {
    }

    ZSize AddMinimalSize(ZSize rest) const override
    {
        const ZSize cell = GetLargestCell();
        return {std::max(cell.width, rest.width), cell.height + rest.height};
    }

    int32_t AddHeightForWidth(int32_t width, int32_t restHeight) const override
    {
        return Flow(width, [](ZControl&, const ZRect&) {}) + restHeight;
    }

    void Place(ZRect& area, int32_t) override
    {
        const ZPoint corner{area.left, area.top};
        area.top += Flow(area.Width(), [&](ZControl& member, const ZRect& cell) { member.PlaceInCell(cell + corner); });
    }

    ZResizability GetResizability() const override { return {true, false}; }

private:
    ZSize GetLargestCell() const
    {
        ZSize largest;
        for (const Member& member : m_members) {
            const ZSize cell = member.control->GetCellSize();
            largest = {std::max(largest.width, cell.width), std::max(largest.height, cell.height)};
        }
        return largest;
    }

    // Visits each member with its cell, and gives the height of all lines.
    template <class Visit> int32_t Flow(int32_t width, Visit visit) const
    {
        const int32_t lineHeight = GetLargestCell().height;
        ZPoint next;
        for (const Member& member : m_members) {
            const int32_t cellWidth = member.control->GetCellSize().width;
            if (next.x > 0 && next.x + cellWidth > width)
                next = {0, next.y + lineHeight};
            visit(*member.control, ZRect::OfSize(cellWidth, lineHeight) + next);
            next.x += cellWidth;
        }
        return next.y + lineHeight;
    }
};

}

ZFlowPanel::ZFlowPanel(ZControl* parent, ZString name)
    : ZControl(parent, std::move(name), ZControlType::Empty)
{
    tabStop = false;
    noStateRepaint = plastic = helpGroup = useParentHelp = true;
    layoutRatio.y = 0;
}

ZLayout& ZFlowPanel::Clear()
{
    DeleteChildren();
    return AddLayout<ZFlowLayout>();
}
