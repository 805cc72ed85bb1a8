/*
 * Manages the memory of a sample's channels and fills it from audio files. Owned blocks come from
 * Reallocate, grow in Extend and are released in Free; attached ones stay the caller's, so Extend
 * refuses them and Free only forgets them. m_isAttached tells the two apart and must travel with
 * the pointers. The loaders empty the sample first and take over a finished one afterwards, so a
 * failure leaves it empty.
 */
#include "audio/sample.h"
#include "audio/files/readers.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "dsp/kernels/kernels.h"
#include "platform/memory.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace {

constexpr int32_t GuardsBefore = 1;
constexpr int32_t GuardsAfter = 2;

// The channel may be null.
float* Reallocate(float* channel, int32_t capacity)
{
    const size_t size = size_t(GuardsBefore + capacity + GuardsAfter) * sizeof(float);
    // On failure realloc leaves the old block as it was, so the channel is still valid when this
    // throws.
    auto* block = static_cast<float*>(std::realloc(channel ? channel - GuardsBefore : nullptr, size));
    if (!block)
        throw ZException("There is not enough memory for the audio.");
    platform::PreferLargePages(block, int64_t(size));
    std::fill_n(block, GuardsBefore, 0.0f);
    return block + GuardsBefore;
}

ZAudioSample ReadFile(const ZString& path)
{
    static constexpr struct {
        std::u16string_view extension;
        ZAudioSample (*read)(ZStream&);
    } formats[] = {{u"wav", ReadWav}, {u"rf64", ReadWav}, {u"aif", ReadAiff}, {u"aiff", ReadAiff}, {u"aifc", ReadAiff},
        {u"zaf", ReadZaf}, {u"mp3", ReadMp3}, {u"flac", [](ZStream& stream) { return ReadFlac(stream, INT32_MAX); }}};
    for (const auto& format : formats) {
        if (HasExtension(path, format.extension)) {
            ZFileStream file(path);
            // An empty file skips the reader, and LoadFile then reports it as empty.
            return file.GetSize() == 0 ? ZAudioSample() : format.read(file);
        }
    }
    ThrowBadAudio("Unsupported audio file format.");
}

} // namespace

// Delegating makes the object complete before the body runs, so the destructor frees the channels
// if an allocation throws.
ZAudioSample::ZAudioSample(int32_t channelCount, int32_t frameCount)
    : ZAudioSample()
{
    // With the room reserved, push_back can't throw and lose a fresh block.
    m_channels.reserve(channelCount);
    for (int32_t i = 0; i < channelCount; ++i)
        m_channels.push_back(Reallocate(nullptr, 0));
    Extend(frameCount);
    for (float* channel : m_channels)
        std::fill_n(channel, frameCount, 0.0f);
}

int32_t ZAudioSample::Extend(int32_t frameCount)
{
    if (m_isAttached)
        throw ZException("Attached audio channels can't be extended.");
    // For stereo 268,435,456 frames. The check below subtracts, since adding could overflow.
    const int32_t mostFrames = MaxValues / std::max(GetChannelCount(), 1);
    if (frameCount < 0 || frameCount > mostFrames - m_frameCount)
        ThrowTooLong();
    const int32_t total = m_frameCount + frameCount;
    if (total > m_capacity) {
        // Doubling keeps repeated calls cheap: capacity 1000 becomes 2000 for 1001 frames, but
        // 5000 for 5000.
        const int32_t capacity = std::clamp(2 * m_capacity, total, mostFrames);
        for (float*& channel : m_channels)
            channel = Reallocate(channel, capacity);
        // Raised only once all channels have grown, so that after a throw it still holds for each
        // of them.
        m_capacity = capacity;
    }
    // The former guards may have become frames, so zeros go behind the new end even if nothing was
    // reallocated.
    for (float* channel : m_channels)
        std::fill_n(channel + total, GuardsAfter, 0.0f);
    return std::exchange(m_frameCount, total);
}

void ZAudioSample::Free()
{
    if (!m_isAttached)
        for (float* channel : m_channels)
            std::free(channel - GuardsBefore);
    m_channels.clear();
    m_frameCount = m_capacity = 0;
    m_isAttached = false;
}

void ZAudioSample::AttachChannels(std::span<float* const> channels, int32_t frameCount)
{
    Free();
    m_channels.assign(channels.begin(), channels.end());
    m_frameCount = frameCount;
    m_isAttached = true;
}

void ZAudioSample::DetachChannels()
{
    if (m_isAttached)
        Free();
}

void ZAudioSample::LoadFile(const ZString& path)
{
    // The argument may be this sample's own path.
    ZString filePath = path;
    *this = {};
    ZAudioSample loaded = ReadFile(filePath);
    if (!loaded.HasData())
        ThrowBadAudio("Empty audio file.");
    loaded.m_filePath = std::move(filePath);
    Swap(loaded);
}

void ZAudioSample::LoadFlac(ZStream& stream, int32_t frameLimit)
{
    *this = {};
    *this = ReadFlac(stream, frameLimit);
}

void ZAudioSample::Swap(ZAudioSample& other) noexcept
{
    std::swap(m_channels, other.m_channels);
    std::swap(m_frameCount, other.m_frameCount);
    std::swap(m_capacity, other.m_capacity);
    std::swap(m_isAttached, other.m_isAttached);
    std::swap(m_rate, other.m_rate);
    std::swap(m_depth, other.m_depth);
    std::swap(m_filePath, other.m_filePath);
}

void LimitSampleValues(float* values, int32_t count)
{
    // Comes first because NaN fails both comparisons of a clamp; infinities are left to the
    // limits.
    for (int32_t i = 0; i < count; ++i)
        values[i] = std::isnan(values[i]) ? 0.0f : values[i];
    ClampFloats(values, values, count, -100, 100);
}
