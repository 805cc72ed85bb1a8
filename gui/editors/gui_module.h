#pragma once
#include "gui/core/windows_module.h"

// Hands gui/core the services of all folders above it, and registers all keywords of descriptions.
void InstallGuiToolkit();

// A program with our whole toolkit, in our look.
class ZGuiModule : public ZWindowsModule {
public:
    ZGuiModule();
};
