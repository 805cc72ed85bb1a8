// Loading long and short sounds into new memory, beside libsndfile, which leaves the channels interleaved.
// A short file of floats is the one case where libsndfile only copies, while we also limit and split the values.
// Links: audio sndfile
#include "audio/sample.h"
#include "bench/compare.h"
#include "foundation/random.h"
#include <cmath>
#include <filesystem>
#include <memory>
#include <sndfile.h>
#include <unistd.h>

int main()
{
    constexpr int rate = 44100;
    // Enough for the longest case and the widest: 180 seconds of 2 channels and 60 of 6 both take
    // 360 * rate values. Shorter cases use the beginning.
    std::vector<float> sound(2 * 180 * rate);
    ZRandomState random(1);
    // The noise keeps the sine from being perfectly predictable for FLAC.
    for (size_t i = 0; i < sound.size(); ++i)
        sound[i] = float(0.5 * std::sin(0.01 * double(i)) + 0.01 * random.NextFraction());

    const struct {
        const char* job;
        const char* extension;
        int format;
        int seconds = 180;
        int channelCount = 2;
    } cases[] = {
        {"WAV, 16 bits", ".wav", SF_FORMAT_WAV | SF_FORMAT_PCM_16},
        {"WAV, 24 bits", ".wav", SF_FORMAT_WAV | SF_FORMAT_PCM_24},
        {"WAV, float", ".wav", SF_FORMAT_WAV | SF_FORMAT_FLOAT},
        {"AIFF, 24 bits", ".aiff", SF_FORMAT_AIFF | SF_FORMAT_PCM_24},
        {"FLAC, 16 bits", ".flac", SF_FORMAT_FLAC | SF_FORMAT_PCM_16},
        {"FLAC, 24 bits", ".flac", SF_FORMAT_FLAC | SF_FORMAT_PCM_24},
        {"WAV, 24 bits, 6 channels", ".wav", SF_FORMAT_WAVEX | SF_FORMAT_PCM_24, 60, 6},
        {"WAV, 16 bits, 5 seconds", ".wav", SF_FORMAT_WAV | SF_FORMAT_PCM_16, 5},
        {"WAV, float, 5 seconds", ".wav", SF_FORMAT_WAV | SF_FORMAT_FLOAT, 5},
        {"FLAC, 16 bits, 5 seconds", ".flac", SF_FORMAT_FLAC | SF_FORMAT_PCM_16, 5},
    };
    for (const auto& c : cases) {
        // LoadFile chooses its reader by the extension, so it must match the format. The process
        // number keeps runs at the same time apart.
        const std::string path
            = std::filesystem::temp_directory_path() / ("audio-file-bench-" + std::to_string(getpid()) + c.extension);
        const int frameCount = c.seconds * rate;
        SF_INFO written{.samplerate = rate, .channels = c.channelCount, .format = c.format};
        SNDFILE* out = sf_open(path.c_str(), SFM_WRITE, &written);
        // Counts frames, not values, and so takes frameCount * channelCount floats from the array.
        sf_writef_float(out, sound.data(), frameCount);
        sf_close(out);

        CompareSpeedAndLoad(
            c.job, "libsndfile", [] {},
            [&] {
                ZAudioSample sample;
                sample.LoadFile(ZString::FromFileName(path));
                // The last value of the last channel, so the result depends on the very end of the
                // sound. Both sides return it in the same form.
                return 1e7 * (1 + sample.GetChannel(c.channelCount - 1)[frameCount - 1]);
            },
            [&] {
                SF_INFO info{};
                SNDFILE* file = sf_open(path.c_str(), SFM_READ, &info);
                // Left uninitialised, so that clearing memory doesn't count against libsndfile.
                const auto values = std::make_unique_for_overwrite<float[]>(info.frames * info.channels);
                sf_readf_float(file, values.get(), info.frames);
                sf_close(file);
                // Interleaved, the same value lies at the very end: for 2 channels and 5 seconds
                // at index 440,999.
                return 1e7 * (1 + values[c.channelCount * frameCount - 1]);
            });
        std::filesystem::remove(path);
    }
}
