/*
 * Checks line breaking, alignment, justification, objects, measuring and drawing of text layouts.
 * The fixture loads a monospaced font and takes its character width and line height as units, so
 * that expectations can be given in characters and lines instead of pixels. TestSource feeds the
 * layout and remembers what was read last, from which Lines rebuilds the drawn text as a string.
 * The remaining tests look at cells, mask positions and totals directly.
 */
#include "gui/draw/text/text_layout.h"
#include "gui/draw/text/testing/test_fonts.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <optional>

namespace {

// A text in which "#" stands for an object. Remembers the item that was read last.
class TestSource : public ZTextSource {
public:
    TestSource(ZString text, const ZFont& font, ZSize objectSize = {})
        : m_text(std::move(text))
        , m_font(font)
        , m_objectSize(objectSize)
    {
    }

    bool IsEnd() const override { return m_position >= m_text.Length(); }
    bool IsCharacter() const override { return m_text[m_position] != '#'; }
    const ZFont& GetCharacter(char16_t& character) override
    {
        // The layout reads an item just before handing it out, so after NextGlyph this is the
        // character that the item stands for. Skipped control characters are overwritten by the
        // next one read.
        character = last = m_text[m_position++];
        return m_font;
    }
    ZSize GetObjectSize() override
    {
        last = m_text[m_position++];
        return m_objectSize;
    }
    void Seek(int32_t index) override { m_position = index; }

    char16_t last = 0;

private:
    ZString m_text;
    const ZFont& m_font;
    ZSize m_objectSize;
    int32_t m_position = 0;
};

class TextLayout : public testing::Test {
protected:
    TextLayout()
    {
        LoadFont(font, MonospacedFont, 13);
        // Holds for any letter only because the font is monospaced; with another font the widths
        // in the tables below would be wrong.
        unit = font.GetTextWidth(u"a");
        height = font.GetLineHeight();
    }

    // What is drawn, with "|" between the lines.
    std::string Lines(const char16_t* text, int32_t width, int32_t lines, uint8_t flags, ZSize objectSize = {})
    {
        TestSource source(text, font, objectSize);
        // The bottom edge is inclusive, so a line that would begin at exactly lines * height is
        // already outside.
        ZTextLayout layout(ZRect::OfSize(width, lines * height), source, flags);
        ZString result;
        std::optional<int32_t> top;
        for (ZLayoutItem item; layout.NextGlyph(item); top = item.cell.top) {
            // A new line shows by its different top. An empty line hands out no item and leaves no
            // mark, which is why "a\r\n\nb\n" reads "a|b" although it has 3 lines.
            if (top && *top != item.cell.top)
                result += u'|';
            result += source.last;
        }
        return result.ToUtf8();
    }

    ZFont font;
    int32_t unit;
    int32_t height;
};

}

TEST_F(TextLayout, BreaksLines)
{
    // Widths in characters, heights in lines.
    struct {
        const char16_t* text;
        int32_t width, lines;
        uint8_t flags;
        const char* expected;
        int32_t expectedLines;
    } cases[] = {
        {u"", 9, 9, 0, "", 0},
        {u"abc def", 9, 9, 0, "abc def", 1},
        {u"abc def", 5, 9, 0, "abc|def", 2},
        {u"abc def", 3, 9, 0, "abc|def", 2},
        {u"abc  def", 4, 9, 0, "abc |def", 2},
        {u"abcdefgh", 3, 9, 0, "abc|def|gh", 3},
        {u"a\nb", 9, 9, 0, "a|b", 2},
        {u"a\r\n\nb\n", 9, 9, 0, "a|b", 3},
        {u"ab\ncd", 1, 9, ZText_SingleLine, "ab", 1},
        {u"ab  ", 1, 9, ZText_SingleLine, "ab ", 1},
        {u"abc", 0, 9, 0, "", 0},
        // What begins below the rectangle is left out.
        {u"a b c d e", 1, 2, 0, "a|b", 5},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(ZString(c.text).ToUtf8() + " in " + std::to_string(c.width));
        EXPECT_EQ(Lines(c.text, c.width * unit, c.lines, c.flags), c.expected);
        TestSource source(c.text, font);
        // One pixel of height is enough here, because the constructor counts the lines without
        // regard to the bottom edge.
        EXPECT_EQ(ZTextLayout(ZRect::OfSize(c.width * unit, 1), source, c.flags).GetLineCount(), c.expectedLines);
    }
}

TEST_F(TextLayout, AlignsTheText)
{
    constexpr int32_t Width = 100, Height = 60;
    // What "ab" leaves free in a line; the longer text at the end of the table has its own
    // formula.
    const int32_t free = Width - 2 * unit;
    struct {
        const char16_t* text;
        uint8_t flags;
        // The expected top left corner of the first cell, relative to the rectangle's.
        int32_t x, y;
    } cases[] = {
        {u"ab", 0, 0, 0},
        {u"ab", ZText_HCenter, (free + 1) / 2, 0},
        {u"ab", ZText_Right, free, 0},
        {u"ab", ZText_Justify, 0, 0},
        {u"ab", ZText_Bottom, 0, Height - height},
        {u"ab", ZText_VCenter, 0, (Height - height) / 2},
        {u"ab", ZText_VCenter | ZText_Bottom, 0, (Height - height) / 2},
        {u"a\nb\nc\nd\ne\nf", ZText_VCenter, 0, 0},
        {u"a\nb\nc\nd\ne\nf", ZText_Bottom, 0, 0},
        // Wider than its place: both ends are cut.
        {u"abcdefghijklmnopqrst", ZText_SingleLine | ZText_HCenter, (Width - 20 * unit + 1) >> 1, 0},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(ZString(c.text).ToUtf8() + " " + std::to_string(c.flags));
        ZStringTextSource source(c.text, font);
        // Starts away from the origin, at 10 and 20, so that a forgotten offset shows. The edges
        // are inclusive: 10 to 109 and 20 to 79.
        ZTextLayout layout({10, 20, 10 + Width - 1, 20 + Height - 1}, source, c.flags);
        ZLayoutItem item;
        ASSERT_TRUE(layout.NextGlyph(item));
        EXPECT_EQ(item.cell, (ZRect{10 + c.x, 20 + c.y, 10 + c.x + unit - 1, 20 + c.y + height - 1}));
        const ZGlyph& glyph = font.GetGlyph('a');
        // Compares addresses: the layout hands out the font's own mask, not a copy.
        EXPECT_EQ(item.mask, &glyph.mask);
        EXPECT_EQ(item.maskPosition, (ZPoint{10 + c.x + glyph.left, 20 + c.y + font.GetAscent() - glyph.top}));
    }
}

TEST_F(TextLayout, JustifiedLinesEndAtTheRightEdge)
{
    // The first line holds "ab cd ef", 8 characters, with 5 pixels to spare. Its 8 gaps get 5 / 8
    // = 0 each, so the two spaces take 2 and 3 pixels.
    const int32_t width = 8 * unit + 5;
    TestSource source("ab cd ef gh ij\nkl", font);
    ZTextLayout layout(ZRect::OfSize(width, 9 * height), source, ZText_Justify);
    std::vector<int32_t> ends;
    for (ZLayoutItem item; layout.NextGlyph(item);) {
        // Grows by one when a line begins, and each further item overwrites the last entry,
        // leaving the right end of the line's last item. The other two lines end a paragraph and
        // keep their natural widths of 5 and 2 characters.
        ends.resize(size_t(item.cell.top / height) + 1);
        ends.back() = item.cell.right + 1;
    }
    EXPECT_EQ(ends, (std::vector<int32_t>{width, 5 * unit, 2 * unit}));
}

TEST_F(TextLayout, PlacesObjects)
{
    const ZSize icon = {2 * unit, 3 * height};
    // The object fills the line exactly, 2 + 2 characters of 4. After "abc" it would need 5, and
    // without a blank to break at, the line ends right before it.
    EXPECT_EQ(Lines(u"ab#cd", 4 * unit, 99, 0, icon), "ab#|cd");
    EXPECT_EQ(Lines(u"abc#d", 4 * unit, 99, 0, icon), "abc|#d");

    // Text stands on the line's top, an object alone on its bottom; one that is too wide is as wide as the rectangle.
    TestSource source("#", font, icon);
    ZTextLayout layout(ZRect::OfSize(unit, 99), source, 0);
    ZLayoutItem item;
    ASSERT_TRUE(layout.NextGlyph(item));
    EXPECT_TRUE(item.isObject);
    EXPECT_EQ(item.cell, ZRect::OfSize(unit, icon.height));
    EXPECT_FALSE(layout.NextGlyph(item));
    EXPECT_EQ(layout.GetTotalHeight(), icon.height);
}

TEST_F(TextLayout, Measures)
{
    ZStringTextSource source("abc defgh ij", font);
    int32_t widest = 0;
    // Wraps to "abc", "defgh" and "ij"; "defgh" is the widest.
    EXPECT_EQ(source.MeasureHeight(6 * unit, &widest), 3 * height);
    EXPECT_EQ(widest, 5 * unit);
    // The source refers to this font, so the change shows in the next measurement. Three lines
    // have two distances between them, hence 8 more pixels.
    font.verticalSpace = 4;
    EXPECT_EQ(source.MeasureHeight(6 * unit), 3 * height + 8);
    font.verticalSpace = 0;
    EXPECT_EQ(source.MeasureWidth(0), 5 * unit);
    EXPECT_EQ(source.MeasureWidth(ZText_SingleLine), 12 * unit);
    EXPECT_EQ(font.MeasureText("abc\nde"), (ZSize{3 * unit, 2 * height}));
    EXPECT_EQ(font.MeasureText(""), ZSize());

    struct {
        // One line needs all 12 characters. Two lines break as "abc" and "defgh ij", which needs
        // 8. No width reaches a height of 0, so the unwrapped width comes back.
        int32_t maxHeight, expected;
    } cases[] = {{height, 12 * unit}, {2 * height, 8 * unit}, {0, 12 * unit}};
    for (auto& c : cases)
        EXPECT_EQ(source.MeasureWidthForHeight(c.maxHeight, 0), c.expected) << c.maxHeight;
}

TEST_F(TextLayout, TheMiddleOfAHugeRectangleIsWhereItIs)
{
    ZStringTextSource source("ab", font);
    // The rectangle is 3'000'000'000 wide, more than 32 bits hold. Its middle is at 500'000'000,
    // and half of "ab" is one character.
    ZTextLayout layout({-1'000'000'000, 0, 2'000'000'000 - 1, 99}, source, ZText_HCenter);
    ZLayoutItem item;
    ASSERT_TRUE(layout.NextGlyph(item));
    EXPECT_EQ(item.cell.left, 500'000'000 - unit);
}

TEST_F(TextLayout, SumsStayAtTheEndOfTheNumbers)
{
    // With such distances the sums of widths and heights leave the range of 32 bits, and the
    // results must stop at INT32_MAX rather than turn negative.
    font.spacing = font.verticalSpace = INT32_MAX;
    const std::u16string word(200, u'a');
    ZStringTextSource source(ZString(word) + "\nb\nc", font);
    EXPECT_EQ(font.GetTextWidth(word), INT32_MAX);
    EXPECT_EQ(source.MeasureWidth(0), INT32_MAX);
    EXPECT_EQ(source.MeasureWidth(ZText_SingleLine), INT32_MAX);
    EXPECT_EQ(source.MeasureHeight(INT32_MAX), INT32_MAX);
}

TEST_F(TextLayout, GlyphsAddUpInAMask)
{
    // The second letter lies on the first.
    font.spacing = -font.GetGlyph('o').advance;
    // Draws into a mask of a single character cell, where the letters lie on top of each other.
    const auto draw = [&](const char* text, uint8_t level) {
        ZAlphaMask mask(unit, height);
        mask.DrawText(ZRect::OfSize(unit, height), text, font, 0, level);
        return mask;
    };
    const ZAlphaMask one = draw("o", 127), two = draw("oo", 127), full = draw("o", 255), more = draw("oo", 255);
    int32_t darkest = 0;
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < unit; ++x) {
            // At level 127 two layers reach at most 254, so doubling is exact. At 255 the sum has
            // to stop at 255.
            EXPECT_EQ(two.GetRow(y)[x], 2 * one.GetRow(y)[x]);
            EXPECT_EQ(more.GetRow(y)[x], std::min(2 * full.GetRow(y)[x], 255));
            darkest = std::max<int32_t>(darkest, full.GetRow(y)[x]);
        }
    // Empty masks would pass the comparisons above too; this makes sure that something was drawn.
    EXPECT_GT(darkest, 200);
}
