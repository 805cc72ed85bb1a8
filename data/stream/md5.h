#pragma once
#include "data/stream/stream.h"
#include <array>

using ZMd5Digest = std::array<uint8_t, 16>;

// Takes the MD5 digest of everything that is written to it.
class ZMd5Stream : public ZStream {
public:
    ZMd5Stream() { Reset(); }

    void Write(const void* bytes, int64_t count) override;
    // Starts a new digest.
    void Reset();

    // More bytes may follow; the digest then changes.
    ZMd5Digest GetDigest() const;
    // As 32 upper-case digits.
    ZString GetDigestText() const;

private:
    std::array<uint32_t, 4> m_state;
    uint64_t m_size;
    uint8_t m_block[64];
};
