/*
 * Folds a text in place and orders texts without storing folded copies. The two plain comparisons
 * share CompareBy and differ only in the folding function they pass. CompareNatural instead
 * shortens two views in step, taking a number off both at once where both have one at the start of
 * a token.
 */
#include "foundation/text/fold.h"
#include <algorithm>

ZString FoldAccents(ZString text)
{
    char16_t* data = text.MutableData();
    std::transform(data, data + text.Length(), data, FoldAccent);
    return text;
}

template <class Fold> static int32_t CompareBy(std::u16string_view a, std::u16string_view b, Fold fold)
{
    const size_t length = std::min(a.size(), b.size());
    // Only differing characters are folded, so equal ones cost no table access.
    for (size_t i = 0; i < length; ++i)
        if (a[i] != b[i])
            if (int32_t difference = fold(a[i]) - fold(b[i]))
                return difference;
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

int32_t CompareNoCaseFolded(std::u16string_view a, std::u16string_view b)
{
    return CompareBy(a, b, FoldCharacter);
}

int32_t CompareAccentInsensitive(std::u16string_view a, std::u16string_view b)
{
    return CompareBy(a, b, FoldAccent);
}

// Takes a number off the text. Signs are digits of a kind here: all that matters is an order.
static int64_t TakeNumber(std::u16string_view& text)
{
    uint64_t value = 0;
    size_t i = 0;
    for (; i < text.size() && ((text[i] >= '0' && text[i] <= '9') || text[i] == '+' || text[i] == '-'); ++i)
        value = value * 10 + uint64_t(int64_t(text[i]) - '0');
    text.remove_prefix(i);
    return int64_t(value);
}

int32_t CompareNatural(std::u16string_view a, std::u16string_view b)
{
    const auto startsNumber = [](std::u16string_view text) {
        return !text.empty() && ((text[0] >= '0' && text[0] <= '9') || text[0] == '+' || text[0] == '-');
    };
    // Takes off one blank at most, and reads text[0], so the text must not be empty.
    const auto skipBlank = [](std::u16string_view& text) { text.remove_prefix(text[0] <= ' '); };
    // Digits inside a word are characters like others: a number begins a text or follows a blank.
    bool atToken = true;
    while (!a.empty() && !b.empty()) {
        if (atToken && startsNumber(a) && startsNumber(b)) {
            const int64_t x = TakeNumber(a);
            const int64_t y = TakeNumber(b);
            if (x != y)
                return x < y ? -1 : 1;
            // Whichever text has something left comes later: "2" stands before "2a".
            if (a.empty() || b.empty())
                break;
            skipBlank(a);
            skipBlank(b);
            // atToken stays true, so another number may follow directly.
            continue;
        }
        const char16_t c = FoldCharacter(a[0]);
        if (int32_t difference = c - FoldCharacter(b[0]))
            return difference;
        // The folded characters are equal here, so this holds for both texts.
        atToken = c <= ' ';
        a.remove_prefix(1);
        b.remove_prefix(1);
    }
    return int32_t(!a.empty()) - int32_t(!b.empty());
}
