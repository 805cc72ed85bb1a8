#pragma once
#include "gui/controls/button.h"
#include "gui/controls/edit.h"
#include "gui/core/layout.h"

// Keys to click on, which type into an edit. It has the keys that the filter has use for.
class ZOnScreenKeyboard : public ZControl {
public:
    ZOnScreenKeyboard(ZControl* parent, ZString name, ZCharacterFilter filter, bool isMultiLine);

    ZControlPtr<ZEdit> target;

    // As a window of its own: the places for a copy of the edit, and for "Close".
    ZLayout& GetEditLayout() const { return *m_editLayout; }
    ZLayout& GetButtonLayout() const { return *m_buttonLayout; }

private:
    void AddLetters(ZLayout& row);
    void AddEditingKeys(ZLayout& row, bool isMultiLine);
    void AddFoldedPanel(ZLayout& row, bool hasLetters, bool hasSymbols);
    void AddButtonLine(ZLayout& column, std::string_view characters, int32_t left = 0, int32_t right = 0);
    bool WantsCapital() const;
    void TypeCharacter(char16_t character);
    void TypeKey(ZKey key);

    const ZCharacterFilter m_filter;
    ZLayout* m_editLayout;
    ZLayout* m_buttonLayout;
    // Capitals at the start of a sentence, or always.
    bool m_autoCaps = true;
    bool m_capsLock = false;
};
