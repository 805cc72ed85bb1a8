#pragma once
#include "foundation/text/character_filter.h"
#include "gui/controls/line_table.h"
#include "gui/core/binding.h"
#include "gui/core/control.h"
#include "gui/core/timer.h"

class ZButton;
class ZOnScreenKeyboard;
class ZScrollBar;

// A field for one line of text or for many. Every change by the user posts OnChange; the setters post nothing.
class ZEdit : public ZControl {
public:
    // The keyboard button opens the on-screen keyboard.
    ZEdit(ZControl* parent, ZString name, ZValueBinding<ZString> text = {}, bool hasKeyboardButton = true);
    ~ZEdit() override;

    void ReadDescription(const ZXmlItem& item) override;

    // Posted for Enter in a single line, and when the user closes the on-screen keyboard. While it has a handler, Enter
    // doesn't reach the window's default button.
    ZEvent OnEnter;
    // Posted when the user goes on in another control or another window of the program. A menu or dialog above the edit
    // and another program only interrupt him.
    ZEvent OnLeave;

    // --- Text ---

    const ZString& GetText() const { return m_text; }
    // Ignores a text that differs only in case and accents; AssignText doesn't.
    void SetText(const ZString& text);
    void AssignText(const ZString& text);
    // The edit takes the variable's text and writes each change to it. After a write from outside, call Refresh.
    void BindText(ZString* variable);
    // As it is shown: masked, with a show character.
    ZString GetDisplayText() const;

    // Positions lie between characters. Setting the cursor leaves a selection as it is.
    int32_t GetCursorPos() const { return m_cursor; }
    void SetCursorPos(int32_t index);
    // A negative end selects nothing.
    void SetSelection(int32_t anchor, int32_t end);
    // Also moves the cursor to the end.
    void SelectAll();
    struct Range {
        int32_t start, end;
        bool operator==(const Range&) const = default;
    };
    // Without a selection, empty at the cursor.
    Range GetSelectionRange() const;
    bool HasSelection() const { return m_anchor != m_selectionEnd; }
    // For a point in the edit's coordinates.
    int32_t CharIndexAt(ZPoint point) const { return FindPlaceAt(point).index; }

    // --- What the user does ---

    void InsertCharacter(char32_t character);
    // False when the clipboard has failed, which the user has been told.
    bool CopySelection();
    void Cut();
    void Paste();
    void OpenKeyboard();

    // --- Settings ---

    bool IsReadOnly() const { return m_isReadOnly; }
    void SetReadOnly(bool isReadOnly);
    bool IsMultiLine() const { return m_isMultiLine; }
    void SetMultiLine(bool isMultiLine);
    void SetWrapLines(bool wraps);
    // Cuts a longer text.
    void SetMaxLength(int32_t length);
    void SetFilter(ZCharacterFilter filter) { m_filter = filter; }
    // Unless it is 0, a single line shows it for each character, and the text stays out of the saved state.
    void SetShowCharacter(char16_t character);
    // The same for a secret, with the usual character.
    void SetMasked(bool isMasked) { SetShowCharacter(isMasked ? u'#' : 0); }

    // Shown while the edit is empty and lacks the focus.
    ZString hintText;
    // How many lines the edit wants room for.
    int32_t lines = 1;
    bool centerText = false;
    bool allowsClipboard = true;
    ZStdColor textColor = ZStdColor::Text;

    // Text, cursor, selection and the settings, but not read-only.
    void CopyStateTo(ZEdit& target) const;
    // Keys that type into this edit, for the caller to lay out.
    ZOnScreenKeyboard& CreateKeyboard(ZControl& parent);

    void Refresh() override;
    ZResizability GetResizability() const override { return {true, m_isMultiLine}; }
    bool HasOwnHelp() const override { return true; }
    void WriteHelpInfo(ZXmlItem& item) const override;
    ZCursor GetCursorAt(ZPoint) override { return ZCursor::IBeam; }
    bool TakesReturn() const override { return !m_isReadOnly && (m_isMultiLine || OnEnter.HasHandlers()); }
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    // Where the text lies.
    virtual ZRect GetTextArea() const;

    void UpdateBorders() override;
    ZSize GetContentMinimalSize() override;
    void OnPlacementChanged() override;
    void OnStyleChanged() override;
    void PaintContent(ZDrawer& drawer) override;

    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;
    bool OnMouseDoubleClick(const ZMouseInput& input) override;
    bool OnMouseMove(const ZMouseInput& input) override;
    bool OnMouseWheel(const ZMouseInput& input) override;
    bool OnKeyDown(const ZInputEvent& event) override;
    bool OnKeyUp(const ZInputEvent& event) override;
    bool OnCharacter(const ZInputEvent& event) override;
    void OnFocusChanged(bool hasFocus) override;

private:
    // A cursor position and its line, which at a wrapping point is one of two.
    struct Place {
        int32_t index, line;
    };

    // edit.cpp
    void TakeText(const ZString& text);
    int32_t ClampIndex(int32_t index) const;
    void Insert(std::u16string_view text) { Replace(GetSelectionRange(), text); }
    void Replace(Range range, std::u16string_view text);
    void MoveCursor(Place place, bool extendsSelection);
    std::optional<Place> FindKeyTarget(const ZInputEvent& event) const;
    void ShowContextMenu();

    // edit_layout.cpp
    bool IsMasked() const { return m_showCharacter && !m_isMultiLine; }
    int32_t GetLineHeight() const;
    int32_t GetTextMargin() const;
    int32_t GetVisibleLineCount() const;
    std::optional<int32_t> GetWrapWidth() const;
    std::u16string_view GetLineText(int32_t line) const;
    int32_t GetCursorLine() const;
    int32_t GetOffsetOf(Place place) const;
    Place FindPlace(int32_t line, int32_t offset) const;
    Place FindPlaceAt(ZPoint point) const;
    ZPoint GetLineOrigin(int32_t line) const;
    ZRect GetCaretRect() const;
    void LayoutLines();
    void UpdateLines();
    void UpdateScrollBars();
    void ScrollCursorIntoView();
    void ShowCaret();
    void PaintLine(ZDrawer& drawer, int32_t line);

    ZString m_text;
    // Null without one.
    ZString* m_variable;
    // What the lines are made of: the text, or its mask.
    ZString m_shownText;
    ZLineTable m_lines;
    bool m_needsLayout = true;

    int32_t m_cursor = 0;
    // Decides when the cursor stands where a line was wrapped.
    int32_t m_preferredLine = -1;
    int32_t m_anchor = 0;
    int32_t m_selectionEnd = 0;
    // Where the button went down, until the pointer has left that character.
    std::optional<int32_t> m_pressedIndex;

    bool m_isReadOnly = false;
    bool m_isMultiLine = false;
    bool m_wrapsLines = true;
    int32_t m_maxLength = INT32_MAX;
    ZCharacterFilter m_filter;
    char16_t m_showCharacter = 0;

    // Shown or not, they hold the scroll position: in pixels across, in lines down.
    ZAxes<ZScrollBar*> m_bars;
    ZTimer m_caretTimer;
    bool m_isCaretVisible = false;
    ZButton* m_keyboardButton = nullptr;
    std::unique_ptr<ZOnScreenKeyboard> m_keyboardWindow;
};

// For a secret: masked, until the user switches "Show" on.
class ZPasswordEdit : public ZEdit {
public:
    ZPasswordEdit(ZControl* parent, ZString name, ZValueBinding<ZString> text = {}, bool hasKeyboardButton = true);

    // Also while the text is shown, it is never saved.
    bool SaveWindowState(ZXmlItem&) override { return false; }
    void LoadWindowState(const ZXmlItem&) override { }
};
