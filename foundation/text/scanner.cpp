/*
 * Splits a text by a pattern, then hands out the pieces as numbers. The constructor does all the
 * matching and stores each piece under its placeholder's index; the reading methods take them in
 * that order through NextField. m_fieldCount ends the reading, and ReadInt can lower it.
 */
#include "foundation/text/scanner.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include <algorithm>

ZTextScanner::ZTextScanner(const ZString& pattern, const ZString& text)
{
    const std::u16string_view p = pattern;
    const std::u16string_view t = text;
    const auto isBlank = [](char16_t c) { return c <= ' '; };
    size_t i = 0;
    size_t j = 0;
    // A placeholder isn't reached once the text is used up: "{0} {1}" on "12 " gives one field.
    while (i < p.size() && j < t.size()) {
        char16_t expected = p[i++];
        if (expected == '{' && !p.substr(i).starts_with(u'{')) {
            const ZPlaceholder placeholder = ZPlaceholder::Read(p, i);
            // Only one character ends a field, even if more literal text follows in the pattern.
            const char16_t delimiter = i < p.size() ? p[i] : u' ';
            const size_t start = j;
            while (j < t.size() && (isBlank(delimiter) ? !isBlank(t[j]) : t[j] != delimiter))
                ++j;
            m_fields.resize(std::max(m_fields.size(), size_t(placeholder.index) + 1));
            m_fields[size_t(placeholder.index)] = {t.substr(start, j - start), placeholder.hexadecimal};
            ++m_fieldCount;
            continue;
        }
        // As in ZFormat, the character behind such a brace is taken literally.
        if (expected == '{' || expected == '}') {
            if (i == p.size())
                break;
            expected = p[i++];
        }
        if (isBlank(expected) ? !isBlank(t[j]) : t[j] != expected)
            break;
        ++j;
        // One blank in the pattern matches a run of them, but needs at least one.
        if (isBlank(expected)) {
            while (i < p.size() && isBlank(p[i]))
                ++i;
            while (j < t.size() && isBlank(t[j]))
                ++j;
        }
    }
}

const ZTextScanner::Field* ZTextScanner::NextField() const
{
    // Stands in when an index is repeated: "{0} {0}" can count two fields but stores one.
    static const Field missing;
    if (m_nextField >= m_fieldCount)
        return nullptr;
    return size_t(m_nextField) < m_fields.size() ? &m_fields[size_t(m_nextField)] : &missing;
}

bool ZTextScanner::ReadInt(int64_t& value)
{
    const Field* field = NextField();
    if (!field)
        return false;
    size_t read;
    value = ParseInt(field->text, field->hexadecimal ? 16 : 10, &read);
    if (read)
        ++m_nextField;
    else
        m_fieldCount = m_nextField;
    return true;
}

ZTextScanner& ZTextScanner::GetInt64(int64_t& out)
{
    if (const Field* field = NextField()) {
        out = ParseInt(field->text, field->hexadecimal ? 16 : 10);
        ++m_nextField;
    }
    return *this;
}

bool ZTextScanner::ReadDouble(double& value)
{
    const Field* field = NextField();
    if (!field)
        return false;
    value = ParseDouble(field->text);
    ++m_nextField;
    return true;
}
