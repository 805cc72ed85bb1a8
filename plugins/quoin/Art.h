#pragma once
#include "quoin_art.h"
#include "sorrelton/common/EmbeddedArt.h"

namespace quoin
{

/** Quoin's pictures and its typeface, shared by all its editors in the process. Every processor holds a reference, so
    they stay decoded while an editor is closed. */
struct Art : sorrelton::EmbeddedArt
{
    Art()   : EmbeddedArt (quoin_art::getNamedResource) {}

    juce::Font getFont (float height)    { return juce::Font (getTypeface ("DDINCondensed_ttf")).withHeight (height); }
};

} // namespace quoin
