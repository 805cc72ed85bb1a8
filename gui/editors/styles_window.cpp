/*
 * Tries out settings on the live style, which itself holds the current ones. Each handler copies
 * them, changes its part and passes the copy to Apply, which sets it and updates the windows.
 * ShowSettings goes the other way, from the style to the controls. Close applies m_kept, so OnOk
 * only has to replace that with the current settings to make them stay.
 */
#include "gui/editors/styles_window.h"
#include "gui/controls/button.h"
#include "gui/controls/check_box.h"
#include "gui/controls/selector.h"
#include "gui/core/layout.h"
#include "gui/core/windows.h"
#include "gui/core/windows_module.h"
#include "gui/dialogs/message_box.h"
#include "gui/editors/color_editor.h"
#include "gui/style/textured_styles.h"

ZStylesWindow::ZStylesWindow(ZControl* owner)
    : ZControl(nullptr, "Styles")
    , m_style(dynamic_cast<ZTexturedStyles&>(ZWindows::Get().GetStyle()))
    , m_kept(m_style.GetSettings())
{
    MakeTopLevelWindow(owner, "Styles");
    // The controls show the style, not what they showed last time.
    saveSubcontrolState = false;
    m_presets.SetOwner(this, ZString("StyleSettings_") + ZStyleSettings::StyleName, this);
    m_presets.CreatePresetBar(*this, {.clipboard = false});

    auto* panel = new ZPanel(this, "ColorSettings");
    panel->SetCaption("Color settings", ZCaptionType::Normal);
    SetClientControl(panel);

    auto& row = panel->AddLayout<ZSideLayout>(ZSide::Top);
    m_choice = &row.Add<ZSelector>("MainColor");
    for (const char* text : {"Accent", "Text", "Panels", "Controls", "Window"})
        m_choice->AddItem(text);
    m_choice->OnChange.AddHandler(this, &ZStylesWindow::ShowChosenColor);

    m_invert = &row.Add<ZCheckBox>("Invert", "Invert");
    m_invert->OnChange.AddHandler(this, &ZStylesWindow::OnInvert);
    m_upperCase = &row.Add<ZCheckBox>("UpperCase", "Upper case");
    m_upperCase->OnChange.AddHandler(this, [this] {
        ZStyleSettings settings = m_style.GetSettings();
        settings.upperCase = m_upperCase->IsChecked();
        Apply(settings);
    });
    m_invert->layoutRatio.x = m_upperCase->layoutRatio.x = 0;

    m_editor = new ZColorEditor(panel, "ColorEditor");
    m_editor->SetFramed(false);
    m_editor->SetCaptionType(ZCaptionType::Normal);
    m_editor->OnChange.AddHandler(this, &ZStylesWindow::TakeColor);
    panel->SetClientControl(m_editor);

    AddCancelButton(*this).ok.OnClick.AddHandler(this, &ZStylesWindow::OnOk);
    ShowSettings();
}

// Equal settings return early, so an event without a real change costs no update of the windows.
void ZStylesWindow::Apply(const ZStyleSettings& settings)
{
    if (m_isClosed || settings == m_style.GetSettings())
        return;
    m_style.SetSettings(settings);
    ZWindows::Get().UpdateStyle();
}

void ZStylesWindow::ShowSettings()
{
    m_invert->SetChecked(m_style.GetSettings().invert);
    m_upperCase->SetChecked(m_style.GetSettings().upperCase);
    ShowChosenColor();
}

void ZStylesWindow::ShowChosenColor()
{
    m_shownColor = size_t(m_choice->GetIndex());
    m_editor->SetColor(m_style.GetSettings().mainColors[m_shownColor], true);
}

// Goes by m_shownColor and not by the selector. If the user has just chosen "Text" and that event
// still waits, the editor shows "Accent", and its colour must land in entry 0.
void ZStylesWindow::TakeColor()
{
    ZStyleSettings settings = m_style.GetSettings();
    settings.mainColors[m_shownColor] = m_editor->GetColor();
    Apply(settings);
}

// Swaps the colour scheme and remembers the user's colours for each. Leaving the normal scheme
// stores them in entry 0. On the first visit to the inverted one, entry 1 is empty, and the
// colours of a new ZStyleSettings(true) are used; going back finds entry 0 again. If the box
// already matches the style, the colours just stored are read back and nothing changes.
void ZStylesWindow::OnInvert()
{
    const ZStyleSettings& old = m_style.GetSettings();
    m_leftColors[old.invert] = old.mainColors;
    ZStyleSettings settings(m_invert->IsChecked());
    settings.upperCase = old.upperCase;
    settings.mainColors = m_leftColors[settings.invert].value_or(settings.mainColors);
    Apply(settings);
    ShowChosenColor();
}

void ZStylesWindow::OnOk()
{
    // The editor's colour comes first, so that the kept and saved settings include it even if its
    // event hasn't arrived. m_kept is set before saving, so the new look stays for this run even
    // when the file can't be written.
    TakeColor();
    m_kept = m_style.GetSettings();
    RunOrShowError(this, ZWindowsModule::SaveStyleSettings);
}

void ZStylesWindow::Close()
{
    // Must come before m_isClosed is set, as Apply does nothing after that. After OnOk the
    // settings are equal and this returns early.
    Apply(m_kept);
    m_isClosed = true;
    ZControl::Close();
}

bool ZStylesWindow::SavePreset(ZXmlItem& preset, const ZPresetRequest& request)
{
    // The question for the name may outlast this window.
    const ZStyleSettings settings = m_style.GetSettings();
    if (!SavePresetHeader(preset, request))
        return false;
    settings.Write(preset);
    return true;
}

bool ZStylesWindow::ApplyPreset(const ZXmlItem& preset)
{
    Apply(ZStyleSettings(preset));
    // Without this the editor would keep the colour from before the preset, and OnOk would write
    // it back into the style.
    ShowSettings();
    return true;
}

bool ZStylesWindow::HoldsSettings(const ZXmlItem& tree) const
{
    return tree.HasAttribute("MainColor0") || tree.HasAttribute("Invert");
}
