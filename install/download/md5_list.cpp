/*
 * Makes, writes and reads a list of MD5 digests for a large file. Make goes through the content
 * once and feeds each buffer both to the digest of the whole and to those of the chunks. Write
 * puts out digest, size and a "-" line before the chunks, and Read takes the lines in that order,
 * so the two must change together.
 */
#include "install/download/md5_list.h"
#include "data/stream/md5.h"
#include "foundation/text/number.h"
#include <algorithm>
#include <memory>

ZMd5List ZMd5List::Read(ZStream& stream)
{
    ZMd5List list;
    list.digest = stream.ReadLineText();
    list.digest.Trim();
    list.size = ParseInt(stream.ReadLineText());
    stream.ReadLineText();
    for (ZString line; stream.ReadLineUtf8(line); list.chunks.push_back(line)) {
        line.Trim();
        if (line.IsEmpty())
            break;
    }
    // Rounds up without overflow: a size of 1048576 needs one digest, 1048577 needs two. Surplus
    // digests are accepted.
    if (list.size <= 0 || int64_t(list.chunks.size()) < (list.size - 1) / ChunkSize + 1)
        throw ZException("The MD5 list is incomplete.", ZErrorCode::CorruptContent);
    return list;
}

ZMd5List ZMd5List::Make(ZStream& content)
{
    constexpr int64_t bufferSize = 16 * ChunkSize;
    ZMd5List list;
    ZMd5Stream whole;
    const auto buffer = std::make_unique_for_overwrite<char[]>(bufferSize);
    while (const int64_t count = content.Read(buffer.get(), bufferSize)) {
        whole.Write(buffer.get(), count);
        // These views point into the buffer, so they must be digested before the next read
        // overwrites it.
        std::vector<std::string_view> chunks;
        for (int64_t offset = 0; offset < count; offset += ChunkSize)
            chunks.emplace_back(buffer.get() + offset, size_t(std::min(ChunkSize, count - offset)));
        for (const ZMd5Digest& digest : GetMd5Digests(chunks))
            list.chunks.push_back(ToText(digest));
        list.size += count;
    }
    list.digest = whole.GetDigestText();
    return list;
}

void ZMd5List::Write(ZStream& stream) const
{
    for (const ZString& line : {digest, ZString::FromInt(size), ZString("-")})
        stream.WriteLine(line, true);
    for (const ZString& line : chunks)
        stream.WriteLine(line, true);
}
