/*
 * Draws one bar per harmonic and marks the octaves of the fundamental. PaintBar leaves other bars
 * to the base class; for an octave it tints the column and the bar, then blits a caption over
 * them. GetLabel renders each caption once and keeps it by octave until the font's line height
 * changes.
 */
#include "gui/editors/generator/harmonics_graph.h"
#include "foundation/text/format.h"
#include "gui/style/painter.h"
#include <bit>

// The weights add up to 255 but the shift divides by 256, so channels of 255 and 255 give 254.
// Alpha stays that of color.
static ZColor Tinted(ZColor color, ZColor tint)
{
    if (tint.alpha <= 2)
        return color;
    const int32_t share = Faded(tint, 70).alpha;
    const auto mix
        = [share](uint8_t own, uint8_t other) { return uint8_t((other * share + own * (255 - share)) >> 8); };
    return ZColor::Rgb(mix(color.red, tint.red), mix(color.green, tint.green), mix(color.blue, tint.blue), color.alpha);
}

void ZHarmonicsGraph::PaintBar(ZDrawer& drawer, int32_t index, const ZRect& column, const ZRect& bar, ZColor color)
{
    // Index 7 is harmonic 8, whose three trailing zero bits make it octave 3. Index 5 is harmonic
    // 6, not a power of two, and stays unmarked.
    const uint32_t number = index + 1;
    if (!std::has_single_bit(number))
        return ZBarGraphElement::PaintBar(drawer, index, column, bar, color);

    ZDrawerStyle& style = *drawer.GetStyle();
    const ZColor octaveColor = style.GetStdColor(ZStdColor::Blue), barColor = Tinted(color, octaveColor);
    drawer.FillRectangle(column, Faded(octaveColor, 100), ZBlendMode::AlphaBlend);
    ZBarGraphElement::PaintBar(drawer, index, column, bar, barColor);

    // The label contrasts with the bar where it lies on it; above the bar it has the bar's colour.
    const ZAlphaMask& label = GetLabel(style.GetStdFont(ZStdFont::Normal), std::countr_zero(number));
    const int32_t margin = style.ScaleY(5);
    const auto paintLabel = [&](const ZRect& part, ZColor labelColor) {
        if (const ZClipScope clip(drawer, part); !clip.IsEmpty())
            drawer.BlitMaskFitted(ZInsets{0, margin, 0, margin}.Shrink(column), label,
                ZRect::OfSize(label.GetWidth(), label.GetHeight()), ZFit_Bottom, labelColor, ZBlendMode::AlphaBlend);
    };
    // Both calls place the label in the same spot and differ only in clip and colour. One clip
    // starts at bar.top, the other ends a row above.
    paintLabel({column.left, bar.top, column.right, column.bottom}, GetContrastingColor(barColor));
    paintLabel({column.left, column.top, column.right, bar.top - 1}, barColor);
}

const ZAlphaMask& ZHarmonicsGraph::GetLabel(const ZFont& font, int32_t octave)
{
    // The exchange stores the new height while comparing the old one, so the masks are dropped
    // once per change.
    if (std::exchange(m_labelHeight, font.GetLineHeight()) != font.GetLineHeight())
        m_labels.clear();
    ZAlphaMask& label = m_labels[octave];
    if (label.IsEmpty())
        font.RenderTextToAlphaMask(octave ? ZString(ZFormat("{0+} oct", octave)) : "Fundamental", label, true);
    return label;
}
