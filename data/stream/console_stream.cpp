/*
 * Passes the stream calls on to the platform's console functions. CheckWritten turns the error
 * codes of writing and flushing into exceptions, while Read hands the platform's result back as it
 * is.
 */
#include "data/stream/console_stream.h"
#include "platform/error.h"
#include "platform/file.h"

namespace {

void CheckWritten(int error)
{
    if (error)
        throw ZException(
            ZString("Error writing to the console: ") + platform::ErrorText(error), ZErrorCode::CorruptContent);
}

}

void ZConsoleStream::Write(const void* bytes, int64_t count)
{
    CheckWritten(platform::WriteConsole(bytes, count));
}

int64_t ZConsoleStream::Read(void* buffer, int64_t count)
{
    return platform::ReadConsole(buffer, count);
}

void ZConsoleStream::WriteLine(const ZString& text, bool)
{
    WriteText(text + "\n");
}

void ZConsoleStream::Flush()
{
    CheckWritten(platform::FlushConsole());
}
