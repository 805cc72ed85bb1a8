#pragma once
#include "foundation/text/string.h"

// The words of an enumeration, in the order of its values, as descriptions and settings write them:
//
//     constexpr const char* alignmentNames[] = {"left", "center", "right"};
//     constexpr ZKeywordTable Alignments(alignmentNames);
//
//     int32_t value = Alignments.Find(text); // -1 for an unknown word
//     const char* word = Alignments[value];
class ZKeywordTable {
public:
    template <size_t Count>
    constexpr ZKeywordTable(const char* const (&names)[Count])
        : m_names(names)
        , m_count(Count)
    {
    }

    // Neither case nor accents count.
    int32_t Find(std::u16string_view text) const;

    constexpr int32_t GetCount() const { return m_count; }
    constexpr const char* operator[](int32_t value) const { return m_names[value]; }

private:
    const char* const* m_names;
    int32_t m_count;
};
