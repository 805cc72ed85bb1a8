// QELT Lumen's analysis of a sound file, beside libsndfile reading it and FFTW doing as many transforms.
// Links: lumen_view fftw3 sndfile
#include "bench/compare.h"
#include "lumen/view/FileAnalysis.h"
#include "testing/SoundFiles.h"

#include <fftw3.h>
#include <sndfile.h>

using namespace qelt;

namespace {

constexpr int sampleRate = 48000;
constexpr size_t size = 9600;
// A quarter of the size, 2400 frames, so successive transforms share 7200 of their 9600 samples.
constexpr size_t hop = size / 4;

size_t FindLoudestBin(const std::vector<double>& powers)
{
    // The first of equal maxima wins, and an empty list gives 0.
    return size_t(std::ranges::max_element(powers) - powers.begin());
}

size_t AnalyseWithLumen(const juce::File& file)
{
    lumen::FileAnalysis analysis(file, Precision::medium, Window::hann);
    if (!analysis.isOpen())
        return 0;
    // Each call does a part of the work; the loop ends when there is no more to do.
    while (analysis.proceed()) { }
    return FindLoudestBin(analysis.getResult().means[0]);
}

// Only reads and transforms: it has no window, and keeps neither means nor peaks.
class BareTransforms {
public:
    // Plans once, outside the measured time. FFTW_MEASURE may overwrite the arrays, which doesn't
    // matter before the first Analyse. Both plans write into the same spectrum, so each transform
    // replaces the one before.
    BareTransforms()
    {
        for (auto& channel : m_channels)
            channel.plan = fftw_plan_dft_r2c_1d(
                size, channel.samples.data(), reinterpret_cast<fftw_complex*>(m_spectrum.data()), FFTW_MEASURE);
    }

    size_t Analyse(const juce::File& file)
    {
        SF_INFO info{};
        SNDFILE* sound = sf_open(file.getFullPathName().toRawUTF8(), SFM_READ, &info);
        // Holds interleaved frames of two channels, so the file must be in stereo.
        std::vector<double> frames(2 * hop);
        while (sf_readf_double(sound, frames.data(), hop) > 0) {
            for (size_t lane = 0; auto& [samples, plan] : m_channels) {
                // Moves the window on by one hop: the oldest 2400 samples fall out, the other 7200
                // move to the front, and the new ones fill the end. The 10 minutes are 28,800,000
                // frames, exactly 12,000 hops, so each channel gets 12,000 transforms. What an
                // earlier run left behind is pushed out after four hops.
                std::copy(samples.begin() + hop, samples.end(), samples.begin());
                for (size_t i = 0; i < hop; ++i)
                    samples[size - hop + i] = frames[2 * i + lane];
                fftw_execute(plan);
                ++lane;
            }
        }
        sf_close(sound);

        // Taken from the last transform of the second channel alone. The values are magnitudes,
        // which have their maximum at the same bin as the powers. A bin is 48000 / 9600 = 5 Hz
        // wide, so the sine of 1000 Hz is expected at bin 200.
        std::vector<double> powers;
        for (size_t i = 0; i < m_spectrum.size(); i += 2)
            powers.push_back(std::hypot(m_spectrum[i], m_spectrum[i + 1]));
        return FindLoudestBin(powers);
    }

private:
    struct Channel {
        FftArray<double> samples = FftArray<double>(size);
        fftw_plan plan = nullptr;
    } m_channels[2];
    FftArray<double> m_spectrum = FftArray<double>(size + 2);
};

} // namespace

int main()
{
    const juce::TemporaryFile file(".wav");
    // Both channels get the same sine, so it doesn't matter that Lumen's result is read from
    // channel 0 and the other from channel 1.
    const auto sine = makeSine<float>(0.5, 600 * sampleRate, 1000.0, sampleRate);
    writeSoundFile(file.getFile(), {sine, sine}, sampleRate);

    BareTransforms bare;
    CompareSpeed(
        "analysing 10 minutes of WAV, on two threads", "libsndfile and FFTW, on one",
        [&] { return AnalyseWithLumen(file.getFile()); }, [&] { return bare.Analyse(file.getFile()); },
        "Lumen also checks the samples, applies a window, and keeps the peaks and means of five decodings.");
}
