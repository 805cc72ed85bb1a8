/*
 * Gives controls their look: finds the style in charge, derives the flags for drawing and paints
 * the tree. A style set in the window's state comes before the common one of ZWindows, and fonts,
 * colours and scaled lengths are asked of whichever applies at that moment. Changes mark
 * rectangles as invalid, and PaintTree later draws a parent before its children, within a clip
 * that narrows on the way down.
 */
#include "foundation/text/exception.h"
#include "gui/core/global_settings.h"
#include "gui/core/native_window.h"
#include "gui/core/styles.h"
#include "gui/core/window_state.h"
#include "gui/core/windows.h"
#include "gui/draw/drawer_proxy.h"

// --- Style ---

ZStyles& ZControl::GetStyle() const
{
    const auto& own = StateOf(*this).style;
    return own ? *own : ZWindows::Get().GetStyle();
}

void ZControl::SetStyle(std::shared_ptr<ZStyles> style)
{
    if (style == StateOf(*this).style)
        return;
    // Must come before the new style is stored: DetachStyle finds the style through GetStyle, and
    // the old one has to release the controls it was attached to.
    m_window->DetachStyle();
    StateOf(*this).style = std::move(style);
    m_window->RequestLayout();
}

void ZControl::DetachStyle()
{
    // A lambda can't name itself, so it is passed along as an argument. The flag is cleared before
    // the release, so a control isn't released twice.
    const auto release = [](const auto& recurse, ZControl& control) -> void {
        if (std::exchange(control.m_isStyleAttached, false))
            control.GetStyle().ReleaseControl(control);
        ForEachChild(control, [&](ZControl& child) { recurse(recurse, child); });
    };
    release(release, *this);
    OnStyleChanged();
}

void ZControl::OnStyleChanged()
{
    m_measures.isValid = false;
    ForEachChild(*this, [](ZControl& child) { child.OnStyleChanged(); });
}

ZControlStyle ZControl::GetDrawerStyle() const
{
    return ZControlStyle(GetStyle(), this, GetDrawFlags());
}

int32_t ZControl::ScaleLength(int32_t length) const
{
    return length ? GetStyle().ScaleLength(length) : 0;
}

void ZControl::SetFont(ZStdFont newFont)
{
    if (std::exchange(font, newFont) == newFont)
        return;
    InvalidateMinimalSize();
    InvalidatePlace();
}

ZFont& ZControl::GetFont() const
{
    return GetStyle().GetFont(font, this, GetDrawFlags());
}

ZColor ZControl::GetStyleColor(ZStdColor color) const
{
    return GetStyle().GetColor(color, this, GetDrawFlags());
}

ZColor ZControl::GetColorization() const
{
    const ZGlobalSettings& settings = ZGlobalSettings::Get();
    ZColor color = colorize;
    // Relies on the order of ZControlType: types up to Editor follow the setting for panels. An
    // alpha of 0 switches the colour off but keeps its other parts.
    if (!(controlType <= ZControlType::Editor ? settings.colorizePanels : settings.colorize))
        color.alpha = 0;
    return color;
}

ZControlType ZControl::GetParentBackgroundType() const
{
    using enum ZControlType;
    for (const ZControl* ancestor = m_parent; ancestor; ancestor = ancestor->m_parent)
        for (ZControlType type : {Window, Panel, Control, Display, Edit, Menu})
            if (ancestor->controlType == type)
                return type;
    return Window;
}

uint8_t ZControl::GetDrawFlags() const
{
    // A control that hides its focus after a click shows it again while the window is worked by
    // keys.
    const bool showsFocus = HasFocus() && (!hidesFocusAfterClick || StateOf(*this).isWorkedByKeys);
    return uint8_t((IsEnabledUpToRoot() ? ZDraw_Enabled : 0) | (showsFocus ? ZDraw_Focused : 0)
        | (m_isHovered && repaintOnMouseState ? ZDraw_Hot : 0) | (IsPressed() && showPressedState ? ZDraw_Pressed : 0));
}

ZStyleState ZControl::GetStyleState() const
{
    return {};
}

// --- Invalidating ---

void ZControl::Invalidate()
{
    InvalidateRect({0, 0, INT32_MAX - 1, INT32_MAX - 1});
}

void ZControl::InvalidateRect(const ZRect& rect)
{
    // Other threads must not touch the native window, so their rectangles are collected and
    // applied later, at the latest by RepaintWindow. On the main thread the rectangle is cut to
    // the visible part before it is shifted to the window.
    if (!platform::main_thread::isMainThread())
        ZWindows::Get().InvalidateFromOtherThread(*this, rect);
    else if (const auto& native = StateOf(*this).native; native && IsShownUpToRoot())
        native->Invalidate(rect.Intersected(m_visibleRect) + m_windowPosition);
}

void ZControl::RepaintWindow()
{
    // In the middle of a layout some controls would be painted at their old places.
    if (!platform::main_thread::isMainThread() || StateOf(*this).runningLayouts)
        return;
    ZWindows::Get().ApplyInvalidationsOfOtherThreads();
    if (const auto native = StateOf(*this).native)
        native->PaintNow();
}

ZBitmap ZControl::GetScreenShot()
{
    ZBitmap picture;
    if (const auto native = StateOf(*this).native; native && StateOf(*this).IsLaidOut())
        native->PaintInto(picture);
    // Makes the picture opaque, whatever alpha the painting left behind.
    picture.SetAlpha(255);
    return picture;
}

// --- Painting ---

bool ZControl::Paint(ZDrawer& drawer)
{
    return GetStyle().PaintControl(*this, drawer);
}

// The area is in the window's coordinates.
void ZControl::PaintTree(ZDrawer& target, const ZRect& area)
{
    const ZRect clip = (m_visibleRect + m_windowPosition).Intersected(area);
    if (!m_isVisible || clip.IsEmpty())
        return;
    const ZControlPtr self(this);
    ZStyles& style = GetStyle();
    style.PrepareControl(*this);

    if (controlType != ZControlType::Empty) {
        // Painting may change this value, so it is put back before the children are painted.
        const bool wasLight = lightBackground;
        target.SetClipRect(clip);
        ZControlStyle controlStyle(style, this, GetDrawFlags());
        ZDrawerProxy drawer(target, m_windowPosition, GetSize(), &controlStyle);
        drawer.textShadowStrength = style.GetTypeValue(*this);
        // An error in one control's painting is held here, so its children are still painted.
        // Content is left out if Paint returns false or the control is collapsed.
        Guard("ZControl::PerformPaintDispatch", [&] {
            if (Paint(drawer) && self && !IsCollapsed())
                PaintContent(drawer);
        });
        if (!self)
            return;
        lightBackground = wasLight;
    }
    // Children are painted over their parent, and the narrowed clip keeps them inside its visible
    // part.
    ForEachChild(*this, [&](ZControl& child) { child.PaintTree(target, clip); });
}
