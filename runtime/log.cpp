#include "runtime/log.h"
#include "data/file_stream.h"
#include "foundation/exception.h"
#include "foundation/format.h"
#include "platform/system.h"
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
    Guard("CloseLog", [&] { log.file.Close(); });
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
        platform::CalendarTime now = platform::LocalTime();
        write(ZString(ZFormat("{0:04}-{1:02}-{2:02} {3:02}:{4:02}:{5:02} ", now.year, now.month, now.day, now.hour,
                              now.minute, now.second)) + text);
    } catch (const ZException& exception) {
        // A full disk must not stop what is being logged.
        Guard("WriteToLog", [&] { write("Exception in WriteToLog! " + exception.GetMessage()); });
    }
}
