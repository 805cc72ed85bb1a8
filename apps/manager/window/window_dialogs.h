#pragma once
#include "install/apply/dialogs.h"

class ZControl;

// The engine's messages and questions as boxes, each above the program's newest window, if there is one.
class ZWindowDialogs : public ZDialogs {
public:
    void Inform(const ZString& text) override;
    void InformWithClose(const ZString& text) override;
    void Error(const ZString& text) override;
    bool AskYesNo(const ZString& question, bool yesIsDefault) override;
    Answer AskYesNoCancel(const ZString& question) override;
    Retry AskRetry(const ZString& question) override;
    Rewrite AskRewrite(const ZString& question) override;
    ZString PickFolder(const ZString& caption, const ZString& start) override;
    void WaitUntilOver(const Wait& wait) override;

    // Main thread: from now on no box is shown, and every question gets its safe answer.
    void BeginClosing() { m_isClosing = true; }

private:
    void Show(const std::function<void(ZControl* owner)>& box) const;

    bool m_isClosing = false;
};
