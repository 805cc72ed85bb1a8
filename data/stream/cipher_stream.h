#pragma once
#include "data/stream/stream.h"

// The fraction of pi, where Blowfish's tables begin.
extern const uint32_t BlowfishStart[18 + 4 * 256];

// Enciphers what is written into the stream below, or deciphers what is read from it, with the Blowfish cipher. The
// length stays the same; the last 1 to 7 bytes are hardly protected. A wrong key gives wrong bytes, not an error.
class ZCipherStream : public ZStream {
public:
    // The low bytes of the first 56 characters are the key.
    ZCipherStream(ZStream& other, const ZString& key);

    void Write(const void* bytes, int64_t count) override;
    // Writes the last, incomplete block. Must follow the last write.
    void Finish();
    int64_t Read(void* buffer, int64_t count) override;

private:
    static constexpr int BlockSize = 8;
    struct Block {
        uint32_t left;
        uint32_t right;
    };

    uint32_t Mix(uint32_t half) const;
    Block Encipher(Block block) const;
    Block Decipher(Block block) const;

    ZStream& m_other;
    uint32_t m_tables[18 + 4 * 256];
    // The block that is being collected or delivered.
    uint8_t m_block[BlockSize];
    int64_t m_blockSize = 0;
    int64_t m_delivered = 0;
    Block m_lastPlain = {};
    Block m_lastCipher = {};
};

// The build's setting CORVINTA_CIPHER_KEY.
extern const char BuiltInCipherKey[];

// The first line of a protected text, which is the Base64 form of enciphered UTF-8; empty for an empty text. Throws
// when it holds no line.
ZString DecryptLine(const ZString& protectedText, const ZString& key = BuiltInCipherKey);
