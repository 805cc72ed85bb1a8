#include "install/model/settings.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include "data/tree/tree_file.h"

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
        const ZString kept = path + ".damaged";
        if (ZFile::Exists(kept))
            ZFile::Delete(kept);
        ZFile::Rename(path, kept);
        tree.LoadFromFile(kept);
    } catch (const ZException& exception) {
        WriteToLog("  " + exception.GetMessage());
    }
}

ZString TextOr(const ZXmlItem& settings, const ZXmlKey& key, const ZString& otherwise)
{
    ZString text = settings.GetAttributeText(key);
    return text.IsEmpty() ? otherwise : text;
}

// People write these by hand. What isn't absolute is seen from the home folder, wherever the program was started.
ZString MakeAbsolute(ZString folder)
{
    folder.ReplaceChar(u'\\', u'/');
    if (folder.IsEmpty() || folder.StartsWith(u"/"))
        return ZFile::NormalizePath(folder);
    return ZFile::NormalizePath(
        ZFile::CombinePath(GetSystemPath(ZFolder::Home), folder.StartsWith(u"~/") ? folder.Mid(2) : folder));
}

// Where the maker's hosts have been told to look for plug-ins, or else ~/.vst.
ZString DefaultVstFolder()
{
    const ZString path = GetDataPath_File_User("DefaultPaths.xml");
    if (ZFile::Exists(path)) {
        try {
            ZXmlItem paths = LoadCheckedFromFile(path);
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

void SaveIfChanged(const ZString& path, const std::function<void(ZStream& file)>& write)
{
    ZMemoryStream content;
    write(content);
    ZMemoryStream former;
    if (ZFile::GetSize(path) == content.GetSize() && Attempt("SaveIfChanged", [&] { ZFileStream(path).CopyTo(former); })
        && former.GetBytes() == content.GetBytes())
        return;
    ZAtomicFileStream file(path);
    file.Write(content.GetData(), content.GetSize());
    file.Commit();
}

ZInstallerSettings::ZInstallerSettings(const ZString& folder)
    : m_folder(folder)
{
    for (const SettingsFile& file : Files) {
        LoadSettingsFile(this->*file.tree, ZFile::CombinePath(folder, file.name));
        (this->*file.tree).SetName(file.root);
    }
}

void ZInstallerSettings::Save() const
{
    for (const SettingsFile& file : Files) {
        try {
            SaveIfChanged(ZFile::CombinePath(m_folder, file.name),
                [&](ZStream& stream) { (this->*file.tree).SaveXmlText(stream); });
        } catch (const ZException& exception) {
            WriteToLog(exception.GetMessage());
        }
    }
}

void ZInstallOptions::Load(const ZXmlItem& settings, bool readVstFolder)
{
    for (const Switch& option : Switches)
        this->*option.value = settings.GetAttributeBool(option.key, this->*option.value);
    installedVersion = TextOr(settings, "InstalledVersion", "17");
    scale = settings.GetAttributeDouble("Scale", 1.0);
    vst3CustomPath = MakeAbsolute(settings.GetAttributeText("VST3CustomPath"));
    if (readVstFolder)
        vst64PluginsPath = MakeAbsolute(TextOr(settings, "VST64PluginsPath", DefaultVstFolder()));

    addonDownloadPath = MakeAbsolute(TextOr(settings, "DownloadPath", GetSystemPath(ZFolder::Downloads)));
    if (!addonDownloadPath.EndsWith(u"Corvinta"))
        addonDownloadPath = ZFile::CombinePath(addonDownloadPath, "Corvinta");
    offlineFolderPath = MakeAbsolute(TextOr(settings, "OfflineFolderPath", addonDownloadPath));
}

void ZInstallOptions::Store(ZXmlItem& settings) const
{
    settings.SetAttribute("InstalledVersion", installedVersion);
    for (const Switch& option : Switches)
        settings.SetAttribute(option.key, this->*option.value);
    if (!vst64PluginsPath.IsEmpty())
        settings.SetAttribute("VST64PluginsPath", vst64PluginsPath);
}
