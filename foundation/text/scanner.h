#pragma once
#include "foundation/text/string.h"
#include <concepts>

// Reads values back from a text by a pattern of ZFormat's kind:
//
//     ZTextScanner scanner("{0},{1}", text);
//     scanner.GetDouble(x).GetDouble(y);
//     if (scanner.GetFieldCount() != 2) ...
//
// A placeholder takes what stands before the character that follows it in the pattern; without one, up to the next
// white space. White space matches any other white space. The pattern's widths and decimals don't matter.
class ZTextScanner {
public:
    // Reads as far as the text fits. Throws when the pattern ends inside a placeholder.
    ZTextScanner(const ZString& pattern, const ZString& text);

    // How many placeholders were reached. Without a digit for GetInt only those before it count.
    int32_t GetFieldCount() const { return m_fieldCount; }

    // The fields in the order of their indexes. Nothing is stored when there are no more; too great a number wraps.
    template <std::signed_integral Integer> ZTextScanner& GetInt(Integer& out)
    {
        int64_t value;
        if (ReadInt(value))
            out = Integer(value);
        return *this;
    }
    // A field without a digit is 0 here, and no reason to stop.
    ZTextScanner& GetInt64(int64_t& out);
    template <std::floating_point Number> ZTextScanner& GetDouble(Number& out)
    {
        double value;
        if (ReadDouble(value))
            out = Number(value);
        return *this;
    }

private:
    struct Field {
        ZString text;
        bool hexadecimal = false;
    };

    bool ReadInt(int64_t& value);
    bool ReadDouble(double& value);
    const Field* NextField() const;

    std::vector<Field> m_fields;
    int32_t m_fieldCount = 0;
    int32_t m_nextField = 0;
};
