#include "gui/editors/generator/preset_window.h"
#include "data/tree/settings_archive.h"
#include "gui/editors/generator/setting_controls.h"

ZPresetWindow::ZPresetWindow(ZControl& owner, ZString name, const ZString& title, const char* presetOwnerName)
    : ZControl(nullptr, std::move(name))
{
    SetCaptionType(ZCaptionType::Normal);
    MakeTopLevelWindow(&owner, title);
    // The settings belong to what is edited: the window's state file must not bring back older ones.
    saveSubcontrolState = false;
    m_presets.SetOwner(this, presetOwnerName, this);
    AddPresetButtons(m_presets, *this);
}

bool ZPresetWindow::SavePreset(ZXmlItem& preset, const ZPresetRequest& request)
{
    if (!SavePresetHeader(preset, request))
        return false;
    SerializePreset(ZSettingsArchive::Storing(preset));
    return true;
}

bool ZPresetWindow::ApplyPreset(const ZXmlItem& preset)
{
    // What a damaged preset has changed before it failed is shown and reported, too.
    const bool isRead = Attempt("ZPresetWindow::ApplyPreset",
        [&] { LoadFromCopy(preset, [this](const ZSettingsArchive& archive) { SerializePreset(archive); }); });
    OnPresetRead();
    Refresh();
    ReportChange();
    return isRead;
}

void ZPresetWindow::Refresh()
{
    RefreshControlsBelow(*this);
}

void AddPresetButtons(ZPresetManager& presets, ZControl& control)
{
    presets.CreateRandomButton(control, true);
    presets.CreatePresetBar(control);
    presets.CreateClipboardButtons(control);
}

void LoadFromCopy(const ZXmlItem& element, const std::function<void(const ZSettingsArchive&)>& load)
{
    const ZXmlItem* root = &element;
    while (root->GetParent())
        root = root->GetParent();
    ZXmlItem copy = element;
    copy.SetFlags(root->GetFlags());
    load(ZSettingsArchive::Loading(copy));
}
