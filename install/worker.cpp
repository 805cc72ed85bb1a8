/*
 * Runs one job at a time on a thread. Wake asks the sources in order and starts the first job
 * offered; Work runs it and posts Finish, which reports the result and calls Wake again. A filled
 * m_job marks the worker as busy.
 */
#include "install/worker.h"
#include "foundation/exception.h"

ZWorker::ZWorker() : m_thread([this] { return Work(); })
{
}

ZWorker::~ZWorker()
{
    Stop();
}

void ZWorker::Stop()
{
    // Set first, so that the Wake in Finish starts nothing new. The running job isn't cut short:
    // posted calls are served until Finish has cleared m_job.
    m_stopped = true;
    platform::gui::serveUntil([this] { return !m_job; });
}

void ZWorker::Wake()
{
    for (size_t i = 0; !m_job && !m_stopped && i < m_sources.size(); ++i) {
        std::optional<Job> job = m_sources[i]();
        // What a source does may have woken the worker already.
        if (job && !m_job) {
            m_job = std::move(job);
            m_thread.Start();
        }
    }
}

int32_t ZWorker::Work()
{
    m_error.Clear();
    try {
        m_job->work();
    } catch (const ZException& exception) {
        m_error = exception.GetMessage().IsEmpty() ? ZString("Unknown error.") : exception.GetMessage();
    } catch (const std::exception& exception) {
        m_error = ZString::FromUtf8(exception.what());
    }
    platform::gui::post([this] { Finish(); });
    return 0;
}

void ZWorker::Finish()
{
    // Work posts this call before it returns, so the thread may still be running.
    m_thread.Wait();
    Job job = std::move(*m_job);
    m_job.reset();
    job.done(m_error);
    Wake();
}
