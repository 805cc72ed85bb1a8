#pragma once
#include "foundation/text/string.h"
#include <atomic>
#include <mutex>

// The text of the status line, the value of the progress bar, and the request to abort the work. Any thread.
class DownloadProgress {
public:
    // Writes the text to the log and to the status line. Without a value (0 to 1) the bar stays where it is.
    void Report(const ZString& text);
    void Report(const ZString& text, double value);
    // Like Report without the log, for texts that change many times a second.
    void Show(const ZString& text, double value);

    struct Status {
        ZString text;
        double value = 0;
    };
    Status GetStatus() const;

    // Ends a transfer or a copy soon; an installation goes on. Whoever gives out the work clears the request before.
    void SetAbortRequested(bool abort) { m_abortRequested = abort; }
    bool IsAbortRequested() const { return m_abortRequested || m_isClosing; }
    void ThrowIfAborted() const;

    // The program is ending: from now on all work is aborted, installations and removals too. What may outlast this
    // object, such as a look at the disk, asks platform::main_thread::refusesCalls instead.
    void SetClosing() { m_isClosing = true; }
    bool IsClosing() const { return m_isClosing; }
    void ThrowIfClosing() const;

private:
    mutable std::mutex m_mutex;
    Status m_status;
    std::atomic<bool> m_abortRequested = false;
    std::atomic<bool> m_isClosing = false;
};
