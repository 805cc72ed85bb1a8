#pragma once
#include "qelt/dsp/Decibels.h"
#include <juce_graphics/juce_graphics.h>

namespace qelt
{

inline const juce::Colour colourNearBlack              { 0xff141414 };
inline const juce::Colour colourBlack                  { 0xff000000 };
inline const juce::Colour colourWhite                  { 0xffffffff };
inline const juce::Colour colourWhiteSoft              { 0xffffffff };
inline const juce::Colour colourCoral                  { 0xffff7c8e };
inline const juce::Colour colourLightBlue              { 0xff99ccff };
inline const juce::Colour colourLightBlueHalfTurn      { 0xffffcc99 };      // colourLightBlue with the opposite hue
inline const juce::Colour colourLightBlueQuarterTurn   { 0xffff99ff };
inline const juce::Colour colourGreenYellow            { 0xffadff2f };

/** The lowest level that the plots show; their data go down to twice that. */
inline constexpr double floorDb = -210.0;
inline constexpr double floorDbTwice = 2.0 * floorDb;
inline const double floorGain = decibelsToGain (floorDb), floorGainTwice = decibelsToGain (floorDbTwice);

} // namespace qelt
