#pragma once
#include "gui/controls/popup_menu.h"

// A title in a menu bar: it drops a menu down, or is a command itself.
class ZMenuBarItem : public ZEventTarget {
public:
    explicit ZMenuBarItem(ZCaption caption)
        : caption(std::move(caption))
    {
    }
    ~ZMenuBarItem() override { delete GetMenu(); }
    ZMenuBarItem(const ZMenuBarItem&) = delete;
    ZMenuBarItem& operator=(const ZMenuBarItem&) = delete;

    ZCaption caption;
    // Whatever the item's owner wants to remember.
    int64_t userValue = 0;
    // Posted when an item without a menu is pressed.
    ZEvent OnClick;

    // The item owns the menu.
    ZPopupMenu& AddMenu();
    ZPopupMenu* GetMenu() const { return m_menu; }

private:
    ZControlPtr<ZPopupMenu> m_menu;
};

// The record of ZMenuBar::OnCommand. Its value is the index of the bar's item.
struct ZMenuBarArgs : ZEventArgs {
    // Null when the bar's item has no menu.
    std::shared_ptr<ZMenuItem> chosen;
};

// A row of menus. Once one is open, the open menu follows the pointer and the keys Left and Right. A move of the
// highlight posts OnChange.
class ZMenuBar : public ZControl {
public:
    ZMenuBar(ZControl* parent, ZString name);

    void ReadDescription(const ZXmlItem& item) override;

    ZMenuBarItem& AddItem(ZCaption caption);
    int32_t GetCount() const { return int32_t(m_items.size()); }
    ZMenuBarItem& GetItem(int32_t index) const { return *m_items[size_t(index)]; }

    // Posted for each choice in one of the menus, and for a press on an item without a menu.
    ZEventOf<ZMenuBarArgs> OnCommand;

    // -1 for none.
    int32_t GetHighlight() const { return m_highlight; }
    int32_t ItemAt(ZPoint point) const;
    // Empty for an index out of range.
    ZRect GetItemRect(int32_t index) const;

    ZCursor GetCursorAt(ZPoint point) override;
    bool TakesReturn() const override { return GetCount() > 0; }
    bool ProcessKeyboardEvent(const ZInputEvent& event) override;

protected:
    ZSize GetContentMinimalSize() override;
    void PaintContent(ZDrawer& drawer) override;

    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseMove(const ZMouseInput& input) override;
    void OnMouseLeave() override;
    bool OnKeyDown(const ZInputEvent& event) override;
    bool OnKeyUp(const ZInputEvent& event) override;
    void OnFocusChanged(bool hasFocus) override;

private:
    ZPopupMenu* GetMenuAt(int32_t index) const;
    void SetHighlight(int32_t index);
    void Press(int32_t index, bool isClick);
    void OnMenuClosed(const ZInputEvent& event);
    void PaintItem(ZDrawer& drawer, int32_t index);

    std::vector<std::unique_ptr<ZMenuBarItem>> m_items;
    // As last measured, from the left of the client area.
    struct Span {
        int32_t left, width;
    };
    std::vector<Span> m_spans;
    int32_t m_highlight = -1;
    // The highlighted item's menu is open.
    bool m_isInMenuMode = false;
};
