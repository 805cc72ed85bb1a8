#pragma once
#include "foundation/event.h"
#include "foundation/string.h"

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
    // once when the module is made and again right before Run; failures leave the module as far as it got.
    virtual void Initialize();

    // Gives the exit code.
    virtual int32_t Run() { return 0; }

    // Without the program's path.
    const ZStringArray& GetArguments() const { return m_arguments; }
    // The program file, also after an update replaced it.
    const ZString& GetPath() const { return m_path; }
    // The program's title, after its file; names its data folders.
    const ZString& GetModuleName() const { return m_moduleName; }
    void SetModuleName(const ZString& name) { m_moduleName = name; }

private:
    friend int32_t RunProgram(int, char**, ZModule* (*)(), std::string_view);

    ZString m_name;
    ZString m_path;
    ZString m_moduleName;
    ZStringArray m_arguments;
};

// The whole life of a program, to be returned from main: makes the module, runs it, and takes everything down in order.
// The result is Run's; -1 when anything was thrown, which is then told on standard error. The resources are a library
// linked into the program.
int32_t RunProgram(int argumentCount, char** arguments, ZModule* (*create)(), std::string_view resources = {});

// Tells the user what went wrong while there may be no window yet: in a box when the window system has set one,
// otherwise on standard error.
void ShowFatalError(const ZString& message);
// Gives false when it can't be shown.
void SetFatalErrorBox(bool (*show)(const ZString& message));
// The box is on the screen: nothing else may paint or tick.
bool IsFatalErrorShown();
