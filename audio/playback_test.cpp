/*
 * Checks PlaySample against a sine whose value at any position can be computed, so that no stored
 * results are needed. The main test goes through channel layouts, with and without frame gains and
 * adding, and compares frame by frame; the others cover panning and input that can't sound. Where
 * MakeOnes supplies the destination, a frame that was wrongly left alone shows up as 1.
 */
#include "audio/playback.h"
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

namespace {

constexpr int32_t SourceLength = 2000;

float SourceValue(int32_t channel, double position)
{
    // The channel shifts the phase by a radian, so mixed-up channels don't go unnoticed.
    return float(std::sin(0.01 * position + channel));
}

ZAudioSample MakeSource(int32_t channelCount)
{
    ZAudioSample source(channelCount, SourceLength);
    for (int32_t channel = 0; channel < channelCount; ++channel)
        for (int32_t i = 0; i < SourceLength; ++i)
            source.GetChannel(channel)[i] = SourceValue(channel, i);
    return source;
}

ZAudioSample MakeOnes(int32_t channelCount, int32_t frameCount)
{
    ZAudioSample sample(channelCount, frameCount);
    for (int32_t channel = 0; channel < channelCount; ++channel)
        std::fill_n(sample.GetChannel(channel), frameCount, 1.0f);
    return sample;
}

TEST(Playback, EveryLayoutFollowsTheSourceWithSilenceAround)
{
    constexpr int32_t length = 3000;
    std::vector<float> gains(length);
    for (int32_t i = 0; i < length; ++i)
        gains[i] = float(i) / length;
    // Width -1 swaps left and right, hence `1 - channel` below; five channels from two repeat as
    // 0, 1, 0, 1, 0.
    const struct {
        int32_t from, to;
        float width = 1;
    } layouts[] = {{1, 1}, {1, 2}, {2, 2}, {2, 2, -1}, {2, 1}, {2, 5}};
    for (const auto& [from, to, width] : layouts) {
        // Bit 0 switches the frame gains on, and variants 2 and 3 add.
        for (int variant = 0; variant < 4; ++variant) {
            SCOPED_TRACE(testing::Message() << from << " to " << to << ", width " << width << ", variant " << variant);
            const ZPlayback playback{.position = -100.3,
                .rate = 0.75,
                .gain = 0.5,
                .width = width,
                .frameGains = variant & 1 ? gains.data() : nullptr,
                .add = variant >= 2};
            ZAudioSample destination = MakeOnes(to, length);
            EXPECT_DOUBLE_EQ(PlaySample(MakeSource(from), destination, playback), -100.3 + 0.75 * length);
            for (int32_t channel = 0; channel < to; ++channel) {
                for (int32_t i = 0; i < length; ++i) {
                    const double position = -100.3 + 0.75 * i;
                    // Between frames 0 and 1 the interpolation also takes in the zero before the
                    // start, so it strays from the sine. Positions between 1997 and 1998, just
                    // before the cut, are left out too.
                    if ((position > 0 && position < 1) || std::abs(position - (SourceLength - 2.5)) < 0.5)
                        continue;
                    const bool sounds = position >= 0 && position < SourceLength - 2;
                    const float value = sounds ? SourceValue(width < 0 ? 1 - channel : channel % from, position) : 0;
                    // `add` counts as 1 here, the value that the destination held before.
                    ASSERT_NEAR(destination.GetChannel(channel)[i],
                        playback.add + 0.5 * value * (playback.frameGains ? gains[i] : 1), 1e-4)
                        << i;
                }
            }
        }
    }
}

TEST(Playback, PansAMonoSource)
{
    ZAudioSample destination(2, 100);
    // Frame 50 plays source position 150, where the sine of 1.5 is about 0.997.
    PlaySample(MakeSource(1), destination, {.position = 100, .pan = 1});
    EXPECT_NEAR(destination.GetChannel(0)[50], 0, 1e-6);
    EXPECT_GT(destination.GetChannel(1)[50], 0.9);
}

TEST(Playback, WhatCannotSoundIsSilence)
{
    const ZPlayback cases[] = {{.position = 5, .rate = 0}, {.position = 5, .rate = -1}, {.rate = NAN},
        {.position = NAN}, {.position = -1e300}, {.position = 1e300}, {.position = 5, .rate = INFINITY}};
    for (const ZPlayback& playback : cases) {
        ZAudioSample destination = MakeOnes(1, 10);
        PlaySample(MakeSource(1), destination, playback);
        EXPECT_EQ(std::count(destination.GetChannel(0), destination.GetChannel(0) + 10, 0.0f), 10);
    }
    ZAudioSample destination = MakeOnes(1, 1);
    PlaySample({}, destination, {});
    EXPECT_EQ(destination.GetChannel(0)[0], 0);
}

} // namespace
