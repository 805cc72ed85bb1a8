#pragma once
#include "foundation/text/string.h"

// Finds a text in others, whatever their accents.
class ZSearchPattern {
public:
    explicit ZSearchPattern(ZString text, bool caseSensitive = false);

    // The position of the first occurrence at or after start, or -1.
    int32_t Find(std::u16string_view text, int32_t start = 0) const;

private:
    template <class Fold> int32_t FindWith(std::u16string_view text, size_t start, Fold fold) const;

    ZString m_pattern;
    bool m_caseSensitive;
    // How far to go on from a place that doesn't match, by the low byte of the character behind it.
    int32_t m_shifts[256];
};

// The expression of a search box: "bass&warm|pad" takes what holds both "bass" and "warm", or "pad". An empty
// expression takes everything.
class ZSearchFilter {
public:
    ZSearchFilter() = default;
    explicit ZSearchFilter(const ZString& expression);

    bool Matches(std::u16string_view text) const;

private:
    std::vector<std::vector<ZSearchPattern>> m_alternatives;
};
