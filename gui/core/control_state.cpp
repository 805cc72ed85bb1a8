/*
 * Saves and restores the state of a control and its children as a tree of ZXmlItem, for the
 * window's state file and for presets. Saving and loading treat the control's own attributes and
 * caption buttons first, then the children, each in the sub-item of its name. SaveStateToFile and
 * LoadStateFromFile also leave a snapshot in savedWork, with which SaveWorkOrAsk compares when a
 * save fails. Loading can run handlers that delete the control, so LoadWindowState and its callers
 * hold a ZControlPtr and test it before they go on.
 */
#include "data/file/kept_copy.h"
#include "data/file/system_path.h"
#include "data/stream/memory_stream.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include "gui/core/caption_button.h"
#include "gui/core/services.h"
#include "gui/core/styles.h"
#include "gui/core/window_state.h"
#include "platform/main_thread.h"
#include "runtime/folders.h"
#include <algorithm>

namespace {

// Sets a flag for a scope, if its control lives that long.
class FlagOverride {
public:
    FlagOverride(ZControl& control, bool& flag, bool value)
        : m_control(&control)
        , m_flag(flag)
        , m_old(std::exchange(flag, value))
    {
    }
    ~FlagOverride()
    {
        // m_flag refers into the control, so it may be written only while the control lives.
        if (m_control)
            m_flag = m_old;
    }

private:
    const ZControlPtr<> m_control;
    bool& m_flag;
    const bool m_old;
};

// "x,y" or "x;y". What is no number is 0, and no number is larger than a screen can be.
ZPoint ParsePair(const ZString& text)
{
    const auto parse = [](ZString field) {
        field.Trim();
        // Clamped before the cast, so a huge number can't wrap: "250000,-7" gives {100000, -7}.
        return int32_t(std::clamp<int64_t>(ParseInt(field), -100'000, 100'000));
    };
    // Without a separator find_first_of gives npos; the minimum turns that into the length, so the
    // whole text is the first field.
    const size_t separator = std::min(text.View().find_first_of(u",;"), text.View().size());
    return {parse(text.Left(int32_t(separator))), parse(text.Mid(int32_t(separator) + 1))};
}

bool IsSaved(const ZControl& child)
{
    return child.enableSaveState && !child.styleOverlay && !child.name.IsEmpty();
}

}

bool ZControl::SaveWindowState(ZXmlItem& item)
{
    // The result tells the parent whether the item holds anything, so that it can drop an empty
    // one.
    bool isWritten = collapsable;
    if (collapsable)
        item.SetAttribute("collapsed", IsCollapsed());
    if (IsRoot() && (windowFlags.saveWindowPosition || windowFlags.saveWindowSize)) {
        SaveWindowPlacement(item);
        isWritten = true;
    }
    if (!saveSubcontrolState)
        return isWritten;

    for (const auto& button : m_captionButtons)
        isWritten |= button->SaveState(item);
    for (ZControl* child : m_children) {
        if (!IsSaved(*child))
            continue;
        // Children of one name share their item.
        ZXmlItem* shared = item.FindSubItem(child->name);
        ZXmlItem& childItem = shared ? *shared : item.AddSubItem(child->name);
        // An item is removed only if this call added it: one that was found may hold what an
        // earlier child of that name wrote.
        if (child->SaveWindowState(childItem))
            isWritten = true;
        else if (!shared)
            childItem.Remove();
    }
    return isWritten;
}

void ZControl::SaveWindowPlacement(ZXmlItem& item) const
{
    const bool isMaximized = IsWindowMaximized();
    // A maximized window saves the rectangle that it would return to, not the one that fills the
    // screen.
    const ZRect rect = isMaximized ? FromNative(GetNativeWindow(*this)->restoredRect()) : RectAt(m_position, m_size);
    if (windowFlags.saveWindowPosition)
        item.SetAttribute("WindowPos", ZFormat("{0},{1}", rect.left, rect.top).GetText());
    if (!windowFlags.saveWindowSize)
        return;
    // The size is saved in design pixels, the position in screen pixels: a width of 600 at a scale
    // of 1.5 is saved as 400, and becomes 800 where the scale is 2.
    const double scale = GetStyle().GetScale();
    item.SetAttribute("WindowSize",
        ZFormat("{0},{1}", RoundToInt(rect.Width() / scale), RoundToInt(rect.Height() / scale)).GetText());
    // SavePreset may pass an item that was filled before, so an old mark has to go.
    if (isMaximized)
        item.SetAttribute("maximized", int32_t(1));
    else
        item.RemoveAttribute("maximized");
}

void ZControl::LoadWindowState(const ZXmlItem& item)
{
    const ZControlPtr self(this);
    const ZLayoutPause pause(*this);
    if (collapsable)
        SetSizeMode(item.GetAttributeInt("collapsed") ? ZSizeMode::Alternative : ZSizeMode::Normal);
    // self comes first in the condition because a LoadState may delete the control, and the rest
    // reads its members.
    for (size_t i = 0; self && saveSubcontrolState && i < m_captionButtons.size(); ++i)
        m_captionButtons[i]->LoadState(item);
    if (self && IsRoot())
        LoadWindowPlacement(item);
    if (!self || !saveSubcontrolState)
        return;
    ForEachChild(*this, [&](ZControl& child) {
        if (!IsSaved(child))
            return;
        // A child that the item doesn't mention is sent to its defaults instead of keeping what it
        // shows.
        if (const ZXmlItem* childItem = item.FindSubItem(child.name))
            child.LoadWindowState(*childItem);
        else
            child.LoadDefaultState();
    });
}

// The layout that follows raises the size to what the controls need.
void ZControl::LoadWindowPlacement(const ZXmlItem& item)
{
    const bool hasPosition = windowFlags.saveWindowPosition && item.HasAttribute("WindowPos");
    if (hasPosition && windowFlags.saveWindowSize && item.HasAttribute("WindowSize")) {
        const ZPoint size = ParsePair(item.GetAttributeText("WindowSize"));
        m_size = {ScaleLength(size.x), ScaleLength(size.y)};
        InvalidateMinimalSize();
    }
    if (hasPosition && HasNativeWindow()) {
        const ZControlPtr self(this);
        m_position = ParsePair(item.GetAttributeText("WindowPos"));
        windowFlags.moveToScreenCenter = false;
        UpdateMinimalSizes();
        if (!self)
            return;
        m_position = KeepInside(GetWorkArea(*this), m_position, GetSize());
    }
    if (windowFlags.saveWindowSize && titleButtons.maximize && item.GetAttributeInt("maximized"))
        Maximize();
}

void ZControl::LoadDefaultState()
{
    ForEachChild(*this, [](ZControl& child) {
        if (IsSaved(child))
            child.LoadDefaultState();
    });
}

// --- The state file ---

ZString ZControl::GetStateFilePath() const
{
    return GetDataPath_File_User(ZFormat("Window_{0}.winstate", name));
}

static bool HoldsWork(const ZControl& control)
{
    const auto holdsWork = [](const ZControl* child) { return IsSaved(*child) && HoldsWork(*child); };
    return control.stateIsWork
        || (control.saveSubcontrolState && std::ranges::any_of(control.GetChildren(), holdsWork));
}

// The state without the window's placement. None when nothing in it is work.
static std::optional<std::string> GetWork(ZControl& window)
{
    if (!HoldsWork(window))
        return {};
    // The placement is taken out because a window that was only moved has no work to lose.
    ZXmlItem tree;
    window.SaveWindowState(tree);
    for (const char* placement : {"WindowPos", "WindowSize", "maximized"})
        tree.RemoveAttribute(placement);
    ZMemoryStream bytes;
    tree.SaveZbx(bytes, false);
    return std::string(bytes.GetBytes());
}

bool ZControl::SaveStateToFile(ZString* error)
{
    return Attempt("ZControl::SaveStateToFile", [&] {
        ZXmlItem tree("ControlState");
        SaveWindowState(tree);
        try {
            tree.SaveToFile(GetStateFilePath());
        } catch (const ZException& exception) {
            // The throw passes the failure on to Attempt and skips the line that renews savedWork,
            // which so remains at the last state that was saved or loaded.
            if (error)
                *error = exception.GetMessage();
            throw;
        }
        StateOf(*this).savedWork = GetWork(*this);
    });
}

bool ZControl::SaveWorkOrAsk()
{
    // True lets the window close. The terms are tried in order: the user is asked only when the
    // save failed and the work differs from savedWork, and without askYesNo the window closes
    // anyway. With autoSaveState off nothing is saved here.
    ZString error;
    const auto& ask = ZGuiServices::Get().askYesNo;
    return !windowFlags.autoSaveState || !HoldsWork(*this) || SaveStateToFile(&error)
        || StateOf(*this).savedWork == GetWork(*this) || !ask
        || ask(this, ZFormat("{0}\n\nDo you want to close the window and lose its settings?", error));
}

// Closing the window replaces the file, and with it what could still be recovered of the user's work.
static void KeepDamagedState(ZControl& window, const ZString& path)
{
    try {
        LoadCheckedFromFile(path);
    } catch (const ZException& exception) {
        KeepDamagedFile(path);
        const ZFormat message(
            "The settings of this window can't be read, so it begins without them: {0}\n\nThe damaged "
            "file is kept as \"{1}\".",
            exception.GetMessage(), GetDamagedCopyPath(path));
        // Posted, because the window is still loading. It may be gone when the message is due,
        // which the ZControlPtr shows.
        platform::main_thread::post([owner = ZControlPtr(&window), text = message.GetText()] {
            if (owner)
                ShowGuiError(owner, text);
        });
    }
}

bool ZControl::LoadStateFromFile()
{
    const ZControlPtr self(this);
    const bool isLoaded = Attempt("ZControl::LoadStateFromFile", [&] {
        // Comes before the load, and only when there is work to lose and a file exists: a missing
        // file is no damage.
        if (HoldsWork(*this) && !IsGone(GetStateFilePath()))
            KeepDamagedState(*this, GetStateFilePath());
        ZXmlItem tree;
        tree.LoadFromFile(GetStateFilePath());
        LoadWindowState(tree);
    });
    // Without a file, the work begins with what the window shows now.
    if (self)
        StateOf(*this).savedWork = GetWork(*this);
    return isLoaded;
}

// --- Presets ---

bool ZControl::SavePreset(ZXmlItem& preset, const ZPresetRequest& request)
{
    const ZControlPtr self(this);
    if (!SavePresetHeader(preset, request) || !self)
        return false;
    // The children go into a preset even if saveSubcontrolState keeps them out of the state file.
    const FlagOverride withChildren(*this, saveSubcontrolState, true);
    SaveWindowState(preset.GetOrAddSubItem("state"));
    return true;
}

bool ZControl::ApplyPreset(const ZXmlItem& preset)
{
    const ZControlPtr self(this);
    const ZLayoutPause pause(*this);
    {
        // A preset neither moves nor collapses its control.
        const FlagOverride position(*this, windowFlags.saveWindowPosition, false);
        // With both flags off LoadWindowPlacement does nothing, so a position, size or maximized
        // mark in the preset is ignored.
        const FlagOverride size(*this, windowFlags.saveWindowSize, false);
        const FlagOverride collapsing(*this, collapsable, false);
        const FlagOverride withChildren(*this, saveSubcontrolState, true);
        // A preset without a state acts like an empty item: the saved children get
        // LoadDefaultState.
        const ZXmlItem none;
        const ZXmlItem* state = preset.FindSubItem("state");
        LoadWindowState(state ? *state : none);
    }
    if (self)
        Refresh();
    if (self)
        RequestLayout();
    return true;
}

bool ZControl::HoldsSettings(const ZXmlItem& tree) const
{
    return tree.HasSubItem("state");
}
