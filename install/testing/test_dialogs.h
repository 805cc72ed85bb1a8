#pragma once
#include "install/apply/dialogs.h"
#include <functional>
#include <utility>

// A user who says yes, and gives the safe answer to all other questions, unless a test wants otherwise.
// What was said is remembered.
class TestDialogs : public ZSilentDialogs {
public:
    void Inform(const ZString& text) override
    {
        said.push_back(text);
        if (onBox)
            std::exchange(onBox, nullptr)();
    }
    void Error(const ZString& text) override { Inform(text); }
    bool AskYesNo(const ZString& question, bool) override
    {
        said.push_back(question);
        if (onQuestion)
            std::exchange(onQuestion, nullptr)();
        return agrees;
    }
    Answer AskYesNoCancel(const ZString& question) override
    {
        said.push_back(question);
        return answer;
    }
    void WaitUntilOver(const Wait& wait) override
    {
        if (onWait)
            onWait(wait);
        ZSilentDialogs::WaitUntilOver(wait);
    }
    Retry AskRetry(const ZString& question) override
    {
        said.push_back(question);
        return retries ? retries() : Retry::Cancel;
    }
    Rewrite AskRewrite(const ZString& question) override
    {
        said.push_back(question);
        if (onRewrite)
            onRewrite();
        return rewrites;
    }
    ZString PickFolder(const ZString&, const ZString&) override { return folder; }

    bool HasSaid(const char* text) const { return Join(said, u"\n").Find(ZString(text)) >= 0; }

    ZStringArray said;
    // Runs once, while the next box without a question is open.
    std::function<void()> onBox;
    bool agrees = true;
    // Runs once, while the next question of yes or no is open.
    std::function<void()> onQuestion;
    Answer answer = Answer::Cancel;
    std::function<void(const Wait&)> onWait;
    std::function<Retry()> retries;
    Rewrite rewrites = Rewrite::Ignore;
    std::function<void()> onRewrite;
    ZString folder;
};
