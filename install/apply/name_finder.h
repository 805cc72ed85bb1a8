#pragma once
#include <set>
#include <string>
#include <vector>

// Finds names inside a text, in a time that hardly grows with the number of names. Case counts.
class ZNameFinder {
public:
    // An empty name is never found.
    void Add(std::u16string_view name);
    // The names that stand somewhere in the text, as parts of that text. One inside a longer one doesn't count there.
    std::vector<std::u16string_view> FindIn(std::u16string_view text) const;

private:
    std::set<std::u16string, std::less<>> m_names;
    std::set<size_t> m_lengths;
};
