#pragma once
#include "corvel_art.h"
#include "sorrelton/common/EmbeddedArt.h"

namespace corvel
{

/** Corvel's pictures, shared by all its editors in the process. Every processor holds a reference, so the pictures stay
    decoded while an editor is closed. */
struct Art : sorrelton::EmbeddedArt
{
    Art()   : EmbeddedArt (corvel_art::getNamedResource) {}
};

} // namespace corvel
