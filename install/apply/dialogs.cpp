#include "install/apply/dialogs.h"
#include "platform/main_thread.h"
#include "runtime/log.h"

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
