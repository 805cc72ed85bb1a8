// The compressor's converters beside soxr at the same ratios, then what a second of stereo costs in each topology and
// quality.
// Links: kelvor_engine soxr
#include "bench/compare.h"
#include "kelvor/engine/KelvorEngine.h"

#include <soxr.h>

#include <string>
#include <vector>

using namespace qelt;

namespace {

constexpr int sampleRate = 48000;

std::vector<S_Sample> MakeSecond()
{
    std::vector<S_Sample> frames;
    for (int i = 0; i < sampleRate; ++i)
        frames.emplace_back(std::sin(0.13 * i), std::sin(0.0001 * i * i));
    return frames;
}

// A second of stereo up and down again, in one go: soxr needn't care about short blocks.
size_t ConvertWithSoxr(const std::vector<S_Sample>& second, int factor)
{
    const auto format = soxr_io_spec(SOXR_FLOAT64_I, SOXR_FLOAT64_I);
    const auto quality = soxr_quality_spec(SOXR_VHQ, 0);
    std::vector<S_Sample> raised(second.size() * size_t(factor)), lowered(second.size());
    size_t raisedCount = 0, loweredCount = 0;
    soxr_oneshot(1, factor, 2, second.data(), second.size(), nullptr, raised.data(), raised.size(), &raisedCount,
        &format, &quality, nullptr);
    soxr_oneshot(factor, 1, 2, raised.data(), raisedCount, nullptr, lowered.data(), lowered.size(), &loweredCount,
        &format, &quality, nullptr);
    return loweredCount;
}

} // namespace

int main()
{
    const auto second = MakeSecond();
    constexpr int blockSize = Block<S_Sample>::capacity;

    for (const auto quality : { Quality::eco, Quality::precise }) {
        Oversampler<S_Sample> oversampler;
        oversampler.setQuality(quality, sampleRate);
        oversampler.reset();
        const auto factor = oversampler.getFactor();
        CompareSpeed(("a second of stereo to " + std::to_string(factor) + " times the rate and back").c_str(), "soxr",
            [&] {
                alignas(64) S_Sample raised[Oversampler<S_Sample>::mostSamples], lowered[blockSize];
                size_t count = 0;
                for (; count < second.size(); count += blockSize) {
                    oversampler.raise(second.data() + count, raised, blockSize);
                    oversampler.lower(raised, lowered, blockSize);
                }
                return count;
            },
            [&] { return ConvertWithSoxr(second, factor); });
    }

    for (const bool feedback : { false, true })
        for (const auto quality : { Quality::live, Quality::eco, Quality::precise }) {
            KelvorEngine engine;
            engine.prepare(sampleRate, quality);
            engine.setFeedback(feedback);
            engine.setSidechainFilter(120.0, true, false);
            engine.setTimes(0.01, 0.1, feedback ? 0.5 : 0.1, feedback);
            engine.setSecondStage(feedback, 3.8, 0.6, 0.835);
            engine.setCurve(4.0, 0.5, 0.1, ! feedback);

            auto best = 1e9;
            for (int run = 0; run < 20; ++run) {
                const auto start = std::chrono::steady_clock::now();
                for (int i = 0; i < sampleRate; i += blockSize) {
                    Block<S_Sample> block;
                    block.count = blockSize;
                    std::copy_n(second.begin() + i, blockSize, block.begin());
                    engine.process(block, block, false);
                }
                const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
                best = std::min(best, time.count());
            }
            constexpr const char* names[] = { "Live", "Eco", "Precise" };
            std::printf("Kelvor, %-13s %-8s a second of stereo takes %.1f %% of a core\n",
                feedback ? "feedback," : "feed-forward,", names[int(quality)], best * 100.0);
        }
}
