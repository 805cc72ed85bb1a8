#include "audio/generator/shape_data.h"
#include "audio/sample.h"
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
    // The resampler stops short of its source's end, so the source is the sample with a little of its repetitions on
    // both sides.
    std::vector<float> looped(frameCount + 4);
    for (int32_t i = 0; i < frameCount + 4; ++i)
        looped[i] = sample.GetChannel(0)[(i + frameCount - 1) % frameCount];
    ResampleCubic(
        customCycle.data(), ZWavetable::Size, &looped[1], frameCount + 1, 0, double(frameCount) / ZWavetable::Size);
    ScaleToPeak(customCycle, 1);
    hasCustomSample = true;
}
