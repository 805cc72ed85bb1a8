#pragma once
#include "install/model.h"
#include "install/server.h"
#include <functional>

// Fills the model's trees from the server and keeps copies in the data folder, or, offline, reads those copies. What
// the server can't deliver is told through onProblem and stays empty; it may throw to give up. Damaged files throw.
void LoadCatalogue(
    ZInstallModel& model, ZServer& server, bool offline, const std::function<void(const ZString& message)>& onProblem);
