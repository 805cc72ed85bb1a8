/*
 * Makes test tones, calculated in double and converted to the sample type last.
 */
#pragma once

#include <cmath>
#include <numbers>
#include <vector>

/* With the default rates one period takes 44.1 samples. */
template <typename Sample>
std::vector<Sample> makeSine (double amplitude, int length, double frequencyHz = 1000.0, double sampleRate = 44100.0)
{
    std::vector<Sample> samples (static_cast<size_t> (length));
    for (int i = 0; i < length; ++i)
        samples[i] = static_cast<Sample> (amplitude * std::sin (2.0 * std::numbers::pi * frequencyHz * i / sampleRate));
    return samples;
}
