#pragma once
#include "gui/controls/value_control.h"

// A value that is changed by dragging up and down while the pointer stays in place, by the wheel and by keys.
class ZDragValueControl : public ZValueControl {
public:
    using ZValueControl::ZValueControl;

    // A click lists the values instead of starting a drag.
    bool clickOpensChoice = false;

    ZResizability GetResizability() const override { return {true, false}; }
    ZCursor GetCursorAt(ZPoint point) override;
    bool HasOwnHelp() const override { return true; }

protected:
    // In an absolute drag the value follows the pointer's place.
    enum class Drag { None, Relative, Absolute };

    // Whether a click on that part of the face asks for the text entry.
    virtual bool IsTextEntryGesture(ZPoint) const { return false; }
    // The end that keys and relative drags move.
    virtual End GetMovedEnd(const ZInputEvent&) const { return End::Value; }
    // The notches for a relative move, which counts 4 units a pixel.
    virtual int32_t UnitsToNotches(int32_t units, const ZInputEvent& event);

    Drag GetDrag() const { return m_drag; }
    // Remembers both ends for Escape.
    void BeginDrag(Drag drag, ZPoint point);
    void EndDrag() { m_drag = Drag::None; }
    bool AsksForTextEntry(ZPoint point, ZModifiers modifiers) const;

    // The text entry's line is left out when there is no text entry.
    void WriteDragHelp(ZXmlItem& item, const char* kind, const char* description,
        const char* textEntryLine = TextEntryHelp, const char* tapLine = TapHelp) const;
    static const char *const TextEntryHelp, *const TapHelp, *const EscapeHelp;

    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;
    bool OnMouseDoubleClick(const ZMouseInput& input) override;
    bool OnMouseMove(const ZMouseInput& input) override;
    bool OnMouseWheel(const ZMouseInput& input) override;
    void OnMouseLeave() override { EndDrag(); }
    bool OnKeyDown(const ZInputEvent& event) override;
    bool OnKeyUp(const ZInputEvent& event) override;
    void OnFocusChanged(bool hasFocus) override;
    void OnHidden() override { EndDrag(); }
    void OnEnabledChanged() override { EndDrag(); }

private:
    int32_t GetUnitsPerNotch() const;
    bool HasListOfValues() const;
    void ShowChoiceOrTextEntry();
    void RestoreDragStart();

    Drag m_drag = Drag::None;
    // Where a relative move is measured from.
    ZPoint m_reference;
    // What didn't make a whole notch yet.
    int32_t m_spareUnits = 0;
    // By End.
    double m_startPositions[2] = {};
};

// A small field with the value's text over a bar.
class ZValueButton : public ZDragValueControl {
public:
    ZValueButton(ZControl* parent, ZString name, ZLinkHandle link = {});

    void WriteHelpInfo(ZXmlItem& item) const override;
};
