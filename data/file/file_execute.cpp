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

void ZFile::ExecuteWWW(const ZString& address)
{
    // The address may come from a catalogue: nothing is started, only opened.
    if (IsAddress(address) || IsLocal(address))
        platform::OpenDocument(ToSystemPath(address));
}
