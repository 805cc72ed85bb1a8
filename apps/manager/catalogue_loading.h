#pragma once
#include "install/download/server.h"
#include "install/model/catalogue.h"
#include <functional>

// Fetches the catalogue, and switches the server to the address that the addon list names. What the server
// can't deliver is told through onProblem, which may throw to give up, and stays empty. Damaged files throw. The
// definition comes first, so a sound one is there after a failure with the others.
void DownloadCatalogue(ZServer& server, ZCatalogue& catalogue,
    const std::function<void(const ZString& message)>& onProblem, const std::function<bool()>& isAborted);

// Reads the copy that an earlier start has kept. What is missing stays empty; a damaged addon list throws, but not for
// a removal, which goes on without it.
ZCatalogue LoadKeptCatalogue(const ZString& dataFolder, bool isForRemoval);
