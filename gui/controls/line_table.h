#pragma once
#include "foundation/text/string.h"
#include <optional>

class ZFont;

// Where the lines of an edited text begin. There is always at least one line.
class ZLineTable {
public:
    struct Line {
        int32_t start = 0;
        // Without the line feed.
        int32_t length = 0;
        // In pixels.
        int32_t width = 0;

        int32_t End() const { return start + length; }
        bool operator==(const Line&) const = default;
    };

    // Lines end at line feeds, and with a width also after the last word that fits.
    void Layout(std::u16string_view text, const ZFont& font, std::optional<int32_t> wrapWidth);
    // After some characters were replaced: breaks only as many lines anew as it must.
    void Update(std::u16string_view text, const ZFont& font, int32_t start, int32_t removed, int32_t inserted);

    const std::vector<Line>& GetLines() const { return m_lines; }
    int32_t GetCount() const { return int32_t(m_lines.size()); }
    const Line& operator[](int32_t line) const { return m_lines[line]; }
    // Where a line was wrapped, the earlier of the two.
    int32_t FindLine(int32_t index) const;
    int32_t GetWidest() const;
    std::optional<int32_t> GetWrapWidth() const { return m_wrapWidth; }

private:
    std::vector<Line> m_lines{1};
    std::optional<int32_t> m_wrapWidth;
};

// Whether the code unit belongs to the character before it: the second half of a surrogate pair, or a combining mark.
inline bool ContinuesCharacter(char16_t c)
{
    return (c & 0xFC00) == 0xDC00 || (c >= 0x0300 && c <= 0x036F);
}

// The nearest index at or before this one that doesn't part a character.
inline int32_t ToCharacterStart(std::u16string_view text, int32_t index)
{
    while (index > 0 && index < std::ssize(text) && ContinuesCharacter(text[index]))
        --index;
    return index;
}

// The index behind the character that begins at this one.
inline int32_t SkipCharacter(std::u16string_view text, int32_t index)
{
    do
        ++index;
    while (index < std::ssize(text) && ContinuesCharacter(text[index]));
    return index;
}
