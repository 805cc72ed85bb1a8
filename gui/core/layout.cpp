/*
 * Computes the sizes and places of a control's children. A layout works on its own members and on
 * the rest, which is what the other layouts of the owner still need: AddMinimalSize and
 * AddHeightForWidth add the layout's part to that of the rest, and Place puts the members into the
 * area and cuts off what they took. Widths are settled before heights, since a member's height may
 * depend on its width. Run serves the layouts made of rows or columns, and the grid's Tracks its
 * columns and rows; both divide lengths with ShareLength. Rectangles include their right and
 * bottom edges, hence the many steps by 1.
 */
#include "gui/core/layout.h"
#include "foundation/text/exception.h"
#include "gui/core/styles.h"
#include "gui/core/window_state.h"
#include <algorithm>
#include <span>

using enum ZAxis;

namespace {

// A member's or a column's part of a length.
struct Share {
    int32_t minimum = 0;
    // 0 keeps the length at the minimum.
    int32_t ratio = 0;
    int32_t length = 0;
};

// Members with a ratio share, in proportion to it, what the others leave; none gets less than its minimum.
void ShareLength(std::span<Share> shares, int64_t total)
{
    // Marks a share that is still undecided. Minimums must not be negative, or a settled length
    // could be taken for it.
    constexpr int32_t Open = -1;
    int64_t ratios = 0;
    for (Share& share : shares) {
        share.length = share.ratio > 0 ? Open : share.minimum;
        if (share.ratio > 0)
            ratios += share.ratio;
        else
            total -= share.minimum;
    }
    // A share that is raised to its minimum leaves less for the others, so they are checked again
    // until nothing changes. With a total of 90, equal ratios and minimums of 30, 50 and 0, the
    // first pass fixes only the 50. The 40 left would give the first share 20, so the second pass
    // fixes it at 30, and the last gets 10. With a total below zero, every share ends at its
    // minimum.
    for (bool isSettled = false; !isSettled;) {
        isSettled = true;
        for (Share& share : shares)
            if (share.length == Open && double(total) * share.ratio < double(share.minimum) * double(ratios)) {
                share.length = share.minimum;
                total -= share.minimum;
                ratios -= share.ratio;
                isSettled = false;
            }
    }
    for (Share& share : shares)
        if (share.length == Open) {
            // Divides what is left by the ratios that are left, so that rounding loses nothing:
            // 100 in three equal parts gives 33, 33 and 34. The divisor can't be 0, as it still
            // contains this share's own ratio.
            share.length = int32_t(total * share.ratio / ratios);
            total -= share.length;
            ratios -= share.ratio;
        }
}

int32_t GetRatio(const ZControl& control, ZAxis axis)
{
    // A collapsed control keeps its minimal height, whatever its ratio says.
    if (axis == Vertical && control.IsCollapsed())
        return 0;
    const int32_t ratio = std::max(control.layoutRatio[axis], 0);
    // A plastic control stretches horizontally even without a ratio, as if it had 100.
    return ratio == 0 && axis == Horizontal && control.plastic ? 100 : ratio;
}

bool AnyStretches(const ZLayout& layout, ZAxis axis)
{
    // Hidden members don't count. A plastic one counts on both axes, although GetRatio gives it a
    // default share only horizontally.
    return std::ranges::any_of(layout.GetMembers(), [&](const ZLayout::Member& member) {
        return member.control->IsVisible() && (GetRatio(*member.control, axis) > 0 || member.control->plastic);
    });
}

int32_t GetGap(const ZLayout& layout, ZStdMetric otherwise = ZStdMetric::DefLayoutSpace)
{
    const ZStyles& style = layout.GetOwner().GetStyle();
    // The layout's own spacing is unscaled and must be scaled here; the style's metric is taken as
    // it is.
    return layout.spacing > 0 ? style.ScaleLength(layout.spacing) : style.GetMetric(otherwise);
}

// The visible members of a layout in one row or column.
class Run {
public:
    // With a target, only the members of that strip of a corner layout.
    Run(const ZLayout& layout, ZAxis axis, std::optional<ZCornerLayout::Target> target = {})
        : m_axis(axis)
    {
        const int32_t gap = GetGap(layout);
        for (const ZLayout::Member& member : layout.GetMembers())
            if (member.control->IsVisible() && (!target || member.cell.x == int32_t(*target))) {
                // Hidden members are skipped before the gap is chosen, so they leave no double
                // gap. The first visible one gets no gap, but still its own extra space.
                const int32_t before = (m_items.empty() ? 0 : gap) + layout.GetOwner().ScaleLength(member.space);
                m_items.push_back({member.control, before});
                m_gaps += before;
            }
    }

    bool IsEmpty() const { return m_items.empty(); }

    // Along the run the lengths and gaps add up; across it the largest cell decides.
    ZSize GetMinimalSize() const
    {
        int32_t along = m_gaps;
        int32_t across = 0;
        for (const Item& item : m_items) {
            const ZSize cell = item.control->GetCellSize();
            along += LengthOf(cell, m_axis);
            across = std::max(across, m_axis == Horizontal ? cell.height : cell.width);
        }
        return m_axis == Horizontal ? ZSize{along, across} : ZSize{across, along};
    }

    int32_t GetHeightForWidth(int32_t width) const
    {
        // In a column each member has the full width, and only the minimums are read from the
        // shares, so the height of 0 passed here doesn't matter. In a row the width must be shared
        // first, because each member's height follows from its own part; the tallest then decides.
        const std::vector<Share> shares = GetShares({width, 0});
        int32_t height = m_axis == Vertical ? m_gaps : 0;
        for (size_t i = 0; i < shares.size(); ++i)
            height = m_axis == Vertical ? height + shares[i].minimum
                                        : std::max(height, m_items[i].control->GetCellHeightForWidth(shares[i].length));
        return height;
    }

    void Place(const ZRect& area) const
    {
        const std::vector<Share> shares = GetShares(SizeOf(area));
        int32_t start = m_axis == Horizontal ? area.left : area.top;
        for (size_t i = 0; i < shares.size(); ++i) {
            start += m_items[i].gapBefore;
            // The end is inclusive: a length of 5 from 10 covers 10 to 14, and the next member
            // starts at 15 plus its gap. A length of 0 ends one before its start.
            const int32_t end = start + shares[i].length - 1;
            m_items[i].control->PlaceInCell(m_axis == Horizontal ? ZRect{start, area.top, end, area.bottom}
                                                                 : ZRect{area.left, start, area.right, end});
            start = end + 1;
        }
    }

private:
    struct Item {
        ZControl* control;
        int32_t gapBefore;
    };

    std::vector<Share> GetShares(ZSize size) const
    {
        std::vector<Share> shares;
        shares.reserve(m_items.size());
        // The minimum of a row's member is its cell's width, that of a column's member its height
        // at the given width.
        for (const auto& [control, gap] : m_items)
            shares.push_back(
                {m_axis == Horizontal ? control->GetCellSize().width : control->GetCellHeightForWidth(size.width),
                    GetRatio(*control, m_axis)});
        // The gaps don't shrink or stretch, so they are taken off before the members share the
        // rest.
        ShareLength(shares, LengthOf(size, m_axis) - m_gaps);
        return shares;
    }

    const ZAxis m_axis;
    std::vector<Item> m_items;
    int32_t m_gaps = 0;
};

// Two things in a row, with a gap only when both are there.
int32_t Stack(int32_t first, int32_t gap, int32_t second)
{
    // With a gap of 5, 20 and 30 make 55, but 20 and 0 make just 20.
    return first + (first > 0 && second > 0 ? gap : 0) + second;
}

// The length with a gap after it, unless there is nothing.
int32_t WithGap(int32_t length, int32_t gap)
{
    return length > 0 ? length + gap : 0;
}

}

// --- ZLayout ---

ZLayout::~ZLayout()
{
    // The controls outlive the layout, and must not keep a pointer to it.
    for (const Member& member : m_members)
        member.control->m_ownerLayout = nullptr;
}

// Each way into a layout goes through here. The control leaves its former placement before
// m_ownerLayout is set to this layout, so it belongs to one at a time. The reference points into
// m_members and holds only until members are added or removed.
ZLayout::Member& ZLayout::AddMember(ZControl& control)
{
    control.SetParent(&m_owner);
    control.LeavePlacement();
    control.m_ownerLayout = this;
    for (ZAxis axis : {Horizontal, Vertical})
        if (defaultBorder[axis] >= 0)
            control.layoutBorder[axis] = defaultBorder[axis];
    control.InvalidateMinimalSize();
    return m_members.emplace_back(Member{&control});
}

void ZLayout::AttachControl(ZControl& control)
{
    AddMember(control);
}

void ZLayout::InsertAt(int32_t index, const Member& member)
{
    // A copy is needed, because the given member may itself lie in a list that AddMember changes.
    const Member copy = member;
    // AddMember appends a fresh entry; the copy then gives it back its cell, span and space.
    AddMember(*copy.control) = copy;
    // The new member is last, and the rotation brings it to its index while the others keep their
    // order: A B C with N at 1 becomes A N B C. An index beyond the end leaves it last, a negative
    // one brings it to the front.
    const auto place = m_members.begin() + std::clamp(index, 0, int32_t(m_members.size()) - 1);
    std::rotate(place, m_members.end() - 1, m_members.end());
}

// Does nothing for a control that is no member. The control is neither deleted nor taken from its
// parent.
void ZLayout::RemoveControl(ZControl& control)
{
    if (const Member* member = FindMember(control)) {
        m_members.erase(m_members.begin() + (member - m_members.data()));
        control.m_ownerLayout = nullptr;
        m_owner.InvalidateMinimalSize();
    }
}

const ZLayout::Member* ZLayout::FindMember(const ZControl& control) const
{
    // Usually it has just been attached.
    const auto found = std::ranges::find(m_members.rbegin(), m_members.rend(), &control, &Member::control);
    return found == m_members.rend() ? nullptr : &*found;
}

ZLayout::Member& ZLayout::GetMember(const ZControl& control)
{
    const Member* member = FindMember(control);
    if (!member)
        throw ZException("The control is no member of the layout.");
    // Callers ask for the member in order to change it, so the owner's size is invalidated here
    // for them.
    m_owner.InvalidateMinimalSize();
    return const_cast<Member&>(*member);
}

void ZLayout::SetSpace(ZControl& member, int32_t space)
{
    // Run scales this space and adds it before the member; the grid's Tracks don't read it.
    GetMember(member).space = std::max(space, 0);
}

// --- ZSideLayout ---

static ZAxis GetRunAxis(ZSide side)
{
    // Rejects values beyond the enumeration, of which Bottom must stay the last.
    if (side > ZSide::Bottom)
        throw ZException("Invalid side-layout direction.");
    // A band at the top or the bottom is a row, one at the left or the right a column.
    return side == ZSide::Top || side == ZSide::Bottom ? Horizontal : Vertical;
}

ZSize ZSideLayout::AddMinimalSize(ZSize rest) const
{
    // Across the band the sizes add up, along it the larger one counts. A top band of 100 by 20
    // with a gap of 5 over a rest of 80 by 60 needs 100 by 85.
    const ZSize band = Run(*this, GetRunAxis(m_side)).GetMinimalSize();
    if (GetRunAxis(m_side) == Horizontal)
        return {std::max(band.width, rest.width), Stack(band.height, GetGap(*this), rest.height)};
    return {Stack(band.width, GetGap(*this), rest.width), std::max(band.height, rest.height)};
}

int32_t ZSideLayout::GetRestWidth(int32_t width) const
{
    if (GetRunAxis(m_side) == Horizontal)
        return width;
    return width - WithGap(Run(*this, Vertical).GetMinimalSize().width, GetGap(*this));
}

int32_t ZSideLayout::AddHeightForWidth(int32_t width, int32_t restHeight) const
{
    const Run run(*this, GetRunAxis(m_side));
    if (GetRunAxis(m_side) == Horizontal)
        return Stack(run.GetHeightForWidth(width), GetGap(*this), restHeight);
    // A band at the side has its minimal width whatever the total is, and stands beside the rest,
    // so the higher of the two decides.
    return std::max(run.GetHeightForWidth(run.GetMinimalSize().width), restHeight);
}

void ZSideLayout::Place(ZRect& area, int32_t)
{
    const Run run(*this, GetRunAxis(m_side));
    const int32_t thickness
        = GetRunAxis(m_side) == Horizontal ? run.GetHeightForWidth(area.Width()) : run.GetMinimalSize().width;
    // Without visible members this is 0, so the area stays whole.
    const int32_t taken = WithGap(thickness, GetGap(*this));
    ZRect band = area;
    switch (m_side) {
    // With a thickness of 20 and a gap of 5, an area from 0 to 99 gives the band 0 to 19 and
    // leaves 25 to 99. The other sides work alike.
    case ZSide::Left:
        band.right = area.left + thickness - 1;
        area.left += taken;
        break;
    case ZSide::Right:
        band.left = area.right - thickness + 1;
        area.right -= taken;
        break;
    case ZSide::Top:
        band.bottom = area.top + thickness - 1;
        area.top += taken;
        break;
    case ZSide::Bottom:
        band.top = area.bottom - thickness + 1;
        area.bottom -= taken;
        break;
    }
    run.Place(band);
}

ZResizability ZSideLayout::GetResizability() const
{
    ZResizability result;
    // Across the run the band has a fixed thickness, so only the axis of the run can stretch.
    result[GetRunAxis(m_side)] = AnyStretches(*this, GetRunAxis(m_side));
    return result;
}

// --- ZLineLayout ---

ZSize ZLineLayout::AddMinimalSize(ZSize rest) const
{
    // A line without any members is a blank one, as high as a gap. A line whose members are all
    // hidden is something else, and takes no height.
    const ZSize own = m_members.empty() ? ZSize{0, GetGap(*this)} : Run(*this, m_direction).GetMinimalSize();
    return {std::max(own.width, rest.width), own.height + rest.height};
}

int32_t ZLineLayout::AddHeightForWidth(int32_t width, int32_t restHeight) const
{
    return restHeight + (m_members.empty() ? GetGap(*this) : Run(*this, m_direction).GetHeightForWidth(width));
}

void ZLineLayout::Place(ZRect& area, int32_t restHeight)
{
    const Run run(*this, m_direction);
    if (run.IsEmpty()) {
        area.top += m_members.empty() ? GetGap(*this) : 0;
        return;
    }
    // The line gets all the height that the rest doesn't need: of 0 to 99 with a rest of 30 it
    // takes 0 to 69. If the rest needs more than there is, the line's height is 0 rather than
    // negative.
    const ZRect own{area.left, area.top, area.right, std::max(area.bottom - restHeight, area.top - 1)};
    run.Place(own);
    area.top = own.bottom + 1;
}

ZResizability ZLineLayout::GetResizability() const
{
    return {AnyStretches(*this, Horizontal), AnyStretches(*this, Vertical)};
}

// --- ZGridLayout ---

// A description may ask for anything.
constexpr int32_t MaxGridSpan = 1024;

// The columns or the rows of a grid.
class ZGridLayout::Tracks {
public:
    // The columns, sharing that width.
    Tracks(const ZGridLayout& grid, int32_t width)
        : Tracks(grid, Horizontal, [](const Member& member) { return member.control->GetCellSize().width; })
    {
        // The columns are distributed at once, since the rows ask for their lengths. A width of 0
        // will do when only the minimum is wanted.
        Distribute(width);
    }

    // The rows, with the minimal heights for those columns, or without wrapping.
    static Tracks OfRows(const ZGridLayout& grid, const Tracks* columns)
    {
        // The rows are not distributed yet: the caller first reads their minimal length to choose
        // the height.
        return Tracks(grid, Vertical, [&](const Member& member) {
            return columns ? member.control->GetCellHeightForWidth(columns->GetLength(member))
                           : member.control->GetCellSize().height;
        });
    }

    int32_t GetMinimalLength() const
    {
        int32_t length = 0;
        for (size_t i = 0; i < m_shares.size(); ++i)
            length += m_gapsBefore[i] + m_shares[i].minimum;
        return length;
    }

    void Distribute(int32_t length)
    {
        // Gaps come off first, as they have a fixed length. The starts count from the grid's own
        // corner, and the call may be repeated with another length.
        for (int32_t gap : m_gapsBefore)
            length -= gap;
        ShareLength(m_shares, length);
        m_starts.resize(m_shares.size());
        int32_t start = 0;
        for (size_t i = 0; i < m_shares.size(); ++i) {
            m_starts[i] = start + m_gapsBefore[i];
            start = m_starts[i] + m_shares[i].length;
        }
    }

    // After Distribute.
    int32_t GetStart(const Member& member) const { return m_starts[size_t(member.cell[m_axis])]; }
    int32_t GetLength(const Member& member) const
    {
        // From the start of the first covered track to the end of the last, so the gaps between
        // them belong to the member: tracks of 50 at 0 and 55 give a span of two 105.
        const size_t last = size_t(member.cell[m_axis] + member.span[m_axis] - 1);
        return m_starts[last] + m_shares[last].length - GetStart(member);
    }

private:
    template <class GetMinimum>
    Tracks(const ZGridLayout& grid, ZAxis axis, GetMinimum getMinimum)
        : m_axis(axis)
    {
        // Empty columns count up to the number set, but a member may also lie beyond it after that
        // number was lowered. Rows exist only as far as members reach.
        size_t count = axis == Horizontal ? size_t(grid.m_columns) : 0;
        for (const Member& member : grid.m_members)
            count = std::max(count, size_t(member.cell[axis] + member.span[axis]));
        m_shares.resize(count);

        // A hidden member's row vanishes; its column keeps its share, so that the other members stay as wide as they
        // were.
        std::vector<bool> hasMember(count), isUsed(count);
        for (const Member& member : grid.m_members) {
            const size_t first = size_t(member.cell[axis]);
            const bool isVisible = member.control->IsVisible();
            if (isVisible)
                std::fill_n(isUsed.begin() + member.cell[axis], member.span[axis], true);
            // A spanning member waits until the single cells and the gaps are known. A hidden one
            // gives its column a ratio but no minimum, and its row neither.
            if (member.span[axis] > 1 || (!isVisible && axis == Vertical))
                continue;
            Share& share = m_shares[first];
            hasMember[first] = true;
            share.ratio = std::max(share.ratio, GetRatio(*member.control, axis));
            if (isVisible)
                share.minimum = std::max(share.minimum, getMinimum(member));
        }

        const int32_t gap = GetGap(grid, ZStdMetric::DefGridLayoutSpace);
        bool isFirst = true;
        for (size_t i = 0; i < count; ++i) {
            // A column that has no member of its own stretches, so it keeps its place in the grid.
            if (!hasMember[i] && axis == Horizontal)
                m_shares[i].ratio = 100;
            const bool isThere = isUsed[i] || m_shares[i].ratio > 0;
            // The exchange runs only for a track that is there, so the first such track gets no
            // gap, and a vanished one doesn't bring a second gap.
            m_gapsBefore.push_back(isThere && !std::exchange(isFirst, false) ? gap : 0);
        }

        for (const Member& member : grid.m_members)
            if (member.span[axis] > 1 && member.control->IsVisible())
                MakeRoomForSpan(member, getMinimum(member));
    }

    // What the covered tracks lack goes to those of them that stretch, else to the last.
    void MakeRoomForSpan(const Member& member, int32_t lack)
    {
        const size_t first = size_t(member.cell[m_axis]);
        const std::span covered(m_shares.data() + first, size_t(member.span[m_axis]));
        int32_t stretching = 0;
        for (size_t i = 0; i < covered.size(); ++i) {
            // A member of 120 over tracks of 40 and 50 with a gap of 6 lacks 24. The gap before
            // its first track lies outside the member.
            lack -= covered[i].minimum + (i ? m_gapsBefore[first + i] : 0);
            stretching += covered[i].ratio > 0;
        }
        // Without a stretching track, the last one takes on the member's ratio too, so the member
        // can still grow.
        if (!stretching) {
            covered.back().ratio = GetRatio(*member.control, m_axis);
            covered.back().minimum += std::max(lack, 0);
            return;
        }
        for (Share& share : covered)
            if (share.ratio > 0 && lack > 0) {
                // Divides by the number of tracks still to come, so the last takes the remainder:
                // 25 for two gives 12 and 13.
                const int32_t part = lack / stretching--;
                share.minimum += part;
                lack -= part;
            }
    }

    ZAxis m_axis;
    std::vector<Share> m_shares;
    std::vector<int32_t> m_gapsBefore;
    // Empty until Distribute; GetStart and GetLength need it.
    std::vector<int32_t> m_starts;
};

ZGridLayout::ZGridLayout(ZControl& owner, int32_t columns, bool verticalFill)
    : ZLayout(owner)
    , verticalFill(verticalFill)
{
    SetColumns(columns);
}

void ZGridLayout::SetColumns(int32_t columns)
{
    // The clamp keeps at least one column, which SkipCoveredCells needs to find a cell.
    m_columns = std::clamp(columns, 1, MaxGridSpan);
    // For each column, the first row that no advancing span covers; new columns begin at 0.
    // Members keep their cells, only the next free one may move.
    m_freeRows.resize(size_t(m_columns));
    SkipCoveredCells();
    m_owner.InvalidateMinimalSize();
}

void ZGridLayout::SkipCoveredCells()
{
    // Goes on from m_next itself, row by row. It ends, because the row number grows with each wrap
    // and at last passes the spans.
    for (;; ++m_next.x) {
        if (m_next.x >= m_columns)
            m_next = {0, m_next.y + 1};
        if (m_freeRows[size_t(m_next.x)] <= m_next.y)
            return;
    }
}

void ZGridLayout::SkipCell()
{
    ++m_next.x;
    SkipCoveredCells();
}

void ZGridLayout::AttachControl(ZControl& control)
{
    AddMember(control).cell = m_next;
    SkipCell();
}

void ZGridLayout::SetSpan(ZControl& control, int32_t columns, bool advance, int32_t rows)
{
    Member& member = GetMember(control);
    // The span stops at the grid's right edge. The inner maximum keeps it at 1 for a member that
    // lies beyond the present columns.
    member.span = {std::clamp(columns, 1, std::max(m_columns - member.cell.x, 1)), std::clamp(rows, 1, MaxGridSpan)};
    if (!advance)
        return;
    // With three columns, a span of 2 by 2 from 0, 0 sets the first two entries to 2. The next
    // controls then go to 2, 0 and 2, 1, and after them to 0, 2. SetSpan must therefore come
    // before the next control is attached, which would otherwise already sit in a covered cell.
    for (int32_t x = member.cell.x; x < std::min(member.cell.x + member.span.x, m_columns); ++x)
        m_freeRows[size_t(x)] = std::max(m_freeRows[size_t(x)], member.cell.y + member.span.y);
    SkipCoveredCells();
}

ZSize ZGridLayout::AddMinimalSize(ZSize rest) const
{
    return {std::max(Tracks(*this, 0).GetMinimalLength(), rest.width),
        Tracks::OfRows(*this, nullptr).GetMinimalLength() + rest.height};
}

int32_t ZGridLayout::AddHeightForWidth(int32_t width, int32_t restHeight) const
{
    const Tracks columns(*this, width);
    return Tracks::OfRows(*this, &columns).GetMinimalLength() + restHeight;
}

void ZGridLayout::Place(ZRect& area, int32_t restHeight)
{
    const Tracks columns(*this, area.Width());
    Tracks rows = Tracks::OfRows(*this, &columns);
    // Without verticalFill the rows get just their minimal heights. With it they also take what
    // the rest leaves, but not less than the minimum, even if the area is too low.
    const int32_t height = std::max(rows.GetMinimalLength(), verticalFill ? area.Height() - restHeight : 0);
    rows.Distribute(height);
    for (const Member& member : m_members)
        if (member.control->IsVisible())
            member.control->PlaceInCell(RectAt(area.TopLeft() + ZPoint{columns.GetStart(member), rows.GetStart(member)},
                {columns.GetLength(member), rows.GetLength(member)}));
    area.top += height;
}

ZResizability ZGridLayout::GetResizability() const
{
    // Rows stretch only with verticalFill, as in Place.
    return {AnyStretches(*this, Horizontal), verticalFill && AnyStretches(*this, Vertical)};
}

// --- ZOverlayLayout ---

ZSize ZOverlayLayout::AddMinimalSize(ZSize rest) const
{
    // The members and the rest lie on top of each other, so the largest decides instead of the
    // sum. With countsHidden, hidden members keep their room reserved, and showing one doesn't
    // change the size.
    for (const Member& member : m_members)
        if (countsHidden || member.control->IsVisible())
            rest = MaxSize(rest, member.control->GetCellSize());
    return rest;
}

int32_t ZOverlayLayout::AddHeightForWidth(int32_t width, int32_t restHeight) const
{
    for (const Member& member : m_members)
        if (countsHidden || member.control->IsVisible())
            restHeight = std::max(restHeight, member.control->GetCellHeightForWidth(width));
    return restHeight;
}

void ZOverlayLayout::Place(ZRect& area, int32_t)
{
    // The area is left uncut, so what is laid out next shares it with these members.
    for (const Member& member : m_members)
        if (member.control->IsVisible())
            member.control->PlaceInCell(area);
}

ZResizability ZOverlayLayout::GetResizability() const
{
    return {AnyStretches(*this, Horizontal), AnyStretches(*this, Vertical)};
}

// --- ZCornerLayout ---

// The eight parts of a corner layout, and how thick its four sides are.
class ZCornerLayout::Strips {
public:
    explicit Strips(const ZCornerLayout& layout)
        : m_gap(GetGap(layout))
    {
        using enum Target;
        // This order must be that of the cells in Place, which are matched to the runs by index.
        for (Target target : {LeftTop, RightTop, LeftBottom, RightBottom, Left, Top, Right, Bottom}) {
            m_runs.emplace_back(layout, target == Left || target == Right ? Vertical : Horizontal, target);
            m_sizes[size_t(target)] = m_runs.back().GetMinimalSize();
        }
        const auto thickest = [&](Target a, Target b, Target c) { return MaxSize(Size(a), MaxSize(Size(b), Size(c))); };
        // A side is as thick as the thickest of its strip and its two corners, so that all three
        // line up.
        m_sides = {thickest(Left, LeftTop, LeftBottom).width, thickest(Top, LeftTop, RightTop).height,
            thickest(Right, RightTop, RightBottom).width, thickest(Bottom, LeftBottom, RightBottom).height};
    }

    ZSize AddTo(ZSize center) const
    {
        using enum Target;
        // The center must be wide enough for the top and bottom strips and high enough for those
        // at the sides, since they run along it.
        center = MaxSize(
            center, {std::max(Size(Top).width, Size(Bottom).width), std::max(Size(Left).height, Size(Right).height)});
        return {Stack(Stack(m_sides.left, m_gap, center.width), m_gap, m_sides.right),
            Stack(Stack(m_sides.top, m_gap, center.height), m_gap, m_sides.bottom)};
    }

    ZInsets GetInsets() const
    {
        return {WithGap(m_sides.left, m_gap), WithGap(m_sides.top, m_gap), WithGap(m_sides.right, m_gap),
            WithGap(m_sides.bottom, m_gap)};
    }

    void Place(const ZRect& area) const
    {
        // The center lies within sides and gaps, the inner area within the sides alone. With a
        // left side of 20 and a gap of 5 in an area from 0, the left strip covers 0 to 19 and the
        // top strip starts at 25.
        const ZRect center = GetInsets().Shrink(area);
        const ZRect inner = m_sides.Shrink(area);
        const ZRect cells[] = {
            {area.left, area.top, inner.left - 1, inner.top - 1},
            {inner.right + 1, area.top, area.right, inner.top - 1},
            {area.left, inner.bottom + 1, inner.left - 1, area.bottom},
            {inner.right + 1, inner.bottom + 1, area.right, area.bottom},
            {area.left, center.top, inner.left - 1, center.bottom},
            {center.left, area.top, center.right, inner.top - 1},
            {inner.right + 1, center.top, area.right, center.bottom},
            {center.left, inner.bottom + 1, center.right, area.bottom},
        };
        for (size_t i = 0; i < m_runs.size(); ++i)
            m_runs[i].Place(cells[i]);
    }

private:
    ZSize Size(Target target) const { return m_sizes[size_t(target)]; }

    const int32_t m_gap;
    std::vector<Run> m_runs;
    ZSize m_sizes[8];
    ZInsets m_sides;
};

void ZCornerLayout::AttachControl(ZControl& control, Target target)
{
    const auto old = std::ranges::find(m_members, int32_t(target), [](const Member& member) { return member.cell.x; });
    // The corners come before Left in the enumeration and hold one control each, so a new one
    // displaces the old. The four sides collect their controls in a strip.
    if (target < Target::Left && old != m_members.end())
        RemoveControl(*old->control);
    AddMember(control).cell.x = int32_t(target);
}

ZSize ZCornerLayout::AddMinimalSize(ZSize rest) const
{
    return Strips(*this).AddTo(rest);
}

int32_t ZCornerLayout::GetRestWidth(int32_t width) const
{
    return width - Strips(*this).GetInsets().GetSize().width;
}

int32_t ZCornerLayout::AddHeightForWidth(int32_t, int32_t restHeight) const
{
    // The width isn't used, because the strips keep their minimal sizes and don't wrap.
    return Strips(*this).AddTo({0, restHeight}).height;
}

void ZCornerLayout::Place(ZRect& area, int32_t)
{
    const Strips strips(*this);
    strips.Place(area);
    // Must follow the placing, which needs the whole area.
    area = strips.GetInsets().Shrink(area);
}

ZResizability ZCornerLayout::GetResizability() const
{
    ZResizability result;
    for (const Member& member : m_members) {
        const Target target = Target(member.cell.x);
        const ZAxis axis = target == Target::Left || target == Target::Right ? Vertical : Horizontal;
        // Corners don't stretch, and a side's strip does so only along its run.
        result[axis] |= target >= Target::Left && member.control->IsVisible() && GetRatio(*member.control, axis) > 0;
    }
    return result;
}

// --- ZOccupyBorderLayout ---

ZInsets ZOccupyBorderLayout::GetScaledMargins() const
{
    return {m_owner.ScaleLength(margins.left), m_owner.ScaleLength(margins.top), m_owner.ScaleLength(margins.right),
        m_owner.ScaleLength(margins.bottom)};
}

ZSize ZOccupyBorderLayout::AddMinimalSize(ZSize rest) const
{
    const ZSize own = GetScaledMargins().GetSize();
    // The margins surround the members and the rest alike, so they are added after the larger of
    // both is found.
    const ZSize inside = ZOverlayLayout::AddMinimalSize(rest);
    return {own.width + inside.width, own.height + inside.height};
}

int32_t ZOccupyBorderLayout::GetRestWidth(int32_t width) const
{
    return width - GetScaledMargins().GetSize().width;
}

int32_t ZOccupyBorderLayout::AddHeightForWidth(int32_t width, int32_t restHeight) const
{
    // The members wrap at the width inside the margins, the same that GetRestWidth gives to the
    // rest.
    return ZOverlayLayout::AddHeightForWidth(GetRestWidth(width), restHeight) + GetScaledMargins().GetSize().height;
}

void ZOccupyBorderLayout::Place(ZRect& area, int32_t restHeight)
{
    // Shrinks first, so that the members, and whatever gets this area next, stay inside the
    // margins.
    area = GetScaledMargins().Shrink(area);
    ZOverlayLayout::Place(area, restHeight);
}
