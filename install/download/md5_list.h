#pragma once
#include "data/stream/stream.h"

// What a server keeps beside a large file, as text: the MD5 digest of the file, its size, a line for remarks, then the
// digest of each chunk. Only the last chunk may be shorter.
struct ZMd5List {
    static constexpr int64_t ChunkSize = 1 << 20;

    // Throws when the size or a chunk's digest is missing.
    static ZMd5List Read(ZStream& stream);
    // Makes the list for the bytes from the stream's position to its end.
    static ZMd5List Make(ZStream& content);
    void Write(ZStream& stream) const;

    ZString digest;
    int64_t size = 0;
    ZStringArray chunks;
};
