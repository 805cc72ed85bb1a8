#pragma once
#include "data/stream/stream.h"
#include "foundation/cpu_level.h"
#include <array>
#include <string_view>
#include <vector>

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
    uint32_t m_state[4];
    uint64_t m_size;
    char m_block[64];
};

// The digest of each piece of memory. Up to sixteen neighbours of the same size take little longer than one.
std::vector<ZMd5Digest> GetMd5Digests(
    const std::vector<std::string_view>& pieces, ZInstructionSet instructionSetLevel = GetInstructionSetLevel());

// 32 upper-case digits.
ZString ToText(const ZMd5Digest& digest);
