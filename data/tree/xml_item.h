#pragma once
#include "data/tree/node_pool.h"
#include "data/tree/variant.h"
#include "foundation/text/fold.h"
#include <iterator>
#include <list>
#include <utility>

class ZRandomState;

// The name of an attribute with its hash, which lookups compare first. The case of ASCII letters doesn't matter.
// A literal does wherever a key is asked for; a loop over many items keeps the key outside.
class ZXmlKey {
public:
    ZXmlKey(ZString name)
        : m_hash(NameHash(name))
        , m_name(std::move(name))
    {
    }
    ZXmlKey(const char* latin1)
        : ZXmlKey(ZString(latin1))
    {
    }

    const ZString& GetName() const { return m_name; }
    bool operator==(const ZXmlKey& other) const;

    static uint32_t NameHash(std::u16string_view name);

private:
    uint32_t m_hash;
    ZString m_name;
};

struct ZXmlAttribute {
    ZXmlKey key;
    ZVariant value;
};
using ZXmlAttributeList = std::list<ZXmlAttribute, ZNodePool<ZXmlAttribute>>;

template <class Item> class ZXmlSubItemIterator;
template <class Item> class ZXmlTreeIterator;

// The document tree behind every settings file, preset, catalogue and window description. An item has a name, a value,
// attributes and sub-items, both in the order of the document:
//
//     ZXmlItem tree("settings");
//     tree.SetAttribute("zoom", 2);
//     tree.GetOrAddSubItem("folders").AddSubItem("folder").SetAttribute("path", path);
//     tree.SaveToFile(file);
//
//     tree.LoadFromFile(file);
//     int zoom = tree.GetAttributeInt("zoom", 1);
//     for (ZXmlItem& folder : tree.GetSubItem("folders").SubItems("folder"))
//         Add(folder.GetAttributeText("path"));
//
// Sub-items are found by name whatever its case and accents; the first match counts. References to items and attribute
// values hold until that item or attribute is removed. A tree belongs to one thread at a time.
class ZXmlItem {
public:
    using SubItemList = std::list<ZXmlItem, ZNodePool<ZXmlItem>>;
    using iterator = SubItemList::iterator;
    using const_iterator = SubItemList::const_iterator;

    ZXmlItem() = default;
    explicit ZXmlItem(ZString name)
        : m_name(std::move(name))
    {
    }
    ZXmlItem(const ZXmlItem& source);
    ZXmlItem(ZXmlItem&& source) noexcept;
    // The item keeps its place in its parent and its flags. The source may lie inside this item.
    ZXmlItem& operator=(const ZXmlItem& source);
    ZXmlItem& operator=(ZXmlItem&& source) noexcept;

    const ZString& GetName() const { return m_name; }
    void SetName(ZString name) { m_name = std::move(name); }
    const ZVariant& GetValue() const { return m_value; }
    ZVariant& GetValue() { return m_value; }
    void SetValue(ZVariant value) { m_value = std::move(value); }

    // Flags for the tree's user; they are never stored, copied or cleared.
    uint8_t GetFlags() const { return m_flags; }
    void SetFlags(uint8_t flags) { m_flags = flags; }

    // Removes the value, the attributes and the sub-items; the name stays.
    void Clear();

    // --- Attributes ---

    bool HasAttribute(const ZXmlKey& key) const { return FindAttribute(key); }
    // The value, or null.
    const ZVariant* FindAttribute(const ZXmlKey& key) const;
    // Throws when there is none.
    const ZVariant& GetAttribute(const ZXmlKey& key) const;
    ZString GetAttributeText(const ZXmlKey& key, const ZString& otherwise = {}) const;
    int32_t GetAttributeInt(const ZXmlKey& key, int32_t otherwise = 0) const;
    int64_t GetAttributeInt64(const ZXmlKey& key, int64_t otherwise = 0) const;
    double GetAttributeDouble(const ZXmlKey& key, double otherwise = 0) const;
    bool GetAttributeBool(const ZXmlKey& key, bool otherwise = false) const;

    // Replaces the value in its place, or appends the attribute.
    void SetAttribute(const ZXmlKey& key, ZVariant value);
    void RemoveAttribute(const ZXmlKey& key);

    // For iterating over all attributes. A document may hold a name twice; lookups take the first.
    const ZXmlAttributeList& GetAttributes() const { return m_attributes; }
    ZXmlAttributeList& GetAttributes() { return m_attributes; }

    // --- Sub-items ---

    // for (ZXmlItem& sub : item). Items appended meanwhile are reached too.
    iterator begin() { return m_subItems.begin(); }
    iterator end() { return m_subItems.end(); }
    const_iterator begin() const { return m_subItems.begin(); }
    const_iterator end() const { return m_subItems.end(); }
    int32_t GetSubItemCount() const { return int32_t(m_subItems.size()); }
    // for (ZXmlItem& sub : item.SubItems("name"))
    ZXmlSubItemIterator<ZXmlItem> SubItems(ZString name);
    ZXmlSubItemIterator<const ZXmlItem> SubItems(ZString name) const;
    // This item and everything below it, each item before its sub-items: for (ZXmlItem& item : root.Tree())
    ZXmlTreeIterator<ZXmlItem> Tree();
    ZXmlTreeIterator<const ZXmlItem> Tree() const;

    // Null for a root.
    ZXmlItem* GetParent() { return m_parent; }
    const ZXmlItem* GetParent() const { return m_parent; }
    // The item after this one in the parent, or null.
    ZXmlItem* GetNext() { return const_cast<ZXmlItem*>(std::as_const(*this).GetNext()); }
    const ZXmlItem* GetNext() const;

    bool HasSubItem(const ZString& name) const { return FindSubItem(name); }
    // The first sub-item of that name, or null.
    ZXmlItem* FindSubItem(const ZString& name) { return const_cast<ZXmlItem*>(std::as_const(*this).FindSubItem(name)); }
    const ZXmlItem* FindSubItem(const ZString& name) const;
    // Throws when there is none.
    ZXmlItem& GetSubItem(const ZString& name) { return const_cast<ZXmlItem&>(std::as_const(*this).GetSubItem(name)); }
    const ZXmlItem& GetSubItem(const ZString& name) const;
    ZXmlItem& GetOrAddSubItem(const ZString& name);
    // The first sub-item of that name whose attribute equals the value (as ZVariant compares), or null.
    ZXmlItem* FindSubItemWhere(const ZString& name, const ZXmlKey& attribute, const ZVariant& value);
    ZXmlItem& GetOrAddSubItemWhere(const ZString& name, const ZXmlKey& attribute, const ZVariant& value);
    // The first sub-item of that name whose own value is the text, or null.
    ZXmlItem* FindSubItemWithValue(const ZString& name, const ZString& text);

    // Appends an item, or a copy of one with all that is below it, and gives it.
    ZXmlItem& AddSubItem(ZString name);
    ZXmlItem& AddSubItem(const ZXmlItem& source);
    void AppendSubItemCopies(const ZXmlItem& source);
    // Sets the source's attributes here and appends copies of its sub-items.
    void MergeFrom(const ZXmlItem& source);

    // Moves this item within its parent or to another one, which it must not hold. References to it stay valid.
    void MoveTo(ZXmlItem& parent, iterator before);
    // Takes this item out of its parent and destroys it; a root stays.
    void Remove();
    void ClearSubItems() { m_subItems.clear(); }

    // --- Searches of everything below this item ---

    // The first item of that name at any depth, each item before its sub-items, or null.
    ZXmlItem* FindSubItemDeep(const ZString& name);
    int32_t CountSubItems(const ZString& name) const;
    std::vector<ZXmlItem*> CollectSubItems(const ZString& name);
    // Counts the items of that name for which matches(text of the first attribute, a blank, text of the second) is
    // true.
    template <class Matches>
    int32_t CountMatches(const ZString& name, const ZXmlKey& first, const ZXmlKey& second, Matches&& matches) const;

    // Sorts by the attribute's text, ignoring case and accents. The sort is stable.
    void SortSubItemsByAttribute(const ZXmlKey& attribute);
    // Mixes another tree into this one at random. Items that match one here are removed from the source.
    void RandomMerge(ZXmlItem& source, bool recurse, ZRandomState& random);

    // --- The value as bytes ---

    void SetValueBuffer(const void* data, int64_t length, bool compress = false)
    {
        m_value.SetBuffer(data, length, compress);
    }
    // Writes the bytes and rewinds the stream. A text may hold compressed bytes; only the caller knows.
    void ReadValueInto(ZStream& stream, bool compressedText = false) const;
    enum class TooShort { Throw, Accept, FillWithZeros };
    // Fills the buffer and gives the number of bytes that the value had for it. A value that can't be decoded throws
    // with Throw; otherwise it counts as no bytes, and the buffer is 0.
    int64_t ReadValueBytes(void* buffer, int64_t size, bool compressedText, TooShort tooShort) const;

    // --- Stored forms ---

    // Replaces this tree by the stored one, whatever its form: ZBX or text XML, each plain or zlib-compressed, or the
    // "$" text. Damage is no failure: of plain text XML the tree holds what stands before it, of every other form
    // nothing.
    void Load(ZStream& stream);
    void LoadFromFile(const ZString& path);
    // As Load, but any damage throws, also a text that ends inside an element.
    void LoadChecked(ZStream& stream);
    // As ZBX, the compact form. The old file stays whole until the new one is complete.
    void SaveToFile(const ZString& path, bool compressed = true) const;
    // "$" and the Base64 text of the compressed ZBX form.
    ZString SaveToText() const;

    // These read one form each, compressed or not. Damage throws, but text XML may end inside an element.
    void LoadZbx(ZStream& stream);
    void SaveZbx(ZStream& stream, bool compressed) const;
    void LoadXmlText(ZStream& stream);
    // Indented for people, or compact with almost no line breaks; compressed text is always compact.
    void SaveXmlText(ZStream& stream, bool compressed = false, bool compact = false) const;

private:
    // Sets the parent link of the sub-items from that one to the last.
    void AdoptSubItems(iterator first) noexcept;

    ZXmlItem* m_parent = nullptr;
    // Where the parent's list holds this item.
    iterator m_place;
    SubItemList m_subItems;
    ZXmlAttributeList m_attributes;
    ZString m_name;
    ZVariant m_value;
    uint8_t m_flags = 0;
};

// What SubItems gives: for a range-based loop, or step by step. It stands before the first item until the first step.
template <class Item> class ZXmlSubItemIterator {
public:
    ZXmlSubItemIterator(Item* first, ZString name)
        : m_first(first)
        , m_name(std::move(name))
    {
    }

    // Steps to the next item of the name; false when there is none.
    bool Next() { return Step(std::u16string_view::npos); }
    // Steps to the next item whose name begins with the iterator's name.
    bool NextPrefix() { return Step(size_t(m_name.Length())); }
    Item& operator*() const { return *m_item; }
    Item* operator->() const { return m_item; }

    ZXmlSubItemIterator begin() const { return ++ZXmlSubItemIterator(*this); }
    std::default_sentinel_t end() const { return {}; }
    ZXmlSubItemIterator& operator++()
    {
        Next();
        return *this;
    }
    bool operator==(std::default_sentinel_t) const { return !m_item; }

private:
    bool Step(size_t comparedLength)
    {
        m_item = m_item ? m_item->GetNext() : std::exchange(m_first, nullptr);
        while (m_item && !EqualNoCaseFolded(m_item->GetName().View().substr(0, comparedLength), m_name))
            m_item = m_item->GetNext();
        return m_item;
    }

    // Null after the first step.
    Item* m_first;
    Item* m_item = nullptr;
    ZString m_name;
};

// The iterator that ZXmlItem::Tree gives. It starts at the root.
template <class Item> class ZXmlTreeIterator {
public:
    explicit ZXmlTreeIterator(Item* root)
        : m_root(root)
        , m_item(root)
    {
    }

    Item& operator*() const { return *m_item; }
    Item* operator->() const { return m_item; }

    ZXmlTreeIterator begin() const { return *this; }
    std::default_sentinel_t end() const { return {}; }
    ZXmlTreeIterator& operator++()
    {
        if (m_item->GetSubItemCount()) {
            m_item = &*m_item->begin();
            return *this;
        }
        while (m_item != m_root && !m_item->GetNext())
            m_item = m_item->GetParent();
        m_item = m_item == m_root ? nullptr : m_item->GetNext();
        return *this;
    }
    bool operator==(std::default_sentinel_t) const { return !m_item; }

private:
    Item* m_root;
    Item* m_item;
};

inline ZXmlSubItemIterator<ZXmlItem> ZXmlItem::SubItems(ZString name)
{
    return {m_subItems.empty() ? nullptr : &m_subItems.front(), std::move(name)};
}

inline ZXmlSubItemIterator<const ZXmlItem> ZXmlItem::SubItems(ZString name) const
{
    return {m_subItems.empty() ? nullptr : &m_subItems.front(), std::move(name)};
}

inline ZXmlTreeIterator<ZXmlItem> ZXmlItem::Tree()
{
    return ZXmlTreeIterator<ZXmlItem>(this);
}
inline ZXmlTreeIterator<const ZXmlItem> ZXmlItem::Tree() const
{
    return ZXmlTreeIterator<const ZXmlItem>(this);
}

template <class Matches>
int32_t ZXmlItem::CountMatches(
    const ZString& name, const ZXmlKey& first, const ZXmlKey& second, Matches&& matches) const
{
    int32_t count = 0;
    for (const ZXmlItem& item : Tree())
        count += &item != this && EqualNoCaseFolded(item.GetName(), name)
            && matches(item.GetAttributeText(first) + u' ' + item.GetAttributeText(second));
    return count;
}
