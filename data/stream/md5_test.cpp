/*
 * Checks the MD5 code in three ways: against known digests, against itself with the input cut into
 * pieces, and the digests made side by side against those of the stream class. The last two take a
 * single ZMd5Stream as the measure, so they rest on the first.
 */
#include "data/stream/md5.h"
#include <gtest/gtest.h>

TEST(Md5, KnownDigests)
{
    struct {
        std::string bytes;
        const char* digest;
    } cases[] = {
        {"", "D41D8CD98F00B204E9800998ECF8427E"},
        {"abc", "900150983CD24FB0D6963F7D28E17F72"},
        {"abcdefghijklmnopqrstuvwxyz", "C3FCD3D76192E4007DFB496CCA67E13B"},
        {"12345678901234567890123456789012345678901234567890123456789012345678901234567890",
            "57EDF4A22BE3C955AC49DA2E2107B67A"},
    };
    // The empty input leaves nothing but padding to hash, while the 80 digits make one whole block
    // with 16 bytes left over.
    for (auto& c : cases) {
        ZMd5Stream md5;
        md5.Write(c.bytes.data(), int64_t(c.bytes.size()));
        EXPECT_EQ(md5.GetDigestText(), c.digest);
    }
}

TEST(Md5, PiecesOfAnySizeGiveTheSameDigest)
{
    const std::string bytes(1000, 'x');
    ZMd5Stream whole;
    whole.Write(bytes.data(), 1000);
    // The sizes lie around the limit for the padding (55, 56) and around the block size (63 to
    // 65); 200 spans several blocks in one write.
    for (int64_t size : {1, 55, 56, 63, 64, 65, 200}) {
        ZMd5Stream md5;
        for (int64_t i = 0; i < 1000; i += size) {
            md5.Write(bytes.data() + i, std::min(size, 1000 - i));
            // Asking for it doesn't end it.
            md5.GetDigest();
        }
        EXPECT_EQ(md5.GetDigest(), whole.GetDigest()) << size;
    }
}

TEST(Md5, DigestsSideBySideAreThoseOfEachPiece)
{
    std::string bytes(20'000, '\0');
    uint32_t state = 1;
    // The top byte of a wrapping 32-bit sequence gives the same varied bytes on each run.
    for (char& c : bytes)
        c = char((state = state * 1664525 + 1013904223) >> 24);
    // Groups that are full, too small, with sizes around a block's end, and one more than fits.
    std::vector<std::string_view> pieces;
    std::vector<ZMd5Digest> expected;
    for (const auto& [count, size] :
        std::vector<std::pair<int, size_t>>{{16, 1024}, {1, 300}, {3, 64}, {4, 0}, {5, 55}, {7, 56}, {17, 1000}}) {
        for (int i = 0; i < count; ++i) {
            // Each piece starts 17 bytes after the previous one, so that neighbours differ and
            // most starts are unaligned. A mix-up of lanes would show.
            pieces.push_back(std::string_view(bytes).substr(17 * pieces.size(), size));
            ZMd5Stream md5;
            md5.Write(pieces.back().data(), int64_t(size));
            expected.push_back(md5.GetDigest());
        }
    }
    EXPECT_EQ(GetMd5Digests(pieces), expected);
    EXPECT_EQ(GetMd5Digests(pieces, ZInstructionSet::Sse2), expected);
}
