#pragma once
#include "bramblet_art.h"
#include "sorrelton/common/EmbeddedArt.h"

namespace bramblet
{

/** Bramblet's pictures, for all its editors in the process. Every processor holds them: they outlast its editors. */
struct Art : sorrelton::EmbeddedArt
{
    Art()   : EmbeddedArt (bramblet_art::getNamedResource) {}
};

} // namespace bramblet
