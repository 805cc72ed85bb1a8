#pragma once
#include "gui/controls/drag_value_control.h"

// A horizontal slider whose thumb follows the pointer; with Ctrl or the middle button a vertical drag moves it finely.
// With a maximum link it edits an interval, whose upper end belongs to the right button and to keys with Alt.
class ZTracker : public ZDragValueControl {
public:
    ZTracker(ZControl* parent, ZString name, ZLinkHandle value = {}, ZLinkHandle maximum = {});

    ZCursor GetCursorAt(ZPoint point) override;
    void WriteHelpInfo(ZXmlItem& item) const override;

protected:
    bool IsTextEntryGesture(ZPoint point) const override;
    End GetMovedEnd(const ZInputEvent& event) const override;
    int32_t UnitsToNotches(int32_t units, const ZInputEvent&) override { return units; }
    // The style paints all of a tracker.
    void PaintContent(ZDrawer&) override { }

    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;
    bool OnMouseDoubleClick(const ZMouseInput& input) override;
    bool OnMouseMove(const ZMouseInput& input) override;

private:
    End m_draggedEnd = End::Value;
};

// A vertical slider, operated like a knob.
class ZVerticalTracker : public ZDragValueControl {
public:
    ZVerticalTracker(ZControl* parent, ZString name, ZLinkHandle link = {});

    void WriteHelpInfo(ZXmlItem& item) const override;

protected:
    bool IsTextEntryGesture(ZPoint point) const override;
    void PaintContent(ZDrawer&) override { }
};
