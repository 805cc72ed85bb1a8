#include "data/stream/cipher_stream.h"
#include "data/stream/memory_stream.h"
#include <algorithm>
#include <utility>

ZCipherStream::ZCipherStream(ZStream& other, const ZString& key)
    : m_other(other)
{
    constexpr int keySize = 56;
    uint8_t bytes[keySize] = {};
    for (int i = 0; i < std::min(key.Length(), keySize); ++i)
        bytes[i] = uint8_t(key[i]);
    std::copy(std::begin(BlowfishStart), std::end(BlowfishStart), m_tables);
    for (int i = 0; i < 18 * 4; ++i)
        m_tables[i / 4] ^= uint32_t(bytes[i % keySize]) << (24 - i % 4 * 8);
    Block block = {};
    for (size_t i = 0; i < std::size(m_tables); i += 2) {
        block = Encipher(block);
        m_tables[i] = block.left;
        m_tables[i + 1] = block.right;
    }
}

uint32_t ZCipherStream::Mix(uint32_t half) const
{
    const uint32_t* boxes = m_tables + 18;
    return ((boxes[half >> 24] + boxes[256 + (half >> 16 & 255)]) ^ boxes[512 + (half >> 8 & 255)])
        + boxes[768 + (half & 255)];
}

ZCipherStream::Block ZCipherStream::Encipher(Block block) const
{
    for (int i = 0; i < 16; ++i) {
        block.left ^= m_tables[i];
        block.right ^= Mix(block.left);
        std::swap(block.left, block.right);
    }
    return {block.right ^ m_tables[17], block.left ^ m_tables[16]};
}

ZCipherStream::Block ZCipherStream::Decipher(Block block) const
{
    for (int i = 17; i > 1; --i) {
        block.left ^= m_tables[i];
        block.right ^= Mix(block.left);
        std::swap(block.left, block.right);
    }
    return {block.right ^ m_tables[0], block.left ^ m_tables[1]};
}

void ZCipherStream::Write(const void* bytes, int64_t count)
{
    const uint8_t* source = static_cast<const uint8_t*>(bytes);
    for (int64_t i = 0; i < count; ++i) {
        m_block[m_blockSize++] = source[i];
        if (m_blockSize < BlockSize)
            continue;
        std::memcpy(&m_lastPlain, m_block, BlockSize);
        m_lastCipher = Encipher({m_lastPlain.left ^ m_lastCipher.left, m_lastPlain.right ^ m_lastCipher.right});
        m_other.Write(&m_lastCipher, BlockSize);
        m_blockSize = 0;
    }
}

void ZCipherStream::Finish()
{
    uint8_t last[BlockSize];
    std::memcpy(last, &m_lastPlain, BlockSize);
    for (int64_t i = 0; i < m_blockSize; ++i)
        m_block[i] ^= last[i];
    m_other.Write(m_block, m_blockSize);
    m_blockSize = 0;
}

int64_t ZCipherStream::Read(void* buffer, int64_t count)
{
    uint8_t* target = static_cast<uint8_t*>(buffer);
    int64_t total = 0;
    while (total < count) {
        if (m_delivered == m_blockSize) {
            m_delivered = 0;
            m_blockSize = m_other.Read(m_block, BlockSize);
            if (!m_blockSize)
                break;
            Block cipher = {};
            std::memcpy(&cipher, m_block, size_t(m_blockSize));
            Block plain;
            if (m_blockSize == BlockSize) {
                plain = Decipher(cipher);
                plain = {plain.left ^ m_lastCipher.left, plain.right ^ m_lastCipher.right};
                m_lastCipher = cipher;
            } else {
                plain = {cipher.left ^ m_lastPlain.left, cipher.right ^ m_lastPlain.right};
            }
            m_lastPlain = plain;
            std::memcpy(m_block, &plain, BlockSize);
        }
        const int64_t piece = std::min(count - total, m_blockSize - m_delivered);
        std::memcpy(target + total, m_block + m_delivered, size_t(piece));
        total += piece;
        m_delivered += piece;
    }
    return total;
}

const char BuiltInCipherKey[] = CORVINTA_CIPHER_KEY;

ZString DecryptLine(const ZString& protectedText, const ZString& key)
{
    if (protectedText.IsEmpty())
        return {};
    ZMemoryStream bytes;
    bytes.WriteDecodedText(protectedText, false);
    bytes.Seek(0);
    return ZCipherStream(bytes, key).ReadLineText(true);
}
