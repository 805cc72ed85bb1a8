#pragma once
#include <cstdint>

// The application's random numbers: a 48-bit linear congruential generator. Good for variety, not for secrets.
class ZRandomState {
public:
    explicit ZRandomState(uint64_t seed)
        : m_state(seed & Mask)
    {
    }

    // The generator that the main thread shares, seeded from the clock at its first use.
    static ZRandomState& Shared();

    uint32_t Next()
    {
        m_state = (m_state * 0x5DEECE66D + 11) & Mask;
        return uint32_t(m_state >> 16);
    }
    // 1 to 32 bits.
    uint32_t NextBits(int count) { return Next() & (0xFFFFFFFFu >> (32 - count)); }
    // From 0 up to, but not including, 1.
    double NextFraction() { return Next() * 0x1p-32; }

private:
    static constexpr uint64_t Mask = (uint64_t(1) << 48) - 1;

    uint64_t m_state;
};
