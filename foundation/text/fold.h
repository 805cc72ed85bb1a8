#pragma once
#include "foundation/text/string.h"

// How texts compare for people: an accented letter is its base letter, and mostly small and capital letters are equal,
// too. Only the case of the ASCII letters counts as such.

// Per character its distance to its base character, on pages of 256; most characters are on page 0, their own base.
struct ZFoldTable {
    uint8_t pages[256];
    char16_t distances[21][256];
};
extern const ZFoldTable FoldTable;

// "É" gives "E"; what has no accent stays.
inline char16_t FoldAccent(char16_t c)
{
    return c < 0xC0 ? c : char16_t(c - FoldTable.distances[FoldTable.pages[c >> 8]][c & 255]);
}
// "É" gives "e".
inline char16_t FoldCharacter(char16_t c)
{
    return FoldAscii(FoldAccent(c));
}

ZString FoldAccents(ZString text);

// These give a negative number, 0 or a positive one for a before, equal to or after b.

// The order of names: neither case nor accents count.
int32_t CompareNoCaseFolded(std::u16string_view a, std::u16string_view b);
inline bool EqualNoCaseFolded(std::u16string_view a, std::u16string_view b)
{
    return a.size() == b.size() && CompareNoCaseFolded(a, b) == 0;
}
// Ignores accents, but not case.
int32_t CompareAccentInsensitive(std::u16string_view a, std::u16string_view b);
// The order of lists: "Preset 9" stands before "Preset 10". Neither case nor accents count.
int32_t CompareNatural(std::u16string_view a, std::u16string_view b);
