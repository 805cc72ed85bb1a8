/*
 * Lays out text in 32-bit coordinates, after limiting the rectangle to a range that leaves room
 * for sums. The constructor measures the lines and finds the top of the first; NextGlyph then
 * walks through them, with StartLine placing the pen and NextItem turning one source item into a
 * placed one. Source and layout share a single read position, so the source must be left alone
 * between calls. The free functions below measure a source, partly by building a layout for its
 * totals, or draw a layout's glyphs into a mask.
 */
#include "gui/draw/text_layout.h"
#include <algorithm>

// Far from the ends of the numbers, so that no sum below leaves them.
static constexpr int32_t FarAway = (1 << 29) - 1;

// Limits each edge to FarAway on either side of 0. The width is then at most 2 * 536'870'911 + 1 =
// 1'073'741'823, which still fits 32 bits.
static ZRect Bounded(const ZRect& rect)
{
    const auto bounded = [](int32_t coordinate) { return std::clamp(coordinate, -FarAway, FarAway); };
    return {bounded(rect.left), bounded(rect.top), bounded(rect.right), bounded(rect.bottom)};
}

ZTextLayout::ZTextLayout(const ZRect& rect, ZTextSource& source, uint8_t flags)
    : m_source(source), m_rect(Bounded(rect)), m_flags(flags)
{
    const bool isSingleLine = flags & ZText_SingleLine;
    for (int32_t position = 0;;) {
        m_source.Seek(position);
        // A single line gets the largest possible width, so the rectangle does not limit it.
        const Line line = MeasureLine(isSingleLine ? INT32_MAX : m_rect.Width());
        // No items means the end of the text or a width in which the next character has no place.
        // Going on would measure the same position again and again.
        if (!line.itemsConsumed)
            break;
        position += line.itemsConsumed;
        m_lines.push_back(line);
        m_totalHeight += line.advance;
        m_widestLine = std::max(m_widestLine, line.width);
        if (isSingleLine)
            break;
    }
    if (m_lines.empty())
        return;
    // Replaces the last line's advance by its height, so that the spacing below the last line does
    // not count.
    m_totalHeight += m_lines.back().height - m_lines.back().advance;

    const int32_t free = std::max(m_rect.Height() - m_totalHeight, 0);
    // Centring takes precedence when both vertical flags are set. With 21 free pixels it moves the
    // text down by 10.
    m_nextLineTop = m_rect.top + (flags & ZText_VCenter ? free / 2 : flags & ZText_Bottom ? free : 0);
    StartLine();
}

// The line that begins at the source's next item. One without items means that nothing fits.
ZTextLayout::Line ZTextLayout::MeasureLine(int32_t maxWidth)
{
    Line line;
    // The line as it is when it ends at the last blank.
    Line atBreak;
    const auto finish = [](Line& finished) {
        // Without characters there is no font to give an ascent, so the line's bottom row serves:
        // a height of 30 gives 29.
        if (!finished.fontHeight)
            finished.ascent = finished.height - 1;
        return finished;
    };
    // Added in 64 bits, since maxWidth may be INT32_MAX and a 32-bit sum could overflow before the
    // comparison.
    const auto fits = [&](int32_t width) { return int64_t(line.width) + width <= maxWidth; };
    const ZFont* measuredFont = nullptr;
    if (maxWidth <= 0)
        return line;
    for (; !m_source.IsEnd(); ++line.itemsConsumed) {
        if (!m_source.IsCharacter()) {
            const ZSize size = m_source.GetObjectSize();
            // At the start of a line an object is accepted even if too wide, and counts as
            // maxWidth. Otherwise the line ends at its last blank or, without one, before the
            // object.
            if (!fits(size.width) && line.width > 0)
                return finish(atBreak.itemsConsumed ? atBreak : line);
            line.height = std::max(line.height, size.height);
            line.width = fits(size.width) ? line.width + size.width : maxWidth;
            line.itemsToDraw = line.itemsConsumed + 1;
            continue;
        }
        char16_t character;
        const ZFont& font = m_source.GetCharacter(character);
        if (font.HasFace()) {
            // Metrics are looked up again only when the font object changes, as neighbouring
            // characters mostly share one.
            if (&font != measuredFont) {
                measuredFont = &font;
                const int32_t height = font.GetLineHeight();
                line.ascent = std::max(line.ascent, font.GetAscent());
                line.height = std::max(line.height, height);
                line.advance = std::max(line.advance, height + font.verticalSpace);
                line.fontHeight = std::max(line.fontHeight, height);
            }
            if (character <= ' ') {
                // The state before the blank is what a broken line keeps: its width and spaces
                // leave the blank out, while itemsConsumed includes it. The next line therefore
                // begins after the blank.
                atBreak = line;
                atBreak.itemsConsumed = line.itemsConsumed + 1;
                atBreak.endsParagraph = character == '\n';
                if (atBreak.endsParagraph)
                    return finish(atBreak);
            }
            const bool isBlank = character == ' ' || character == '\t';
            line.spaces += isBlank;
            if (isBlank || character > ' ') {
                const int32_t width = font.GetGlyphWidth(font.GetGlyph(character));
                // A word longer than the line has no blank to go back to and is cut before this
                // character. If it is the line's first item, the line stays empty and the layout
                // ends.
                if (!fits(width))
                    return finish(atBreak.itemsConsumed ? atBreak : line);
                line.width += width;
            }
        }
        line.itemsToDraw = line.itemsConsumed + 1;
    }
    // Reached at the end of the source; the flag lets StartLine leave the last line unjustified.
    line.endsParagraph = true;
    return finish(line);
}

void ZTextLayout::StartLine()
{
    const Line& line = m_lines[m_currentLine];
    m_itemsToDraw = line.itemsToDraw;
    // Goes back to the line's first item, since measuring or a blank that was not drawn left the
    // source elsewhere.
    m_source.Seek(m_position);
    m_position += line.itemsConsumed;

    const int32_t free = m_rect.Width() - line.width;
    m_pen = {m_rect.left, m_nextLineTop};
    m_nextLineTop += line.advance;
    // Cleared before the return below, so that a paragraph's last line does not inherit the
    // stretching of the line above.
    m_justifyExtra = m_justifyRemainder = m_justifySpaces = 0;
    if ((m_flags & ZText_Justify) == ZText_Justify) {
        if (line.endsParagraph)
            return;
        const int32_t gaps = line.itemsConsumed - 1;
        // With 30 free pixels and 8 gaps, each item is followed by 3 more pixels, and the
        // remaining 6 go to the spaces.
        m_justifyExtra = gaps > 0 ? free / gaps : 0;
        m_justifyRemainder = free - m_justifyExtra * gaps;
        m_justifySpaces = line.spaces;
    } else if (m_flags & ZText_HCenter) {
        // Rounded down, also for a line that is wider than its place.
        m_pen.x += (free + 1) >> 1;
    } else if (m_flags & ZText_Right) {
        // For a single line that is too wide this is negative: 20 pixels too many start it 20 left
        // of the rectangle, and its end still meets the right edge.
        m_pen.x += free;
    }
}

bool ZTextLayout::NextItem(ZLayoutItem& item)
{
    const Line& line = m_lines[m_currentLine];
    while (m_itemsToDraw > 0) {
        // Counted before the item is looked at, so that skipped control characters are used up as
        // well.
        --m_itemsToDraw;
        item.isObject = !m_source.IsCharacter();
        item.mask = nullptr;
        int32_t width = 0;
        int32_t verticalStep = 0;
        if (item.isObject) {
            width = m_source.GetObjectSize().width;
            // Matches the limit that MeasureLine puts on an object wider than the rectangle.
            if (!(m_flags & ZText_SingleLine))
                width = std::min(width, m_rect.Width());
        } else {
            char16_t character;
            const ZFont& font = m_source.GetCharacter(character);
            if (font.HasFace()) {
                if (character < ' ' && character != '\t')
                    continue;
                const ZGlyph& glyph = font.GetGlyph(character);
                if (!glyph.mask.IsEmpty()) {
                    item.mask = &glyph.mask;
                    item.maskPosition = {m_pen.x + glyph.left, m_pen.y + line.ascent - glyph.top - font.verticalShift};
                }
                width = font.GetGlyphWidth(glyph);
                verticalStep = glyph.verticalAdvance;
                if (character <= ' ' && m_justifySpaces > 0) {
                    // The divisor counts down with each space, so the last one takes what is left:
                    // 6 pixels over 4 spaces become 1, 1, 2 and 2.
                    const int32_t share = m_justifyRemainder / m_justifySpaces--;
                    width += share;
                    m_justifyRemainder -= share;
                }
            }
        }
        // Right and bottom are inclusive: a width of 8 at 10 covers 10 to 17. The justifying
        // pixels after the item are not part of its cell.
        item.cell = {m_pen.x, m_pen.y, m_pen.x + width - 1, m_pen.y + line.height - 1};
        m_pen.x += width + m_justifyExtra;
        m_pen.y += verticalStep;
        return true;
    }
    return false;
}

bool ZTextLayout::NextGlyph(ZLayoutItem& item)
{
    while (m_currentLine < m_lines.size()) {
        if (NextItem(item))
            return true;
        // A line that begins inside the rectangle is whole; whoever draws it cuts it.
        if (m_rect.bottom < m_nextLineTop)
            return false;
        // m_nextLineTop already belongs to the following line here, as StartLine moved it on when
        // the current line began.
        if (++m_currentLine < m_lines.size())
            StartLine();
    }
    return false;
}

int32_t MeasureTextHeight(ZTextSource& source, int32_t width, uint8_t flags, int32_t* widest)
{
    // The right edge is inclusive, so a width of 0 or less becomes -1 there, an empty rectangle
    // without lines.
    const ZTextLayout layout({0, 0, std::max(width, 0) - 1, FarAway}, source, flags);
    if (widest)
        *widest = layout.GetWidestLine();
    return layout.GetTotalHeight();
}

int32_t MeasureTextWidth(ZTextSource& source, uint8_t flags)
{
    if (!(flags & ZText_SingleLine))
        return MeasureWidestWord(source);
    return ZTextLayout({0, 0, FarAway, FarAway}, source, flags).GetWidestLine();
}

int32_t MeasureWidestWord(ZTextSource& source)
{
    int32_t widest = 0;
    int32_t width = 0;
    for (source.Seek(0); !source.IsEnd();) {
        if (!source.IsCharacter()) {
            width += source.GetObjectSize().width;
        } else {
            char16_t character;
            const ZFont& font = source.GetCharacter(character);
            // Blanks reset the sum and add nothing. Characters without a face leave it as it is,
            // and an object extends the word beside it.
            if (font.HasFace())
                width = character <= ' ' ? 0 : width + font.GetGlyphWidth(font.GetGlyph(character));
        }
        widest = std::max(widest, width);
    }
    return widest;
}

// Narrows the range between the widest word and the unwrapped width by halving it. From 40 and 100
// it tries 70; if that is low enough and its widest line is 64, the next try is 52. If every try
// is too tall, the unwrapped width is returned.
int32_t MeasureTextWidthForHeight(ZTextSource& source, int32_t maxHeight, uint8_t flags)
{
    if (flags & ZText_SingleLine)
        return MeasureTextWidth(source, flags);
    int32_t tooNarrow = MeasureWidestWord(source);
    int32_t width = 0;
    MeasureTextHeight(source, FarAway, 0, &width);
    while (width - tooNarrow >= 2) {
        const int32_t middle = (tooNarrow + width) / 2;
        int32_t widest = 0;
        if (MeasureTextHeight(source, middle, 0, &widest) > maxHeight)
            tooNarrow = middle;
        else
            width = widest;
    }
    return width;
}

void DrawTextToMask(ZAlphaMask& mask, ZTextLayout& layout, uint8_t level)
{
    // Uses the layout up: drawing the same one again adds nothing. Objects and blanks have no mask
    // and are passed over, so a caller who wants objects drawn has to walk the layout itself.
    for (ZLayoutItem item; layout.NextGlyph(item);)
        if (item.mask)
            mask.AddMask(ZRect::OfSize(item.mask->GetWidth(), item.mask->GetHeight()) + item.maskPosition, *item.mask, {}, level);
}
