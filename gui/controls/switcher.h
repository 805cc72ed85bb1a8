#pragma once
#include "gui/controls/value_control.h"

// Shows one of a few values. Its arrow buttons, the Up and Down keys and the wheel step through them; a click, Enter
// or Space lists them. A step beyond either end executes no OnChange.
class ZSwitcher : public ZValueControl {
public:
    ZSwitcher(ZControl* parent, ZString name, ZLinkHandle link = {}, bool hasButtons = true);

    ZResizability GetResizability() const override { return {true, false}; }
    ZCursor GetCursorAt(ZPoint point) override;
    bool TakesReturn() const override { return GetLink(); }
    bool HasOwnHelp() const override { return true; }
    void WriteHelpInfo(ZXmlItem& item) const override;

protected:
    // Room for the longest value, so that the arrows stay under the pointer.
    ZSize GetContentMinimalSize() override;

    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;
    bool OnMouseWheel(const ZMouseInput& input) override;
    bool OnKeyDown(const ZInputEvent& event) override;
    bool OnKeyUp(const ZInputEvent& event) override;

private:
    void AddArrow(ZString name, ZStdIcon icon, int32_t direction);
    void StepValue(int32_t direction);
};
