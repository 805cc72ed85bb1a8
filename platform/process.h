#pragma once
#include <functional>
#include <string>
#include <vector>

namespace platform {

// By its first bytes: a script, or a program of this system.
bool IsProgram(const std::string& path);

// Starts a program with the arguments after its name and waits for its end when exitCode is given. A name without "/"
// is looked up like a command. A program ended by signal n has the exit code 128 + n. Gives the system's error number
// when it could not be started, else 0. Its standard input is empty, and without a working folder it has that of this
// process. While it is waited for, isUnwanted is asked several times a second: a program that has become unwanted is
// asked to end, with all that it has started, and not waited for any longer.
int StartProgram(const std::string& program, const std::vector<std::string>& arguments, int* exitCode,
    const std::string& workingFolder = {}, const std::function<bool()>& isUnwanted = {});

struct ProgramResult {
    int exitCode = 0;
    // What the program has printed on its standard output and its standard error stream.
    std::string output;
    std::string errors;
};
// Runs a program in the same way until it ends or is unwanted.
int RunProgram(const std::string& program, const std::vector<std::string>& arguments, ProgramResult& result,
    const std::function<bool()>& isUnwanted = {});

// Puts the program in the place of this one, in the same process, and returns only when that fails.
int BecomeProgram(const std::string& program, const std::vector<std::string>& arguments);

// Opens a document or an address with the program that the user has chosen for its kind.
int OpenDocument(const std::string& address, int* exitCode = nullptr);

}
