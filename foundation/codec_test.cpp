/*
 * Looks up codecs by name and checks what they make of bytes and of text, one table row for each
 * case. The names differ in case, hyphens and aliases, which Find has to accept.
 */
#include "foundation/codec.h"
#include "foundation/exception.h"
#include <gtest/gtest.h>

TEST(Codec, Decodes)
{
    // Rows with zero bytes give their length, since a plain literal would end at the first. The
    // UTF-16 row ends at its zero unit, before the x and the odd last byte.
    const struct {
        const char16_t* encoding;
        std::string_view bytes;
        const char16_t* expected;
    } cases[] = {
        {u"", "a\xE9", u"a\u00E9"},
        {u"", {"a\0b", 3}, u"a"},
        {u"UTF-8", "\xC3\xA9", u"\u00E9"},
        {u"Utf16", {"A\0\xE9\0\x51\x01\0\0x\0z", 11}, u"A\u00E9\u0151"},
        {u"latin2", "A\xF5", u"A\u0151"},
        {u"iso-8859-1", "\x80", u"\u20AC"},
        {u"ISO-8859-7", "\xA4\xE1", u"\uFFFD\u03B1"},
        {u"hebrew", "\xAF", u"\u203E"},
        {u"apple roman", "\xDB", u"\u20AC"},
        {u"cp874", "\x80", u"\u20AC"},
        {u"roman8", "\x80\xA1", u"\uFFFD\u00C0"},
        {u"koi8-r", "\xC1", u"\u0430"},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZCodec::Find(c.encoding).Decode(c.bytes), c.expected) << ZString(c.encoding).ToUtf8();
    for (const char16_t* unknown : {u"ascii", u"latin1", u"utf-7"})
        EXPECT_THROW(ZCodec::Find(unknown), ZException);
}

TEST(Codec, Encodes)
{
    // Characters without a byte in windows-1252 are left out, here U+4E00 and U+FFFD.
    const struct {
        const char16_t* encoding;
        const char16_t* text;
        std::string_view expected;
    } cases[] = {
        {u"", u"\u00E9\u0151", "\xE9o"},
        {u"utf8", u"\u00E9", "\xC3\xA9"},
        {u"utf-16", u"A\u0151", {"A\0\x51\x01", 4}},
        {u"windows-1252", u"a\u20AC\u4E00\uFFFD", "a\x80"},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZCodec::Find(c.encoding).Encode(c.text), c.expected) << ZString(c.encoding).ToUtf8();
}
