#pragma once
#include "gui/controls/button.h"

// A button that shows a colour.
class ZColorSwatch : public ZButton {
public:
    ZColorSwatch(ZControl* parent, ZString name, ZValueBinding<ZColor> color);

    ZColor GetColor() const { return m_color.Get(); }
    void SetColor(ZColor color);

protected:
    ZSize GetContentMinimalSize() override { return {ScaleLength(24), ScaleLength(32)}; }
    void PaintContent(ZDrawer& drawer) override;

private:
    ZValueBinding<ZColor> m_color;
};

// Opens the colour editor when it is clicked. The button follows the editor, and posts OnChange for each change and
// once more when the editor has closed; unless that was with "Ok", the old colour is back by then.
class ZColorSelectButton : public ZColorSwatch {
public:
    ZColorSelectButton(ZControl* parent, ZString name, ZValueBinding<ZColor> color = ZColor::Rgb(255, 255, 255));

    // "color"
    void ReadDescription(const ZXmlItem& item) override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    ZSize GetContentMinimalSize() override { return {ScaleLength(32), ScaleLength(16)}; }

private:
    void ReadColor(const ZXmlItem& item);
    void ChangeColor(ZColor color);
    void OpenEditor();
};
