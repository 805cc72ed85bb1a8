#pragma once
#include <cstdint>
#include <string>

// The processors, the threads on them, and this process.
namespace platform {

int LogicalProcessorCount();

// The system's number of the calling thread.
int32_t CurrentThreadId();
// Level 0 to 6, 3 is normal. Gives the system's error number: raising it needs a right that users lack.
int SetThreadPriority(int32_t threadId, int level);
// Keeps the calling thread on the processors that have the most to offer. Does nothing where all are alike.
void PinToFastCores();

// Numbers too small for full precision: as they are (a new thread otherwise inherits its maker's choice), or zero.
void SetDenormalsAreZero(bool zero);

// Writing to a closed connection is then an error, not the end of the program.
void IgnoreBrokenPipes();

// The name of the account with that number, or the number when there is none.
std::string AccountName(uint32_t number);
// That of the account that this process runs as.
std::string UserName();

// Lets one process at a time do what the path's file stands for. The system frees it when the process ends, however
// that happens.
class InstanceLock {
public:
    InstanceLock() = default;
    ~InstanceLock() { Release(); }
    InstanceLock(const InstanceLock&) = delete;
    InstanceLock& operator=(const InstanceLock&) = delete;

    // False when another process has it, or when the file can't be opened: only then is the error set. Where the file
    // system knows no locks, everybody gets it.
    bool Acquire(const std::string& path, int* error = nullptr);
    void Release();

private:
    int m_handle = -1;
};

}
