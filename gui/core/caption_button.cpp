#include "gui/core/caption_button.h"
#include "data/tree/xml_item.h"
#include "gui/core/control.h"

ZCaptionButton::ZCaptionButton(ZString name, ZCaption caption)
    : name(std::move(name))
    , caption(std::move(caption))
{
}

ZCaptionButton::ZCaptionButton(ZString name, ZCaption caption, ZValueBinding<bool> state)
    : ZCaptionButton(std::move(name), std::move(caption))
{
    m_state = state;
}

void ZCaptionButton::Click()
{
    // The posted event runs after the toggle all the same, whose handlers may delete this button.
    OnClick.Post({this});
    SetOn(!IsOn());
}

void ZCaptionButton::SetOn(bool isOn)
{
    if (!m_state || !m_state->Set(isOn))
        return;
    if (m_owner)
        m_owner->Invalidate();
    OnToggle.ExecuteImmediately({this, isOn});
}

void ZCaptionButton::SetShown(bool isShown)
{
    if (std::exchange(m_isShown, isShown) != isShown && m_owner)
        m_owner->SetCaptionType(m_owner->GetCaptionType());
}

void ZCaptionButton::SetEnabled(bool isEnabled)
{
    if (std::exchange(m_isEnabled, isEnabled) != isEnabled && m_owner)
        m_owner->SetCaptionType(m_owner->GetCaptionType());
}

bool ZCaptionButton::SaveState(ZXmlItem& item) const
{
    if (IsSwitchable())
        item.SetAttribute(name, IsOn());
    return IsSwitchable();
}

void ZCaptionButton::LoadState(const ZXmlItem& item)
{
    SetOn(item.GetAttributeBool(name, IsOn()));
}

ZEnableSwitch::ZEnableSwitch(ZString name, ZValueBinding<bool> state, ZControl* target, Scope scope)
    : ZCaptionButton(std::move(name), "Enable", state)
    , m_target(target)
    , m_scope(scope)
{
    OnToggle.AddHandler(this, &ZEnableSwitch::UpdateTarget);
    UpdateTarget();
}

void ZEnableSwitch::UpdateTarget()
{
    if (m_target && m_scope == Scope::Children)
        m_target->SetChildrenEnabled(IsOn());
    else if (m_target)
        m_target->SetEnabled(IsOn());
}
