/*
 * Builds a text by inserting arguments into a pattern. Parse puts the literal text into m_text and
 * notes in m_slots, by index, where each argument belongs. Each Add method then takes the next
 * slot, and AddText inserts the value and moves the slots still to be filled. This only works when
 * arguments come in the order of their indexes.
 */
#include "foundation/text/format.h"
#include "foundation/text/exception.h"
#include <algorithm>

// Reads a minus sign and digits, at most maxLength characters, and moves the position behind them.
static int32_t ReadNumber(std::u16string_view pattern, size_t& position, size_t maxLength)
{
    // The sign counts towards maxLength, and the small limits used here keep the value from
    // overflowing.
    const size_t end = std::min(pattern.size(), position + maxLength);
    const bool negative = position < end && pattern[position] == '-';
    position += negative;
    int32_t value = 0;
    for (; position < end && pattern[position] >= '0' && pattern[position] <= '9'; ++position)
        value = value * 10 + (pattern[position] - '0');
    return negative ? -value : value;
}

ZPlaceholder ZPlaceholder::Read(std::u16string_view pattern, size_t& position)
{
    ZPlaceholder result;
    // Without digits the index is 0, so "{}" means the first argument.
    result.index = ReadNumber(pattern, position, 3);
    if (result.index < 0 || result.index > 31)
        throw ZException("Formatting string names an argument outside 0 to 31.");
    // Other characters, such as ":" and ";", are passed over. One is needed between index and
    // fill: "{002}" would name argument 2.
    while (position < pattern.size() && pattern[position] != '}') {
        const char16_t flag = pattern[position++];
        if (flag == 'x') {
            result.hexadecimal = true;
        } else if (flag == '+') {
            result.plusSign = true;
        } else if (flag == '.') {
            result.precision = int8_t(ReadNumber(pattern, position, 2));
        } else if (flag == ' ' || flag == '0') {
            // The flag itself is the fill, and the width follows: "02" means zeros up to two
            // digits. In "{0:2}" there is no fill flag, so the width stays 0.
            result.fill = char(flag);
            result.width = int8_t(ReadNumber(pattern, position, 2));
        }
    }
    if (position == pattern.size())
        throw ZException("Formatting string ends in an argument specification.");
    ++position;
    return result;
}

void ZFormat::Parse(const ZString& pattern)
{
    const std::u16string_view view = pattern;
    m_text.Reserve(pattern.Length() + 16);
    size_t i = 0;
    while (i < view.size()) {
        const size_t special = std::min(view.find_first_of(u"{}", i), view.size());
        m_text.Append(view.substr(i, special - i));
        i = special + 1;
        if (special == view.size())
            break;
        // A brace that begins no placeholder is dropped and the character behind it is taken
        // literally: "}}" gives "}", and "a}b" gives "ab".
        if (view[special] == '}' || view.substr(i).starts_with(u'{')) {
            m_text.Append(view.substr(std::min(i, view.size()), 1));
            ++i;
            continue;
        }
        const ZPlaceholder placeholder = ZPlaceholder::Read(view, i);
        // Indexes the pattern leaves out keep position -1 in their slots.
        m_slotCount = std::max(m_slotCount, placeholder.index + 1);
        Slot& slot = m_slots[placeholder.index];
        // Cleared before counting, so that a repeated index doesn't count its own earlier place.
        // The last place wins: "{0} {0}" with "a" gives " a".
        slot = {placeholder, -1, 0};
        slot.order = uint8_t(std::count_if(
            m_slots, m_slots + m_slotCount, [this](const Slot& other) { return other.position == m_text.Length(); }));
        slot.position = m_text.Length();
    }
}

const ZFormat::Slot& ZFormat::NextSlot() const
{
    if (m_nextArgument >= int32_t(std::size(m_slots)))
        throw ZException("Formatting string has more than 32 arguments.");
    // The slot isn't used up here: the number methods look at its placeholder first, and AddText
    // moves on.
    return m_slots[m_nextArgument];
}

ZFormat& ZFormat::AddText(std::u16string_view value)
{
    const Slot filled = NextSlot();
    ++m_nextArgument;
    // An argument without a placeholder is used up but leaves no trace.
    if (filled.position < 0)
        return *this;
    m_text.Insert(filled.position, value);
    // In "{0}{1}" both slots start at 0; order 1 moves the second behind the first value. In
    // "{1}{0}" slot 1 has order 0 and stays, so its value lands in front.
    for (int32_t i = m_nextArgument; i < m_slotCount; ++i) {
        Slot& slot = m_slots[i];
        if (slot.position > filled.position || (slot.position == filled.position && slot.order > filled.order))
            slot.position += int32_t(value.size());
    }
    return *this;
}

ZFormat& ZFormat::AddInt(int64_t value)
{
    const ZPlaceholder& slot = NextSlot().placeholder;
    const ZString digits = ZString::FromInt(value, slot.hexadecimal ? 16 : 10, slot.width, char16_t(slot.fill));
    // The sign is put before the filled digits and doesn't count towards the width: 5 with
    // "{0+:04}" gives "+0005".
    return AddText(slot.plusSign && value > 0 ? "+" + digits : digits);
}

ZFormat& ZFormat::AddUInt(uint64_t value)
{
    const ZPlaceholder& slot = NextSlot().placeholder;
    const ZString digits = ZString::FromUInt(value, slot.hexadecimal ? 16 : 10, slot.width, char16_t(slot.fill));
    return AddText(slot.plusSign && value > 0 ? "+" + digits : digits);
}

ZFormat& ZFormat::AddDouble(double value)
{
    const ZPlaceholder& slot = NextSlot().placeholder;
    const ZString digits = ZString::FromDouble(value, slot.precision);
    // Below this limit a value gets no plus sign, so that 0.00000000005 is written "0.0000".
    return AddText(slot.plusSign && value > 1e-10 ? "+" + digits : digits);
}
