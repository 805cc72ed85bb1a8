/*
 * Keeps a view, given by a start and a span, inside a range and shows it as the thumb of a scroll
 * bar with zoom buttons. Changes are written into the View first. Update then cuts it to the
 * range, writes it back and refreshes bar and buttons. With notify it also repaints the target and
 * executes OnChange, through which linked zoomers, who share one View, refresh each other.
 */
#include "gui/controls/zoomer.h"
#include "gui/controls/button.h"
#include "gui/controls/control_help.h"
#include "gui/controls/scroll_bar.h"
#include "gui/core/layout.h"
#include <cmath>

// The scroll bar's last unit stands for the end of the range.
static constexpr int32_t BarMaximum = (1 << 30) - 1;

static double ReadFinite(const ZXmlItem& item, const ZXmlKey& key, double otherwise)
{
    const double value = item.GetAttributeDouble(key, otherwise);
    // A NaN fails this comparison too, so it is replaced like an infinite or huge value.
    return std::abs(value) < 1e300 ? value : otherwise;
}

ZZoomer::ZZoomer(
    ZControl* parent, ZString name, ZAxis axis, double minimum, double maximum, uint8_t buttons, double minimumSpan)
    : ZControl(parent, std::move(name), ZControlType::Empty)
    , m_minimumSpan(minimumSpan)
    , m_buttons(buttons)
{
    tabStop = false;
    saveSubcontrolState = false;
    Build(axis);
    SetView(minimum, maximum, minimum, maximum - minimum);
}

void ZZoomer::Build(ZAxis axis)
{
    // ReadDescription builds a second time, so each pointer to a child is assigned anew below,
    // with null for a button that m_buttons leaves out.
    DeleteChildren();
    const bool isHorizontal = axis == ZAxis::Horizontal;
    layoutRatio = {0, 0};
    layoutRatio[axis] = 100;
    m_bar = new ZScrollBar(this, "ScrollBar", axis);
    m_bar->layoutPlacement = ZPlace_Center;
    SetClientControl(m_bar);
    m_bar->OnChange.AddHandler(this, [this] {
        // A position near the end can ask for more than fits: with a range of 0 to 10 and a span
        // of 4, Update turns a start of 8 into 6.
        m_view->start.Set(m_minimum + GetRange() * m_bar->GetPosition() / BarMaximum);
        Update(true);
    });

    const auto add = [&](Button kind, const char* buttonName, ZStdIcon icon, auto onClick) -> ZButton* {
        if (!(m_buttons & kind))
            return nullptr;
        ZCaption caption(icon);
        caption.border[axis] = int16_t(4);
        auto& button
            = AddLayout<ZSideLayout>(isHorizontal ? ZSide::Right : ZSide::Bottom).Add<ZButton>(buttonName, caption);
        button.SetFramed(false);
        button.tabStop = false;
        button.useParentHelp = true;
        button.OnClick.AddHandler(this, onClick);
        return &button;
    };
    m_defaultButton = add(Default, "ZoomDefault", ZStdIcon::ZoomDefault,
        [this] { SetView(m_minimum, m_maximum, m_minimum, m_maximum - m_minimum, true); });
    m_outButton = add(Out, "ZoomOut", ZStdIcon::ZoomOut, [this] { ZoomOut(); });
    m_inButton = add(In, "ZoomIn", ZStdIcon::ZoomIn, [this] { ZoomIn(); });
    // The bool becomes a binding with a value of its own, so BindLock writes it into the current
    // lock, or the variable bound there, and binds nothing new.
    m_lockButton = add(Lock, "ZoomLock", ZStdIcon::Lock, [this] { BindLock(!IsLocked(), true); });
    if (m_lockButton) {
        // Update switches to this caption while the zoomer is locked.
        ZCaption locked = m_lockButton->GetCaptionMember();
        locked.iconColor = ZStdColor::Red;
        m_lockButton->SetSwitchedCaption(locked);
    }
}

void ZZoomer::ReadDescription(const ZXmlItem& item)
{
    Build(item.GetAttributeBool("vertical", true) ? ZAxis::Vertical : ZAxis::Horizontal);
    ZControl::ReadDescription(item);
    m_minimumSpan = ReadFinite(item, "minpagesize", m_minimumSpan);
    SetView(ReadFinite(item, "mmin", m_minimum), ReadFinite(item, "mmax", m_maximum),
        ReadFinite(item, "position", GetStart()), ReadFinite(item, "pagesize", GetSpan()));
}

double ZZoomer::GetRange() const
{
    // An empty range counts as 1, so that toUnits doesn't divide by zero.
    return std::abs(m_maximum - m_minimum) < 1e-10 ? 1 : m_maximum - m_minimum;
}

void ZZoomer::SetView(double minimum, double maximum, double start, double span, bool notify)
{
    m_minimum = minimum;
    m_maximum = maximum;
    m_view->start.Set(start);
    m_view->span.Set(span);
    Update(notify);
}

void ZZoomer::BindView(const ZValueBinding<double>& start, const ZValueBinding<double>& span)
{
    m_view->start.Assign(start);
    m_view->span.Assign(span);
    Update();
}

void ZZoomer::BindLock(const ZValueBinding<bool>& isLocked, bool notify)
{
    if (m_view->isLocked.Assign(isLocked))
        Update(notify);
}

void ZZoomer::LinkTo(ZZoomer& other)
{
    // The other's view replaces this one, but the ranges stay separate: each Update cuts the
    // shared view to its own zoomer's range. The handlers call Update without notify, or the two
    // would call each other for ever.
    m_view = other.m_view;
    OnChange.AddHandler(&other, [&other] { other.Update(); });
    other.OnChange.AddHandler(this, [this] { Update(); });
    Update();
}

void ZZoomer::Update(bool notify)
{
    // In this order of the operands, a NaN gives the bound.
    const double whole = m_maximum - m_minimum;
    // The least span wins over a smaller range. In a range of 0 to 1, a start of 0.95 with a span
    // of 0.3 becomes 0.7.
    const double span = std::max(m_minimumSpan, std::min(whole, GetSpan()));
    const double start = std::max(m_minimum, std::min(m_maximum - span, GetStart()));
    m_view->span.Set(span);
    m_view->start.Set(start);

    const auto toUnits = [this](double length) { return std::clamp(length / GetRange(), 0.0, 1.0) * BarMaximum; };
    const bool isZoomed = span < whole;
    // The bar counts BarMaximum + 1 units from 0 on, so a page of that size fills it when nothing
    // is zoomed.
    m_bar->SetRange(
        0, BarMaximum, int32_t(toUnits(start - m_minimum)), isZoomed ? int32_t(toUnits(span) + 0.5) : BarMaximum + 1);
    for (const auto& [button, isUseful] :
        {std::pair{m_inButton, span > m_minimumSpan}, {m_outButton, isZoomed}, {m_defaultButton, isZoomed}}) {
        if (button)
            button->SetEnabled(isUseful && !IsLocked());
    }
    if (m_lockButton)
        m_lockButton->SetSwitched(IsLocked());

    // This comes last, so that handlers find view, bar and buttons up to date.
    if (notify) {
        if (target)
            target->Invalidate();
        OnChange.ExecuteImmediately({this});
    }
}

void ZZoomer::Zoom(bool zoomsIn, std::optional<double> point, bool notify)
{
    const double start = GetStart();
    const double span = GetSpan();
    if (hasExternalZoom) {
        // A handler may delete this zoomer, so members are used again only while self is set. With
        // a point, the rest is left to the handler. Without one the middle is kept: if a start of
        // 2 and a span of 4 get a new span of 2, the start becomes 2 + (4 - 2) / 2 = 3.
        const ZControlPtr self(this);
        (zoomsIn ? OnZoomInRequest : OnZoomOutRequest).ExecuteImmediately({this});
        if (!self || point)
            return;
        m_view->start.Set(start + (span - GetSpan()) / 2);
    } else {
        // At the least span the view stays where it is.
        const double factor = zoomsIn ? std::max(zoomFactor, m_minimumSpan / span) : 1 / zoomFactor;
        // The point keeps its share of the view: zooming in by 0.8 at 2.5, from start 0 and span
        // 10, gives start 0.5 and span 8, with the point still a quarter of the way in.
        const double fixed = point.value_or(start + span / 2);
        m_view->start.Set(fixed - (fixed - start) * factor);
        m_view->span.Set(span * factor);
    }
    Update(notify);
}

void ZZoomer::ZoomIn(bool notify, bool evenWhenLocked)
{
    if (evenWhenLocked || !IsLocked())
        Zoom(true, {}, notify);
}

void ZZoomer::ZoomOut(bool notify, bool evenWhenLocked)
{
    if (evenWhenLocked || !IsLocked())
        Zoom(false, {}, notify);
}

void ZZoomer::ZoomInAt(double point, bool notify, bool evenWhenLocked)
{
    if (evenWhenLocked || !IsLocked())
        Zoom(true, point, notify);
}

void ZZoomer::ZoomOutAt(double point, bool notify, bool evenWhenLocked)
{
    if (evenWhenLocked || !IsLocked())
        Zoom(false, point, notify);
}

void ZZoomer::ScrollSteps(int32_t count, bool notify)
{
    // The lock isn't asked, since it holds the zoom and not the place. The wider type keeps a
    // large count times the step from overflowing.
    m_bar->SetPosition(m_bar->GetPosition() - int64_t(count) * m_bar->GetStep(), notify);
}

void ZZoomer::WriteHelpInfo(ZXmlItem& item) const
{
    ZControl::WriteHelpInfo(item);
    WriteControlHelp(item, "Zoomer", "Zoomer provides a simple way to zoom and move in an enlargeable view. ",
        {"<control><img icon=zoomin> Plus button</control> zooms-in.",
            "<control><img icon=zoomout> Minus button</control> zooms-out.",
            "<control><img icon=zoomdefault> Zoom default button</control> zooms to the default ratio, which typically "
            "means full zoom-out.",
            "<control><img icon=lock> Lock button</control> locks the zoom ratio."});
}

bool ZZoomer::SaveWindowState(ZXmlItem& item)
{
    ZControl::SaveWindowState(item);
    item.SetAttribute("mmin", m_minimum);
    item.SetAttribute("mmax", m_maximum);
    // The key is "pos" here and in LoadWindowState, but "position" in a description.
    item.SetAttribute("pos", GetStart());
    item.SetAttribute("pagesize", GetSpan());
    return true;
}

void ZZoomer::LoadWindowState(const ZXmlItem& item)
{
    ZControl::LoadWindowState(item);
    // A missing or unusable attribute keeps the current value, and OnChange isn't executed.
    SetView(ReadFinite(item, "mmin", m_minimum), ReadFinite(item, "mmax", m_maximum),
        ReadFinite(item, "pos", GetStart()), ReadFinite(item, "pagesize", GetSpan()));
}
