#pragma once
#include "foundation/text/string.h"

// What the installation engine says to the user and asks. Texts may hold styled-text markup.
//
// Called from any thread, never with a lock held: whoever shows real boxes brings the call to the main thread, and
// answers every waiting question with its safe answer once the program is closing.
class ZDialogs {
public:
    // The safe answer of each question is the last one.
    enum class Retry { TryAgain, Ignore, Cancel };
    enum class Rewrite { Yes, No, Ignore };

    virtual ~ZDialogs() = default;

    virtual void Inform(const ZString& text) = 0;
    virtual void Error(const ZString& text) = 0;
    virtual bool AskYesNo(const ZString& question, bool yesIsDefault = false) = 0;
    virtual Retry AskRetry(const ZString& question) = 0;
    virtual Rewrite AskRewrite(const ZString& question) = 0;
    // Empty when the user cancels.
    virtual ZString PickFolder(const ZString& caption, const ZString& start) = 0;
};

// Nobody is looking: messages go to the log, and every question gets its safe answer at once.
class ZSilentDialogs : public ZDialogs {
public:
    void Inform(const ZString& text) override;
    void Error(const ZString& text) override;
    bool AskYesNo(const ZString& question, bool yesIsDefault) override;
    Retry AskRetry(const ZString& question) override;
    Rewrite AskRewrite(const ZString& question) override;
    ZString PickFolder(const ZString& caption, const ZString& start) override;
};
