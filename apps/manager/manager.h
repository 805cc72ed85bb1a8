#pragma once
#include "apps/manager/arguments.h"
#include "install/installer.h"
#include "presets/preset_file_merger.h"

// Everything the program works with, made in the order in which the parts need each other: settings, connection,
// catalogue, model, commands. The window shows it; a silent run uses it alone.
class ZManager {
public:
    // Throws when the catalogue is damaged; a silent run also when a part of it can't be had.
    ZManager(const ZArguments& arguments, const ZString& dataFolder, ZDialogs& dialogs);
    // Stops what is going on and saves the settings.
    ~ZManager();

    const ZArguments arguments;
    ZInstallModel model;
    ZServer server;
    // The server could not be reached when the program started.
    const bool isOffline;
    DownloadProgress progress;
    ZPresetFileMerger presets;
    // Serves first whoever is made first of those below.
    ZWorker worker;
    ZInstaller installer;
};
