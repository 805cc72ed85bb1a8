/*
 * Reads three XML settings files into trees, writes them back, and turns attributes of a tree into
 * typed install options and back. The table Files drives both loading and saving, and Switches
 * both Load and Store, so a new row takes part in both directions. A ZException from reading or
 * writing a file is logged instead of passed on, so one bad file doesn't keep the others from
 * being handled.
 */
#include "install/settings.h"
#include "data/file.h"
#include "data/file_stream.h"
#include "data/tree_file.h"
#include "runtime/folders.h"
#include "runtime/log.h"

namespace {

struct SettingsFile {
    const char* name;
    const char* root;
    ZXmlItem ZInstallerSettings::*tree;
};

constexpr SettingsFile Files[] = {
    {"Settings.xml", "HarborkeepAddonsSettings", &ZInstallerSettings::addons},
    {"SettingsPackage.xml", "HarborkeepPackagesSettings", &ZInstallerSettings::packages},
    {"SettingsPlugins.xml", "HarborkeepPluginsSettings", &ZInstallerSettings::plugins},
};

struct Switch {
    const char* key;
    bool ZInstallOptions::*value;
};

constexpr Switch Switches[] = {
    {"CheckZTWInstr", &ZInstallOptions::checkZtwInstr},
    {"CheckVST", &ZInstallOptions::checkVst},
    {"CheckVST3", &ZInstallOptions::checkVst3},
    {"CheckAAX", &ZInstallOptions::checkAax},
    {"CheckAutoPkgUpdate", &ZInstallOptions::checkAutoPkgUpdate},
    {"CheckAutoSelfUpdate", &ZInstallOptions::checkAutoSelfUpdate},
    {"CheckAutoClearPkgs", &ZInstallOptions::checkAutoClearPkgs},
    {"CheckOffInstallerPC", &ZInstallOptions::checkOffInstallerPC},
    {"CheckOffInstallerMac", &ZInstallOptions::checkOffInstallerMac},
};

// A missing file leaves the tree as it is. One that LoadChecked refuses is read again with
// LoadFromFile, after a copy is made.
void LoadSettingsFile(ZXmlItem& tree, const ZString& path)
{
    if (!ZFile::Exists(path))
        return;
    try {
        ZFileStream file(path);
        tree.LoadChecked(file);
        return;
    } catch (const ZException& exception) {
        WriteToLog("Settings file " + path + " is damaged: " + exception.GetMessage());
    }
    try {
        // The copy comes first, because Save later writes to the same path. If copying fails, the
        // second attempt to load is skipped too.
        ZFile::Copy(path, path + ".damaged");
        tree.LoadFromFile(path);
    } catch (const ZException& exception) {
        WriteToLog("  " + exception.GetMessage());
    }
}

// An empty attribute counts as a missing one.
ZString TextOr(const ZXmlItem& settings, const ZXmlKey& key, const ZString& otherwise)
{
    ZString text = settings.GetAttributeText(key);
    return text.IsEmpty() ? otherwise : text;
}

// Where the maker's hosts have been told to look for plug-ins, or else ~/.vst.
ZString DefaultVstFolder()
{
    const ZString path = GetDataPath_File_User("DefaultPaths.xml");
    if (ZFile::Exists(path)) {
        try {
            ZXmlItem paths;
            paths.LoadFromFile(path);
            if (ZXmlItem* found = paths.FindSubItemWhere("Path", "id", "vstplugins64"))
                if (!found->GetValue().IsEmpty())
                    return found->GetValue().ToText();
        } catch (const ZException& exception) {
            WriteToLog(exception.GetMessage());
        }
    }
    return ZFile::CombinePath(GetSystemPath(ZFolder::Home), ".vst/Corvinta");
}

}

ZInstallerSettings::ZInstallerSettings(const ZString& folder)
    : m_folder(folder)
{
    for (const SettingsFile& file : Files) {
        // The root gets its name after loading, so it is right even when there was no file or its
        // root had another name.
        LoadSettingsFile(this->*file.tree, ZFile::CombinePath(folder, file.name));
        (this->*file.tree).SetName(file.root);
    }
}

void ZInstallerSettings::Save() const
{
    for (const SettingsFile& file : Files) {
        try {
            SaveXmlToFile(this->*file.tree, ZFile::CombinePath(m_folder, file.name));
        } catch (const ZException& exception) {
            WriteToLog(exception.GetMessage());
        }
    }
}

void ZInstallOptions::Load(const ZXmlItem& settings, bool readVstFolder)
{
    // The member's present value is the default, so a switch that the file lacks stays as it was.
    for (const Switch& option : Switches)
        this->*option.value = settings.GetAttributeBool(option.key, this->*option.value);
    installedVersion = TextOr(settings, "InstalledVersion", "17");
    scale = settings.GetAttributeDouble("Scale", 1.0);
    vst3CustomPath = settings.GetAttributeText("VST3CustomPath");
    if (readVstFolder)
        vst64PluginsPath = TextOr(settings, "VST64PluginsPath", DefaultVstFolder());

    // "/home/me/Downloads" becomes "/home/me/Downloads/Corvinta", while a path that already ends
    // that way is kept. The offline folder falls back to this finished path, so it must be read
    // afterwards.
    addonDownloadPath = ZFile::NormalizePath(TextOr(settings, "DownloadPath", GetSystemPath(ZFolder::Downloads)));
    if (!addonDownloadPath.EndsWith(u"Corvinta"))
        addonDownloadPath = ZFile::CombinePath(addonDownloadPath, "Corvinta");
    offlineFolderPath = TextOr(settings, "OfflineFolderPath", addonDownloadPath);
}

void ZInstallOptions::Store(ZXmlItem& settings) const
{
    settings.SetAttribute("InstalledVersion", installedVersion);
    for (const Switch& option : Switches)
        settings.SetAttribute(option.key, this->*option.value);
    // Load leaves this path alone when readVstFolder is false. An empty one must not replace what
    // the settings hold.
    if (!vst64PluginsPath.IsEmpty())
        settings.SetAttribute("VST64PluginsPath", vst64PluginsPath);
}
