/*
 * Pins the exact bytes that ScrambleBytes makes. Zeros show the key itself, and splitting the
 * block, even with an empty piece, must not change the sequence.
 */
#include "data/stream/scramble.h"

#include <array>
#include <gtest/gtest.h>

// Stored files rely on this very sequence.
TEST(Scramble, ZerosBecomeTheKeySequenceInPiecesOfAnySize)
{
    std::array<uint8_t, 4> bytes = {};
    uint8_t key = ScrambleStart;
    ScrambleBytes(&bytes[0], 1, key);
    ScrambleBytes(&bytes[1], 0, key);
    ScrambleBytes(&bytes[1], 3, key);
    EXPECT_EQ(bytes, (std::array<uint8_t, 4>{0x5A, 0x31, 0xC8, 0xA3}));
    EXPECT_EQ(key, 0x46);
}
