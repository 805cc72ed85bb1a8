#include "runtime/module.h"
#include "data/file/file.h"
#include "foundation/text/exception.h"
#include "foundation/text/name_map.h"
#include "foundation/threads/lock.h"
#include "platform/folders.h"
#include "platform/system.h"
#include "runtime/log.h"
#include <cstdio>

namespace {

struct Registry {
    ZCriticalSection lock;
    // Owns them.
    ZNameMap<ZModule*> modules;
    ZModule* (*create)() = [] { return new ZModule; };
};

Registry& TheRegistry()
{
    static Registry& registry = *new Registry;
    return registry;
}

std::atomic<bool (*)(const ZString&)> fatalErrorBox = nullptr;
std::atomic<bool> fatalErrorShown = false;

// Without the lock, and each is found until it is gone: it waits for its threads, which may still ask for it.
void DeleteModules()
{
    Registry& registry = TheRegistry();
    while (!registry.modules.empty()) {
        const auto first = registry.modules.begin();
        delete first->second;
        ZLockGuard lock(registry.lock);
        registry.modules.erase(first);
    }
}

void PrintError(const ZString& message)
{
    std::fprintf(stderr, "%s\n", message.ToUtf8().c_str());
}

}

ZModule::ZModule()
{
    ZLibraryContext::Start();
    platform::SetDenormalsAreZero(true);
}

ZModule& ZModule::GetModule(const ZString& name)
{
    Registry& registry = TheRegistry();
    ZLockGuard lock(registry.lock);
    ZModule*& module = registry.modules[name];
    if (!module) {
        module = registry.create();
        module->SetName(name);
        module->Initialize();
    }
    return *module;
}

void ZModule::Initialize()
{
    Attempt("ZModule::Initialize", [this] {
        m_path = ZString::FromFileName(platform::ProgramPath());
        if (m_moduleName.IsEmpty())
            m_moduleName = GetFileTitle(m_path);
        ZResourceLibrary& resources = ZLibraryContext::GetResources();
        ZString file = ZFile::GetSiblingPath(m_path, GetFileTitle(m_path) + ".zrf");
        if (resources.GetSubItemCount() == 0 && ZFile::Exists(file))
            resources.LoadFile(file);
    });
}

int32_t RunProgram(int argumentCount, char** arguments, ZModule* (*create)(), const ZBuiltIns& builtIns)
{
    // An update may replace the program file while it runs.
    platform::ProgramPath();
    platform::IgnoreBrokenPipes();
    int32_t exitCode = -1;
    bool hasStarted = false;
    auto fail = [&](const ZString& message) {
        WriteToLog(message);
        // A program that runs tells the user itself what he needs to know.
        hasStarted ? PrintError(message) : ShowFatalError(message);
    };
    try {
        ZLibraryContext::Start(builtIns);
        TheRegistry().create = create;
        ZModule& module = ZModule::GetModule();
        ZStringArray texts;
        for (int i = 1; i < argumentCount; ++i)
            texts.push_back(ZString::FromFileName(arguments[i]));
        module.SetArguments(std::move(texts));
        module.Initialize();
        hasStarted = true;
        exitCode = module.Run();
    } catch (const ZException& exception) {
        fail(exception.GetMessage());
    } catch (const std::exception& exception) {
        fail(ZString("Unexpected error: ") + exception.what());
    } catch (...) {
        fail("Unexpected error.");
    }

    // Tasks first, since they may use what the modules own; caches last, since the modules use them.
    ZLibraryContext::StopPools();
    DeleteModules();
    ZLibraryContext::Stop();
    CloseLog();
    return exitCode;
}

void ShowFatalError(const ZString& message)
{
    fatalErrorShown = true;
    auto show = fatalErrorBox.load();
    if (!show || !show(message))
        PrintError(message);
    fatalErrorShown = false;
}

void SetFatalErrorBox(bool (*show)(const ZString& message))
{
    fatalErrorBox = show;
}

bool IsFatalErrorShown()
{
    return fatalErrorShown;
}
