#include "data/file/file.h"
#include "data/file/file_support.h"
#include "platform/process.h"

using namespace file_support;

namespace {

// What can be opened by its address.
bool IsAddress(const ZString& text)
{
    for (const char16_t* scheme : {u"http://", u"https://", u"mailto:"})
        if (text.FindNoCase(scheme) == 0)
            return true;
    return false;
}

}

std::vector<std::string> ZFile::CutParameters(const ZString& line)
{
    const std::string text = line.ToUtf8();
    std::vector<std::string> parameters;
    bool isOpen = false, isQuoted = false;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool isEscaped = text.compare(i, 2, "\\\"") == 0;
        if (text[i] == ' ' && !isQuoted) {
            isOpen = false;
            continue;
        }
        if (!isOpen)
            parameters.emplace_back();
        isOpen = true;
        if (isEscaped)
            parameters.back() += text[++i];
        else if (text[i] == '"')
            isQuoted = !isQuoted;
        else
            parameters.back() += text[i];
    }
    return parameters;
}

int32_t ZFile::Execute(const ZString& program, const ZStringArray* parameters, const ZString& workingFolder, bool wait)
{
    if (!workingFolder.IsEmpty())
        SetCurrentFolder(workingFolder);
    const std::vector<std::string> arguments
        = parameters ? CutParameters(Join(*parameters, u" ")) : std::vector<std::string>();
    int exitCode = 0;
    int* const awaited = wait ? &exitCode : nullptr;
    int error = platform::StartProgram(ToSystemPath(program), arguments, awaited);
    // What is no program is a document or an address.
    if (error && (IsAddress(program) || (!program.IsEmpty() && Exists(program))))
        error = platform::OpenDocument(ToSystemPath(IsAddress(program) ? program : NormalizePath(program)), awaited);
    if (error)
        Fail(error, "Could not execute file \"{0}\".", program);
    return exitCode;
}

void ZFile::ExecuteWWW(const ZString& address, const std::function<void(const ZString& problem)>& onFailed)
{
    // The address may come from a catalogue: nothing is started, only opened.
    if (!IsAddress(address) && !IsLocal(address))
        return;
    const auto fail = [=](const ZString& reason) { onFailed(ZFormat("Could not open \"{0}\": {1}", address, reason)); };
    const auto onEnded = [=](int exitCode) {
        if (exitCode == 3)
            fail("No program for it has been found.");
        else if (exitCode)
            fail(ZFormat("xdg-open has ended with code {0}.", exitCode));
    };
    if (const int error = platform::OpenDocument(ToSystemPath(address), onEnded))
        fail(ZString("xdg-open can't be started. ") + platform::ErrorText(error));
}
