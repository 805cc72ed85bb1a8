/*
 * Builds the manager's top-level window and keeps it in step with the model. The constructor adds
 * the title, the tabs and the bottom rows, and only then may Refresh run, because it writes
 * through pointers that these steps set. From then on a timer drives OnTick, which calls Refresh
 * while there is something new to show. A zoom goes from a caption button through Zoom, which
 * keeps that button in place on the screen, to UpdateScale, which stores the scale and applies it
 * to all open windows.
 */
#include "apps/manager/window/main_window.h"
#include "apps/manager/window/addon_tab.h"
#include "apps/manager/window/help_texts.h"
#include "apps/manager/window/plugin_tab.h"
#include "apps/manager/window/settings_tab.h"
#include "data/file/file.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "gui/controls/progress_bar.h"
#include "gui/controls/scroller_container.h"
#include "gui/controls/tab_set.h"
#include "gui/core/caption_button.h"
#include "gui/core/global_settings.h"
#include "gui/core/windows.h"
#include "gui/dialogs/documentation_writer.h"
#include "gui/editors/styles_window.h"
#include "gui/richtext/rich_text.h"
#include "gui/style/textured_styles.h"
#include "runtime/log.h"

// One click adds or takes away this much, so from a scale of 1 it asks for 1.1 or 0.9.
static constexpr double ScaleStep = 0.1;
// In unscaled units: UpdateScale puts both lengths through ScaleLength before it compares them
// with the window's.
static constexpr ZSize FirstSize{1008, 984};

// The user's own icon, else ours.
static ZBitmap LoadIcon(const ZString& dataFolder)
{
    constexpr int32_t Size = 96;
    ZBitmap icon;
    const ZString path = ZFile::CombinePath(dataFolder, "ico.tga");
    // A missing file and a picture that fails to load end alike, with the built-in icon; neither
    // stops the window from opening.
    if (!ZFile::Exists(path) || !Attempt("ico.tga", [&] { icon = LoadUntrustedPicture(path); }))
        return MakeProgramIcon(Size);
    icon.Resize(Size, Size, ZSampling::Bilinear);
    return icon;
}

// Retired plugins and addons with an empty picture path are left out, so nothing is prefetched for
// them. Each path goes with the picture folder of its kind.
static std::vector<ZPictureLoader::Source> ListPictures(const ZInstallModel& model)
{
    std::vector<ZPictureLoader::Source> pictures;
    const ZString pluginFolder = model.GetPluginPictureFolder();
    for (const ZPluginRow& row : model.rows)
        if (!row.IsRetired())
            pictures.push_back({row.GetPicturePath(), pluginFolder});
    for (const ZAddon& addon : model.addons)
        if (const ZString path = addon.GetPicturePath(); !path.IsEmpty())
            pictures.push_back({path, model.GetAddonPictureFolder()});
    return pictures;
}

ZMainWindow::ZMainWindow(ZManager& manager)
    : ZControl(nullptr, "ZHarborkeep")
    , m_manager(manager)
    , m_pictures(manager.mode.offline ? nullptr : &manager.server)
{
    WriteToLog("\nHarborkeeps()");
    // A step of 0 applies the stored scale without saving it again.
    if (manager.model.options.GetScale() != 1)
        UpdateScale(0);
    MakeTopLevelWindow(nullptr, "Download & Install plugins and addons for Corvinta plugins", {.size = FirstSize});
    SetHelpText(help::Window);
    // What the controls show is the model's; the state file has only the window's place.
    saveSubcontrolState = false;
    windowFlags.nonActivating = true;
    // One Escape too many would drop the selection and stop the downloads.
    windowFlags.closeOnEscape = false;

    // Refresh needs the pages that AddTabs lists in m_pages, and m_status and m_progress from
    // AddBottomRows. These pointers have no initial value, so it must not be called earlier.
    AddTitle();
    WriteToLog("\nHarborkeep up to date: 1");
    AddTabs();
    AddBottomRows();
    Refresh();
    m_pictures.Prefetch(ListPictures(manager.model));
    m_timer.OnTick.AddHandler(this, &ZMainWindow::OnTick);
    WriteToLog("\nHarborkeep GUI created successfully.");
}

// Members are destroyed before the base class, so children left to the base's destructor would
// outlive m_pictures.
ZMainWindow::~ZMainWindow()
{
    // The tiles refer to the picture loader.
    DeleteChildren();
}

void ZMainWindow::AddTitle()
{
    // The bitmap is shared because the title goes on using it after this method has returned.
    const auto icon = std::make_shared<const ZBitmap>(LoadIcon(m_manager.model.dataFolder));
    SetWindowIcon(*icon);
    // The number in the img tag is the index under which SetImage stores the icon.
    ZRichText title(ZString("<tr height=100%><td valign=center width=24><img number=0><td valign=fill>ZHarborkeep")
        + (m_manager.mode.offline ? " - OFFLINE MODE" : ""));
    title.SetImage(0, icon);
    title.SetOneLine(true);
    ZCaption caption;
    caption.SetRichText(std::move(title));
    SetCaptionProvider(caption);

    ZCaptionButton& down = AddCaptionButton(std::make_unique<ZCaptionButton>("ScaleDown", ZStdIcon::ZoomOut));
    down.helpText = help::ScaleDown;
    down.OnClick.AddHandler(this, [this, &down] { Zoom(down, -ScaleStep); });
    ZCaptionButton& up = AddCaptionButton(std::make_unique<ZCaptionButton>("ScaleUp", ZStdIcon::ZoomIn));
    up.helpText = help::ScaleUp;
    up.OnClick.AddHandler(this, [this, &up] { OnScaleUp(up); });
}

void ZMainWindow::AddTabs()
{
    auto& panel = *new ZPanel(this, "ZHarborkeepTabs", false);
    SetClientControl(&panel);
    auto& tabs = AddRow(panel).Add<ZTabSet>("Tabs");
    m_tabs = &tabs;
    tabs.font = ZStdFont::Large1;
    tabs.hidesFocusAfterClick = true;
    tabs.allowsPopups = true;
    tabs.SetHelpText(help::Tabs);
    // At a large scale on a small screen the pages scroll, so that the rest of the window stays within reach.
    auto& pane = *new ZScrollerContainer(&panel, "ZHarborkeepTabsPane", {true, true}, ZControlType::Empty);
    pane.scrollsWithPlainWheel = pane.hidesIdleBars = true;
    pane.minimalClientSize = {480, 120};
    pane.helpGroup = pane.useParentHelp = true;
    // The whole manual has the pages from DocumentExtras.
    pane.listedInParentHelp = !ZGlobalSettings::Get().doc;
    panel.SetClientControl(&pane);

    auto& pages = pane.GetContent().AddLayout<ZOverlayLayout>();
    // A page is entered twice: the tab set shows it under its title, and m_pages lets Refresh
    // reach it even when another tab is selected.
    const auto addTab = [&](const char* title, ZControl& page) {
        tabs.AddTab(title, &page);
        m_pages.push_back(&page);
    };
    addTab("Plugins", pages.Add<ZPluginTab>(m_manager, m_pictures));
    addTab("ZTonewright & Thrumwell Addons", pages.Add<ZAddonTab>(m_manager, m_pictures));
    addTab("Settings", pages.Add<ZSettingsTab>(m_manager));
    // Tabs count from 0 in the order of the calls above, so 1 is the addons' tab. A tab inserted
    // before it would need another number here.
    if (m_manager.showsAddons)
        tabs.SetSelectedTab(1);
}

void ZMainWindow::AddBottomRows()
{
    auto& closeRow = AddLayout<ZSideLayout>(ZSide::Bottom);
    auto& panel = AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZPanel>("Status", false);
    panel.layoutBorder.x = 4;
    m_status = &AddRow(panel).Add<ZStatic>("StatusText", m_manager.GetStatusText(), true);
    // The text's width doesn't count in the layout, so a long path can't widen the window.
    // ShowStatus relies on this when it only repaints the control.
    m_status->measuresCaption.x = false;
    m_status->layoutBorder.y = 2;
    // The range is 0 to 1, so Refresh must pass a fraction: 0.25 fills a quarter of the bar.
    m_progress = &AddRow(panel).Add<ZProgressBar>("Progress", 0, 1);

    auto& close = closeRow.Add<ZButton>("Close", "Close");
    close.layoutBorder = {8, 8};
    close.SetHelpText(help::Close);
    close.OnClick.AddHandler(this, [this] {
        if (IsInputAllowed())
            OnCloseButton();
    });
}

void ZMainWindow::Refresh()
{
    {
        // Holds the layout back to the end of this block, so that the changes of all pages and the
        // status are laid out together.
        const ZLayoutPause pause(*this);
        for (ZControl* page : m_pages)
            page->Refresh();
        ShowStatus(m_manager.GetStatusText());
        m_progress->SetEnabled(m_manager.IsWorking());
    }
    m_progress->SetPosition(m_manager.progress.GetStatus().value);
    // While the manager works there is no count, which differs from every number. So the first
    // tick after the work has ended refreshes once more: none against 5 ended jobs calls Refresh,
    // which stores 5, and the next tick finds 5 equal to 5 and leaves the window alone.
    m_shownJobs = m_manager.IsWorking() ? std::nullopt : std::optional(m_manager.worker.CountEndedJobs());
    // Waking up is all that an idle window costs.
    m_timer.Start(m_manager.IsWorking() ? 100 : 500);
}

// A long text loses its middle, which is mostly a path: the reason of a failure stands at the end.
void ZMainWindow::ShowStatus(ZString text)
{
    // The exchange stores the new text and returns the former one, so an unchanged status costs
    // neither markup nor painting. The raw text is kept, before its line breaks are replaced.
    if (std::exchange(m_statusText, text) == text)
        return;
    text.ReplaceChar(u'\n', u' ');
    // The text is escaped because a "<" in a message or path would otherwise be read as markup.
    m_status->GetCaptionMember() = ZCaption::FromMarkup("<left singleline=1>" + EscapeXmlText(text));
    m_status->Invalidate();
}

// Only jobs and commands change the model. A command that is showing a box has not got to its Refresh yet.
void ZMainWindow::OnTick()
{
    if (m_manager.IsWorking() || m_shownJobs != m_manager.worker.CountEndedJobs() || !IsInputAllowed())
        Refresh();
    if (IsInputAllowed())
        m_manager.CheckSettingsAreSaved();
}

bool ZMainWindow::QueryClose()
{
    // A refusal returns before OnClosing, so its handlers can take the closing as settled.
    if (!m_manager.ConfirmClose())
        return false;
    OnClosing.ExecuteImmediately({this});
    return true;
}

void ZMainWindow::DocumentExtras(ZDocumentationWriter& writer)
{
    // The loop below selects every tab in turn, so the user's choice is kept here and restored
    // after it.
    const int32_t selected = m_tabs->GetSelectedTab();
    for (int32_t position = 0; position < m_tabs->GetTabCount(); ++position) {
        m_tabs->SetSelectedTab(position);
        // The layout fills the tiles, which ask for their pictures.
        RepaintWindow();
        m_pictures.WaitForRequests(std::chrono::seconds(5));
        const ZTabSetTab& tab = m_tabs->GetTab(position);
        writer.DocumentSubWindow(*tab.page, tab.caption.GetText(), ZDocumentationWriter::Placement::Chapter);
    }
    m_tabs->SetSelectedTab(selected);
    // The writer has enabled all controls for its pictures.
    Refresh();
}

void ZMainWindow::OnScaleUp(const ZCaptionButton& button)
{
    if (!IsSecretChord(GetModifierKeys()))
        return Zoom(button, ScaleStep);
    // The former window is closed before the assignment destroys it, so at most one is open.
    if (m_stylesWindow)
        m_stylesWindow->CloseWindow();
    m_stylesWindow = std::make_unique<ZStylesWindow>(this);
    m_stylesWindow->Open();
}

void ZMainWindow::Zoom(const ZCaptionButton& button, double step)
{
    if (IsWindowMaximized())
        return;
    // The button stays under the pointer, for the next click.
    ZControl& face = *GetStyle().FindCaptionButtonControl(button);
    // Both lambdas measure at the time of the call, because UpdateScale changes the size and place
    // of the button between their uses.
    const auto getMiddle = [&] { return ZPoint{face.GetWidth() / 2, face.GetHeight() / 2}; };
    const auto isPointedAt = [&] { return face.GetRect().Contains(face.GetCursorPosition()); };
    const bool wasPointedAt = isPointedAt();
    // With the pointer elsewhere, as after a key press, the middle of the button is the point that
    // stays in place.
    const ZPoint target = wasPointedAt ? GetCursorScreenPosition() : face.ToScreen(getMiddle());
    UpdateScale(step);
    // The window moves by the distance the button has drifted. With the target at (900, 20), the
    // button's new middle at (990, 22) and the window at (100, 10), it goes to (10, 8). Half of
    // the new size is then added, because CenterOnScreenPoint takes the window's middle.
    const ZPoint position = GetPosition() + target - face.ToScreen(getMiddle());
    CenterOnScreenPoint(position + ZPoint{GetWidth() / 2, GetHeight() / 2});
    // The screen's edge has stopped the window.
    if (wasPointedAt && !isPointedAt())
        face.MoveCursorTo(getMiddle(), {});
}

void ZMainWindow::UpdateScale(double step)
{
    ZInstallOptions& options = m_manager.model.options;
    options.SetScale(options.GetScale() + step);
    if (step != 0)
        m_manager.model.Save();
    // The scale is read back from the options, so that the log and the style get the value they
    // hold, not the one asked for.
    const ZString text = ZString::FromDouble(options.GetScale(), 4);
    WriteToLog("\nUpdating scale to : " + text);
    try {
        ZStyles& style = GetStyle();
        const double former = style.GetScale();
        const ZLayoutPause pause(*this);
        const ZSize screen = GetWorkAreaSizeScaled();
        // This must be measured before SetUserScale, after which ScaleLength counts in the new
        // scale. A side up to 2 short of the work area still counts as cut. Such a side gets at
        // least its first length back below: at a scale of 0.9 the height becomes no less than 984
        // * 0.9, about 886. A side that wasn't cut keeps what ScaleWindow gave it.
        const ZAxes<bool> isCut{
            GetWidth() + 2 >= ScaleLength(screen.width), GetHeight() + 2 >= ScaleLength(screen.height)};
        style.SetUserScale(options.GetScale());
        for (ZControl* window : ZWindows::Get().GetWindows())
            window->ScaleWindow(former, style.GetScale());
        // What the screen has cut off comes back at a smaller scale.
        SetPlacementSize({std::max(GetWidth(), isCut.x ? ScaleLength(FirstSize.width) : 0),
            std::max(GetHeight(), isCut.y ? ScaleLength(FirstSize.height) : 0)});
        ZWindows::Get().UpdateStyle();
        WriteToLog("\nScale updated to : " + text);
    } catch (const ZException& exception) {
        // The option was set, and saved for a step other than 0, before the try block, so it keeps
        // the new scale after a failure.
        WriteToLog("\nUpdateScale error: " + exception.GetMessage());
    }
}
