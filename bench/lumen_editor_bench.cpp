// What QELT Lumen's editor costs the host's message thread: its tick, a hundred times a second, and its opening.
// Links: lumen_editor
#include "bench/compare.h"
#include "lumen/editor/LumenEditor.h"

#include <thread>

using namespace qelt;
using namespace qelt::lumen;

namespace {

// Time on the processor, which a busy machine doesn't lengthen.
template <class Work> double MeasureMilliseconds(Work work)
{
    // The clock belongs to the calling thread. Sleeping doesn't count, and neither does work that
    // other threads do meanwhile.
    timespec start{}, end{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &start);
    work();
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &end);
    // The nanoseconds may go backwards, which the seconds make up for: from 1.9 s to 2.1 s gives
    // 1000 - 800 = 200 ms.
    return double(end.tv_sec - start.tv_sec) * 1e3 + double(end.tv_nsec - start.tv_nsec) / 1e6;
}

double MeasureLogarithms(size_t count)
{
    std::vector<double> values(count, 0.3);
    return MeasureMilliseconds([&] {
        // Each pass works on the results of the one before, and the 2.0 keeps the argument at 2 or
        // more, so the values stay finite.
        for (int pass = 0; pass < 100; ++pass)
            for (auto& value : values)
                value = std::log10(std::abs(value) + 2.0);
        // The volatile read uses the result, so the compiler can't drop the loops.
        [[maybe_unused]] volatile const double used = values.back();
    }) / 100;
}

void MeasureIdleTick()
{
    constexpr int ticks = 10000;
    LumenProcessor processor;
    LumenEditor editor(processor, false);
    const auto tick = [&] {
        for (int i = 0; i < ticks; ++i)
            editor.timerThreadCallback();
    };
    // The first round isn't timed, so what only the first ticks have to do stays out of the mean.
    tick();
    std::printf("%-48s %8.4f ms  (0.05 ms allowed)\n", "a tick without sound", MeasureMilliseconds(tick) / ticks);
}

// Four smoothed plots of noise, with masking, in real time.
void MeasureFullTick(const char* job, int sampleRate, Precision precision, double allowed)
{
    LumenProcessor processor;
    setChoice(processor, fftPrecision, int(precision));
    setChoice(processor, fftMasking, 1);
    for (int plot = 0; plot < numPlots; ++plot) {
        setChoice(processor, getPlotParameter(plot, plotVisible), 1);
        setChoice(processor, getPlotParameter(plot, plotSmoothing), int(Smoothing::human));
    }
    // A block lasts 10 ms, which is 480 samples at 48 kHz and 1,920 at 192 kHz, and so matches the
    // pause between two ticks.
    juce::AudioBuffer<double> block(4, sampleRate / 100);
    juce::MidiBuffer midi;
    // The fixed seed gives the same noise in every run.
    juce::Random random(1);
    processor.prepareToPlay(sampleRate, block.getNumSamples());
    LumenEditor editor(processor, false);

    std::vector<double> times;
    for (int i = 0; i < 400; ++i) {
        // The processor works in place, so the noise has to be written anew for each block.
        for (int channel = 0; channel < 2; ++channel)
            std::generate_n(
                block.getWritePointer(channel), block.getNumSamples(), [&] { return random.nextDouble() - 0.5; });
        processor.processBlock(block, midi);
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        times.push_back(MeasureMilliseconds([&] { editor.timerThreadCallback(); }));
    }
    // The first 100 ticks, about a second, are left out while the plots fill. The mean and the
    // worst come from the other 300.
    times.erase(times.begin(), times.begin() + 100);

    const double mean = std::accumulate(times.begin(), times.end(), 0.0) / double(times.size());
    // It is read after the sound has run. Half the sample rate over this width gives a plot's
    // bins: at 6 Hz and 48 kHz that would be 4,000, or 16,000 logarithms for four plots.
    const double binWidth = processor.readMeters().binWidth;
    std::printf("%-48s %8.2f ms  worst %.2f ms (%.0f ms allowed); log10 of each plot's bins %.2f ms\n", job, mean,
        std::ranges::max(times), allowed, MeasureLogarithms(size_t(numPlots * sampleRate / 2 / binWidth)));
}

void CompareOpening()
{
    LumenProcessor processor;
    // The snapshot paints into an image, so neither editor needs a window on the screen.
    const auto paint
        = [](juce::Component& editor) { return editor.createComponentSnapshot(editor.getLocalBounds()).isValid(); };
    CompareSpeed(
        "opening, first tick and picture (100 ms allowed)", "JUCE's generic editor",
        [&] {
            // The editor is built and destroyed in every run, while the processor is shared by
            // both sides.
            LumenEditor editor(processor, false);
            editor.timerThreadCallback();
            return paint(editor);
        },
        [&] {
            juce::GenericAudioProcessorEditor editor(processor);
            return paint(editor);
        },
        "The generic editor has neither a plot nor a toolbar.");
}

} // namespace

int main()
{
    // The user's settings stay as they are.
    const auto home = juce::File::createTempFile("");
    // Both variables have to be set before JUCE starts and a processor or editor looks for its
    // settings. XDG_CONFIG_HOME would otherwise win over HOME.
    setenv("HOME", home.getFullPathName().toRawUTF8(), 1);
    unsetenv("XDG_CONFIG_HOME");
    const juce::ScopedJuceInitialiser_GUI gui;

    MeasureIdleTick();
    // The last number is only printed beside the result; going over it doesn't fail the run. At a
    // hundred ticks a second, 10 ms is the whole time between two.
    MeasureFullTick("a tick with four plots, 48 kHz", 48000, Precision::medium, 2);
    MeasureFullTick("a tick with four plots, 192 kHz, High", 192000, Precision::high, 10);
    CompareOpening();
    home.deleteRecursively();
}
