#include "audio/generator/sample_analysis.h"
#include "audio/analysis/pitch_tracker.h"
#include "audio/playback.h"
#include "dsp/kernels/kernels.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr int32_t PitchBlockSize = ZPitchTracker::BlockSize;
using Buffer = std::array<float, ZWavetable::Size>;

// The median of what the blocks around the frame give.
std::optional<double> DetectPeriod(const ZAudioSample& sample, int32_t frame, int32_t blocksToEachSide)
{
    // Above 96 kHz a block of every frame would be too short for low notes.
    const int32_t stride
        = std::clamp(int32_t(std::ceil(sample.GetRate() / 96000)), 1, sample.GetFrameCount() / PitchBlockSize);
    const int32_t length = stride * PitchBlockSize;
    ZPitchTracker tracker;
    std::vector<double> periods;
    for (int32_t i = -blocksToEachSide; i <= blocksToEachSide; ++i) {
        const int32_t start = std::clamp(frame + i * (length / 8) - length / 2, 0, sample.GetFrameCount() - length);
        std::array<float, PitchBlockSize> block;
        StretchSample(sample, start, length, block);
        if (const auto period = tracker.FindPeriod(block.data()))
            periods.push_back(*period * stride);
    }
    if (periods.empty())
        return std::nullopt;
    std::ranges::sort(periods);
    return periods[periods.size() / 2];
}

// Short periods are compared in groups: alone, their length would depend on where their edges fall between two frames.
int32_t GetPeriodsToCompare(double period)
{
    return int32_t(std::ceil(512 / period));
}

// A block gives the mean over many periods; this finds the period right at the start, within 2% of that. It reads two
// groups of periods.
double RefinePeriod(const ZAudioSample& sample, double start, double period)
{
    const int32_t count = GetPeriodsToCompare(period);
    const double length = count * period;
    Buffer first, second;
    StretchSample(sample, start, length, first);
    const auto getMismatch = [&](double distance) {
        StretchSample(sample, start + distance, length, second);
        double product = 0, energy = 1e-30;
        for (size_t i = 0; i < first.size(); ++i) {
            product += double(first[i]) * second[i];
            energy += double(second[i]) * second[i];
        }
        // Whatever the level of the second group.
        return -product / std::sqrt(energy);
    };
    double best = length;
    double leastMismatch = getMismatch(best);
    // The search stays within a quarter of a period, or it could settle on the next one.
    double step = std::min(0.002 * length, period / 40);
    for (int32_t pass = 0; pass < 3; ++pass, step /= 8) {
        const double centre = best;
        for (int32_t i = -8; i <= 8; ++i) {
            const double mismatch = getMismatch(centre + i * step);
            if (mismatch < leastMismatch) {
                leastMismatch = mismatch;
                best = centre + i * step;
            }
        }
    }
    return best / count;
}

// The phases are those of the first period: a pitch that drifts would cancel the harmonics in a mean of the waves.
ZHarmonicTables AverageHarmonics(const ZAudioSample& sample, double start, double period, int32_t periodCount)
{
    ZHarmonicTables sum;
    for (int32_t i = 0; i < periodCount; ++i) {
        Buffer cycle;
        StretchSample(sample, start + i * period, period, cycle);
        const ZHarmonicTables one = ZHarmonicTables::Analyse(cycle);
        AddScaled(sum.levels.data(), one.levels.data(), ZHarmonicTables::Size, 1);
        if (i == 0)
            sum.phases = one.phases;
    }
    // What lies above half the sample's rate comes from the interpolation.
    for (auto i = int32_t(period / 2); i < ZHarmonicTables::Size; ++i)
        sum.levels[i] = sum.phases[i] = 0;
    ScaleToPeak(sum.levels);
    return sum;
}

} // namespace

void ZSampleAnalysis::Reset()
{
    *this = {.filePath = filePath, .message = message};
}

void ZSampleAnalysis::ReloadSample()
{
    sample.Free();
    period.Free();
    message = {};
    isReloadDue = false;
    if (filePath.IsEmpty() || !Attempt("Analysis sample", [this] { sample.LoadFile(filePath); }) || !isAvailable)
        return;
    // The file may have changed since, and the stored harmonics are part of the sound.
    const ZHarmonicTables stored = harmonics;
    Analyse();
    harmonics = stored;
    isAvailable = true;
}

void ZSampleAnalysis::Analyse()
{
    isAvailable = false;
    period.Free();
    if (sample.GetFrameCount() < PitchBlockSize) {
        message = "Sample was not loaded or is too short.";
        return;
    }
    const auto frame = int32_t(std::clamp(position, 0.0, 1.0) * sample.GetFrameCount());
    const auto detected = DetectPeriod(sample, frame, detectionMode == ZDetectionMode::Quick ? 0 : 2);
    if (!detected) {
        message = "No pitch was found at this position of the sample.";
        return;
    }

    // The periods that refining reads may come out longer. Interpolation needs a frame before and some after them.
    const double end = sample.GetFrameCount() - 3;
    const double start = std::clamp(double(frame), 1.0, end - 2.1 * GetPeriodsToCompare(*detected) * *detected);
    const double length
        = detectionMode == ZDetectionMode::AccurateByPitch ? RefinePeriod(sample, start, *detected) : *detected;
    const double periodCount = std::min(std::round(std::clamp(averaging, 1.0, 256.0)), (end - start) / length);
    harmonics = AverageHarmonics(sample, start, length, int32_t(periodCount));

    const double frequency = sample.GetRate() / length;
    period = ZAudioSample(1, ZWavetable::Size);
    period.SetRate(frequency * ZWavetable::Size);
    StretchSample(sample, start, length, {period.GetChannel(0), ZWavetable::Size});
    isAvailable = true;
    message = ZFormat("Sample was analyzed successfully. Frequency: {0.1} Hz.", frequency);
}
