#include "apps/manager/silent_run.h"
#include "data/file.h"
#include "foundation/exception.h"
#include "foundation/format.h"
#include "platform/system.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include "runtime/module.h"
#include <cstdio>

namespace {

class ZHarborkeep : public ZModule {
public:
    int32_t Run() override;

private:
    int32_t RunManager(const ZArguments& arguments, const ZString& dataFolder);

    // One manager a user: everything that it writes belongs to the user.
    platform::InstanceLock m_instance;
};

int32_t ZHarborkeep::Run()
{
    SetModuleName("ZHarborkeep");
    const ZArguments arguments(GetArguments());
    const ZString dataFolder = GetDataPath_User("Downloader");
    // Before the log, which belongs to the instance that runs.
    const ZString instanceFile = ZFile::CombinePath(dataFolder, ".instance");
    if (!m_instance.Acquire(instanceFile.ToUtf8())) {
        ShowFatalError(ZFile::Exists(instanceFile) ? "Another instance of ZHarborkeep is already running!"
                                                   : "ZHarborkeep can't write to its folder " + dataFolder);
        return 1;
    }
    OpenLog(ZFile::CombinePath(dataFolder, "log.txt"));
    WriteToLog(ZFormat("Argument count {0}", GetArguments().size()));
    for (const ZString& argument : GetArguments())
        WriteToLog("Argument: " + argument);
    try {
        return RunManager(arguments, dataFolder);
    } catch (const ZException& exception) {
        WriteToLog(exception.GetMessage());
        WriteToLog("\nClosing the Harborkeep, error code: 5");
        ShowFatalError(exception.GetMessage());
        return 5;
    }
}

int32_t ZHarborkeep::RunManager(const ZArguments& arguments, const ZString& dataFolder)
{
    if (arguments.help) {
        std::puts(ZArguments::GetUsage().ToUtf8().c_str());
        return 3;
    }
    if (arguments.silent)
        return RunSilently(arguments, dataFolder);
    throw ZException("ZHarborkeep has no window yet: start it with /silent.");
}

}

int main(int argumentCount, char** arguments)
{
    return RunProgram(argumentCount, arguments, [] { return static_cast<ZModule*>(new ZHarborkeep); });
}
