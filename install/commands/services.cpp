#include "install/commands/services.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "install/apply/addon_installer.h"
#include "net/http.h"

bool ZInstallServices::RunBehindWait(const ZString& caption, ZWorker::Job job) const
{
    std::atomic<bool> isCancelled = false;
    const auto cancel = [&] {
        isCancelled = true;
        progress.SetAbortRequested(true);
    };
    const auto work = [&] {
        // In this order no cancellation is lost, whenever it comes.
        progress.SetAbortRequested(false);
        if (isCancelled)
            progress.SetAbortRequested(true);
        job.work();
    };
    worker.Run({work, job.done}, [&](const std::function<bool()>& isDone) {
        const auto isOver = [&] {
            if (isEndRequested && isEndRequested())
                cancel();
            return isDone();
        };
        dialogs.WaitUntilOver({caption, progress, isOver, cancel});
    });
    return !isCancelled;
}

void ZInstallServices::RunBehindWait(const ZString& caption, const std::function<void()>& work) const
{
    ZString problem;
    const bool isWanted = RunBehindWait(caption, {work, [&](const ZString& error) { problem = error; }});
    if (!isWanted && !mode.silent)
        throw ZCancelled();
    if (!isWanted || !problem.IsEmpty())
        throw ZException(problem.IsEmpty() ? ZString(AbortedMessage) : problem);
}

bool ZInstallServices::CheckSamplePaths() const
{
    struct Look {
        ZString problem;
        bool isDone = false;
    };
    const auto look = std::make_shared<Look>();
    worker.RunBeside({
        [look] { look->problem = FindSamplePathProblem(); },
        [look](const ZString& error) {
            look->problem += EscapeXmlText(error);
            look->isDone = true;
        },
    });
    bool isCancelled = false;
    const auto isOver = [&] {
        isCancelled |= isEndRequested && isEndRequested();
        return isCancelled || look->isDone;
    };
    dialogs.WaitUntilOver(
        {"Looking at the folders for samples and drums...", progress, isOver, [&] { isCancelled = true; }});
    if (isCancelled)
        return false;
    if (!look->problem.IsEmpty())
        dialogs.Error(look->problem);
    return look->problem.IsEmpty();
}
