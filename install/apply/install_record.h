#pragma once
#include "install/apply/file_mark.h"
#include "install/apply/install_plan.h"
#include "install/apply/recorded_folder.h"
#include <functional>
#include <map>
#include <optional>
#include <set>

struct ZPackageJob;

// What the record of a package tells about it.
struct ZInstalledPackage {
    // Of the last installation that has succeeded. Empty: the package isn't installed.
    ZString version;
    // The plug-ins that the user has chosen.
    ZPluginFiles plugins;
};

// The file "NAME.state" of a package: its latest install script, the plug-ins that the user has chosen, and every file
// that an installation of the package has put on the disk and no removal has taken back. It is the only truth: what no
// record lists, or is no longer as it was installed, isn't ours. docs/architecture.md has the rules.
class ZInstallRecord {
public:
    // Throws when the record is missing or damaged.
    static ZInstallRecord OpenForRemoval(const ZString& path);
    // A missing or damaged record lists nothing. Throws for one that is merely out of reach: a new one must not replace
    // it.
    static ZInstallRecord OpenForInstallation(const ZString& path);

    // --- What is installed ---

    // What the record says, without a look at any other file. Without a sound one the package isn't installed.
    static ZInstalledPackage ReadInstalled(const ZString& path);
    // The same without the plug-ins that have been deleted: of the others a file, also another user's, exists or is out
    // of reach. A drive that doesn't answer takes minutes. Any thread.
    static ZInstalledPackage FindInstalled(const ZString& path);
    // The catalogue has a new name for a plug-in.
    static void RenamePlugin(const ZString& path, const ZString& name, const ZString& newName);
    // The folders in which something is installed, such as "~/.vst3/Corvinta" in full. Looks at the disk, too.
    static std::set<ZString> FindUsedFolders(const ZString& path);
    // Why nobody can look at the folder now. Empty when nothing is wrong, and when nothing was installed there.
    static ZString FindFolderProblem(const ZString& path, const ZString& folder);
    // Whether there is anything to remove. True for a damaged record.
    static bool ListsFiles(const ZString& path);
    // Whether the plug-ins are installed as the settings want it: in this version, and in each format and folder of the
    // target. More formats and folders do no harm, and another user's plug-in counts in any version: the notes tell of
    // those that differ, and of the own copies that stay elsewhere. False after an installation that hasn't finished,
    // when somebody has deleted a plug-in's file, and while anything is left of others.
    static bool HasInstalled(const ZString& path, const ZString& version, const ZStringArray& plugins,
        const ZInstallTarget& target, std::set<ZString>* notes = nullptr);

    const ZXmlItem& GetScript() const { return m_script; }
    const ZInstalledPackage& GetInstalled() const { return m_installed; }
    // Tells which files belong to the plug-ins, and not to others on record.
    ZPluginFilter MakeFilter(const ZPluginFiles& plugins) const;
    // The file is on record, and of this version of the package.
    bool HasVersion(const ZString& path, const ZString& version) const;

    // --- What is ours ---

    // The one question before anything is replaced or removed. The file or bundle is ours when it is on a record, of
    // any package, nothing of it has changed since, and it isn't another user's. Other files don't matter in a bundle;
    // any other folder must hold nothing else.
    bool IsOurs(const ZString& place) const;
    // The file is on this record, and has not changed since. For what is ours but another package's.
    bool HasWritten(const ZString& path) const;
    // Why nobody can look at the step's path now; empty when nothing is wrong. A link to a drive that is away only
    // counts if files behind it are on record, or are presets.
    ZString FindProblem(const ZInstallStep& step) const;

    // --- Changes ---

    // One folder, one name: a folder may be on record by another name than the plan's, such as that of a link. With
    // both, a removal would make two drafts of one bundle.
    void TakeNames(const ZInstallPlan& plan);
    // The steps that remove those files on record that are wanted, and the folders that this empties.
    using Wants = std::function<bool(const ZInstallStep& file)>;
    ZInstallPlan PlanRemoval(const Wants& wants) const;
    // What hosts would go on finding: leftovers, and when all is there that the settings want, also the copies in
    // former folders.
    struct Unwanted {
        // Of what is within reach.
        ZInstallPlan removal;
        ZStringArray filesOutOfReach;
        // Tell the user of the copies that stay.
        std::set<ZString> notes;
    };
    Unwanted FindUnwanted(const ZStringArray& plugins, const ZInstallTarget& target, bool hasAll = true) const;
    // Adds the removal of what this version lacks to the installation: in the bundles that it writes, in the way of its
    // files, and the files that the script drops; never what it leaves. It must be planned before Begin.
    void AddCleanup(ZInstallPlan& installation, const std::set<ZString>& dropped, const std::set<ZString>& left);
    // Before the first file is written. A file that will be replaced is on record as it is and as it will be.
    void Begin(
        const ZXmlItem& script, const ZInstallPlan& installation, const ZString& version, const ZInstallTarget& target);
    // The file is there in this version. The mark is that of a file that has been written.
    void SetVersion(const ZString& path, const ZString& version, const ZFileMark* mark);
    void Forget(const ZString& path) { m_files.erase(path); }
    // For an installation that has succeeded, but for the plug-ins that the package lacks.
    void AddPlugins(const ZPackageJob& job, const ZStringArray& lacking);
    // For a removal that has done what it could. A plug-in stays while a file that should go is within reach.
    void RemovePlugins(const ZPackageJob& job, const Wants& wants);
    void Save() const;

private:
    struct File {
        ZString root;
        // The version of the package that has brought the file. Empty until the installation has succeeded.
        ZString version;
        // A removal leaves the file.
        bool stays = false;
        // What the file may look like. None for what plug-ins write themselves, and in a bundle also for what is left
        // to the user: it always counts as unchanged.
        // A copy that had to be read gives its mark the new time.
        mutable std::vector<ZFileMark> marks;
    };
    struct Folder {
        ZRecordedFolder folder;
        // It goes when it is empty: we have made it, or it has our name.
        bool isOurs = false;
    };

    explicit ZInstallRecord(const ZString& path)
        : m_path(path)
    {
    }
    // What has been installed where the settings no longer want it. Where another user's serves in the new place, the
    // former copy stays: his may be older, or go.
    Wants MakeFormerFilter(const ZStringArray& plugins, ZInstallTarget target, std::set<ZString>& notes) const;
    // What is left of plug-ins that aren't installed, and within reach: an installation was killed, or the drive was
    // away when they were removed.
    Wants MakeLeftOverFilter() const;
    // The installed plug-ins that none of the files belongs to, given by their paths below the root.
    std::set<ZString, ZNameLess> FindPluginsWithout(const ZStringArray& files) const;
    void Load();
    void SetScript(const ZXmlItem& script);
    ZStringArray FindFiles(const ZString& place) const;
    const std::vector<ZInstallRecord>& GetOthers() const;
    bool IsInOtherPackage(const ZString& path) const;

    ZString m_path;
    ZXmlItem m_script;
    ZInstalledPackage m_installed;
    std::map<ZString, Folder> m_folders;
    std::map<ZString, File> m_files;
    // The problem of each folder that was asked for.
    mutable std::map<ZString, ZString> m_problems;
    // The records of all other packages, as far as they can be read.
    mutable std::optional<std::vector<ZInstallRecord>> m_others;
};
