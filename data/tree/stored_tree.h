#pragma once
#include "data/stream/memory_stream.h"
#include "data/tree/xml_item.h"

// What the stored forms of a tree share. Only zbx.cpp, xml_text.cpp and tree_file.cpp use it.

// Refuses a tree that is larger than any real one: a small compressed file can hold any number of levels and nodes, a
// tree is walked by recursion, and a node of three bytes takes two hundred in memory. The writers count as the readers
// do, so that no file is written that can't be read again.
class TreeLimits {
public:
    static constexpr int32_t MaxLevels = 1024;
    static constexpr size_t MaxNodes = 8'000'000;

    // The root has depth 0.
    void AddItem(int32_t depth)
    {
        if (depth >= MaxLevels)
            Refuse("The tree has too many levels.");
        AddNodes(1);
    }
    void AddNodes(size_t count)
    {
        if ((m_nodes += count) > MaxNodes)
            Refuse("The tree has too many elements and attributes.");
    }

private:
    [[noreturn]] static void Refuse(const char* message);

    size_t m_nodes = 0;
};

// The remaining bytes of a stream, read for parsing.
class StoredTree {
public:
    explicit StoredTree(ZStream& stream);

    std::string_view GetStoredBytes() const { return m_stored.GetBytes(); }
    // The bytes, inflated if they were compressed. Throws when compressed data is damaged or unreasonably large.
    std::string_view GetBytes();

private:
    ZMemoryStream m_stored;
    ZMemoryStream m_inflated;
};

bool IsZbx(std::string_view data);
// Both parsers replace the tree's content.
void ParseZbx(std::string_view data, ZXmlItem& tree);
// False when the text ends before its root does.
bool ParseXmlText(std::string_view text, ZXmlItem& tree);

// A document repeats a few names all the time: they are decoded and hashed once.
class NameCache {
public:
    // Valid until the next call. decode makes the name of the bytes, which must outlive the cache.
    template <class Decode> const ZXmlKey& Get(std::string_view bytes, Decode&& decode)
    {
        const size_t length = bytes.size();
        Entry& entry
            = m_entries[length ? (length * 5 + uint8_t(bytes[0]) + uint8_t(bytes[length - 1]) * 3) % EntryCount : 0];
        if (entry.bytes != bytes) {
            entry.key = decode(bytes);
            entry.bytes = bytes;
        }
        return entry.key;
    }

private:
    static constexpr size_t EntryCount = 64;

    struct Entry {
        std::string_view bytes;
        ZXmlKey key = "";
    };

    Entry m_entries[EntryCount];
};

// Collects a document's small pieces and hands them to the stream in large ones.
class PieceWriter {
public:
    explicit PieceWriter(ZStream& stream)
        : m_stream(stream)
    {
    }

    // As Next(), at the beginning of an item.
    std::string& Begin(const ZXmlItem& item, int32_t depth)
    {
        m_limits.AddItem(depth);
        m_limits.AddNodes(item.GetAttributes().size());
        return Next();
    }
    // The buffer to append the next piece to.
    std::string& Next()
    {
        if (m_pieces.size() >= 65536)
            Flush();
        return m_pieces;
    }
    void Flush()
    {
        m_stream.Write(m_pieces.data(), m_pieces.size());
        m_pieces.clear();
    }

private:
    ZStream& m_stream;
    std::string m_pieces;
    TreeLimits m_limits;
};
