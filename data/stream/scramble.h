#pragma once
#include <cstdint>

constexpr uint8_t ScrambleStart = 0x5A;

// Makes stored bytes unreadable for the curious; a second call with the same key makes them readable again. The key
// moves on, so that a long block can be done in pieces. The odd addend and the even mask let it take all 256 values.
inline void ScrambleBytes(uint8_t* bytes, int64_t count, uint8_t& key)
{
    for (int64_t i = 0; i < count; ++i) {
        bytes[i] ^= key;
        key = uint8_t((key + 0x3D) ^ 0xA6);
    }
}
