#include "install/download/chunk_verifier.h"
#include "data/stream/memory_stream.h"
#include <gtest/gtest.h>

// Long enough for every place of the buffer to be used again.
TEST(ChunkVerifier, PassesOnAllThatIsCorrect)
{
    constexpr int64_t size = 40 * ZMd5List::ChunkSize + 5;
    std::string content(size, '\0');
    for (int64_t i = 0; i < size; ++i)
        content[size_t(i)] = char(i * i >> 16);
    ZMemoryStream stream;
    stream.Write(content.data(), size);
    stream.Seek(0);
    const ZMd5List list = ZMd5List::Make(stream);

    constexpr int64_t start = 3 * ZMd5List::ChunkSize;
    constexpr int64_t damage = 37 * ZMd5List::ChunkSize;
    for (const bool isDamaged : {false, true}) {
        content[damage] = char(content[damage] ^ isDamaged);
        int64_t position = start;
        ZChunkVerifier verifier(list, start, [&](const char* bytes, int64_t count) {
            EXPECT_EQ(content.compare(size_t(position), size_t(count), bytes, size_t(count)), 0) << position;
            position += count;
        });
        const auto send = [&] {
            for (int64_t i = start; i < size; i += 100'000)
                verifier.Write(content.data() + i, std::min<int64_t>(100'000, size - i));
            verifier.Flush();
        };
        if (isDamaged) {
            EXPECT_THROW(send(), ZException);
        } else {
            EXPECT_NO_THROW(send());
        }
        EXPECT_EQ(position, isDamaged ? damage : size);
    }
}
