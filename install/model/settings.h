#pragma once
#include "data/tree/xml_item.h"
#include <functional>

// Saves what is written, whole or not at all. When the file holds just that already, nobody waits for the disk.
void SaveIfChanged(const ZString& path, const std::function<void(ZStream& file)>& write);

// What the manager remembers, in three files that people may read. The trees are never replaced, so that rows and
// packages can hold on to their items; like everything of the model they belong to the main thread.
class ZInstallerSettings {
public:
    // Reads the files of the folder. What is missing begins empty. An unreadable file, which would be overwritten, gets
    // ".damaged" behind its name, and counts as far as it can be read.
    explicit ZInstallerSettings(const ZString& folder);

    // Saves all three. A failure is logged: the next save writes everything again.
    void Save() const;

    // One "item" for each addon, package and plug-in, found by its "name". The root of the packages' tree has the
    // manager's options.
    ZXmlItem addons;
    ZXmlItem packages;
    ZXmlItem plugins;

private:
    ZString m_folder;
};

// The user's choices. The window shows them; a silent run takes them as they were stored.
struct ZInstallOptions {
    bool checkVst = true;
    bool checkVst3 = true;
    bool checkAax = true;
    bool checkZtwInstr = true;
    bool checkAutoPkgUpdate = true;
    bool checkAutoSelfUpdate = true;
    bool checkAutoClearPkgs = true;
    bool checkOffInstallerPC = true;
    bool checkOffInstallerMac = false;

    // The version line of the installed plug-ins: "17.02".
    ZString installedVersion = "17";
    // The folders are absolute.

    // Empty in a run for an outside application, which installs VST3 plug-ins only.
    ZString vst64PluginsPath;
    // Empty: where the catalogue says.
    ZString vst3CustomPath;
    ZString addonDownloadPath;
    ZString offlineFolderPath;
    double scale = 1.0;

    // With readVstFolder the folder for VST plug-ins is the stored one, or else the default.
    void Load(const ZXmlItem& settings, bool readVstFolder);
    void Store(ZXmlItem& settings) const;
};
