/*
 * Parse copies the literal text of a pattern to m_text and notes for each placeholder the offset
 * where its argument goes and the flags for its looks. The Add methods then take the arguments in
 * order of their index. Each formats its value by the flags of the next slot and ends in AddText,
 * which inserts the result and moves the slots still to be filled. Offsets refer to the text as it
 * stands, so the pattern has to be parsed before the first argument comes.
 */
#include "foundation/format.h"
#include "foundation/exception.h"
#include <algorithm>

// Reads a minus sign and digits, at most maxLength characters, and moves the position behind them.
static int32_t ReadNumber(std::u16string_view pattern, size_t& position, size_t maxLength)
{
    // The sign counts towards maxLength: with 3 characters "-31" is read whole. Without digits the
    // result is 0, so "{}" means argument 0.
    const size_t end = std::min(pattern.size(), position + maxLength);
    const bool negative = position < end && pattern[position] == '-';
    position += negative;
    int32_t value = 0;
    for (; position < end && pattern[position] >= '0' && pattern[position] <= '9'; ++position)
        value = value * 10 + (pattern[position] - '0');
    return negative ? -value : value;
}

void ZFormat::Parse(const ZString& pattern)
{
    const std::u16string_view view = pattern;
    m_text.Reserve(pattern.Length() + 16);
    size_t i = 0;
    while (i < view.size()) {
        const size_t special = std::min(view.find_first_of(u"{}", i), view.size());
        m_text.Append(view.substr(i, special - i));
        i = special;
        if (i == view.size())
            break;
        // For a doubled brace the second one is copied and both are passed, so "{{" gives "{".
        if (view[i] == '}' || (i + 1 < view.size() && view[i + 1] == '{')) {
            m_text.Append(view.substr(i + 1, 1));
            i += 2;
            continue;
        }

        const int32_t index = ReadNumber(view, ++i, 3);
        if (index < 0 || index >= int32_t(std::size(m_slots)))
            throw ZException("Formatting string names an argument outside 0 to 31.");
        // The highest index plus one, not the number of placeholders: "{5}" alone gives 6.
        m_slotCount = std::max(m_slotCount, index + 1);
        Slot& slot = m_slots[index];
        // Keeps the slot out of the count below when the pattern names it a second time; the later
        // place then replaces the earlier one.
        slot.position = -1;
        // Slots without text between them share an offset, and order tells which comes first. In
        // "{1}{0}" both are at 0, slot 1 with order 0 and slot 0 with order 1.
        slot.order = uint8_t(std::count_if(m_slots, m_slots + m_slotCount,
            [this](const Slot& other) { return other.position == m_text.Length(); }));
        slot.position = m_text.Length();

        while (i < view.size() && view[i] != '}') {
            // Characters that are no flag are passed over, as the ":" in "{0:04}" is. There "0"
            // becomes the fill and 4 the width. Two characters at most are read for a number, so
            // it fits an int8_t.
            const char16_t flag = view[i++];
            if (flag == 'x')
                slot.hexadecimal = true;
            else if (flag == '+')
                slot.plusSign = true;
            else if (flag == '.')
                slot.precision = int8_t(ReadNumber(view, i, 2));
            else if (flag == ' ' || flag == '0') {
                slot.fill = char(flag);
                slot.width = int8_t(ReadNumber(view, i, 2));
            }
        }
        if (i == view.size())
            throw ZException("Formatting string ends in an argument.");
        ++i;
    }
}

const ZFormat::Slot& ZFormat::NextSlot() const
{
    if (m_nextArgument >= int32_t(std::size(m_slots)))
        throw ZException("Formatting string has more than 32 arguments.");
    return m_slots[m_nextArgument];
}

ZFormat& ZFormat::AddText(std::u16string_view value)
{
    const Slot filled = NextSlot();
    ++m_nextArgument;
    // The pattern doesn't name this argument. It is dropped, but has used up its index.
    if (filled.position < 0)
        return *this;
    m_text.Insert(filled.position, value);
    // Slots before m_nextArgument are done. With "{0}-{1}" the offsets are 0 and 1; inserting "12"
    // moves the second to 3, behind the "-".
    for (int32_t i = m_nextArgument; i < m_slotCount; ++i) {
        Slot& slot = m_slots[i];
        if (slot.position > filled.position || (slot.position == filled.position && slot.order > filled.order))
            slot.position += int32_t(value.size());
    }
    return *this;
}

ZFormat& ZFormat::AddInt(int64_t value)
{
    const Slot& slot = NextSlot();
    const ZString digits = ZString::FromInt(value, slot.hexadecimal ? 16 : 10, slot.width, char16_t(slot.fill));
    // The plus is put before the padded digits, so it comes on top of the width. Zero gets none.
    return AddText(slot.plusSign && value > 0 ? "+" + digits : digits);
}

ZFormat& ZFormat::AddUInt(uint64_t value)
{
    const Slot& slot = NextSlot();
    const ZString digits = ZString::FromUInt(value, slot.hexadecimal ? 16 : 10, slot.width, char16_t(slot.fill));
    return AddText(slot.plusSign && value > 0 ? "+" + digits : digits);
}

ZFormat& ZFormat::AddDouble(double value)
{
    const Slot& slot = NextSlot();
    const ZString digits = ZString::FromDouble(value, slot.precision);
    // Values up to 1e-10 count as zero here and get no plus.
    return AddText(slot.plusSign && value > 1e-10 ? "+" + digits : digits);
}
