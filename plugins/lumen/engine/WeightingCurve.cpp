/*
 * Keeps one weighting curve ready for a list of frequencies, and fills it anew through
 * computeWeightingCurve when the frequencies are set or the weighting or its program differs from
 * the last.
 */
#include "lumen/engine/WeightingCurve.h"
#include "lumen/engine/SlopeProgram.h"
#include <algorithm>

namespace qelt
{

void WeightingCurve::setFrequencies (std::vector<double> frequenciesHz)
{
    frequencies = std::move (frequenciesHz);
    computeWeightingCurve();
}

void WeightingCurve::setWeighting (const Weighting& newWeighting, const juce::String& newScript)
{
    if (newWeighting == weighting && newScript == script)
        return;

    weighting = newWeighting;
    script = newScript;
    computeWeightingCurve();
}

bool WeightingCurve::isActive() const
{
    return weighting.kind != Weighting::Kind::slope || weighting.decibelsPerOctave != 0.0;
}

void WeightingCurve::computeWeightingCurve()
{
    static constexpr double hidingDb = -500.0;
    lastScriptError.clear();
    curve.resize (frequencies.size());

    // A program is skipped while the weighting is a slope of 0, even if its text is still set.
    if (isActive() && script.isNotEmpty())
        SlopeCalculator::evaluate (frequencies, curve, weighting.centreHz, weighting.decibelsPerOctave, script,
                                   lastScriptError);
    else
        std::ranges::transform (frequencies, curve.begin(), [this] (double f) { return weighting.getDecibels (f); });

    // Callers get finite numbers only. A NaN fails the comparison and becomes 0, minus infinity
    // becomes -500.
    for (auto& decibels : curve)
        if (! std::isfinite (decibels))
            decibels = decibels < 0.0 ? hidingDb : 0.0;
}

} // namespace qelt
