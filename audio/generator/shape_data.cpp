/*
 * Gives the curves, steps and custom sample of a wave their starting values, also on construction,
 * and turns one recorded period into the cycle that the normal mode reads.
 */
#include "audio/generator/shape_data.h"
#include "audio/playback.h"
#include "foundation/text/exception.h"

void ZShapeData::Reset()
{
    for (ZEnvelope* curve : {&envelope, &transform, &amplitudeTransform})
        curve->SetData({});
    envelope.ResetToDefaultCycle();
    transform.ResetToTwoPoints(0, 1);
    amplitudeTransform.ResetToTwoPoints(0, 1);
    transformEnable = amplitudeTransformEnable = false;
    steps = {};
    hasCustomSample = false;
    customCycle = {};
    fundamental = 1;
}

void ZShapeData::SetCustomSample(const ZAudioSample& sample)
{
    const int32_t frameCount = sample.GetFrameCount();
    if (frameCount == 0 || sample.GetChannelCount() == 0)
        throw ZException("The specified sample is empty.");
    // Interpolation reads a frame before and two after each position, where the period must repeat itself.
    ZAudioSample looped(1, frameCount + 3);
    // Four frames 0 1 2 3 become 3 0 1 2 3 0 1, so the period proper starts at index 1.
    for (int32_t i = 0; i < looped.GetFrameCount(); ++i)
        looped.GetChannel(0)[i] = sample.GetChannel(0)[(i + frameCount - 1) % frameCount];
    StretchSample(looped, 1, frameCount, customCycle);
    // A limit of 1 leaves a quieter sample at its own level.
    ScaleToPeak(customCycle, 1);
    hasCustomSample = true;
}
