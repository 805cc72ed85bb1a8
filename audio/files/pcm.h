#pragma once
#include "audio/files/readers.h"
#include <bit>

// How an uncompressed file stores one value.
struct ZPcmEncoding {
    enum class Kind { Signed, Unsigned, Float };

    Kind kind = Kind::Signed;
    // Bytes of a value. Integers with fewer bits use the upper ones.
    int32_t size = 0;
    std::endian order = std::endian::little;
};

// Appends the whole frames that the next byteCount bytes of the stream hold, their channels interleaved. Throws for an
// encoding that doesn't exist.
void ReadPcmFrames(ZStream& stream, int64_t byteCount, ZPcmEncoding encoding, ZAudioSample& sample);
