#pragma once
#include "foundation/text/exception.h"
#include "foundation/threads/thread.h"
#include "platform/main_thread.h"
#include <memory>
#include <optional>

// Does what takes long on a thread of its own, one job after the other. The main thread gives out the jobs and takes
// the results, so that everything else needs no locks.
class ZWorker {
public:
    // The message of what a job has thrown, with its kind. Empty when the job has done its work.
    struct Error : ZString {
        ZErrorCode code = ZErrorCode::General;
    };
    struct Job {
        // Runs on the worker's thread, with copies of all that it needs. Throws a ZException when it fails.
        std::function<void()> work;
        // Then runs on the main thread, also when the work has failed.
        std::function<void(const Error& error)> done;
    };
    // Gives the next job, or nothing.
    using Source = std::function<std::optional<Job>()>;

    ZWorker();
    ~ZWorker();

    // Whenever the worker is free, the sources are asked in the order in which they were added.
    void AddSource(Source source) { m_sources.push_back(std::move(source)); }
    // Makes the worker ask its sources again, now or at that time.
    void Wake();
    void WakeAt(platform::main_thread::Clock::time_point time);
    bool IsWorking() const { return m_job.has_value(); }
    // Tells someone who looks now and then that a job has come and gone.
    int64_t CountEndedJobs() const { return m_endedJobs; }

    // Serves the main thread until the condition holds.
    using Waiter = std::function<void(const std::function<bool()>& isOver)>;
    // Does this job next, whatever the sources have, and returns when it is done. When the worker is being stopped, the
    // job may not be done at all.
    void Run(Job job, const Waiter& wait);
    // Does the job at once, beside all others, on a thread that nobody waits for: a drive that doesn't answer may hold
    // it up for minutes. Nothing comes of it when the worker has gone meanwhile.
    void RunBeside(Job job);
    // No other job begins. Returns when the one under way has ended and its result is taken.
    void Stop(const Waiter& wait);

private:
    static Error TryToDo(const Job& job);
    int32_t Work();
    void Finish();

    std::vector<Source> m_sources;
    std::optional<Job> m_next;
    platform::main_thread::Timer m_timer;
    platform::main_thread::Clock::time_point m_wakeTime = platform::main_thread::Forever;
    std::optional<Job> m_job;
    int64_t m_endedJobs = 0;
    bool m_stopped = false;
    Error m_error;
    ZThread m_thread;
    // Tells the jobs beside the others that there still is a worker.
    const std::shared_ptr<ZWorker> m_self{this, [](ZWorker*) { }};
};
