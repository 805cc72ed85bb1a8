/*
 * Checks the text value through its public members: sharing and growth of its storage, clamping,
 * searching, replacing, splitting, number formats and the conversions from and to UTF-8. Lengths
 * on both sides of the 23 inline characters are used where storage matters, since short and long
 * texts take different paths. Several tests change one text step by step, so their lines depend on
 * the order.
 */
#include "foundation/text/string.h"
#include "foundation/text/exception.h"
#include <cmath>
#include <gtest/gtest.h>
#include <limits>

static const ZString Long = "a text of more than twenty-three characters";

TEST(String, CopiesAreIndependent)
{
    // The short text is copied inline, while the copies of the long one share its block until they
    // are changed.
    for (const ZString& original : {ZString("short"), Long}) {
        ZString copy = original;
        ZString second = copy;
        copy += "!";
        second.MakeLower();
        second.Erase(0, 1);
        EXPECT_EQ(copy.Length(), original.Length() + 1);
        // The erased first letter is put back as "a". That restores the long text, which begins
        // with "a" and has no capitals, but turns "short" into "ahort".
        EXPECT_EQ("a" + second, original == Long ? original : "ahort");
        copy = original;
        // Self-assignment must not release the block that it then reads.
        copy = *&copy;
        EXPECT_EQ(copy, original);
        const ZString moved = std::move(copy);
        EXPECT_EQ(moved, original);
        EXPECT_TRUE(copy.IsEmpty());
    }
}

// Passes the inline limit and then block after block, from 46 to 5888 characters. Comparing after
// each character shows the step at which a move loses something.
TEST(String, GrowsAcrossItsInlineSpace)
{
    ZString text;
    std::u16string expected;
    for (int i = 0; i < 3000; ++i) {
        text += char16_t('a' + i % 26);
        expected += char16_t('a' + i % 26);
        ASSERT_EQ(text, expected);
        ASSERT_EQ(text.Data()[text.Length()], 0);
    }
}

TEST(String, TakesPartsOfItselfAsArguments)
{
    // Doubling these lengths stays inline for 2, leaves the inline space for 15 and 23, and starts
    // from a block for 100.
    for (int length : {2, 15, 23, 100}) {
        ZString text;
        text.Resize(length);
        for (int i = 0; i < length; ++i)
            text.MutableData()[i] = char16_t('a' + i % 26);
        // Built from a view, so that it has storage of its own instead of sharing the block of the
        // text under test.
        const ZString original(text.View());
        text += text;
        EXPECT_EQ(text, std::u16string(original) + std::u16string(original));
        text = ZString(original.View());
        // The argument includes the character being replaced, so it has to be copied before the
        // erasing starts.
        text.Replace(1, 1, text.View().substr(1));
        EXPECT_EQ(text, original.Left(1) + original.Mid(1) + original.Mid(2));
    }
}

TEST(String, ClampsPositions)
{
    const ZString text = "abcdef";
    EXPECT_EQ(text.Mid(-5, 3), "abc");
    EXPECT_EQ(text.Mid(4, 10), "ef");
    EXPECT_EQ(text.Mid(10, 1), "");
    ZString changed = text;
    // Erase ignores a negative start, whereas Mid above moves it to 0.
    changed.Erase(-1, 2);
    EXPECT_EQ(changed, "abcdef");
    changed.Erase(3, 100);
    EXPECT_EQ(changed, "abc");
    changed.Replace(1, 1, u"XYZ");
    EXPECT_EQ(changed, "aXYZc");
    changed.Insert(99, u"!");
    EXPECT_EQ(changed, "aXYZc!");
    // The length is checked before memory is requested, so this throws without a huge allocation.
    EXPECT_THROW(changed.Resize(ZString::MaxLength + 1), ZException);
}

TEST(String, Finds)
{
    const ZString text = "Hello WORLD";
    EXPECT_EQ(text.FindNoCase(u"World"), 6);
    EXPECT_EQ(text.FindNoCase(u"World", 7), -1);
    // The text has 11 characters: even an empty needle isn't found from 12 on.
    EXPECT_EQ(text.FindNoCase(u"", 12), -1);
    EXPECT_EQ(text.ReverseFindNoCase(u"l"), 9);
    // Going back from 8 misses the "L" at 9 and reaches the second "l" of "Hello".
    EXPECT_EQ(text.ReverseFindNoCase(u"L", 8), 3);
    EXPECT_EQ(text.ReverseFindNoCase(u"xyz"), -1);
    EXPECT_EQ(text.Find(u'o', 5), -1);
    EXPECT_EQ(text.ReverseFind(u'O'), 7);
    EXPECT_EQ(ZString("caf\xE9").Find(u'\u00E9'), 3);
}

TEST(String, Replaces)
{
    ZString text = "Banana";
    EXPECT_EQ(text.ReplaceChar(u'a', u"xa"), 3);
    EXPECT_EQ(text, "Bxanxanxa");
    text = "AAA";
    EXPECT_EQ(text.ReplaceChar(u'a', u"xa"), 3);
    EXPECT_EQ(text, "xaxaxa");
    text = "a-b";
    // The replacement is a view of the text being changed: "a", then "a-b", then "b".
    EXPECT_EQ(text.ReplaceChar(u'-', text), 1);
    EXPECT_EQ(text, "aa-bb");
    text = "a/b/c";
    EXPECT_EQ(text.ReplaceChar(u'/', u'\\'), 2);
    EXPECT_EQ(text, "a\\b\\c");
    text = "aaaXaa";
    EXPECT_EQ(text.ReplaceAll(u"aa", u"aaa"), 2);
    EXPECT_EQ(text, "aaaaXaaa");
    EXPECT_EQ(text.ReplaceAll(u"", u"-"), 0);
}

TEST(String, SplitsAndJoins)
{
    const struct {
        const char* text;
        std::vector<const char*> fields;
    } cases[] = {
        {"a;b", {"a", "b"}},
        {"a;;b", {"a", "", "b"}},
        {";a", {"", "a"}},
        {"a;", {"a"}},
        {"a;;", {"a", ""}},
        {";", {""}},
        {"", {}},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.text);
        ZStringArray fields;
        Split(c.text, u';', fields);
        EXPECT_EQ(fields, ZStringArray(c.fields.begin(), c.fields.end()));
    }
    ZStringArray fields;
    // An empty separator adds the text whole. The next call appends to the same array, so the
    // final comparison covers both.
    Split("a b", u"", fields);
    Split("a, b,c, , ", u", ", fields, "none");
    EXPECT_EQ(fields, (ZStringArray{"a b", "a", "b,c", "none"}));
    EXPECT_EQ(Join({"a", "", "b"}, u", "), "a, , b");
}

TEST(String, Cleans)
{
    ZString text = "  \t x ";
    text.TrimLeft();
    EXPECT_EQ(text, "x ");
    text = "  ";
    text.TrimRight();
    EXPECT_EQ(text, "");
    text = "a\rb\tc\n\x01";
    text.RemoveControlChars();
    EXPECT_EQ(text, "ab\tc\n");
    // The accented letter is dropped as well, since only ASCII letters count.
    text = " a\xE9-9 Z";
    text.KeepAlphanumeric();
    EXPECT_EQ(text, "a9Z");
}

TEST(String, WritesIntegers)
{
    // The width counts digits without the sign, so three digits make four characters here.
    EXPECT_EQ(ZString::FromInt(-5, 10, 3, u'0'), "-005");
    EXPECT_EQ(ZString::FromInt(255, 16, 4, u'0'), "00FF");
    EXPECT_EQ(ZString::FromInt(-42, 10, 5), "-   42");
    EXPECT_EQ(ZString::FromInt(0), "0");
    EXPECT_EQ(ZString::FromInt(std::numeric_limits<int64_t>::min()), "-9223372036854775808");
    // The longest number there can be: 64 binary digits.
    EXPECT_EQ(ZString::FromUInt(~0ull, 2).Length(), 64);
}

TEST(String, WritesNumbers)
{
    // With 0 digits, ties go to the even neighbour: 2.5 gives 2 and 3.5 gives 4. From 10 digits
    // on, trailing zeros are left out, so 0.1 stays "0.1".
    const struct {
        double value;
        int digits;
        const char* expected;
    } cases[] = {
        {0.5, 2, "0.50"},
        {-0.0000001, 3, "0.000"},
        {-0.001, 2, "-0.00"},
        {1.0 / 3.0, 12, "0.333333333333"},
        {1e20, 12, "1e+20"},
        {0.1, 10, "0.1"},
        {2.5, 0, "2"},
        {3.5, 0, "4"},
        {-2.5, 0, "-2"},
        {1e10, 0, "0"},
        {NAN, 0, "0"},
        {INFINITY, 3, "inf"},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZString::FromDouble(c.value, c.digits), c.expected);
    // A sign, 309 digits, the point and 9 decimals make 320.
    EXPECT_EQ(ZString::FromDouble(-1.7e308, 9).Length(), 320);
}

TEST(String, ReadsUtf8)
{
    // Literals are split after some escapes because a following "A" or "B" would be read as a
    // further hex digit. The last row has 34 ASCII characters before its euro sign, so 32 are
    // copied as a block and two singly.
    const struct {
        std::string_view bytes;
        std::u16string_view expected;
    } cases[] = {
        {"A\xC3\xA9"
         "B",
            u"A\u00E9B"},
        {"\xEF\xBB\xBF"
         "A",
            u"A"},
        {"\xF0\x9F\x98\x80", u"\U0001F600"},
        {"\xC3"
         "A",
            u"\1"},
        {"\x80"
         "A",
            u"A"},
        {{"A\0B", 3}, u"A"},
        {{"A\xC3\0B", 4}, u"A\1"},
        {{"a long run of plain letters, then\0 and more plain letters", 59}, u"a long run of plain letters, then"},
        {"a long run of plain letters \x80 and more", u"a long run of plain letters  and more"},
        {"\xC0\x80", u"\1"},
        {"A\xE2\x82", u"A"},
        {"a long run of plain letters, then \xE2\x82\xAC", u"a long run of plain letters, then \u20AC"},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZString::FromUtf8(c.bytes), c.expected);
}

TEST(String, WritesUtf8)
{
    const char16_t pair[] = {0xD83D, 0xDE00, 'a', 0};
    EXPECT_EQ(ZString(pair).ToUtf8(),
        "\xF0\x9F\x98\x80"
        "a");
    // Starts at the second half of the pair, which is dropped on its own.
    EXPECT_EQ(ZString(pair + 1).ToUtf8(), "a");
    // Unpaired first halves, one before a letter and one at the end of the text.
    const char16_t high[] = {0xD800, 'a', 0xD800, 0};
    EXPECT_EQ(ZString(high).ToUtf8(), "a");
    // The first code point would stand for "/", which is ASCII, so it is written as an ordinary
    // four-byte sequence. The second is restored to the byte E9.
    EXPECT_EQ(ZString(u"\U0010FE2F\U0010FEE9").ToUtf8(), "\xF4\x8F\xB8\xAF\xE9");
    EXPECT_EQ(ZString(u"A\u00E9\u20AC").ToUtf8(), "A\xC3\xA9\xE2\x82\xAC");
}

TEST(String, KeepsFileNamesThatAreNoUtf8)
{
    // Among the names are a lone Latin-1 byte, an overlong form, encoded surrogates, a value
    // beyond U+10FFFF, cut-off sequences, and a valid U+10FE80 from the raw range itself. The
    // leading EF BB BF has to survive too, though FromUtf8 would drop it.
    for (std::string name : {"caf\xE9.wav", "\xC0\x80", "\xEF\xBB\xBFx\xFF", "\xF4\x8F\xBA\x80",
             "\xED\xA0\x80\xED\xB0\x80", "\xF4\x90\x80\x80", "\xF4\x8F\xB9\x81", "\xE2\x82", "\xC3", "a\xC3\xA9"})
        EXPECT_EQ(ZString::FromFileName(name).ToUtf8(), name);
    EXPECT_EQ(ZString::FromFileName("a\xC3\xA9\xF0\x9F\x8E\xB9"), u"a\u00E9\U0001F3B9");
}
