#include "apps/manager/window/filter_row.h"
#include "gui/core/layout.h"
#include <algorithm>
#include <array>

namespace {

// The members side by side, each of its least width, in as many lines as they need. The lines are centred vertically.
class ZFlowLayout : public ZLayout {
public:
    explicit ZFlowLayout(ZControl& owner)
        : ZLayout(owner)
    {
    }

    ZSize AddMinimalSize(ZSize) const override
    {
        ZSize largest;
        for (const Member& member : m_members) {
            const ZSize cell = member.control->GetCellSize();
            largest = {std::max(largest.width, cell.width), std::max(largest.height, cell.height)};
        }
        return largest;
    }

    int32_t AddHeightForWidth(int32_t width, int32_t) const override
    {
        return Flow(width, [](ZControl&, const ZRect&) { });
    }

    void Place(ZRect& area, int32_t) override
    {
        const ZPoint corner{area.left, area.top + (area.Height() - AddHeightForWidth(area.Width(), 0)) / 2};
        Flow(area.Width(), [&](ZControl& member, const ZRect& cell) { member.PlaceInCell(cell + corner); });
    }

    ZResizability GetResizability() const override { return {true, false}; }

private:
    // Visits each member with its cell, and gives the height of all lines.
    template <class Visit> int32_t Flow(int32_t width, Visit visit) const
    {
        const int32_t lineHeight = AddMinimalSize({}).height;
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

// A panel whose height follows from its width, by its layout.
class ZWrappingPanel : public ZPanel {
public:
    ZWrappingPanel(ZControl* parent, ZString name)
        : ZPanel(parent, std::move(name), false)
    {
        plastic = true;
    }

protected:
    int32_t ComputePlasticSize(ZAxis, int32_t) override { return 0; }
};

// A layout of three members: the title, the panel of the boxes and the panel of the commands.
class ZFilterRowLayout : public ZLayout {
public:
    explicit ZFilterRowLayout(ZControl& owner)
        : ZLayout(owner)
    {
    }

    ZSize AddMinimalSize(ZSize) const override
    {
        return {
            std::max(GetCell(Title).width + GetCell(Commands).width, GetCell(Boxes).width), GetCell(Commands).height};
    }

    int32_t AddHeightForWidth(int32_t width, int32_t) const override { return Arrange(width)[Boxes].bottom + 1; }

    void Place(ZRect& area, int32_t) override
    {
        const auto cells = Arrange(area.Width());
        for (const Part part : {Title, Boxes, Commands})
            m_members[part].control->PlaceInCell(cells[part] + ZPoint{area.left, area.top});
    }

    ZResizability GetResizability() const override { return {true, false}; }

private:
    enum Part { Title, Boxes, Commands };

    ZSize GetCell(Part part) const { return m_members[part].control->GetCellSize(); }

    std::array<ZRect, 3> Arrange(int32_t width) const
    {
        ZControl& boxes = *m_members[Boxes].control;
        const int32_t left = GetCell(Title).width;
        const int32_t between = width - left - GetCell(Commands).width;
        const int32_t heightBetween = boxes.GetCellHeightForWidth(between);
        const bool fits = between >= GetCell(Boxes).width && heightBetween <= 2 * GetCell(Boxes).height;
        const int32_t height = std::max(GetCell(Commands).height, fits ? heightBetween : 0);
        return {
            ZRect::OfSize(left, height),
            fits ? ZRect::OfSize(between, height) + ZPoint{left, 0}
                 : ZRect::OfSize(width, boxes.GetCellHeightForWidth(width)) + ZPoint{0, height},
            ZRect::OfSize(GetCell(Commands).width, height) + ZPoint{left + between, 0},
        };
    }
};

}

ZFilterRow::ZFilterRow(ZControl* parent, ZString name, const ZString& title)
    : ZPanel(parent, std::move(name), false)
{
    auto& layout = AddLayout<ZFilterRowLayout>();
    auto& label = layout.Add<ZStatic>("FilterTitle", title);
    label.font = ZStdFont::Large1;
    label.layoutBorder.x = 8;
    m_boxes = &layout.Add<ZWrappingPanel>("Filters");
    m_commands = &layout.Add<ZPanel>("Commands", false);
    m_commands->AddLayout<ZLineLayout>(ZAxis::Horizontal);
}

ZLayout& ZFilterRow::ClearBoxes()
{
    m_boxes->DeleteChildren();
    return m_boxes->AddLayout<ZFlowLayout>();
}
