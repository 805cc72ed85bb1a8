#include "install/download/md5_list.h"
#include "data/stream/md5.h"
#include "foundation/text/number.h"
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
    if (list.size <= 0 || int64_t(list.chunks.size()) < (list.size - 1) / ChunkSize + 1)
        throw ZException("The MD5 list is incomplete.", ZErrorCode::CorruptContent);
    return list;
}

ZMd5List ZMd5List::Make(ZStream& content)
{
    ZMd5List list;
    ZMd5Stream whole;
    const auto buffer = std::make_unique<char[]>(ChunkSize);
    while (const int64_t count = content.Read(buffer.get(), ChunkSize)) {
        ZMd5Stream chunk;
        chunk.Write(buffer.get(), count);
        whole.Write(buffer.get(), count);
        list.chunks.push_back(chunk.GetDigestText());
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
