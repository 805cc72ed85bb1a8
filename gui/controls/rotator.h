#pragma once
#include "gui/controls/drag_value_control.h"

// A knob; with the controlType Rotator it has no accent on its arc. Where there is room the style writes the label and
// the value beside it.
class ZRotator : public ZDragValueControl {
public:
    ZRotator(ZControl* parent, ZString name, ZLinkHandle link = {}, ZCaption label = {});

    // Also "label".
    void ReadDescription(const ZXmlItem& item) override;

    const ZCaption& GetLabel() const { return m_label; }
    void SetLabel(ZCaption label);

    ZStyleState GetStyleState() const override;
    void WriteHelpInfo(ZXmlItem& item) const override;

protected:
    ZString GetDefaultName() const override { return m_label.GetText(); }
    bool IsTextEntryGesture(ZPoint point) const override;
    ZSize GetContentMinimalSize() override;
    void PaintContent(ZDrawer&) override { }

private:
    ZCaption m_label;
};

// Attaches a new knob to the parent's last layout, or to a new grid of two columns. In a grid it spans two columns.
ZRotator& AddRotator(ZControl& parent, ZCaption label, ZString name, ZLinkHandle link);
