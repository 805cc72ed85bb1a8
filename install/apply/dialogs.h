#pragma once
#include "install/download/progress.h"
#include <functional>

// The lines of a list in a box: the first ten, and how many more there are. So what follows the list stays in sight.
ZString JoinForBox(ZStringArray lines);

// What the installation engine says to the user and asks. Texts are styled-text markup.
//
// Called from any thread, never with a lock held: whoever shows real boxes brings the call to the main thread, and
// answers every waiting question with its safe answer once the program is closing.
class ZDialogs {
public:
    // The safe answer of each question is the last one.
    enum class Answer { Yes, No, Cancel };
    enum class Retry { TryAgain, Ignore, Cancel };
    enum class Rewrite { Yes, No, Ignore };

    virtual ~ZDialogs() = default;

    virtual void Inform(const ZString& text) = 0;
    // The box's button reads "Close" instead of "Ok".
    virtual void InformWithClose(const ZString& text) { Inform(text); }
    virtual void Error(const ZString& text) = 0;
    virtual bool AskYesNo(const ZString& question, bool yesIsDefault = false) = 0;
    // "No" is the default.
    virtual Answer AskYesNoCancel(const ZString& question) = 0;
    virtual Retry AskRetry(const ZString& question) = 0;
    virtual Rewrite AskRewrite(const ZString& question) = 0;
    // Empty when the user cancels.
    virtual ZString PickFolder(const ZString& caption, const ZString& start) = 0;

    // What the main thread waits for while the worker is busy.
    struct Wait {
        // Plain text, like the progress's.
        ZString caption;
        const DownloadProgress& progress;
        // Asked after everything that the main thread has served, and after each wake().
        std::function<bool()> isOver;
        // For a Cancel button; empty when there is none. The wait goes on until it is over.
        std::function<void()> cancel;
    };
    // Main thread only: serves it until the wait is over. With a display, a progress window appears after half a
    // second; all windows stay painted, and only that one takes input.
    virtual void WaitUntilOver(const Wait& wait) = 0;
};

// For silent runs: messages go to the log, and every question gets its safe answer at once.
class ZSilentDialogs : public ZDialogs {
public:
    void Inform(const ZString& text) override;
    void Error(const ZString& text) override;
    bool AskYesNo(const ZString& question, bool yesIsDefault) override;
    Answer AskYesNoCancel(const ZString& question) override;
    Retry AskRetry(const ZString& question) override;
    Rewrite AskRewrite(const ZString& question) override;
    ZString PickFolder(const ZString& caption, const ZString& start) override;
    void WaitUntilOver(const Wait& wait) override;
};
