#pragma once
#include "tools/catalogue/server_folder.h"

struct ZReleaseOptions {
    // The built plug-ins: VST3/NAME.vst3 and VST/NAME.so.
    ZString pluginFolder;
    ZString version;
    // The program ZHarborkeep, for which a setup is published; may be empty.
    ZString managerProgram;
    // Leaves out the plug-ins that aren't built; otherwise that is an error.
    bool skipMissing = false;
};

// Publishes what a description names (see catalogue's usage text) in the folder of a server. The caller saves the
// catalogue; until then nobody hears of anything new.
void PublishDescription(const ZString& path, const ZReleaseOptions& options, ServerFolder& server);
