/*
 * Adds command buttons and, without a fixed root, a column of places to a folder tree, and carries
 * out what they ask for. A handler copies the selected path, asks the user, changes the disk
 * inside RunOrShowError and then brings the tree in line with the disk, so an error that is thrown
 * skips the steps behind it in the same lambda. CreateCommandBar has to run before the buttons
 * exist: until then m_create and m_places are null, and UpdateCommands and GetContentMinimalSize
 * do without them.
 */
#include "foundation/text/entities.h"
#include "foundation/text/format.h"
#include "gui/controls/popup_menu.h"
#include "gui/controls/scroller_container.h"
#include "gui/dialogs/command_row.h"
#include "gui/dialogs/directory_tree.h"
#include "gui/dialogs/edit_dialog.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/places.h"
#include "runtime/folders.h"

// Anything may happen to the tree while a dialog is open, so the commands keep paths across one, never items.

void ZDirectoryTree::CreateCommandBar()
{
    const ZControlGroup buttons = AddCommandRow<ZDirectoryTree>(*this,
        {{"create", "Create", &ZDirectoryTree::OnCreateDirectory},
            {"rename", "Rename", &ZDirectoryTree::OnRenameDirectory},
            {"delete", "Delete", &ZDirectoryTree::OnDeleteDirectory}});
    m_create = buttons[0];
    m_renameAndDelete = {buttons[1], buttons[2]};
    if (!m_hasFixedRoot)
        AddPlaceButtons();
    UpdateCommands();
}

void ZDirectoryTree::AddPlaceButtons()
{
    auto& scroller = AddLayout<ZSideLayout>(ZSide::Left)
                         .Add<ZScrollerContainer>("places", ZScrollerContainer::Vertically, ZControlType::Empty);
    scroller.hidesIdleBars = true;
    scroller.GetScrollBar(ZAxis::Vertical).SetVisible(false);
    scroller.layoutRatio.y = 100;
    m_places = &scroller.GetContent();
    ZLayout& column = scroller.GetContent().AddLayout<ZSideLayout>(ZSide::Left);
    const auto add = [&](const ZCaption& caption, auto onClick) -> ZButton& {
        auto& button = column.Add<ZButton>(caption.GetText(), caption);
        button.layoutRatio.y = 0;
        button.OnClick.AddHandler(this, onClick);
        return button;
    };
    const std::pair<const char*, ZString> places[]
        = {{"Root", {}}, {"Home", GetSystemPath(ZFolder::Home)}, {"Desktop", GetSystemPath(ZFolder::Desktop)},
            {"Documents", GetSystemPath(ZFolder::Documents)}, {"Downloads", GetSystemPath(ZFolder::Downloads)}};
    // Each handler keeps its own copy of the path, since the array is gone when a button is
    // clicked. Whether a place is accessible is asked once, when the column is made.
    for (const auto& [text, path] : places)
        add(text, [this, path] { SetRootPath(path, true); }).SetEnabled(ZFile::IsAccessibleFolder(path));
    add({"Drives", ZStdIcon::Drive}, &ZDirectoryTree::OnDrives).colorize = ZRecommendedColor;
    add({"Favourites", ZStdIcon::HeartFull}, &ZDirectoryTree::OnFavourites).colorize = ZDiscouragedColor;
}

// The tree is as high as the places beside it. Only a small screen gives it less, and then they scroll.
ZSize ZDirectoryTree::GetContentMinimalSize()
{
    const ZSize size = ZTreeControl::GetContentMinimalSize();
    return {size.width, std::max(size.height, m_places ? m_places->GetMinimalSize().height : 0)};
}

// --- Create, rename, delete ---

bool ZDirectoryTree::CanChangeSelectedFolder() const
{
    // The root has no parent, and a planned folder doesn't exist on the disk. Renaming a folder
    // that holds a place, such as the one above Documents, would move the place as well.
    return GetSelectedFolder().GetParent() && ZFile::Exists(GetSelectedPath()) && !HoldsPlace(GetSelectedPath());
}

void ZDirectoryTree::UpdateCommands()
{
    if (!m_create)
        return;
    m_create->SetEnabled(!GetSelectedPath().IsEmpty());
    m_renameAndDelete.SetEnabled(CanChangeSelectedFolder());
}

void ZDirectoryTree::OnCreateDirectory()
{
    const ZString parent = GetSelectedPath();
    ZString name;
    if (parent.IsEmpty() || !EditText(this, "Enter new directory name", name))
        return;
    name.Trim();
    // The name may have several levels: " a/b " is trimmed to "a/b", and CreatePath makes both.
    const ZString path = ZFile::CombinePath(parent, name);
    // An error box may be open long enough for the tree to be deleted, so it is checked before its
    // items are touched.
    const ZControlPtr self(this);
    RunOrShowError(this, [&] { ZFile::CreatePath(path); });
    if (!self)
        return;
    // The old listing lacks the new folder, so it is dropped before SelectPath walks down. After a
    // failure SelectPath stops at the deepest folder that was made.
    GetSelectedFolder().ClearChildren();
    Refresh();
    SelectPath(path, true);
}

void ZDirectoryTree::OnRenameDirectory()
{
    const ZString path = GetSelectedPath();
    ZString name = GetFileName(path);
    if (!CanChangeSelectedFolder() || !EditText(this, ZFormat("Rename directory \"{0}\" to", GetShownName(name)), name))
        return;
    name.Trim();
    RunOrShowError(this, [&] {
        const ZString newPath = RenameInFolder(path, name);
        if (GetSelectedPath() == path)
            GetSelectedFolder().SetFullPath(newPath);
        Refresh();
        // The same item stays selected, but its path is a new one, which listeners have to hear
        // of.
        OnSelectionChange.Post({this});
    });
}

void ZDirectoryTree::OnDeleteDirectory()
{
    const ZString path = GetSelectedPath();
    // The question is markup, in which a folder called "a<b>" would be read as a tag if it weren't
    // escaped.
    const ZFormat question("Are you sure you want to delete directory<p><p singleline=1><cred>{0}</cred><p><p>and all "
                           "subdirectories?",
        EscapeXmlText(GetShownName(GetFileName(path))));
    if (!CanChangeSelectedFolder() || !AskYesNo(this, ZCaption::FromMarkup(question)))
        return;
    RunOrShowError(this, [&] {
        ZFile::DeleteFolder(path);
        // The selection may have moved while the question was open, and then the item at hand is
        // another folder's.
        if (GetSelectedPath() != path)
            return;
        const ZTreeItem& item = GetSelectedFolder();
        ZTreeItem& parent = *item.GetParent();
        const auto& siblings = parent.GetChildren();
        const auto place = std::ranges::find(siblings, &item, &std::unique_ptr<ZTreeItem>::get);
        // Selects the sibling before the item, or the parent if the item is the first. This comes
        // before RemoveChild, after which the item is gone: when "a" is deleted from "0" and "a",
        // "0" is selected.
        SelectItem(place == siblings.begin() ? &parent : place[-1].get(), true);
        parent.RemoveChild(item);
        Refresh();
    });
}

// --- Drives and favourites ---

void ZDirectoryTree::OnDrives()
{
    ZPopupMenu& menu = ZPopupMenu::Create(*this);
    for (const ZString& drive : ZFile::GetDrives())
        menu.AddItem(GetShownName(drive), ZStdIcon::Drive, 0).OnChoose.AddHandler(this, [this, drive] {
            SetRootPath(drive, true);
        });
    menu.ShowCenteredAtCursor();
}

void ZDirectoryTree::OnFavourites()
{
    ZPopupMenu& menu = ZPopupMenu::Create(*this);
    for (const ZString& folder : GetFavouriteFolders())
        menu.AddItem(GetShownName(folder), ZStdIcon::Directory, 0).OnChoose.AddHandler(this, [this, folder] {
            OpenFavourite(folder);
        });
    menu.AddSeparator();

    const auto addCommand = [&](const char* text, ZStdIcon icon, bool (*change)(const ZString&), const char* needless) {
        ZMenuItem& item = menu.AddItem(text, icon, 0);
        item.isEnabled = !GetSelectedPath().IsEmpty();
        // The folder is the one selected when the menu was built, even if the selection changes
        // before the choice.
        item.OnChoose.AddHandler(this, [=, this, folder = GetSelectedPath()] {
            RunOrShowError(this, [&] {
                if (!change(folder))
                    ShowInformationMessage(this, ZFormat(needless, GetShownName(folder)).GetText());
            });
        });
    };
    addCommand("Add selected directory to favourites", ZStdIcon::Add, AddFavouriteFolder,
        "Directory '{0}' already is in the Favourites.");
    addCommand("Remove selected directory from favourites", ZStdIcon::Delete, RemoveFavouriteFolder,
        "Directory '{0}' is not present in the Favourites.");
    menu.ShowCenteredAtCursor();
}

void ZDirectoryTree::OpenFavourite(const ZString& folder)
{
    if (ZFile::IsAccessibleFolder(folder)) {
        // SelectPath leaves a root that holds the folder as it is, so the tree is taken back to
        // the machine first.
        SetRootPath({}, true);
        return SelectPath(folder, true);
    }
    const ZFormat question(
        "Directory '{0}' doesn't exist. Do you want to remove it from the favourites?", GetShownName(folder));
    if (AskYesNo(this, question.GetText(), true))
        RunOrShowError(this, [&] { RemoveFavouriteFolder(folder); });
}
