/*
 * Implements a text field of one or more lines and keeps its text, cursor, selection and bound
 * variable in step. What the user types, pastes or deletes goes through Replace, which keeps to
 * the maximum length, updates the lines, moves the cursor and posts OnChange. Text from the
 * program goes through AssignText or Refresh to TakeText and posts no OnChange. Positions count
 * UTF-16 units, and ClampIndex keeps them inside the text and at the start of a character. The
 * on-screen keyboard window edits a copy, which is taken over when it closes.
 */
#include "gui/controls/edit.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/surrogates.h"
#include "gui/controls/control_help.h"
#include "gui/controls/on_screen_keyboard.h"
#include "gui/controls/popup_menu.h"
#include "gui/controls/scroll_bar.h"
#include "gui/core/clipboard.h"
#include "gui/core/services.h"
#include "gui/core/windows.h"

// Applied before the pasted text is filtered, so a huge clipboard costs little whatever the
// field's own limit is.
static constexpr int32_t MostPastedCharacters = 65536;

// A menu or dialog above the edit and another program only interrupt the user, and confirm nothing that he is typing.
static bool IsUserInterrupted(const ZEdit& edit)
{
    return !ZWindows::Get().GetForegroundControl() || !edit.IsInputAllowed();
}

ZEdit::ZEdit(ZControl* parent, ZString name, ZValueBinding<ZString> text, bool hasKeyboardButton)
    : ZControl(parent, std::move(name), ZControlType::Edit)
    , m_text(text.Get())
    , m_variable(text.GetBoundVariable())
{
    layoutRatio.y = 0;
    repaintOnMouseState = true;
    allowsUpperCase = false;
    m_bars.y = &AddLayout<ZSideLayout>(ZSide::Right).Add<ZScrollBar>("VScrollBar");
    m_bars.x = &AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZScrollBar>("HScrollBar", ZAxis::Horizontal);
    // Both bars start hidden. SetWrapLines shows those that the mode needs, and their own state
    // isn't saved with the window.
    for (ZScrollBar* bar : {m_bars.x, m_bars.y}) {
        bar->SetVisible(false);
        bar->enableSaveState = false;
        bar->OnChange.AddHandler(this, &ZEdit::Invalidate);
    }
    if (hasKeyboardButton) {
        m_keyboardButton = &AddLayout<ZSideLayout>(ZSide::Right).Add<ZButton>("Key", ZStdIcon::Keyboard);
        m_keyboardButton->SetFramed(false);
        // Tab goes from field to field without stopping at the button.
        m_keyboardButton->tabStop = false;
        m_keyboardButton->useParentHelp = true;
        m_keyboardButton->layoutPlacement = ZPlace_Top;
        m_keyboardButton->OnClick.AddHandler(this, &ZEdit::OpenKeyboard);
    }
    m_caretTimer.OnTick.AddHandler(this, [this] {
        // Only the caret's rectangle is repainted at each blink, not the whole text.
        m_isCaretVisible = !m_isCaretVisible;
        InvalidateRect(GetCaretRect());
    });
}

// Defaulted here, where the keyboard's type is complete, so that the keyboard window owned by the
// edit can be deleted.
ZEdit::~ZEdit() = default;

void ZEdit::ReadDescription(const ZXmlItem& item)
{
    ZControl::ReadDescription(item);
    SetWrapLines(item.GetAttributeBool("wraplines", m_wrapsLines));
    SetReadOnly(item.GetAttributeBool("readonly", m_isReadOnly));
    SetMultiLine(item.GetAttributeBool("multiline", m_isMultiLine));
    centerText = item.GetAttributeBool("centertext", centerText);
    // The limit is set before the text, so that the new text is cut to the new limit. Cursor and
    // selection follow the text, because they are clamped to its length.
    SetMaxLength(item.GetAttributeInt("maxlength", m_maxLength));
    AssignText(item.GetAttributeText("text", GetText()));
    SetCursorPos(item.GetAttributeInt("cursorpos", m_cursor));
    // Only the first character counts, and an empty attribute leaves the present mask.
    if (const ZString mask = item.GetAttributeText("showchar"); !mask.IsEmpty())
        SetShowCharacter(mask[0]);
    if (item.HasAttribute("selectionend"))
        SetSelection(item.GetAttributeInt("selectionstart"), item.GetAttributeInt("selectionend"));
    if (item.HasAttribute("filter")) {
        const ZString filter = item.GetAttributeText("filter");
        // Any other name lets all characters through.
        m_filter = EqualNoCase(filter, u"int") ? ZCharacterFilter::Integer
            : EqualNoCase(filter, u"float")    ? ZCharacterFilter::Float
                                               : ZCharacterFilter::Any;
    }
}

// --- Text, cursor and selection ---

void ZEdit::SetText(const ZString& text)
{
    if (!EqualNoCaseFolded(text, m_text))
        AssignText(text);
}

void ZEdit::AssignText(const ZString& text)
{
    // A limit inside a surrogate pair moves back to its start: with a limit of 3 and a pair at 2
    // and 3, two units remain.
    TakeText(text.Left(ToCharacterStart(text, m_maxLength)));
    // Written even if the text was the same, so that the variable always matches the field after
    // this call.
    if (m_variable)
        *m_variable = m_text;
}

void ZEdit::BindText(ZString* variable)
{
    m_variable = variable;
    // The variable's text replaces the field's. With null the field keeps its text and is merely
    // unbound.
    Refresh();
}

void ZEdit::Refresh()
{
    // Repeats the repaint even for an unchanged text, since the setters also call this after
    // changing how it is shown.
    if (m_variable)
        TakeText(*m_variable);
    UpdateLines();
    Invalidate();
}

// The user's selection survives a text that is no other.
void ZEdit::TakeText(const ZString& text)
{
    if (m_text == text)
        return;
    m_text = text;
    // The selection collapses to the cursor, which stays where it was if the new text is long
    // enough. From 8 it goes to 5 in a text of 5 units.
    m_anchor = m_selectionEnd = m_cursor = ClampIndex(m_cursor);
    m_needsLayout = true;
    UpdateLines();
    Invalidate();
}

ZString ZEdit::GetDisplayText() const
{
    // One mask character stands for each UTF-16 unit, so positions in the shown text are the same
    // as in the real one.
    return IsMasked() ? ZString(std::u16string(m_text.Length(), m_showCharacter)) : m_text;
}

int32_t ZEdit::ClampIndex(int32_t index) const
{
    // Callers rely on this and pass values out of range on purpose: INT32_MAX for the end of the
    // text, or -1 when Backspace is pressed at the start.
    return ToCharacterStart(m_text, std::clamp(index, 0, m_text.Length()));
}

void ZEdit::SetCursorPos(int32_t index)
{
    // Leaves the selection's ends alone, so the anchor may lie elsewhere. MoveCursor allows for
    // that.
    m_cursor = ClampIndex(index);
    ScrollCursorIntoView();
    Invalidate();
}

void ZEdit::SetSelection(int32_t anchor, int32_t end)
{
    m_anchor = ClampIndex(anchor);
    // A negative end means no selection.
    m_selectionEnd = end < 0 ? m_anchor : ClampIndex(end);
    Invalidate();
}

void ZEdit::SelectAll()
{
    m_cursor = m_text.Length();
    // The next layout of a single line would scroll it anyway.
    if (!m_isMultiLine)
        ScrollCursorIntoView();
    SetSelection(0, INT32_MAX);
}

ZEdit::Range ZEdit::GetSelectionRange() const
{
    // Without a selection the result is an empty range at the cursor.
    if (!HasSelection())
        return {m_cursor, m_cursor};
    // The anchor lies behind the end if the user selected backwards, so the two are put in order.
    return {std::min(m_anchor, m_selectionEnd), std::max(m_anchor, m_selectionEnd)};
}

void ZEdit::MoveCursor(Place place, bool extendsSelection)
{
    // Without a selection the anchor may be out of date, so it starts from the old cursor. Shift
    // and a move from 3 to 5 then select 3 to 5.
    if (!HasSelection())
        m_anchor = m_cursor;
    m_selectionEnd = m_cursor = ClampIndex(place.index);
    // Where a line wraps, one index can be the end of a line and the start of the next. This tells
    // which of them is meant, and -1 means neither in particular.
    m_preferredLine = place.line;
    if (!extendsSelection)
        m_anchor = m_cursor;
    ScrollCursorIntoView();
    ShowCaret();
}

// --- Editing ---

void ZEdit::Replace(Range range, std::u16string_view text)
{
    // Backspace behind a surrogate pair passes the middle of the pair as the start. It moves back
    // here, so the pair goes as a whole.
    range = {ClampIndex(range.start), ClampIndex(range.end)};
    const int32_t removed = range.end - range.start;
    // With a limit of 10, a text of 8 and 2 units replaced, 4 units fit. A text that is already
    // too long gives 0, not a negative room.
    const int32_t room = std::max(m_maxLength - (m_text.Length() - removed), 0);
    const int32_t inserted = ToCharacterStart(text, std::min(int32_t(text.size()), room));
    m_text.Replace(range.start, removed, text.substr(0, inserted));
    if (m_variable)
        *m_variable = m_text;
    // A single line is laid out anew for each change.
    if (!m_isMultiLine)
        m_needsLayout = true;
    // While the lines are up to date, only the changed part is measured again, which keeps typing
    // in a long text fast. If a layout is pending anyway, UpdateLines does the whole work.
    if (!m_needsLayout) {
        m_shownText = m_text;
        m_lines.Update(m_shownText, GetFont(), range.start, removed, inserted);
        UpdateScrollBars();
    }
    UpdateLines();
    // Needs the new lines, because it scrolls the cursor into view. OnChange comes last, so that
    // its handlers find text, cursor and variable settled.
    MoveCursor({range.start + inserted, -1}, false);
    OnChange.Post({this});
}

static std::u16string ToUtf16(char32_t character)
{
    // Characters up to U+FFFF are one unit. U+1F600 becomes the pair D83D DE00.
    if (character < 0x10000)
        return {char16_t(character)};
    return {GetHighSurrogate(character), GetLowSurrogate(character)};
}

void ZEdit::InsertCharacter(char32_t character)
{
    // Tab and line break come this way, because OnCharacter refuses characters below the space.
    Insert(ToUtf16(character));
}

template <class Action> static bool ShowFailure(ZControl& owner, Action&& action)
{
    // Returns whether the action ran to its end. Only a ZException is shown to the user, others
    // pass through.
    try {
        action();
        return true;
    } catch (const ZException& exception) {
        ShowGuiError(&owner, exception.GetMessage());
        return false;
    }
}

bool ZEdit::CopySelection()
{
    const auto [start, end] = GetSelectionRange();
    // False only if copying failed. Having nothing to copy, or no permission to, counts as
    // success.
    return !allowsClipboard || start == end
        || ShowFailure(*this, [text = m_text.Mid(start, end - start)] { CopyToClipboard(text); });
}

void ZEdit::Cut()
{
    // A failed copy keeps the text, so nothing is lost. Where the clipboard isn't allowed, the
    // selection is deleted without being copied.
    if (CopySelection() && HasSelection())
        Replace(GetSelectionRange(), {});
}

void ZEdit::Paste()
{
    ZString text;
    if (!allowsClipboard || !ShowFailure(*this, [&] { text = GetClipboardText(); }))
        return;
    text = text.Left(ToCharacterStart(text, MostPastedCharacters));
    // A single line can't show line breaks or tabs, so "a", a line break and "b" become "a b".
    // This comes before the filter, which then also judges the new spaces.
    if (!m_isMultiLine)
        std::replace_if(
            text.MutableData(), text.MutableData() + text.Length(), [](char16_t c) { return c < u' '; }, u' ');
    text.Filter(m_filter);
    // In a full field without a selection nothing could be inserted, and OnChange would be posted
    // for no change.
    if (HasSelection() || m_text.Length() < m_maxLength)
        Insert(text);
}

void ZEdit::ShowContextMenu()
{
    ZPopupMenu& menu = ZPopupMenu::Create(*this);
    const auto add = [&](const char* text, ZStdIcon icon, bool isEnabled, auto command) {
        // The number of items so far serves as the item's number, so numbers stay consecutive when
        // the editing commands are left out.
        ZMenuItem& item = menu.AddItem(text, icon, menu.GetCount());
        item.isEnabled = isEnabled;
        item.OnChoose.AddHandler(this, command);
    };
    add("Copy", ZStdIcon::ClipboardCopy, allowsClipboard && HasSelection(), &ZEdit::CopySelection);
    if (!m_isReadOnly) {
        add("Paste", ZStdIcon::ClipboardPaste, allowsClipboard, &ZEdit::Paste);
        add("Cut", ZStdIcon::Delete, HasSelection(), &ZEdit::Cut);
        // The end is clamped to the length of the text when the command runs.
        add("Clear", ZStdIcon::Eraser, !m_text.IsEmpty(), [this] { Replace({0, INT32_MAX}, {}); });
    }
    add("Select all", ZStdIcon::Selector, true, &ZEdit::SelectAll);
    menu.ShowAtCursor();
}

// --- Settings ---

void ZEdit::SetReadOnly(bool isReadOnly)
{
    m_isReadOnly = isReadOnly;
    // A read-only field has no use for the keyboard, and an edit made without the button has none
    // to hide.
    if (m_keyboardButton)
        m_keyboardButton->SetVisible(!isReadOnly);
}

void ZEdit::SetMultiLine(bool isMultiLine)
{
    m_isMultiLine = isMultiLine;
    // Which bars are visible depends on both settings, so one method decides it for both.
    SetWrapLines(m_wrapsLines);
}

void ZEdit::SetWrapLines(bool wraps)
{
    m_wrapsLines = wraps;
    m_needsLayout = true;
    // Holds back the layout until the end of the method, so that two bars changing don't cause two
    // layouts.
    const ZLayoutPause pause(*this);
    m_bars.y->SetVisible(m_isMultiLine);
    // Wrapped lines never reach beyond the width, so they need no horizontal bar.
    m_bars.x->SetVisible(m_isMultiLine && !wraps);
    Refresh();
}

void ZEdit::SetMaxLength(int32_t length)
{
    m_maxLength = std::max(length, 0);
    // Cuts the present text, and with it the bound variable, to the new limit.
    AssignText(m_text);
}

void ZEdit::SetShowCharacter(char16_t character)
{
    m_showCharacter = character;
    // The mask character has another width than the text, so the lines are measured again.
    m_needsLayout = true;
    Refresh();
}

void ZEdit::CopyStateTo(ZEdit& target) const
{
    target.AssignText(m_text);
    target.font = font;
    target.m_maxLength = m_maxLength;
    target.m_filter = m_filter;
    target.m_showCharacter = m_showCharacter;
    target.hintText = hintText;
    target.lines = lines;
    target.m_isMultiLine = m_isMultiLine;
    target.centerText = centerText;
    target.allowsClipboard = allowsClipboard;
    target.textColor = textColor;
    // Comes after the multi-line flag, which it reads to choose the bars, and lays out the text
    // with the font and mask set above.
    target.SetWrapLines(m_wrapsLines);
    // Cursor and selection come last, since they are clamped to the target's text.
    target.SetCursorPos(m_cursor);
    target.SetSelection(m_anchor, m_selectionEnd);
}

bool ZEdit::SaveWindowState(ZXmlItem& item)
{
    const bool isWritten = ZControl::SaveWindowState(item);
    // Masked text is not written to the saved state, and LoadWindowState doesn't look for it
    // either.
    if (!m_showCharacter)
        item.SetAttribute("text", m_text);
    return isWritten || !m_showCharacter;
}

void ZEdit::LoadWindowState(const ZXmlItem& item)
{
    ZControl::LoadWindowState(item);
    // A state without the attribute leaves the text as it is.
    if (!m_showCharacter)
        AssignText(item.GetAttributeText("text", m_text));
    OnStateRestored.ExecuteImmediately({this});
}

void ZEdit::WriteHelpInfo(ZXmlItem& item) const
{
    ZControl::WriteHelpInfo(item);
    WriteControlHelp(item, "Edit",
        "Edit control provides a standard way to specify any kind of text or numeric string. It can have a limited "
        "length or a limited set of allowed characters.",
        {"<control>Shift+arrows/Home/End</control> modifies selection.",
            "<control>Ctrl+C</control> copies the selected text to the system clipboard.",
            "<control>Ctrl+X</control> moves the selected text to the system clipboard.",
            "<control>Ctrl+V</control> pastes text from the system clipboard replacing the selected text or inserting "
            "it at the current cursor position.",
            "<control>Ctrl+A</control> selects the whole text.",
            "<control>Ctrl+Tab</control> inserts a tabulation character. This combination is provided because the Tab "
            "key alone moves the keyboard focus to the next control."});
}

// --- On-screen keyboard ---

ZOnScreenKeyboard& ZEdit::CreateKeyboard(ZControl& parent)
{
    auto* keyboard = new ZOnScreenKeyboard(&parent, "Keyboard", m_filter, m_isMultiLine);
    // This keyboard types straight into the edit, while the one of OpenKeyboard works on a copy.
    keyboard->target = this;
    return *keyboard;
}

void ZEdit::OpenKeyboard()
{
    // Taking the focus runs handlers of other controls, which may delete this edit. The pointer is
    // then null, and no member may be touched.
    const ZControlPtr self(this);
    SetFocus();
    if (!self)
        return;
    m_keyboardWindow = std::make_unique<ZOnScreenKeyboard>(nullptr, "Keyboard", m_filter, m_isMultiLine);
    ZOnScreenKeyboard& window = *m_keyboardWindow;
    // The copy is bound to no variable, so the program sees the new text only when the window
    // closes. It also gets no keyboard button of its own.
    auto& copy = window.GetEditLayout().Add<ZEdit>("Edit", ZString(), false);
    CopyStateTo(copy);
    copy.layoutRatio.y = m_isMultiLine ? 100 : 0;
    window.target = &copy;
    window.GetButtonLayout().Add<ZButton>("Close", ZStdButton::Close).tabStop = false;

    window.controlType = ZControlType::Window;
    window.MakeTopLevelWindow(this, "Keyboard");
    // A saved state would bring back the text of another field.
    window.windowFlags.autoSaveState = false;
    window.windowFlags.closeOnDeactivate = true;
    window.windowFlags.moveToScreenCenter = false;
    window.ShowAsPopupFor(*this);
    // Copying back writes the bound variable before OnChange is posted. Closing the window counts
    // as Enter only if the user did it, not if another program or a dialog came to the front.
    window.OnClosed.AddHandler(this, [this, &copy] {
        copy.CopyStateTo(*this);
        OnChange.Post({this});
        if (!IsUserInterrupted(*this))
            OnEnter.Post({this});
    });
    copy.SetFocus();
    // Last, since the handlers of the controls that lose pointer and focus may delete the edit.
    window.ShowWindow();
}

// --- Input ---

bool ZEdit::OnMouseDown(const ZMouseInput& input)
{
    // A right press is claimed but leaves cursor and selection alone, so that the menu opened on
    // release applies to the selection.
    if (!input.IsLeftButton())
        return input.GetButton() == ZMouseButton::Right;
    MoveCursor(FindPlaceAt(input.point), input.HasShift());
    // OnMouseMove compares with this, so a slight tremble of the hand within the same character
    // selects nothing.
    m_pressedIndex = m_cursor;
    return true;
}

bool ZEdit::OnMouseUp(const ZMouseInput& input)
{
    if (input.GetButton() != ZMouseButton::Right)
        return ZControl::OnMouseUp(input);
    ShowContextMenu();
    return true;
}

bool ZEdit::OnMouseDoubleClick(const ZMouseInput& input)
{
    // A scroll bar or button takes it as a second click.
    if (!input.IsLeftButton() || FindChildAt(input.position, Hit::Visible))
        return false;
    MoveCursor(FindPlaceAt(input.point), false);
    // Without this, a small movement before the second release would shrink the selected word to
    // the pointer's place.
    m_pressedIndex = m_cursor;
    const auto isInWord = [this](int32_t index) {
        // Both halves of a surrogate pair are judged by its first one, so a pair is never split.
        // Accents are removed first, so that accented letters count as letters.
        const char16_t letter = m_text[ToCharacterStart(m_text, index)];
        return ZCharacterFilter(ZCharacterFilter::Alphanumeric).Accepts(FoldAccent(letter));
    };
    // Grows both ends from the clicked place: in "ab cd" a double-click at 4 selects 3 to 5.
    // Between two spaces nothing is selected.
    while (m_anchor > 0 && isInWord(m_anchor - 1))
        --m_anchor;
    while (m_selectionEnd < m_text.Length() && isInWord(m_selectionEnd))
        ++m_selectionEnd;
    return true;
}

bool ZEdit::OnMouseMove(const ZMouseInput& input)
{
    if (!IsPressed())
        return false;
    // Once reset, the pressed place is unequal to every index, so from the first real movement on
    // each move extends the selection, even back to where it began.
    if (const Place place = FindPlaceAt(input.point); place.index != m_pressedIndex) {
        m_pressedIndex.reset();
        MoveCursor(place, true);
    }
    return true;
}

bool ZEdit::OnMouseWheel(const ZMouseInput& input)
{
    // A single line, a wheel with modifiers and a text that fits entirely leave the wheel to
    // others.
    if (!m_isMultiLine || input.HasCtrl() || input.HasAlt() || input.HasShift() || !m_bars.y->IsEnabled())
        return false;
    m_bars.y->ScrollByWheel(input.value);
    return true;
}

// Where the key moves the cursor; nothing for a key that doesn't.
std::optional<ZEdit::Place> ZEdit::FindKeyTarget(const ZInputEvent& event) const
{
    const int32_t line = GetCursorLine();
    const auto linesFurther = [&](int32_t count) -> std::optional<Place> {
        // No target in a single line, so that OnKeyDown passes these keys on to the base class.
        if (!m_isMultiLine)
            return {};
        // Moving past either end stops at the first or last line. The cursor keeps its horizontal
        // offset, not its character count.
        const int32_t target = std::clamp(line + count, 0, m_lines.GetCount() - 1);
        return FindPlace(target, GetOffsetOf({m_cursor, line}));
    };
    // Left and Right without Shift go to an edge of the selection: with 2 to 6 selected, Left goes
    // to 2 and Right to 6.
    const bool leavesSelection = HasSelection() && !event.HasShift();
    switch (event.key) {
    case ZKey::Up: return linesFurther(-1);
    case ZKey::Down: return linesFurther(1);
    case ZKey::PageUp: return linesFurther(-GetVisibleLineCount());
    case ZKey::PageDown: return linesFurther(GetVisibleLineCount());
    case ZKey::Home: return Place{m_lines[line].start, line};
    case ZKey::End: return Place{m_lines[line].End(), line};
    case ZKey::Left: {
        int32_t index = m_cursor - 1;
        // With Ctrl it stops behind a space: in "one two" from 7 to 4, and from there to 0. At the
        // start the index is -1, which MoveCursor clamps.
        while (event.HasCtrl() && index > 0 && m_text[index - 1] > u' ')
            --index;
        return Place{leavesSelection ? GetSelectionRange().start : index, line};
    }
    case ZKey::Right: {
        // Steps over a whole character first, so Ctrl gets on even when a space follows: in "one
        // two" from 0 to 3, and from there to 7.
        int32_t index = SkipCharacter(m_text, m_cursor);
        while (event.HasCtrl() && index < m_text.Length() && m_text[index] > u' ')
            ++index;
        return Place{leavesSelection ? GetSelectionRange().end : index, line};
    }
    default: return {};
    }
}

bool ZEdit::OnKeyDown(const ZInputEvent& event)
{
    // Comes before the check for read-only, so that a read-only text can still be walked through,
    // selected and copied.
    if (const auto target = FindKeyTarget(event)) {
        MoveCursor(*target, event.HasShift());
        return true;
    }
    // Alt must be up, because Ctrl+Alt is how AltGr arrives on many keyboards, and there it types
    // characters.
    if (event.HasCtrl() && !event.HasAlt() && !event.HasShift()) {
        if (event.key == ZKey::A)
            return SelectAll(), true;
        if (event.key == ZKey::C)
            return CopySelection(), true;
        if (event.key == ZKey::V && !m_isReadOnly)
            return Paste(), true;
        if (event.key == ZKey::X && !m_isReadOnly)
            return Cut(), true;
    }
    if (m_isReadOnly)
        return ZControl::OnKeyDown(event);

    switch (event.key) {
    case ZKey::Backspace:
        // At the start of the text the range is clamped to an empty one and nothing is removed.
        Replace(HasSelection() ? GetSelectionRange() : Range{m_cursor - 1, m_cursor}, {});
        return true;
    case ZKey::Delete:
        Replace(HasSelection() ? GetSelectionRange() : Range{m_cursor, SkipCharacter(m_text, m_cursor)}, {});
        return true;
    case ZKey::Tab:
        // Tab alone goes to the base class to move the focus.
        if (!event.HasCtrl())
            break;
        InsertCharacter(u'\t');
        return true;
    case ZKey::Return:
        if (m_isMultiLine)
            InsertCharacter(u'\n');
        else if (!OnEnter.Post({this}))
            break;
        return true;
    case ZKey::Escape:
    // The arrow and page keys get here only in a single line, since FindKeyTarget serves them
    // otherwise.
    case ZKey::Up:
    case ZKey::Down:
    case ZKey::PageUp:
    case ZKey::PageDown: break;
    // Other keys are claimed, so that typing doesn't trigger anything else. Their text arrives
    // through OnCharacter.
    default: return true;
    }
    return ZControl::OnKeyDown(event);
}

bool ZEdit::OnKeyUp(const ZInputEvent& event)
{
    // In a single line the releases of Up, Down and an unhandled Return go to the base class, as
    // their presses did.
    const bool isLeftToBase = m_isReadOnly || event.key == ZKey::Escape
        || (!m_isMultiLine
            && (event.key == ZKey::Up || event.key == ZKey::Down
                || (event.key == ZKey::Return && !OnEnter.HasHandlers())));
    if (isLeftToBase)
        return ZControl::OnKeyUp(event);
    // The press of F1 was claimed with the other keys, so the help is opened here.
    if (event.key == ZKey::F1)
        ShowHelp();
    return true;
}

bool ZEdit::OnCharacter(const ZInputEvent& event)
{
    const std::u16string text = ToUtf16(event.character);
    // The filter must accept both units of a surrogate pair, or neither is inserted. Characters
    // below the space are refused, because OnKeyDown already handles keys such as Return and Tab.
    if (!m_isReadOnly && event.character >= u' ' && std::ranges::all_of(text, m_filter)
        && m_text.Length() < m_maxLength)
        Insert(text);
    return true;
}

void ZEdit::OnFocusChanged(bool hasFocus)
{
    m_isCaretVisible = false;
    m_caretTimer.Stop();
    if (hasFocus)
        ShowCaret();
    else if (!HasFocus() || !IsUserInterrupted(*this))
        OnLeave.Post({this});
    Invalidate();
}

ZPasswordEdit::ZPasswordEdit(ZControl* parent, ZString name, ZValueBinding<ZString> text, bool hasKeyboardButton)
    : ZEdit(parent, std::move(name), std::move(text), hasKeyboardButton)
{
    SetMasked(true);
    auto& show = AddLayout<ZSideLayout>(ZSide::Right).Add<ZButton>("Show", "Show");
    show.switchable = true;
    // The text is readable while the button is switched on, and masked again when it is switched
    // off.
    show.OnClick.AddHandler(this, [this, &show] { SetMasked(!show.IsSwitched()); });
}
