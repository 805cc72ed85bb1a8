#pragma once
#include "foundation/text/string.h"

// The command line. Switches are recognised in any case.
struct ZArguments {
    ZArguments() = default;
    explicit ZArguments(const ZStringArray& arguments);

    bool help = false;
    // No window, no questions.
    bool silentMode = false;
    bool uninstallMode = false;
    // The window opens with the addons.
    bool launchedFromPlugin = false;
    // For an outside application, which wants VST3 plug-ins only.
    bool cloudMode = false;
    // The plug-ins of a silent run; empty means all.
    ZStringArray silentPluginList;
    // The arguments that are neither a switch nor a list behind "/silent" or "/uninstall".
    ZStringArray unknown;
    // The list has no name in it, as with an unset variable in a script, and must not mean all. It then is in
    // "unknown".
    bool namesNothing = false;

    static ZString GetUsage();
};
