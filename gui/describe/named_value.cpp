/*
 * Keeps an index into a list of names and translates it to and from text and a position between 0
 * and 1. Changes pass through Limit, so the bound index stays inside the list, or at 0 when the
 * list is empty. Whether a fallback exists decides how unknown names are read and how ties between
 * two bands are rounded.
 */
#include "gui/describe/named_value.h"
#include "data/tree/xml_item.h"
#include <algorithm>
#include <cmath>

ZNamedValue::ZNamedValue(const ZKeywordTable& words, int32_t fallback, ZValueBinding<int32_t> index)
    : defaultIndex(fallback)
    , m_fallback(fallback)
    , m_index(index)
{
    for (int32_t i = 0; i < words.GetCount(); ++i)
        m_names.push_back(words[i]);
    Clamp();
}

ZNamedValue::ZNamedValue(ZStringArray names, ZValueBinding<int32_t> index)
    : m_index(index)
{
    SetNames(std::move(names));
    // Read after SetNames has limited the index, so the default is a valid one.
    defaultIndex = m_index.Get();
}

void ZNamedValue::SetNames(ZStringArray names)
{
    m_names = std::move(names);
    Clamp();
}

void ZNamedValue::ReadDescription(const ZXmlItem& item)
{
    ZValueLink::ReadDescription(item);
    const auto read
        = [&](const char* name) { return item.HasAttribute(name) ? Find(item.GetAttributeText(name)) : std::nullopt; };
    // Both are read before anything is set. One alone serves for both: value="b" also makes "b"
    // the default. In a list without a fallback an unknown name counts as a missing attribute.
    const std::optional<int32_t> describedDefault = read("default");
    const std::optional<int32_t> value = read("value");
    if (describedDefault || value) {
        defaultIndex = describedDefault ? *describedDefault : *value;
        SetIndex(value.value_or(defaultIndex));
    }
    Clamp();
}

bool ZNamedValue::Clamp()
{
    return Limit(m_index.Get()) != m_index.Get() && SetIndex(m_index.Get());
}

bool ZNamedValue::ParseValue(const ZString& text)
{
    const std::optional<int32_t> index = Find(text);
    return index && SetIndex(*index);
}

bool ZNamedValue::Step(int32_t count, int32_t)
{
    // The sum is made in 64 bits, so a huge count stops at an end of the list instead of
    // overflowing.
    return SetIndex(Limit(int64_t(m_index.Get()) + count));
}

ZString ZNamedValue::GetIndexText(int32_t index) const
{
    return m_names.empty() ? ZString() : m_names[size_t(Limit(index))];
}

std::optional<int32_t> ZNamedValue::Find(const ZString& name) const
{
    const auto found = std::ranges::find_if(m_names, [&](const ZString& own) { return EqualNoCaseFolded(own, name); });
    return found == m_names.end() ? m_fallback : int32_t(found - m_names.begin());
}

int32_t ZNamedValue::Limit(int64_t index) const
{
    // The inner maximum keeps the upper bound at 0 for an empty list, since std::clamp needs
    // ordered bounds.
    return int32_t(std::clamp<int64_t>(index, 0, std::max(GetStepCount() - 1, 0)));
}

// Every name has an equal band of the travel. The border between two bands goes to the upper word of an enumeration,
// and to the even index of a list.
int32_t ZNamedValue::NormalisedToIndex(double position) const
{
    const double index = (position > 0 ? std::min(position, 1.0) : 0) * GetStepCount() - 0.5;
    return Limit(int64_t(m_fallback ? std::round(index) : std::nearbyint(index)));
}
