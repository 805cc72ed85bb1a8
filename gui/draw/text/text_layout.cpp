/*
 * Breaks a text into lines, aligns them and works out where glyphs and objects go. The constructor
 * measures and stores the lines first, so the totals are known before anything is placed.
 * NextGlyph then reads the source a second time: StartLine seeks to a line's first item and
 * NextItem moves the pen along it. Both passes use the source's own read position, so nothing else
 * may move it while items are handed out. A layout hands out its items once; MeasureHeight builds
 * one for its totals alone.
 */
#include "gui/draw/text/text_layout.h"
#include <algorithm>

// Sums run in 64 bits and are narrowed here at the very end, so a place out of range lands on the
// limit instead of wrapping round.
static ZPoint ToPoint(int64_t x, int64_t y)
{
    return {ZClampCoordinate(x), ZClampCoordinate(y)};
}

ZTextLayout::ZTextLayout(const ZRect& rect, ZTextSource& source, uint8_t flags)
    : m_source(source)
    , m_rect(rect)
    , m_width(int64_t(rect.right) - rect.left + 1)
    , m_flags(flags)
{
    const bool isSingleLine = flags & ZText_SingleLine;
    for (int32_t position = 0;;) {
        // Measuring may read beyond the break, so the source has to go back to the first item not
        // yet consumed.
        m_source.Seek(position);
        const Line line = MeasureLine(isSingleLine ? INT64_MAX : m_width);
        // Ends the loop at the end of the text, and also when not even one character fits, where
        // the position would stand still forever. A line feed at the very end adds no line.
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
    m_totalHeight += m_lines.back().height - m_lines.back().advance;

    // Text taller than the rectangle leaves 0, so it starts at the top whatever the vertical flags
    // say.
    const int64_t free = std::max<int64_t>(int64_t(rect.bottom) - rect.top + 1 - m_totalHeight, 0);
    m_nextLineTop = m_rect.top + (flags & ZText_VCenter ? free / 2 : flags & ZText_Bottom ? free : 0);
    StartLine();
}

// The line that begins at the source's next item. One without items means that nothing fits.
ZTextLayout::Line ZTextLayout::MeasureLine(int64_t maxWidth)
{
    Line line;
    // The line as it is when it ends at the last blank.
    Line atBreak;
    const auto finish = [](Line& finished) {
        if (!finished.fontHeight)
            finished.ascent = finished.height - 1;
        return finished;
    };
    const auto fits = [&](int32_t width) { return line.width + width <= maxWidth; };
    const ZFont* measuredFont = nullptr;
    if (maxWidth <= 0)
        return line;
    for (; !m_source.IsEnd(); ++line.itemsConsumed) {
        if (!m_source.IsCharacter()) {
            const ZSize size = m_source.GetObjectSize();
            // An object that does not fit moves to the next line, unless this line has no width
            // yet. Then it stays and counts as wide as the line, so an object wider than the
            // rectangle cannot stop the layout.
            if (!fits(size.width) && line.width > 0)
                return finish(atBreak.itemsConsumed ? atBreak : line);
            line.height = std::max(line.height, size.height);
            line.advance = std::max<int64_t>(line.advance, size.height);
            line.width = fits(size.width) ? line.width + size.width : maxWidth;
            line.itemsToDraw = line.itemsConsumed + 1;
            continue;
        }
        char16_t character;
        const ZFont& font = m_source.GetCharacter(character);
        if (font.HasFace()) {
            if (&font != measuredFont) {
                measuredFont = &font;
                const int32_t height = font.GetLineHeight();
                line.ascent = std::max(line.ascent, font.GetAscent());
                line.height = std::max(line.height, height);
                line.advance = std::max(line.advance, int64_t(height) + font.verticalSpace);
                line.fontHeight = std::max(line.fontHeight, height);
            }
            if (character <= ' ') {
                // Copied before the blank's width and count are added, so a line broken here
                // consumes the blank without measuring or drawing it. With room for 4, "abc  def"
                // breaks at its second blank: 5 items consumed, 4 to draw.
                atBreak = line;
                atBreak.itemsConsumed = line.itemsConsumed + 1;
                atBreak.endsParagraph = character == '\n';
                if (atBreak.endsParagraph)
                    return finish(atBreak);
            }
            const bool isBlank = character == ' ' || character == '\t';
            line.spaces += isBlank;
            // Other control characters, such as a carriage return, take no width, and NextItem
            // skips them to match.
            if (isBlank || character > ' ') {
                const int32_t width = font.GetGlyphWidth(font.GetGlyph(character));
                if (!fits(width))
                    return finish(atBreak.itemsConsumed ? atBreak : line);
                line.width += width;
            }
        }
        line.itemsToDraw = line.itemsConsumed + 1;
    }
    // A blank at the end of a single line takes its room, but is not handed out.
    if ((m_flags & ZText_SingleLine) && atBreak.itemsConsumed == line.itemsConsumed)
        line.itemsToDraw = atBreak.itemsToDraw;
    // The end of the text closes a paragraph as a line feed does, which keeps the last line from
    // being justified.
    line.endsParagraph = true;
    return finish(line);
}

// Must run once for each line and in order, since m_position and m_nextLineTop carry over from
// line to line.
void ZTextLayout::StartLine()
{
    const Line& line = m_lines[m_currentLine];
    m_itemsToDraw = line.itemsToDraw;
    m_source.Seek(m_position);
    m_position += line.itemsConsumed;

    const int64_t free = m_width - line.width;
    m_penX = m_rect.left;
    m_penY = m_nextLineTop;
    m_nextLineTop += line.advance;
    m_justifyExtra = m_justifyRemainder = m_justifySpaces = 0;
    if ((m_flags & ZText_Justify) == ZText_Justify) {
        if (line.endsParagraph)
            return;
        const int32_t gaps = line.itemsConsumed - 1;
        // Whole pixels go after every item, the rest to the spaces: 21 free pixels and 8 gaps give
        // 2 each and leave 5.
        m_justifyExtra = gaps > 0 ? free / gaps : 0;
        m_justifyRemainder = free - m_justifyExtra * gaps;
        m_justifySpaces = line.spaces;
    } else if (m_flags & ZText_HCenter) {
        // Rounded down, also for a line that is wider than its place.
        m_penX += (free + 1) >> 1;
    } else if (m_flags & ZText_Right) {
        m_penX += free;
    }
}

bool ZTextLayout::NextItem(ZLayoutItem& item)
{
    const Line& line = m_lines[m_currentLine];
    while (m_itemsToDraw > 0) {
        --m_itemsToDraw;
        item.isObject = !m_source.IsCharacter();
        // Callers pass the same item again, so the last glyph's mask must not remain.
        item.mask = nullptr;
        int64_t width = 0;
        int32_t verticalStep = 0;
        if (item.isObject) {
            width = m_source.GetObjectSize().width;
            if (!(m_flags & ZText_SingleLine))
                width = std::min(width, m_width);
        } else {
            char16_t character;
            const ZFont& font = m_source.GetCharacter(character);
            if (font.HasFace()) {
                if (character < ' ' && character != '\t')
                    continue;
                const ZGlyph& glyph = font.GetGlyph(character);
                if (!glyph.mask.IsEmpty()) {
                    // The ascent is the greatest of the line, which puts glyphs of different fonts
                    // on one baseline. A positive verticalShift raises the glyph.
                    item.mask = &glyph.mask;
                    item.maskPosition
                        = ToPoint(m_penX + glyph.left, m_penY + line.ascent - glyph.top - font.verticalShift);
                }
                width = font.GetGlyphWidth(glyph);
                verticalStep = glyph.verticalAdvance;
                if (character <= ' ' && m_justifySpaces > 0) {
                    // Dividing by the spaces still left uses up the remainder: 5 pixels over 2
                    // spaces become 2, then 3.
                    const int64_t share = m_justifyRemainder / m_justifySpaces--;
                    width += share;
                    m_justifyRemainder -= share;
                }
            }
        }
        item.cell = ZRect::OfCorners(ToPoint(m_penX, m_penY), ToPoint(m_penX + width - 1, m_penY + line.height - 1));
        item.fontHeight = line.fontHeight;
        m_penX += width + m_justifyExtra;
        m_penY += verticalStep;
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
        if (++m_currentLine < m_lines.size())
            StartLine();
    }
    return false;
}

int32_t ZTextSource::MeasureHeight(int32_t width, int32_t* widest, uint8_t flags)
{
    // A width of 0 or less yields no lines, and so a height of 0.
    const ZTextLayout layout(ZRect::OfSize(std::max(width, 0), INT32_MAX), *this, flags);
    if (widest)
        *widest = layout.GetWidestLine();
    return layout.GetTotalHeight();
}

int32_t ZTextSource::MeasureWidth(uint8_t flags)
{
    return flags & ZText_SingleLine ? ZTextLayout({}, *this, flags).GetWidestLine() : MeasureWidestWord();
}

// An object joins the word it touches. Characters up to the space end a word and add no width.
int32_t ZTextSource::MeasureWidestWord()
{
    int64_t widest = 0;
    int64_t width = 0;
    for (Seek(0); !IsEnd();) {
        if (!IsCharacter()) {
            width += GetObjectSize().width;
        } else {
            char16_t character;
            const ZFont& font = GetCharacter(character);
            if (font.HasFace())
                width = character <= ' ' ? 0 : width + font.GetGlyphWidth(font.GetGlyph(character));
        }
        widest = std::max(widest, width);
    }
    return ZClampCoordinate(widest);
}

// Bisects between the widest word and the unwrapped width. A middle that is too tall raises the
// lower end; one that fits lowers the upper end to the widest line it produced. If no width is low
// enough, the unwrapped width remains.
int32_t ZTextSource::MeasureWidthForHeight(int32_t maxHeight, uint8_t flags)
{
    if (flags & ZText_SingleLine)
        return MeasureWidth(flags);
    int32_t tooNarrow = MeasureWidestWord();
    int32_t width = 0;
    MeasureHeight(INT32_MAX, &width);
    while (width - tooNarrow >= 2) {
        // Written as a difference because both ends may be close to INT32_MAX, where their sum
        // would overflow.
        const int32_t middle = tooNarrow + (width - tooNarrow) / 2;
        int32_t widest = 0;
        if (MeasureHeight(middle, &widest) > maxHeight)
            tooNarrow = middle;
        else
            width = widest;
    }
    return width;
}

void ZAlphaMask::DrawText(const ZRect& rect, const ZString& text, const ZFont& font, uint8_t flags, uint8_t level)
{
    ZStringTextSource source(text, font);
    ZTextLayout layout(rect, source, flags);
    DrawLayout(layout, level);
}

void ZAlphaMask::DrawLayout(ZTextLayout& layout, uint8_t level)
{
    for (ZLayoutItem item; layout.NextGlyph(item);)
        if (item.mask)
            AddMask(item.GetMaskRect(), *item.mask, {}, level);
}
