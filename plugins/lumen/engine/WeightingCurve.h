#pragma once
#include "lumen/engine/Weighting.h"
#include <juce_core/juce_core.h>
#include <vector>

namespace qelt
{

/** Caches the chosen weighting at a display's frequencies, and computes it again only when either changes. All plots
    share one curve, so that a slow slope program runs once. Not for the audio thread. */
class WeightingCurve
{
public:
    /** Sets the display's frequencies, which are all above 0. */
    void setFrequencies (std::vector<double> frequenciesHz);

    /** A slope program, unless it is empty, computes the curve in place of the built-in one. */
    void setWeighting (const Weighting&, const juce::String& script);

    /** False for "No Weighting", whose curve needn't be added. */
    bool isActive() const;

    /** In decibels, one for each frequency. What a program gives that is no finite number counts as 0, but minus
        infinity hides any sound. */
    const std::vector<double>& getCurve() const         { return curve; }

    /** The error of the slope program, or an empty text. After an error the curve is flat. */
    const juce::String& getLastScriptError() const      { return lastScriptError; }

private:
    void computeWeightingCurve();

    Weighting weighting;
    juce::String script, lastScriptError;
    std::vector<double> frequencies, curve;
};

} // namespace qelt
