#pragma once
#include "data/xml_item.h"
#include <memory>

// A bundle of pictures, fonts, styles and the like that is held in memory, and the tree that names them: its item
// "resources" has one item "resource" with "id", "offset", "size" and "compressed" for each. Ids are found whatever their
// case and accents.
class ZResourceLibrary : public ZXmlItem {
public:
    void LoadFromStream(ZStream& stream);
    void LoadFile(const ZString& path);
    // Uses the bytes where they are, such as those linked into the program: they must outlive the library.
    void LoadFromMemory(std::string_view library);
    void SaveToStream(ZStream& stream) const;

    // Appends a resource, compressed when that makes it smaller.
    void Add(const ZString& id, std::string_view bytes, bool compress = true);

    bool Contains(const ZString& id) const { return FindEntry(id); }
    // The resource from its start, inflated if need be. Throws when there is none of that id. The library must stay.
    std::unique_ptr<ZStream> Open(const ZString& id) const;
    // Its bytes where they lie in memory, for users that need no stream. Throws when they are compressed.
    std::string_view GetBytes(const ZString& id) const;

private:
    struct Entry {
        ZString id;
        int32_t offset;
        int32_t size;
        bool compressed;
    };

    const Entry* FindEntry(const ZString& id) const;
    const Entry& GetEntry(const ZString& id) const;
    std::string_view BytesOf(const Entry& entry) const { return m_data.substr(entry.offset, entry.size); }
    void BuildEntries();

    std::vector<Entry> m_entries;
    std::string m_ownData;
    // m_ownData, or the bytes of LoadFromMemory.
    std::string_view m_data;
};
