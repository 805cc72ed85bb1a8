#pragma once

#include <juce_audio_formats/juce_audio_formats.h>
#include <juce_graphics/juce_graphics.h>

// The files that plughost reads and writes. A failure is a std::runtime_error, and leaves an old file as it was.

struct Sound
{
    juce::AudioBuffer<float> samples;
    double sampleRate = 0;
};

Sound readSound (const juce::File&);

/** Writes a WAV file in 32-bit floating point, so that nothing is lost. */
void writeSound (const juce::File&, const Sound&);

/** Writes a PNG file. */
void writePicture (const juce::File&, const juce::Image&);
