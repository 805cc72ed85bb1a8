#include "data/tree/settings_archive.h"
#include <cmath>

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
    if (m_isStoring)
        return Store(key, value, std::abs(value - byDefault) < 1e-10);
    const double loaded = m_element.GetAttributeDouble(key, byDefault);
    value = std::isfinite(loaded) ? loaded : byDefault;
}

void ZSettingsArchive::Store(const ZXmlKey& key, ZVariant value, bool isDefault) const
{
    if (isDefault)
        m_element.RemoveAttribute(key);
    else
        m_element.SetAttribute(key, std::move(value));
}
