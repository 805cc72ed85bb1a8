/*
 * Measures and paints rows of blocks for a given style, font and width. Measuring and painting
 * calls set up a short-lived Layout, which joins the rows, a Ruler and the sizes kept from earlier
 * calls; these are renewed when the font or scale differs and dropped when markup, images or the
 * one-line mode change. Sizes are worked out from items up through blocks and cells to rows, and
 * painting goes down the same way. Both have to share out widths and wrap text through the same
 * Ruler and ItemSource, or the text would no longer fit the heights measured for it.
 */
#include "gui/richtext/rich_text.h"
#include "gui/richtext/markup.h"
#include <algorithm>
#include <span>

namespace {

using Block = ZRichTextBlock;
using Cell = ZRichTextCell;
using Item = ZRichTextItem;
using Row = ZRichTextRow;
using Images = std::map<int32_t, std::shared_ptr<const ZBitmap>>;

// Design pixels.
constexpr int32_t GapHeight = 8;
constexpr int32_t SpacerWidth = 4;
constexpr int32_t ListIndent = 16;
constexpr int32_t BandPadding = 4;
// A path or an address in a message doesn't make the box wider than this.
constexpr int32_t MaxMinimalWidth = 600;

constexpr uint8_t BandAlpha = 16;
constexpr uint8_t RuleAlpha = 28;
// Stands for no limit on the width. It is 128 times below the range of int32_t, which leaves room
// for adding paddings and positions.
constexpr int32_t Unlimited = 1 << 24;

// Adding 1 makes 255 neutral on either side: (255 + 1) * b / 256 is b, and (a + 1) * 255 / 256
// rounds down to a. With 127 and 128 the result is 128 * 128 / 256 = 64.
uint8_t MultiplyAlpha(uint8_t a, uint8_t b)
{
    return uint8_t((a + 1) * b / 256);
}

// What gives items their fonts and pictures.
struct Resources {
    const ZFont& GetFont(const ZRichTextFormat& format) const
    {
        return format.font ? style.GetStdFont(*format.font) : font;
    }

    // Null for what is no picture in colour.
    const ZBitmap* GetPicture(const Item& item) const
    {
        if (item.kind == Item::Kind::Bitmap)
            return &style.GetStdBitmap(ZStdBitmap(item.value));
        // A number without an image, or with a null one, gives null, so the item has an empty size
        // and isn't painted until SetImage supplies one.
        const auto image = item.kind == Item::Kind::Image ? images.find(item.value) : images.end();
        return image == images.end() ? nullptr : image->second.get();
    }

    ZSize GetSize(const Item& item, int32_t maxWidth = Unlimited) const
    {
        if (item.kind == Item::Kind::Character) {
            const ZFont& font = GetFont(item.format);
            return {font.GetGlyphWidth(font.GetGlyph(char16_t(item.value))), font.GetLineHeight()};
        }
        if (item.kind == Item::Kind::Spacer)
            return {style.ScaleX(SpacerWidth), 0};
        const ZImage* image = GetPicture(item);
        if (item.kind == Item::Kind::Icon)
            image = &style.GetStdIcon(ZStdIcon(item.value));
        if (!image)
            return {};
        ZSize size = {image->GetWidth(), image->GetHeight()};
        // A scalable image has scaleDivisor times its design size: 64 pixels with a divisor of 2
        // count as 32, or as 48 where the style scales by 1.5. Other images keep their size in
        // pixels.
        if (const int32_t divisor = std::max<int32_t>(image->scaleDivisor, 1); image->scalable)
            size = {style.ScaleX(size.width) / divisor, style.ScaleY(size.height) / divisor};
        if (size.width > maxWidth)
            size = {maxWidth, int32_t(int64_t(size.height) * maxWidth / size.width)};
        return size;
    }

    ZDrawerStyle& style;
    const ZFont& font;
    const Images& images;
};

// Hands items to a text layout one after the other. Both getters move on by one item, and Seek
// lets the layout go back. Items and resources are only referred to, so they have to outlive the
// source.
class ItemSource : public ZTextSource {
public:
    // Pictures shrink to the width.
    ItemSource(std::span<const Item> items, const Resources& resources, int32_t width)
        : m_items(items)
        , m_resources(resources)
        , m_width(std::max(width, 0))
    {
    }

    bool IsEnd() const override { return m_position >= m_items.size(); }
    bool IsCharacter() const override { return m_items[m_position].kind == Item::Kind::Character; }
    const ZFont& GetCharacter(char16_t& character) override
    {
        const Item& item = m_items[m_position++];
        character = char16_t(item.value);
        // m_fontKind starts empty, which is also what an item without a font has, so the missing
        // m_font has to be tested on its own. Neighbouring items with the same font skip the
        // lookup.
        if (!m_font || item.format.font != m_fontKind) {
            m_fontKind = item.format.font;
            m_font = &m_resources.GetFont(item.format);
        }
        return *m_font;
    }
    ZSize GetObjectSize() override { return m_resources.GetSize(m_items[m_position++], m_width); }
    void Seek(int32_t index) override { m_position = size_t(index); }

    // The item that a layout has just handed out.
    const Item& GetLastItem() const { return m_items[m_position - 1]; }

private:
    std::span<const Item> m_items;
    const Resources& m_resources;
    const int32_t m_width;
    size_t m_position = 0;
    const ZFont* m_font = nullptr;
    std::optional<ZStdFont> m_fontKind;
};

// Measures rows, cells and blocks.
class Ruler : public Resources {
public:
    Ruler(ZDrawerStyle& style, ZStdFont font, const Images& images, bool isOneLine)
        : Resources{style, style.GetStdFont(font), images}
        , m_isOneLine(isOneLine)
    {
    }

    uint8_t GetTextFlags(const Block& block) const
    {
        constexpr uint8_t alignments[] = {0, ZText_HCenter, ZText_Right};
        return alignments[size_t(block.alignment)] | (m_isOneLine || block.isSingleLine ? ZText_SingleLine : 0);
    }
    int32_t GetIndent(const Block& block) const { return block.isIndented ? style.ScaleX(ListIndent) : 0; }
    int32_t GetBandPadding(const Block& block) const { return block.isBand ? style.ScaleY(BandPadding) : 0; }

    // Nothing for a percentage while the whole is unknown.
    std::optional<int32_t> Resolve(const std::optional<ZSizeValue>& size, std::optional<int32_t> whole) const
    {
        if (!size)
            return {};
        switch (size->kind) {
        case ZSizeValue::Kind::Pixels: return style.ScaleX(size->number);
        case ZSizeValue::Kind::StyleMetric: return style.GetStdMetric(ZStdMetric(size->number));
        case ZSizeValue::Kind::Percent: break;
        }
        // 25 percent of 640 give 160. Without a whole there is no result, and callers fall back to
        // the content, to sharing or to 0.
        return whole ? std::optional(int32_t(int64_t(*whole) * size->number / 100)) : std::nullopt;
    }
    // Paddings and spaces in percent count as 0, because no whole is passed.
    int32_t GetSpace(const ZSizeValue& size) const { return Resolve(size, {}).value_or(0); }

    ZSize Measure(const Block& block, int32_t width) const
    {
        // Width 0 keeps a rule or gap from widening its cell; a rule is painted over the full
        // width all the same.
        if (block.kind != Block::Kind::Paragraph)
            return {0, style.ScaleY(GapHeight)};
        const int32_t textWidth = width - GetIndent(block);
        ZSize size = {0, GetFont(block.format).GetLineHeight()};
        if (!block.items.empty()) {
            ItemSource source(block.items, *this, textWidth);
            size.height = source.MeasureHeight(textWidth, &size.width, GetTextFlags(block));
        }
        return {std::min(size.width + GetIndent(block), width), size.height + 2 * GetBandPadding(block)};
    }

    ZSize Measure(const Cell& cell, int32_t width) const
    {
        const int32_t padding = 2 * GetSpace(cell.padding);
        int32_t widest = 0;
        int64_t height = padding;
        for (const Block& block : cell.blocks) {
            const ZSize size = Measure(block, std::max(width - padding, 0));
            widest = std::max(widest, size.width);
            height += size.height;
        }
        return {widest + padding, ZClampCoordinate(height)};
    }

    // Percentages count only with the area that is painted into.
    ZSize Measure(const Row& row, int32_t width, std::optional<ZSize> area = {}) const
    {
        const std::vector<int32_t> widths = ShareWidth(row, width, area.has_value());
        ZSize size = {GetSpaceAroundCells(row), 0};
        for (size_t i = 0; i < widths.size(); ++i) {
            const ZSize cell = Measure(row.cells[i], widths[i]);
            size.width += Resolve(row.cells[i].width, {}).value_or(cell.width);
            size.height = std::max(size.height, cell.height);
        }
        // A percentage needs the height of the painted area and sets no lower bound without it.
        // Cells 40 high with a padding of 4 give 48, and a row height of 60 raises that to 60.
        const int32_t least = Resolve(row.height, area ? std::optional(area->height) : std::nullopt).value_or(0);
        size.height = std::max(ZClampCoordinate(int64_t(size.height) + 2 * GetSpace(row.padding)), least);
        return size;
    }

    int32_t GetMinimalWidth(const Row& row) const
    {
        int32_t width = GetSpaceAroundCells(row);
        for (const Cell& cell : row.cells) {
            const std::optional<int32_t> fixed = Resolve(cell.width, {});
            width += fixed ? *fixed : GetMinimalWidth(cell);
        }
        return width;
    }

    // Cells with a width get it; the others share the rest equally, none below its minimal width. A cell that is alone
    // in that takes just the rest, so that its text wraps or is shortened where it would be cut off.
    std::vector<int32_t> ShareWidth(const Row& row, int32_t width, bool withPercentages) const
    {
        std::vector<int32_t> widths(row.cells.size());
        std::vector<size_t> sharing;
        // Percentages below refer to the whole width of the row, not to this rest. While they
        // don't count, their cells join the sharing.
        int32_t rest = width - GetSpaceAroundCells(row);
        for (size_t i = 0; i < widths.size(); ++i) {
            if (const auto fixed = Resolve(row.cells[i].width, withPercentages ? std::optional(width) : std::nullopt))
                rest -= widths[i] = *fixed;
            else
                sharing.push_back(i);
        }
        if (sharing.size() > 1) {
            for (const size_t i : sharing)
                widths[i] = GetMinimalWidth(row.cells[i]);
            // The widest go first. With 300 to share and minimal widths of 200, 50 and 20, the
            // first takes 200, the second max(50, 100 / 2) = 50 and the third the last 50. The
            // other way round the cells would take 100, 100 and 200, which is 100 too much.
            std::ranges::stable_sort(sharing, std::greater(), [&](size_t i) { return widths[i]; });
        }
        // Dividing the rest anew for each cell hands out the remainder too: 100 among three gives
        // 33, 33 and 34. Widths start at 0, so a cell that is alone here never gets a negative
        // one.
        for (int32_t count = int32_t(sharing.size()); const size_t i : sharing)
            rest -= widths[i] = std::max(widths[i], rest / count--);
        return widths;
    }

private:
    int32_t GetSpaceAroundCells(const Row& row) const
    {
        // There is one space fewer than cells, and none without cells: three cells with a space of
        // 8 and a padding of 4 have 2 * 4 + 2 * 8 = 24 around them.
        return 2 * GetSpace(row.padding) + GetSpace(row.cellSpace) * std::max(int32_t(row.cells.size()) - 1, 0);
    }

    int32_t GetMinimalWidth(const Cell& cell) const
    {
        int32_t width = 0;
        for (const Block& block : cell.blocks) {
            const uint8_t flags = GetTextFlags(block) | (cell.isAutoSized ? ZText_SingleLine : 0);
            const int32_t text = ItemSource(block.items, *this, Unlimited).MeasureWidth(flags);
            // The limit applies before the indent is added: unscaled, a text of 900 in a list
            // counts as 600 + 16 = 616.
            width = std::max(width, std::min(text, style.ScaleX(MaxMinimalWidth)) + GetIndent(block));
        }
        return width + 2 * GetSpace(cell.padding);
    }

    const bool m_isOneLine;
};

class Painter {
public:
    Painter(ZDrawer& drawer, const Ruler& ruler, std::optional<ZColor> color, uint8_t alpha)
        : m_drawer(drawer)
        , m_ruler(ruler)
        , m_style(ruler.style)
        , m_color(color ? *color : m_style.GetStdColor(ZStdColor::Text))
        , m_alpha(alpha)
    {
    }

    void Paint(const Row& row, const ZRect& rect)
    {
        // Percentages count here, as they do where ZRichText::Paint measures the rows with an
        // area, so these are the widths that the row heights were worked out for.
        const std::vector<int32_t> widths = m_ruler.ShareWidth(row, rect.Width(), true);
        const int32_t padding = m_ruler.GetSpace(row.padding);
        int32_t left = rect.left + padding;
        for (size_t i = 0; i < widths.size(); ++i) {
            // Right and bottom edges are inclusive: a cell of width 100 at 10 ends at 109.
            Paint(row.cells[i], {left, rect.top + padding, left + widths[i] - 1, rect.bottom - padding});
            left += widths[i] + m_ruler.GetSpace(row.cellSpace);
        }
    }

private:
    ZColor GetColor(const ZRichTextFormat& format) const
    {
        ZColor color = format.color ? m_style.GetStdColor(*format.color) : m_color;
        color.alpha = MultiplyAlpha(MultiplyAlpha(color.alpha, format.alpha), m_alpha);
        return color;
    }

    void Paint(const Cell& cell, const ZRect& rect)
    {
        const int32_t padding = m_ruler.GetSpace(cell.padding);
        const int32_t width = rect.Width() - 2 * padding;
        if (width <= 0)
            return;
        int32_t top = rect.top + padding;
        if (cell.alignment != Cell::Alignment::Top) {
            // Measure takes the width with the padding, unlike the one above. With a height of 100
            // and content of 60, free is 40, and the content starts 20 lower if centred or 40
            // lower at the bottom.
            const int32_t free = rect.Height() - m_ruler.Measure(cell, rect.Width()).height;
            top += cell.alignment == Cell::Alignment::Center ? free / 2 : free;
        }
        const ZRect clip = m_drawer.GetClipRect();
        for (const Block& block : cell.blocks) {
            if (top > clip.bottom)
                return;
            // Blocks above the clip are measured as well, since their heights decide where the
            // next ones stand.
            const ZRect area
                = ZRect::OfSize(width, m_ruler.Measure(block, width).height) + ZPoint{rect.left + padding, top};
            if (area.bottom >= clip.top)
                Paint(block, area);
            top = area.bottom + 1;
        }
    }

    void Paint(const Block& block, ZRect rect)
    {
        if (block.kind == Block::Kind::Rule) {
            const int32_t thickness = std::max(m_style.ScaleY(1), 1);
            rect.top += (rect.Height() - thickness) / 2;
            rect.bottom = rect.top + thickness - 1;
            // A rule with a colour of its own is painted at full strength; one without takes the
            // text colour and is made faint.
            const uint8_t alpha = block.format.color ? 255 : RuleAlpha;
            m_drawer.FillRectangle(rect, GetColor({.color = block.format.color, .alpha = alpha}), Blend);
            return;
        }
        // Filled before the padding and the indent are taken off, so the band covers both.
        if (block.isBand)
            m_drawer.FillRectangle(rect, GetColor({.color = ZStdColor::Shape, .alpha = BandAlpha}), Blend);
        rect.top += m_ruler.GetBandPadding(block);
        const int32_t indent = m_ruler.GetIndent(block);
        if (block.hasBullet) {
            const Item bullet = {Item::Kind::Character, u'•', block.format};
            PaintItems({&bullet, 1}, {rect.left, rect.top, rect.left + indent - 1, rect.bottom}, ZText_HCenter);
        }
        rect.left += indent;
        const uint8_t flags = m_ruler.GetTextFlags(block);
        // Only text that may not wrap is shortened. The shortened items are a temporary that lives
        // until PaintItems returns, which is as long as its source refers to them.
        if ((flags & ZText_SingleLine)
            && ItemSource(block.items, m_ruler, rect.Width()).MeasureWidth(flags) > rect.Width())
            PaintItems(WithoutMiddle(block.items, rect.Width()), rect, flags);
        else
            PaintItems(block.items, rect, flags);
    }

    // As much of both ends as fits into the width, with an ellipsis between them.
    std::vector<Item> WithoutMiddle(std::span<const Item> items, int32_t width) const
    {
        if (items.empty())
            return {};
        const Item ellipsis = {Item::Kind::Character, u'…', items[items.size() / 2].format};
        // If not even the ellipsis fits, room is negative and the ellipsis is all that is kept.
        const int32_t room = width - m_ruler.GetSize(ellipsis).width;
        size_t headEnd = 0, tailStart = items.size();
        for (int32_t headWidth = 0, tailWidth = 0; headEnd < tailStart;) {
            // The shorter side gets the next item, so both ends grow evenly. With a width of 60
            // and 10 for each item and the ellipsis, room is 50: three items stay in front and two
            // at the end, which with the ellipsis makes 60.
            const bool isHead = headWidth <= tailWidth;
            (isHead ? headWidth : tailWidth) += m_ruler.GetSize(items[isHead ? headEnd : tailStart - 1]).width;
            if (headWidth + tailWidth > room)
                break;
            isHead ? ++headEnd : --tailStart;
        }
        std::vector<Item> kept(items.begin(), items.begin() + ptrdiff_t(headEnd));
        kept.push_back(ellipsis);
        kept.insert(kept.end(), items.begin() + ptrdiff_t(tailStart), items.end());
        return kept;
    }

    void PaintItems(std::span<const Item> items, const ZRect& rect, uint8_t flags)
    {
        const ZRect clip = m_drawer.GetClipRect();
        ItemSource source(items, m_ruler, rect.Width());
        ZTextLayout layout(rect, source, flags);
        // Ending at the first glyph below the clip relies on lines being placed from top to
        // bottom.
        for (ZLayoutItem placed; layout.NextGlyph(placed) && placed.cell.top <= clip.bottom;) {
            if (placed.cell.bottom < clip.top)
                continue;
            // Has to be asked for before the next call of NextGlyph, which moves the source on.
            const Item& item = source.GetLastItem();
            if (placed.isObject) {
                PaintObject(item, placed.cell);
            } else if (placed.mask) {
                // Beside a taller picture the text stands in the middle.
                const ZPoint offset = {0, (placed.cell.Height() - placed.fontHeight) / 2};
                m_drawer.AlphaMask(placed.GetMaskRect() + offset, *placed.mask, {}, GetColor(item.format), Blend);
            }
        }
    }

    void PaintObject(const Item& item, const ZRect& cell)
    {
        const ZSize size = m_ruler.GetSize(item, cell.Width());
        const auto whole = [](const ZImage& image) { return ZRect::OfSize(image.GetWidth(), image.GetHeight()); };
        if (item.kind == Item::Kind::Icon) {
            const ZAlphaMask& icon = m_style.GetStdIcon(ZStdIcon(item.value));
            m_drawer.BlitMaskFitted(cell, icon, whole(icon), 0, GetColor(item.format), Blend, size);
        } else if (const ZBitmap* picture = m_ruler.GetPicture(item)) {
            // Only the alpha of this colour is used. Naming a style colour keeps the alpha of the
            // caller's text colour out of pictures, while those of the item and of the whole
            // painting still count.
            const uint8_t opacity = GetColor({.color = ZStdColor::Shape, .alpha = item.format.alpha}).alpha;
            m_drawer.BlitFitted(cell, *picture, whole(*picture), 0, opacity, Blend, size);
        }
    }

    static constexpr ZBlendMode Blend = ZBlendMode::AlphaBlend;

    ZDrawer& m_drawer;
    const Ruler& m_ruler;
    ZDrawerStyle& m_style;
    const ZColor m_color;
    const uint8_t m_alpha;
};

// The answer to the last question.
template <class Question, class Answer> class LastAnswer {
public:
    // Computes only if the question differs from the last one. The reference holds that answer
    // until a different question is asked. The question is stored after the answer, so an
    // exception in compute leaves the old pair as it was.
    const Answer& Get(const Question& question, auto compute)
    {
        if (m_question != question) {
            m_answer = compute();
            m_question = question;
        }
        return m_answer;
    }

private:
    std::optional<Question> m_question;
    Answer m_answer{};
};

ZSize MeasureRows(const Ruler& ruler, std::span<const Row> rows, int32_t width)
{
    int32_t widest = 0;
    int64_t height = 0;
    for (const Row& row : rows) {
        const ZSize size = ruler.Measure(row, width);
        widest = std::max(widest, size.width);
        height += size.height;
    }
    return {widest, ZClampCoordinate(height)};
}

}

struct ZRichText::Measures {
    // All that sizes depend on.
    struct Conditions {
        bool operator==(const Conditions&) const = default;

        // The address alone doesn't tell whether the font behind it has changed, hence the two
        // values after it.
        const ZFont* font;
        int32_t lineHeight;
        bool isUpperCase;
        // What 4096 pixels become in the style, a length at which small differences in scale show:
        // 1.25 gives 5120.
        int32_t scale;
    };

    Conditions conditions;
    std::optional<int32_t> minimalWidth;
    std::optional<ZSize> naturalSize;
    LastAnswer<int32_t, ZSize> sizeForWidth;
    LastAnswer<int32_t, int32_t> widthForHeight;
    // Asked with the whole area, because a row height can be a percentage of the area's height.
    LastAnswer<ZSize, std::vector<int32_t>> paintedRowHeights;
};

// The rows, and what is known of their sizes under one style and font.
class ZRichText::Layout {
public:
    Layout(const ZRichText& text, ZDrawerStyle& style, ZStdFont font)
        : ruler(style, font, text.m_images, text.m_isOneLine)
        , rows(text.m_rows ? std::span(*text.m_rows) : std::span<const Row>())
        , known(GetMeasures(text, {&ruler.font, ruler.font.GetLineHeight(), ruler.font.upperCase, style.ScaleX(4096)}))
    {
    }

    ZSize GetNaturalSize()
    {
        if (!known.naturalSize)
            known.naturalSize = MeasureRows(ruler, rows, Unlimited);
        return *known.naturalSize;
    }

    int32_t GetMinimalWidth()
    {
        if (!known.minimalWidth) {
            int32_t width = 0;
            for (const Row& row : rows)
                width = std::max(width, ruler.GetMinimalWidth(row));
            known.minimalWidth = width;
        }
        return *known.minimalWidth;
    }

    // Has to be declared before known, whose initializer already reads the font from it.
    const Ruler ruler;
    const std::span<const Row> rows;
    Measures& known;

private:
    static Measures& GetMeasures(const ZRichText& text, const Measures::Conditions& conditions)
    {
        // A new object replaces the old one instead of changing it, so any other holder of the old
        // one keeps matching sizes.
        if (!text.m_measures || text.m_measures->conditions != conditions)
            text.m_measures = std::make_shared<Measures>(Measures{conditions});
        return *text.m_measures;
    }
};

void ZRichText::SetMarkup(const ZString& markup)
{
    m_rows = std::make_shared<const std::vector<Row>>(ReadMarkup(markup));
    // The kept sizes are compared only by font and scale, so each setter has to drop them itself.
    m_measures = nullptr;
}

void ZRichText::SetImage(int32_t number, std::shared_ptr<const ZBitmap> image)
{
    m_images[number] = std::move(image);
    m_measures = nullptr;
}

void ZRichText::SetOneLine(bool isOneLine)
{
    m_isOneLine = isOneLine;
    m_measures = nullptr;
}

ZString ZRichText::GetPlainText() const
{
    ZString text;
    if (!m_rows)
        return text;
    for (const Row& row : *m_rows)
        for (const Cell& cell : row.cells)
            for (const Block& block : cell.blocks) {
                // Rules and gaps have no characters but still begin a line, so "a", a gap and "b"
                // leave an empty line between the letters. Nothing is put before the first text.
                if (!text.IsEmpty())
                    text += u'\n';
                for (const Item& item : block.items)
                    if (item.kind == Item::Kind::Character)
                        text += char16_t(item.value);
            }
    return text;
}

int32_t ZRichText::GetMinimalWidth(ZDrawerStyle& style, ZStdFont font) const
{
    return Layout(*this, style, font).GetMinimalWidth();
}

int32_t ZRichText::GetNaturalHeight(ZDrawerStyle& style, ZStdFont font) const
{
    return Layout(*this, style, font).GetNaturalSize().height;
}

int32_t ZRichText::MeasureHeight(ZDrawerStyle& style, ZStdFont font, int32_t width, int32_t* widest) const
{
    Layout layout(*this, style, font);
    // Clamped before the lookup, so that negative widths share the answer for 0.
    width = std::clamp(width, 0, Unlimited);
    const ZSize size
        = layout.known.sizeForWidth.Get(width, [&] { return MeasureRows(layout.ruler, layout.rows, width); });
    if (widest)
        *widest = size.width;
    return size.height;
}

int32_t ZRichText::MeasureWidthForHeight(ZDrawerStyle& style, ZStdFont font, int32_t maxHeight) const
{
    Layout layout(*this, style, font);
    return layout.known.widthForHeight.Get(maxHeight, [&] {
        // Halves the range between a width that is too narrow and one that is accepted. The lower
        // end starts one below the minimal width, so that this can be the result itself. From 100
        // to 164, tooNarrow starts at 99 and the first width tried is 99 + 65 / 2 = 131. The
        // natural width is not tested, so it is the result if none of the widths tried fits.
        int32_t tooNarrow = layout.GetMinimalWidth() - 1;
        int32_t width = layout.GetNaturalSize().width;
        while (width - tooNarrow > 1) {
            const int32_t middle = tooNarrow + (width - tooNarrow) / 2;
            (MeasureRows(layout.ruler, layout.rows, middle).height > maxHeight ? tooNarrow : width) = middle;
        }
        return width;
    });
}

void ZRichText::Paint(
    ZDrawer& drawer, const ZRect& rect, ZStdFont font, std::optional<ZColor> color, uint8_t alpha) const
{
    if (!drawer.GetStyle() || rect.IsEmpty())
        return;
    const ZClipScope clipScope(drawer, rect);
    if (clipScope.IsEmpty())
        return;
    Layout layout(*this, *drawer.GetStyle(), font);
    const ZSize area = {std::min(rect.Width(), Unlimited), rect.Height()};
    // The heights depend on neither the position nor the clip, so scrolling doesn't measure the
    // rows again.
    const std::vector<int32_t>& heights = layout.known.paintedRowHeights.Get(area, [&] {
        std::vector<int32_t> measured;
        for (const Row& row : layout.rows)
            measured.push_back(layout.ruler.Measure(row, area.width, area).height);
        return measured;
    });

    Painter painter(drawer, layout.ruler, color, alpha);
    const ZRect clip = drawer.GetClipRect();
    // Added up in 64 bits and cast back only for rows that start no lower than the clip's bottom,
    // where it fits. A row 20 high at 0 covers 0 to 19, so a clip that begins at 20 skips it.
    int64_t top = rect.top;
    for (size_t i = 0; i < heights.size() && top <= clip.bottom; top += heights[i++])
        if (top + heights[i] > clip.top)
            painter.Paint(layout.rows[i], ZRect::OfSize(area.width, heights[i]) + ZPoint{rect.left, int32_t(top)});
}
