#include "runtime/log.h"
#include "data/file/file_stream.h"
#include "foundation/text/datetime.h"
#include "foundation/text/exception.h"
#include <mutex>

namespace {

struct Log {
    std::mutex mutex;
    ZFileStream file;
};

Log& TheLog()
{
    static Log& log = *new Log;
    return log;
}

}

void OpenLog(const ZString& path)
{
    Log& log = TheLog();
    std::lock_guard lock(log.mutex);
    log.file.Open(path, ZFileMode::Create);
}

void CloseLog()
{
    Log& log = TheLog();
    std::lock_guard lock(log.mutex);
    Attempt("CloseLog", [&] { log.file.Close(); });
}

void WriteToLog(const ZString& text)
{
    Log& log = TheLog();
    std::lock_guard lock(log.mutex);
    if (!log.file.IsOpen())
        return;
    auto write = [&](const ZString& line) {
        log.file.WriteLine(line, false);
        log.file.Flush();
    };
    try {
        write(ZDateTime::Now().ToText() + u' ' + text);
    } catch (const ZException& exception) {
        // A full disk must not stop what is being logged.
        Attempt("WriteToLog", [&] { write("Exception in WriteToLog! " + exception.GetMessage()); });
    }
}
