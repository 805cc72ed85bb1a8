// Compiled twice, the second time for AVX2; see CMakeLists.txt.
#include "data/stream/md5.h"
#include <algorithm>
#include <bit>
#include <utility>

namespace {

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

// The rotation for each round (row) and for the place of a step within its group of four (column).
constexpr int Rotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

// A word is a uint32_t, or a vector with the words of several digests.
template <int i, class Word> [[gnu::always_inline]] inline void Step(Word* state, const Word* words)
{
    // The four roles move through the array from step to step, so no values have to be shifted
    // along. Step 0 has a in state[0] and b in state[1]; step 1 has a in state[3] and b in
    // state[0], the word that was just changed.
    Word& a = state[(64 - i) % 4];
    const Word b = state[(65 - i) % 4];
    const Word c = state[(66 - i) % 4];
    const Word d = state[(67 - i) % 4];
    constexpr int round = i / 16;
    // Each round takes the sixteen words in an order of its own. Step 17 is in round 1 and uses
    // word (5 * 17 + 1) % 16 = 6, with rotation Rotations[1][1] = 9.
    constexpr int word = (round == 0 ? i : round == 1 ? 5 * i + 1 : round == 2 ? 3 * i + 5 : 7 * i) % 16;
    constexpr int rotation = Rotations[round][i % 4];
    a += words[word] + Sines[i];
    // Takes the bits of c where b has a one and those of d elsewhere, without needing ~b.
    if constexpr (round == 0)
        a += d ^ (b & (c ^ d));
    else if constexpr (round == 1) {
        // Two additions in place of an "or": the first doesn't have to wait for b.
        a += c & ~d;
        // The two terms never have a set bit in common, because one is masked with ~d and the
        // other with d. Adding them therefore carries nothing and equals the "or".
        a += b & d;
    } else if constexpr (round == 2)
        a += b ^ (c ^ d);
    else
        a += c ^ (b | ~d);
    // Rotations lie between 4 and 23, so neither shift reaches 0 or 32. With a vector as Word the
    // same expression rotates each lane.
    a = b + (a << rotation | a >> (32 - rotation));
}

// The comma fold runs the 64 steps strictly in order, which matters because each step reads what
// the previous one wrote.
template <class Word, int... i>
[[gnu::always_inline]] inline void AddBlock(Word* state, const Word* words, std::integer_sequence<int, i...>)
{
    // The state from before the block is added back at the end, so it has to be kept while the
    // steps overwrite the array.
    const Word before[4] = {state[0], state[1], state[2], state[3]};
    (Step<i>(state, words), ...);
    for (int k = 0; k < 4; ++k)
        state[k] += before[k];
}

constexpr auto AllSteps = std::make_integer_sequence<int, 64>();
constexpr uint32_t Start[4] = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};

// One word of each of sixteen digests. They take several registers, and fill the time in which the steps of one digest
// wait for each other.
constexpr int LaneCount = 16;
using Lanes [[gnu::vector_size(4 * LaneCount)]] = uint32_t;

// The states of the digests after so many blocks of each piece of memory.
void HashSideBySide(const char* const* pieces, int64_t blockCount, uint32_t (*states)[4])
{
    // state[k] holds word k of all sixteen digests, one in each lane. Adding a number to a zero
    // vector puts it into every lane.
    Lanes state[4];
    for (int k = 0; k < 4; ++k)
        state[k] = Lanes{} + Start[k];
    for (int64_t offset = 0; offset < 64 * blockCount; offset += 64) {
        Lanes words[16];
        for (int word = 0; word < 16; ++word)
            for (int lane = 0; lane < LaneCount; ++lane) {
                // Collects the same word of all pieces into one vector. The copy through memory
                // allows pieces that start at any address.
                uint32_t value;
                __builtin_memcpy(&value, pieces[lane] + offset + 4 * word, 4);
                words[word][lane] = value;
            }
        AddBlock(state, words, AllSteps);
    }
    // Turns lanes back into one state per digest. With a block count of 0 these are simply the
    // start values.
    for (int lane = 0; lane < LaneCount; ++lane)
        for (int k = 0; k < 4; ++k)
            states[lane][k] = state[k][lane];
}

}

// A const at namespace scope would be local to its file; the extern declaration lets the two
// builds of this file share the pointer.
extern decltype(&HashSideBySide) const ZMd5SideBySideAvx2;
#ifdef __AVX2__
// The AVX2 build contributes nothing but this pointer to its own copy of HashSideBySide.
// Everything below belongs to the ordinary build, so it is defined once.
decltype(&HashSideBySide) const ZMd5SideBySideAvx2 = HashSideBySide;
#else

static void AddBlocks(uint32_t* state, const char* bytes, int64_t blockCount)
{
    // Message words, the size and the digest are copied as raw memory, and MD5 defines all of them
    // as little-endian.
    static_assert(std::endian::native == std::endian::little);
    uint32_t current[4];
    std::memcpy(current, state, sizeof current);
    for (; blockCount > 0; --blockCount, bytes += 64) {
        uint32_t words[16];
        std::memcpy(words, bytes, sizeof words);
        AddBlock(current, words, AllSteps);
    }
    std::memcpy(state, current, sizeof current);
}

// Adds what follows the last whole block, a one bit, and zeros up to the size in bits, which ends the last block.
static ZMd5Digest Finish(const uint32_t* state, const char* rest, uint64_t size)
{
    char end[128] = {};
    const size_t held = size % 64;
    // The one bit takes a byte and the size eight, so 55 held bytes just fill a single block (55 +
    // 1 + 8 = 64), while 56 need a second one.
    const size_t length = held < 56 ? 64 : 128;
    std::memcpy(end, rest, held);
    end[held] = char(0x80);
    const uint64_t bits = size * 8;
    std::memcpy(end + length - 8, &bits, 8);
    // Padding goes into a copy of the state. This is what lets GetDigest be const and writing
    // continue after it.
    std::array<uint32_t, 4> last;
    std::copy_n(state, 4, last.begin());
    AddBlocks(last.data(), end, int64_t(length / 64));
    return std::bit_cast<ZMd5Digest>(last);
}

void ZMd5Stream::Reset()
{
    std::copy_n(Start, 4, m_state);
    m_size = 0;
}

// Completes a partly filled block first, then hashes whole blocks straight from the source and
// keeps the rest in m_block. With 60 bytes held, a write of 100 uses 4 to complete the block,
// hashes 64 more and keeps 32.
void ZMd5Stream::Write(const void* bytes, int64_t count)
{
    if (count <= 0)
        return;
    const char* source = static_cast<const char*>(bytes);
    // The number of valid bytes in m_block isn't stored but follows from m_size, so it must be
    // taken before m_size grows.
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
    return Finish(m_state, m_block, m_size);
}

ZString ZMd5Stream::GetDigestText() const
{
    return ToText(GetDigest());
}

ZString ToText(const ZMd5Digest& digest)
{
    ZString text;
    for (uint8_t byte : digest)
        text += ZString::FromUInt(byte, 16, 2, u'0');
    return text;
}

std::vector<ZMd5Digest> GetMd5Digests(const std::vector<std::string_view>& pieces, ZInstructionSet instructionSetLevel)
{
    // Levels below AVX2 use the copy of the function from this build.
    const auto hashSideBySide = instructionSetLevel >= ZInstructionSet::Avx2 ? ZMd5SideBySideAvx2 : HashSideBySide;
    std::vector<ZMd5Digest> digests;
    // The number of digests so far is also the index of the next piece, which keeps results in the
    // order of the pieces.
    while (digests.size() < pieces.size()) {
        const size_t size = pieces[digests.size()].size();
        const char* lanes[LaneCount];
        int count = 0;
        // The first piece always matches its own size, so count is at least 1 and lanes[0] is set.
        for (size_t i = digests.size(); i < pieces.size() && pieces[i].size() == size && count < LaneCount; ++i)
            lanes[count++] = pieces[i].data();
        // Fewer are quicker one by one.
        if (count < 4) {
            // Only one piece is done here; the rest of a small group comes round again, so three
            // of a size are met as groups of 3, 2 and 1.
            ZMd5Stream md5;
            md5.Write(lanes[0], int64_t(size));
            digests.push_back(md5.GetDigest());
            continue;
        }
        // All sixteen lanes are read, so the unused ones need memory of the right size. They
        // repeat the first piece, and their results are dropped.
        std::fill(lanes + count, std::end(lanes), lanes[0]);
        uint32_t states[LaneCount][4];
        hashSideBySide(lanes, int64_t(size / 64), states);
        // The lanes share one size, hence one block count; only the padding is done separately.
        // Pieces of 1000 bytes have 15 blocks in common, and Finish gets the 40 bytes from offset
        // 960.
        for (int lane = 0; lane < count; ++lane)
            digests.push_back(Finish(states[lane], lanes[lane] + size / 64 * 64, size));
    }
    return digests;
}
#endif
