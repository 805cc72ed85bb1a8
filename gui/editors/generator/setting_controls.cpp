/*
 * Turns rows of settings into controls that write straight to the addresses in those rows.
 * MakeLink chooses the parameter type that binds a number to its control, and Connect then adds
 * the handler that tells the host and runs the owner's callback. The values behind the pointers
 * must therefore live as long as the controls. RefreshControlsBelow goes the other way and makes
 * controls show data that changed elsewhere.
 */
#include "gui/editors/generator/setting_controls.h"
#include "gui/controls/check_box.h"
#include "gui/controls/rotator.h"
#include "gui/core/layout.h"
#include "gui/describe/unit_links.h"

static std::unique_ptr<ZDoubleParameter> MakeLink(const ZNumberSetting& setting)
{
    using enum ZNumberSetting::Display;
    std::unique_ptr<ZDoubleParameter> link;
    // A new Display needs a case here: link starts out null and is dereferenced right after the
    // switch.
    switch (setting.display) {
    case Percent:
    case CenteredPercent:
        link = std::make_unique<ZPercentParameter>(setting.value, setting.minimum, setting.maximum);
        break;
    case Phase:
    case CenteredPhase:
        link = std::make_unique<ZPhaseParameter>(setting.value, setting.minimum, setting.maximum);
        break;
    case Factor:
        link = std::make_unique<ZSquareLawValueLink>(setting.value, setting.minimum, setting.maximum);
        link->format = "{0.1}x";
        break;
    }
    link->defaultValue = setting.resetValue;
    // Position 0.5 is halfway along the range, which is 0 for limits of -1 and 1.
    if (setting.display == CenteredPercent || setting.display == CenteredPhase)
        link->referencePosition = 0.5;
    return link;
}

ZControl& ZSettingControls::AddKnob(ZControl& parent, const ZNumberSetting& setting) const
{
    ZRotator& knob = AddRotator(parent, setting.label, setting.name, MakeLink(setting));
    knob.SetHelpText(setting.help);
    Connect(knob, setting.reported, setting.index);
    return knob;
}

void ZSettingControls::AddKnobs(ZControl& parent, std::initializer_list<ZNumberSetting> settings) const
{
    for (const ZNumberSetting& setting : settings)
        AddKnob(parent, setting);
}

ZControl& ZSettingControls::AddValueButton(ZControl& parent, const ZNumberSetting& setting) const
{
    auto& button = *new ZValueButton(&parent, setting.name, MakeLink(setting));
    // A null label is allowed here: the button then goes into the parent's last layout alone.
    if (setting.label)
        AddLabeledControl(parent, setting.label, button);
    else
        parent.GetLastLayout()->AttachControl(button);
    Connect(button, setting.reported, setting.index);
    return button;
}

void ZSettingControls::AddCheckBox(ZControl& parent, const ZSwitchSetting& setting) const
{
    auto& box = parent.GetLastLayout()->Add<ZCheckBox>(setting.name, setting.label, setting.value);
    box.SetHelpText(setting.help);
    Connect(box, setting.reported);
}

void ZSettingControls::Connect(ZControl& control, std::optional<ZGeneratorSetting> reported, int32_t index) const
{
    // The handler keeps a copy of this object, so a temporary ZSettingControls will do. The
    // generator is still held by reference and has to outlive the control.
    control.OnChange.AddHandler(&control, [self = *this, reported, index] {
        if (reported)
            self.m_generator.NotifySettingChange(*reported, index);
        self.m_onChange();
    });
}

ZPanel& AddSection(ZLayout& layout, const char* name, const char* caption, int32_t columns, const char* help)
{
    auto& panel = layout.Add<ZPanel>(name);
    panel.SetCaption(caption, ZCaptionType::Normal);
    panel.SetHelpText(help);
    panel.AddLayout<ZGridLayout>(columns);
    return panel;
}

// The parent is redrawn but its own Refresh is not called. That lets ZPresetWindow::Refresh use
// this function without calling itself for ever.
void RefreshControlsBelow(ZControl& parent)
{
    parent.Invalidate();
    // Size and child are read anew in each round, so the index stays within the list when a
    // Refresh changes it.
    for (size_t i = 0; i < parent.GetChildren().size(); ++i) {
        ZControl& child = *parent.GetChildren()[i];
        child.Refresh();
        RefreshControlsBelow(child);
    }
}
