/*
 * Draws alpha masks, and text as a mask for each glyph, onto the target bitmap in one colour. Both
 * public methods hand Draw a callback that gets the bitmap and the blend functions of the mode,
 * and both end in DrawMask.
 */
#include "gui/draw/text/text_layout.h"
#include "gui/raster/drawer_to_bitmap.h"

static void DrawMask(
    ZBitmap& target, const ZBlendRows& rows, ZRect destination, const ZAlphaMask& mask, ZPoint origin, ZColor color)
{
    // Cuts destination and moves origin along with it, so the pointers below must be taken
    // afterwards.
    if (!target.ClipBlit(destination, mask, origin))
        return;
    rows.fillMask(target.GetRow(destination.top) + destination.left, target.GetWidth(),
        mask.GetRow(origin.y) + origin.x, mask.GetWidth(), {destination.Width(), destination.Height()}, color);
}

void ZDrawerToZBitmap::AlphaMask(
    const ZRect& destination, const ZAlphaMask& mask, ZPoint origin, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerToZBitmap::AlphaMask", mode,
        [&](ZBitmap& target, const ZBlendRows& rows) { DrawMask(target, rows, destination, mask, origin, color); });
}

void ZDrawerToZBitmap::TextOut(
    const ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color, ZBlendMode mode)
{
    if (!font.HasFace())
        return;
    Draw("ZDrawerToZBitmap::AlignedTextOut", mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        ZStringTextSource source(text, font);
        ZTextLayout layout(rect, source, flags);
        // A layout item may come without a mask and then draws nothing.
        for (ZLayoutItem item; layout.NextGlyph(item);)
            if (item.mask)
                DrawMask(target, rows, item.GetMaskRect(), *item.mask, {}, color);
    });
}
