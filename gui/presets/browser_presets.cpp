/*
 * Carries out the commands of the preset browser for single presets: loading, saving, editing and
 * ordering. Edits of a stored preset end in the manager's Reorganize, where the preset is looked
 * up again in the root that the callback receives; the reference from the selection is just read.
 * Edits with a dialog take the way through EditPreset, which repeats the question after a failure.
 * Commands that save the current state share SaveAndClose, which closes the window on success.
 */
#include "foundation/random.h"
#include "foundation/text/entities.h"
#include "foundation/text/format.h"
#include "gui/controls/list_box.h"
#include "gui/dialogs/edit_dialog.h"
#include "gui/dialogs/message_box.h"
#include "gui/presets/browser.h"
#include "gui/presets/exchange_dialog.h"
#include "gui/presets/preset_manager.h"
#include "presets/preset_lookup.h"
#include "presets/preset_names.h"

void ZPresetManagerWindow::ChangePreset(const ZPresetRef& preset, const std::function<void(ZXmlItem& stored)>& change)
{
    // The callback must write to the item it is given and not to the one behind the reference,
    // which is constant.
    m_manager.Reorganize([&](ZXmlItem& root) { change(GetAgain(root, *preset)); });
}

// What can't be stored comes back with the question, so that the user can copy it or try again.
void ZPresetManagerWindow::EditPreset(
    const ZPresetRef& preset, const std::function<bool()>& ask, const std::function<void(ZXmlItem& stored)>& change)
{
    const ZControlPtr self(this);
    // Ends when the user cancels, the change succeeds or the window is gone, which is checked
    // before each question. The texts live in variables of the caller that both callbacks capture
    // by reference, so a repeated question still has what was typed.
    while (self && ask() && !RunOrShowError(this, [&] { ChangePreset(preset, change); })) { }
}

// The first question is for a preset with a name.
static bool Confirm(ZControl* owner, const ZXmlItem& preset, const char* named, const char* nameless)
{
    // Escaping comes before the paragraph tags are put in; the other way round the tags would be
    // escaped too and appear as text.
    ZString name = EscapeXmlText(ReplaceHtmlBreaks(preset.GetAttributeText("name")));
    name.ReplaceAll(u"&#10;", u"<p>");
    // The presence of the attribute decides: a preset with an empty name still gets the first
    // question.
    return AskYesNo(
        owner, ZCaption::FromMarkup(preset.HasAttribute("name") ? ZFormat(named, name) : ZString(nameless)), true);
}

// --- Loading ---

void ZPresetManagerWindow::LoadSelectedPreset()
{
    if (const ZPresetRef preset = GetSelectedPreset())
        m_manager.LoadAsCurrent(preset);
}

// Around at the ends.
void ZPresetManagerWindow::LoadRow(int64_t row)
{
    // Adding the count makes row -1 valid: of 5 rows, -1 selects row 4 and 5 selects row 0. An
    // empty list skips the remainder, which would divide by zero.
    if (const int32_t count = m_list->GetCount())
        m_list->SelectItem(int32_t((row + count) % count));
    LoadSelectedPreset();
}

// --- Saving ---

void ZPresetManagerWindow::SaveAndClose(const std::function<bool()>& save)
{
    const ZControlPtr self(this);
    // Saving may open dialogs that outlive the window, hence the second test. If saving returns
    // false, the window stays open. After a success the modal result is still ZModal_Cancel.
    if (save() && self)
        EndModal(ZModal_Cancel);
}

void ZPresetManagerWindow::AddPreset()
{
    // Works without a selection, too; the name passed on is then empty.
    const ZPresetRef selected = GetSelectedPreset();
    const ZString name = selected ? selected->GetAttributeText("name") : ZString();
    SaveAndClose(
        [&] { return m_manager.AddCurrentPreset(GetSelectedFolder(), {m_list->GetCount(), this, false, name}); });
}

void ZPresetManagerWindow::AddRandomPreset()
{
    const ZString name = MakeRandomPresetName(ZRandomState::Shared());
    SaveAndClose(
        [&] { return m_manager.AddCurrentPreset(GetSelectedFolder(), {m_list->GetCount(), this, true, name}); });
}

void ZPresetManagerWindow::ReplacePreset()
{
    // Held from before the question, so the preset that the user was asked about is the one
    // replaced.
    const ZPresetRef preset = GetSelectedPreset();
    if (preset
        && Confirm(this, *preset, "Are you sure you want to replace the selected preset <cred>{0}</cred> ?",
            "Are you sure you want to replace the selected preset?"))
        SaveAndClose([&] { return m_manager.ReplacePreset(this, preset, ZKeptAttributes::Header); });
}

void ZPresetManagerWindow::SubmitPreset()
{
    // Does nothing without a selection, although OnlinePresetExchange also accepts an empty
    // preset.
    if (const ZPresetRef preset = GetSelectedPreset())
        OnlinePresetExchange(m_manager, this, preset);
}

// --- Editing ---

void ZPresetManagerWindow::ToggleFavourite()
{
    const ZPresetRef preset = GetSelectedPreset();
    // The new state is the opposite of what the selected preset showed. The presence of the
    // attribute counts, not its value.
    if (preset)
        ChangePreset(preset, [&](ZXmlItem& stored) { SetFavourite(stored, !preset->HasAttribute("Favourite")); });
}

void ZPresetManagerWindow::RenamePreset()
{
    const ZPresetRef preset = GetSelectedPreset();
    if (!preset)
        return;
    ZString name = preset->GetAttributeText("name"), info = preset->GetAttributeText("info");
    // The change calls the free function of the same name; without the leading colons the name
    // would mean this method.
    EditPreset(
        preset, [&] { return EditTextWithInfo(this, "Rename preset", name, "Information", info); },
        [&](ZXmlItem& stored) {
            ::RenamePreset(stored, name);
            // An empty field leaves the stored information as it is, whereas EditPresetInformation
            // stores an empty text as well.
            if (!info.IsEmpty())
                stored.SetAttribute("info", info);
        });
}

void ZPresetManagerWindow::RandomRenamePreset()
{
    // Has no question to repeat, so it uses ChangePreset directly and an exception goes on to the
    // caller.
    if (const ZPresetRef preset = GetSelectedPreset())
        ChangePreset(
            preset, [](ZXmlItem& stored) { ::RenamePreset(stored, MakeRandomPresetName(ZRandomState::Shared())); });
}

void ZPresetManagerWindow::EditPresetInformation()
{
    const ZPresetRef preset = GetSelectedPreset();
    if (!preset)
        return;
    ZString info = preset->GetAttributeText("info");
    EditPreset(
        preset, [&] { return EditMultiLineText(this, "Edit preset information", info); },
        [&](ZXmlItem& stored) { stored.SetAttribute("info", info); });
}

void ZPresetManagerWindow::DeletePreset()
{
    const ZPresetRef preset = GetSelectedPreset();
    if (preset
        && Confirm(this, *preset, "Are you sure you want to delete the selected preset <cred>{0}</cred> ?",
            "Are you sure you want to delete the selected preset?"))
        m_manager.Reorganize([&](ZXmlItem& root) { GetAgainToDestroy(root, *preset).Remove(); });
}

// --- Order ---

void ZPresetManagerWindow::OnPresetsReordered(int64_t from, int64_t to)
{
    // After a Refresh, as for a drop on a folder, the rows are back in their places and the event is late.
    const bool isMoved = from != to && m_list->itemMovable && std::max(from, to) < std::ssize(m_listed)
        && m_list->items[int32_t(to)].userValue == m_listed[size_t(from)];
    // The list already shows the new order while m_listed still has the old one. When A is dragged
    // from row 0 to row 2 of A, B, C, row 2 holds A, which equals m_listed[0]. After a Refresh it
    // holds C again and the event is ignored.
    if (!isMoved)
        return;
    // The second preset is the one that had the target place before the drag, C in this example.
    const ZPresetRef preset = GetPreset(m_listed[size_t(from)]), other = GetPreset(m_listed[size_t(to)]);
    m_manager.Reorganize([&](ZXmlItem& root) { MovePresetToPlace(GetAgain(root, *preset), GetAgain(root, *other)); });
}

void ZPresetManagerWindow::MovePreset(const ZPresetRef& preset, const ZXmlItem& folder)
{
    // Without a preset nothing happens. Both items are looked up in the same root, so the move
    // stays within one tree.
    if (preset)
        m_manager.Reorganize(
            [&](ZXmlItem& root) { MovePresetToFolder(GetAgain(root, *preset), GetAgain(root, folder)); });
}

void ZPresetManagerWindow::SortPresets()
{
    // Presets keep their name in "name", folders in "Name"; the sort key is that of the presets.
    m_manager.Reorganize([&](ZXmlItem& root) { GetAgain(root, *GetSelectedFolder()).SortSubItemsByAttribute("name"); });
}
