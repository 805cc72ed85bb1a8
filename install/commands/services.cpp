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
    ZWorker::Error problem;
    const bool isWanted = RunBehindWait(caption, {work, [&](const ZWorker::Error& error) { problem = error; }});
    if (!isWanted && !mode.silent)
        throw ZCancelled();
    if (!isWanted || !problem.IsEmpty())
        throw ZException(problem.IsEmpty() ? ZString(AbortedMessage) : problem, problem.code);
}

std::optional<ZString> ZInstallServices::LookAtDisk(const ZString& caption, std::function<void()> work) const
{
    const auto result = std::make_shared<std::optional<ZString>>();
    worker.RunBeside({std::move(work), [result](const ZString& error) { *result = error; }});
    return WaitForLook(caption, [result] { return result->has_value(); }) ? *result : std::nullopt;
}

bool ZInstallServices::WaitForLook(const ZString& caption, const std::function<bool()>& isDone) const
{
    bool isCancelled = false;
    const auto isOver = [&] {
        isCancelled |= isEndRequested && isEndRequested();
        return isCancelled || isDone();
    };
    if (!isOver())
        dialogs.WaitUntilOver({caption, progress, isOver, [&] { isCancelled = true; }});
    return !isCancelled;
}

bool ZInstallServices::CheckSamplePaths() const
{
    const auto problem = std::make_shared<ZString>();
    const std::optional<ZString> error = LookAtDisk(
        "Looking at the folders for samples and drums...", [problem] { *problem = FindSamplePathProblem(); });
    if (!error)
        return false;
    *problem += EscapeXmlText(*error);
    if (!problem->IsEmpty())
        dialogs.Error(*problem);
    return problem->IsEmpty();
}
