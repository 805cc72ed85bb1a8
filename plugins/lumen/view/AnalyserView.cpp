#include "lumen/view/AnalyserView.h"
#include "qelt/core/Constants.h"
#include <numbers>

namespace qelt::lumen
{

using std::numbers::pi;

static double toDecibels (double power)
{
    return power > Spectrum::silentPower ? 0.5 * gainToDecibels (power) : floorDb;
}

/** Rounding keeps a filter's output a hair off the floor. */
static bool isAboveFloor (double level)     { return level > floorDb + 0.001; }

static double toPower (double level)        { return isAboveFloor (level) ? decibelsToGain (2.0 * level) : 0.0; }

static double getCyclesPerFrame (double timeConstantSeconds)
{
    return 1.0 / (2.0 * pi * timeConstantSeconds * AnalyserView::framesPerSecond);
}

AnalyserView::Coefficients AnalyserView::Coefficients::design (double cyclesPerFrame)
{
    if (cyclesPerFrame >= 0.5)
        return {};

    const double v = 1.0 / std::tan (pi * cyclesPerFrame);
    return { 1.0 / (1.0 + v), 1.0 / (1.0 + v), (v - 1.0) / (1.0 + v) };
}

double AnalyserView::Filter::step (double input, const Coefficients& c)
{
    const double before = y;
    y = c.input * input + c.lastInput * std::exchange (x, input) + c.lastOutput * y;
    return std::abs (y - before);
}

//==============================================================================
AnalyserView::AnalyserView()
{
    framesPerSpectrum.reset (10, 1.0);
    setDetection (detection, timing);
    reset();
}

void AnalyserView::setGrid (const DisplayGrid& newGrid)
{
    grid = newGrid;
    bandPower.assign (grid.size(), 0.0);
    bandLevel.assign (grid.size(), floorDb);
    resetFilters();
    setSmoothing (smoothing);
    showStoredData();
    reset();
}

void AnalyserView::resetFilters()
{
    rmsFilters.assign (grid.size(), 0.0);
    peakFilters.assign (grid.size(), floorDb);
}

void AnalyserView::reset()
{
    if (stored != nullptr)
        return;

    hold.assign (grid.size(), 0.0);
    sum = hold;
    count = 0;
    spectraInFrame = 0;
    resetFilters();

    const int dcLength = std::max (1, juce::roundToInt (2.0 * grid.getBinWidth()));
    dcHistory.reset (dcLength);
    dcValuesMissing = dcLength / 2 + 1;
    dcSum = 0.0;
    dcCount = 0;
    dcFilter = floorDb;
    changed = true;
}

void AnalyserView::setDetection (Detection newDetection, Timing newTiming)
{
    static constexpr double timeConstantSeconds[2][4] = { { 0.05, 0.15, 0.316, 0.5 }, { 0.05, 0.115, 0.866, 1.581 } };
    const bool wasInfinite = timing == Timing::infinite, isInfinite = newTiming == Timing::infinite;

    if (! isInfinite)
        release = Coefficients::design (getCyclesPerFrame (timeConstantSeconds[int (newDetection)][int (newTiming)]));

    if (stored == nullptr)
    {
        if (wasInfinite && ! isInfinite)
            resetFilters();

        if (isInfinite && ! wasInfinite)
        {
            getPowers (hold);
            sum = hold;
            count = std::ranges::any_of (sum, [] (double power) { return power > Spectrum::silentPower; }) ? 1 : 0;
        }

        for (size_t i = 0; i < grid.size(); ++i)
        {
            if (newDetection != detection && newDetection == Detection::peak)
            {
                peakFilters[i] = toDecibels (rmsFilters[i].y);
                bandLevel[i] = toDecibels (bandPower[i]);
            }
            else if (newDetection != detection)
            {
                rmsFilters[i] = toPower (peakFilters[i].y);
            }
        }
    }

    detection = newDetection;
    timing = newTiming;
    showStoredData();
    changed = true;
}

void AnalyserView::setDecode (Decode newDecode)
{
    decode = newDecode;
    showStoredData();
}

void AnalyserView::setSmoothing (Smoothing newSmoothing)
{
    static constexpr double octaves[] = { 0.0, 1.0, 1.0 / 3.0, 1.0 / 6.0, 1.0 / 12.0 };
    smoothing = newSmoothing;
    smoothingWidths.clear();

    for (const double frequency : grid.getFrequencies())
    {
        // One equivalent rectangular bandwidth of the ear.
        const double f = std::clamp (frequency, 100.0, 10000.0);
        smoothingWidths.push_back (smoothing == Smoothing::human ? std::log1p ((24.7 + 0.108 * f) / f)
                                                                 : std::numbers::ln2 * octaves[int (smoothing)]);
    }

    changed = true;
}

//==============================================================================
/** The power of noise in a bin grows with the bin's width. For a sound to be as high in one plot as in another, powers
    of another precision are multiplied by the ratio of the widths; only pure tones are then off by as much.

    One precision has half the width of the next. Smaller differences come from the sample rate, are below 0.2 dB, and
    stay: tones don't have them. */
static double getPrecisionGain (const std::vector<double>& frequencies, double wantedBinWidth)
{
    static constexpr double mostSteps = 2.0;        // what is further away has no bins of ours

    if (frequencies.size() < 2)
        return 1.0;

    const double steps = std::round (std::log2 (wantedBinWidth / (frequencies[1] - frequencies[0])));
    return std::abs (steps) <= mostSteps ? std::exp2 (steps) : 1.0;
}

void AnalyserView::mapToBands (const std::vector<double>& frequencies, const std::vector<double>& powers,
                               DisplayGrid::Reduction reduction, std::vector<double>& result) const
{
    grid.mapToDisplayBands (frequencies, powers, reduction, result);

    if (const double gain = getPrecisionGain (frequencies, grid.getBinWidth()); gain != 1.0)
        for (auto& power : result)
            power *= gain;
}

/** Fills in the bands' power as the detection sees it, and returns the DC value. */
double AnalyserView::decodeSpectrum (const Spectrum& spectrum, Detection seenBy, std::vector<double>& power)
{
    static constexpr double mixes[numDecodes][2] = { { 0.5, 0.5 }, { 1, 0 }, { 0, 1 }, { 0.5, 0.5 }, { 0.5, -0.5 } };
    const auto mix = [left = mixes[int (decode)][0], right = mixes[int (decode)][1]] (S_Sample x)
    {
        return left * x[0] + right * x[1];
    };

    const bool peak = seenBy == Detection::peak;
    binPower.resize (spectrum.bins.size());

    if (decode == Decode::average)
    {
        std::ranges::transform (spectrum.bins, binPower.begin(), [&] (auto& bin)
        {
            const auto channels = bin.getPower();
            return peak ? std::max (channels[0], channels[1]) : mix (channels);
        });
    }
    else
    {
        std::ranges::transform (spectrum.bins, binPower.begin(), [&] (auto& bin)
        {
            return juce::square (mix (bin.real)) + juce::square (mix (bin.imaginary));
        });
    }

    mapToBands (spectrum.frequencies, binPower,
                peak ? DisplayGrid::Reduction::maximum : DisplayGrid::Reduction::mean, power);
    return mix (spectrum.mean);
}

void AnalyserView::addSpectrum (const Spectrum& spectrum)
{
    if (spectrum.bins.empty())
        return;

    // The totals of a record must not go on in an infinite hold of live sound.
    if (std::exchange (stored, nullptr) != nullptr)
        reset();

    const bool peak = detection == Detection::peak;
    const double dc = decodeSpectrum (spectrum, detection, newPower);

    playback = spectrum.playback;
    dcSum += dc;
    ++dcCount;

    // A large block brings many spectra at once, and one of them may have all of a short sound.
    ++spectraInFrame;

    for (size_t i = 0; i < bandPower.size(); ++i)
        bandPower[i] = spectraInFrame == 1 ? newPower[i]
                     : peak ? std::max (bandPower[i], newPower[i])
                     : std::lerp (bandPower[i], newPower[i], 1.0 / spectraInFrame);

    if (timing == Timing::infinite)
    {
        // The user may go to the other detection and back.
        decodeSpectrum (spectrum, peak ? Detection::rms : Detection::peak, otherPower);
        std::ranges::transform (hold, peak ? newPower : otherPower, hold.begin(), std::ranges::max);
        std::ranges::transform (sum, peak ? otherPower : newPower, sum.begin(), std::plus());
        ++count;
        changed = true;
    }
    else
    {
        if (peak)
            std::ranges::transform (bandPower, bandLevel.begin(), toDecibels);

        dcHistory.push (dc);
        dcValuesMissing = std::max (0, dcValuesMissing - 1);
    }

    // A peak is all but reached when the next spectrum comes.
    if (framesSinceSpectrum > 0)
    {
        framesPerSpectrum.push (std::exchange (framesSinceSpectrum, 0));
        attack = Coefficients::design (0.732936 / std::max (1.0, framesPerSpectrum.getMean()));
    }
}

void AnalyserView::advance()
{
    // Steps below these are invisible even when a slow filter adds them up; the plot then rests.
    static constexpr double smallestStepDb = 1.0e-6, smallestRelativeStep = 1.0e-7, smallestPowerStep = 1.0e-24;
    static const auto dcSmoothing = Coefficients::design (getCyclesPerFrame (0.5));

    framesSinceSpectrum = std::min (framesSinceSpectrum + 1, 100);
    spectraInFrame = 0;

    if (showsTotals())
        return;

    bool moved = false;

    if (detection == Detection::peak)
    {
        for (size_t i = 0; i < peakFilters.size(); ++i)
        {
            auto& filter = peakFilters[i];
            const double before = filter.y;
            const bool rises = bandLevel[i] > before;
            moved |= filter.step (bandLevel[i], rises ? attack : release) > smallestStepDb;

            // A step also counts the last input. That may be far below a fading curve, which would first fall on.
            if (rises)
                filter.y = std::max (filter.y, before);

            // With fewer than three frames from spectrum to spectrum, the attack would swing past the level.
            if (rises && attack.lastOutput < 0.0)
                filter.y = std::min (filter.y, bandLevel[i]);
        }
    }
    else
    {
        for (size_t i = 0; i < rmsFilters.size(); ++i)
            moved |= rmsFilters[i].step (bandPower[i], release)
                   > smallestRelativeStep * bandPower[i] + smallestPowerStep;
    }

    if (dcValuesMissing == 0)
        moved |= dcFilter.step (toDecibels (juce::square (dcHistory.getMean())), dcSmoothing) > smallestStepDb;

    changed |= moved;
}

//==============================================================================
void AnalyserView::getPowers (std::vector<double>& powers) const
{
    powers.resize (grid.size());

    if (showsTotals() && detection == Detection::peak)
        powers = hold;
    else if (showsTotals())
        std::ranges::transform (sum, powers.begin(), [this] (double x)
        {
            return count > 0 ? x / double (count) : 0.0;
        });
    else if (detection == Detection::peak)
        std::ranges::transform (peakFilters, powers.begin(), toPower, &Filter::y);
    else
        std::ranges::transform (rmsFilters, powers.begin(), &Filter::y);
}

void AnalyserView::getCurve (const std::vector<double>& weightingDb, std::vector<double>& curve) const
{
    if (! showsTotals() && detection == Detection::peak && smoothing == Smoothing::raw)
    {
        curve.resize (grid.size());
        std::ranges::transform (peakFilters, curve.begin(), [] (auto& f)
        {
            return isAboveFloor (f.y) ? f.y : floorDb;
        });
    }
    else
    {
        getPowers (curve);

        if (smoothing != Smoothing::raw)
            grid.smoothBands (curve, smoothingWidths);

        std::ranges::transform (curve, curve.begin(), toDecibels);
    }

    for (size_t i = 0; i < std::min (curve.size(), weightingDb.size()); ++i)
        if (curve[i] > floorDb)
            curve[i] += weightingDb[i];
}

double AnalyserView::getDcLevelDb() const
{
    if (stored != nullptr)
        return floorDb;

    if (timing == Timing::infinite)
        return dcCount > 0 ? toDecibels (juce::square (dcSum / double (dcCount))) : floorDb;

    return dcFilter.y;
}

//==============================================================================
void AnalyserView::setStoredData (PlotData::Ptr record)
{
    stored = std::move (record);
    storedCurvesDiffer = stored != nullptr && stored->hasCurvePerDecode();
    showStoredData();
}

void AnalyserView::showStoredData()
{
    if (stored == nullptr)
        return;

    mapToBands (stored->frequencies, stored->means[size_t (decode)], DisplayGrid::Reduction::mean, sum);
    mapToBands (stored->frequencies, stored->peaks[size_t (decode)], DisplayGrid::Reduction::maximum, hold);
    bandPower = detection == Detection::peak ? hold : sum;
    count = 1;
    changed = true;
}

PlotData AnalyserView::copyToPlotData() const
{
    if (stored != nullptr)
        return *stored;

    std::vector<double> powers;
    getPowers (powers);

    // A filter can undershoot, and a file holds no negative power.
    for (auto& power : powers)
        power = std::max (power, 0.0);

    PlotData record;
    record.frequencies = grid.getFrequencies();
    record.peaks.fill (powers);
    record.means.fill (powers);
    return record;
}

} // namespace qelt::lumen
