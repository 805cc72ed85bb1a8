#pragma once
#include "bramblet_art.h"
#include "sorrelton/common/EmbeddedArt.h"

namespace bramblet
{

/** Bramblet's pictures, shared by all its editors in the process. Every processor holds a reference, so the pictures
    stay decoded while an editor is closed. */
struct Art : sorrelton::EmbeddedArt
{
    Art()   : EmbeddedArt (bramblet_art::getNamedResource) {}
};

} // namespace bramblet
