#include "apps/manager/window/windowed_run.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/foreign_file.h"
#include "data/file/system_path.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "gui/core/global_settings.h"
#include "gui/core/windows.h"
#include "gui/dialogs/message_box.h"
#include "gui/editors/gui_module.h"
#include "install/commands/self_update.h"
#include "platform/end_request.h"
#include "platform/error.h"
#include "platform/file.h"
#include "platform/process.h"
#include "platform/system.h"
#include "platform/window/window.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <cstdio>

namespace {

class ZHarborkeep : public ZGuiModule {
public:
    int32_t Run() override;

private:
    void StartGui(int32_t gpuSwitch);
    ZExitCode ShowHelp() const;
    ZExitCode RunManager(const ZArguments& arguments, const ZString& dataFolder);

    bool m_hasGui = false;
    // One manager a user: everything that it writes belongs to the user.
    platform::InstanceLock m_instance;
};

// Whether a window would draw with the graphics processor. It must be known before anything else is read.
int32_t ReadGpuSwitch(const ZString& dataFolder)
{
    ZXmlItem settings;
    Attempt("GPU switch", [&] {
        ZFileStream file(ZFile::CombinePath(dataFolder, "SettingsPackage.xml"));
        settings.LoadXmlText(file);
    });
    return settings.GetAttributeInt("GPUEnabled", 1);
}

void TellOnConsole(const ZString& message)
{
    WriteToLog(message);
    std::fprintf(stderr, "%s\n", message.ToUtf8().c_str());
}

// From here on ShowFatalError shows a box.
void ZHarborkeep::StartGui(int32_t gpuSwitch)
{
    InitializeGui();
    m_hasGui = true;
    // Otherwise the choice that all our programs share holds.
    if (gpuSwitch != 1)
        ZGlobalSettings::Get().gpu = gpuSwitch;
}

ZExitCode ZHarborkeep::ShowHelp() const
{
    std::puts(ZArguments::GetUsage().ToUtf8().c_str());
    std::fflush(stdout);
    if (m_hasGui)
        ShowInformationMessage(nullptr, {ZArguments::GetUsage(), ZText_Wrapped});
    return ExitHelp;
}

ZExitCode ZHarborkeep::RunManager(const ZArguments& arguments, const ZString& dataFolder)
{
    for (const ZString& argument : arguments.unknown) {
        // Without the argument, more might be removed than was meant.
        if (arguments.uninstallMode || arguments.namesNothing)
            throw ZException(
                ZFormat("The argument \"{0}\" is not understood, so nothing has been done. Name the plugins "
                        "behind /silent, with \";\" between them.",
                    argument));
        TellOnConsole(ZFormat("The argument \"{0}\" is not understood, and is ignored.", argument));
    }
    if (!arguments.silentMode && !m_hasGui)
        throw ZException("There is no display for ZHarborkeep's window: start it with /silent.");
    WriteToLog("\nCreating Harborkep instance ...");
    if (arguments.silentMode)
        return RunSilently(arguments, dataFolder);
    static ZEvent& onEndRequested = *new ZEvent;
    platform::OnEndRequested([] {
        platform::main_thread::post([] {
            // After a run that has failed, its box is all that is left.
            if (!onEndRequested.ExecuteImmediately({}))
                ZWindows::Get().CancelAll();
        });
    });
    return RunWithWindow(arguments, dataFolder, onEndRequested);
}

void ReportFailure(const ZString& message)
{
    WriteToLog(message);
    ShowFatalError(message);
}

// Returns only when that fails.
void BecomeInstalledManager(const ZStringArray& arguments)
{
    const ZString program = GetInstalledManager();
    std::vector<std::string> texts;
    for (const ZString& argument : arguments)
        texts.push_back(ToSystemPath(argument));
    const int error = platform::BecomeProgram(ToSystemPath(program), texts);
    ReportFailure(ZFormat("Could not execute file \"{0}\": {1}", program, platform::ErrorText(error)));
}

int32_t ZHarborkeep::Run()
{
    SetModuleName("ZHarborkeep");
    const ZString dataFolder = GetDataPath_User("Downloader");
    const ZArguments commandLine(GetArguments());
    const int32_t gpuSwitch = ReadGpuSwitch(dataFolder);
    if (!commandLine.silentMode && platform::window::hasDisplay())
        StartGui(gpuSwitch);

    // Also beside another instance: the setup of a newer version asks its program, while this one runs.
    if (commandLine.help)
        return ShowHelp();
    const ZString instanceFile = ZFile::CombinePath(dataFolder, ".instance");
    const auto refuseFolder = [&](const ZString& reason) {
        const std::string place = platform::FindRefusal(ToSystemPath(instanceFile));
        const ZString owner = ZString::FromFileName(platform::GetOwner(place));
        ShowFatalError(ZFormat("ZHarborkeep can't write to its folder {0}: {1}.{2}", dataFolder, reason,
            DescribeWayBack(owner, ZString::FromFileName(place), "start ZHarborkeep again")));
        return ExitFailed;
    };
    try {
        ZFile::CreatePath(dataFolder);
    } catch (const ZException& exception) {
        return refuseFolder(exception.GetMessage());
    }
    // Before the log, which belongs to the instance that runs.
    if (int error = 0; !m_instance.Acquire(instanceFile.ToUtf8(), &error)) {
        if (error)
            return refuseFolder(platform::ErrorText(error));
        constexpr const char* IsRunning = "Another instance of ZHarborkeep is already running!";
        if (m_hasGui)
            ShowInformationMessage(nullptr, IsRunning);
        else
            ShowFatalError(IsRunning);
        return ExitBusy;
    }
    // Whatever else can't be written there is told when it is needed.
    Attempt("OpenLog", [&] { OpenLog(ZFile::CombinePath(dataFolder, "log.txt")); });
    WriteToLog(ZFormat("Log start, GPU enabled: {0}\n", gpuSwitch));
    const ZStringArray& arguments = GetArguments();
    WriteToLog(ZFormat("Argument count {0}", arguments.size()));
    for (size_t i = 0; i < arguments.size(); ++i)
        WriteToLog(ZFormat("Argument {0}: {1}\n", i, arguments[i]));

    ZExitCode exitCode = ExitFailed;
    try {
        exitCode = RunManager(commandLine, dataFolder);
    } catch (const ZException& exception) {
        ReportFailure(exception.GetMessage());
    } catch (const std::exception& exception) {
        // A catalogue may be too large for the memory.
        ReportFailure(ZString("Unexpected error: ") + exception.what());
    }
    if (exitCode == ExitReplaced) {
        BecomeInstalledManager(arguments);
        exitCode = ExitFailed;
    }
    if (exitCode == ExitFailed)
        WriteToLog("\nClosing the Harborkeep, error code: 5");
    else if (exitCode == ExitOffline || exitCode == ExitBusy)
        WriteToLog(ZFormat("\nClosing Harborkeep, error code: {0}", int32_t(exitCode)));
    return exitCode;
}

}

int main(int argumentCount, char** arguments)
{
    return RunProgram(argumentCount, arguments, [] { return static_cast<ZModule*>(new ZHarborkeep); });
}
