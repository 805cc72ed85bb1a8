#pragma once
#include "foundation/text/string.h"
#include "foundation/threads/event.h"
#include "runtime/context.h"

// A program: derive from it, put the work into Run, and hand a function that makes it to RunProgram.
class ZModule : public ZEventTarget {
public:
    // Starts the library.
    ZModule();

    // The module of that name, whatever its case; made when there is none. The program itself has the empty name.
    static ZModule& GetModule(const ZString& name = {});

    const ZString& GetName() const { return m_name; }
    virtual void SetName(const ZString& name) { m_name = name; }

    // Finds the program file and, when no resources are linked into the program, loads the ".zrf" file beside it. Runs
    // when the module is made and again right before Run; a failure leaves the module as far as it got.
    virtual void Initialize();

    // Gives the exit code.
    virtual int32_t Run() { return 0; }

    // Without the program's path.
    const ZStringArray& GetArguments() const { return m_arguments; }
    void SetArguments(ZStringArray arguments) { m_arguments = std::move(arguments); }
    // The program file, also after an update has replaced it.
    const ZString& GetPath() const { return m_path; }
    // The program's title, after its file; names its data folders.
    const ZString& GetModuleName() const { return m_moduleName; }
    void SetModuleName(const ZString& name) { m_moduleName = name; }

private:
    ZString m_name;
    ZString m_path;
    ZString m_moduleName;
    ZStringArray m_arguments;
};

// The whole life of a program, to be returned from main: makes the module, runs it, and takes everything down in order.
// The result is Run's, or -1 when anything was thrown, which standard error and the log then tell (before Run:
// ShowFatalError).
int32_t RunProgram(int argumentCount, char** arguments, ZModule* (*create)(), const ZBuiltIns& builtIns = {});

// Tells the user what went wrong while there may be no window: in the box that the window system has set, or, without
// one or without a display, on standard error.
void ShowFatalError(const ZString& message);
// The function gives false when it can't show anything.
void SetFatalErrorBox(bool (*show)(const ZString& message));
// While the box is on the screen nothing else may tick.
bool IsFatalErrorShown();
