#include "gui/controls/line_table.h"
#include "gui/draw/text/font.h"
#include <algorithm>

void ZLineTable::Layout(std::u16string_view text, const ZFont& font, std::optional<int32_t> wrapWidth)
{
    m_wrapWidth = wrapWidth;
    m_lines.assign(1, {});
    Update(text, font, 0, 0, int32_t(text.size()));
}

void ZLineTable::Update(std::u16string_view text, const ZFont& font, int32_t start, int32_t removed, int32_t inserted)
{
    const int32_t shift = inserted - removed;
    // Where a line ends depends on the next line, and at most on the first character of the one after that.
    const auto first = m_lines.begin() + std::max(FindLine(start) - 2, 0);
    auto kept = first + 1;
    std::vector<Line> lines;
    for (int32_t position = first->start;;) {
        const std::u16string_view rest = text.substr(position);
        int32_t width = 0;
        int32_t count = font.FitWords(rest, m_wrapWidth.value_or(INT32_MAX), &width);
        if (!rest.empty())
            count = std::max(ToCharacterStart(rest, count), SkipCharacter(rest, 0));
        const bool hasLineFeed = count > 0 && rest[count - 1] == u'\n';
        lines.push_back({position, count - hasLineFeed, width});
        position += count;
        if (position == std::ssize(text) && !hasLineFeed) {
            kept = m_lines.end();
            break;
        }
        // From a line on that begins behind the change, and where it did before, all stays as it was.
        while (kept != m_lines.end() && (kept->start < start + removed || kept->start + shift < position))
            ++kept;
        if (kept != m_lines.end() && kept->start + shift == position)
            break;
    }
    std::for_each(kept, m_lines.end(), [shift](Line& line) { line.start += shift; });
    m_lines.insert(m_lines.erase(first, kept), lines.begin(), lines.end());
}

int32_t ZLineTable::FindLine(int32_t index) const
{
    return std::min(
        int32_t(std::ranges::lower_bound(m_lines, index, {}, &Line::End) - m_lines.begin()), GetCount() - 1);
}

int32_t ZLineTable::GetWidest() const
{
    return std::ranges::max(m_lines, {}, &Line::width).width;
}
