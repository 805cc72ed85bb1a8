/*
 * Works out how large controls must be and where they stand in their window. A change clears the
 * measures up to the root and asks for one tick, while UpdateLayout does the work at once through
 * LayOutWindow. Measure fills m_minimalSize and m_measures, and PlaceTree turns them into
 * positions and rectangles, asking GetInsideHeightForWidth for the heights that go with the real
 * width. Setters test runningLayouts in the window's state, so that a size stored during a pass
 * doesn't request the next one. Collapsing keeps the expanded size in m_size and lets GetSize
 * report the smaller one.
 */
#include "foundation/text/exception.h"
#include "foundation/text/number.h"
#include "gui/core/input_router.h"
#include "gui/core/layout.h"
#include "gui/core/native_window.h"
#include "gui/core/styles.h"
#include "gui/core/window_state.h"
#include "gui/core/windows.h"
#include <algorithm>

// A layout is two passes. Measuring goes from the leaves up and touches only what is marked as unmeasured. Placing goes
// from the root down over all that is visible, and invalidates only what has moved.

// --- Layouts and the client control ---

void ZControl::AdoptLayout(ZLayout* layout)
{
    // The control owns the layout from here on and deletes it with its list, so the caller must
    // not.
    m_layouts.emplace_back(layout);
    InvalidateMinimalSize();
}

ZLayout* ZControl::GetLastLayout() const
{
    return m_layouts.empty() ? nullptr : m_layouts.back().get();
}

void ZControl::MoveLayoutToFront(ZLayout& layout)
{
    const auto found = std::ranges::find(m_layouts, &layout, &std::unique_ptr<ZLayout>::get);
    // The others keep their order: moving c in a, b, c gives c, a, b. The order matters because
    // the front layout is the outermost and takes its share of the client area first.
    if (found != m_layouts.end())
        std::rotate(m_layouts.begin(), found, found + 1);
    InvalidateMinimalSize();
}

void ZControl::ClearLayouts()
{
    m_layouts.clear();
    InvalidateMinimalSize();
}

void ZControl::SetClientControl(ZControl* child)
{
    if (child == m_clientControl)
        return;
    if (child) {
        child->SetParent(this);
        // Takes the child out of a layout that still holds it, so that one owner sets its size.
        // This doesn't come back here for the same parent, since the child isn't its client
        // control yet.
        child->LeavePlacement();
    }
    // As a free child it starts from the client area's corner.
    if (m_clientControl)
        m_clientControl->m_position = {};
    // The former client control remains a child of this one. Passing null therefore ends the
    // placement, not the parenthood.
    m_clientControl = child;
    InvalidateMinimalSize();
}

void ZControl::LeavePlacement()
{
    if (m_ownerLayout)
        m_ownerLayout->RemoveControl(*this);
    else if (m_parent && m_parent->m_clientControl == this)
        m_parent->SetClientControl(nullptr);
}

ZResizability ZControl::GetResizability() const
{
    ZResizability result;
    if (m_clientControl && m_clientControl->m_isVisible)
        result = m_clientControl->GetResizability();
    // An axis is resizable as soon as the visible client control or one of the layouts is. With
    // neither, the result stays at its default.
    for (const auto& layout : m_layouts) {
        const ZResizability own = layout->GetResizability();
        result = {result.x || own.x, result.y || own.y};
    }
    return result;
}

// --- Position and size ---

void ZControl::SetPosition(ZPoint position)
{
    const bool isMoved = std::exchange(m_position, position) != position;
    if (IsRoot()) {
        // An explicit position cancels the centring. The native window keeps the size it has at
        // this moment, which is read back from it rather than taken from m_size.
        windowFlags.moveToScreenCenter = false;
        if (auto* native = GetNativeWindow(*this))
            native->setRect(ToNative(RectAt(position, SizeOf(FromNative(native->rect())))));
    } else if (isMoved && !StateOf(*this).runningLayouts) {
        // The parent's minimal size may cover its free children, so moving one of them can change
        // it.
        m_parent->InvalidateMinimalSize();
    }
}

ZSize ZControl::GetSize() const
{
    // While collapsed, m_size still holds the expanded size. With m_size {200, 150} and collapsed
    // {80, 24} the control reports {200, 24}.
    return IsCollapsed() ? ZSize{std::max(m_size.width, m_measures.collapsed.width), m_measures.collapsed.height}
                         : m_size;
}

void ZControl::SetSize(ZSize size)
{
    const ZControlPtr self(this);
    // One side of zero or less discards both: {300, 0} gives the whole minimal size, not a width
    // of 300. Otherwise each side is raised to the minimum.
    const bool isGiven = size.width > 0 && size.height > 0;
    SetPlacementSize(isGiven ? MaxSize(size, m_minimalSize) : m_minimalSize);
    if (self && StateOf(*this).needsLayout)
        UpdateLayout();
}

void ZControl::SetPlacementSize(ZSize size)
{
    // The exchange stands first so that the size is stored even during a pass, when nothing
    // further is requested.
    if (std::exchange(m_size, size) == size || StateOf(*this).runningLayouts)
        return;
    if (m_parent)
        m_parent->InvalidateMinimalSize();
    else
        UpdateLayout();
}

void ZControl::SetScrollOffset(ZPoint offset)
{
    // Scrolling changes no sizes, so recomputing places and visible rectangles is enough. Before
    // the first layout the offset is just stored.
    if (std::exchange(m_scrollOffset, offset) != offset && StateOf(*this).IsLaidOut() && !StateOf(*this).runningLayouts)
        UpdatePlacesOfTree();
}

void ZControl::FixMinimalSize(std::optional<ZSize> size)
{
    m_fixedMinimalSize = size;
    // Without a fixed size the old minimum remains in use until the next measuring replaces it.
    m_minimalSize = size.value_or(m_minimalSize);
    InvalidateMinimalSize();
}

// --- Requests ---

void ZControl::InvalidateMinimalSize()
{
    // A parent's minimum is built from its children's, so the marks must reach the root.
    for (ZControl* control = this; control; control = control->m_parent)
        control->m_measures.isValid = false;
    // Many changes share one tick, because only the first finds needsLayout unset. During a pass
    // the flag is left alone.
    if (ZWindowState& state = StateOf(*this); !state.runningLayouts && !std::exchange(state.needsLayout, true))
        ZWindows::Get().RequestTick();
}

void ZControl::MarkTreeUnmeasured()
{
    m_measures.isValid = false;
    for (ZControl* child : m_children)
        child->MarkTreeUnmeasured();
}

void ZControl::UpdateLayout()
{
    if (StateOf(*this).IsLaidOut())
        m_window->LayOutWindow();
}

void ZControl::RequestLayout()
{
    if (StateOf(*this).runningLayouts)
        return;
    // Measure skips a control that is still valid, so the descendants are marked here and the
    // ancestors by the next call. Invalidating the place repaints the control even if the layout
    // moves nothing.
    MarkTreeUnmeasured();
    InvalidateMinimalSize();
    InvalidatePlace();
    UpdateLayout();
}

void ZControl::RequestLayoutAfterSizeChange()
{
    // Measure doesn't go below the present size unless sizeIsMinimal says so. Clearing it lets a
    // control 200 wide shrink to a new minimum of 120.
    if (autoSizeToMinimal && !IsPlacedByParent() && !StateOf(*this).runningLayouts)
        m_size = {};
    if (StateOf(*this).IsLaidOut())
        RequestLayout();
    else
        UpdateMinimalSizes();
}

void ZControl::UpdateMinimalSizes()
{
    MarkTreeUnmeasured();
    InvalidateMinimalSize();
    const ZLayoutScope scope(*this);
    if (IsRoot())
        MeasureWindow();
    else
        Measure();
}

void ZControl::RecalculateLayout()
{
    ZWindowState& state = StateOf(*this);
    if (!state.IsLaidOut() || !IsShownUpToRoot(false))
        return;
    // Places this control and what is below it, without asking the ancestors for a new size.
    // During a pause only the need is noted, and the end of the last ZLayoutPause makes up for it.
    InvalidatePlace();
    if (state.layoutPauses && !state.runningLayouts) {
        state.needsLayout = true;
        return;
    }
    const ZLayoutScope scope(*this);
    PlaceTree();
}

void ZControl::RecalculateWindowLayout()
{
    if (StateOf(*this).runningLayouts)
        return;
    m_window->MarkTreeUnmeasured();
    m_window->InvalidatePlace();
    m_window->LayOutWindow();
}

ZLayoutPause::ZLayoutPause(const ZControl& control)
    : m_window(&control.GetWindow())
{
    if (m_window)
        ++StateOf(*m_window).layoutPauses;
}

ZLayoutPause::~ZLayoutPause()
{
    // Pauses nest, and the last one to end lays out if something asked for it meanwhile. The
    // window may have been deleted or have become a child since, so both are tested before the
    // counter is touched. An exception leaving a destructor would end the program, hence the
    // Guard.
    if (m_window && m_window->IsRoot() && --StateOf(*m_window).layoutPauses == 0 && StateOf(*m_window).needsLayout)
        Guard("ZLayoutPause", [&] { m_window->UpdateLayout(); });
}

// --- Measuring ---

int32_t ZControl::ComputePlasticSize(ZAxis, int32_t)
{
    // A control that sets plastic or plasticAdaptSize must override this, because measuring then
    // calls it. Horizontal takes a width and returns the height for it, Vertical the reverse.
    throw ZException("Service \"compute plastic control size\" is not implemented.", ZErrorCode::NotImplemented);
}

ZSize ZControl::GetScaledMaximalSize() const
{
    // A length above 1'000'000 counts as unlimited and isn't scaled, since the product could
    // overflow.
    const auto scale = [&](int32_t length) { return length > 1'000'000 ? INT32_MAX : ScaleLength(length); };
    return {scale(maximalSize.width), scale(maximalSize.height)};
}

void ZControl::Measure()
{
    if (m_measures.isValid)
        return;
    const ZControlPtr self(this);
    ZStyles& style = GetStyle();
    UpdateBorders();
    m_isStyleAttached = true;
    style.UpdateControl(*this);
    // Children come first, as the sizes below are built from theirs. False means that this control
    // was deleted meanwhile.
    if (!ForEachChild(*this, [](ZControl& child) { child.Measure(); }))
        return;
    ZSize inside = MeasureInside();
    if (!self)
        return;
    // Runs backwards because the last layout is the innermost: each earlier one adds its own need
    // around what is inside it.
    if (useLayouts)
        for (auto layout = m_layouts.rbegin(); layout != m_layouts.rend(); ++layout)
            inside = (*layout)->AddMinimalSize(inside);
    inside = MaxSize(inside, {ScaleLength(minimalClientSize.width), ScaleLength(minimalClientSize.height)});

    ZSize bar;
    // Notes whether the height depends on the width. This is inherited from children that the
    // parent places, while a free child keeps its own size and has no influence.
    m_measures.wraps = plastic;
    for (const ZControl* child : m_children) {
        if (child->styleOverlay && child->m_isVisible)
            bar = child->m_minimalSize;
        m_measures.wraps |= child->m_measures.wraps && child->IsPlacedByParent();
    }
    ZSize size = MaxSize(style.GetControlSize(*this, inside), bar);
    AddExtraExtent(size);
    // A fixed minimum replaces the computed one entirely and isn't cut by the maximal size.
    m_minimalSize = m_fixedMinimalSize.value_or(MinSize(size, GetScaledMaximalSize()));

    const ZControlFrame frame = style.GetFrame(*this);
    m_measures.border = MaxSize({ScaleLength(layoutBorder.x), ScaleLength(layoutBorder.y)}, frame.border);
    m_measures.collapsed = {bar.width, frame.captionBarHeight};
    // The width -1 marks the remembered height as empty, so GetHeightForWidth computes it anew
    // after each measuring.
    m_measures.wrapped = {-1, 0};
    m_measures.isValid = true;

    // Windows and the members of layouts get their sizes later.
    if (m_parent && autoSizeToMinimal && (!IsPlacedByParent() || m_size == ZSize{}))
        m_size = MaxSize({sizeIsMinimal.x ? 0 : m_size.width, sizeIsMinimal.y ? 0 : m_size.height}, m_minimalSize);
}

// What the layouts must leave: for the control's own content, its free children and its client control.
ZSize ZControl::MeasureInside()
{
    const ZControlPtr self(this);
    ZSize content = GetContentMinimalSize();
    if (self && plasticAdaptSize)
        content = FindPlasticSize(MaxSize(content, {ScaleLength(minimalClientSize.width), 0}));
    if (!self)
        return {};
    // The content must reach the far corner of each visible free child: one at {10, 20} with size
    // {100, 30} asks for at least {110, 50}.
    if (minimalSizeCoversChildren)
        for (const ZControl* child : m_children)
            if (child->m_isVisible && !child->IsPlacedByParent() && !child->overlayControl && !child->styleOverlay)
                content = MaxSize(
                    content, {child->m_position.x + child->GetWidth(), child->m_position.y + child->GetHeight()});
    // Stored before the client control is added, because GetInsideHeightForWidth adds that one
    // again for the real width.
    m_measures.content = content;
    if (!useLayouts || !m_clientControl || !m_clientControl->m_isVisible)
        return content;
    const ZSize cell = m_clientControl->GetCellSize();
    const ZAxes<int32_t> border = m_clientControl->plasticBorder;
    return MaxSize(content, {cell.width + 2 * ScaleLength(border.x), cell.height + 2 * ScaleLength(border.y)});
}

// Halves its way from the narrowest and the widest shape of the content towards the wanted proportions.
ZSize ZControl::FindPlasticSize(ZSize least)
{
    // First the height for the width, then the width which that height really needs, so unused
    // width is dropped.
    const auto shapeFor = [&](int32_t width) {
        const int32_t height = ComputePlasticSize(ZAxis::Horizontal, std::max(width, least.width));
        return ZSize{std::max(ComputePlasticSize(ZAxis::Vertical, height), least.width), height};
    };
    const ZRect screen = GetWorkArea(*m_window);
    if (screen.IsEmpty())
        return MaxSize(least, shapeFor(least.width));
    const int32_t side = std::min(screen.Width(), screen.Height());
    // The wanted width for a height of one. A work area of 1920 by 1080 gives 1 times
    // plasticScale, one of 1080 by 1920 gives 0.5625 times it.
    const double aspect = double(side) / screen.Height() * plasticScale;
    const auto badness = [&](ZSize shape) {
        // The badness is 1 for the wanted proportions and grows alike in both directions: with
        // aspect 1, 200 by 100 and 100 by 200 both get 2.
        const double ratio = aspect * std::max(shape.height, 1) / std::max(shape.width, 1);
        return std::max(ratio, 1 / ratio);
    };

    ZSize narrow{least.width, ComputePlasticSize(ZAxis::Horizontal, least.width)};
    ZSize wide = shapeFor(GetStyle().ToContentLength(*this, ZAxis::Horizontal, side));
    // Each round replaces the end with the worse proportions by a shape in between, and four
    // rounds limit the calls of ComputePlasticSize.
    for (int round = 0; round < 4; ++round) {
        // Guesses the width from the mean height: with aspect 1 and heights of 300 and 100 it
        // tries 200. A guess outside the two ends would gain nothing, so the middle of their
        // widths is tried instead.
        ZSize middle = shapeFor(RoundToInt(aspect * (narrow.height + wide.height)) / 2);
        if (middle.width <= narrow.width || middle.width >= wide.width)
            middle = shapeFor((narrow.width + wide.width) / 2);
        (badness(narrow) > badness(wide) ? narrow : wide) = middle;
    }
    return MaxSize(least, wide);
}

int32_t ZControl::GetHeightForWidth(int32_t width)
{
    const ZControlPtr self(this);
    if (!m_measures.isValid) {
        const ZLayoutScope scope(*this);
        Measure();
        if (!self)
            return 0;
    }
    // Without wrapping content, or with a fixed minimum, the width makes no difference.
    if (!m_measures.wraps || m_fixedMinimalSize)
        return m_minimalSize.height;
    // One result is remembered, for the last width asked. Measuring and placing tend to ask for
    // the same one repeatedly.
    if (m_measures.wrapped.width != width) {
        const ZStyles& style = GetStyle();
        const int32_t inside = GetInsideHeightForWidth(0, style.ToContentLength(*this, ZAxis::Horizontal, width));
        const int32_t height = style.FromContentLength(*this, ZAxis::Vertical, inside);
        // The maximum cuts first and the minimum has the last word. With limits of 40 and 80, a
        // height of 90 becomes 80 and one of 30 becomes 40.
        m_measures.wrapped = {width, std::max(std::min(height, GetScaledMaximalSize().height), m_minimalSize.height)};
    }
    return m_measures.wrapped.height;
}

// The height of the layouts from that one on, with all inside them. Notes for each layout what its rest needs.
int32_t ZControl::GetInsideHeightForWidth(size_t firstLayout, int32_t width, int32_t* restHeights)
{
    // They are placed also when the minimal size leaves them out.
    const bool countsLayouts = useLayouts || restHeights;
    if (countsLayouts && firstLayout < m_layouts.size()) {
        const ZLayout& layout = *m_layouts[firstLayout];
        // The width is handed inward, less what each layout takes, and the heights are added up on
        // the way back.
        const int32_t rest = GetInsideHeightForWidth(firstLayout + 1, layout.GetRestWidth(width), restHeights);
        if (restHeights)
            restHeights[firstLayout] = rest;
        return layout.AddHeightForWidth(width, rest);
    }
    int32_t height = m_measures.content.height;
    // Borders can use up the whole width, so at least 1 is passed on.
    if (plastic)
        height = std::max(height, ComputePlasticSize(ZAxis::Horizontal, std::max(width, 1)));
    if (countsLayouts && m_clientControl && m_clientControl->m_isVisible)
        height = std::max(
            height, m_clientControl->GetCellHeightForWidth(width) + 2 * ScaleLength(m_clientControl->plasticBorder.y));
    return height;
}

// --- Cells ---

int32_t ZControl::GetWantedLength(ZAxis axis) const
{
    if (IsCollapsed())
        return axis == ZAxis::Vertical ? m_measures.collapsed.height : m_minimalSize.width;
    // A size set by hand counts only if nothing else determines it. With a minimum of 80 and a
    // size of 120 the control wants 120, but with a layoutRatio on that axis it wants 80.
    const bool keepsSize = !autoSizeToMinimal && layoutRatio[axis] == 0 && !plastic;
    return std::max(LengthOf(m_minimalSize, axis), keepsSize ? LengthOf(m_size, axis) : 0);
}

ZSize ZControl::GetCellSize() const
{
    return {GetWantedLength(ZAxis::Horizontal) + 2 * m_measures.border.width,
        GetWantedLength(ZAxis::Vertical) + 2 * m_measures.border.height};
}

static bool FillsCell(const ZControl& control, ZAxis axis)
{
    return control.layoutRatio[axis] != 0 || control.plastic || control.layoutPlacement == ZPlace_Fill
        || control.layoutSaveRatio.x || control.layoutSaveRatio.y;
}

int32_t ZControl::GetCellHeightForWidth(int32_t cellWidth)
{
    const ZSize cell = GetCellSize();
    if (!m_measures.wraps || IsCollapsed())
        return cell.height;
    const ZSize border = m_measures.border;
    // A control that doesn't fill its cell wraps at its own wanted width, however wide the cell
    // is. One that fills a cell of 200 with a border of 5 wraps at 190.
    const int32_t width = (FillsCell(*this, ZAxis::Horizontal) ? cellWidth : cell.width) - 2 * border.width;
    return std::max(cell.height, GetHeightForWidth(width) + 2 * border.height);
}

void ZControl::PlaceInCell(const ZRect& cell)
{
    const ZSize border = m_measures.border;
    const ZRect area = ZInsets{border.width, border.height, border.width, border.height}.Shrink(cell);
    // A cell smaller than the borders leaves no room instead of a negative one.
    const ZSize room = MaxSize(SizeOf(area), {});
    ZSize size = room;
    uint8_t placement = layoutPlacement;

    if (layoutSaveRatio.x && layoutSaveRatio.y && m_minimalSize.width > 0 && m_minimalSize.height > 0) {
        // The tighter side decides, compared by cross products in 64 bits. A minimum of 40 by 20
        // in a room of 100 by 80 gives 2000 and 3200, and the smaller one yields 100 by 50.
        const int64_t product
            = std::min(int64_t(room.width) * m_minimalSize.height, int64_t(room.height) * m_minimalSize.width);
        size = {int32_t(product / m_minimalSize.height), int32_t(product / m_minimalSize.width)};
        placement = ZPlace_Center;
    } else {
        if (!FillsCell(*this, ZAxis::Horizontal))
            size.width = GetWantedLength(ZAxis::Horizontal);
        if (!FillsCell(*this, ZAxis::Vertical))
            size.height = GetCellHeightForWidth(cell.Width()) - 2 * border.height;
    }
    if (IsCollapsed())
        size.height = m_measures.collapsed.height;

    // Left and top win if both flags of an axis are set, and with neither the control is centred:
    // a spare 30 gives 0, 30 or 15. A control larger than its room has a negative spare and, when
    // centred, sticks out on both sides.
    const auto offset = [&](int32_t spare, ZPlacement start, ZPlacement end) {
        return placement & start ? 0 : placement & end ? spare : spare / 2;
    };
    m_position = {area.left + offset(room.width - size.width, ZPlace_Left, ZPlace_Right),
        area.top + offset(room.height - size.height, ZPlace_Top, ZPlace_Bottom)};
    // The collapsed height was needed for the position only. The expanded one stays in m_size for
    // the way back.
    m_size = {size.width, IsCollapsed() ? m_size.height : size.height};
}

// --- Placing ---

void ZControl::InvalidatePlace() const
{
    const auto& native = StateOf(*this).native;
    if (native && !m_visibleRect.IsEmpty() && IsShownUpToRoot())
        native->Invalidate(m_visibleRect + m_windowPosition);
}

// The window position and the visible rectangle, from the parent's.
void ZControl::UpdatePlace()
{
    ZPoint windowPosition;
    ZRect visible = GetRect();
    if (m_parent) {
        ZPoint origin = m_position;
        ZRect limit = m_parent->m_visibleRect;
        // A placed control counts from the parent's corner, a free one from the client area's
        // corner, and both scroll and are clipped to that area. An overlay control does neither.
        if (IsPlacedByParent() && !overlayControl) {
            origin = origin + m_scrollOffset;
            limit = limit.Intersected(m_parent->m_wholeClientRect);
        } else if (!overlayControl) {
            origin = origin + m_scrollOffset + m_parent->m_clientRect.TopLeft();
            limit = limit.Intersected(m_parent->m_clientRect);
        }
        windowPosition = m_parent->m_windowPosition + origin;
        // Shifts the limit into the control's own coordinates. A limit of {0, 0, 100, 100} and an
        // origin of {30, 80} leave {0, 0, 50, 20} of a control of 50 by 50.
        visible = visible.Intersected(limit - origin);
    }
    // Empty rectangles may differ in their numbers. Making them equal keeps the comparison below
    // from seeing a change.
    if (visible.IsEmpty())
        visible = {};
    if (windowPosition == m_windowPosition && visible == m_visibleRect && GetSize() == m_placedSize)
        return;
    // Called before and after the change, to repaint both the place left behind and the new one.
    InvalidatePlace();
    m_windowPosition = windowPosition;
    m_visibleRect = visible;
    InvalidatePlace();
}

void ZControl::UpdatePlacesOfTree()
{
    // Comes before the children, which compute their places from this one.
    UpdatePlace();
    for (ZControl* child : m_children)
        if (child->m_isVisible)
            child->UpdatePlacesOfTree();
}

void ZControl::PlaceTree()
{
    const ZControlPtr self(this);
    const ZRect oldClient = m_clientRect;
    UpdatePlace();
    OnPlacementChanged();
    if (!self)
        return;
    // A shifted client area needs repainting even if the control's outer place is the same.
    if (m_clientRect != oldClient)
        InvalidatePlace();
    const bool isAlive = ForEachChild(*this, [](ZControl& child) {
        if (child.m_isVisible)
            child.PlaceTree();
    });
    // Comes last, when the children stand in their new places. The exchange hands over the old
    // size and stores the new one, so the handler is called once per change.
    if (isAlive && m_placedSize != GetSize())
        OnSizeChanged(std::exchange(m_placedSize, GetSize()), GetSize());
}

void ZControl::OnPlacementChanged()
{
    const ZControlPtr self(this);
    ZStyles& style = GetStyle();
    m_isStyleAttached = true;
    style.UpdateControl(*this);
    // For what an override or the style has just changed. The size is the parent's matter now.
    const ZSize size = m_size;
    Measure();
    if (!self)
        return;
    m_size = size;

    ZControlRectangles rectangles = style.GetControlRectangles(*this);
    AdjustClientRectangle(rectangles.content, rectangles.client);
    m_contentRect = rectangles.content;
    // m_wholeClientRect keeps the full area, to which placed children are clipped, before
    // m_clientRect is handed to the layouts.
    m_clientRect = m_wholeClientRect = rectangles.client;

    if (!m_layouts.empty()) {
        std::vector<int32_t> restHeights(m_layouts.size());
        // The recursion starts at layout 1 and fills the entries from there on. Its return value
        // is what layout 0 must leave for the rest, so with three layouts entries 1 and 2 are set
        // inside and entry 0 here.
        restHeights[0]
            = GetInsideHeightForWidth(1, m_layouts[0]->GetRestWidth(m_clientRect.Width()), restHeights.data());
        for (size_t i = 0; i < m_layouts.size(); ++i)
            m_layouts[i]->Place(m_clientRect, restHeights[i]);
    }
    if (m_clientControl)
        m_clientControl->PlaceInCell(m_clientRect);
}

// --- Collapsing ---

void ZControl::ToggleSizeMode()
{
    SetSizeMode(IsCollapsed() ? ZSizeMode::Normal : ZSizeMode::Alternative);
}

void ZControl::LinkSizeMode(ZControl& other)
{
    if (!other.m_sizeModeGroup)
        other.m_sizeModeGroup = std::make_shared<std::vector<ZControlPtr<>>>(1, &other);
    if (m_sizeModeGroup == other.m_sizeModeGroup)
        return;
    // Only this control changes groups. Those it was linked with before stay linked among
    // themselves.
    if (m_sizeModeGroup)
        std::erase(*m_sizeModeGroup, this);
    m_sizeModeGroup = other.m_sizeModeGroup;
    m_sizeModeGroup->push_back(this);
    SetSizeMode(other.m_sizeMode);
}

void ZControl::SetSizeMode(ZSizeMode mode)
{
    // This also ends the round through the group: linked controls call each other, and those that
    // already have the mode return here.
    if (mode == m_sizeMode)
        return;
    const ZControlPtr self(this);
    // A copy, because the handlers below may link controls anew or delete them while the loop
    // runs.
    const auto group = m_sizeModeGroup ? *m_sizeModeGroup : std::vector<ZControlPtr<>>();
    const ZSize windowBefore = m_window->m_size;
    const ZSize expanded = m_size;
    m_sizeMode = mode;

    // A window that grew for this control gives the room back.
    if (IsCollapsed() && m_parent) {
        // Takes back the difference between expanded and collapsed: 300 against 100 makes the
        // window 200 narrower.
        if (m_hasGrownWindow.x)
            m_window->m_size.width -= std::max(0, expanded.width - m_measures.collapsed.width);
        if (m_hasGrownWindow.y)
            m_window->m_size.height -= std::max(0, expanded.height - m_measures.collapsed.height);
    }
    SetCaptionType(m_captionType);
    if (self && !IsCollapsed())
        m_hasGrownWindow = {m_window->m_size.width > windowBefore.width, m_window->m_size.height > windowBefore.height};
    // The focus may stay on a control that is still reachable, such as one in the style overlay.
    // Otherwise it would be stuck in a part that no longer shows.
    if (self && IsCollapsed() && Contains(GetFocusedControl()) && !GetFocusedControl()->CanTakeFocus())
        ZInputRouter::MoveFocusAway(*GetFocusedControl());
    if (self)
        OnSizeModeChanged();
    for (const ZControlPtr<>& linked : group)
        if (linked)
            linked->SetSizeMode(mode);
}
