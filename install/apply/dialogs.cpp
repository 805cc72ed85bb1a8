#include "install/apply/dialogs.h"
#include "foundation/text/format.h"
#include "platform/main_thread.h"
#include "runtime/log.h"

ZString JoinForBox(ZStringArray lines)
{
    constexpr size_t MaxShown = 10;
    if (lines.size() > MaxShown) {
        WriteToLog(Join(lines, u"\n"));
        const size_t more = lines.size() - MaxShown;
        lines.resize(MaxShown);
        lines.push_back(ZFormat("The log names {0} more.", more));
    }
    return Join(lines, u"\n");
}

static void LogStyledText(ZString text)
{
    // Paragraphs of styled texts have no end.
    for (const char16_t* paragraph : {u"<p>", u"<p singleline=1>"})
        text.ReplaceAll(paragraph, u"\n");
    WriteToLog(ZString::HtmlToText(text));
}

void ZSilentDialogs::Inform(const ZString& text)
{
    LogStyledText(text);
}

void ZSilentDialogs::Error(const ZString& text)
{
    LogStyledText(text);
}

bool ZSilentDialogs::AskYesNo(const ZString& question, bool)
{
    LogStyledText(question + " No.");
    return false;
}

ZDialogs::Answer ZSilentDialogs::AskYesNoCancel(const ZString& question)
{
    LogStyledText(question + " Cancel.");
    return Answer::Cancel;
}

ZDialogs::Retry ZSilentDialogs::AskRetry(const ZString& question)
{
    LogStyledText(question + " Cancel.");
    return Retry::Cancel;
}

ZDialogs::Rewrite ZSilentDialogs::AskRewrite(const ZString& question)
{
    LogStyledText(question + " Ignore.");
    return Rewrite::Ignore;
}

ZString ZSilentDialogs::PickFolder(const ZString& caption, const ZString&)
{
    LogStyledText(caption + " None.");
    return {};
}

void ZSilentDialogs::WaitUntilOver(const Wait& wait)
{
    platform::main_thread::serveUntil(wait.isOver);
}
