#pragma once
#include "data/stream/stream.h"

// Writes a setup of ZHarborkeep: a shell script with the program's bytes behind it, which puts the program into
// ~/.local/opt/Corvinta. Throws when the program can't be read.
void WriteSetup(const ZString& programPath, ZStream& setup);
