#pragma once
#include <cstdint>

// Which characters a text field takes. It is a predicate for ZString::Filter, too.
class ZCharacterFilter {
public:
    enum Kind : uint8_t { Any, Alphanumeric, Integer, Float };
    // The blocks of keys that an on-screen keyboard needs for the filter.
    enum Class : uint8_t { Letters = 1, Digits = 2, NumberPunctuation = 4, Symbols = 16 };

    constexpr ZCharacterFilter(Kind kind = Any)
        : m_kind(kind)
    {
    }
    bool operator==(const ZCharacterFilter&) const = default;

    constexpr bool Accepts(char16_t c) const
    {
        if (m_kind == Any || (c >= '0' && c <= '9'))
            return true;
        if (m_kind == Alphanumeric)
            return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
        return c == '-' || (m_kind == Float && (c == '.' || c == ','));
    }
    constexpr bool operator()(char16_t c) const { return Accepts(c); }

    // A set of Class bits.
    constexpr uint8_t GetClasses() const
    {
        constexpr uint8_t classes[]
            = {Letters | Digits | NumberPunctuation | Symbols, Letters | Digits, Digits, Digits | NumberPunctuation};
        return classes[m_kind];
    }

private:
    Kind m_kind;
};
