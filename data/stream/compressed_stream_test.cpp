#include "data/stream/compressed_stream.h"
#include "data/stream/memory_stream.h"
#include <gtest/gtest.h>

namespace {

enum class Method { Zlib, ScrambledZlib, Bzip2 };

class CompressedStream : public testing::TestWithParam<Method> {
protected:
    static std::unique_ptr<ZCompressedStream> Make(ZStream& other, ZCompression direction)
    {
        if (GetParam() == Method::Bzip2)
            return std::make_unique<ZBzip2Stream>(other, direction);
        return std::make_unique<ZZlibStream>(other, direction, 100, GetParam() == Method::ScrambledZlib);
    }

    static std::string Compress(const std::string& bytes, int64_t pieceSize = 1000)
    {
        ZMemoryStream target;
        auto stream = Make(target, ZCompression::Compress);
        for (int64_t i = 0; i < int64_t(bytes.size()); i += pieceSize)
            stream->Write(bytes.data() + i, std::min(pieceSize, int64_t(bytes.size()) - i));
        stream->Finish();
        return std::string(target.GetBytes());
    }

    static std::string Content(int size)
    {
        std::string bytes;
        for (uint32_t i = 0, state = 1; i < uint32_t(size); ++i, state = state * 1664525 + 1013904223)
            bytes += i % 100 < 50 ? char(state >> 24) : 'x';
        return bytes;
    }
};

INSTANTIATE_TEST_SUITE_P(
    Methods, CompressedStream, testing::Values(Method::Zlib, Method::ScrambledZlib, Method::Bzip2));

}

TEST_P(CompressedStream, GivesBackWhatWasWritten)
{
    for (int size : {0, 1, 100000}) {
        const std::string bytes = Content(size);
        const std::string compressed = "head" + Compress(bytes) + "tail";
        ZMemoryStream source(compressed.data(), int64_t(compressed.size()));
        source.Seek(4);
        auto stream = Make(source, ZCompression::Decompress);
        // Twice: going back begins where the compressed data does.
        for (int round = 0; round < 2; ++round) {
            ZMemoryStream read;
            EXPECT_EQ(stream->CopyTo(read), size);
            EXPECT_EQ(read.GetBytes(), bytes);
            EXPECT_TRUE(stream->IsEnd());
            if (GetParam() == Method::Bzip2 && size) {
                EXPECT_THROW(stream->Seek(0), ZException);
                break;
            }
            stream->Seek(0);
            EXPECT_EQ(stream->GetPosition(), 0);
        }
    }
}

TEST_P(CompressedStream, ThrowsOnDamagedData)
{
    const std::string bytes = Content(20000);
    const std::string compressed = Compress(bytes);
    auto read = [](const std::string& damaged) {
        ZMemoryStream source(damaged.data(), int64_t(damaged.size())), target;
        Make(source, ZCompression::Decompress)->CopyTo(target);
    };
    read(compressed);
    for (size_t size = 0; size < compressed.size(); size += 97)
        EXPECT_THROW(read(compressed.substr(0, size)), ZException) << size;
    EXPECT_THROW(read(compressed.substr(0, compressed.size() - 1)), ZException);
    for (size_t i = 0; i < compressed.size(); i += 89) {
        std::string damaged = compressed;
        damaged[i] = char(damaged[i] ^ 0x55);
        EXPECT_THROW(read(damaged), ZException) << i;
    }
}

TEST(ZlibStream, WritesTheStandardFormat)
{
    ZMemoryStream target;
    ZZlibStream stream(target, ZCompression::Compress, 10);
    stream.Write("hello", 5);
    stream.Finish();
    // Quality 10 stores: header, one stored block, checksum.
    EXPECT_EQ(target.GetBytes(),
        std::string_view("\x78\x01\x01\x05\x00\xFA\xFF"
                         "hello"
                         "\x06\x2C\x02\x15",
            16));
}
