/*
 * Renders a source into a destination in blocks, so that the working buffers fit on the stack.
 * PlaySample counts the frames before the source begins, clears them unless it adds, and hands the
 * rest to PlayBlock, which resamples a block and then applies gain, pan and frame gains.
 * StretchSample takes the same road with the caller's buffer attached as a single channel. Nothing
 * is kept between calls; the returned position lets a caller go on from there.
 */
#include "audio/playback.h"
#include "dsp/kernels/kernels.h"
#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr int32_t BlockSize = 1024;

// At most BlockSize frames from the given one on, where the source has begun.
void PlayBlock(
    const ZAudioSample& source, ZAudioSample& destination, const ZPlayback& playback, int32_t first, int32_t count)
{
    // Reckoned from the first frame each time, so rounding doesn't add up over the blocks. The
    // maximum catches a start that rounding has left just below 0.
    const double position = std::max(playback.position + first * playback.rate, 0.0);
    const float* gains = playback.frameGains ? playback.frameGains + first : nullptr;
    const auto resample = [&](float* out, int32_t channel) {
        ResampleCubic(out, count, source.GetChannel(channel % source.GetChannelCount()), source.GetFrameCount() - 2,
            position, playback.rate);
    };
    float block[BlockSize];

    const bool isMono = source.GetChannelCount() == 1;
    const bool isPanned = std::abs(playback.pan) >= 1e-10 || std::abs(playback.width - 1) >= 1e-10;
    if (destination.GetChannelCount() == 2 && (isMono || isPanned)) {
        float* left = destination.GetChannel(0) + first;
        float* right = destination.GetChannel(1) + first;
        resample(block, 0);
        if (isPanned) {
            float second[BlockSize];
            if (!isMono)
                resample(second, 1);
            // A mono block serves as both sides, with width 0, and `second` stays unwritten and
            // unread.
            MixStereoPanWidth(left, right, block, isMono ? block : second, count, playback.gain, playback.pan,
                isMono ? 0 : playback.width, playback.add, gains);
        } else if (gains) {
            // The product kernels take no gain of their own, so it goes into the block first.
            ScaleThenOffset(block, block, count, playback.gain, 0);
            playback.add ? AddProductToBoth(left, right, block, gains, count)
                         : MultiplyToBoth(left, right, block, gains, count);
        } else {
            playback.add ? AddScaledToBoth(left, right, block, count, playback.gain)
                         : ScaleToBoth(left, right, block, count, playback.gain);
        }
        return;
    }

    // Also serves stereo into stereo with neutral pan and width.
    for (int32_t channel = 0; channel < destination.GetChannelCount(); ++channel) {
        float* out = destination.GetChannel(channel) + first;
        resample(block, channel);
        if (gains)
            std::transform(block, block + count, gains, block, std::multiplies());
        playback.add ? AddScaled(out, block, count, playback.gain)
                     : ScaleThenOffset(out, block, count, playback.gain, 0);
    }
}

} // namespace

double PlaySample(const ZAudioSample& source, ZAudioSample& destination, const ZPlayback& playback)
{
    const int32_t frameCount = destination.GetFrameCount();
    // From position -100.3 at rate 0.75 this is 133.7 rounded up, 134, which lands on 0.2.
    const double framesToStart = std::ceil(-playback.position / playback.rate);
    // NaN fails these comparisons, as does a start beyond the last frame, so the cast below only
    // sees a number that fits.
    const bool sounds = source.GetFrameCount() > 0 && playback.rate > 0 && framesToStart < frameCount;
    const int32_t silentCount = sounds ? int32_t(std::max(framesToStart, 0.0)) : frameCount;

    if (!playback.add)
        for (int32_t channel = 0; channel < destination.GetChannelCount(); ++channel)
            std::fill_n(destination.GetChannel(channel), silentCount, 0.0f);
    for (int32_t first = silentCount; first < frameCount; first += BlockSize)
        PlayBlock(source, destination, playback, first, std::min(frameCount - first, BlockSize));
    return playback.position + frameCount * playback.rate;
}

void StretchSample(const ZAudioSample& source, double start, double length, std::span<float> out)
{
    ZAudioSample destination;
    // Only the pointer is copied, so the temporary array may go.
    destination.AttachChannels(std::array{out.data()}, int32_t(out.size()));
    PlaySample(source, destination, {.position = start, .rate = length / double(out.size())});
}
