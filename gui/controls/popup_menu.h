#pragma once
#include "gui/controls/list_box.h"

class ZButton;
class ZPopupMenu;

// One line with an icon before it; without one the text is indented alike. The text is escaped.
ZString MakeMenuItemLineMarkup(const ZString& text, std::optional<ZStdIcon> icon);
// A bold line, and below it a fainter description, which is markup.
ZString MakeMenuItemMarkup(const ZString& text, const ZString& description, std::optional<ZStdIcon> icon);

// A row of a ZPopupMenu.
class ZMenuItem : public ZEventTarget, public ZListItem {
public:
    ZMenuItem(ZCaption caption, int64_t value);
    ZMenuItem(const ZString& text, std::optional<ZStdIcon> icon, int64_t value);
    ZMenuItem(const ZString& text, const ZString& description, std::optional<ZStdIcon> icon, int64_t value);
    ~ZMenuItem() override;

    // The menu's result when this item is chosen.
    int64_t value;
    // Posted when the item is chosen.
    ZEvent OnChoose;

    // An item with a sub-menu opens it and is never chosen itself. The item owns the sub-menu.
    ZPopupMenu& AddSubMenu();
    ZPopupMenu* GetSubMenu() const;

    ZString GetText() const override { return {}; }

private:
    ZControlPtr<ZPopupMenu> m_subMenu;
};

// A context menu or a drop-down list. Showing it returns at once; the choice comes later, when the menu has closed.
//
//     auto& menu = ZPopupMenu::Create(*this);
//     menu.AddItem("Copy", ZStdIcon::ClipboardCopy, Command_Copy).isEnabled = HasSelection();
//     menu.OnResult.AddHandler(this, &ZEditor::OnMenuCommand);
//     menu.ShowAtCursor();
//
// Items that don't fit the height of the screen are spread over several columns, at least columnCount.
class ZPopupMenu : public ZListBox {
public:
    // For a menu that the caller keeps. It has no native window until it is shown, above the owner's.
    explicit ZPopupMenu(ZControl* owner, ZString name = {});
    // A menu that ZWindows owns as its one popup: the popup before it is closed and deleted.
    static ZPopupMenu& Create(ZControl& owner);

    // The arguments are those of a constructor of ZMenuItem.
    ZMenuItem& AddItem(ZCaption caption, int64_t value);
    ZMenuItem& AddItem(const ZString& text, std::optional<ZStdIcon> icon, int64_t value);
    ZMenuItem& AddItem(const ZString& text, const ZString& description, std::optional<ZStdIcon> icon, int64_t value);
    // Nothing in an empty menu.
    void AddSeparator();
    ZMenuItem& GetItem(int32_t index) const { return dynamic_cast<ZMenuItem&>(items[index]); }

    // Posted with the value of the chosen item, which may be a sub-menu's. Not for a cancelled menu: see OnClosed.
    ZEvent OnResult;
    // Since the menu was last shown: null and -1 unless an item was chosen.
    std::shared_ptr<ZMenuItem> GetChosenItem() const { return m_chosenItem; }
    int64_t GetResult() const { return m_chosenItem ? m_chosenItem->value : -1; }

    // The menu stays on the screen. Until it closes, the owner's window takes no input.
    void ShowAtCursor();
    void ShowAt(ZPoint topLeftOnScreen);
    void ShowCenteredAtCursor();
    // The bar's window stays usable. The bar gets the keys Left and Right that lead nowhere, and PopupClosed.
    void ShowForBar(ZControl& bar, ZPoint topLeftOnScreen);
    bool IsOpen() const { return HasNativeWindow() && IsVisible(); }

    // What the user does.
    void ChooseCurrent();
    // Closes the open sub-menu, and opens that of the item if it is enabled and has one.
    void OpenSubMenuAt(int32_t index);
    ZPopupMenu* GetOpenSubMenu() const;

    // In a sub-menu this ends the whole chain of menus.
    void EndModal(int32_t result) override;
    ZResizability GetResizability() const override { return {}; }
    ZCursor GetCursorAt(ZPoint point) override;
    bool ProcessKeyboardEvent(const ZInputEvent& event) override;

protected:
    void ReadItems(const ZXmlItem& description) override;
    void OnItemClick(const ZInputEvent& event, int32_t index) override;
    void PaintItemContent(ZDrawer& drawer, const ZRect& rect, int32_t index) override;
    int32_t GetCellPadding() const override;
    void MeasureRows() override;
    int32_t ChooseColumnCount() override { return m_columnsOnScreen; }
    ZSize GetContentMinimalSize() override;

    bool OnMouseUp(const ZMouseInput& input) override;
    bool OnMouseWheel(const ZMouseInput& input) override;
    bool OnKeyDown(const ZInputEvent& event) override;
    bool OnKeyUp(const ZInputEvent& event) override;
    bool ProcessUnhandledMouseEvent(const ZInputEvent& event) override;

private:
    void PrepareToShow();
    ZPopupMenu& GetRootMenu();
    void CloseSubMenu();
    bool ChooseAt(ZPoint point);
    ZSize GetRoomOnScreen() const;

    ZControlPtr<> m_owner;
    ZControlPtr<> m_bar;
    ZControlPtr<ZPopupMenu> m_parentMenu, m_openSubMenu;
    std::shared_ptr<ZMenuItem> m_chosenItem;
    ZButton* m_closeButton;
    // What each row leaves free for the arrow; 0 in a menu without sub-menus.
    int32_t m_arrowRoom = 0;
    int32_t m_columnsOnScreen = 1;
    // The pointer has moved over an item since the menu was shown.
    bool m_wasPointedAt = false;
};

// The context menu of a control with a value: "Default value" calls reset; "Help" is there with a help text.
void ShowParameterMenu(ZControl& control, std::function<void()> reset);
// The context menu of other controls with a help text: the service ZGuiServices::showHelpMenu.
void ShowHelpMenu(ZControl& control);
