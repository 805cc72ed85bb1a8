/*
 * Shared checks and errors of the readers. BeginSample tests a header's values before any memory
 * is sized by them, and the Throw functions all end in one exception type with the code
 * CorruptContent.
 */
#include "audio/files/readers.h"
#include "foundation/text/format.h"

ZAudioSample BeginSample(int64_t channelCount, double rate, int32_t depth)
{
    if (channelCount < 1 || channelCount > ZAudioSample::MaxChannels)
        ThrowBadAudio(ZFormat("Audio files with {0} channels are not supported.", channelCount));
    // Negated so that NaN, which fails both comparisons, is rejected too.
    if (!(rate >= 1 && rate <= 1e8))
        ThrowBadAudio("The audio file has an invalid sample rate.");
    ZAudioSample sample(int32_t(channelCount), 0);
    sample.SetRate(rate);
    sample.SetDepth(depth);
    return sample;
}

void ThrowBadAudio(const ZString& message)
{
    throw ZException(message, ZErrorCode::CorruptContent);
}

void ThrowCutShort()
{
    ThrowBadAudio("The audio file is incomplete: its end is missing.");
}

void ThrowTooLong()
{
    ThrowBadAudio("The audio is too long to be loaded.");
}
