#include "install/commands/services.h"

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
