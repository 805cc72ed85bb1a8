#pragma once
#include "data/tree/xml_item.h"
#include "install/apply/install_target.h"
#include "install/model/version.h"

// One package of the catalogue: a file on the server whose install script puts one part of the plug-ins in place. One
// package, the binary package, holds the binaries of all plug-ins.
class ZInstallerPackage {
public:
    enum class Repair {
        None,
        // All files are written again, from the package file that is here.
        Rewrite,
        // The package file is first checked against the server's present MD5 list.
        Recheck,
        Redownload,
    };

    // The package's items in the installer definition and, unless null, in the installer database. Throws when a
    // version in the database has no sound time.
    ZInstallerPackage(const ZXmlItem& definition, const ZXmlItem* database, const ZString& name, const ZString& folder);

    const ZString& GetName() const { return m_name; }
    // "global", "gbypluginname" and the like: which plug-ins the package belongs to.
    const ZString& GetFlags() const { return m_flags; }
    // The name in the definition, which the variants of one package share: "Kernel".
    const ZString& GetLogicalName() const { return m_logicalName; }
    bool IsBinaryPackage() const { return IsBinaryPackageName(m_name); }
    static bool IsBinaryPackageName(const ZString& name);
    bool IsKernel() const;
    // The package is made for this system and this processor.
    bool IsArchitectureEnabled() const;

    // The folder of the package's files: below "/download/" on the server, and below the manager's data folder.
    const ZString& GetFolder() const { return m_folder; }
    ZString GetFileName(const ZString& version) const { return m_name + u'_' + version + ".pkgm"; }

    // --- Versions ---

    // The version that the database has for that choice, or an empty text.
    ZString FindVersion(const ZVersionChoice& choice) const;
    // The same for this machine, which may keep what is installed.
    ZString FindNextVersion(const ZVersionChoice& choice) const;
    // The size of that version's file, or 0.
    int64_t GetSize(const ZString& version) const;
    // The database has some version, if perhaps none for the present choice.
    bool IsPublished() const { return !m_stableVersion.IsEmpty() || !m_betaVersion.IsEmpty(); }
    // What the choice gives is newer than what is installed.
    bool HasUpdate(const ZVersionChoice& choice) const;
    // The installed version is still in the database, and is no beta version unless those are wanted.
    bool CanKeepVersion(bool withBeta) const;

    // The version to install next. It differs from the installed one until the run that installs it has succeeded.
    const ZString& GetTargetVersion() const { return m_targetVersion; }
    bool HasVersion() const { return !m_targetVersion.IsEmpty(); }
    // What was installed last is of the target version.
    bool HasTargetVersion() const { return IsInstalled() && m_installedVersion == m_targetVersion; }
    // Makes the choice's version the target. A package that the choice lacks stays as it is: installed, or without a
    // version.
    void TakeVersion(const ZVersionChoice& choice);
    // Makes the installed version the target again.
    void KeepInstalledVersion();

    // --- The next run ---

    // Requests add up until ClearRequest. Of a package that tells its files apart by plug-in, only the files of the
    // named plug-ins are installed; without names, all.
    void RequestInstall(const ZPluginFiles& plugins = {}, Repair repair = Repair::None);
    void ClearRequest();
    bool IsRequested() const { return m_isRequested; }
    const ZPluginFiles& GetRequestedPlugins() const { return m_plugins; }
    Repair GetRepair() const { return m_repair; }

    // --- What is on the disk ---

    bool IsInstalled() const { return !m_installedVersion.IsEmpty(); }
    // Empty unless the package is installed.
    const ZString& GetInstalledVersion() const { return m_installedVersion; }
    void SetInstalledVersion(const ZString& version) { m_installedVersion = version; }

private:
    const ZXmlItem* FindEntry(const ZString& version) const;

    const ZXmlItem& m_definition;
    const ZXmlItem* m_database;
    ZString m_name;
    ZString m_folder;
    ZString m_flags;
    ZString m_logicalName;
    ZString m_stableVersion;
    ZString m_betaVersion;
    bool m_betaIsNewer = false;

    ZString m_targetVersion;
    ZString m_installedVersion;
    bool m_isRequested = false;
    Repair m_repair = Repair::None;
    ZPluginFiles m_plugins;
};
