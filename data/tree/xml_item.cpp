/*
 * Keeps a tree of named items: it copies, searches, merges and sorts them and hands out their
 * values as bytes. An item owns its sub-items in a linked list, and each sub-item knows its parent
 * and its own place in that list, so stepping on, moving and removing need no search. Code that
 * puts items into a list has to keep both links right; splicing preserves the place, and
 * AdoptSubItems or AddSubItem sets what is new. Lookups run from front to back and take the first
 * match.
 */
#include "data/tree/xml_item.h"
#include "data/stream/memory_stream.h"
#include "foundation/random.h"
#include "foundation/text/format.h"
#include <algorithm>

// Folding each character first gives "Zoom" and "zoom" the same hash, which operator== relies on.
// The sums wrap around in 32 bits, and an empty name gives 0.
uint32_t ZXmlKey::NameHash(std::u16string_view name)
{
    uint32_t hash = 0;
    for (char16_t c : name) {
        hash += FoldAscii(c);
        hash += hash << 10;
        hash ^= hash >> 6;
    }
    hash += hash << 3;
    hash ^= hash >> 11;
    return hash + (hash << 15);
}

// Different names can share a hash, so equal hashes still need the comparison of names. Names with
// different hashes are different keys, even where the folded comparison would match them.
bool ZXmlKey::operator==(const ZXmlKey& other) const
{
    return m_hash == other.m_hash && EqualNoCaseFolded(m_name, other.m_name);
}

// Copying the list runs this constructor for every level below. The copies start without a parent,
// so each level links its own sub-items. The new item itself is a root with no flags.
ZXmlItem::ZXmlItem(const ZXmlItem& source)
    : m_subItems(source.m_subItems)
    , m_attributes(source.m_attributes)
    , m_name(source.m_name)
    , m_value(source.m_value)
{
    AdoptSubItems(m_subItems.begin());
}

ZXmlItem::ZXmlItem(ZXmlItem&& source) noexcept
    : m_subItems(std::move(source.m_subItems))
    , m_attributes(std::move(source.m_attributes))
    , m_name(std::move(source.m_name))
    , m_value(std::move(source.m_value))
{
    // The sub-items still name the source as their parent.
    AdoptSubItems(m_subItems.begin());
}

ZXmlItem& ZXmlItem::operator=(const ZXmlItem& source)
{
    // The copy is complete before anything here changes, so the source may be this item or lie
    // below it, and a copy that throws leaves this item as it was.
    return *this = ZXmlItem(source);
}

ZXmlItem& ZXmlItem::operator=(ZXmlItem&& source) noexcept
{
    // The source may go with this item's old sub-items.
    ZXmlItem taken(std::move(source));
    m_name = std::move(taken.m_name);
    m_value = std::move(taken.m_value);
    m_attributes = std::move(taken.m_attributes);
    m_subItems = std::move(taken.m_subItems);
    // Until here the sub-items point to the local item, which is about to be destroyed.
    AdoptSubItems(m_subItems.begin());
    return *this;
}

// Only direct sub-items need new links; those further down keep their parent, as it hasn't
// changed.
void ZXmlItem::AdoptSubItems(iterator first) noexcept
{
    for (auto place = first; place != m_subItems.end(); ++place) {
        place->m_parent = this;
        place->m_place = place;
    }
}

void ZXmlItem::Clear()
{
    m_value = ZVariant();
    m_attributes.clear();
    m_subItems.clear();
}

const ZVariant* ZXmlItem::FindAttribute(const ZXmlKey& key) const
{
    for (const ZXmlAttribute& attribute : m_attributes)
        if (attribute.key == key)
            return &attribute.value;
    return nullptr;
}

const ZVariant& ZXmlItem::GetAttribute(const ZXmlKey& key) const
{
    if (auto* value = FindAttribute(key))
        return *value;
    throw ZException(ZFormat("Could not find required attribute ({0}).", key.GetName()));
}

ZString ZXmlItem::GetAttributeText(const ZXmlKey& key, const ZString& otherwise) const
{
    auto* value = FindAttribute(key);
    return value ? value->ToText() : otherwise;
}

// The fallback is for a missing attribute only: one that holds "abc" gives 0, even when the
// fallback is 5. The other typed getters follow the same rule.
int32_t ZXmlItem::GetAttributeInt(const ZXmlKey& key, int32_t otherwise) const
{
    auto* value = FindAttribute(key);
    return value ? value->ToInt() : otherwise;
}

int64_t ZXmlItem::GetAttributeInt64(const ZXmlKey& key, int64_t otherwise) const
{
    auto* value = FindAttribute(key);
    return value ? value->ToInt64() : otherwise;
}

double ZXmlItem::GetAttributeDouble(const ZXmlKey& key, double otherwise) const
{
    auto* value = FindAttribute(key);
    return value ? value->ToDouble() : otherwise;
}

bool ZXmlItem::GetAttributeBool(const ZXmlKey& key, bool otherwise) const
{
    auto* value = FindAttribute(key);
    return value ? value->ToBool() : otherwise;
}

// An existing attribute keeps its position and the spelling of its key; only the value changes.
void ZXmlItem::SetAttribute(const ZXmlKey& key, ZVariant value)
{
    if (auto* existing = const_cast<ZVariant*>(FindAttribute(key)))
        *existing = std::move(value);
    else
        m_attributes.push_back({key, std::move(value)});
}

// Removes the first match only. If the document holds the name twice, lookups find the second one
// from then on.
void ZXmlItem::RemoveAttribute(const ZXmlKey& key)
{
    auto found = std::find_if(
        m_attributes.begin(), m_attributes.end(), [&](const ZXmlAttribute& attribute) { return attribute.key == key; });
    if (found != m_attributes.end())
        m_attributes.erase(found);
}

const ZXmlItem* ZXmlItem::GetNext() const
{
    if (!m_parent)
        return nullptr;
    const iterator next = std::next(m_place);
    return next == m_parent->m_subItems.end() ? nullptr : &*next;
}

const ZXmlItem* ZXmlItem::FindSubItem(const ZString& name) const
{
    for (const ZXmlItem& item : m_subItems)
        if (EqualNoCaseFolded(item.m_name, name))
            return &item;
    return nullptr;
}

const ZXmlItem& ZXmlItem::GetSubItem(const ZString& name) const
{
    if (auto* item = FindSubItem(name))
        return *item;
    throw ZException(ZFormat("Could not find required subitem ({0}).", name));
}

ZXmlItem& ZXmlItem::GetOrAddSubItem(const ZString& name)
{
    auto* item = FindSubItem(name);
    return item ? *item : AddSubItem(name);
}

// An item without the attribute never matches, not even an empty value. A number matches its text,
// so 2 finds "2".
ZXmlItem* ZXmlItem::FindSubItemWhere(const ZString& name, const ZXmlKey& attribute, const ZVariant& value)
{
    for (ZXmlItem& item : SubItems(name)) {
        auto* own = item.FindAttribute(attribute);
        if (own && own->Compare(value) == 0)
            return &item;
    }
    return nullptr;
}

ZXmlItem& ZXmlItem::GetOrAddSubItemWhere(const ZString& name, const ZXmlKey& attribute, const ZVariant& value)
{
    if (auto* item = FindSubItemWhere(name, attribute, value))
        return *item;
    ZXmlItem& item = AddSubItem(name);
    item.SetAttribute(attribute, value);
    return item;
}

ZXmlItem* ZXmlItem::FindSubItemWithValue(const ZString& name, const ZString& text)
{
    const ZVariant value(text);
    for (ZXmlItem& item : SubItems(name))
        if (item.m_value.Compare(value) == 0)
            return &item;
    return nullptr;
}

ZXmlItem& ZXmlItem::AddSubItem(ZString name)
{
    ZXmlItem& item = m_subItems.emplace_back(std::move(name));
    item.m_parent = this;
    item.m_place = std::prev(m_subItems.end());
    return item;
}

ZXmlItem& ZXmlItem::AddSubItem(const ZXmlItem& source)
{
    // The source may hold this item, so the copy is complete before it is appended.
    ZXmlItem copy(source);
    // The new item gets its links first; the assignment fills in the rest, name included, and
    // leaves the links alone.
    return AddSubItem(ZString()) = std::move(copy);
}

void ZXmlItem::AppendSubItemCopies(const ZXmlItem& source)
{
    // Without this, first would be the end of the local list, and AdoptSubItems would run on from
    // there without ever meeting the end of this one.
    if (source.m_subItems.empty())
        return;
    // Copying before appending lets the source be this item itself. The splice moves the nodes, so
    // first then points into this item's list.
    SubItemList copies(source.m_subItems);
    const iterator first = copies.begin();
    m_subItems.splice(m_subItems.end(), copies);
    AdoptSubItems(first);
}

void ZXmlItem::MergeFrom(const ZXmlItem& source)
{
    for (const ZXmlAttribute& attribute : source.m_attributes)
        SetAttribute(attribute.key, attribute.value);
    AppendSubItemCopies(source);
}

// The item must have a parent, and before must belong to the new parent's list, its end included.
// The splice moves the node itself, so m_place stays valid and only the parent changes.
void ZXmlItem::MoveTo(ZXmlItem& parent, iterator before)
{
    parent.m_subItems.splice(before, m_parent->m_subItems, m_place);
    m_parent = &parent;
}

// The item is destroyed here, so a loop has to step past it first, as RandomMerge does.
void ZXmlItem::Remove()
{
    if (m_parent)
        m_parent->m_subItems.erase(m_place);
}

ZXmlItem* ZXmlItem::FindSubItemDeep(const ZString& name)
{
    for (ZXmlItem& item : Tree())
        if (&item != this && EqualNoCaseFolded(item.m_name, name))
            return &item;
    return nullptr;
}

int32_t ZXmlItem::CountSubItems(const ZString& name) const
{
    int32_t count = 0;
    for (const ZXmlItem& item : Tree())
        count += &item != this && EqualNoCaseFolded(item.m_name, name);
    return count;
}

// Collected items may lie below one another; removing an outer one leaves the pointers to the
// inner ones dangling.
std::vector<ZXmlItem*> ZXmlItem::CollectSubItems(const ZString& name)
{
    std::vector<ZXmlItem*> items;
    for (ZXmlItem& item : Tree())
        if (&item != this && EqualNoCaseFolded(item.m_name, name))
            items.push_back(&item);
    return items;
}

// Reads each text once, sorts the places and then moves every item to the end in that order. With
// b, c, a the list becomes b, c, a, then c, a, b, then a, b, c. No item is copied, so references
// stay valid. A missing attribute counts as an empty text.
void ZXmlItem::SortSubItemsByAttribute(const ZXmlKey& attribute)
{
    std::vector<std::pair<ZString, iterator>> order;
    for (auto place = m_subItems.begin(); place != m_subItems.end(); ++place)
        order.emplace_back(place->GetAttributeText(attribute), place);
    std::stable_sort(order.begin(), order.end(),
        [](const auto& a, const auto& b) { return CompareNoCaseFolded(a.first, b.first) < 0; });
    for (auto& [text, place] : order)
        m_subItems.splice(m_subItems.end(), m_subItems, place);
}

// Each draw counts: one more or less changes everything that follows.
void ZXmlItem::RandomMerge(ZXmlItem& source, bool recurse, ZRandomState& random)
{
    if (random.NextBits(1))
        m_value = source.m_value;

    // The step comes before the work because the item may be removed. Copies appended on the way
    // are visited too, as the end is checked anew each time.
    for (auto place = m_subItems.begin(); place != m_subItems.end();) {
        ZXmlItem& item = *place++;
        const bool nextIsAlike = place != m_subItems.end() && EqualNoCaseFolded(place->m_name, item.m_name);
        ZXmlItem* partner = source.FindSubItem(item.m_name);
        // An item without a partner costs no draw.
        if (!partner)
            continue;
        const uint32_t choice = random.NextBits(3);
        // 0 leaves the item as it is. 2 changes the number of items only within a run of the same
        // name; for a lone item it merges like the higher values.
        if (choice == 1) {
            item = *partner;
        } else if (choice == 2 && nextIsAlike) {
            if (random.NextBits(1))
                item.Remove();
            else
                AddSubItem(*partner);
        } else if (choice != 0 && recurse) {
            item.RandomMerge(*partner, true, random);
        }
        // The partner is used up whatever the choice, so the next item of that name meets the next
        // partner, and the loop below sees only what found no match.
        partner->Remove();
    }

    for (const ZXmlItem& item : source) {
        if (!random.NextBits(1))
            continue;
        // Only the name, value and attributes are taken over, not the sub-items.
        ZXmlItem& added = AddSubItem(item.m_name);
        added.m_value = item.m_value;
        added.m_attributes = item.m_attributes;
    }
    for (const ZXmlAttribute& attribute : source.m_attributes)
        if (random.Next() % 3 == 0)
            SetAttribute(attribute.key, attribute.value);
}

void ZXmlItem::ReadValueInto(ZStream& stream, bool compressedText) const
{
    if (m_value.IsEmpty())
        return;
    m_value.WriteToStream(stream, compressedText);
    try {
        stream.Seek(0);
    } catch (const ZException&) {
        // A stream that can't go back was read or written only once anyway.
    }
}

int64_t ZXmlItem::ReadValueBytes(void* buffer, int64_t size, bool compressedText, TooShort tooShort) const
{
    int64_t count = 0;
    ZMemoryStream bytes;
    try {
        // Limiting the output to size keeps the copy below within the buffer.
        if (!m_value.IsEmpty())
            count = m_value.WriteToStream(bytes, compressedText, true, size);
    } catch (const ZException&) {
        if (tooShort == TooShort::Throw)
            throw;
        // The count is still 0, so whatever was written before the failure is dropped and the
        // whole buffer becomes 0, even with Accept.
        tooShort = TooShort::FillWithZeros;
    }
    if (count < size && tooShort == TooShort::Throw && !m_value.IsEmpty())
        throw ZException("Value doesn't have correct format.");
    std::copy_n(bytes.GetData(), count, static_cast<uint8_t*>(buffer));
    // With 3 bytes for a buffer of 8, Accept leaves the last 5 untouched and FillWithZeros clears
    // them; both give 3. An empty value clears the whole buffer and gives 0, even with Throw.
    if (tooShort == TooShort::FillWithZeros || m_value.IsEmpty())
        std::fill_n(static_cast<uint8_t*>(buffer) + count, size - count, uint8_t(0));
    return count;
}
