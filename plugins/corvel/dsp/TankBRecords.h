#pragma once
#include <array>

namespace corvel
{

/** One room of TankB. Lengths and counts hold at the rates named beside them. */
struct TankBRecord
{
    int lineCount = 4;
    float baseLengthMs = 17.4863f;
    std::array<float, 4> lineFactors { 1.44449f, 1.85161f, 0.337695f, 0.28073f };
    float sizeDivisor = 5.0f, sizeMultiplier = 3.0f;        // of the base length at size 0 and 1
    float decayFactorAt4s = 0.637696f, decayFactorAt20s = 0.2f, decayFactorAt40s = 0.2f;

    std::array<int, 4> chainStages { 17, 25, 31, 26 };      // at 44.1 kHz
    std::array<int, 4> chainLengths { 9, 31, 22, 36 };      // samples at 48 kHz
    std::array<float, 4> chainGains { 0.306411f, 0.175237f, 0.109785f, 0.0578045f };

    float dampingHz = 6800.0f, dampingQ = 0.444088f, dampingDb = -1.06069f;
    int inputHighPassOrder = 1;
    float inputHighPassHz = 1150.0f;
    float inputLowPassHz = 3760.0f, inputLowPassQ = 1.8916f;
    int diffuserStages = 8;
    float diffusion = 1.0f;
    float inputGain = 0.691204f;
};

/** The rooms, indexed by set and side. The plug-in uses only the first set; the others are variations of it. */
inline constexpr TankBRecord tankBRecords[5][2] = {
    { { },
      { .baseLengthMs = 23.5135f, .sizeDivisor = 9.0f, .sizeMultiplier = 9.0f,
        .dampingHz = 9100.0f, .inputLowPassHz = 3830.0f, .inputGain = 0.388313f } },
    { { .baseLengthMs = 10.4439f, .sizeDivisor = 4.0f, .sizeMultiplier = 2.0f,
        .dampingHz = 10600.0f, .inputLowPassHz = 6520.0f, .inputGain = 0.267066f },
      { .baseLengthMs = 13.3708f, .sizeDivisor = 4.0f, .sizeMultiplier = 2.0f,
        .dampingHz = 4100.0f, .inputLowPassHz = 8030.0f, .inputGain = 0.396184f } },
    { { .baseLengthMs = 8.17167f, .sizeDivisor = 5.0f, .sizeMultiplier = 2.0f,
        .dampingHz = 1600.0f, .inputLowPassHz = 5350.0f, .inputGain = 0.418274f },
      { .baseLengthMs = 9.67444f, .sizeDivisor = 5.0f, .sizeMultiplier = 2.0f,
        .dampingHz = 8200.0f, .inputLowPassHz = 5330.0f, .inputGain = 0.69526f } },
    { { .baseLengthMs = 6.49477f, .sizeDivisor = 5.0f, .sizeMultiplier = 5.0f,
        .dampingHz = 3600.0f, .inputLowPassHz = 5470.0f, .inputGain = 0.2f },
      { .baseLengthMs = 22.6211f, .sizeDivisor = 5.0f, .sizeMultiplier = 5.0f,
        .dampingHz = 3600.0f, .inputLowPassHz = 4710.0f, .inputGain = 0.372802f } },
    { { .baseLengthMs = 12.9659f, .sizeDivisor = 5.0f, .sizeMultiplier = 2.0f,
        .dampingHz = 10100.0f, .inputLowPassHz = 7160.0f, .inputGain = 1.02174f },
      { .lineCount = 3, .baseLengthMs = 7.68616f, .sizeDivisor = 6.0f, .sizeMultiplier = 2.0f,
        .dampingHz = 10100.0f, .inputLowPassHz = 5970.0f, .inputGain = 1.86251f } },
};

} // namespace corvel
