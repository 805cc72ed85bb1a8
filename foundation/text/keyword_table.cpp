#include "foundation/text/keyword_table.h"
#include "foundation/text/fold.h"

static bool Matches(const char* name, std::u16string_view text)
{
    for (char16_t c : text)
        if (!*name || FoldAscii(uint8_t(*name++)) != FoldCharacter(c))
            return false;
    return !*name;
}

int32_t ZKeywordTable::Find(std::u16string_view text) const
{
    // The words differ early: looking at each is as quick as an index.
    for (int32_t i = 0; i < m_count; ++i)
        if (Matches(m_names[i], text))
            return i;
    return -1;
}
