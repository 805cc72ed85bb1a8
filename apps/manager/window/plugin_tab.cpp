#include "apps/manager/window/plugin_tab.h"
#include "apps/manager/window/filter_row.h"
#include "apps/manager/window/help_texts.h"
#include "apps/manager/window/tiles.h"
#include "data/file/file.h"
#include "foundation/text/entities.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "gui/controls/container.h"
#include "gui/controls/edit.h"
#include "gui/controls/scroller_container.h"
#include "gui/controls/switcher.h"
#include "gui/describe/named_value.h"
#include "install/commands/self_update.h"

static constexpr ZSize PictureRoom{216, 88};
static constexpr ZSize LeastTile{218, 169};

static ZStatic& AddCenteredText(
    ZControl& panel, ZString name, ZCaption caption, ZStdFont font = ZStdFont::Normal, const ZString& help = {})
{
    caption.placement = ZPlace_Center;
    auto& text = AddRow(panel).Add<ZStatic>(std::move(name), std::move(caption), true);
    text.font = font;
    text.SetHelpText(help);
    text.mouseTransparent = help.IsEmpty();
    return text;
}

ZPluginTab::ZPluginTab(ZControl* parent, ZManager& manager, ZPictureLoader& pictures)
    : ZManagerPage(parent, "Plugin installation", manager)
    , m_pictures(pictures)
{
    // The order of the children is that of the Tab key; the bundles panel takes its room first.
    auto& right = AddLayout<ZSideLayout>(ZSide::Right);
    AddFilterRow();
    m_list = new ZTileList(this, "AddOns", LeastTile);
    SetClientControl(m_list);
    AddActionRow();
    AddBundlesPanel(right.Add<ZPanel>("PluginBundlesPanel"));
}

void ZPluginTab::AddFilterRow()
{
    m_filterRow = &AddRow(*this).Add<ZFilterRow>("Categories", "Filter plugins: ");
    ZLayout& row = m_filterRow->GetCommands();
    row.Add<ZStatic>("SearchTitle", "Search : ").font = ZStdFont::Large1;

    auto& search = row.Add<ZEdit>("Search");
    search.SetHelpText(help::Search);
    search.minimalClientSize.width = 140;
    search.layoutRatio = {0, 0};
    search.colorize = ZColor::Rgb(0x7F, 0, 0);
    search.OnChange.AddHandler(this, [this, &search] {
        Run([&] { m_model.Search(search.GetText()); });
        m_list->GetScrollBar(ZAxis::Vertical).SetPosition(0, true);
    });
    ZButton& clear = AddButton(row, "Clear", "Clear", help::Clear, [this, &search] {
        search.SetText({});
        m_model.Search({});
    });
    clear.layoutRatio = {0, 0};
    clear.layoutBorder = {8, 8};
    clear.minimalClientSize.width = 48;
}

void ZPluginTab::AddActionRow()
{
    auto& row = AddLayout<ZSideLayout>(ZSide::Bottom);
    const auto add = [&](const char* name, const char* text, const ZString& help, int32_t ratio, Command command) {
        ZButton& button = AddButton(row, name, text, help, std::move(command));
        button.layoutRatio.x = ratio;
        button.layoutBorder = {8, 8};
        button.minimalClientSize = {120, 40};
        EnableWith(Commands::Plugins, button);
        return &button;
    };
    ZInstaller& installer = m_manager.installer;
    ZButton& install = *add("Install", "INSTALL / CHANGE", help::Install, 76, [&] { installer.InstallChange(); });
    install.font = ZStdFont::Large2;
    install.isPrimary = true;
    add("Repair", "Repair installation", help::Repair, 12, [&] { installer.Repair(); });
    add("UninstallAll", "Uninstall all", help::UninstallAll, 12, [&] { installer.UninstallAll(); });
}

void ZPluginTab::AddBundlesPanel(ZControl& frame)
{
    frame.SetCaption("Bundles", ZCaptionType::Normal);
    frame.minimalClientSize.width = 184;
    // A catalogue may have more bundles than the window has room for.
    ZControl& panel = AddScroller(frame, "Bundles", ZControlType::Display).GetContent();

    AddCenteredText(panel, "Selected", "Selected");
    AddGap(panel, 8);
    m_selectedCount = &AddCenteredText(panel, "SelectedCount", "0", ZStdFont::Large2, help::SelectedCount);
    AddGap(panel, 8);
    AddButton(AddRow(panel), "SelectAll", "Select all", help::SelectAll, [this] {
        if (IsSecretChord(GetModifierKeys()))
            m_model.ShowHiddenCategories();
        else
            m_model.SelectAll();
    });
    AddButton(AddRow(panel), "SelectNone", "Select none", help::SelectNone, [this] { m_model.SelectNone(); });
    AddGap(panel, 8);
    m_bundleButtons = &AddRow(panel).Add<ZPanel>("BundleButtons", false);
    AddGap(panel, 8);
    AddVersions(panel);
}

void ZPluginTab::AddVersions(ZControl& panel)
{
    m_pluginVersion = &AddCenteredText(panel, "PluginVersion", ZString(), ZStdFont::Large2, help::PluginVersion);
    // Versions may be dates, which are too long for the panel in this font.
    m_pluginVersion->measuresCaption.x = false;
    AddCenteredText(
        panel, "InstallerVersion", ZString("Installer v") + ManagerVersion, ZStdFont::Normal, help::InstallerVersion);
    AddGap(panel, 12);
    AddCenteredText(panel, "VersionModeTitle", "Version mode", ZStdFont::Normal, help::VersionMode).listedInParentHelp
        = false;

    auto versions = std::make_unique<ZNamedValue>(ZStringArray{m_model.GetVersionChoice().name});
    m_versions = versions.get();
    m_versionSwitcher = &AddRow(panel).Add<ZSwitcher>("VersionMode", std::move(versions));
    m_versionSwitcher->maximalSize.width = MaxCatalogueButtonWidth;
    m_versionSwitcher->SetHelpText(help::VersionMode);
    m_versionSwitcher->OnChange.AddHandler(this, [this] {
        // The change is posted: another command may have opened its box meanwhile.
        if (const int32_t index = m_versions->GetBinding().Get();
            index != m_model.GetVersionIndex() && IsInputAllowed())
            Run([&] { m_manager.installer.ChangePluginVersion(index); });
    });
    EnableWith(Commands::VersionSwitcher, *m_versionSwitcher);
}

// --- What comes from the catalogue ---

void ZPluginTab::ShowCatalogue()
{
    m_list->Clear();
    m_titles.clear();
    m_tiles.clear();
    ZControl& list = m_list->GetContent();
    std::vector<ZLayout*> grids;
    for (const ZInstallModel::Category& category : m_model.GetCategories()) {
        ZStatic* title = m_titles.emplace_back(&AddRow(list).Add<ZStatic>("Category", category.name, true));
        title->font = ZStdFont::Large3;
        title->measuresCaption.x = false;
        title->layoutBorder.y = 1;
        grids.push_back(&m_list->AddGrid(category.columns));
    }
    for (size_t i = 0; i < m_model.rows.size(); ++i)
        if (const ZPluginRow& row = m_model.rows[i]; !row.IsRetired())
            AddTile(*grids[size_t(row.categoryIndex)], i);

    FillFilterBoxes(*m_filterRow, m_model.GetCategoryFilters(), &ZInstallModel::SwitchCategory);
    FillBundles();
    ZStringArray versions;
    for (const ZVersionChoice& choice : m_model.GetVersionChoices())
        versions.push_back(choice.name);
    m_versions->SetNames(std::move(versions));
    m_versionSwitcher->RequestLayout();
}

void ZPluginTab::AddTile(ZLayout& grid, size_t index)
{
    const ZPluginRow& row = m_model.rows[index];
    ZContainer& plate = m_list->AddTile(
        grid, row.GetShownName(), [this, index](ZContainer& plate) { return FillTile(plate, index); });
    plate.tabStop = plate.hidesFocusAfterClick = plate.repaintOnMouseState = true;
    plate.SetHelpText(help::PluginTile);
    const auto toggle = [this, &plate, index] {
        const bool isOnContent = plate.FindChildAt(GetWindow().GetCursorPosition(), Hit::Any);
        Run([&] { m_manager.installer.ToggleSelection(m_model.rows[index], isOnContent); });
    };
    plate.OnToggled.AddHandler(&plate, toggle);
    plate.OnUnavailableClick.AddHandler(&plate, toggle);
    m_tiles.push_back({index, &plate});
}

ZTileList::Update ZPluginTab::FillTile(ZContainer& plate, size_t index)
{
    const ZPluginRow& row = m_model.rows.at(index);
    plate.AddLayout<ZOccupyBorderLayout>(ZInsets{8, 8, 8, 4});
    auto& picture = AddRow(plate).Add<ZTilePicture>(
        PictureRoom, m_pictures, row.GetPicturePath(), m_model.GetPluginPictureFolder());

    ZString markup = "<center><l1>" + EscapeXmlText(plate.name) + "</l1>";
    if (const ZString postfix = row.definition.GetAttributeText("postfix"); !postfix.IsEmpty())
        markup += ZFormat("<spacer><spacer><i>{0}{1}</i>",
            EqualNoCaseFolded(postfix, u"(new)") ? "<cgreen>" : "<cblue>", EscapeXmlText(postfix));
    auto& name = AddRow(plate).Add<ZStatic>("Title", ZCaption::FromMarkup(markup, ZText_OneLine), true);
    name.captionAlpha = 255;
    name.measuresCaption.x = false;

    ZLayout& bottom = plate.AddLayout<ZSideLayout>(ZSide::Bottom);
    auto& state = bottom.Add<ZStatic>("State", ZString(), true);
    bottom.SetSpace(state, WebButtonWidth);
    state.measuresCaption.x = false;
    state.GetCaptionMember().placement = ZPlace_Center;
    state.GetCaptionMember().color = ZStdColor::Blue;
    AddButton(bottom, "www", ZStdIcon::Www, {}, [address = row.GetWebAddress()] { ZFile::ExecuteWWW(address); })
        .layoutRatio.x
        = 0;
    for (ZControl* part : plate.GetChildren())
        part->useParentHelp = true;
    return [this, index, &plate, &picture, &state] {
        const ZPluginRow& row = m_model.rows[index];
        plate.SetSelected(row.IsSelected());
        plate.selectable = m_model.IsSelectable(row);
        picture.SetFaded(!plate.selectable);
        UpdateText(state, row.IsInstalled() ? "Installed" : "");
    };
}

void ZPluginTab::FillBundles()
{
    m_bundleButtons->DeleteChildren();
    for (const ZInstallModel::Bundle& bundle : m_model.GetBundles()) {
        ZCaption caption(bundle.name);
        if (bundle.isHighlighted)
            caption.color = ZStdColor::Green;
        ZButton& button = AddButton(AddRow(*m_bundleButtons), "Select" + bundle.name, caption,
            ZFormat("Select plugins according to {0}.", EscapeXmlText(bundle.name)),
            [this, id = bundle.id] { m_model.SelectBundle(id); });
        button.minimalClientSize.height = bundle.isHighlighted ? 39 : 27;
        button.maximalSize.width = MaxCatalogueButtonWidth;
    }
}

void ZPluginTab::Refresh()
{
    if (TakeNewCatalogue())
        ShowCatalogue();
    ZManagerPage::Refresh();
    for (size_t i = 0; i < m_titles.size(); ++i)
        m_titles[i]->SetVisible(m_model.IsCategoryShown(int32_t(i)));
    bool isFirst = true;
    for (const auto& [row, plate] : m_tiles) {
        plate->SetVisible(m_model.IsShown(m_model.rows[row]));
        // In the manual one tile stands for all.
        plate->listedInParentHelp = plate->IsVisible() && std::exchange(isFirst, false);
    }
    m_list->Refresh();
    UpdateText(*m_selectedCount, ZString::FromInt(m_model.GetSelectedCount()));
    UpdateText(*m_pluginVersion, m_manager.GetPluginVersionText());
    if (m_versions->SetIndex(m_model.GetVersionIndex()))
        m_versionSwitcher->Refresh();
}
