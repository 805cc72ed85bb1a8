/*
 * Gives the manager's pages their common parts: controls bound to the model, and one way to run
 * commands. AddCheckBox and EnableWith store small updates that Refresh executes, so the model's
 * state flows to the controls; input flows back through Run, which refreshes the whole window
 * afterwards. Folder edits take a path of their own, since typed text is saved only once the user
 * has finished it. The stored lambdas hold references to their controls, which must therefore live
 * as long as the page can be refreshed.
 */
#include "apps/manager/window/page.h"
#include "apps/manager/window/filter_row.h"
#include "gui/controls/check_box.h"
#include "gui/controls/edit.h"
#include "gui/controls/list_selection_dialog.h"
#include "gui/controls/scroller_container.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/select_path.h"
#include "net/http.h"

ZManagerPage::ZManagerPage(ZControl* parent, ZString name, ZManager& manager)
    : ZPanel(parent, std::move(name), false)
    , m_manager(manager)
    , m_model(manager.model)
{
    // A page that is a window of its own begins with the focus on no button, as the main window does.
    windowFlags.nonActivating = true;
}

ZManagerPage::~ZManagerPage()
{
    // Saves a path that was typed but not yet taken. Each folder has its own Attempt, so that one
    // failure neither leaves the destructor nor keeps the others from being saved.
    for (Folder& folder : m_folders)
        Attempt("~ZManagerPage", [&] { folder.Save(); });
}

void ZManagerPage::Run(const Command& command)
{
    RunOrShowError(this, command);
    // The window is refreshed, not just this page, because a command may change what other pages
    // show. This also happens after an error, which puts controls back to the model's state.
    GetWindow().Refresh();
}

void ZManagerPage::Connect(ZButton& button, const ZString& help, Command command)
{
    button.SetHelpText(help);
    // A click is posted, so a second one may come when the first has disabled the button, opened a box, or made "Stop"
    // of "Download".
    button.OnClick.AddHandler(this, [this, &button, command](const ZClickArgs& click) {
        if (button.IsEnabledUpToRoot() && IsInputAllowed() && button.GetCommandText() == click.command)
            Run(command);
    });
}

ZButton& ZManagerPage::AddButton(ZLayout& layout, ZString name, ZCaption caption, const ZString& help, Command command)
{
    auto& button = layout.Add<ZButton>(std::move(name), std::move(caption));
    Connect(button, help, std::move(command));
    return button;
}

ZCheckBox& ZManagerPage::AddCheckBox(ZLayout& layout, ZString name, ZCaption caption, const ZString& help,
    std::function<bool()> get, std::function<void(bool isOn)> set)
{
    auto& box = layout.Add<ZCheckBox>(std::move(name), std::move(caption), uint8_t(get()));
    box.layoutRatio.x = 0;
    box.SetHelpText(help);
    // The Refresh in Run reads the value back through get, so a box whose change was not accepted
    // returns to its real state.
    box.OnChange.AddHandler(this, [this, &box, set] { Run([&] { set(box.IsChecked()); }); });
    m_updates.push_back([&box, get] {
        if (box.IsChecked() != get())
            box.SetChecked(get());
    });
    return box;
}

ZCheckBox& ZManagerPage::AddCheckBox(ZLayout& layout, ZString name, ZCaption caption, const ZString& help, bool& option)
{
    // The option is captured by reference, so it must outlive the page. A click is saved at once.
    const auto set = [this, &option](bool isOn) {
        option = isOn;
        m_model.Save();
    };
    return AddCheckBox(layout, std::move(name), std::move(caption), help, [&option] { return option; }, set);
}

ZPathSelector& ZManagerPage::AddFolder(ZControl& panel, ZString name, const ZString& label, const ZString& help,
    std::function<ZString()> get, std::function<void(const ZString& folder)> set)
{
    auto& selector = *new ZPathSelector(&panel, std::move(name), get());
    selector.SetHelpText(help);
    // Otherwise the help of its panel asks its parts alone, and they have none.
    selector.helpGroup = false;
    selector.GetSelectButton().SetCaption({"Browse", ZStdIcon::Search});
    // The edits of all panels begin at one line.
    AddLabeledControl(panel, label, selector).minimalClientSize.width = 188;
    ZEdit& edit = selector.GetEdit();
    // The lambdas below keep this reference, so m_folders must not move its elements when another
    // folder is added.
    Folder& folder = m_folders.emplace_back(edit, edit.GetText(), std::move(set));
    // A half-typed path is no folder. Afterwards the edit shows the one that is really used.
    const Command take = [this, &edit, &folder, get] {
        // Merely passing through the edit runs no command and refreshes nothing.
        if (!folder.IsTyped())
            return;
        Run([&] { folder.Save(); });
        // The known text is set before the edit's, so a change event raised by AssignText finds
        // nothing typed and ends there.
        edit.AssignText(folder.known = get());
        if (edit.HasFocus())
            edit.SetCursorPos(INT32_MAX);
    };
    edit.OnLeave.AddHandler(this, take);
    edit.OnEnter.AddHandler(this, take);
    // A change without the focus, or in a read-only edit, was not typed but chosen, for example
    // with "Browse", so it is taken at once.
    selector.OnChange.AddHandler(this, [&edit, take] {
        if (!edit.HasFocus() || edit.IsReadOnly())
            take();
    });
    return selector;
}

bool ZManagerPage::Folder::IsTyped() const
{
    return edit.GetText() != known;
}

void ZManagerPage::Folder::Save()
{
    if (!IsTyped())
        return;
    // Noted before the setter runs: should that open a box and the edit lose its focus, the same
    // text is not saved twice. The address below becomes "/home/me/My sounds": its first 7
    // characters go and "%20" is unescaped. A plain path is passed on unchanged, even with a "%20"
    // in it.
    known = edit.GetText();
    // File managers copy a folder as its address, such as "file:///home/me/My%20sounds".
    constexpr std::u16string_view Address = u"file://";
    set(known.StartsWith(Address) ? UnescapeUrl(known.Mid(int32_t(Address.size()))) : known);
}

bool ZManagerPage::ProcessMouseEvent(ZControl* child, const ZInputEvent& event)
{
    // Escape is used up here only when it has typed text to take back; otherwise it goes on to the
    // base class.
    if (event.kind == ZInput::KeyDown && event.key == ZKey::Escape)
        for (const Folder& folder : m_folders)
            if (folder.edit.HasFocus() && folder.IsTyped()) {
                folder.edit.AssignText(folder.known);
                return true;
            }
    return ZPanel::ProcessMouseEvent(child, event);
}

void ZManagerPage::FillFilterBoxes(ZFilterRow& row, const std::vector<ZInstallModel::Filter>& filters,
    void (ZInstallModel::*switchFilter)(const ZString& name, bool isOn))
{
    ZLayout& boxes = row.ClearBoxes();
    for (const auto& [name, isOn] : filters) {
        // The filter's name is also the control's name, from which the handler passes it back to
        // the model.
        auto& box = boxes.Add<ZCheckBox>(name, name, uint8_t(isOn));
        box.font = ZStdFont::Large1;
        box.maximalSize.width = MaxCatalogueButtonWidth;
        box.OnChange.AddHandler(this, [this, &box, switchFilter] {
            Run([&] { std::invoke(switchFilter, m_model, box.name, box.IsChecked()); });
        });
    }
}

void ZManagerPage::EnableWith(Commands commands, ZControl& control)
{
    m_updates.push_back([this, commands, &control] {
        // The focus has to leave before the control is disabled. While input is not allowed, as
        // behind a box, it is left where it is.
        const bool isEnabled = m_manager.IsEnabled(commands);
        // The focus would go on to another button, which an Enter too many would press.
        if (!isEnabled && control.Contains(GetFocusedControl()) && IsInputAllowed())
            GetWindow().SetFocus();
        control.SetEnabled(isEnabled);
    });
}

std::optional<ZStringArray> ZManagerPage::ChooseNames(
    const ZString& windowName, const ZString& title, const ZStringArray& names, bool endsOnDoubleClick)
{
    ZListSelectionDialog dialog(this, windowName, title);
    dialog.endsOnDoubleClick = endsOnDoubleClick;
    dialog.list.itemChecks = true;
    for (const ZString& name : names)
        dialog.list.items.Add<ZListTextItem>(name);
    dialog.list.Refresh();
    if (dialog.ShowModal() != ZModal_Ok)
        return {};
    ZStringArray chosen;
    // Item i stands for names[i], so the list must keep the order in which the names were added.
    for (size_t i = 0; i < names.size(); ++i)
        if (dialog.list.items[int32_t(i)].IsChecked())
            chosen.push_back(names[i]);
    return chosen;
}

bool ZManagerPage::TakeNewCatalogue()
{
    // The exchange stores the current revision and returns the former one, so each change is
    // reported once: with 3 stored and 4 in the model the first call returns true and the next one
    // false.
    return std::exchange(m_revision, m_model.GetRevision()) != m_model.GetRevision();
}

void ZManagerPage::Refresh()
{
    for (const Command& update : m_updates)
        update();
}

ZLayout& AddRow(ZControl& panel)
{
    return panel.AddLayout<ZSideLayout>(ZSide::Top);
}

void AddGap(ZControl& panel, int32_t height)
{
    panel.AddLayout<ZOccupyBorderLayout>(ZInsets{.top = height});
}

ZScrollerContainer& AddScroller(ZControl& parent, ZString name, ZControlType type, int32_t leastHeight)
{
    auto& scroller = *new ZScrollerContainer(&parent, std::move(name), ZScrollerContainer::Vertically, type);
    scroller.scrollsWithPlainWheel = scroller.hidesIdleBars = true;
    scroller.minimalClientSize.height = leastHeight;
    // The scroller becomes the parent's client control, so rows added to the parent lie outside it
    // and do not scroll.
    parent.SetClientControl(&scroller);
    return scroller;
}

void AddHeading(ZControl& panel, const ZString& text)
{
    auto& heading = AddRow(panel).Add<ZStatic>("Heading", text);
    heading.font = ZStdFont::Bold;
    heading.layoutBorder.y = 4;
}

void UpdateText(ZValueBoundControl& control, const ZString& text)
{
    ZCaption& caption = control.GetCaptionMember();
    // Pages call this at each Refresh, so an unchanged text must cost no layout or painting.
    if (caption.GetText() == text)
        return;
    caption.SetText(text);
    // The text's length matters to the layout only when the control's width follows its caption.
    if (control.measuresCaption.x)
        control.InvalidateMinimalSize();
    control.Invalidate();
}

bool IsSecretChord(ZModifiers modifiers)
{
    // Every key in the mask must be down: Ctrl and Shift without Alt give only a part of it, which
    // is not equal. Bits outside the mask are ignored.
    return (modifiers & ZModifier::Keys) == ZModifier::Keys;
}
