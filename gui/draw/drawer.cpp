/*
 * Gives ZDrawer's fallback for fractional rectangles, which rounds and calls StretchBlt, and its
 * text output, which puts an optional shadow under the text by calling TextOut twice.
 */
#include "gui/draw/drawer.h"
#include "foundation/text/exception.h"
#include "foundation/text/number.h"
#include <algorithm>
#include <cmath>

void ZDrawer::StretchBltF(
    const ZRectF& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    const double sides[] = {destination.left, destination.top, destination.right, destination.bottom};
    // Clamping doesn't remove a value that is not a number, and it has no whole pixel to round to.
    if (!std::all_of(std::begin(sides), std::end(sides), [](double side) { return std::isfinite(side); }))
        return;
    const auto round = [](double side) { return RoundToInt(std::clamp<double>(side, INT32_MIN, INT32_MAX)); };
    StretchBlt({round(sides[0]), round(sides[1]), round(sides[2]), round(sides[3])}, source, part, opacity, mode);
}

void ZDrawer::AlignedTextOut(
    const ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color, ZBlendMode mode)
{
    if (!color.alpha || !font.HasFace())
        return;
    Guard("ZDrawer::AlignedTextOut", [&] {
        // A shadow would only blur small text.
        const int shadowAlpha = font.GetLineHeight() >= 11 ? (color.alpha + 1) * textShadowStrength / 256 : 0;
        // Full alpha with a strength of 128 gives 256 * 128 / 256 = 128; a product below 256 gives
        // 0 and no shadow.
        if (shadowAlpha) {
            const auto inverted = [](uint8_t channel) { return uint8_t(255 - channel); };
            // Drawn first, so that the text covers it.
            TextOut(font, rect + ZPoint{1, 1}, text, flags,
                ZColor::Rgb(inverted(color.red), inverted(color.green), inverted(color.blue), uint8_t(shadowAlpha)),
                mode);
        }
        TextOut(font, rect, text, flags, color, mode);
    });
}
