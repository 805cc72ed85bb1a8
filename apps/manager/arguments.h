#pragma once
#include "foundation/string.h"

// The command line. Switches are recognised in any case; what is unknown is ignored.
struct ZArguments {
    ZArguments() = default;
    explicit ZArguments(const ZStringArray& arguments);

    bool help = false;
    // No window, no questions.
    bool silent = false;
    bool uninstall = false;
    // The window opens with the addons.
    bool launchedFromPlugin = false;
    // For an outside application, which wants VST3 plug-ins only.
    bool cloud = false;
    // For a silent run; empty means all.
    ZStringArray plugins;

    static ZString GetUsage();
};
