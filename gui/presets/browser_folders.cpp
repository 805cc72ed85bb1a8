/*
 * Carries out the folder commands of the preset browser, from adding, renaming and deleting
 * folders to exporting, importing and backing up. A command that changes the database first asks
 * the user, then looks the selected folder up again in the root that Change or Reorganize passes
 * to its callback, and writes to that item. Adding and importing go through the database's Change,
 * renaming and deleting through the manager's Reorganize. The static helpers at the top keep
 * presets out of folders that the window would not show. Backup and restore bypass the database
 * and work on the user data folder.
 */
#include "data/file/file.h"
#include "foundation/text/entities.h"
#include "foundation/text/format.h"
#include "gui/controls/edit.h"
#include "gui/controls/list_box.h"
#include "gui/controls/tree_control.h"
#include "gui/core/clipboard.h"
#include "gui/core/layout.h"
#include "gui/core/windows.h"
#include "gui/dialogs/edit_dialog.h"
#include "gui/dialogs/file_dialog.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/select_path.h"
#include "gui/presets/browser.h"
#include "gui/presets/preset_manager.h"
#include "presets/preset_backup.h"
#include "presets/preset_edits.h"
#include "presets/preset_lookup.h"
#include "presets/preset_tree.h"
#include "runtime/folders.h"

using FileMode = ZFileDialog::Mode;
using MergeMode = ZPresetMergeOptions::Mode;

static ZFileFilterList GetExportFilter()
{
    return {"Preset files", "zpresets"};
}

// Among the folders of its parent, in the order of the file.
static int32_t GetPlace(const ZXmlItem& folder)
{
    int32_t place = 0;
    // Compares addresses, not names, so folders with equal names are told apart. The loop has no
    // end test: the folder must have a parent and be a "Directory" item of it. For the third
    // folder the result is 2.
    for (auto sibling = folder.GetParent()->SubItems("Directory").begin(); &*sibling != &folder; ++sibling)
        ++place;
    return place;
}

// --- Hidden folders ---

// A user's presets must not get into such a folder: nothing in the window could bring them back.
static bool IsHidden(const ZXmlItem& folder)
{
    // The same folder counts as hidden or not depending on HasSecretFeatures, so the answer
    // belongs to the running program and not to the file.
    return IsRandomizerFolder(folder) && !HasSecretFeatures();
}

static void SetFolderName(ZXmlItem& folder, const ZString& name)
{
    // In the folder of the exchange, sub-folders are dissolved.
    const auto isExchange = [&] { return EqualNoCaseFolded(folder.GetAttributeText("Name"), ExchangeFolderName); };
    // Read before the name is set, because a folder that already is the exchange folder may keep
    // its name or change its case. Any other folder that is given this name ends in the exception.
    const bool wasExchange = isExchange();
    // Set before the check, since IsHidden judges the item itself. When the exception is thrown,
    // the item already carries the refused name.
    folder.SetAttribute("Name", name);
    if (IsHidden(folder) || (isExchange() && !wasExchange))
        throw ZException(ZFormat("The name \"{0}\" is reserved. Please choose another one.", name));
}

static ZXmlItem CopyWithoutHidden(const ZXmlItem& folder)
{
    // Works on a copy, so the items removed below stay in the database.
    ZXmlItem copy = folder;
    // The copy of a lower folder is a root, too, but hides nothing in the database.
    for (auto item = copy.begin(); !folder.GetParent() && item != copy.end();)
        if (ZXmlItem& each = *item++; IsHidden(each))
            each.Remove();
    return copy;
}

// Gives other names to the folders that the target would hide.
static void KeepVisible(ZXmlItem& imported, const ZXmlItem& target)
{
    // Looks at the direct children alone, and just for a target without a parent, as nothing is
    // hidden in lower folders. A hidden folder "X" arrives as "X (imported)". SetFolderName still
    // throws if that name is reserved as well.
    for (ZXmlItem& folder : imported)
        if (!target.GetParent() && IsHidden(folder))
            SetFolderName(folder, folder.GetAttributeText("Name") + " (imported)");
}

// --- Folders ---

void ZPresetManagerWindow::AddFolder()
{
    const ZPresetRef parent = GetSelectedFolder();
    ZString name = "New folder ";
    if (!EditText(this, "Enter the name of the new folder", name))
        return;
    // The position leaves the callback as a number, so that no reference into the changed tree is
    // needed afterwards. If SetFolderName throws, SelectSubfolder isn't reached.
    int32_t place = 0;
    m_database->Change([&](ZXmlItem& root) {
        ZXmlItem& folder = GetAgain(root, *parent).AddSubItem("Directory");
        SetFolderName(folder, name);
        place = GetPlace(folder);
    });
    SelectSubfolder(*parent, place);
}

void ZPresetManagerWindow::RenameFolder()
{
    const ZPresetRef folder = GetSelectedFolder();
    ZString name = folder->GetAttributeText("Name");
    // The root has no parent and can't be renamed; the dialog doesn't even open for it.
    if (!folder->GetParent() || !EditText(this, "Enter the new name of the folder", name))
        return;
    // Open state and list row are noted before the change and put back at the end.
    const bool wasOpen = m_tree->GetSelectedItem()->IsOpen();
    const int32_t row = m_list->GetCurrentIndex();
    int32_t place = 0;
    m_manager.Reorganize([&](ZXmlItem& root) {
        ZXmlItem& stored = GetAgain(root, *folder);
        SetFolderName(stored, name);
        place = GetPlace(stored);
    });
    // Must come before SetOpen, which acts on the selected tree item. The row follows after
    // Refresh, when the list has been filled for the renamed folder.
    SelectSubfolder(*folder->GetParent(), place);
    m_tree->GetSelectedItem()->SetOpen(wasOpen);
    m_tree->Refresh();
    Refresh();
    m_list->SelectItem(row);
}

void ZPresetManagerWindow::DeleteFolder()
{
    const ZPresetRef folder = GetSelectedFolder();
    // The question is markup, so the name is escaped: a folder called "A<B" would otherwise be
    // read as the start of a tag.
    const ZString question = ZFormat("Are you sure you want to delete the selected folder <cred>{0}</cred> including "
                                     "all its presets and sub-folders?",
        EscapeXmlText(folder->GetAttributeText("Name")));
    // The root is left alone without a question.
    if (folder->GetParent() && AskYesNo(this, ZCaption::FromMarkup(question)))
        m_manager.Reorganize([&](ZXmlItem& root) { GetAgainToDestroy(root, *folder).Remove(); });
}

void ZPresetManagerWindow::OpenAllFolders(bool isOpen)
{
    m_tree->GetRoot()->SetOpen(true);
    m_tree->SetOpenAll(nullptr, isOpen);
    m_tree->Refresh();
}

void ZPresetManagerWindow::ShowAuthors()
{
    const ZString report = MakeAuthorsReport(*GetSelectedFolder());
    // Copied before the message opens, so the report can be pasted while it is still on the
    // screen.
    CopyToClipboard(report);
    ShowInformationMessage(this, report);
}

// --- Export and import ---

void ZPresetManagerWindow::ExportFolder()
{
    // An own reference to the database. After the dialog the function uses just this and the other
    // locals, no member of the window.
    const auto database = m_database;
    const ZPresetRef folder = GetSelectedFolder();
    ZFileDialog dialog(this, "ExportPresets", FileMode::Save, "Export a preset directory", GetExportFilter());
    if (dialog.ShowModal() != ZModal_Ok)
        return;
    const ZPresetRef root = database->GetRoot();
    // The database may have changed while the dialog was open. The folder is exported as it is
    // now, or as it was when selected if it is no longer found.
    const ZXmlItem* present = FindAgain(*root, *folder);
    CopyWithoutHidden(present ? *present : *folder).SaveToFile(dialog.GetPath());
}

void ZPresetManagerWindow::ImportFolder()
{
    // The order must match the button texts given to AskQuestion, as the answer is compared with
    // these values: 0 adds, 1 replaces, 2 cancels.
    enum Answer { Add, Replace, Cancel };
    const ZPresetRef folder = GetSelectedFolder();
    ZFileDialog dialog(this, "ExportPresets", FileMode::Open, "Import a preset directory", GetExportFilter());
    auto& info = dialog.GetCustomPanel().AddLayout<ZSideLayout>(ZSide::Top).Add<ZEdit>("Info", ZString(), false);
    info.SetCaption("Add text to information", ZCaptionType::Small);
    info.SetMultiLine(true);
    info.lines = 3;
    info.enableSaveState = false;
    if (dialog.ShowModal() != ZModal_Ok)
        return;
    // Loaded before the question and outside Change, so a file that fails to load leaves the
    // database untouched.
    ZXmlItem imported = m_manager.LoadExportedPresets(dialog.GetPath());
    PrependInformation(imported, info.GetText());

    // A question closed without an answer has no value and counts as Cancel.
    const int32_t answer = AskQuestion(this,
        "Do you want to replace the contents of the selected folder or add the imported presets next to existing "
        "presets?",
        {"Add", "Replace", "Cancel"}, Cancel)
                               .value_or(Cancel);
    if (answer == Cancel)
        return;
    ZString report;
    m_database->Change([&](ZXmlItem& root) {
        // The target is found inside the change. KeepVisible has to run before the merge, while
        // the imported folders are still separate from those of the target.
        ZXmlItem& target = answer == Replace ? GetAgainToDestroy(root, *folder) : GetAgain(root, *folder);
        KeepVisible(imported, target);
        report = answer == Replace
            ? ZFormat("The contents have been replaced with {0} new presets.", ReplaceFolderContent(target, imported))
            : ZFormat("{0} new presets have been added.", MergeFolder(target, imported, {.mode = MergeMode::Add}));
    });
    ShowInformationMessage(this, report);
}

void ZPresetManagerWindow::ImportAllFiles()
{
    const ZPresetRef folder = GetSelectedFolder();
    ZSelectPathDialog dialog(this, "ImportAllFiles", "Import all files from a directory");
    if (dialog.ShowModal() != ZModal_Ok || dialog.GetPath().IsEmpty())
        return;
    const ZFileFilterList filter = GetExportFilter();
    // The options take the filter by address, so it needs a variable that lives through the call.
    const ZStringArray files = ZFile::GetFileList(dialog.GetPath(), {}, {.recursive = true, .filter = &filter});
    int32_t total = 0;
    ZStringArray errors;
    // One change covers all files, while the try block is inside the loop: a file that fails is
    // noted and the next one follows. With 5 presets from the first file, an error in the second
    // and 7 from the third, the total is 12 with one error.
    m_database->Change([&](ZXmlItem& root) {
        ZXmlItem& target = GetAgain(root, *folder);
        for (const ZString& file : files) {
            try {
                ZXmlItem imported = m_manager.LoadExportedPresets(file);
                KeepVisible(imported, target);
                total += MergeFolder(target, imported, {.mode = MergeMode::Add, .categories = true});
            } catch (const ZException& exception) {
                errors.push_back(exception.GetMessage());
            }
        }
    });
    // The messages are shown after the change has ended. The window might be closed during one of
    // them, so the following ones take their owner from this pointer.
    const ZControlPtr self(this);
    for (const ZString& error : errors)
        ShowErrorMessage(self, error);
    ShowInformationMessage(self, ZFormat("{0} new presets have been added.", total).GetText());
}

// --- Backup ---

// Empty when the user cancels.
static ZString AskForBackupPath(ZControl* owner, FileMode mode, const ZString& title)
{
    ZFileDialog dialog(owner, "BackupPresets", mode, title, {"Preset backup files", "presetbackup"});
    return dialog.ShowModal() == ZModal_Ok ? dialog.GetPath() : ZString();
}

static ZString RunWithWaitCursor(ZString (*work)(const ZString&, const ZString&), const ZString& backupPath)
{
    // Lives until the work returns or throws, so the cursor is back to normal before a caller
    // shows the report. That is why the work returns its text instead of displaying it.
    const ZWaitCursor cursor;
    return work(GetSystemPath(ZFolder::UserData), backupPath);
}

void ZPresetManagerWindow::BackupAllPresets()
{
    const ZString path = AskForBackupPath(this, FileMode::Save, "Backup presets for all Corvinta software");
    if (!path.IsEmpty())
        ShowReadOnlyText(this, "Backup", RunWithWaitCursor(BackupPresets, path));
}

void ZPresetManagerWindow::RestoreAllPresets()
{
    const ZString path
        = AskForBackupPath(this, FileMode::Open, "Restore presets from backup for all Corvinta software");
    const char* question = "Are you sure you want to replace all preset files for every Corvinta software with the "
                           "contents of the backup?";
    if (path.IsEmpty() || !AskYesNo(this, question))
        return;
    // The window is refreshed before the report opens, so it already shows the restored presets
    // behind it.
    const ZString report = RunWithWaitCursor(RestorePresets, path);
    Refresh();
    ShowReadOnlyText(this, "Restore from backup", report);
}
