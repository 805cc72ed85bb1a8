/*
 * Scrolls a content panel by giving it its full size and shifting it by the positions of two
 * scroll bars. OnPlacementChanged decides which bars are needed, sets their ranges and sizes the
 * panel; afterwards each change of a bar reaches the panel through FollowBars. The text viewer
 * puts a wrapping text into such a panel and can choose a well-proportioned size for it, and the
 * information window combines that viewer with buttons.
 */
#include "gui/controls/scroller_container.h"
#include "gui/controls/button.h"
#include "gui/core/global_settings.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"
#include <algorithm>
#include <cmath>

using enum ZAxis;

ZScrollerContainer::ZScrollerContainer(ZControl* parent, ZString name, ZAxes<bool> directions, ZControlType type)
    : ZControl(parent, std::move(name), type)
    , m_directions(directions)
    , m_bars{new ZScrollBar(this, "hscrollbar", Horizontal), new ZScrollBar(this, "vscrollbar", Vertical)}
    , m_content(new ZPanel(this, "ScrollerContainer", false))
{
    tabStop = false;
    noStateRepaint = true;
    minimalSizeCoversChildren = false;
    m_content->autoSizeToMinimal = false;
    auto& layout = AddLayout<ZCornerLayout>();
    layout.spacing = GetDefaultMetric(ZStdMetric::ScrollerLayoutSpace);
    layout.AttachControl(*m_bars.x, ZCornerLayout::Target::Bottom);
    layout.AttachControl(*m_bars.y, ZCornerLayout::Target::Right);
    for (ZScrollBar* bar : {m_bars.x, m_bars.y})
        bar->OnChange.AddHandler(this, &ZScrollerContainer::FollowBars);
    // The event is posted in the middle of a layout, and its handler requests another one that
    // takes the new bar into account.
    m_barAppeared.AddHandler(this, [this] { RequestLayout(); });
    SetScrolling(true);
}

void ZScrollerContainer::SetScrolling(bool isOn)
{
    // Scrolls() reads this flag, so it must be set before the loop shows or hides the bars.
    m_isScrolling = isOn;
    InvalidateMinimalSize();
    for (ZAxis axis : {Horizontal, Vertical})
        m_bars[axis]->SetVisible(Scrolls(axis));
}

void ZScrollerContainer::AskForContent()
{
    hidesIdleBars = m_asksForContent = true;
    // Or the first layout would make room for them.
    for (ZScrollBar* bar : {m_bars.x, m_bars.y})
        bar->SetVisible(false);
}

void ZScrollerContainer::ShowNeededBars()
{
    const ZRect room = GetStyle().GetControlRectangles(*this).client;
    const int32_t leastWidth = m_content->GetMinimalSize().width;
    // Each bar takes room from the other direction.
    ZAxes<bool> needs;
    // One bar can make the other necessary. In a room of 200 x 100 with bars 16 thick, content 190
    // wide and 150 high first needs only the vertical bar; the second round finds 184 pixels of
    // width and adds the horizontal one. Two rounds suffice: a vertical bar once needed stays, and
    // if the first round finds none, the second repeats the same result.
    for (int32_t round = 0; round < 2; ++round) {
        const int32_t width = room.Width() - (needs.y ? m_bars.y->GetCellSize().width : 0);
        needs.x = Scrolls(Horizontal) && leastWidth > width;
        const int32_t height = room.Height() - (needs.x ? m_bars.x->GetCellSize().height : 0);
        needs.y |= Scrolls(Vertical) && m_content->GetHeightForWidth(std::max(width, leastWidth)) > height;
    }
    for (ZAxis axis : {Horizontal, Vertical})
        if (m_bars[axis]->SetVisible(needs[axis]) && needs[axis] && m_asksForContent)
            m_barAppeared.Post({this});
}

ZSize ZScrollerContainer::GetContentMinimalSize()
{
    const ZSize size = m_content->GetMinimalSize();
    // A direction that scrolls demands no room, so the parent may make the container smaller than
    // its content. After AskForContent the full size is requested in both directions.
    const auto isFree = [this](ZAxis axis) { return Scrolls(axis) && !m_asksForContent; };
    return {isFree(Horizontal) ? 0 : size.width, isFree(Vertical) ? 0 : size.height};
}

void ZScrollerContainer::OnPlacementChanged()
{
    // This comes first because the client rectangle read below depends on which bars take up room.
    if (hidesIdleBars)
        ShowNeededBars();
    ZControl::OnPlacementChanged();
    // Gives the bar the range 0..length - 1 with the visible length as its page: a view of 300 on
    // content of 1000 can scroll to 700. Without scrolling, length equals view, which disables the
    // bar and returns it to 0.
    const auto fit = [this](ZAxis axis, int32_t view, int32_t needed) {
        ZScrollBar& bar = *m_bars[axis];
        const int32_t length = Scrolls(axis) ? std::max(needed, view) : view;
        bar.SetRange(0, length - 1, bar.GetPosition(), view);
        return length;
    };
    // The width must be known first, since the height of wrapped text depends on it.
    const int32_t width = fit(Horizontal, GetClientRect().Width(), m_content->GetMinimalSize().width);
    const int32_t height = fit(Vertical, GetClientRect().Height(), m_content->GetHeightForWidth(width));
    m_content->SetPlacementSize({width, height});
    // SetRange was called without notify, yet it may have moved a position back when the view
    // grew, so the panel is shifted here.
    FollowBars();
}

void ZScrollerContainer::FollowBars()
{
    m_content->SetScrollOffset({-m_bars.x->GetPosition(), -m_bars.y->GetPosition()});
}

void ZScrollerContainer::RevealDescendant(ZControl& focused)
{
    if (!m_content->Contains(&focused))
        return;
    // The difference of the window positions converts the rectangle to the content's coordinates,
    // in which the bars count, however deeply the control is nested. Right and bottom belong to
    // the rectangle, hence the + 1 for ScrollIntoView.
    const ZRect rect = focused.GetRect() + (focused.GetWindowPosition() - m_content->GetWindowPosition());
    m_bars.x->ScrollIntoView(rect.left, rect.right + 1, true);
    m_bars.y->ScrollIntoView(rect.top, rect.bottom + 1, true);
}

bool ZScrollerContainer::OnMouseWheel(const ZMouseInput& input)
{
    const bool isWanted = scrollsWithPlainWheel || ZGlobalSettings::Get().enableScrollingWithoutCtrl || input.HasCtrl()
        || input.HasAlt() || input.HasShift();
    // The vertical bar has precedence; the wheel moves the horizontal one only when the vertical
    // one is disabled because everything fits. If neither can scroll, the event is left unhandled.
    for (ZAxis axis : {Vertical, Horizontal}) {
        if (isWanted && m_bars[axis]->IsEnabled()) {
            m_bars[axis]->ScrollByWheel(input.value);
            return true;
        }
    }
    return false;
}

ZPanel& AddScreenScroller(ZControl& parent)
{
    auto* scroller = new ZScrollerContainer(&parent, "Scroller", {true, true}, ZControlType::Empty);
    scroller->AskForContent();
    parent.SetClientControl(scroller);
    return scroller->GetContent();
}

static constexpr int32_t ViewerMargin = 10;

ZTextViewer::ZTextViewer(ZControl* parent, ZString name, ZCaption caption, bool fit)
    : ZScrollerContainer(parent, std::move(name))
{
    AddLayout<ZOccupyBorderLayout>(ZInsets{ViewerMargin, ViewerMargin, ViewerMargin, ViewerMargin});
    scrollsWithPlainWheel = true;
    // The text has to wrap, as its height is computed for a given width.
    caption.textFlags &= ~ZText_SingleLine;
    m_text = new ZStatic(&GetContent(), "static", std::move(caption), true);
    m_text->minimalClientSize.width = 200;
    m_text->plastic = true;
    GetContent().SetClientControl(m_text);
    if (fit)
        FitToText();
}

bool ZTextViewer::ScrollByKey(const ZInputEvent& event)
{
    using enum ZKey;
    constexpr ZKey keys[] = {Up, Down, PageUp, PageDown, Home, End};
    return event.kind == ZInput::KeyDown && std::ranges::count(keys, event.key)
        && GetContent().GetHeight() > GetClientRect().Height() && GetScrollBar(Vertical).ProcessKeyboardEvent(event);
}

void ZTextViewer::FitToText()
{
    const ZSize screen = GetWorkAreaSizeScaled();
    // Half the screen in each direction, rounded up, in pixels.
    const ZSize most{ScaleLength((screen.width + 1) / 2), ScaleLength((screen.height + 1) / 2)};
    ZControlStyle style = m_text->GetDrawerStyle();
    const ZCaption& caption = m_text->GetCaptionMember();

    ZSize size = caption.Measure(style);
    if (size.width > most.width)
        size = {most.width, caption.MeasureHeight(style, most.width)};
    // With a limit of 960 x 540, a text measured as 960 x 100 gets the width sqrt(960 * 100 * 960
    // / 540) = 413, and so a height of about 232 before wrapping is measured again. A text higher
    // than the limit keeps the full width and scrolls.
    if (size.height <= most.height) {
        // The same area in the proportions of the screen, but never narrower than a word.
        const double width = std::sqrt(double(most.width) * size.height * size.width / std::max(most.height, 1));
        size.width = std::min(std::max(int32_t(width), caption.GetMinimalWidth(style)), most.width);
        size.height = caption.MeasureHeight(style, size.width);
    }
    const double scale = GetStyle().GetScale();
    // Minimal sizes are stored unscaled. Rounding up keeps the text from getting less width than
    // was measured, which could add a line.
    m_text->minimalClientSize = {int32_t(std::ceil(size.width / scale)), 0};
    // A longer word, such as a path, is broken.
    m_text->maximalSize.width = m_text->minimalClientSize.width;
    // The margins lie inside the viewer's client area.
    minimalClientSize.height = int32_t(std::ceil(std::min(size.height, most.height) / scale)) + 2 * ViewerMargin;
}

ZInformationWindow::ZInformationWindow(ZControl* owner, ZString name, const ZCaption& caption, const ZString& title,
    bool cancellable, const ZCaption& okCaption, const ZCaption& cancelCaption)
    : ZControl(nullptr, std::move(name))
{
    MakeTopLevelWindow(owner, title.IsEmpty() ? "Information" : title);
    auto* viewer = new ZTextViewer(this, "viewer", caption, true);
    viewer->controlType = ZControlType::NoBackground;
    // GetViewer casts the client control to ZTextViewer, so no other control may take this place.
    SetClientControl(viewer);
    if (cancellable)
        AddCancelButton(*this, ZModal_Ok, okCaption, cancelCaption);
    else
        AddCloseButton(*this, okCaption);
}

bool ZInformationWindow::ProcessMouseEvent(ZControl* child, const ZInputEvent& event)
{
    // The viewer gets keys first; those it doesn't use, or can't because the text fits, go on to
    // the normal handling.
    return (event.IsKey() && GetViewer().ScrollByKey(event)) || ZControl::ProcessMouseEvent(child, event);
}
