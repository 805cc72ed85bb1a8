/*
 * Shows a bound colour on a button and, in the derived kind, opens a modal editor for it on a
 * click. The editor works on a copy; its OnChange handler passes the new colour to ChangeColor,
 * which stores it through SetColor and posts the button's own OnChange. Descriptions and saved
 * states go straight to SetColor and so post nothing.
 */
#include "gui/editors/color_button.h"
#include "data/tree/xml_item.h"
#include "gui/editors/color_editor.h"

ZColorSwatch::ZColorSwatch(ZControl* parent, ZString name, ZValueBinding<ZColor> color)
    : ZButton(parent, std::move(name))
    , m_color(color)
{
}

void ZColorSwatch::SetColor(ZColor color)
{
    if (m_color.Set(color))
        Invalidate();
}

void ZColorSwatch::PaintContent(ZDrawer& drawer)
{
    const auto inside = [&](int32_t margin) { return ZInsets{margin, margin, margin, margin}.Shrink(GetRect()); };
    const ZColor outline = GetStyleColor(ZStdColor::Shape);
    ZColor fill = GetColor();
    // The colour's own alpha is not shown: red with alpha 0 is painted like red with alpha 255.
    fill.alpha = outline.alpha;
    drawer.Rectangle(inside(ScaleLength(4)), outline, ZBlendMode::AlphaBlend);
    drawer.FillRectangle(inside(ScaleLength(4) + 1), fill, ZBlendMode::AlphaBlend);
}

ZColorSelectButton::ZColorSelectButton(ZControl* parent, ZString name, ZValueBinding<ZColor> color)
    : ZColorSwatch(parent, std::move(name), color)
{
    OnClick.AddHandler(this, &ZColorSelectButton::OpenEditor);
}

void ZColorSelectButton::ReadDescription(const ZXmlItem& item)
{
    ZColorSwatch::ReadDescription(item);
    ReadColor(item);
}

bool ZColorSelectButton::SaveWindowState(ZXmlItem& item)
{
    ZColorSwatch::SaveWindowState(item);
    item.SetAttribute("color", GetColor().ToHexText());
    return true;
}

void ZColorSelectButton::LoadWindowState(const ZXmlItem& item)
{
    ZColorSwatch::LoadWindowState(item);
    ReadColor(item);
}

void ZColorSelectButton::ReadColor(const ZXmlItem& item)
{
    if (item.HasAttribute("color"))
        SetColor(ZColor::FromHexText(item.GetAttributeText("color")));
}

void ZColorSelectButton::ChangeColor(ZColor color)
{
    SetColor(color);
    OnChange.Post({this});
}

void ZColorSelectButton::OpenEditor()
{
    // Kept as a copy, because the handler below overwrites the bound colour while the editor is
    // open.
    const ZColor before = GetColor();
    ZColorEditor editor(nullptr, "ColorEditor", before);
    AddCancelButton(editor);
    editor.MakeTopLevelWindow(this, "Select a color");
    editor.SetCaptionType(ZCaptionType::Normal);
    editor.OnChange.AddHandler(this, [&] { ChangeColor(editor.GetColor()); });

    // The button may be destroyed while the modal loop runs, so its members are touched afterwards
    // only if this pointer still holds it.
    const ZControlPtr self(this);
    const bool isConfirmed = editor.ShowModal() == ZModal_Ok;
    if (self)
        ChangeColor(isConfirmed ? editor.GetColor() : before);
}
