#pragma once
#include "install/apply/install_plan.h"
#include "install/download/progress.h"

// A program that a package brings, to be started after the installation.
struct ZPackageProgram {
    ZString path;
    std::vector<std::string> parameters;
};

// Without those of other plug-ins, and of other systems. Throws when the script names one that the package itself
// doesn't bring.
std::vector<ZPackageProgram> GetPrograms(const ZXmlItem& script, const ZStringArray& plugins, const ZInstallPlan& plan);
// Waits until the program has ended, or the user doesn't want to wait any more. A document is merely opened.
void StartProgram(const ZPackageProgram& program, DownloadProgress& progress);
