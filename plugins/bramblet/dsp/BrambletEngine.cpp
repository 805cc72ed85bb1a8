/*
 * Turns the mode, the amount and the sample rate into the coefficients and gains that process()
 * uses. The amount drives the gain cells harder and also raises the colouring of the stages around
 * them. The detectors' tables don't depend on it, so setupTiming() handles them separately.
 */
#include "bramblet/dsp/BrambletEngine.h"

namespace bramblet
{

void BrambletEngine::setupTiming (double sampleRate, Mode mode)
{
    // Moving the amount alone must not refill the tables. The rate starts at 0, so the first call
    // always goes through.
    if (sampleRate == timingRate && mode == timingMode)
        return;

    timingRate = sampleRate;
    timingMode = mode;

    if (mode == Mode::automatic)
    {
        // On both paths the release grows from 36 ms at rest to 1200 ms at 32 dB of reduction.
        for (auto& curves : timing)
            curves.setup (sampleRate, { 0.21, 36.0, 1200.0, false });
    }
    else
    {
        const auto attackMs = mode == Mode::fast ? 0.41 : 2.41, releaseMs = mode == Mode::fast ? 110.0 : 220.0;
        timing[0].setup (sampleRate, { attackMs, releaseMs, releaseMs, false });
        // Path B does the opposite of a slowing release: it shortens to 0 ms at 32 dB, where the
        // falling weight becomes exp (-infinity) = 0 and the detector drops at once.
        timing[1].setup (sampleRate, { attackMs, releaseMs, 0.0, true });
    }
}

void BrambletEngine::setup (double sampleRate, Mode mode, double amount)
{
    setupTiming (sampleRate, mode);

    // Gains before and after each cell.
    const auto firstGain = std::exp ((58.0 * amount - 62.0 - 6.0) * 0.1151292546497) / 2.0;
    const double portions[] = { 1.0, 0.5, 1.0, std::exp (-0.9440598881275399) };

    for (int cell = 0; cell < 4; ++cell)
    {
        stageInGain[cell] = firstGain * portions[cell];
        // The two gains of a cell always multiply to about 0.676. A cell at rest has a gain of
        // about 1 / 0.67 + 0.1 / sqrt (179) = 1.5, so it passes quiet sound at nearly its old
        // level.
        stageOutGain[cell] = std::exp (-0.39143946580898) / stageInGain[cell];
    }

    // More compression brings more presence, drive and warmth.
    const auto presence = amount * 0.1 + 0.51;
    const auto highShelfAmount = std::exp (10.0 * (presence - 0.5) * 0.115) - 1.0;
    const auto lowShelfAmount  = std::exp (4.0 * (presence - 0.5) * 0.115) - 1.0;
    const auto colour = amount * 0.4 + 0.01;
    const auto drive = std::pow (colour, 0.4);
    // In dB, up to 9.6. It pushes the three saturating stages further into their curves without a
    // matching rise in level, since each divides its output by its drive.
    const auto makeup = amount * 9.6;

    const auto presencePeak = sorrelton::BiquadCoefficients::peaking (
        sampleRate, 3300.0 * presence * presence + 1600.0, 4.0, std::pow (2.0 * (presence - 0.5), 0.7));

    stages.peakingEq.coefficients = presencePeak;
    stages.inputStage.setup (65.0 * drive - 62.0 + makeup, sampleRate, 100.0, 1.0, 25.0);
    stages.lowShelf.setup (sampleRate, 200.0, lowShelfAmount);
    stages.transformer.setup (53.0 * drive - 31.0 + makeup, sampleRate, 140.0);

    stages.firstCells.setup (sampleRate);
    stages.secondCells.setup (sampleRate);
    // Only the feedback of the first cells passes these; the second cells hear theirs unfiltered.
    for (auto& highPass : stages.feedbackHighPass)
        highPass.setup (sampleRate, 30.0);

    stages.drift.setup (sampleRate);
    driftDepth = 0.08 - 0.02 * std::sqrt (amount);

    stages.outputSaturator.setup (50.0 * colour - 90.0 + makeup, sampleRate, 20.0);
    stages.highShelf.setup (sampleRate, 10000.0, highShelfAmount);
    stages.dcBlock.setup (sampleRate, 5.0);
}

} // namespace bramblet
