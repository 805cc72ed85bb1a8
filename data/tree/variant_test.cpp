/*
 * Pins down what ZVariant promises: the exact stored bytes, the conversions between kinds, the
 * order of values and the streaming of byte blocks. Where a test walks a table, a trace with the
 * value's text tells which row failed. The stored form is checked in both directions, by writing a
 * value and reading it back, and then with damaged data, which has to throw.
 */
#include "data/tree/variant.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include <gtest/gtest.h>
#include <limits>

using namespace std::literals;

TEST(Variant, StoredBytes)
{
    ZVariant bytes;
    bytes.SetBuffer("\1\2\3", 3);
    // The first character is the tag, and numbers follow with the lowest byte first: 300 is
    // 0x012C, so 2C stands before 01. An int64 that fits a narrower kind comes back as that kind.
    // U+00E9 still fits one byte per character; U+0151 doesn't, so that text is stored with its
    // size, 2, and as UTF-8.
    const struct {
        ZVariant value;
        std::string_view stored;
        ZVariant::Type readBackAs;
    } cases[] = {
        {int64_t(300), "2\x2C\x01"sv, ZVariant::Type::Int16},
        {int64_t(-1), "1\xFF"sv, ZVariant::Type::Int8},
        {int64_t(70000), "4\x70\x11\x01\x00"sv, ZVariant::Type::Int32},
        {INT64_MIN, "8\0\0\0\0\0\0\0\x80"sv, ZVariant::Type::Int64},
        {1.0f, "f\0\0\x80\x3F"sv, ZVariant::Type::Float},
        {1.0, "d\0\0\0\0\0\0\xF0\x3F"sv, ZVariant::Type::Double},
        {"abc", "sabc\0"sv, ZVariant::Type::Text},
        {"", "s\0"sv, ZVariant::Type::Text},
        {u"\u00E9", "s\xE9\0"sv, ZVariant::Type::Text},
        {u"\u0151", "u\2\0\0\0\xC5\x91"sv, ZVariant::Type::Text},
        {bytes, "b\3\0\0\0\1\2\3"sv, ZVariant::Type::Bytes},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.value.ToText().ToUtf8());
        std::string stored;
        c.value.WriteZbxValue(stored);
        EXPECT_EQ(stored, c.stored);
        std::string_view rest = stored;
        const ZVariant readBack = ZVariant::ReadZbxValue(rest);
        EXPECT_TRUE(rest.empty());
        EXPECT_EQ(readBack.GetType(), c.readBackAs);
        EXPECT_EQ(readBack.ToText(), c.value.ToText());

        // Each shorter beginning has to throw, down to no bytes at all. For "abc" even the lack of
        // the closing zero alone counts as damage.
        for (size_t length = 0; length < stored.size(); ++length) {
            std::string_view cut = std::string_view(stored).substr(0, length);
            EXPECT_THROW(ZVariant::ReadZbxValue(cut), ZException) << length;
        }
    }
}

// What follows the zero would be taken for commands.
TEST(Variant, StoredTextEndsAtZero)
{
    std::string stored;
    // The length is given because a view made from the bare pointer would already end at the zero.
    ZVariant(std::u16string_view(u"a\0b", 3)).WriteZbxValue(stored);
    EXPECT_EQ(stored, "sa\0"sv);
}

TEST(Variant, ForgedSizes)
{
    // The sizes lie at the limits of their fields, where a sum can overflow or a signed reading
    // turns negative.
    for (std::string_view data : {"b\xFF\xFF\xFF\xFF"sv, "u\xFF\xFF\xFF\x7Fx"sv, "B\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x7F"sv,
             "Z\0\0\0\0\0\0\0\x80"sv, "!"sv, ""sv})
        EXPECT_THROW(ZVariant::ReadZbxValue(data), ZException);
}

TEST(Variant, Conversions)
{
    // Halves round to the even neighbour: 2.5 gives 2 and 3.5 gives 4. 3e9 is beyond int32, so it
    // gives 0 even as int64. 5e-11 is false because it is within 1e-10 of 0. As int8 the number 2
    // gives 1, but the text "300" gives 300 - 256 = 44.
    const struct {
        ZVariant value;
        bool asBool;
        int32_t asInt;
        int64_t asInt64;
        int asInt8;
        const char* asText;
    } cases[] = {
        {2, true, 2, 2, 1, "2"},
        {int8_t(-3), true, -3, -3, -3, "-3"},
        {int64_t(1) << 32, true, 0, int64_t(1) << 32, 1, "4294967296"},
        {2.5, true, 2, 2, 1, "2.5"},
        {3.5, true, 4, 4, 1, "3.5"},
        {3e9, true, 0, 0, 1, "3000000000"},
        {5e-11, false, 0, 0, 0, "5e-11"},
        {1.5f, true, 2, 2, 1, "1.500000"},
        {"12ab", true, 12, 12, 12, "12ab"},
        {"300", true, 300, 300, 44, "300"},
        {"-1", true, -1, -1, -1, "-1"},
        {"abc", false, 0, 0, 0, "abc"},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.asText);
        EXPECT_EQ(c.value.ToBool(), c.asBool);
        EXPECT_EQ(c.value.ToInt(), c.asInt);
        EXPECT_EQ(c.value.ToInt64(), c.asInt64);
        EXPECT_EQ(c.value.ToInt8(), c.asInt8);
        EXPECT_EQ(c.value.ToText(), c.asText);
    }
    // Leading blanks are skipped, and a comma serves as the decimal point.
    EXPECT_EQ(ZVariant(" 1,5").ToDouble(), 1.5);
    EXPECT_TRUE(ZVariant(std::numeric_limits<double>::quiet_NaN()).ToBool());
}

TEST(Variant, Compare)
{
    // INT32_MIN against 1 would get the wrong sign from a wrapping 32-bit subtraction, and the two
    // large int64 values would be equal as doubles. Accents are ignored, but case still decides.
    const struct {
        ZVariant a, b;
        int sign;
    } cases[] = {
        {INT32_MIN, 1, -1},
        {INT64_MAX, INT64_MAX - 1, 1},
        {1.0, 1, 0},
        {u"\u00C9lan", "Elan", 0},
        {u"\u00C9lan", "elan", -1},
        {"10", 10, 0},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.a.ToText().ToUtf8());
        const int result = c.a.Compare(c.b);
        EXPECT_EQ((result > 0) - (result < 0), c.sign);
    }
}

TEST(Variant, Bytes)
{
    auto written = [](const ZVariant& value, bool inflateText = false, int64_t maximum = INT64_MAX) {
        ZMemoryStream stream;
        const int64_t count = value.WriteToStream(stream, inflateText, true, maximum);
        EXPECT_EQ(count, stream.GetSize());
        return std::string(stream.GetBytes());
    };
    const std::string content(100000, 'x');
    ZVariant value;
    value.SetBuffer(content.data(), content.size(), true);
    EXPECT_EQ(written(value), content);
    // The maximum counts inflated bytes, not the compressed ones that the value holds.
    EXPECT_EQ(written(value, false, 10), "xxxxxxxxxx");
    // As text it keeps its compressed bytes.
    EXPECT_EQ(written(value.ToText(), true), content);

    value.SetBuffer("abc", 3);
    EXPECT_EQ(value.ToText(), "$YWJj");
    EXPECT_EQ(written("$YWJj", true), "abc");
    EXPECT_EQ(written("616263"), "abc");
    EXPECT_THROW(written(5), ZException);

    value.SetBuffer("", 0);
    EXPECT_EQ(value.GetType(), ZVariant::Type::Text);
    EXPECT_TRUE(value.IsEmpty());
}
