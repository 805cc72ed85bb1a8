/*
 * Writes test audio through JUCE's own formats, or for MP3 by way of a WAV file that an outside
 * encoder converts.
 */
#pragma once

#include "testing/Signals.h"
#include <juce_audio_formats/juce_audio_formats.h>

/** In the format that the file's extension names. 32 bits are floats. The program "lame" makes MP3s. */
inline void writeSoundFile (const juce::File& file, const std::vector<std::vector<float>>& channels, double sampleRate,
                            int bitsPerSample = 24)
{
    if (file.hasFileExtension ("mp3"))
    {
        /* For "a.mp3" this is "a.source.wav", so the call below takes the other path and doesn't
           recurse again. */
        const auto source = file.withFileExtension ("source.wav");
        writeSoundFile (source, channels, sampleRate);
        juce::ChildProcess lame;
        lame.start (juce::StringArray { "lame", "--quiet", "-V2", source.getFullPathName(), file.getFullPathName() });
        lame.waitForProcessToFinish (-1);
        return;
    }

    juce::AudioFormatManager formats;
    formats.registerBasicFormats();
    std::vector<const float*> pointers;

    for (const auto& channel : channels)
        pointers.push_back (channel.data());

    /* FileOutputStream appends to a file that exists, so an old one has to go first. */
    file.deleteFile();
    auto* format = formats.findFormatForFileExtension (file.getFileExtension());
    const std::unique_ptr<juce::AudioFormatWriter> writer (
        format->createWriterFor (new juce::FileOutputStream (file), sampleRate, unsigned (channels.size()),
                                 bitsPerSample, {}, format->getQualityOptions().size() / 2));

    /* The first channel sets the length, so there must be one, and the others must be at least as
       long. */
    writer->writeFromFloatArrays (pointers.data(), int (channels.size()), int (channels[0].size()));
}
