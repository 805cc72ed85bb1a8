#pragma once
#include "install/apply/install_plan.h"
#include <map>

// The file "NAME.state" of a package: its latest install script, and every file and folder that any of its
// installations has put on the disk, at its real place. An entry stays until a removal has taken it back, whatever
// later versions, other folders or other formats say.
class ZInstallRecord {
public:
    // Throws when the file is missing or damaged.
    static ZInstallRecord OpenForRemoval(const ZString& path, const ZInstallTarget& target);
    // Takes the script, whose folders are resolved, and adds what it installs for these plug-ins. In place of a missing
    // or damaged record, the files of the script that are on the disk are taken for the installed ones. Throws when
    // the record can't be opened.
    static ZInstallRecord OpenForInstallation(
        const ZPackageJob& job, const ZXmlItem& script, const ZInstallTarget& target);
    // False when there is no record, or when all its files have been removed. True for a damaged record.
    static bool ListsFiles(const ZString& path);
    // Whether the plug-ins are installed as the settings want it: in this version, and in each format and folder of the
    // target. More formats and folders do no harm. False without a sound record, and when an installation hasn't
    // finished.
    static bool HasInstalled(
        const ZString& path, const ZString& version, const ZStringArray& plugins, const ZInstallTarget& target);

    const ZXmlItem& GetScript() const { return m_script; }

    // The steps that remove what belongs to the plug-ins; without a filter, everything.
    ZInstallPlan PlanRemoval(const ZPluginFilter* filter) const;
    // The steps that remove, from the bundles that an installation writes, what only former scripts had.
    ZInstallPlan PlanCleanup(const ZInstallPlan& installation) const;
    // All that the script has for the plug-ins is on the disk now.
    void SetInstalled(const ZString& version);
    // Drops the entries of steps that have been carried out.
    void Forget(const ZInstallPlan& plan);
    void Save() const;

private:
    struct Entry {
        ZInstallStep step;
        // Of the package that has brought the file. Empty until the installation has succeeded, and in older records.
        ZString version;
        // The script that is being installed has this file or folder.
        bool isCurrent = false;
    };

    // The full path, and whether it is a folder: one version's file may be a folder in the next.
    using Key = std::pair<ZString, bool>;
    static Key GetKey(const ZInstallStep& step);

    explicit ZInstallRecord(const ZString& path)
        : m_path(path)
    {
    }

    void SetScript(const ZXmlItem& script);
    void ReadEntries(const ZXmlItem& list);
    void Add(ZInstallStep step, const ZString& version = {}, bool isCurrent = false);
    bool HasVersion(const ZInstallStep& step, const ZString& version) const;
    void AdoptExistingFiles(ZXmlItem script, const ZInstallTarget& target);
    template <class Matches> ZInstallPlan Plan(Matches&& matches) const;

    ZString m_path;
    ZXmlItem m_script;
    std::map<Key, Entry> m_entries;
};
