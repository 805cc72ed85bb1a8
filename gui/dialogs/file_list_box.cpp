/*
 * Lists the filtered files of one folder and lets the selection be empty, although the base list
 * has a current row. m_hasSelection decides this: while it is false, no row counts as selected,
 * whatever the base says. SetFolder rebuilds the rows and clears the selection, and SelectFile
 * sets it without posting. Rename and delete change the disk first, then list the folder again
 * through SetFolder.
 */
#include "gui/dialogs/file_list_box.h"
#include "data/file/file.h"
#include "data/tree/xml_item.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "gui/dialogs/command_row.h"
#include "gui/dialogs/edit_dialog.h"
#include "gui/dialogs/folder_model.h"
#include "gui/dialogs/message_box.h"

namespace {

// An item whose text is the whole name, also where the caption hides the extension.
class ZFileListItem : public ZListItem {
public:
    ZFileListItem(ZString name, ZCaption caption)
        : ZListItem(std::move(caption))
        , m_name(std::move(name))
    {
    }

    // Paths are built from this text, so it must be the real name and never the shown one.
    ZString GetText() const override { return m_name; }

private:
    const ZString m_name;
};

}

ZFileListBox::ZFileListBox(ZControl* parent, ZString name, bool withIcons)
    : ZListBox(parent, std::move(name))
    , m_withIcons(withIcons)
{
    computeColumnCount = true;
    keepsSelection = false;
    itemHeight = 18;
    // SelectFile sets the buttons itself, as it posts nothing. This covers the changes that are
    // posted.
    OnSelectionChange.AddHandler(this, [this] { m_fileButtons.SetEnabled(!GetSelectedName().IsEmpty()); });
}

void ZFileListBox::SetFolder(const ZString& folder, ZFileFilterList filters)
{
    // Compared before m_folder is overwritten. Rename and delete pass m_folder itself, which makes
    // this false and keeps the list from jumping to the top.
    const bool isOtherFolder = folder != m_folder;
    m_folder = folder;
    m_filters = std::move(filters);
    items.Clear();
    const bool isReadable = Attempt("ZFileListBox::SetFolder", [&] {
        const ZString extension = GetOnlyExtension(m_filters);
        for (ZString& fileName : ListFiles(m_folder, m_filters)) {
            ZCaption caption = GetShownName(HideExtension(fileName, extension));
            if (m_withIcons)
                caption.SetIcon(GetFileIcon(fileName));
            // The name is moved last, since caption and icon are made from it.
            items.Add<ZFileListItem>(std::move(fileName), std::move(caption));
        }
    });
    SetEnabled(isReadable);
    Refresh();
    SelectFile(-1);
    if (isOtherFolder) {
        // Row 0 becomes the current row only: m_hasSelection is still false, so it isn't selected
        // until the first arrow picks it.
        SelectItem(0);
        ScrollIntoView(0);
    }
}

// --- Selection ---

bool ZFileListBox::IsItemSelected(int32_t index) const
{
    return m_hasSelection && ZListBox::IsItemSelected(index);
}

ZString ZFileListBox::GetSelectedName() const
{
    // With several marked rows the current one counts, which is the row clicked last. If a Ctrl
    // click has just unmarked it, the first marked row stands in.
    if (GetCurrentItem() && IsItemSelected(GetCurrentIndex()))
        return GetCurrentItem()->GetText();
    const ZStringArray marked = GetSelectedFiles();
    return marked.empty() ? ZString() : GetFileName(marked.front());
}

ZStringArray ZFileListBox::GetSelectedFiles() const
{
    ZStringArray paths;
    for (int32_t i = 0; i < GetCount(); ++i)
        if (IsItemSelected(i))
            paths.push_back(ZFile::CombinePath(m_folder, items[i].GetText()));
    return paths;
}

void ZFileListBox::SelectFile(int32_t index)
{
    m_hasSelection = items.HasIndex(index);
    m_fileButtons.SetEnabled(m_hasSelection);
    // Drops the marks of a multiple selection, which would otherwise stay beside the new row.
    SelectAll(false);
    SetSelection(index);
    if (m_hasSelection)
        ScrollIntoView(index);
    Invalidate();
}

void ZFileListBox::OnItemClick(const ZInputEvent& event, int32_t index)
{
    const bool isArrow
        = event.key == ZKey::Up || event.key == ZKey::Down || event.key == ZKey::Left || event.key == ZKey::Right;
    // Ctrl and Shift extend a selection, so without one they act as a plain click.
    if (m_hasSelection && multiSelect && (event.HasCtrl() || event.HasShift()))
        return ZListBox::OnItemClick(event, index);
    // The first arrow picks the current row, instead of leaving it.
    SelectFile(isArrow && !m_hasSelection ? GetCurrentIndex() : index);
    OnSelectionChange.Post({this});
    if (event.IsDoubleClick())
        OnActivate.Post({this});
}

static bool IsForWindow(const ZInputEvent& event)
{
    return event.key == ZKey::Return || event.key == ZKey::Escape;
}

bool ZFileListBox::OnKeyDown(const ZInputEvent& event)
{
    // Ctrl+A marks the rows without a click on one.
    m_hasSelection |= multiSelect && event.key == ZKey::A && event.HasCtrl();
    // Only ZListBox's own handling is skipped for these two keys.
    return IsForWindow(event) ? ZListView::OnKeyDown(event) : ZListBox::OnKeyDown(event);
}

bool ZFileListBox::OnKeyUp(const ZInputEvent& event)
{
    return IsForWindow(event) ? ZListView::OnKeyUp(event) : ZListBox::OnKeyUp(event);
}

bool ZFileListBox::SaveWindowState(ZXmlItem& item)
{
    item.SetAttribute("selected", GetSelectedName());
    return true;
}

void ZFileListBox::LoadWindowState(const ZXmlItem& item)
{
    SelectFile(item.GetAttributeText("selected"));
}

// --- Rename and delete ---

void ZFileListBox::AddFileButtons()
{
    m_fileButtons = AddCommandRow<ZFileListBox>(
        *this, {{"rename", "Rename", &ZFileListBox::OnRename}, {"delete", "Delete", &ZFileListBox::OnDelete}});
    m_fileButtons.SetEnabled(m_hasSelection);
}

void ZFileListBox::OnRename()
{
    const ZString oldName = GetSelectedName();
    const ZString path = ZFile::CombinePath(m_folder, oldName);
    ZString text = HideExtension(oldName, GetOnlyExtension(m_filters));
    // Taken before the edit changes the text. With "wav" as only extension, "a.wav" gives "a" and
    // ".wav", and typing "z" gives "z.wav". Otherwise the whole name is edited and this is empty.
    const ZString hiddenEnd = oldName.Mid(text.Length());
    if (oldName.IsEmpty() || !EditText(this, ZFormat("Rename file \"{0}\" to", GetShownName(text)), text))
        return;
    text.Trim();
    RunOrShowError(this, [&] {
        // An empty text is passed on without the ending, so that RenameInFolder refuses it; with
        // the ending the file would become ".wav".
        const ZString newPath = RenameInFolder(path, text.IsEmpty() ? text : text + hiddenEnd);
        SetFolder(m_folder, m_filters);
        // Found by name, since the new name may sort elsewhere. Nothing is posted, so a name
        // entered for saving stays as it is.
        SelectFile(GetFileName(newPath));
    });
}

bool ZFileListBox::OnDeleteKey()
{
    OnDelete();
    return true;
}

void ZFileListBox::OnDelete()
{
    const ZString name = GetSelectedName(), path = ZFile::CombinePath(m_folder, name);
    // The question is markup, so a name like "b<i>" has to be escaped to be shown literally.
    const ZFormat question("Are you sure you want to delete the file?<p><p singleline=1><cred>{0}</cred>",
        EscapeXmlText(GetShownName(HideExtension(name, GetOnlyExtension(m_filters)))));
    if (name.IsEmpty() || !AskYesNo(this, ZCaption::FromMarkup(question)))
        return;
    RunOrShowError(this, [&] {
        ZFile::Delete(path);
        SetFolder(m_folder, m_filters);
        // The selected file is gone and SetFolder posts nothing, so listeners have to be told
        // here.
        OnSelectionChange.Post({this});
    });
}
