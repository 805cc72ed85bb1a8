#include "data/stream/md5.h"
#include <algorithm>
#include <bit>
#include <utility>

namespace {

using State = std::array<uint32_t, 4>;

// 2^32 times the sines of 1 to 64.
constexpr uint32_t Sines[64] = {
    0xD76AA478,
    0xE8C7B756,
    0x242070DB,
    0xC1BDCEEE,
    0xF57C0FAF,
    0x4787C62A,
    0xA8304613,
    0xFD469501,
    0x698098D8,
    0x8B44F7AF,
    0xFFFF5BB1,
    0x895CD7BE,
    0x6B901122,
    0xFD987193,
    0xA679438E,
    0x49B40821,
    0xF61E2562,
    0xC040B340,
    0x265E5A51,
    0xE9B6C7AA,
    0xD62F105D,
    0x02441453,
    0xD8A1E681,
    0xE7D3FBC8,
    0x21E1CDE6,
    0xC33707D6,
    0xF4D50D87,
    0x455A14ED,
    0xA9E3E905,
    0xFCEFA3F8,
    0x676F02D9,
    0x8D2A4C8A,
    0xFFFA3942,
    0x8771F681,
    0x6D9D6122,
    0xFDE5380C,
    0xA4BEEA44,
    0x4BDECFA9,
    0xF6BB4B60,
    0xBEBFBC70,
    0x289B7EC6,
    0xEAA127FA,
    0xD4EF3085,
    0x04881D05,
    0xD9D4D039,
    0xE6DB99E5,
    0x1FA27CF8,
    0xC4AC5665,
    0xF4292244,
    0x432AFF97,
    0xAB9423A7,
    0xFC93A039,
    0x655B59C3,
    0x8F0CCC92,
    0xFFEFF47D,
    0x85845DD1,
    0x6FA87E4F,
    0xFE2CE6E0,
    0xA3014314,
    0x4E0811A1,
    0xF7537E82,
    0xBD3AF235,
    0x2AD7D2BB,
    0xEB86D391,
};

constexpr int Rotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

template <int i> [[gnu::always_inline]] inline void Step(State& state, const uint32_t* words)
{
    uint32_t& a = state[(64 - i) % 4];
    const uint32_t b = state[(65 - i) % 4];
    const uint32_t c = state[(66 - i) % 4];
    const uint32_t d = state[(67 - i) % 4];
    constexpr int round = i / 16;
    constexpr int word = (round == 0 ? i : round == 1 ? 5 * i + 1 : round == 2 ? 3 * i + 5 : 7 * i) % 16;
    a += words[word] + Sines[i];
    if constexpr (round == 0)
        a += d ^ (b & (c ^ d));
    else if constexpr (round == 1) {
        // Two additions in place of an "or": the first doesn't have to wait for b.
        a += c & ~d;
        a += b & d;
    } else if constexpr (round == 2)
        a += b ^ (c ^ d);
    else
        a += c ^ (b | ~d);
    a = b + std::rotl(a, Rotations[round][i % 4]);
}

template <int... i>
[[gnu::always_inline]] inline void Steps(State& state, const uint32_t* words, std::integer_sequence<int, i...>)
{
    (Step<i>(state, words), ...);
}

void AddBlocks(State& state, const uint8_t* bytes, int64_t blockCount)
{
    static_assert(std::endian::native == std::endian::little);
    State current = state;
    for (; blockCount > 0; --blockCount, bytes += 64) {
        uint32_t words[16];
        std::memcpy(words, bytes, 64);
        const State before = current;
        Steps(current, words, std::make_integer_sequence<int, 64>());
        for (int i = 0; i < 4; ++i)
            current[i] += before[i];
    }
    state = current;
}

}

void ZMd5Stream::Reset()
{
    m_state = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
    m_size = 0;
}

void ZMd5Stream::Write(const void* bytes, int64_t count)
{
    if (count <= 0)
        return;
    const uint8_t* source = static_cast<const uint8_t*>(bytes);
    const int64_t held = m_size % 64;
    m_size += uint64_t(count);
    if (held) {
        const int64_t piece = std::min(count, 64 - held);
        std::memcpy(m_block + held, source, size_t(piece));
        if (held + piece < 64)
            return;
        AddBlocks(m_state, m_block, 1);
        source += piece;
        count -= piece;
    }
    AddBlocks(m_state, source, count / 64);
    std::memcpy(m_block, source + count / 64 * 64, size_t(count % 64));
}

ZMd5Digest ZMd5Stream::GetDigest() const
{
    // A one bit, then zeros up to the size in bits, which ends the last block.
    uint8_t end[128] = {};
    const size_t held = m_size % 64;
    const size_t length = held < 56 ? 64 : 128;
    std::memcpy(end, m_block, held);
    end[held] = 0x80;
    const uint64_t bits = m_size * 8;
    std::memcpy(end + length - 8, &bits, 8);
    State state = m_state;
    AddBlocks(state, end, int64_t(length / 64));
    return std::bit_cast<ZMd5Digest>(state);
}

ZString ZMd5Stream::GetDigestText() const
{
    ZString text;
    for (uint8_t byte : GetDigest())
        text += ZString::FromUInt(byte, 16, 2, u'0');
    return text;
}
