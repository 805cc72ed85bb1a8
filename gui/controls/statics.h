#pragma once
#include "gui/controls/value_bound_control.h"

// A text or a picture. It is mouseTransparent: an owner that wants its clicks clears that.
class ZStatic : public ZValueBoundControl {
public:
    // Unless it stretches, it keeps its minimal width.
    ZStatic(ZControl* parent, ZString name, ZCaption caption = {}, bool stretches = false);
};

// The text beside another control.
class ZLabel : public ZStatic {
public:
    ZLabel(ZControl* parent, ZString name, ZCaption caption = {});

protected:
    ZSize GetContentMinimalSize() override;
};

// Attaches a label and then the child to the parent's last layout, or to a new grid of two columns. The label becomes
// the child's enableFollower.
ZLabel& AddLabeledControl(ZControl& parent, const ZString& text, ZControl& child);

// A plain area of one colour, with its caption on top.
class ZColorBox : public ZValueBoundControl {
public:
    ZColorBox(ZControl* parent, ZString name);

    ZCursor GetCursorAt(ZPoint point) override;

    // Without a fixed colour, the style's.
    std::optional<ZColor> fixedColor;
    ZStdColor styleColor = ZStdColor::Shape;
    uint8_t alpha = 255;
    // Both in design pixels.
    int32_t cornerRadius = 0;
    int32_t inset = 0;
    // Shows the hand cursor.
    bool clickable = false;

protected:
    ZSize GetContentMinimalSize() override;
    void PaintContent(ZDrawer& drawer) override;
};

// Groups other controls, on a card or invisibly.
class ZPanel : public ZControl {
public:
    ZPanel(ZControl* parent, ZString name, bool framed = true);

    void SetFramed(bool framed) { controlType = framed ? ZControlType::Panel : ZControlType::Empty; }

protected:
    // Posts OnChange.
    void OnSizeModeChanged() override { OnChange.Post({this}); }
};
