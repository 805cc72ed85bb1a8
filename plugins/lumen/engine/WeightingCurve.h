#pragma once
#include "lumen/engine/Weighting.h"
#include <juce_core/juce_core.h>
#include <vector>

namespace qelt
{

/** The chosen weighting at the frequencies of a display, computed only when one of the two changes. One serves all plots,
    so that a slow slope program costs its time once. Not for the audio thread. */
class WeightingCurve
{
public:
    /** All above 0. */
    void setFrequencies (std::vector<double> frequenciesHz);

    /** A slope program, unless it is empty, computes the curve in place of the built-in one. */
    void setWeighting (const Weighting&, const juce::String& script);

    /** False for "No Weighting", whose curve needn't be added. */
    bool isActive() const;

    /** In decibels, one for each frequency. What a program gives that is no finite number counts as 0. */
    const std::vector<double>& getCurve() const         { return curve; }

    /** Why the slope program has failed, which leaves the curve flat; empty if it hasn't. */
    const juce::String& getLastScriptError() const      { return lastScriptError; }

private:
    void computeWeightingCurve();

    Weighting weighting;
    juce::String script, lastScriptError;
    std::vector<double> frequencies, curve;
};

} // namespace qelt
