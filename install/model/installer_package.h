#pragma once
#include "data/tree/xml_item.h"

// One package of the catalogue: a file on the server whose install script puts one part of the plug-ins in place. One
// package, the binary package, holds the binaries of all plug-ins.
class ZInstallerPackage {
public:
    // What is to be done with it. Only an installation or a removal is remembered longer than a run, as `installed`.
    enum class Request { None, Download, Install, Uninstall };

    // The package's items in the installer definition, in the settings and, unless null, in the installer database.
    ZInstallerPackage(
        ZXmlItem& definition, ZXmlItem& settings, const ZXmlItem* database, const ZString& name, const ZString& folder);

    const ZString& GetName() const { return m_name; }
    // "global", "gbypluginname" and the like: which plug-ins it belongs to.
    const ZString& GetFlags() const { return m_flags; }
    // The name in the definition, which the variants of one package share: "Kernel".
    const ZString& GetLogicalName() const { return m_logicalName; }
    bool IsBinaryPackage() const;
    bool IsKernel() const;
    // It is made for this kind of machine and this processor.
    bool IsArchitectureEnabled() const;

    // On the server.
    ZString GetDownloadPath() const;
    ZString GetMd5Path() const { return GetDownloadPath() + ".md5"; }
    // Below the manager's data folder, where the file is kept.
    const ZString& GetLocalPath() const { return m_folder; }
    ZString GetFileName() const { return m_name + u'_' + targetVersion + ".pkgm"; }

    // Fills what the installer database says: the newest stable and beta version, the version to update to, the size.
    void ChooseUpdateVersion(bool withBeta);
    bool HasUpdate(bool withBeta) const;
    // A version that the database offers.
    bool HasVersion() const { return !targetVersion.IsEmpty(); }
    // Of an installed package. It differs from the target until the run that installs that has succeeded.
    const ZString& GetInstalledVersion() const { return m_installedVersion; }

    // These choose the version that is installed next. Those that say so request the installation when the package is
    // installed and the version changed; of the binary package also when it didn't.
    void TakeUpdateVersion();
    void TakeLatestVersion(bool withBeta);
    void TakeVersionUpTo(const ZString& version);
    // Requests nothing: the newest stable version that is not newer than the given one, if there is one.
    void SelectVersionUpTo(const ZString& version);

    void SetRequest(Request value);
    // The work is done: what was installed is of the target version.
    void SetInstalled(bool value);
    // Writes version and marks into the settings.
    void SaveState();

    // The version to install next, or the installed one.
    ZString targetVersion;
    // "n.a." without an entry in the database.
    ZString updateVersion;
    int64_t size = 0;

    Request request = Request::None;
    bool installed = false;
    // The file is complete on this disk.
    bool downloaded = false;
    // For a repair: what is on the disk is compared with the server's present list, or not used at all.
    bool recheck = false;
    bool redownload = false;
    // The plug-ins that the next installation or removal is about. What else the package holds stays as it is.
    ZStringArray plugins;

private:
    void RequestIfInstalled(const ZString& formerVersion);

    ZXmlItem& m_definition;
    ZXmlItem& m_settings;
    const ZXmlItem* m_database;
    ZString m_name;
    ZString m_folder;
    ZString m_flags;
    ZString m_logicalName;
    // What is on the disk now; an installation that fails leaves it.
    ZString m_installedVersion;
    ZString m_stableVersion;
    ZString m_betaVersion;
    bool m_betaIsNewer = false;
};
