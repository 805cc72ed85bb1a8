#include "install/commands/worker.h"
#include <thread>
#include <utility>

using platform::main_thread::Clock;

ZWorker::ZWorker()
    : m_timer([this] {
        m_timer.stop();
        m_wakeTime = platform::main_thread::Forever;
        Wake();
    })
    , m_thread([this] { return Work(); })
{
}

ZWorker::~ZWorker()
{
    Stop([](const std::function<bool()>& isOver) { platform::main_thread::serveUntil(isOver); });
}

void ZWorker::Stop(const Waiter& wait)
{
    m_stopped = true;
    if (m_job)
        wait([this] { return !m_job; });
}

void ZWorker::WakeAt(Clock::time_point time)
{
    if (time >= m_wakeTime)
        return;
    m_wakeTime = time;
    m_timer.start(
        std::max(std::chrono::ceil<std::chrono::milliseconds>(time - Clock::now()), std::chrono::milliseconds(1)));
}

void ZWorker::Run(Job job, const Waiter& wait)
{
    bool isDone = false;
    m_next = {std::move(job.work), [&isDone, done = std::move(job.done)](const Error& error) {
                  done(error);
                  isDone = true;
              }};
    Wake();
    wait([&] { return isDone || (m_stopped && !m_job); });
    m_next.reset();
}

void ZWorker::Wake()
{
    for (size_t i = 0; !m_job && !m_stopped && i <= m_sources.size(); ++i) {
        std::optional<Job> job = i ? m_sources[i - 1]() : std::exchange(m_next, std::nullopt);
        // What a source does may have woken the worker already.
        if (job && !m_job) {
            m_job = std::move(job);
            m_thread.Start();
        }
    }
}

ZWorker::Error ZWorker::TryToDo(const Job& job)
{
    try {
        job.work();
        return {};
    } catch (const ZException& exception) {
        const ZString& message = exception.GetMessage();
        return {message.IsEmpty() ? ZString("Unknown error.") : message, exception.GetCode()};
    } catch (const std::exception& exception) {
        return {ZString::FromUtf8(exception.what())};
    }
}

void ZWorker::RunBeside(Job job)
{
    std::thread([job = std::move(job), self = std::weak_ptr(m_self)] {
        platform::main_thread::post([done = job.done, error = TryToDo(job), self] {
            if (const auto worker = self.lock()) {
                ++worker->m_endedJobs;
                done(error);
            }
        });
    }).detach();
}

int32_t ZWorker::Work()
{
    m_error = TryToDo(*m_job);
    platform::main_thread::post([this] { Finish(); });
    return 0;
}

void ZWorker::Finish()
{
    m_thread.Wait();
    Job job = std::move(*m_job);
    m_job.reset();
    ++m_endedJobs;
    // The job's callback may start the next job, which has an error of its own.
    job.done(std::exchange(m_error, {}));
    Wake();
}
