#pragma once
#include "gui/core/control_types.h"
#include <optional>

class ZControl;

// A layout places some children of its owner. The owner's layouts work in the order of their list: each takes its part
// of the client area, the next gets the rest, and the client control gets what is left at the end.
//
//     auto& top = window.AddLayout<ZSideLayout>(ZSide::Top);
//     auto& search = top.Add<ZEdit>("Search");
//     window.SetClientControl(new ZListBox(&window, "List"));
//
// Only visible members count. A member needs its minimal size and its border; where there is more room, members with a
// layoutRatio of 0 keep their minimum and the others share the rest in proportion to their ratios. The layout doesn't
// own its members. Its settings are design pixels.
class ZLayout {
public:
    struct Member {
        ZControl* control = nullptr;
        // Side and line layouts: a further gap before the member.
        int32_t space = 0;
        // Grids: the first cell and the number of cells. Corner layouts: the target is cell.x.
        ZAxes<int32_t> cell;
        ZAxes<int32_t> span{1, 1};
    };

    virtual ~ZLayout();
    ZLayout(const ZLayout&) = delete;
    ZLayout& operator=(const ZLayout&) = delete;

    // Makes a child of the owner and attaches it. The arguments are those after the constructor's parent.
    template <class Control, class... Arguments> Control& Add(Arguments&&... arguments)
    {
        auto* control = new Control(&m_owner, std::forward<Arguments>(arguments)...);
        AttachControl(*control);
        return *control;
    }
    // Makes a child of the owner the last member. It leaves its former layout.
    virtual void AttachControl(ZControl& control);
    // Puts back what FindMember gave.
    void InsertAt(int32_t index, const Member& member);
    void RemoveControl(ZControl& control);
    void SetSpace(ZControl& member, int32_t space);
    // Grids only: with advance, the next member comes after the cells that this one covers.
    virtual void SetSpan(ZControl&, int32_t /*columns*/, bool /*advance*/ = true, int32_t /*rows*/ = 1) { }

    ZControl& GetOwner() const { return m_owner; }
    const std::vector<Member>& GetMembers() const { return m_members; }
    const Member* FindMember(const ZControl& control) const;

    // "layoutspace": between members, and towards the rest. 0 is the style's.
    int32_t spacing = 0;
    // "deflayoutborderx", "deflayoutbordery": unless negative, the layoutBorder of controls attached from now on.
    ZAxes<int32_t> defaultBorder{-1, -1};

    // --- For the owner, in pixels. The rest is what the later layouts and the owner's own inside take. ---

    // The least size of this layout with such a rest.
    virtual ZSize AddMinimalSize(ZSize rest) const = 0;
    // The width that is left for the rest.
    virtual int32_t GetRestWidth(int32_t width) const { return width; }
    // The least height at that width, with a rest of that height: more than the minimal height when text must wrap.
    virtual int32_t AddHeightForWidth(int32_t width, int32_t restHeight) const = 0;
    // Places the members and leaves the rest in the area. A layout that stretches leaves at least restHeight.
    virtual void Place(ZRect& area, int32_t restHeight) = 0;
    // The directions in which the layout has use for more room.
    virtual ZResizability GetResizability() const = 0;

protected:
    explicit ZLayout(ZControl& owner)
        : m_owner(owner)
    {
    }

    Member& AddMember(ZControl& control);
    // Throws for a control that is no member.
    Member& GetMember(const ZControl& control);

    ZControl& m_owner;
    std::vector<Member> m_members;
};

enum class ZSide : uint8_t { Left, Right, Top, Bottom };

// A band at one side, as thick as its thickest member. At the top and bottom the members stand side by side, at the
// left and right one above the other.
class ZSideLayout : public ZLayout {
public:
    ZSideLayout(ZControl& owner, ZSide side)
        : ZLayout(owner)
        , m_side(side)
    {
    }

    ZSize AddMinimalSize(ZSize rest) const override;
    int32_t GetRestWidth(int32_t width) const override;
    int32_t AddHeightForWidth(int32_t width, int32_t restHeight) const override;
    void Place(ZRect& area, int32_t restHeight) override;
    ZResizability GetResizability() const override;

private:
    const ZSide m_side;
};

// One row or column over the whole area, less what the rest needs below it. Without members it is a gap as high as its
// spacing.
class ZLineLayout : public ZLayout {
public:
    ZLineLayout(ZControl& owner, ZAxis direction, int32_t spacing = 0)
        : ZLayout(owner)
        , m_direction(direction)
    {
        this->spacing = spacing;
    }

    ZSize AddMinimalSize(ZSize rest) const override;
    int32_t AddHeightForWidth(int32_t width, int32_t restHeight) const override;
    void Place(ZRect& area, int32_t restHeight) override;
    ZResizability GetResizability() const override;

private:
    const ZAxis m_direction;
};

// Cells that are filled row by row, from the top of the area. A member keeps its cell while others are hidden or
// removed. A column's ratio is the largest of its members; a column without members takes its share, too.
class ZGridLayout : public ZLayout {
public:
    explicit ZGridLayout(ZControl& owner, int32_t columns = 1, bool verticalFill = false);

    int32_t GetColumns() const { return m_columns; }
    // For the members that are attached from now on.
    void SetColumns(int32_t columns);

    void AttachControl(ZControl& control) override;
    void SetSpan(ZControl& member, int32_t columns, bool advance = true, int32_t rows = 1) override;
    void SkipCell();

    // The rows share the whole height; otherwise each has its minimal height.
    bool verticalFill;

    ZSize AddMinimalSize(ZSize rest) const override;
    int32_t AddHeightForWidth(int32_t width, int32_t restHeight) const override;
    void Place(ZRect& area, int32_t restHeight) override;
    ZResizability GetResizability() const override;

private:
    class Tracks;

    void SkipCoveredCells();

    int32_t m_columns = 1;
    // The cell for the next member.
    ZAxes<int32_t> m_next;
    // For each column, the first row that no span from above covers.
    std::vector<int32_t> m_freeRows;
};

// Every member gets the whole area, and so does the rest.
class ZOverlayLayout : public ZLayout {
public:
    explicit ZOverlayLayout(ZControl& owner, bool countsHidden = false)
        : ZLayout(owner)
        , countsHidden(countsHidden)
    {
    }

    // Hidden members count for the size, so that it stays when another page is shown.
    bool countsHidden;

    ZSize AddMinimalSize(ZSize rest) const override;
    int32_t AddHeightForWidth(int32_t width, int32_t restHeight) const override;
    void Place(ZRect& area, int32_t restHeight) override;
    ZResizability GetResizability() const override;
};

// Four edge strips and the corner cells between them; the centre is the rest.
class ZCornerLayout : public ZLayout {
public:
    enum class Target { LeftTop, RightTop, LeftBottom, RightBottom, Left, Top, Right, Bottom };

    explicit ZCornerLayout(ZControl& owner)
        : ZLayout(owner)
    {
    }

    // To the top strip.
    void AttachControl(ZControl& control) override { AttachControl(control, Target::Top); }
    // A corner holds one control, the last.
    void AttachControl(ZControl& control, Target target);

    ZSize AddMinimalSize(ZSize rest) const override;
    int32_t GetRestWidth(int32_t width) const override;
    int32_t AddHeightForWidth(int32_t width, int32_t restHeight) const override;
    void Place(ZRect& area, int32_t restHeight) override;
    ZResizability GetResizability() const override;

private:
    class Strips;
};

// Margins around the rest. A member gets the whole area inside them, and so does the rest.
class ZOccupyBorderLayout : public ZOverlayLayout {
public:
    explicit ZOccupyBorderLayout(ZControl& owner, ZInsets margins = {})
        : ZOverlayLayout(owner)
        , margins(margins)
    {
    }

    ZInsets margins;

    ZSize AddMinimalSize(ZSize rest) const override;
    int32_t GetRestWidth(int32_t width) const override;
    int32_t AddHeightForWidth(int32_t width, int32_t restHeight) const override;
    void Place(ZRect& area, int32_t restHeight) override;

private:
    ZInsets GetScaledMargins() const;
};
