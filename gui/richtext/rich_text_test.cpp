/*
 * Checks styled text at three levels. Markup goes through ReadMarkup and is compared as a compact
 * outline string, so parsing is tested without fonts or pixels. Measuring is compared with widths
 * and line heights taken from the same fonts that the text uses. Painting goes into a white bitmap
 * whose changed pixels are then searched for their bounds. The painting tests depend on TestStyle
 * giving solid pictures and dark or red colours, since a pixel that comes out white counts as
 * unpainted.
 */
#include "gui/richtext/rich_text.h"
#include "foundation/text/entities.h"
#include "gui/draw/text/default_fonts.h"
#include "gui/raster/drawer_to_bitmap.h"
#include "gui/richtext/markup.h"
#include <gtest/gtest.h>
#include <random>

namespace {

constexpr ZColor Paper = ZColor::Rgb(255, 255, 255);
constexpr ZStdFont Normal = ZStdFont::Normal;

// A style that needs no window: default fonts at a chosen scale, with one solid icon and one solid
// bitmap for whatever picture is asked for.
class TestStyle : public ZDrawerStyle {
public:
    TestStyle()
    {
        SetScale(1);
        // Filled completely, so that the painted bounds of an icon are its full 16 by 16 pixels
        // rather than those of some drawing inside it.
        m_icon.Fill(255);
        m_bitmap.Fill(ZColor::Rgb(0, 0, 0));
    }
    void SetScale(int32_t scale)
    {
        m_scale = scale;
        for (size_t i = 0; i < std::size(m_fonts); ++i)
            LoadDefaultFont(m_fonts[i], ZStdFont(i), scale);
    }

    const ZAlphaMask& GetStdIcon(ZStdIcon) override { return m_icon; }
    const ZBitmap& GetStdBitmap(ZStdBitmap) override { return m_bitmap; }
    // A value below Normal would index before the array, so it is raised to Normal.
    ZFont& GetStdFont(ZStdFont font) override { return m_fonts[size_t(std::max(font, Normal))]; }
    // Red alone differs from black, which lets a test recognise one coloured letter by its red
    // channel.
    ZColor GetStdColor(ZStdColor color) override { return ZColor::Rgb(color == ZStdColor::Red ? 255 : 0, 0, 0); }
    ZColor AdjustColor(ZColor color) override { return color; }
    int32_t GetStdMetric(ZStdMetric metric) override { return GetDefaultMetric(metric); }
    int32_t ScaleX(int32_t length) override { return length * m_scale; }
    int32_t ScaleY(int32_t length) override { return length * m_scale; }
    uint8_t GetDrawFlags() override { return ZDraw_Enabled; }
    void SetDrawFlags(uint8_t) override { }

private:
    int32_t m_scale = 1;
    ZFont m_fonts[8];
    ZAlphaMask m_icon{16, 16};
    ZBitmap m_bitmap{32, 32};
};

// Rows end with "/", cells with "|", blocks within a cell with ";". A format stands in braces where it changes.
std::string Outline(const ZString& markup)
{
    std::string out;
    for (const ZRichTextRow& row : ReadMarkup(markup)) {
        for (const ZRichTextCell& cell : row.cells) {
            for (const ZRichTextBlock& block : cell.blocks) {
                // The enumerator's value picks the word here and in the arrays below, so they must
                // follow the order of the enums.
                out += std::array{"", "RULE", "GAP"}[size_t(block.kind)];
                out += std::array{"", "C:", "R:"}[size_t(block.alignment)];
                out += std::string(block.isSingleLine ? "1:" : "") + (block.isBand ? "BAND:" : "")
                    + (block.hasBullet ? "*" : "");
                // Starts anew for each block as the default format, so a block that begins in
                // another format names it even if the block before ended in the same one.
                std::string last = "{}";
                for (const ZRichTextItem& item : block.items) {
                    const auto& [font, color, alpha] = item.format;
                    const std::string format = std::string("{") + (font ? ZStdFontNames[int32_t(*font)] : "")
                        + (color ? ZStdColorNames[int32_t(*color)] : "") + (alpha < 255 ? std::to_string(alpha) : "")
                        + "}";
                    // Remembers the new format and compares the one before it, so braces appear at
                    // changes only.
                    if (std::exchange(last, format) != format)
                        out += format;
                    if (item.kind == ZRichTextItem::Kind::Character)
                        out += char(item.value);
                    else
                        out += std::array{"", "@icon", "@bitmap", "@image", "@spacer"}[size_t(item.kind)]
                            + std::to_string(item.value);
                }
                // Elements are compared by address, because an equal block earlier in the cell
                // must still get its separator.
                out += &block == &cell.blocks.back() ? "" : ";";
            }
            out += &cell == &row.cells.back() ? "" : "|";
        }
        out += "/";
    }
    return out;
}

class RichText : public testing::Test {
protected:
    // What was painted over, when the text goes into the rectangle.
    ZRect PaintedArea(const ZRichText& text, const ZRect& rect)
    {
        picture.Fill(Paper);
        ZDrawerToZBitmap drawer(&picture, &style);
        text.Paint(drawer, rect, Normal);
        // Starts inside out, so that it stays empty if nothing was painted. Rows are visited
        // downwards, so the last row with a hit is the bottom.
        ZRect area = {INT32_MAX, INT32_MAX, -1, -1};
        for (int32_t y = 0; y < picture.GetHeight(); ++y)
            for (int32_t x = 0; x < picture.GetWidth(); ++x)
                if (picture.GetPixel(x, y) != Paper)
                    area = {std::min(area.left, x), std::min(area.top, y), std::max(area.right, x), y};
        return area;
    }
    int32_t WidthOf(const ZString& text) { return style.GetStdFont(Normal).GetTextWidth(text); }

    TestStyle style;
    // Initialised from the style, which therefore has to be declared before it. It keeps the
    // height at scale 1 even after SetScale.
    const int32_t line = style.GetStdFont(Normal).GetLineHeight();
    ZBitmap picture{220, 100};
};

}

TEST(Markup, BecomesRowsAndItems)
{
    // An end tag closes its own tag even out of order: after "a<i>b</b>c" the text is still
    // italic, and "</i>" then returns to the default, not to bold. Alpha values 120 and 128 both
    // come out as 170.
    const std::pair<ZString, const char*> cases[] = {
        {"", ""},
        {"a < b > c <1> <x <unknown k=1>d</unknown> & e<b", "a < b > c <1> <x d & e<b/"},
        {"a\r\nb\tc\n\nd", "a/b c//d/"},
        {EscapeXmlText("<b>&amp;"), "<b>&amp;/"},
        {"<p>a<P/><p>b</p>c<p>", "a//bc/"},
        {"a<p><s/><left>b<hline>c", "a/GAP/b/RULE/c/"},
        {"<b>a<i>b</b>c</i>d</i>", "{bold}a{italic}bc{}d/"},
        {"<b color='blue'>a<alpha value=120>b<img icon=search color=red><img icon=downthick><img bitmap=no/>",
            "{boldblue}a{boldblue170}b{boldred170}@icon121{boldblue170}@bitmap1/"},
        {"<li>a</li><li>b\nc</li>d", "*a/*b/c/d/"},
        {"<center>a<p>b</center>c<right>d", "C:a/C:b/c/R:d/"},
        {"<center><l1>Quoin</l1><spacer><spacer><i>new</i>", "C:{large1}Quoin{}@spacer0@spacer0{italic}new/"},
        {"<b>Corrupt<b><p><p singleline=1>path<p><cred>No</cred>.</b>", "{bold}Corrupt//1:path/{red}No{}./"},
        {"<center invert=1 singleline=1><l2>Use</l2></center><tr><td><left>a<li>b</li></td></tr>c",
            "C:1:BAND:{large2}Use/a;*b/c/"},
        {"<tr height=100%><td valign=center width=24><img number=0><td valign=fill>Title", "@image0|Title/"},
        {"<tr padding=0 cellspaces=0 height=100%><td valign=center width=MaxStdIconSizeX fillalpha=50 padding=3>"
         "<center></center></td><td valign=center autosize=1><left><b>Name</b><p><alpha value=128>More</td></tr>x",
            "|{bold}Name;{170}More/x/"},
        {"<i><td><cred>a</td> <td>b<tr>c", "{italicred}a|{italic}b/{italic}c/"},
        {"<tagset name=\"name\"><l1><cred></tagset><tagset name=\"shortcut\"><p><cgreen></tagset>"
         "<name>Ok</name> closes.<shortcut>Enter</shortcut> too",
            "{large1red}Ok{} closes./{green}Enter{} too/"},
        {"<tagset name=x><b></tagset><tagset name=X><x><i><td></tagset><x>a</x>b", "{italic}a{}b/"},
    };
    for (const auto& [markup, outline] : cases)
        EXPECT_EQ(Outline(markup), outline) << markup.ToUtf8();
}

TEST_F(RichText, WrapsAndMeasures)
{
    // The empty paragraph in the middle takes a line too: three lines unwrapped, four once "one
    // three" breaks. A limit of four lines therefore lets the width shrink to the longest word.
    ZRichText text("one three<p><p>two");
    EXPECT_EQ(text.GetPlainText(), "one three\n\ntwo");
    EXPECT_EQ(text.GetMinimalWidth(style, Normal), WidthOf("three"));
    EXPECT_EQ(text.GetNaturalHeight(style, Normal), 3 * line);
    EXPECT_EQ(text.MeasureWidthForHeight(style, Normal, 3 * line), WidthOf("one three"));
    EXPECT_EQ(text.MeasureWidthForHeight(style, Normal, 4 * line), WidthOf("three"));
    int32_t widest = 0;
    EXPECT_EQ(text.MeasureHeight(style, Normal, WidthOf("one three") - 1, &widest), 4 * line);
    EXPECT_EQ(widest, WidthOf("three"));

    // The copy shares its rows with the original, so the original is measured again to show that
    // the mode of one doesn't reach the other.
    ZRichText copy = text;
    copy.SetOneLine(true);
    EXPECT_EQ(copy.GetMinimalWidth(style, Normal), WidthOf("one three"));
    EXPECT_EQ(text.GetMinimalWidth(style, Normal), WidthOf("three"));

    // The style object and font stay the same while the glyphs grow, so sizes remembered from the
    // calls above must not be used again.
    style.SetScale(2);
    EXPECT_EQ(text.GetMinimalWidth(style, Normal), WidthOf("three"));
}

TEST_F(RichText, TallPicturesMakeRoomForTheirLines)
{
    // Two bitmaps of 32 pixels don't fit side by side in 40, so there are two lines, each as tall
    // as its picture: 2 * 32 = 64.
    EXPECT_EQ(ZRichText("<img bitmap=yes> <img bitmap=no>").MeasureHeight(style, Normal, 40), 64);
}

TEST_F(RichText, CellsShareTheRowAndPicturesShrinkToTheirCell)
{
    ZRichText title;
    auto icon = std::make_shared<ZBitmap>(44, 44);
    icon->Fill(ZColor::Rgb(0, 0, 0));
    title.SetImage(0, icon);
    // Picture 0 is 44 pixels wide and shrinks to the cell's 24. Number 7 was never set and must
    // take no room.
    title.SetMarkup("<tr height=100%><td valign=center width=24><img number=0><img number=7><td valign=fill>");
    EXPECT_EQ(title.GetNaturalHeight(style, Normal), 24);
    EXPECT_EQ(title.GetMinimalWidth(style, Normal), 32);
    // The rectangle is 48 high and the picture 24, so centring starts at (48 - 24) / 2 = 12. Edges
    // are inclusive, hence 10 to 33 and 12 to 35.
    EXPECT_EQ(PaintedArea(title, {10, 0, 209, 47}), (ZRect{10, 12, 33, 35}));

    // The first cell takes 25% of 200, which is 50. Two gaps of 10 leave 130, or 65 for each other
    // cell. The third starts at 50 + 10 + 65 + 10 = 135, and its padding of 3 puts the icon at
    // 138.
    const ZRichText thirds("<tr cellspaces=10><td width=25%><td><td padding=3><img icon=ok>");
    EXPECT_EQ(PaintedArea(thirds, {0, 0, 199, 99}), (ZRect{138, 3, 153, 18}));
}

TEST_F(RichText, ASingleLineLosesItsMiddle)
{
    const ZRichText path("<p singleline=1>/" + ZString(std::u16string(300, 'm')) + "<cred>l");
    // A fixed width is expected here, not that of the whole 302 characters.
    EXPECT_EQ(path.GetMinimalWidth(style, Normal), 600);
    const ZRect area = PaintedArea(path, {0, 0, 199, 99});
    EXPECT_LT(area.bottom, line);
    EXPECT_GT(area.right, 180);
    // Red on white keeps the red channel at 255 even where edges are blended, while a black letter
    // would lower it.
    EXPECT_EQ(picture.GetPixel(area.right, line / 2).red, 255) << "the red letter at the end";
}

TEST_F(RichText, HostileMarkupStaysInItsRectangle)
{
    const auto repeated = [](const char* piece, int count) {
        ZString text;
        while (count--)
            text += piece;
        return text;
    };
    // These strain nesting depth, unfinished tags, cell count, sums and tag expansion. The row
    // heights asked for add up to 9,999,990,000, which is beyond 32 bits, and the last one uses a
    // tag with 50,000 attributes 20,000 times.
    std::vector<ZString> markups = {repeated("<b><i>", 100'000), repeated("<", 300'000), repeated("<td>a</td>", 30'000),
        repeated("<tr height=999999 padding=4096>", 10'000),
        "<tagset name=x><x><p " + repeated("a ", 50'000) + "></tagset>" + repeated("<x>a</x>", 20'000)};
    const char* pieces[]
        = {"<", ">", "</", "<p>", "<td", "<tr", " width=", " padding=", " height=", "50%", "9", "\"", "<li>",
            "<center invert=1 singleline=1>", "</center>", "</td>", "</tr>", "<hline>", "<s/>", "word ", "\n", "&amp",
            "<img icon=ok>", "<img bitmap=no>", "<tagset name=x>", "</tagset>", "<x>", "</x>", "<l3>", "<td width=3>"};
    // The fixed seed gives the same markups on each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int i = 0; i < 500; ++i) {
        ZString& markup = markups.emplace_back();
        for (int count = 0; count < 40; ++count)
            markup += pieces[random() % std::size(pieces)];
    }
    for (const ZString& markup : markups) {
        const ZRichText text(markup);
        EXPECT_GE(text.MeasureWidthForHeight(style, Normal, 100), 0);
        // The right edge runs from 0 to 199, so it may lie left of 20 and leave no room at all.
        // The picture is larger than the rectangle on every side, so stray pixels would show.
        const ZRect rect = {20, 20, int32_t(random() % 200), 79};
        const ZRect area = PaintedArea(text, rect);
        EXPECT_TRUE(area.IsEmpty() || area.Intersected(rect) == area) << markup.Left(300).ToUtf8();
    }
}
