/*
 * Builds the group of controls for offline data and leaves the work to the manager. The helpers of
 * ZManagerPage tie each control to an option or a command, and its Refresh then enables or
 * disables them. The choice of addons stays in m_addons until StartOrStop hands it to the
 * preparation.
 */
#include "apps/manager/window/offline_panel.h"
#include "apps/manager/window/help_texts.h"
#include "gui/controls/check_box.h"
#include "gui/dialogs/select_path.h"

static constexpr const char* PrepareText = "Download offline installation data";

ZOfflinePanel::ZOfflinePanel(ZControl* parent, ZManager& manager)
    : ZManagerPage(parent, "PluginOfflinePanel", manager)
{
    SetFramed(true);
    SetCaption("Offline installation settings", ZCaptionType::Normal);
    helpGroup = useParentHelp = false;
    collapsable = true;

    // The lambdas below run long after the constructor; they may capture this name by reference
    // because it refers to the model's object.
    ZInstallOptions& options = m_model.options;
    AddLayout<ZGridLayout>(2);
    EnableWith(Commands::OfflineFolder,
        AddFolder(
            *this, "OfflineFolder", "Download offline installation data to", help::OfflineFolder,
            [&] { return options.GetOfflineFolder(); },
            [&](const ZString& folder) { options.SetOfflineFolder(folder); }));

    m_prepare = &AddButton(AddRow(*this), "PrepareOffline", {PrepareText, ZStdIcon::Download}, help::PrepareOffline,
        [this] { StartOrStop(); });
    EnableWith(Commands::PrepareOffline, *m_prepare);
    EnableWith(Commands::LoadOffline,
        AddButton(AddRow(*this), "LoadOffline", {"Load offline installation data", ZStdIcon::Load}, help::LoadOffline,
            [this] { Load(); }));

    AddHeading(*this, "Include in offline installation data");
    EnableWith(Commands::OfflineContent,
        AddCheckBox(AddRow(*this), "InstallerPC", "PC installer", help::PcInstaller, options.checkOffInstallerPC));
    EnableWith(Commands::OfflineContent,
        AddCheckBox(
            AddRow(*this), "InstallerMac", "macOS installer", help::MacInstaller, options.checkOffInstallerMac));
    ZButton& addons = AddButton(
        AddRow(*this), "OfflineAddons", {"Addons", ZStdIcon::List}, help::OfflineAddons, [this] { ChooseAddons(); });
    addons.layoutRatio.x = 0;
    EnableWith(Commands::OfflineContent, addons);
    SetSizeMode(ZSizeMode::Alternative);
}

void ZOfflinePanel::StartOrStop()
{
    ZOfflinePreparation& preparation = m_manager.offlinePreparation;
    // One button does both, so the state is asked at the click and not taken from the button's
    // text.
    if (preparation.IsRunning())
        preparation.Cancel();
    else
        preparation.Start(m_addons);
}

void ZOfflinePanel::Load()
{
    // Asked before the dialog, so that nobody picks a folder in vain.
    if (!m_manager.CheckCanLoadOfflineData())
        return;
    ZSelectPathDialog dialog(this, "LoadOfflineFolder", "Select path with offline installation data");
    if (dialog.ShowModal() != ZModal_Ok)
        return;
    m_manager.LoadOfflineData(dialog.GetPath());
    if (m_manager.isReplaced)
        CancelOwnedModalLoops();
}

void ZOfflinePanel::ChooseAddons()
{
    ZStringArray names;
    for (const ZAddon& addon : m_model.addons)
        names.push_back(addon.GetName());
    // Cancel returns no value and keeps the former choice, while OK with nothing ticked returns an
    // empty list, which replaces it.
    if (const auto chosen = ChooseNames("AddonsSelection", "Select which addons to download", names))
        m_addons = *chosen;
}

void ZOfflinePanel::Refresh()
{
    ZManagerPage::Refresh();
    // Connect compares this text with the one a click was posted under, so a late click on "Stop
    // download" can't start a new download.
    UpdateText(*m_prepare, m_manager.offlinePreparation.IsRunning() ? "Stop download" : PrepareText);
}
