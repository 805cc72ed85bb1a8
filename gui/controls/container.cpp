/*
 * Turns a left click, or Enter or Space on the focused tile, into Toggle, which changes the
 * selection if the tile is selectable and executes one of two events. PaintContent hands the
 * selection and tints to the style.
 */
#include "gui/controls/container.h"
#include "gui/controls/button.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"

ZContainer::ZContainer(ZControl* parent, ZString name, bool hasHelpButton)
    : ZControl(parent, std::move(name), ZControlType::NoBackground)
{
    tabStop = false;
    showPressedState = false;
    yieldsFocus = true;
    layoutBorder = {4, 4};
    helpGroup = useParentHelp = !hasHelpButton;
    if (hasHelpButton) {
        auto& help = AddLayout<ZSideLayout>(ZSide::Top).Add<ZButton>("Help", ZStdIcon::Help);
        help.layoutRatio.x = 0;
        help.SetFramed(false);
        help.OnClick.AddHandler(this, [this] { OnHelpButton(); });
    }
}

void ZContainer::SetSelected(bool isSelected)
{
    if (std::exchange(m_isSelected, isSelected) != isSelected)
        Invalidate();
}

void ZContainer::Toggle(bool forced)
{
    // A forced call on a selected tile changes nothing, yet still executes OnToggled.
    if (selectable)
        SetSelected(forced || !m_isSelected);
    (selectable ? OnToggled : OnUnavailableClick).ExecuteImmediately({this});
}

void ZContainer::PaintContent(ZDrawer& drawer)
{
    GetStyle().PaintPart(ZStylePart::TilePlate, drawer, GetRect(),
        {.flags = GetDrawFlags(), .isSelected = m_isSelected, .color = plateColor, .secondColor = secondPlateColor});
}

bool ZContainer::OnMouseDown(const ZMouseInput& input)
{
    if (!input.IsLeftButton())
        return ZControl::OnMouseDown(input);
    Toggle();
    return true;
}

bool ZContainer::OnKeyDown(const ZInputEvent& event)
{
    // Without the focus on the tile itself, a key isn't taken as a click on it.
    if (!event.IsPressKey() || !HasFocus())
        return ZControl::OnKeyDown(event);
    if (event.isRepeat)
        return true;
    // The user may have scrolled it away since he clicked it.
    const ZControlPtr self(this);
    Reveal();
    // Reveal may run code that destroys the tile, so self is checked before members are used
    // again.
    if (self)
        Toggle();
    return true;
}
