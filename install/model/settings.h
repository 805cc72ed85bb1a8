#pragma once
#include "data/tree/xml_item.h"
#include "install/apply/install_target.h"
#include <functional>

// Saves what the function writes, whole or not at all. A file with the same content is left alone, which saves the wait
// for the disk.
void SaveIfChanged(const ZString& path, const std::function<void(ZStream& file)>& write);

// What the manager remembers, in two files that people may read. The trees are never replaced, so that addons can hold
// on to their items; like everything of the model they belong to the main thread.
class ZInstallerSettings {
public:
    // Reads the files of the folder. What is missing begins empty. A damaged file counts as far as it can be read; see
    // KeepDamagedFile for its copy.
    explicit ZInstallerSettings(const ZString& folder);

    // Saves both. A failure is logged: the next save writes everything again.
    void Save();
    // Why the last save failed; empty when it didn't.
    const ZString& GetProblem() const { return m_problem; }

    // One "item" for each addon, found by its "name".
    ZXmlItem addons;
    // The manager's options, as attributes of the root.
    ZXmlItem packages;

private:
    ZString m_folder;
    ZString m_problem;
};

// The user's choices. The window shows them; a silent run takes them as they were stored.
class ZInstallOptions {
public:
    static constexpr double MinScale = 0.4;
    static constexpr double MaxScale = 2.0;

    // Without readVstFolder there is no folder for VST plug-ins, and the stored one stays as it is.
    ZInstallOptions(ZInstallerSettings& settings, bool readVstFolder);
    // Writes all options into the settings tree.
    void Store();

    // Plain switches, which have no rule.
    bool checkZtwInstr = true;
    bool checkAutoPkgUpdate = true;
    bool checkAutoSelfUpdate = true;
    bool checkAutoClearPkgs = true;
    bool checkOffInstallerPC = true;
    bool checkOffInstallerMac = false;

    // The version line of the installed plug-ins: "17.02".
    ZString installedVersion;
    static constexpr const char* NoPlugins = "17";

    const ZPluginFormats& GetFormats() const { return m_formats; }
    // Refuses to have none.
    bool SetFormats(const ZPluginFormats& formats);

    // The folders are absolute. The setters take what a person has typed, such as "~/vst", and save the settings.

    // An empty one lasts until the next start, which takes the default.
    const ZString& GetVstFolder() const { return m_vstFolder; }
    void SetVstFolder(const ZString& folder);
    // Can only be set in the file. Empty: where the catalogue says.
    ZString GetVst3Folder() const;
    // Always ends in "Corvinta".
    const ZString& GetAddonFolder() const { return m_addonFolder; }
    void SetAddonFolder(const ZString& folder);
    const ZString& GetOfflineFolder() const { return m_offlineFolder; }
    void SetOfflineFolder(const ZString& folder);

    // The zoom of the window, kept between MinScale and MaxScale.
    double GetScale() const;
    void SetScale(double scale);

private:
    void SaveFolder(const char* key, const ZString& folder);

    ZInstallerSettings& m_settings;
    ZPluginFormats m_formats;
    ZString m_vstFolder;
    ZString m_addonFolder;
    ZString m_offlineFolder;
};
