#pragma once
#include "quoin_art.h"
#include "sorrelton/common/EmbeddedArt.h"

namespace quoin
{

/** Quoin's pictures and its typeface, for all its editors in the process. Every processor holds them: they outlast its
    editors. */
struct Art : sorrelton::EmbeddedArt
{
    Art()   : EmbeddedArt (quoin_art::getNamedResource) {}

    juce::Font getFont (float height)    { return juce::Font (getTypeface ("DDINCondensed_ttf")).withHeight (height); }
};

} // namespace quoin
