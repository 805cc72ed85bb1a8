/*
 * Keeps the check state as one byte in m_state and turns whatever that byte holds into a valid
 * ZCheckState on reading. Clicks and keys run through Toggle, and resets through ResetValue; both
 * write with SetStateBinding, which also settles the radio group, and then execute OnChange.
 * Loading and the group itself write with Store, which only sets the byte and repaints, so neither
 * sets off another round of group changes.
 */
#include "gui/controls/check_box.h"
#include "data/tree/xml_item.h"
#include "gui/controls/popup_menu.h"

// A variable or a file may hold any byte.
static ZCheckState ToCheckState(int32_t value)
{
    // Only the low byte counts: 255 becomes -1 and so On, 5 is cut to 2, and 256 gives 0.
    return int8_t(value) < 0 ? ZCheckState::On : ZCheckState(std::min<int8_t>(value, 2));
}

ZCheckBox::ZCheckBox(ZControl* parent, ZString name, ZCaption caption, ZValueBinding<uint8_t> state)
    : ZValueBoundControl(parent, std::move(name), std::move(caption), ZControlType::CheckBox)
    , m_state(state)
{
    layoutRatio.y = 0;
    repaintOnMouseState = true;
    allowsUpperCase = false;
    captionAlpha = LabelAlpha;
    defaultState = GetState();
    // Writes the cleaned value back, so a bound variable that held 7 holds 2 from here on.
    m_state.Set(uint8_t(defaultState));
}

// Leave threeState off for such a box, as Toggle would otherwise write 2 into a bool.
ZCheckBox::ZCheckBox(ZControl* parent, ZString name, ZCaption caption, bool* variable)
    : ZCheckBox(parent, std::move(name), std::move(caption), reinterpret_cast<uint8_t*>(variable))
{
}

void ZCheckBox::ReadDescription(const ZXmlItem& item)
{
    ZValueBoundControl::ReadDescription(item);
    threeState = item.GetAttributeBool("threestate", threeState);
    defaultState = ToCheckState(item.GetAttributeInt("default", int32_t(defaultState)));
    SetStateBinding(uint8_t(ToCheckState(item.GetAttributeInt("check", m_state.Get()))));
    radioButton = item.GetAttributeBool("radiobutton", radioButton);
}

ZCheckState ZCheckBox::GetState() const
{
    return ToCheckState(m_state.Get());
}

void ZCheckBox::Store(ZCheckState state)
{
    if (m_state.Set(uint8_t(state)))
        Invalidate();
}

void ZCheckBox::SetStateBinding(const ZValueBinding<uint8_t>& state)
{
    if (!m_state.Assign(state))
        return;
    Invalidate();
    // In a group a change to any value ends with this box On. A click on the checked box first
    // assigns 0, then this loop sets it to On again, so a click can't leave the group without a
    // choice. Boxes that are gone leave null entries.
    if (m_group) {
        for (ZCheckBox* box : *m_group)
            if (box)
                box->Store(box == this ? ZCheckState::On : ZCheckState::Off);
    }
}

void ZCheckBox::Toggle()
{
    // Three states run 0, 1, 2, 0. With two, a state of 2 counts as checked and goes to Off.
    SetStateBinding(uint8_t(threeState ? (int(GetState()) + 1) % 3 : !IsChecked()));
    OnChange.ExecuteImmediately({this});
}

void ZCheckBox::ResetValue()
{
    if (GetState() == defaultState)
        return;
    SetStateBinding(uint8_t(defaultState));
    OnChange.ExecuteImmediately({this});
}

ZStyleState ZCheckBox::GetStyleState() const
{
    ZStyleState state;
    state.checkState = GetState();
    state.stateImage = stateImages[size_t(state.checkState)];
    return state;
}

bool ZCheckBox::SaveWindowState(ZXmlItem& item)
{
    ZValueBoundControl::SaveWindowState(item);
    item.SetAttribute("check", int32_t(GetState()));
    return true;
}

void ZCheckBox::LoadWindowState(const ZXmlItem& item)
{
    ZValueBoundControl::LoadWindowState(item);
    // Store is used so that a group's boxes each get their own saved state, whatever the order of
    // loading.
    const ZCheckState state = ToCheckState(item.GetAttributeInt("check", int32_t(defaultState)));
    // The variable of a box with two states may be a bool.
    Store(threeState ? state : std::min(state, ZCheckState::On));
}

void ZCheckBox::LoadDefaultState()
{
    ZValueBoundControl::LoadDefaultState();
    Store(defaultState);
}

bool ZCheckBox::OnMouseDown(const ZMouseInput& input)
{
    if (!input.IsLeftButton())
        return ZValueBoundControl::OnMouseDown(input);
    Toggle();
    return true;
}

bool ZCheckBox::OnMouseUp(const ZMouseInput& input)
{
    if (input.GetButton() != ZMouseButton::Right)
        return ZValueBoundControl::OnMouseUp(input);
    if (IsResetClick(input))
        ResetValue();
    else
        ShowParameterMenu(*this, [this] { ResetValue(); });
    return true;
}

bool ZCheckBox::OnKeyDown(const ZInputEvent& event)
{
    if (!event.IsPressKey())
        return ZValueBoundControl::OnKeyDown(event);
    // A held key toggles once; its repeats are still taken.
    if (!event.isRepeat)
        Toggle();
    return true;
}

bool ZCheckBox::OnKeyUp(const ZInputEvent& event)
{
    return event.IsPressKey() || ZValueBoundControl::OnKeyUp(event);
}

void ZRadioGroup::Add(ZCheckBox& box)
{
    // Must come before the box joins, or GetCurrent could find the box itself. If A and B are both
    // checked and added in that order, B is unchecked.
    if (GetCurrent())
        box.Store(ZCheckState::Off);
    m_boxes->push_back(&box);
    // Each box shares ownership of the list, which therefore outlives the ZRadioGroup.
    box.m_group = m_boxes;
}

ZCheckBox* ZRadioGroup::GetCurrent() const
{
    for (ZCheckBox* box : *m_boxes)
        if (box && box->IsChecked())
            return box;
    return nullptr;
}
