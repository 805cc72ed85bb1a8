#pragma once
#include "foundation/text/string.h"
#include <concepts>
#include <variant>
#include <vector>

class ZStream;

// The value of a tree's items and attributes: a number of a certain width, a text, or a block of bytes. Readers ask for
// the kind they need; a conversion never fails: what is no number counts as 0.
class ZVariant {
public:
    // In the order of the alternatives of m_value.
    enum class Type { Int64, Int32, Int16, Int8, Float, Double, Text, Bytes };

    // The empty text.
    ZVariant()
        : m_value(ZString())
    {
    }
    ZVariant(ZString text)
        : m_value(std::move(text))
    {
    }
    ZVariant(std::u16string_view text)
        : m_value(ZString(text))
    {
    }
    ZVariant(const char16_t* text)
        : m_value(ZString(text))
    {
    }
    ZVariant(const char* latin1)
        : m_value(ZString(latin1))
    {
    }
    ZVariant(float value)
        : m_value(value)
    {
    }
    ZVariant(double value)
        : m_value(value)
    {
    }
    // Takes the narrowest kind that holds every value of the type; a bool is an 8-bit 0 or 1.
    template <std::integral Integer> ZVariant(Integer value)
    {
        if constexpr (std::same_as<Integer, bool>)
            m_value = int8_t(value);
        else if constexpr (sizeof(Integer) + std::unsigned_integral<Integer> <= 1)
            m_value = int8_t(value);
        else if constexpr (sizeof(Integer) + std::unsigned_integral<Integer> <= 2)
            m_value = int16_t(value);
        else if constexpr (sizeof(Integer) + std::unsigned_integral<Integer> <= 4)
            m_value = int32_t(value);
        else
            m_value = int64_t(value);
    }

    Type GetType() const { return Type(m_value.index()); }
    // A text without characters or a block without bytes; a number never is.
    bool IsEmpty() const;

    // A text counts by the integer it begins with, so "2" is true and "true" is false.
    bool ToBool() const;
    // Wider numbers give 1 or 0; a text its integer modulo 256.
    int8_t ToInt8() const;
    // Floating-point numbers are rounded; beyond the range of int32 they give 0.
    int32_t ToInt() const;
    int64_t ToInt64() const;
    uint16_t ToUInt16() const { return uint16_t(ToInt()); }
    double ToDouble() const;
    float ToFloat() const { return float(ToDouble()); }
    // A float has 6 decimals, a double 12 significant digits; bytes are "$" and Base64.
    ZString ToText() const;

    // A value that is no text is replaced by the added text.
    void AppendText(std::u16string_view text);

    // Copies the bytes, zlib-compressed if wanted. Without bytes the value becomes the empty text.
    void SetBuffer(const void* bytes, int64_t length, bool compress = false);
    // Writes at most maximum of the bytes and gives their number. Compressed bytes are inflated. A text holds its bytes
    // as "$" and Base64 or as hexadecimal digits (where allowed); those are inflated on request, or taken as they are
    // when they don't inflate. A number throws.
    int64_t WriteToStream(
        ZStream& stream, bool inflateText = false, bool allowHexadecimal = true, int64_t maximum = INT64_MAX) const;

    // Negative, 0 or positive. Numbers are equal within 1e-10, whatever their kinds; texts when they differ only by
    // accents. A text and another kind compare as texts.
    int32_t Compare(const ZVariant& other) const;

    // The value in the compact tree form: a tag byte, then the payload. Integers take the narrowest kind.
    void WriteZbxValue(std::string& out) const;
    // Reads one value and moves the view past it. Throws when the data doesn't hold all of it.
    static ZVariant ReadZbxValue(std::string_view& data);

private:
    struct Bytes {
        std::vector<uint8_t> data;
        bool compressed;
    };

    std::variant<int64_t, int32_t, int16_t, int8_t, float, double, ZString, Bytes> m_value;
};
