#pragma once
#include "install/apply/install_record.h"
#include "install/apply/package_installer.h"
#include "install/commands/services.h"
#include "install/download/retry.h"
#include "install/model/model.h"
#include <set>

// One installation, update or removal, as a list of packages: each waits for its file, then has it on the disk, then is
// done or has failed. Nothing is installed before all files are there. The run ends when no package is left to do,
// whatever became of them, and then the model says what is installed.
//
// What doesn't fit on the disk ends the run, like a package that can't be installed.
//
// Belongs to the main thread, like the model.
class ZInstallRun {
public:
    enum class Kind { None, InstallChange, Uninstall, Update };
    // Updates to the newest version begin with the program.
    static constexpr const char* UpdateAdvice = "To repeat the update, start ZHarborkeep again.";
    static constexpr const char* NoPackage = "The catalogue has no package with the plugins.";

    // A silent run gives up a download that keeps failing, and shows no boxes: its owner reports the failures. Any
    // other run tries again until it is cancelled, but offline none does.
    ZInstallRun(ZInstallModel& model, const ZInstallServices& services);

    // Installs the packages that are requested in the model and then removes what Remove collected. False when there is
    // nothing to do; failures are then shown at once.
    bool Start(Kind kind, const ZPluginFormats& formats);
    // Adds a removal to the next run, for a package by its name: the catalogue may lack it. With removesAll it takes
    // all that is on record, whatever the plug-ins.
    void Remove(const ZString& package, const ZPluginFiles& plugins, bool removesAll);

    // None between two runs.
    Kind GetKind() const { return m_kind; }
    // The last run has installed and removed all its packages. Some of their presets may be missing: see GetFailures.
    bool HasDoneAll() const;
    // What the last run has installed or removed, from the results of its packages.
    std::set<ZString> GetFiles(ZStringArray ZPackageResult::* list) const;
    // The last run has brought something: plug-ins, presets or other data.
    bool HasBroughtAnything() const;
    // All downloads are done, and files are being installed or removed.
    bool IsWritingFiles() const;
    // Aborts a download, or lets the package that is being written finish, and then ends the run. What was fetched
    // stays on the disk for the next run.
    void Cancel();

    // What the user must know about the last command, one sentence each. A command begins without any, and adds what it
    // finds wrong before the run starts.
    const ZStringArray& GetFailures() const { return m_failures; }
    void AddFailure(const ZString& message);
    // Offline, the package's file is missing or damaged.
    void AddMissingPackage(const ZInstallerPackage& package);
    // What the last command has left out without failing, such as an unknown name beside known ones. The user is told
    // about it, too.
    const ZStringArray& GetNotes() const { return m_notes; }
    void AddNote(const ZString& message);
    void ClearMessages();
    // Shows all of them, with the good news of a run. A command that starts no run calls it itself.
    void ShowMessages(const ZString& success = {});

private:
    struct Member {
        enum class State { Waiting, OnDisk, Done, Failed };

        ZString name;
        // Null for a removal.
        ZInstallerPackage* package = nullptr;
        // The plug-ins to install or remove.
        ZPluginFiles plugins;
        // The worker writes these two.
        ZPackageResult result;
        ZInstalledPackage installed;
        bool remove = false;
        bool removesAll = false;
        // The installation brings another version than the one that is there, if any is.
        bool changesVersion = false;
        State state = State::Waiting;
        // Not used by a removal.
        ZDownload download;
        ZRetry retry;
    };

    void CollectInstallations();
    std::optional<ZWorker::Job> NextJob();
    ZWorker::Job DownloadJob(Member& member);
    ZWorker::Job PackageJob(Member& member);
    ZWorker::Job MakeJob(
        std::function<void()> work, Member& member, void (ZInstallRun::*done)(Member&, const ZWorker::Error&));
    void OnDownloaded(Member& member, const ZWorker::Error& error);
    void OnPackageDone(Member& member, const ZWorker::Error& error);
    void TellOfLackingPlugins(const Member& binaries);
    void GiveUpInstallations();
    ZString FindVersionLine(Kind kind) const;
    void End();

    ZInstallModel& m_model;
    const ZInstallServices m_services;
    const ZInstallMode& m_mode;

    Kind m_kind = Kind::None;
    ZPluginFormats m_formats;
    std::vector<Member> m_members;
    // The removals that Remove has collected for the next run.
    std::vector<Member> m_removals;
    ZStringArray m_failures;
    ZStringArray m_notes;
    bool m_isWorking = false;
    bool m_cancelled = false;
};
