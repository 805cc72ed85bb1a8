#pragma once
#include "data/tree/xml_item.h"
#include "foundation/text/keyword_table.h"

// Lets one routine both store settings in an element and load them from it:
//
//     void ZThing::Serialize(const ZSettingsArchive& archive)
//     {
//         archive.Serialize("Depth", m_depth, 0.25);
//         archive.Serialize("Mode", m_mode, Mode::Normal, ModeNames);
//     }
//
// Storing leaves out a value that equals its default, and removes what the element held for it before. Loading gives
// a missing value its default.
class ZSettingsArchive {
public:
    static ZSettingsArchive Storing(ZXmlItem& element) { return {element, true}; }
    static ZSettingsArchive Loading(ZXmlItem& element) { return {element, false}; }
    // In the same direction.
    ZSettingsArchive For(ZXmlItem& element) const { return {element, m_isStoring}; }

    bool IsStoring() const { return m_isStoring; }
    ZXmlItem& GetElement() const { return m_element; }

    // Whoever saves or loads a preset sets this flag on the tree's root: the editor's own settings then stay out.
    static constexpr uint8_t PresetFlag = 1;
    bool IsPreset() const;

    void Serialize(const ZXmlKey& key, bool& value, bool byDefault) const;
    void Serialize(const ZXmlKey& key, int32_t& value, int32_t byDefault) const;
    // Equal means within 1e-10. NaN and infinity load as the default.
    void Serialize(const ZXmlKey& key, double& value, double byDefault) const;

    // By name; an unknown name loads as the default.
    template <class Enum> void Serialize(const ZXmlKey& key, Enum& value, Enum byDefault, ZKeywordTable names) const
    {
        if (m_isStoring)
            return Store(key, names[int32_t(value)], value == byDefault);
        const int32_t index = names.Find(m_element.GetAttributeText(key));
        value = index < 0 ? byDefault : Enum(index);
    }

private:
    ZSettingsArchive(ZXmlItem& element, bool isStoring)
        : m_element(element)
        , m_isStoring(isStoring)
    {
    }

    void Store(const ZXmlKey& key, ZVariant value, bool isDefault) const;

    ZXmlItem& m_element;
    bool m_isStoring;
};
