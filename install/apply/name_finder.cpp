#include "install/apply/name_finder.h"

void ZNameFinder::Add(std::u16string_view name)
{
    if (name.empty())
        return;
    m_names.emplace(name);
    m_lengths.insert(name.size());
}

std::vector<std::u16string_view> ZNameFinder::FindIn(std::u16string_view text) const
{
    std::vector<std::u16string_view> found;
    for (const size_t length : m_lengths)
        for (size_t start = 0; start + length <= text.size(); ++start)
            if (m_names.contains(text.substr(start, length)))
                found.push_back(text.substr(start, length));
    return found;
}
