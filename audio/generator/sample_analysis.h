#pragma once
#include "audio/generator/harmonics.h"
#include "audio/sample.h"
#include "foundation/text/keyword_table.h"

// How the period of a sample is found.
enum class ZDetectionMode : int32_t {
    Quick, // From one block.
    AccurateByDetection, // The median of several blocks.
    AccurateByPitch, // That, refined until neighbouring periods match best.
};
inline constexpr const char* ZDetectionModeWords[] = {"Quick", "Accurate by detection", "Accurate by pitch"};
inline constexpr ZKeywordTable ZDetectionModeNames(ZDetectionModeWords);

// Takes the harmonics of a tone from the first channel of a sound file.
struct ZSampleAnalysis {
    // All but the file path and the message.
    void Reset();
    // Loads the sample from the file path. Without a path, or when that fails, the sample is empty. Period and message
    // are made anew; the harmonics stay.
    void ReloadSample();
    // Sets all results; the message says how it went.
    void Analyse();

    ZAudioSample sample;
    ZString filePath;
    // Nobody has tried the path since settings were loaded, or the sample was freed and its path stayed: a long file
    // takes seconds, and only an editor shows the sample.
    bool isReloadDue = false;
    // In the sample, from 0 to 1.
    double position = 0.2;
    // Over so many periods, from 1 to 256, as far as the sample has them.
    double averaging = 1;
    ZDetectionMode detectionMode = ZDetectionMode::AccurateByPitch;

    // The results. The harmonics count only when they are available; the greatest level is 1.
    bool isAvailable = false;
    ZHarmonicTables harmonics;
    // The period at the position, stretched to a wavetable's size.
    ZAudioSample period;
    ZString message;
};
