#pragma once
#include "gui/core/control.h"

// A tile: a plate behind its children, which a click selects and deselects. An owner that makes it a tabStop lets Enter
// and Space do the same.
class ZContainer : public ZControl {
public:
    ZContainer(ZControl* parent, ZString name, bool hasHelpButton = false);

    bool IsSelected() const { return m_isSelected; }
    // Runs no handler.
    void SetSelected(bool isSelected);
    // What a click does. Forced, the tile becomes selected whatever it was.
    void Toggle(bool forced = false);

    bool selectable = false;
    // A tint over the style's plate. With a second colour it runs from the first at the top to that at the bottom.
    std::optional<ZColor> plateColor, secondPlateColor;

    bool TakesReturn() const override { return true; }

    // Executed by Toggle: the one after the selection has changed, the other when the tile isn't selectable.
    ZEvent OnToggled, OnUnavailableClick;

protected:
    void PaintContent(ZDrawer& drawer) override;
    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnKeyDown(const ZInputEvent& event) override;
    void OnSizeModeChanged() override { OnChange.Post({this}); }

private:
    bool m_isSelected = false;
};
