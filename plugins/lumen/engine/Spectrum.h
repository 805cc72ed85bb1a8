#pragma once
#include "qelt/dsp/Lanes.h"
#include <juce_core/juce_core.h>
#include <vector>

namespace qelt
{

/** One analysed frame of stereo sound; both channels of a mono source are the same.

    A sine of amplitude A gives bins whose powers add up to A squared, whatever the window. Nobody changes a spectrum
    that others can see, so it is shared between threads and plug-in instances, and goes through a juce::var as its
    object. */
struct Spectrum : juce::ReferenceCountedObject
{
    using Ptr = juce::ReferenceCountedObjectPtr<Spectrum>;

    struct Bin
    {
        S_Sample getPower() const       { return real * real + imaginary * imaginary; }

        S_Sample real, imaginary;
    };

    static constexpr double silentPower = 1.0e-21;      // -210 dB

    /** The spectrum in a var, or null if the var holds none. */
    static const Spectrum* from (const juce::var& value)   { return dynamic_cast<const Spectrum*> (value.getObject()); }

    juce::int64 serial = 0;                 // grows with each live spectrum in the process
    int playback = 0;                       // grows each time the source's host starts to play, or prepares for it
    std::vector<double> frequencies;        // of the bins in Hz, rising; the first is 0
    std::vector<Bin> bins;
    S_Sample mean { 0.0 };                  // the DC level of the last second
};

/** Spectra of one source, the oldest first. */
using SpectrumList = std::vector<Spectrum::Ptr>;

/** Keeps those that are newer than the one with the serial. */
inline void removeSeen (SpectrumList& spectra, juce::int64 lastSeen)
{
    std::erase_if (spectra, [lastSeen] (auto& spectrum) { return spectrum->serial <= lastSeen; });
}

} // namespace qelt
