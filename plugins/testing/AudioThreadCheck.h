#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

/** Plays noise through an effect, mono and stereo, in every precision it has, while its parameters move. Fails the test
    if the audio thread allocates, waits or touches files, or if a block that is empty, longer than announced or with a
    NaN in it does harm. */
void checkAudioThread (juce::AudioProcessor&);
