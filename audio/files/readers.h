#pragma once
#include "audio/sample.h"
#include "data/stream/stream.h"

// What ZAudioSample::LoadFile chooses from. No reader believes a size in a header: the sample grows only by frames that
// the stream really holds.
ZAudioSample ReadWav(ZStream& stream);
ZAudioSample ReadAiff(ZStream& stream);
ZAudioSample ReadZaf(ZStream& stream);
ZAudioSample ReadFlac(ZStream& stream, int32_t frameLimit);
ZAudioSample ReadMp3(ZStream& stream);

// A sample without frames. Throws unless channel count and rate make sense.
ZAudioSample BeginSample(int64_t channelCount, double rate, int32_t depth);

[[noreturn]] void ThrowBadAudio(const ZString& message);
[[noreturn]] void ThrowCutShort();
[[noreturn]] void ThrowTooLong();
