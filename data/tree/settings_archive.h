#pragma once
#include "data/tree/xml_item.h"
#include "foundation/text/keyword_table.h"
#include <span>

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

    // For a setting without a default: it is always stored, and keeps its value when it is missing.
    void SerializeAlways(const ZXmlKey& key, bool& value) const;
    void SerializeAlways(const ZXmlKey& key, int32_t& value) const;
    void SerializeAlways(const ZXmlKey& key, int64_t& value) const;
    void SerializeAlways(const ZXmlKey& key, double& value) const;
    void SerializeAlways(const ZXmlKey& key, ZString& value) const;

    // Lists are the attributes "Prefix0", "Prefix1" and so on, or from another number on. Loading looks for the older
    // form first: sub-elements of these names, each with an attribute "value", without which it throws.
    void SerializeDoubleList(
        const ZString& prefix, std::span<double> values, double byDefault, int32_t firstNumber = 0) const;
    void SerializeIntList(
        const ZString& prefix, std::span<int32_t> values, int32_t byDefault, int32_t firstNumber = 0) const;
    // Stores every entry; a missing one loads as 0.
    void SerializeFloatList(const ZString& prefix, std::span<float> values, int32_t firstNumber = 0) const;

    // Calls body(archive) for the sub-element of that name, which is made when it is missing, and goes when it ends up
    // without attributes and sub-elements.
    template <class Body> void SerializeGroup(const ZString& name, Body body) const
    {
        ZXmlItem& group = m_element.GetOrAddSubItem(name);
        body(For(group));
        if (group.GetAttributes().empty() && group.GetSubItemCount() == 0)
            group.Remove();
    }
    // When storing, removes the sub-elements of that name: for a part that is left out, or written from scratch.
    void DropStored(const ZString& name) const;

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
    template <class Value>
    void SerializeList(const ZString& prefix, std::span<Value> values, Value byDefault, int64_t number) const;

    ZXmlItem& m_element;
    bool m_isStoring;
};
