#pragma once
#include "data/stream/memory_stream.h"
#include "data/tree/xml_item.h"
#include <memory>

// A bundle of pictures, fonts, styles and the like that is held in memory, and the tree that names them: its item
// "resources" has one item "resource" with "id", "offset", "size" and "compressed" for each. Ids are found whatever
// their case and accents.
class ZResourceLibrary : public ZXmlItem {
public:
    void LoadFromStream(ZStream& stream);
    void LoadFile(const ZString& path);
    // Uses the bytes where they are, such as those linked into the program: they must outlive the library.
    void LoadFromMemory(std::string_view bytes);
    void SaveToStream(ZStream& stream) const;

    // Appends a resource, compressed when that is allowed and makes it smaller.
    void Add(const ZString& id, std::string_view bytes, bool mayCompress = true);
    // Removes all resources and the tree's content.
    void Clear();

    bool Contains(const ZString& id) const { return FindEntry(id); }
    // The resource from its start, inflated if need be. Throws when there is none of that id. The library must stay as
    // it is meanwhile.
    std::unique_ptr<ZStream> Open(const ZString& id) const;
    // The resource's bytes in place, for callers that need no stream. Throws for a compressed resource.
    std::string_view GetBytes(const ZString& id) const;

private:
    struct Entry {
        ZString id;
        int32_t offset;
        int32_t size;
        bool isCompressed;
    };

    const Entry* FindEntry(const ZString& id) const;
    const Entry& GetEntry(const ZString& id) const;
    void LoadIndex(std::string_view index);

    std::vector<Entry> m_entries;
    ZMemoryStream m_data;
};
