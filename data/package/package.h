#pragma once
#include "data/tree/xml_item.h"
#include "foundation/text/datetime.h"
#include "platform/file.h"
#include <functional>
#include <memory>
#include <optional>

class ZFileStream;
class ZThreadPool;

// How the blocks and the index of a package are stored; the bits are part of the file.
enum ZPackageFlags : int32_t {
    ZPackage_Compressed = 1,
    ZPackage_PackedIndex = 2,
    // bzip2 in place of zlib.
    ZPackage_Bzip2 = 4,
    // Compress on the calling thread alone. bzip2 always does.
    ZPackage_SingleThread = 8,
    // zlib data doesn't look like zlib data.
    ZPackage_Scrambled = 16,

    ZPackage_Default = ZPackage_Compressed | ZPackage_PackedIndex,
};

// A package file (".pkgm"), open for reading. The tree is its index: items with content have "filestart" and
// "filesize". The file may be replaced meanwhile; one that is changed in place, or goes with its disk, fails to be
// read.
class ZPackage : public ZXmlItem {
public:
    ZPackage();
    ~ZPackage();

    // Throws when the file is no package, or a damaged one.
    void Open(const ZString& path);
    // The same for a package that a stream holds from its start to its end. The stream must stay open, and is read by
    // nobody else meanwhile.
    void LoadIndex(ZStream& stream);
    int32_t GetPackageFlags() const { return m_packageFlags; }
    // Whether another user owns the file that is open, whatever lies at its path by now.
    bool BelongsToOthers() const;

    // The content of an item, from its start to its end; its size is known. Reading throws when the block is damaged or
    // ends early, at the latest with the last byte. The package must stay open. Any thread.
    std::unique_ptr<ZStream> OpenItem(const ZXmlItem& item) const;

private:
    std::unique_ptr<ZFileStream> m_file;
    // Reads the package from a position on. Any thread.
    std::function<int64_t(int64_t position, void* buffer, int64_t count)> m_readAt;
    int64_t m_size = 0;
    int32_t m_packageFlags = 0;
    // The starts of all blocks and of the index, sorted.
    std::vector<int64_t> m_blockEnds;
};

// Gives the content of an item that is being packed, or null when it has none.
using ZPackageSource = std::function<std::unique_ptr<ZStream>(const ZXmlItem& item)>;

// The source for items named "file": the file at their "srcpath", or else at their "path", in the folder.
ZPackageSource MakeFileSource(const ZString& folder);

// A package goes to other machines, where a name that is no UTF-8 means something else or nothing. Throws for such a
// one.
void CheckPackedName(const ZString& name);

// Writes the content of every item of the tree, then the tree as the index, whose items it gives "filestart" and
// "filesize". The pool's threads compress; it is given as many as there are processors. Begins at the output's current
// position, which must be the start of the package file. Checks each "path" and "name" first.
void WritePackage(ZXmlItem& index, ZStream& output, const ZPackageSource& source, ZThreadPool& pool,
    int32_t flags = ZPackage_Default);

// Appends an item "dir" or "file" with that "path", as MakeFileSource and ExtractPackage want them.
void AddPathItem(const ZString& path, ZXmlItem& parent);
void AddPathItems(const ZStringArray& paths, ZXmlItem& parent);

struct ZExtractOptions {
    // The tree to extract in place of the package's own.
    const ZXmlItem* index = nullptr;
    // Gets an item for each installed file and folder. The record and its ancestors count "size" and "count".
    ZXmlItem* record = nullptr;
    // Those of new folders and files.
    platform::Rights rights = platform::Rights::Usual;
    // The time of last change that the files get, in UTC, and a function that gets the MD5 digest of each.
    std::optional<ZDateTime> time;
    std::function<void(const ZXmlItem& item, const ZString& digest)> onWritten;
    // Called with the text to show, and with the bytes done of all; on any thread, but one at a time. May throw to
    // stop.
    std::function<void(const ZString& text)> showStatus;
    std::function<void(int64_t done, int64_t total)> showProgress;
    // Gets a file ending in ".presets" that exists already, in place of replacing it.
    std::function<void(const ZString& path, ZStream& content)> mergePresets;
};

// Writes the "dir" and "file" items that lie directly in the tree below the folder, each file whole or not at all. A
// path that leads out of the folder throws before anything is written.
void ExtractPackage(const ZPackage& package, const ZString& folder, const ZExtractOptions& options = {});
