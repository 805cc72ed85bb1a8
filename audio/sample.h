#pragma once
#include "foundation/text/string.h"
#include <span>

class ZStream;

// Sound in memory: an array of floats for each channel, where 1 is full scale. A channel may also be read at index -1
// and at two places after its last frame, which hold zeros, so that cubic interpolation needs no special cases.
class ZAudioSample {
public:
    static constexpr int32_t MaxChannels = 256;
    // In all channels together: 2 GiB, an hour and a half of stereo at 48 kHz.
    static constexpr int32_t MaxValues = 1 << 29;

    ZAudioSample() = default;
    // Silence.
    ZAudioSample(int32_t channelCount, int32_t frameCount);
    ZAudioSample(ZAudioSample&& other) noexcept { Swap(other); }
    ZAudioSample& operator=(ZAudioSample other) noexcept
    {
        Swap(other);
        return *this;
    }
    ~ZAudioSample() { Free(); }

    bool HasData() const { return m_rate != 0 && m_frameCount != 0; }
    int32_t GetChannelCount() const { return int32_t(m_channels.size()); }
    int32_t GetFrameCount() const { return m_frameCount; }
    float* GetChannel(int32_t index) { return m_channels[index]; }
    const float* GetChannel(int32_t index) const { return m_channels[index]; }

    // Frames a second.
    double GetRate() const { return m_rate; }
    void SetRate(double rate) { m_rate = rate; }
    // The bits of a value in the file.
    int32_t GetDepth() const { return m_depth; }
    void SetDepth(int32_t depth) { m_depth = depth; }
    // The path of the file that was loaded.
    const ZString& GetFilePath() const { return m_filePath; }

    // Adds frames, which the caller must write, and gives the index of the first. The channels may move. Throws beyond
    // MaxValues.
    int32_t Extend(int32_t frameCount);
    // Leaves neither channels nor frames.
    void Free();

    // Refers to the caller's buffers, which are never freed and can't be extended. Only playing needs their guards.
    void AttachChannels(std::span<float* const> channels, int32_t frameCount);
    void DetachChannels();

    // By the extension, in any case: wav, rf64, aif, aiff, aifc, zaf, flac, mp3. Values are finite and within ±100.
    // Throws for a file that lacks the end of its sound; one that was written without a length is read to its end.
    // After a failure the sample is empty.
    void LoadFile(const ZString& path);
    // Stops at the frame limit. After a failure the sample is empty.
    void LoadFlac(ZStream& stream, int32_t frameLimit = INT32_MAX);
    // With 16 bits when the depth is below 24, otherwise with 24. Values are limited to -1..1.
    void SaveFlac(ZStream& stream) const;

private:
    void Swap(ZAudioSample& other) noexcept;

    // Each points behind the first guard of a block from malloc, which grows without being copied.
    std::vector<float*> m_channels;
    int32_t m_frameCount = 0;
    int32_t m_capacity = 0;
    bool m_isAttached = false;
    double m_rate = 48000;
    int32_t m_depth = 32;
    ZString m_filePath;
};

// For values from outside: limits them to -100..100, and turns NaN into 0.
void LimitSampleValues(float* values, int32_t count);
