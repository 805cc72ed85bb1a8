#pragma once
#include "gui/controls/button.h"
#include "gui/core/layout.h"

// A panel that the user folds away to one button; its window shrinks and grows with it. Posts OnChange for that.
class ZCollapsibleContainer : public ZControl {
public:
    struct Options {
        // Where the Collapse button lies.
        ZSide side = ZSide::Right;
        // The direction in which the panel gets smaller.
        ZAxis folding = ZAxis::Horizontal;
        // A layout of another control for the Expand button. Folded, the panel is then hidden altogether.
        ZLayout* expandButtonLayout = nullptr;
        bool hasTitleOnCollapseButton = false;
        // Always so for a panel that folds sideways.
        bool hasVerticalTitle = false;
    };

    ZCollapsibleContainer(ZControl* parent, const ZString& name, const ZString& title, const Options& options);

    // The parent of what is folded away.
    ZControl& GetContent() const { return *m_content; }
    // What both buttons do.
    void Toggle();
    // After a change, Refresh shows it.
    ZValueBinding<bool> collapsed;

    void Refresh() override;
    void Reset() override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    void UpdateBorders() override;

private:
    void ApplyState();

    const ZAxis m_folding;
    ZControl* const m_content;
    ZButton* m_collapseButton;
    ZControlPtr<ZButton> m_expandButton;
    // The layout ratio along the folding that the panel has when it is open; set while it is folded.
    std::optional<int32_t> m_openRatio;
    // By how much the window grew at the last unfolding.
    std::optional<ZSize> m_growth;
};
