#pragma once
#include "data/package/unpacking.h"
#include "install/apply/bundle_draft.h"
#include "install/apply/file_mark.h"
#include "install/apply/install_plan.h"
#include "install/apply/package_installer.h"
#include "platform/file.h"
#include <deque>
#include <functional>
#include <map>
#include <set>

class ZPackage;

// Tells the user that presets could not be merged into the file.
ZString DescribeUnmerged(const ZString& path, const ZString& problem);

// Carries out the plan of one package. No file is seen before it is complete, no old one goes before its successor is
// on the disk, and a bundle changes in one step. Files are unpacked on all processors, and take their places in the
// order of the plan. After a failure, the files that have not taken their places are dropped.
class ZTreeInstaller {
public:
    // A removal needs no package.
    ZTreeInstaller(const ZPackage* package, const ZPackageJob& job, ZDialogs& dialogs, DownloadProgress& progress);

    // The file is written even when it seems to be there already. HasWritten tells afterwards whether it was.
    void Enforce(const ZString& path) { m_enforced[path] = false; }
    bool HasWritten(const ZString& path) const { return m_enforced.at(path); }
    // The files that could not be written, and that the user goes on without.
    const std::set<ZString>& GetIgnored() const { return m_ignored; }
    // What the user must know at the end: those of them that could not be written, and old files that could not be
    // deleted. Of presets that he keeps as they are only a silent run has to tell.
    const ZStringArray& GetUnwritten() const { return m_unwritten; }
    const std::map<ZString, ZFileMark>& GetWritten() const { return m_written; }

    // Called when the user has answered a question, since he may have changed files meanwhile. Not while a bundle is
    // changed in place.
    std::function<void()> onAnswered = [] { };

    // Throws when something can't be written. When a removal can't delete a file, it throws after all other steps. The
    // plan must outlive this object.
    void InstallTree(const ZInstallPlan& plan);

private:
    void Do(const ZInstallStep& step);
    void InstallFileItem(const ZInstallStep& step);
    bool IsUnchanged(const ZInstallStep& step, const ZDateTime& time) const;
    void MergePresets(const ZInstallStep& step, const ZDateTime& time);
    void WriteFile(const ZInstallStep& step, const ZDateTime& time, bool exists);
    void DeleteFile(const ZInstallStep& step);
    void TryToDelete(const std::function<void()>& action);
    void RemoveFolder(const ZInstallStep& step);
    void TellOfAnswer();
    bool TryUntilDone(const ZString& path, const std::function<void()>& action);
    void ShowProgress(const char* what, const ZString& path);

    // Where the step's file or folder is now. For a change, its bundle gets a draft first.
    ZString Locate(const ZInstallStep& step) const;
    ZString LocateForChange(const ZInstallStep& step);
    void PublishAll();

    const ZPackage* const m_package;
    const ZPackageJob& m_job;
    ZDialogs& m_dialogs;
    DownloadProgress& m_progress;

    double m_totalWork = 0;
    std::atomic<double> m_doneWork = 0;
    std::map<ZString, bool> m_enforced;
    std::set<ZString> m_ignored;
    ZStringArray m_unwritten;
    std::map<ZString, ZFileMark> m_written;
    ZStringArray m_failures;
    // Until the files below are in their places.
    std::deque<platform::ConfinedFolder> m_confined;
    // The drafts by the path of their bundle.
    std::map<ZString, ZBundleDraft> m_drafts;
    ZUnpackingQueue m_queue;
    // The last step whose file went there.
    const ZInstallStep* m_queuedStep = nullptr;
};
