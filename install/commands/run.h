#pragma once
#include "install/model/model.h"
#include "install/apply/package_installer.h"
#include "install/download/retry.h"
#include "install/commands/services.h"

// One installation, update or removal, as a list of packages: each waits for its file, then has it on the disk, then is
// done or has failed. Nothing is installed before all files are there. The run ends when no package is left to do,
// whatever became of them, and then the model says what is installed.
//
// Belongs to the main thread, like the model.
class ZInstallRun : public ZEventTarget {
public:
    enum class Kind { None, InstallChange, UninstallAll, Update };

    // In a silent run a download that fails again and again ends it, otherwise the user does; and whoever started it
    // tells what came of it.
    ZInstallRun(ZInstallModel& model, const ZInstallServices& services, bool silent);

    // Installs the packages that are requested in the model and then removes what Remove collected. False when there is
    // nothing to do; failures are then shown at once.
    bool Start(Kind kind, const ZPluginFormats& formats);
    // With removesAll, also the files that belong to none of the plug-ins.
    void Remove(ZInstallerPackage& package, const ZStringArray& plugins, bool removesAll);

    // None between two runs.
    Kind GetKind() const { return m_kind; }
    // Of the present or the last run.
    const ZPluginFormats& GetFormats() const { return m_formats; }
    // All downloads are done, and files are being installed or removed.
    bool IsWritingFiles() const;
    // It ends as soon as what is under way does. What was fetched stays on the disk for the next one.
    void Cancel();

    // What the user must know about the last command, one sentence each. A command begins without any, and adds what it
    // finds wrong before the run starts.
    const ZStringArray& GetFailures() const { return m_failures; }
    void AddFailure(const ZString& message);
    // What the last command has left out without failing, such as an unknown name beside known ones.
    const ZStringArray& GetNotes() const { return m_notes; }
    void AddNote(const ZString& message);
    void ClearMessages();

    // Its value is the kind of the run, which is over: a handler may start the next one.
    ZEvent OnEnded;

private:
    struct Member {
        enum class State { Waiting, OnDisk, Done, Failed };

        ZInstallerPackage* package;
        // The plug-ins that this is about.
        ZStringArray plugins;
        // Those of them that the package has no file for. Written by its installation.
        ZStringArray lacking;
        bool remove = false;
        bool removesAll = false;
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
        std::function<void()> work, Member& member, void (ZInstallRun::*done)(Member&, const ZString&));
    void OnDownloaded(Member& member, const ZString& error);
    void OnPackageDone(Member& member, const ZString& error);
    void MarkPlugins(const Member& binaries);
    void GiveUpInstallations();
    void End();
    void ShowFailures();

    ZInstallModel& m_model;
    const ZInstallServices m_services;
    const bool m_silent;

    Kind m_kind = Kind::None;
    ZPluginFormats m_formats;
    std::vector<Member> m_members;
    // For the next run.
    std::vector<Member> m_removals;
    ZStringArray m_failures;
    ZStringArray m_notes;
    bool m_isWorking = false;
    bool m_cancelled = false;
};
