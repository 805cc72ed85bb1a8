#pragma once
#include "gui/core/binding.h"
#include "gui/core/caption.h"
#include "gui/core/reparent.h"

class ZButton;

// One tab of a ZTabSet. After a change, the set's RequestLayout shows it.
class ZTabSetTab : public ZEventTarget {
public:
    ZCaption caption;
    // Shown while the tab is selected. It may lie anywhere in the window.
    ZControlPtr<> page;
    std::optional<ZColor> color, selectedColor;
    // A variable that a double click and a button on the tab switch; the caption is dimmed while it is false.
    bool* enableFlag = nullptr;
    // Posted when the user has switched that variable.
    ZEvent OnEnableChanged;

private:
    friend class ZTabSet;

    // The caption's size, as last measured.
    ZSize m_size;
    // In the set's coordinates, as last placed.
    ZRect m_rect;
    ZControlReparent m_popup;
    // Holds the buttons at the tab's right end.
    ZControl* m_container = nullptr;
    ZButton* m_enableButton = nullptr;
};

// A row of tabs, of which the selected one shows its page. Posts OnChange when the user selects another.
class ZTabSet : public ZControl {
public:
    // Either all tabs fit into the control's width, or they keep their own and scroll.
    ZTabSet(ZControl* parent, ZString name, bool fitsAllButtons = true);
    ~ZTabSet() override;

    void ReadDescription(const ZXmlItem& item) override;

    ZTabSetTab& AddTab(ZCaption caption, ZControl* page = nullptr);
    int32_t GetTabCount() const { return int32_t(m_tabs.size()); }
    // Positions are those on the screen, which change when the user moves a tab.
    ZTabSetTab& GetTab(int32_t position) const { return *m_tabs.at(position); }
    ZRect GetTabRect(int32_t position) const { return GetTab(position).m_rect; }
    // A small button without a frame at the tab's right end.
    ZButton& AddToTabContainer(ZTabSetTab& tab, ZString name, ZCaption caption);

    // 0 without tabs.
    int32_t GetSelectedTab() const { return std::clamp(m_selected.Get(), 0, std::max(GetTabCount() - 1, 0)); }
    // Writes a position, or binds a variable; after a write to that, call Refresh. For a page that is in its own
    // window, this only brings the window to the front.
    void SetSelectedTab(const ZValueBinding<int32_t>& position, bool notify = false);
    void ScrollToTab(int32_t position);

    // False when that isn't allowed or there is no page.
    bool ShowTabInPopup(int32_t position);
    void ReturnTabFromPopup(int32_t position);

    bool fitsAllButtons;
    // These two apply while all tabs fit.
    bool hasEqualWidths = false;
    bool isVertical = false;
    bool allowsPopups = false;
    // The user may drag a tab to another position.
    bool allowsReordering = false;
    bool showsEnableButtons = true;
    // The window shrinks to what the selected page needs.
    bool resizesWindow = false;

    // Posted with the position of a tab whose enable flag the user has switched.
    ZEvent OnEnableChanged;
    // Executed with a dragged tab's former position and its new one.
    ZEvent OnTabMoved;

    // Shows the selected page and hides the others.
    void Refresh() override;
    ZResizability GetResizability() const override { return {!fitsAllButtons, !fitsAllButtons}; }
    bool HasOwnHelp() const override { return true; }
    void WriteHelpInfo(ZXmlItem& item) const override;
    ZCursor GetCursorAt(ZPoint point) override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    void UpdateBorders() override;
    ZSize GetContentMinimalSize() override;
    void OnPlacementChanged() override;
    void PaintContent(ZDrawer& drawer) override;
    bool ProcessMouseEvent(ZControl* child, const ZInputEvent& event) override;
    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseDoubleClick(const ZMouseInput& input) override;
    bool OnMouseMove(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;
    void OnMouseLeave() override { SetHovered(-1); }
    bool OnKeyDown(const ZInputEvent& event) override;
    void OnHidden() override;

private:
    bool IsStacked() const { return isVertical && fitsAllButtons; }
    int32_t GetMetric(ZStdMetric metric) const;
    int32_t GetNaturalWidth(const ZTabSetTab& tab) const;
    void PlaceTabs();
    // -1 where there is none.
    int32_t FindTabAt(ZPoint point) const;
    void ScrollByTab(bool forward);
    void PaintTab(ZDrawer& drawer, int32_t position);
    void SetHovered(int32_t position);
    void ToggleEnableFlag(ZTabSetTab& tab);
    void ReturnPage(ZTabSetTab& tab);
    void ShowTabMenu();

    std::vector<std::unique_ptr<ZTabSetTab>> m_tabs;
    ZValueBinding<int32_t> m_selected;
    int32_t m_hovered = -1;
    bool m_isDragging = false;
    // Pixels.
    int32_t m_scroll = 0;
    ZButton* m_leftButton;
    ZButton* m_rightButton;
};
