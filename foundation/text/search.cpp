/*
 * Finds folded patterns in texts, and tests a text against alternatives made of such patterns. A
 * pattern is folded once, on construction, while the text is folded unit by unit during the
 * search, so no folded copy of it is made. A filter splits its expression at "|" and then at "&",
 * and accepts a text when all terms of one alternative are found.
 */
#include "foundation/text/search.h"
#include "foundation/text/fold.h"
#include <algorithm>

ZSearchPattern::ZSearchPattern(ZString text, bool caseSensitive)
    : m_pattern(FoldAccents(std::move(text)))
    , m_caseSensitive(caseSensitive)
{
    if (!caseSensitive)
        m_pattern.MakeLower();
    const int32_t length = m_pattern.Length();
    std::fill(std::begin(m_shifts), std::end(m_shifts), length + 1);
    // Later places overwrite earlier ones, so the shortest step wins and no match is skipped:
    // "aba" gives 1 for a, 2 for b and 4 for other low bytes. Characters that share a low byte can
    // only shorten a step.
    for (int32_t i = 0; i < length; ++i)
        m_shifts[m_pattern[i] & 255] = length - i;
}

template <class Fold> int32_t ZSearchPattern::FindWith(std::u16string_view text, size_t start, Fold fold) const
{
    const std::u16string_view pattern = m_pattern;
    while (start + pattern.size() <= text.size()) {
        size_t i = 0;
        while (i < pattern.size() && fold(text[start + i]) == pattern[i])
            ++i;
        if (i == pattern.size())
            return int32_t(start);
        // The window touches the end of the text, so there is no character behind it to look up.
        if (start + pattern.size() == text.size())
            break;
        start += size_t(m_shifts[fold(text[start + pattern.size()]) & 255]);
    }
    return -1;
}

int32_t ZSearchPattern::Find(std::u16string_view text, int32_t start) const
{
    const auto from = size_t(std::max(start, 0));
    return m_caseSensitive ? FindWith(text, from, FoldAccent) : FindWith(text, from, FoldCharacter);
}

ZSearchFilter::ZSearchFilter(const ZString& expression)
{
    ZStringArray alternatives;
    Split(expression, u'|', alternatives);
    for (const ZString& alternative : alternatives) {
        ZStringArray terms;
        Split(alternative, u'&', terms);
        // An alternative without terms is dropped: "|x" asks for "x" alone.
        if (!terms.empty())
            m_alternatives.emplace_back(terms.begin(), terms.end());
    }
}

bool ZSearchFilter::Matches(std::u16string_view text) const
{
    return m_alternatives.empty() || std::ranges::any_of(m_alternatives, [text](auto& terms) {
        return std::ranges::all_of(terms, [text](auto& term) { return term.Find(text) >= 0; });
    });
}
