#pragma once
#include "install/dialogs.h"

// A user who agrees to everything unless a test wants otherwise, and remembers what was said.
class TestDialogs : public ZSilentDialogs {
public:
    void Inform(const ZString& text) override { said.push_back(text); }
    void Error(const ZString& text) override { said.push_back(text); }
    bool AskYesNo(const ZString& question, bool) override
    {
        said.push_back(question);
        return agrees;
    }

    bool HasSaid(const char* text) const { return Join(said, u"\n").Find(ZString(text)) >= 0; }

    ZStringArray said;
    bool agrees = true;
};
