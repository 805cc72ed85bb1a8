/*
 * Keeps the user's choice of style and derives the full palette from it. Reading starts from the
 * defaults of the light or dark set and replaces what the tree holds in valid form; writing uses
 * the same attribute names, so a saved tree reads back. The palette adds fixed shades chosen by
 * the same invert flag.
 */
#include "gui/style/settings.h"
#include "data/tree/xml_item.h"

static constexpr ZColor Rgb(uint32_t hex, uint8_t alpha = 255)
{
    return ZColor::Rgb(uint8_t(hex >> 16), uint8_t(hex >> 8), uint8_t(hex), alpha);
}

static ZString GetColorAttributeName(size_t index)
{
    return "MainColor" + ZString::FromUInt(index);
}

ZStyleSettings::ZStyleSettings(bool invert)
    : invert(invert)
{
    if (invert)
        mainColors = {Rgb(0x006046), Rgb(0x0B0D10), Rgb(0xFFFFFF), Rgb(0x1A2A44, 0x1C), Rgb(0xF1F3F5)};
    else
        mainColors = {Rgb(0x56D0A8), Rgb(0xF4F6F8), Rgb(0x1B1E23), Rgb(0xC8D4F0, 0x1E), Rgb(0x121417)};
}

// The delegated constructor must run first: a missing or malformed colour then keeps the default
// that belongs to the tree's own Invert.
ZStyleSettings::ZStyleSettings(const ZXmlItem& tree)
    : ZStyleSettings(tree.GetAttributeBool("Invert"))
{
    upperCase = tree.GetAttributeBool("EnableUpperCase");
    for (size_t i = 0; i < mainColors.size(); ++i) {
        if (const ZString text = tree.GetAttributeText(GetColorAttributeName(i)); ZColor::IsHexText(text))
            mainColors[i] = ZColor::FromHexText(text);
        // Just the control colour may be translucent; an alpha read for another one is dropped.
        if (i != Control)
            mainColors[i].alpha = 255;
    }
}

void ZStyleSettings::Write(ZXmlItem& tree) const
{
    tree.SetAttribute("Style", ZString(StyleName));
    tree.SetAttribute("Invert", int32_t(invert));
    tree.SetAttribute("EnableUpperCase", int32_t(upperCase));
    for (size_t i = 0; i < mainColors.size(); ++i)
        tree.SetAttribute(GetColorAttributeName(i), mainColors[i].ToHexText());
}

ZPalette::ZPalette(const ZStyleSettings& settings)
    : accent(settings.mainColors[ZStyleSettings::Accent])
    , text(settings.mainColors[ZStyleSettings::Text])
    , panel(settings.mainColors[ZStyleSettings::Panel])
    , control(settings.mainColors[ZStyleSettings::Control])
    , window(settings.mainColors[ZStyleSettings::Window])
    , shape(Rgb(settings.invert ? 0x242930 : 0xDEE2E8))
    , red(Rgb(settings.invert ? 0xAB2019 : 0xFF9C94))
    , blue(Rgb(settings.invert ? 0x001A52 : 0xC4DEFF))
    , field(Rgb(settings.invert ? 0xFFFFFF : 0x0E1012))
    , edge(Rgb(settings.invert ? 0x828994 : 0x6C737F))
{
    // Repeated here because mainColors can also be filled without passing through a tree.
    accent.alpha = text.alpha = panel.alpha = window.alpha = 255;
    // Needs the final accent, so it comes after the alpha is set.
    onAccent = GetContrastingColor(accent);
}
