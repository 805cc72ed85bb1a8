#include "data/stream/cipher_stream.h"
#include "data/stream/memory_stream.h"
#include <gtest/gtest.h>

namespace {

std::string Encipher(const std::string& plain, const ZString& key)
{
    ZMemoryStream target;
    ZCipherStream cipher(target, key);
    for (char byte : plain)
        cipher.Write(&byte, 1);
    cipher.Finish();
    return std::string(target.GetBytes());
}

}

TEST(CipherStream, IsBlowfish)
{
    // Published test vectors, with the halves of the blocks in little-endian order. A key of 8 bytes is used over and
    // over, so it can be written out to 56.
    ZString key;
    for (int i = 0; i < 7; ++i)
        key.AppendLatin1("\x01\x23\x45\x67\x89\xAB\xCD\xEF");
    EXPECT_EQ(Encipher("\x11\x11\x11\x11\x11\x11\x11\x11", key), "\x80\xC3\xF9\x61\x96\xB0\x81\x22");
    EXPECT_EQ(Encipher(std::string(8, '\0'), ""), "\x45\x97\xF9\x4E\x78\xDD\x98\x61");
}

TEST(CipherStream, ChainsBlocksAndKeepsTheLength)
{
    const ZString key("secret");
    EXPECT_EQ(Encipher("hello\r\n", key), "hello\r\n");
    const std::string plain = "0123456789abcdefXYZ";
    const std::string stored = Encipher(plain, key);
    EXPECT_EQ(stored.size(), plain.size());
    EXPECT_EQ(stored[16], 'X' ^ '8');
    for (int64_t piece : {1, 5, 100}) {
        ZMemoryStream source(stored.data(), int64_t(stored.size()));
        ZCipherStream cipher(source, key);
        std::string read;
        char buffer[100];
        while (int64_t count = cipher.Read(buffer, piece))
            read.append(buffer, size_t(count));
        EXPECT_EQ(read, plain) << piece;
    }
}

TEST(CipherStream, DecryptsTheFirstLineOfAProtectedText)
{
    const auto protect = [](const ZString& key) {
        const std::string stored = Encipher("p\xC3\xA4ssword one\r\nsecond\r\n", key);
        return ZMemoryStream(stored.data(), int64_t(stored.size())).ToBase64Text();
    };
    EXPECT_EQ(DecryptLine(protect("key"), "key"), u"p\u00E4ssword one");
    EXPECT_EQ(DecryptLine(protect(BuiltInCipherKey)), u"p\u00E4ssword one");
    EXPECT_EQ(DecryptLine("", "key"), "");
    EXPECT_THROW(DecryptLine("=", "key"), ZException);
}
