/*
 * Presets pass through one virtual function, SerializePreset, in both directions: the archive it
 * gets says whether to store or to load. A load runs on a copy of the element, and an exception
 * from it becomes an error message and a false result. After a good load the order is
 * OnPresetRead, Refresh, ReportChange; the report comes last because a listener may destroy the
 * window.
 */
#include "gui/editors/generator/preset_window.h"
#include "data/tree/settings_archive.h"
#include "gui/controls/scroller_container.h"
#include "gui/dialogs/message_box.h"
#include "gui/editors/generator/setting_controls.h"

ZPresetWindow::ZPresetWindow(ZControl& owner, ZString name, const ZString& title, const char* presetOwnerName)
    : ZControl(nullptr, std::move(name))
{
    SetCaptionType(ZCaptionType::Normal);
    MakeTopLevelWindow(&owner, title);
    // The settings belong to what is edited: the window's state file must not bring back older ones.
    saveSubcontrolState = false;
    m_presets.SetOwner(this, presetOwnerName, this);
    m_presets.CreatePresetBar(*this, {.randomSettings = true});
}

ZPanel& ZPresetWindow::GetContent()
{
    if (!m_content)
        m_content = &AddScreenScroller(*this);
    return *m_content;
}

bool ZPresetWindow::SavePreset(ZXmlItem& preset, const ZPresetRequest& request)
{
    // Tells whether the window still exists after SavePresetHeader; SerializePreset must not be
    // called on a destroyed one.
    const ZControlPtr self(this);
    if (!SavePresetHeader(preset, request) || !self)
        return false;
    SerializePreset(ZSettingsArchive::Storing(preset));
    return true;
}

bool ZPresetWindow::ApplyPreset(const ZXmlItem& preset)
{
    if (!LoadPresetOrShowError(*this, preset, [this](const ZSettingsArchive& archive) { SerializePreset(archive); }))
        return false;
    OnPresetRead();
    Refresh();
    ReportChange();
    return true;
}

void ZPresetWindow::Refresh()
{
    RefreshControlsBelow(*this);
}

bool LoadPresetOrShowError(
    ZControl& owner, const ZXmlItem& preset, const std::function<void(const ZSettingsArchive&)>& load)
{
    const ZXmlItem* root = &preset;
    while (root->GetParent())
        root = root->GetParent();
    // The copy has no parent to look flags up in, so it gets those of the root itself.
    ZXmlItem copy = preset;
    copy.SetFlags(root->GetFlags());
    try {
        load(ZSettingsArchive::Loading(copy));
        return true;
    } catch (const ZException& exception) {
        ShowErrorMessage(&owner, "The preset is damaged: " + exception.GetMessage());
        return false;
    }
}

void SerializeAllOrNothing(ZSignalGenerator& generator, void (ZSignalGenerator::*part)(const ZSettingsArchive&),
    const ZSettingsArchive& archive)
{
    // The spare generator lives for this statement only. If it throws, the call below is not
    // reached.
    if (!archive.IsStoring())
        std::invoke(part, std::make_unique<ZSignalGenerator>(), archive);
    std::invoke(part, generator, archive);
}
