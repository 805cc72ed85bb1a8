/*
 * Keeps the manager's settings in two XML trees and the user's options on top of them. The trees
 * are read when ZInstallerSettings is built; ZInstallOptions then turns attributes of the packages
 * tree into members, with defaults filled in. A change goes the other way: into the tree by Store
 * or a setter, and to disk by Save. The folder setters do both, whereas Store and SetScale need a
 * separate Save. The options hold a reference to the settings, which must outlive them.
 */
#include "install/model/settings.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/kept_copy.h"
#include "data/file/system_path.h"
#include "data/stream/memory_stream.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "install/apply/shared_folders.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>
#include <cmath>

namespace {

// Loading and saving both walk this table, so a file's name, root and tree can't differ between
// the two.
struct SettingsFile {
    const char* name;
    const char* root;
    ZXmlItem ZInstallerSettings::* tree;
};

constexpr SettingsFile Files[] = {
    {"Settings.xml", "HarborkeepAddonsSettings", &ZInstallerSettings::addons},
    {"SettingsPackage.xml", "HarborkeepPackagesSettings", &ZInstallerSettings::packages},
};

// The constructor passes the member's present value as the default, so the initialisers in the
// class decide what a missing key means.
struct Switch {
    const char* key;
    bool ZInstallOptions::* value;
};

constexpr Switch Switches[] = {
    {"CheckZTWInstr", &ZInstallOptions::checkZtwInstr},
    {"CheckAutoPkgUpdate", &ZInstallOptions::checkAutoPkgUpdate},
    {"CheckAutoSelfUpdate", &ZInstallOptions::checkAutoSelfUpdate},
    {"CheckAutoClearPkgs", &ZInstallOptions::checkAutoClearPkgs},
    {"CheckOffInstallerPC", &ZInstallOptions::checkOffInstallerPC},
    {"CheckOffInstallerMac", &ZInstallOptions::checkOffInstallerMac},
};

constexpr struct {
    const char* key;
    bool ZPluginFormats::* value;
} Formats[] = {{"CheckVST", &ZPluginFormats::vst}, {"CheckVST3", &ZPluginFormats::vst3}};

// Reads strictly first; a file that fails this is copied and then read again for what it still
// holds. Opening lies outside the try, so its exception leaves the constructor.
void LoadSettingsFile(ZXmlItem& tree, const ZString& path)
{
    if (IsGone(path))
        return;
    // One that can't be opened isn't damaged. Without it other versions would go to other folders.
    ZFileStream file(path);
    try {
        tree.LoadChecked(file);
        return;
    } catch (const ZException& exception) {
        WriteToLog("Settings file " + path + " is damaged: " + exception.GetMessage());
    }
    // The copy has to be made before a save replaces the damaged file. If it fails, reading goes
    // on.
    try {
        KeepDamagedFile(path);
    } catch (const ZException& exception) {
        WriteToLog("  " + exception.GetMessage());
    }
    Attempt("LoadSettingsFile", [&] { tree.LoadFromFile(path); });
}

// An attribute that is present but empty gives the default too.
ZString TextOr(const ZXmlItem& settings, const ZXmlKey& key, const ZString& otherwise)
{
    ZString text = settings.GetAttributeText(key);
    return text.IsEmpty() ? otherwise : text;
}

// The ending is added only once: "/data" and "/data/Corvinta" both give "/data/Corvinta", so a
// stored folder can pass through here again.
ZString MakeAddonFolder(const ZString& chosen)
{
    const ZString folder = MakeAbsoluteFromHome(chosen.IsEmpty() ? GetSystemPath(ZFolder::Downloads) : chosen);
    return folder.EndsWith(u"Corvinta") ? folder : ZFile::CombinePath(folder, "Corvinta");
}

// std::clamp would let NaN through, because comparisons with it are false. 3.0 becomes 2.0, and
// 0.1 becomes 0.4.
double LimitScale(double scale)
{
    return std::isnan(scale) ? 1.0 : std::clamp(scale, ZInstallOptions::MinScale, ZInstallOptions::MaxScale);
}

// Where the maker's hosts have been told to look for plug-ins, or else ~/.vst.
ZString DefaultVstFolder()
{
    const ZString path = GetDataPath_File_User("DefaultPaths.xml");
    if (ZFile::Exists(path)) {
        try {
            const ZXmlItem paths = LoadCheckedFromFile(path);
            for (const ZXmlItem& item : paths.SubItems("Path"))
                if (EqualNoCaseFolded(item.GetAttributeText("id"), u"vstplugins64") && !item.GetValue().IsEmpty())
                    return item.GetValue().ToText();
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
    // The sizes are compared first, so a file of another length needn't be read. If reading fails,
    // the file is written anew.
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
        // The root is named after loading, so that a tree that stayed empty is also saved under
        // the right name.
        LoadSettingsFile(this->*file.tree, ZFile::CombinePath(folder, file.name));
        (this->*file.tree).SetName(file.root);
    }
}

void ZInstallerSettings::Save()
{
    m_problem = {};
    for (const SettingsFile& file : Files) {
        // A failure with one file doesn't keep the other from being saved. After two failures
        // m_problem has the second message.
        try {
            SaveIfChanged(ZFile::CombinePath(m_folder, file.name),
                [&](ZStream& stream) { (this->*file.tree).SaveXmlText(stream); });
        } catch (const ZException& exception) {
            m_problem = exception.GetMessage();
            WriteToLog(m_problem);
        }
    }
}

ZInstallOptions::ZInstallOptions(ZInstallerSettings& settings, bool readVstFolder)
    : m_settings(settings)
{
    const ZXmlItem& root = settings.packages;
    for (const Switch& option : Switches)
        this->*option.value = root.GetAttributeBool(option.key, this->*option.value);
    for (const auto& format : Formats)
        m_formats.*format.value = root.GetAttributeBool(format.key, true);
    installedVersion = TextOr(root, "InstalledVersion", NoPlugins);
    if (readVstFolder)
        m_vstFolder = MakeAbsoluteFromHome(TextOr(root, "VST64PluginsPath", DefaultVstFolder()));
    // The addon folder must be known first, since it stands in for a missing offline folder.
    m_addonFolder = MakeAddonFolder(root.GetAttributeText("DownloadPath"));
    m_offlineFolder = MakeAbsoluteFromHome(TextOr(root, "OfflineFolderPath", m_addonFolder));
}

void ZInstallOptions::Store()
{
    ZXmlItem& root = m_settings.packages;
    root.SetAttribute("InstalledVersion", installedVersion);
    for (const auto& format : Formats)
        root.SetAttribute(format.key, m_formats.*format.value);
    for (const Switch& option : Switches)
        root.SetAttribute(option.key, this->*option.value);
    // Empty when readVstFolder was false: the stored folder must then survive.
    if (!m_vstFolder.IsEmpty())
        root.SetAttribute("VST64PluginsPath", ToStoredFolder(m_vstFolder));
}

bool ZInstallOptions::SetFormats(const ZPluginFormats& formats)
{
    if (!formats.vst && !formats.vst3)
        return false;
    m_formats = formats;
    return true;
}

// Saves the whole settings, so earlier changes by Store or SetScale reach the disk as well.
void ZInstallOptions::SaveFolder(const char* key, const ZString& folder)
{
    m_settings.packages.SetAttribute(key, ToStoredFolder(folder));
    m_settings.Save();
}

void ZInstallOptions::SetVstFolder(const ZString& folder)
{
    m_vstFolder = MakeAbsoluteFromHome(folder);
    SaveFolder("VST64PluginsPath", m_vstFolder);
}

ZString ZInstallOptions::GetVst3Folder() const
{
    return MakeAbsoluteFromHome(m_settings.packages.GetAttributeText("VST3CustomPath"));
}

void ZInstallOptions::SetAddonFolder(const ZString& folder)
{
    m_addonFolder = MakeAddonFolder(folder);
    SaveFolder("DownloadPath", m_addonFolder);
}

void ZInstallOptions::SetOfflineFolder(const ZString& folder)
{
    m_offlineFolder = MakeAbsoluteFromHome(folder);
    SaveFolder("OfflineFolderPath", m_offlineFolder);
}

double ZInstallOptions::GetScale() const
{
    // Limited here as well as in SetScale, because the file can be edited by hand.
    return LimitScale(m_settings.packages.GetAttributeDouble("Scale", 1.0));
}

void ZInstallOptions::SetScale(double scale)
{
    m_settings.packages.SetAttribute("Scale", LimitScale(scale));
}
