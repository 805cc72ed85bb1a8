#pragma once
#include "gui/controls/scroll_bar.h"
#include "gui/controls/statics.h"

// Shows a part of a panel that may be larger than itself. In a direction that doesn't scroll, the panel has the
// container's size; text that wraps in it gets the height that it needs.
class ZScrollerContainer : public ZControl {
public:
    static constexpr ZAxes<bool> Vertically{false, true};

    ZScrollerContainer(
        ZControl* parent, ZString name, ZAxes<bool> directions = Vertically, ZControlType type = ZControlType::Panel);

    // The parent of what is to scroll.
    ZPanel& GetContent() const { return *m_content; }
    ZScrollBar& GetScrollBar(ZAxis axis) const { return *m_bars[axis]; }
    // Switched off, the container is as large as its content and has no bars.
    void SetScrolling(bool isOn);
    // The container asks for the size of its content. It scrolls, and shows its bars, only where it gets less: on a
    // small screen, or at a large scale.
    void AskForContent();

    // Otherwise the wheel needs Ctrl, Alt or Shift, or the user's global setting.
    bool scrollsWithPlainWheel = false;
    // A bar is shown only while the content doesn't fit.
    bool hidesIdleBars = false;

    ZResizability GetResizability() const override { return {true, true}; }
    // After the content has changed.
    void Refresh() override { RequestLayout(); }
    // Scrolls a control of the content into view.
    void RevealDescendant(ZControl& focused) override;

protected:
    ZSize GetContentMinimalSize() override;
    void OnPlacementChanged() override;
    bool OnMouseWheel(const ZMouseInput& input) override;

private:
    bool Scrolls(ZAxis axis) const { return m_isScrolling && m_directions[axis]; }
    void ShowNeededBars();
    void FollowBars();

    const ZAxes<bool> m_directions;
    bool m_isScrolling = true;
    bool m_asksForContent = false;
    // In a layout, which has measured the container without the bar.
    ZEvent m_barAppeared;
    ZAxes<ZScrollBar*> m_bars;
    ZPanel* m_content;
};

// Makes a scroller that asks for its content the control's client control, and gives the parent of what may scroll.
ZPanel& AddScreenScroller(ZControl& parent);

// Shows a text of any length, wrapped, in a scroller.
class ZTextViewer : public ZScrollerContainer {
public:
    // With fit, the viewer's minimal size makes the text a readable block of at most a quarter of the screen.
    ZTextViewer(ZControl* parent, ZString name, ZCaption caption, bool fit = false);

    ZStatic& GetText() const { return *m_text; }
    // For a window in which only buttons take the focus. True when the event is Up, Down, Page Up, Page Down, Home or
    // End and the text is higher than the viewer.
    bool ScrollByKey(const ZInputEvent& event);

private:
    void FitToText();

    ZStatic* m_text;
};

// A window with a text viewer and "Close", or "Ok" and "Cancel". Other captions replace these. The caller shows it.
class ZInformationWindow : public ZControl {
public:
    ZInformationWindow(ZControl* owner, ZString name, const ZCaption& caption, const ZString& title = {},
        bool cancellable = false, const ZCaption& okCaption = {}, const ZCaption& cancelCaption = {});

    ZTextViewer& GetViewer() const { return static_cast<ZTextViewer&>(*GetClientControl()); }

protected:
    bool ProcessMouseEvent(ZControl* child, const ZInputEvent& event) override;
};
