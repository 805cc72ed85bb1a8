/*
 * Holds the room settings of TankA as compile-time data. The members' defaults are themselves the
 * first room; the other entries name just the values in which they differ and keep the default for
 * the rest. Designated initialisers have to follow the order of the members, so moving a member
 * means reordering the table too.
 */
#pragma once
#include <array>

namespace corvel
{

/** One room of TankA. Lengths and counts hold at the rates named beside them. */
struct TankARecord
{
    float baseLengthMs = 258.877f;
    // Multiplied by the base length and the size factor: at size 0.5 the fourth line has 258.877
    // ms * 0.36713, about 95 ms.
    std::array<float, 5> lineFactors { 0.267149f, 0.362041f, 0.338876f, 0.36713f, 0.180274f };
    // Indices into the network's lines, counted from 0.
    std::array<int, 2> modulatedLines { 1, 2 };
    // getLongestDelayMs looks at the factor at 0 alone, so this has to be the greatest, and not
    // below 1, which is the factor at size 0.5.
    float sizeFactorAt0 = 4.0f, sizeFactorAt1 = 1.0f / 9.0f;        // of the base length

    float extraFeedback = 0.389653f;
    int extraChainStages = 50;
    float extraChainGain = 0.444797f;
    int extraLowPassOrder = 1;
    float extraLowPassHz = 540.0f;
    int extraHighPassOrder = 1;
    float extraHighPassHz = 140.0f;
    float extraLevel = 1.82131f;
    // At characterA 0.5 and 1; at 0 the mix is 0.
    float extraMixAtHalf = 0.338084f, extraMixAt1 = 1.0f;

    int directLowPassOrder = 1;
    float directLowPassHz = 200.0f;
    int directHighPassOrder = 1;
    float directHighPassHz = 30.0f;
    // At 0 the direct path is skipped.
    float directLevel = 0.0f;
    float directMixAtHalf = 0.1f, directMixAt1 = 1.0f;

    std::array<int, 5> chainStages { 19, 43, 32, 22, 22 };      // at 14.7 kHz
    std::array<int, 5> chainLengths { 15, 12, 15, 15, 6 };      // samples at 24 kHz
    // The gains at characterA 0.5. Their sign also decides whether they head for 0.9 or for -0.9
    // above that.
    std::array<float, 5> chainGains { -0.220391f, 0.359431f, 0.194612f, 0.255209f, 0.255209f };

    // Multiplied by outputScale, so 6 comes to 1.2 at a decay of 4 s.
    float outputLevel = 6.0f;
    float dampingHz = 1920.0f, dampingQ = 0.3f, dampingDb = -1.10217f;
    float shelfHz = 2950.0f, shelfQ = 0.366235f, shelfDb = -27.578f;
    int inputHighPassOrder = 1;
    float inputHighPassHz = 239.0f;
    // The left output gets the rest: 0.4 here leaves 0.6 there. Paired outputs ignore this.
    std::array<float, 5> rightShares { 0.0f, 0.0f, 1.0f, 1.0f, 0.4f };
    int diffuserStages = 8;
    float diffuserMixAtHalf = 0.5f, diffuserMixAt1 = 0.6f;
};

/** The rooms, indexed by set and side. The plug-in uses only the first set; the others are variations of it. */
inline constexpr TankARecord tankARecords[5][2] = {
    { { },
      { .baseLengthMs = 264.109f, .modulatedLines = { 2, 3 }, .sizeFactorAt0 = 2.0f, .sizeFactorAt1 = 1.0f / 9.0f,
        .dampingHz = 2020.0f, .shelfDb = -25.9281f } },
    { { .baseLengthMs = 296.726f, .sizeFactorAt0 = 1.5f, .sizeFactorAt1 = 1.0f / 7.0f,
        .outputLevel = 9.0f, .dampingHz = 900.0f, .shelfDb = -20.3471f },
      { .baseLengthMs = 297.784f, .modulatedLines = { 2, 3 }, .sizeFactorAt0 = 1.5f, .sizeFactorAt1 = 1.0f / 7.0f,
        .dampingHz = 470.0f, .shelfDb = -16.0851f } },
    { { .baseLengthMs = 181.629f, .sizeFactorAt0 = 2.0f, .sizeFactorAt1 = 1.0f / 6.0f,
        .outputLevel = 3.0f, .dampingHz = 3160.0f, .shelfDb = -19.3403f },
      { .baseLengthMs = 213.939f, .sizeFactorAt0 = 2.5f, .sizeFactorAt1 = 1.0f / 6.0f,
        .outputLevel = 5.0f, .dampingHz = 3960.0f, .shelfDb = -18.0049f } },
    { { .baseLengthMs = 364.953f, .modulatedLines = { 2, 3 }, .sizeFactorAt0 = 3.0f, .sizeFactorAt1 = 1.0f / 9.0f,
        .outputLevel = 3.0f, .dampingHz = 3840.0f, .shelfDb = -19.0f },
      { .baseLengthMs = 410.0f, .sizeFactorAt0 = 3.0f, .sizeFactorAt1 = 1.0f / 7.0f,
        .outputLevel = 3.0f, .dampingHz = 2160.0f, .shelfDb = -16.2375f } },
    { { .baseLengthMs = 135.678f, .modulatedLines = { 1, 3 }, .sizeFactorAt0 = 2.0f, .sizeFactorAt1 = 1.0f / 6.0f,
        .outputLevel = 8.0f, .dampingHz = 410.0f, .shelfDb = -21.2768f },
      { .baseLengthMs = 256.641f, .sizeFactorAt0 = 3.0f, .sizeFactorAt1 = 1.0f / 5.0f,
        .outputLevel = 11.0f, .dampingHz = 5940.0f, .shelfDb = -12.3099f } },
};

} // namespace corvel
