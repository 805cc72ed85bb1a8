#include "apps/manager/window/addon_tab.h"
#include "apps/manager/window/filter_row.h"
#include "apps/manager/window/help_texts.h"
#include "apps/manager/window/tiles.h"
#include "data/file/file.h"
#include "foundation/text/entities.h"
#include "foundation/text/format.h"
#include "gui/controls/container.h"
#include "gui/dialogs/accept_files.h"
#include "gui/dialogs/file_dialog.h"
#include "runtime/folders.h"

static constexpr ZSize AddonPictureRoom{280, 114};
static constexpr ZSize LeastAddonTile{276, 260};
static constexpr const char* InstallText = "Download & Install";

ZAddonTab::ZAddonTab(ZControl* parent, ZManager& manager, ZPictureLoader& pictures)
    : ZManagerPage(parent, "ZTWThrumwellInstallation", manager)
    , m_pictures(pictures)
{
    AddFilterRow();
    m_list = new ZTileList(this, "AddOnsScroller", LeastAddonTile);
    SetClientControl(m_list);
}

void ZAddonTab::AddFilterRow()
{
    m_filterRow = &AddRow(*this).Add<ZFilterRow>("AddonTypes", "Filter addons by plugin: ");
    ZLayout& row = m_filterRow->GetCommands();

    ZButton& all = AddButton(
        row, "InstallAll", "Install all", help::InstallAllAddons, [this] { m_manager.addons.InstallAll(); });
    all.font = ZStdFont::Large1;

    auto& files = row.Add<ZControlAcceptFilesT<ZButton>>("InstallFiles", "Install manually/3rd party addons");
    Connect(files, help::InstallAddonFiles, [this] { ChooseFiles(); });
    files.OnAcceptFiles.AddHandler(
        this, [this](const ZAcceptFilesArgs& drop) { Run([&] { m_manager.addons.InstallFiles(drop.files); }); });

    ZButton& uninstall
        = AddButton(row, "UninstallAddons", "Uninstall addons", help::UninstallAddons, [this] { ChooseUninstall(); });
    for (ZButton* button : std::initializer_list<ZButton*>{&all, &files, &uninstall}) {
        button->minimalClientSize.width = 120;
        button->layoutRatio = {0, 0};
        button->layoutBorder = {8, 8};
        EnableWith(Commands::Addons, *button);
    }
}

void ZAddonTab::ChooseFiles()
{
    if (!m_manager.services.CheckSamplePaths())
        return;
    ZFileDialog dialog(
        this, "Install addons", ZFileDialog::Mode::Open, "Install addon(s)", {"", "zproduct;thrumwellpack"});
    dialog.AllowMultipleFiles();
    dialog.ShowFolder(GetSystemPath(ZFolder::Downloads));
    if (dialog.ShowModal() == ZModal_Ok)
        m_manager.addons.InstallFiles(dialog.GetSelectedFiles());
}

void ZAddonTab::ChooseUninstall()
{
    const ZStringArray installed = m_manager.addons.FindInstalled();
    if (installed.empty())
        return;
    const auto names = ChooseNames("Uninstall", "Uninstall addons", installed, false);
    if (!names)
        return;
    m_manager.addons.Uninstall(*names);
    // The download of a package, too, gives way and later goes on.
    if (m_manager.addons.IsBusy() && m_manager.installer.IsBusy() && !m_manager.installer.GetRun().IsWritingFiles())
        m_manager.progress.SetAbortRequested(true);
}

void ZAddonTab::ShowCatalogue()
{
    m_list->Clear();
    m_lacksTiles = true;
    FillFilterBoxes(*m_filterRow, m_model.GetAddonFilters(), &ZInstallModel::SwitchAddonType);
}

// Only a tab that is shown is placed: until then its tiles would only delay the window.
void ZAddonTab::OnPlacementChanged()
{
    if (std::exchange(m_lacksTiles, false))
        AddTiles();
    ZManagerPage::OnPlacementChanged();
}

void ZAddonTab::AddTiles()
{
    ZLayout& grid = m_list->AddGrid(4);
    for (size_t i = 0; i < m_model.addons.size(); ++i) {
        const ZAddon& addon = m_model.addons[i];
        m_list->AddTile(grid, addon.GetName(), [this, i](ZContainer& plate) { return FillTile(plate, i); })
            .SetVisible(!addon.IsBeta());
    }
}

ZTileList::Update ZAddonTab::FillTile(ZContainer& plate, size_t index)
{
    const ZAddon& addon = m_model.addons.at(index);
    if (addon.IsEssential())
        plate.plateColor = ZColor::Rgb(127, 0, 0, 20);
    plate.AddLayout<ZOccupyBorderLayout>(ZInsets{8, 8, 8, 8});
    AddRow(plate).Add<ZTilePicture>(
        AddonPictureRoom, m_pictures, addon.GetPicturePath(), m_model.GetAddonPictureFolder());

    auto& size = AddRow(plate).Add<ZStatic>("Size", addon.GetSizeText(), true);
    size.font = ZStdFont::Large1;
    size.GetCaptionMember().placement = ZPlace_Center;
    size.measuresCaption.x = false;

    const ZString price = ZFormat(
        addon.IsEssential() ? "<cgreen>{0}</cgreen>" : "<cred>{0}</cred>", EscapeXmlText(addon.GetPriceText()));
    const ZString markup = ZFormat("<center><l1>{0}</l1><spacer><spacer><i>{1}</i><p>{2}",
        EscapeXmlText(addon.GetName()), price, addon.GetDescription());
    auto& description = *new ZStatic(&plate, "Description", ZCaption::FromMarkup(markup, 0), true);
    description.plastic = true;
    description.layoutBorder = {4, 4};
    description.captionAlpha = 255;
    plate.SetClientControl(&description);

    auto& bottom = plate.AddLayout<ZSideLayout>(ZSide::Bottom);
    auto& status = bottom.Add<ZStatic>("Status", ZString(), true);
    status.GetCaptionMember().placement = ZPlace_Center;
    status.mouseTransparent = false;
    status.SetHelpText(help::InstalledAddon);
    status.OnDoubleClick.AddHandler(
        this, [this, index] { Run([&] { m_manager.addons.InstallAgain(m_model.addons[index]); }); });
    ZButton& button = AddButton(bottom, "Download", InstallText, help::InstallAddon,
        [this, index] { m_manager.addons.Switch(m_model.addons[index]); });
    // The button vanishes when the addon is installed, and would pass a click's focus on to the web button.
    button.focusByKeysOnly = true;
    button.listedInParentHelp = index == 0;
    const ZString address = addon.GetWebAddress();
    ZButton& web = AddButton(bottom, "Addonwww", ZStdIcon::Www, {}, [address] { ZFile::ExecuteWWW(address); });
    web.layoutRatio.x = 0;
    web.SetEnabled(!address.IsEmpty());
    return [this, index, &plate, &bottom, &status, &button] {
        const ZAddon& addon = m_model.addons[index];
        plate.SetEnabled(m_model.PassesAddonFilter(addon));

        const ZString text = addon.GetStatusText();
        status.SetVisible(!text.IsEmpty());
        status.GetCaptionMember().color = addon.IsInstalled() ? ZStdColor::Blue : ZStdColor::Text;
        UpdateText(status, text);

        const bool hasButton = !addon.IsInstalled() && addon.GetActivity() != ZAddon::Activity::Installing;
        bottom.SetSpace(status, hasButton ? 0 : WebButtonWidth);
        button.SetVisible(hasButton);
        button.SetEnabled(m_manager.IsEnabled(Commands::Addons));
        UpdateText(button, addon.IsQueued() ? "Stop download" : InstallText);
    };
}

void ZAddonTab::Refresh()
{
    if (TakeNewCatalogue())
        ShowCatalogue();
    ZManagerPage::Refresh();
    m_list->Refresh();
}
