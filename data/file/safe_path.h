#pragma once
#include "foundation/text/string.h"

// Joins a name from outside (a package, a catalogue, a server) to a folder. "\" separates like "/", unless the name may
// hold it. Throws a ZException for every name that is empty or leads out of the folder: absolute ones, drives, ".."
// anywhere, and those that would reach the system as another name. Without a folder every name is refused.
ZString JoinUntrustedPath(const ZString& folder, const ZString& relative, bool backslashSeparates = true);
