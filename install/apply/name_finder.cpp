#include "install/apply/name_finder.h"
#include <algorithm>
#include <ranges>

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
    for (const size_t length : m_lengths | std::views::reverse)
        for (size_t start = 0; start + length <= text.size(); ++start) {
            const std::u16string_view part = text.substr(start, length);
            const auto holdsPart = [&](std::u16string_view longer) {
                return longer.data() <= part.data() && part.data() + length <= longer.data() + longer.size();
            };
            if (m_names.contains(part) && std::ranges::none_of(found, holdsPart))
                found.push_back(part);
        }
    return found;
}
