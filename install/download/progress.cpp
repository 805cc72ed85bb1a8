/*
 * Shares one status between the threads that work and those that display it. The mutex guards text
 * and value together, while the two abort flags are atomic and need no lock.
 */
#include "install/download/progress.h"
#include "foundation/text/exception.h"
#include "net/http.h"
#include "runtime/log.h"

void DownloadProgress::Report(const ZString& text)
{
    WriteToLog("  info : " + text);
    std::lock_guard lock(m_mutex);
    m_status.text = text;
}

void DownloadProgress::Report(const ZString& text, double value)
{
    WriteToLog("  info : " + text);
    Show(text, value);
}

void DownloadProgress::Show(const ZString& text, double value)
{
    std::lock_guard lock(m_mutex);
    m_status = {text, value};
}

DownloadProgress::Status DownloadProgress::GetStatus() const
{
    std::lock_guard lock(m_mutex);
    return m_status;
}

void DownloadProgress::ThrowIfAborted() const
{
    // True for closing as well, so a caller needs no second check.
    if (IsAbortRequested())
        throw ZException(AbortedMessage, ZErrorCode::Transfer);
}

void DownloadProgress::ThrowIfClosing() const
{
    // A mere abort request doesn't throw here.
    if (m_isClosing)
        throw ZException("Download manager is being closed.");
}
