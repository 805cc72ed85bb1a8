#pragma once
#include "install/apply/file_mark.h"
#include "install/apply/install_plan.h"
#include "runtime/recorded_folder.h"
#include <map>
#include <optional>
#include <set>

// The file "NAME.state" of a package: its latest install script, and every file and folder that any of its
// installations has put on the disk, at its real place. An entry stays until its file is gone, whatever later versions,
// other folders or other formats say. What isn't on record, or is no longer the file that was written, is not ours: no
// installation replaces it, and no removal takes it.
class ZInstallRecord {
public:
    // Throws when the file is missing or damaged.
    static ZInstallRecord OpenForRemoval(const ZPackageJob& job, const ZInstallTarget& target);
    // What former installations have left. In place of a damaged record, and of a missing one when the package is
    // marked as installed, those files of the script count that are there and belong to plug-ins with that mark. Throws
    // when the record can't be opened.
    static ZInstallRecord OpenForInstallation(
        const ZPackageJob& job, const ZXmlItem& script, const ZInstallTarget& target);
    // False when there is no record, or when everything has been removed. True for a damaged record.
    static bool ListsFiles(const ZString& path);
    // Whether the plug-ins are installed as the settings want it: in this version, and in each format and folder of the
    // target. More formats and folders do no harm. False without a sound record, when an installation hasn't finished,
    // and when somebody has deleted a plug-in's file.
    static bool HasInstalled(
        const ZString& path, const ZString& version, const ZStringArray& plugins, const ZInstallTarget& target);
    // What the record says, without a look at any other file. Without a sound one the package isn't installed.
    static ZInstalledPackage ReadInstalled(const ZString& path);
    // The same without the plug-ins that have been deleted: of the others a file, also another user's, exists or is out
    // of reach. A drive that doesn't answer takes minutes. Any thread.
    static ZInstalledPackage FindInstalled(const ZString& path);
    // The catalogue has a new name for a plug-in.
    static void RenamePlugin(const ZString& path, const ZString& name, const ZString& newName);
    // The records of all other packages in the same folder, as far as they can be read. They are read at the first
    // call.
    const std::vector<ZInstallRecord>& GetOthers() const;

    const ZXmlItem& GetScript() const { return m_script; }
    // The path, or something below it, is on record.
    bool Lists(const ZString& path) const;
    // The file is on record, and of this version of the package.
    bool HasVersion(const ZInstallStep& step, const ZString& version) const;
    // What is at the place of the step's file and isn't ours, since it isn't on record or has changed since then: that
    // file, or its bundle when that has another program or is another user's and can't be changed. Empty when nothing
    // is.
    ZString FindForeignPlace(const ZInstallStep& step) const;
    // The file is on record and unchanged, and this user's installation has written it.
    bool HasWritten(const ZString& path) const;
    // The step's file is on record and unchanged; or, when only its place is, which may be its bundle, that is enough.
    bool Owns(const ZString& place, const ZInstallStep& step) const;

    // Whether the user has put the file or bundle there, although by its label we have installed it once: a program in
    // it is of an older version than the record knows, or lies where everything has been removed. A newer one comes
    // from an installation with other settings, such as another machine's. Without a sound record nobody can tell.
    bool IsPutBack(const ZString& place) const;
    // Puts on record what former installations have left at the places of the plan, when the record of them is lost, or
    // another installation's.
    void FindInstalledFiles(const ZInstallPlan& plan);
    // Takes the script, whose folders are resolved, and adds what it is about to put on the disk.
    void BeginInstallation(const ZPackageJob& job, const ZXmlItem& script, const ZInstallTarget& target);
    // Drops what the installation has removed. All else that the script has for the plug-ins is on the disk now, but
    // for the files that were ignored.
    void EndInstallation(const ZPackageJob& job, const ZInstallPlan& plan, const std::set<ZString>& ignored);
    void SetMark(const ZString& path, const ZFileMark& mark);
    // For an installation that has succeeded, but for the plug-ins that the package lacks.
    void AddPlugins(const ZPackageJob& job, const ZStringArray& lacking);
    // For a removal that has succeeded.
    void RemovePlugins(const ZPackageJob& job);
    // Adds the removal of what only former scripts had, as far as it lies in a bundle that the plan writes, or stands
    // in its way.
    ZInstallPlan AddCleanup(const ZInstallPlan& installation) const;
    // The steps that remove what the plan has written anew from where the settings no longer want it.
    ZInstallPlan PlanOlderCopies(
        const ZInstallPlan& installation, const ZPackageJob& job, const ZInstallTarget& target) const;

    // The steps that remove what belongs to these plug-ins, and to none that stays; null for everything.
    ZInstallPlan PlanRemoval(const ZPluginFiles* plugins) const;
    // Why the step's file can't be reached now; empty when it can.
    ZString FindProblem(const ZInstallStep& step) const;
    // Takes the steps out of the plan whose folders can't be reached now, and gives the reasons. Files that presets are
    // only merged into aren't ours, and stay in it.
    ZStringArray LeaveOutOfReach(ZInstallPlan& plan) const;
    // Takes what isn't ours any more out of the plan, and off the record. Gives what the user should know of it.
    ZStringArray LeaveForeignFiles(ZInstallPlan& plan);
    // Drops the entries of steps that have been carried out.
    void Forget(const ZInstallPlan& plan);
    void Save() const;

private:
    struct Entry {
        ZInstallStep step;
        // The version of the package that has brought the file. Empty until the installation has succeeded, and in
        // older records.
        ZString version;
        ZFileMark mark;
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

    bool ListsFolder(const ZString& path) const;
    bool HasOwnFiles(const ZString& bundle) const;
    bool CanClear(const ZString& root, const ZString& folder) const;
    void SetScript(const ZXmlItem& script);
    void ReadEntries(const ZXmlItem& list);
    void Add(Entry entry);
    void FindMarks(const ZXmlItem& script);
    void TakeNames(const std::set<ZString>& folders);
    void AdoptExistingFiles(const ZPackageJob& job, const ZXmlItem& script, const ZInstallTarget& target);
    template <class Matches> ZInstallPlan Plan(Matches&& matches) const;

    ZString m_path;
    ZXmlItem m_script;
    std::map<Key, Entry> m_entries;
    // The root of each entry's step by its path.
    std::map<ZString, ZRecordedFolder> m_folders;
    ZInstalledPackage m_installed;
    // The files and bundles that have been removed, or left to the user.
    std::set<ZString> m_formerPlaces;
    // The list of files was there, and could be read.
    bool m_isSound = false;
    mutable std::optional<std::vector<ZInstallRecord>> m_others;
};
