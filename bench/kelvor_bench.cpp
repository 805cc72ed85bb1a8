// The compressor's converters beside soxr at the same ratios, then what a second of stereo costs in the whole plug-in,
// in each topology and quality.
// Links: kelvor soxr
#include "bench/audio_cost.h"
#include "bench/compare.h"
#include "kelvor/KelvorProcessor.h"

#include <soxr.h>

#include <string>
#include <vector>

using namespace qelt;

namespace {

constexpr int sampleRate = 48000;

// Stereo doubles in its best quality.
class SoxrConverter {
public:
    SoxrConverter(int from, int to)
    {
        const auto format = soxr_io_spec(SOXR_FLOAT64_I, SOXR_FLOAT64_I);
        const auto quality = soxr_quality_spec(SOXR_VHQ, 0);
        m_converter.reset(soxr_create(from, to, 2, nullptr, &format, &quality, nullptr));
    }

    // Gives the number of frames that came out.
    size_t Convert(const S_Sample* input, size_t count, std::vector<S_Sample>& output)
    {
        size_t done = 0;
        soxr_process(m_converter.get(), input, count, nullptr, output.data(), output.size(), &done);
        return done;
    }

private:
    std::unique_ptr<soxr, void (*)(soxr_t)> m_converter{nullptr, soxr_delete};
};

// Both are set up beforehand. We take 32 frames at a time, as the compressor does; soxr gets the whole second, and may
// keep thousands of frames back.
void CompareConverters(Quality quality)
{
    std::vector<S_Sample> second;
    for (int i = 0; i < sampleRate; ++i)
        second.emplace_back(std::sin(0.13 * i), std::sin(0.0001 * i * i));

    Oversampler<S_Sample> oversampler;
    oversampler.setQuality(quality, sampleRate);
    oversampler.reset();
    const int factor = oversampler.getFactor();
    SoxrConverter up(1, factor);
    SoxrConverter down(factor, 1);
    std::vector<S_Sample> raised(2 * second.size() * size_t(factor));
    std::vector<S_Sample> lowered(2 * second.size());

    const auto ours = [&] {
        constexpr int count = Block<S_Sample>::capacity;
        for (size_t start = 0; start < second.size(); start += count) {
            oversampler.raise(&second[start], raised.data(), count);
            oversampler.lower(raised.data(), &lowered[start], count);
        }
        return 1;
    };
    const auto theirs = [&] {
        const size_t frames = down.Convert(raised.data(), up.Convert(second.data(), second.size(), raised), lowered);
        return std::lround(double(frames) / sampleRate);
    };
    const auto job = "a second of stereo to " + std::to_string(factor) + " times the rate and back";
    CompareSpeed(job.c_str(), "soxr", ours, theirs);
}

// The share of a core, while it compresses noise.
double MeasureKelvor(const char* mode, const char* quality)
{
    KelvorProcessor processor;
    processor.getParams().getParameter(kelvor::compressorMode).setValueFromText(mode);
    processor.getParams().getParameter(kelvor::quality).setValueFromText(quality);
    processor.getParams().getParameter(kelvor::threshold).setValueFromText("-30");
    processor.prepareToPlay(sampleRate, blockLength);
    juce::MidiBuffer midi;
    const auto process = [&](auto& buffer) { processor.processBlock(buffer, midi); };
    return measure<float>(processor.getTotalNumInputChannels(), sampleRate, process) / 1000.0;
}

} // namespace

int main()
{
    CompareConverters(Quality::eco);
    CompareConverters(Quality::precise);

    // The plug-in writes its settings.
    const auto home = juce::File::createTempFile("home");
    setenv("HOME", home.getFullPathName().toRawUTF8(), 1);
    const juce::ScopedJuceInitialiser_GUI juce;

    for (const char* quality : {"Live", "Eco", "Precise"}) {
        const double forward = MeasureKelvor("0.9", quality);
        const double feedback = MeasureKelvor("0.5", quality);
        std::printf("Kelvor, %-8s feed-forward %.2f %% of a core, feedback %.2f %%, ratio %.2f\n", quality,
            forward * 100.0, feedback * 100.0, feedback / forward);
    }
    home.deleteRecursively();
}
