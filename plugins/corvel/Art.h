#pragma once
#include "corvel_art.h"
#include "sorrelton/common/EmbeddedArt.h"

namespace corvel
{

/** Corvel's pictures, for all its editors in the process. Every processor holds them: they outlast its editors. */
struct Art : sorrelton::EmbeddedArt
{
    Art()   : EmbeddedArt (corvel_art::getNamedResource) {}
};

} // namespace corvel
