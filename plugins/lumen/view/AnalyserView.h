#pragma once
#include "lumen/engine/RunningMean.h"
#include "lumen/engine/Spectrum.h"
#include "lumen/view/DisplayGrid.h"
#include "lumen/view/PlotData.h"

namespace qelt::lumen
{

// The values of a plot's parameters plotDetection, plotTiming and plotSmoothing.
enum class Detection { peak, rms };
enum class Timing { fast, normal, gentle, slow, infinite };
enum class Smoothing { raw, octave, thirdOctave, sixthOctave, twelfthOctave, human };

/** Turns the spectra of one source, or a stored record, into the curve that a plot shows. */
class AnalyserView
{
public:
    /** So often `advance` is to be called. */
    static constexpr int framesPerSecond = 100;

    AnalyserView();

    /** Starts anew on other bands. */
    void setGrid (const DisplayGrid&);

    /** The curve goes on from what is shown. */
    void setDetection (Detection, Timing);

    void setDecode (Decode);
    void setSmoothing (Smoothing);

    /** Forgets what it has heard. A stored record stays. */
    void reset();

    /** Ends the showing of a stored record. */
    void addSpectrum (const Spectrum&);

    /** The playback that the last spectrum belongs to. */
    int getPlayback() const                             { return playback; }

    /** Moves the curve on by one frame. */
    void advance();

    /** Whether getCurve or getDcLevelDb would give something new since the last call. */
    bool takeChanged()                                  { return std::exchange (changed, false); }

    /** In dB for each band, at least floorDb. Above that floor the weighting is added, unless it is empty. */
    void getCurve (const std::vector<double>& weightingDb, std::vector<double>& curve) const;

    double getDcLevelDb() const;

    /** The bands' power in the last frame that had a spectrum: the highest or the mean of its spectra. */
    const std::vector<double>& getBandPower() const     { return bandPower; }

    //==============================================================================
    /** Shows a record's peaks or means, as the detection says, until the next spectrum comes. */
    void setStoredData (PlotData::Ptr);

    /** Null while the curve is a live one. */
    const PlotData* getStoredData() const               { return stored.get(); }

    /** Whether the decode and the detection make a difference to the stored record. */
    bool storesCurvePerDecode() const                   { return stored != nullptr && storedCurvesDiffer; }

    /** The stored record, or the live curve without smoothing and weighting. */
    PlotData copyToPlotData() const;

private:
    /** A low-pass of the first order. The default lets everything pass. */
    struct Coefficients
    {
        static Coefficients design (double cyclesPerFrame);
        double input = 1.0, lastInput = 0.0, lastOutput = 0.0;
    };

    struct Filter
    {
        Filter (double steadyValue = 0.0) : x (steadyValue), y (steadyValue) {}

        /** Returns by how much the output has moved. */
        double step (double input, const Coefficients&);

        double x, y;
    };

    void mapToBands (const std::vector<double>& frequencies, const std::vector<double>& powers, DisplayGrid::Reduction,
                     std::vector<double>& result) const;
    double decodeSpectrum (const Spectrum&, Detection seenBy, std::vector<double>& power);
    void showStoredData();
    void resetFilters();
    void getPowers (std::vector<double>& powers) const;
    bool showsTotals() const                            { return timing == Timing::infinite || stored != nullptr; }

    DisplayGrid grid;
    Decode decode = Decode::average;
    Detection detection = Detection::rms;
    Timing timing = Timing::normal;
    Smoothing smoothing = Smoothing::raw;
    std::vector<double> smoothingWidths;
    bool changed = true;

    std::vector<double> binPower, bandPower, bandLevel;
    std::vector<double> newPower, otherPower;           // of one spectrum, as this detection and the other one see it

    Coefficients release, attack;
    std::vector<Filter> rmsFilters, peakFilters;        // of powers; of decibels
    RunningMean<double> framesPerSpectrum;
    int framesSinceSpectrum = 0, spectraInFrame = 0;

    // The totals: since the reset with infinite timing, or those of the stored record.
    std::vector<double> hold, sum;
    juce::int64 count = 0;
    PlotData::Ptr stored;
    bool storedCurvesDiffer = false;                    // too slow to find out in each tick

    RunningMean<double> dcHistory;
    int dcValuesMissing = 0;                            // until the history is more than half full
    double dcSum = 0.0;
    juce::int64 dcCount = 0;
    Filter dcFilter;

    int playback = 0;
};

} // namespace qelt::lumen
