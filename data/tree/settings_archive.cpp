/*
 * Moves values between variables and the attributes of one XML element; the same call loads or
 * stores, depending on the archive. Serialize leaves a default value out of the element, so
 * loading must be given the same default as storing. SerializeAlways writes whatever the value is,
 * and in loading a missing attribute leaves the variable as it was. Lists give each value its own
 * numbered name and can also load an older form, a sub-item with a "value" attribute.
 */
#include "data/tree/settings_archive.h"
#include "foundation/text/number.h"
#include <cmath>

// The flag counts only on the topmost item, which is the element itself when it has no parent.
bool ZSettingsArchive::IsPreset() const
{
    const ZXmlItem* root = &m_element;
    while (root->GetParent())
        root = root->GetParent();
    return root->GetFlags() & PresetFlag;
}

void ZSettingsArchive::Serialize(const ZXmlKey& key, bool& value, bool byDefault) const
{
    if (m_isStoring)
        return Store(key, value, value == byDefault);
    value = m_element.GetAttributeBool(key, byDefault);
}

void ZSettingsArchive::Serialize(const ZXmlKey& key, int32_t& value, int32_t byDefault) const
{
    if (m_isStoring)
        return Store(key, value, value == byDefault);
    value = m_element.GetAttributeInt(key, byDefault);
}

void ZSettingsArchive::Serialize(const ZXmlKey& key, double& value, double byDefault) const
{
    // The tolerance takes rounding errors for the default. NaN fails the comparison and is stored,
    // but loading turns it back into the default.
    if (m_isStoring)
        return Store(key, value, std::abs(value - byDefault) < 1e-10);
    const double loaded = m_element.GetAttributeDouble(key, byDefault);
    value = std::isfinite(loaded) ? loaded : byDefault;
}

void ZSettingsArchive::SerializeAlways(const ZXmlKey& key, bool& value) const
{
    if (m_isStoring)
        return m_element.SetAttribute(key, value);
    // Only loading gets here. The present value serves as the default, so it stays when the
    // attribute is missing.
    Serialize(key, value, value);
}

void ZSettingsArchive::SerializeAlways(const ZXmlKey& key, int32_t& value) const
{
    if (m_isStoring)
        return m_element.SetAttribute(key, value);
    Serialize(key, value, value);
}

void ZSettingsArchive::SerializeAlways(const ZXmlKey& key, int64_t& value) const
{
    if (m_isStoring)
        return m_element.SetAttribute(key, value);
    value = m_element.GetAttributeInt64(key, value);
}

void ZSettingsArchive::SerializeAlways(const ZXmlKey& key, double& value) const
{
    if (m_isStoring)
        return m_element.SetAttribute(key, value);
    Serialize(key, value, value);
}

void ZSettingsArchive::SerializeAlways(const ZXmlKey& key, ZString& value) const
{
    if (m_isStoring)
        return m_element.SetAttribute(key, value);
    value = m_element.GetAttributeText(key, value);
}

// With the prefix "x" and the number 1, two values are named "x1" and "x2". The 64-bit number
// can't overflow when a list begins near the 32-bit limit.
template <class Value>
void ZSettingsArchive::SerializeList(
    const ZString& prefix, std::span<Value> values, Value byDefault, int64_t number) const
{
    for (size_t i = 0; i < values.size(); ++i) {
        const ZString name = prefix + ZString::FromInt(number++);
        if (m_isStoring) {
            // Loading looks for a sub-item first, so one left behind would hide the attribute
            // stored here.
            DropStored(name);
            // Floats are written even when they equal the default.
            const bool isDefault = !std::same_as<Value, float> && std::abs(double(values[i]) - byDefault) < 1e-10;
            Store(name, values[i], isDefault);
            continue;
        }
        const ZXmlItem* older = m_element.FindSubItem(name);
        const ZVariant* stored = older ? &older->GetAttribute("value") : m_element.FindAttribute(name);
        if (!stored) {
            // Unlike SerializeAlways, a missing entry doesn't keep what the variable held.
            values[i] = byDefault;
        } else if constexpr (std::integral<Value>) {
            values[i] = Value(ParseInt(stored->ToText()));
        } else {
            const auto loaded = Value(stored->ToDouble());
            // Tested after the conversion, since a finite double such as 1e300 can become infinite
            // as a float.
            values[i] = std::isfinite(loaded) ? loaded : byDefault;
        }
    }
}

void ZSettingsArchive::SerializeDoubleList(
    const ZString& prefix, std::span<double> values, double byDefault, int32_t firstNumber) const
{
    SerializeList(prefix, values, byDefault, firstNumber);
}

void ZSettingsArchive::SerializeIntList(
    const ZString& prefix, std::span<int32_t> values, int32_t byDefault, int32_t firstNumber) const
{
    SerializeList(prefix, values, byDefault, firstNumber);
}

void ZSettingsArchive::SerializeFloatList(const ZString& prefix, std::span<float> values, int32_t firstNumber) const
{
    SerializeList(prefix, values, 0.0f, firstNumber);
}

void ZSettingsArchive::DropStored(const ZString& name) const
{
    if (!m_isStoring)
        return;
    // Searches again after each removal, so that several sub-items of the same name all go.
    while (ZXmlItem* old = m_element.FindSubItem(name))
        old->Remove();
}

void ZSettingsArchive::Store(const ZXmlKey& key, ZVariant value, bool isDefault) const
{
    // Not writing isn't enough: with a default of 5 and a 7 stored earlier, the next loading would
    // bring back the 7.
    if (isDefault)
        m_element.RemoveAttribute(key);
    else
        m_element.SetAttribute(key, std::move(value));
}
