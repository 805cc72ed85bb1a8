#pragma once
#include "foundation/text/string.h"
#include <concepts>

// What stands between "{" and "}" in a pattern.
struct ZPlaceholder {
    int32_t index = 0;
    bool hexadecimal = false;
    bool plusSign = false;
    int8_t width = 0;
    char fill = ' ';
    int8_t precision = 4;

    // Reads from behind the "{" and moves the position behind the "}". Throws when the pattern ends before it or names
    // an index outside 0 to 31.
    static ZPlaceholder Read(std::u16string_view pattern, size_t& position);
};

// Builds a text from a pattern with numbered placeholders:
//
//     throw ZException(ZFormat("File \"{0}\" could not be opened: {1}", path, reason));
//
// {0} text, integer or number (4 decimals); {0.2} decimals; {0:02} filled with zeros to two digits; {0: 4} with blanks;
// {0x;02} hexadecimal; {0+} with a plus sign; {{ and }} are braces. Arguments are given in the order of their indexes.
// The pattern is the program's own: a text from outside is always an argument.
class ZFormat {
public:
    // Throws when the pattern ends inside a placeholder or names an index above 31.
    template <class... Arguments> explicit ZFormat(const ZString& pattern, const Arguments&... arguments)
    {
        Parse(pattern);
        (Add(arguments), ...);
    }

    ZFormat& AddText(std::u16string_view value);
    ZFormat& AddInt(int64_t value);
    ZFormat& AddUInt(uint64_t value);
    ZFormat& AddDouble(double value);

    const ZString& GetText() const { return m_text; }
    operator ZString() const { return m_text; }

private:
    struct Slot {
        ZPlaceholder placeholder;
        int32_t position = -1;
        // How many placeholders stand before this one at the same position.
        uint8_t order = 0;
    };

    void Parse(const ZString& pattern);
    const Slot& NextSlot() const;

    void Add(const ZString& value) { AddText(value); }
    void Add(std::u16string_view value) { AddText(value); }
    void Add(const char16_t* value) { AddText(value); }
    void Add(const char* latin1) { AddText(ZString(latin1)); }
    void Add(std::floating_point auto value) { AddDouble(value); }
    void Add(std::signed_integral auto value) { AddInt(value); }
    void Add(std::unsigned_integral auto value) { AddUInt(value); }

    Slot m_slots[32];
    ZString m_text;
    int32_t m_slotCount = 0;
    int32_t m_nextArgument = 0;
};
