/*
 * Tests ZFont through its public methods: measuring, cutting text, made-up styles, odd sizes,
 * damaged files, use by several threads and turned text. The fonts come from the test files or
 * from the program itself, so the results don't hang on what is installed. Many expectations
 * compare two measurements with each other instead of naming pixels, which makes them hold for any
 * font with these properties.
 */
#include "data/stream/memory_stream.h"
#include "gui/draw/text/default_fonts.h"
#include "gui/draw/text/testing/test_fonts.h"
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <random>
#include <thread>

static std::string ReadFile(const ZString& path)
{
    ZFileStream file(path);
    std::string content(size_t(file.GetSize()), '\0');
    file.ReadExactly(content.data(), int64_t(content.size()));
    return content;
}

// Weighs each pixel by its place, so that ink which moves changes the sum: the pixel at (1, 0)
// counts twice, the one at (0, 1) four times. Equal sums are a strong sign of equal masks, though
// no proof.
static int64_t SumOfCoverage(const ZAlphaMask& mask)
{
    int64_t sum = 0;
    for (int32_t y = 0; y < mask.GetHeight(); ++y)
        for (int32_t x = 0; x < mask.GetWidth(); ++x)
            sum += mask.GetRow(y)[x] * (x + 3 * y + 1);
    return sum;
}

TEST(Font, MeasuresWithSpacingAndUpperCase)
{
    ZFont font;
    // A font without a face must be usable and measure nothing.
    EXPECT_EQ(font.GetTextWidth(u"abc"), 0);
    EXPECT_EQ(font.MeasureText("abc"), ZSize());
    LoadFont(font, RobotoFolder + "Roboto-Regular.ttf", 14);
    EXPECT_GT(font.GetAscent(), 9);
    EXPECT_GE(font.GetLineHeight(), font.GetAscent() + font.GetDescent());

    const int32_t width = font.GetTextWidth(u"Привет, κόσμε, world");
    EXPECT_GT(width, 100);
    // The advances are whole pixels here, so 1/64 less costs each of the 20 characters a full
    // pixel: 512 becomes 511, and 511 / 64 is 7 instead of 8.
    font.spacing = -1;
    EXPECT_EQ(font.GetTextWidth(u"Привет, κόσμε, world"), width - 20)
        << "The width of each character is cut to whole pixels.";
    // Leaves -100/64 pixel for the letter. The division cuts towards zero, which makes it -1 and
    // not -2.
    font.spacing = -100 - font.GetGlyph('a').advance;
    EXPECT_EQ(font.GetTextWidth(u"a"), -1);
    font.spacing = 0;

    const int32_t capitals = font.GetTextWidth(u"WATERFALL é");
    EXPECT_NE(font.GetTextWidth(u"waterfall é"), capitals);
    font.upperCase = true;
    // The é is small in both strings, because upper-case mode changes only a to z.
    EXPECT_EQ(font.GetTextWidth(u"waterfall é"), capitals);
    // No such character in the font.
    EXPECT_EQ(font.GetTextWidth(u"日本"), 0);
    EXPECT_TRUE(font.GetGlyph(u'日').mask.IsEmpty());
}

TEST(Font, CutsTextToAWidth)
{
    ZFont font;
    LoadFont(font, MonospacedFont, 13);
    // All letters of this font are equally wide, so the expected widths below can be given as
    // multiples of one.
    const int32_t unit = font.GetTextWidth(u"a");
    // Widths in characters.
    struct {
        const char16_t* text;
        int32_t maxWidth;
        // In "abc def" with room for 3, the space doesn't fit any more, yet FitWords takes it with
        // the line and returns 4, while FitChars stops at 3. In the case with a carriage return,
        // that character is counted but adds no width: 5 characters, 4 wide.
        int32_t words, wordsWidth, chars, charsWidth;
    } cases[] = {
        {u"abc def", 5, 4, 3, 5, 5},
        {u"abc def", 7, 7, 7, 7, 7},
        {u"abcdefg", 4, 4, 4, 4, 4},
        {u"abc def", 3, 4, 3, 3, 3},
        {u"ab\ncd", 9, 3, 2, 2, 2},
        {u"a\tb\rc", 9, 5, 4, 5, 4},
        {u"abc", 0, 0, 0, 0, 0},
        {u"", 9, 0, 0, 0, 0},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(ZString(c.text).ToUtf8() + " in " + std::to_string(c.maxWidth));
        // No valid result, so a call that forgets to write the width is noticed.
        int32_t width = -1;
        // The tab of this font is as wide as its other characters, or has no width at all.
        const int32_t tabs = ZString(c.text).Find(u'\t') < 0 ? 0 : unit - font.GetTextWidth(u"\t");
        // The table counts a tab as one character's width; where the font has no tab, that one is
        // taken off again.
        EXPECT_EQ(font.FitWords(c.text, c.maxWidth * unit, &width), c.words);
        EXPECT_EQ(width, c.wordsWidth * unit - tabs);
        EXPECT_EQ(font.FitChars(c.text, c.maxWidth * unit, &width), c.chars);
        EXPECT_EQ(width, c.charsWidth * unit - tabs);
    }
}

TEST(Font, MissingStylesAreMadeFromTheRegularOne)
{
    ZFont regular, bold, italic, boldItalic, trueBold;
    const ZString path = RobotoFolder + "Roboto-Regular.ttf";
    LoadFont(regular, path, 40);
    LoadFont(bold, path, 40, true);
    LoadFont(italic, path, 40, false, true);
    LoadFont(boldItalic, path, 40, true, true);
    LoadFont(trueBold, RobotoFolder + "Roboto-Bold.ttf", 40, true);
    const auto& upright = regular.GetGlyph('H');
    // Stretching multiplies the advance by 1.25 as well as the outline.
    EXPECT_EQ(bold.GetGlyph('H').advance, upright.advance * 5 / 4);
    // Slanting moves points sideways by their height, and the advance has no height.
    EXPECT_EQ(italic.GetGlyph('H').advance, upright.advance);
    // A quarter of the letter's height.
    EXPECT_NEAR(italic.GetGlyph('H').mask.GetWidth() - upright.mask.GetWidth(), upright.mask.GetHeight() / 4.0, 1);
    EXPECT_GT(boldItalic.GetGlyph('H').mask.GetWidth(), bold.GetGlyph('H').mask.GetWidth());
    ZFont asItIs;
    LoadFont(asItIs, RobotoFolder + "Roboto-Bold.ttf", 40);
    // The file is bold already, so asking for bold must not stretch it once more.
    EXPECT_EQ(trueBold.GetGlyph('H').advance, asItIs.GetGlyph('H').advance);
}

TEST(Font, TakesTheNearestSizeThatWorks)
{
    // The finite sizes and infinity must end in a usable face, however large they are.
    // Not-a-number can't be shrunk to anything that works and has to throw.
    struct {
        double size;
        bool isAccepted;
    } cases[] = {
        {12, true},
        {-12, true},
        {0, true},
        {1e6, true},
        {1e300, true},
        {-1e300, true},
        {std::numeric_limits<double>::infinity(), true},
        {std::nan(""), false},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.size);
        ZFont font;
        if (c.isAccepted) {
            EXPECT_NO_THROW(LoadFont(font, MonospacedFont, c.size));
            EXPECT_GT(font.GetLineHeight(), 0);
        } else {
            EXPECT_THROW(LoadFont(font, MonospacedFont, c.size), ZException);
            EXPECT_FALSE(font.HasFace());
        }
    }
}

TEST(Font, DamagedFilesEndInAClearError)
{
    const std::string whole = ReadFile(RobotoFolder + "Roboto-Regular.ttf");
    const auto load = [](ZFont& font, const std::string& content) {
        ZMemoryStream stream(content.data(), int64_t(content.size()));
        font.LoadFromStream(stream, false, false, 14);
    };
    ZFont font;
    // From nothing at all to a file that begins well: the longer pieces still have the font's
    // header but lack tables that it refers to.
    for (const std::string& content :
        {std::string(), std::string("This is no font."), whole.substr(0, 100), whole.substr(0, 5000)}) {
        SCOPED_TRACE(content.size());
        try {
            load(font, content);
            ADD_FAILURE() << "was accepted";
        } catch (const ZException& exception) {
            EXPECT_TRUE(exception.GetMessage().StartsWith(u"Invalid file contents."))
                << exception.GetMessage().ToUtf8();
            EXPECT_EQ(exception.GetCode(), ZErrorCode::CorruptContent);
        }
        EXPECT_FALSE(font.HasFace());
    }

    // Whatever else is wrong in a file: an exception, or a font that draws something.
    std::mt19937 random(11);
    for (int i = 0; i < 300; ++i) {
        // Eight bytes change in each round, by turns anywhere in the file and within its first 400
        // bytes.
        std::string damaged = whole;
        // The tables' places stand at the beginning; later bytes are their content.
        for (int change = 0; change < 8; ++change)
            damaged[random() % (change % 2 ? 400 : damaged.size())] = char(random());
        try {
            load(font, damaged);
            ZAlphaMask mask;
            // Loading alone reads only part of the file. Drawing brings in the outlines, with
            // letters of three scripts.
            font.RenderTextToAlphaMask(u"Größe Ωμέγα Жук", mask, false);
        } catch (const ZException&) {
        }
    }
}

// Glyphs are rendered when the first thread needs them.
TEST(Font, ThreadsShareAFace)
{
    const ZString text = u"The quick brown fox ΑΒΓΔΕΖΗΘΙΚΛΜ абвгдежзийклмнопрст 0123456789";
    const ZString path = RobotoFolder + "Roboto-Regular.ttf";
    ZFont reference;
    LoadFont(reference, path, 15);
    ZAlphaMask expected;
    reference.RenderTextToAlphaMask(text, expected, true);
    // Without this, empty masks on both sides would pass as equal.
    ASSERT_GT(SumOfCoverage(expected), 0);

    ZFont shared;
    LoadFont(shared, path, 15);
    // Has its full size before the threads start. Each of them writes to its own element, so no
    // lock is needed.
    std::vector<int64_t> sums(4);
    std::vector<std::thread> threads;
    // The reference names the element itself, so the lambda's capture stays good after the loop
    // has moved on.
    for (int64_t& sum : sums)
        threads.emplace_back([&] {
            ZAlphaMask mask;
            shared.RenderTextToAlphaMask(text, mask, true);
            sum = SumOfCoverage(mask);
        });
    // The sums may be read only after all threads have ended.
    for (std::thread& thread : threads)
        thread.join();
    for (const int64_t sum : sums)
        EXPECT_EQ(sum, SumOfCoverage(expected));
}

TEST(Font, TurnedTextIsTheSameText)
{
    ZFont font;
    LoadFont(font, RobotoFolder + "Roboto-Regular.ttf", 14);
    ZAlphaMask up, down;
    font.RenderTextToAlphaMask("Level", up, true);
    font.RenderTextToAlphaMask("Level", down, false);
    const ZSize size = font.MeasureText("Level");
    ASSERT_EQ(up.GetWidth(), size.height);
    ASSERT_EQ(up.GetHeight(), size.width);
    // Turned counterclockwise, the upright pixel (x, y) goes to row width - 1 - x and column y;
    // turned clockwise, to row x and column height - 1 - y. The two masks therefore differ by half
    // a turn. Row width - 4 below is the text's fourth column from the left, and column ascent - 1
    // is the row just above the baseline.
    for (int32_t y = 0; y < size.width; ++y)
        for (int32_t x = 0; x < size.height; ++x)
            ASSERT_EQ(up.GetRow(y)[x], down.GetRow(size.width - 1 - y)[size.height - 1 - x]);
    // The L's foot is its widest part: at the bottom of the text, which lies to the right when it reads upwards.
    EXPECT_GT(up.GetRow(size.width - 4)[font.GetAscent() - 1], 128);
}

TEST(Font, DefaultFontsNeedNoInstalledOnes)
{
    const auto measure = [](ZStdFont kind, double scale = 1) {
        ZFont font;
        LoadDefaultFont(font, kind, scale);
        // Characters that a font lacks add no width, so Cyrillic and Greek letters count here only
        // if the linked fonts have them.
        return font.GetTextWidth(u"Настройки and Ρυθμίσεις");
    };
    using Style = ZStdFont;
    EXPECT_GT(measure(Style::Bold), measure(Style::Normal));
    // A slant made from the regular font would keep the advances and give the same width, so a
    // smaller one speaks for a real italic.
    EXPECT_LT(measure(Style::Italic), measure(Style::Normal));
    // Not exactly double, since each character's width is a whole number of pixels.
    EXPECT_GT(measure(Style::Normal, 2), measure(Style::Normal) * 9 / 5);
    // Each large style must be wider than the one before it. The loop relies on their values
    // following one another.
    for (int kind = int(Style::Large4); kind > int(Style::Large1); --kind)
        EXPECT_GT(measure(Style(kind)), measure(Style(kind - 1)));
    EXPECT_GT(measure(Style::Large1), measure(Style::Normal));
    EXPECT_GT(measure(Style::Normal), measure(Style::Small));
}
