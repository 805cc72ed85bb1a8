#pragma once
#include "install/apply/dialogs.h"
#include "install/commands/worker.h"
#include "install/download/server.h"

// Thrown when the user has cancelled a wait. There is nothing more to tell.
struct ZCancelled { };

// How the program was started. The commands begin when that is known.
struct ZInstallMode {
    // No questions are asked, and a download that keeps failing ends the run.
    bool silent = false;
    // For an outside application: VST3 only, and never a beta version.
    bool cloud = false;
    // Nothing can be fetched now, so nothing is deleted that may be needed again.
    bool offline = false;
};

// What all commands work with. The objects outlive the commands.
struct ZInstallServices {
    ZServer& server;
    ZWorker& worker;
    ZDialogs& dialogs;
    DownloadProgress& progress;
    const ZInstallMode& mode;
    // Tells whether the user or the system has asked the program to end; may be empty.
    std::function<bool()> isEndRequested = {};

    // Main thread: has the worker do the job next, and waits for it behind the dialogs' progress window. Its Cancel
    // button, and a request to end, set the progress's abort request. False when that has happened.
    bool RunBehindWait(const ZString& caption, ZWorker::Job job) const;
    // The same for work whose result nobody has to take at once. Throws a ZException when it has failed, and ZCancelled
    // when the user has cancelled it. A silent run that is asked to end has failed.
    void RunBehindWait(const ZString& caption, const std::function<void()>& work) const;

    // Main thread: does what looks at the user's folders beside all else, behind the dialogs' progress window, since a
    // drive may take minutes to answer. The work may outlast the caller, so it has copies of all that it needs. Gives
    // its failure's message or an empty text, and nothing when it was cancelled.
    std::optional<ZString> LookAtDisk(const ZString& caption, std::function<void()> work) const;
    // The wait for such a look. False when the user, or a request to end, has cancelled it.
    bool WaitForLook(const ZString& caption, const std::function<bool()>& isDone) const;

    // Main thread: whether addons can come to the folders for samples and drums. The user is told what is wrong.
    bool CheckSamplePaths() const;
};
