#include "platform/memory.h"
#include <cerrno>
#include <sys/mman.h>
#include <unistd.h>

namespace platform {

int64_t PageSize()
{
    static const int64_t size = sysconf(_SC_PAGESIZE);
    return size;
}

void* ReserveMemory(int64_t size)
{
    void* base = mmap(nullptr, size_t(size), PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    return base == MAP_FAILED ? nullptr : base;
}

void FreeMemory(void* base, int64_t size)
{
    munmap(base, size_t(size));
}

int CommitMemory(void* start, int64_t size)
{
    return mprotect(start, size_t(size), PROT_READ | PROT_WRITE) ? errno : 0;
}

int DecommitMemory(void* start, int64_t size)
{
    return madvise(start, size_t(size), MADV_DONTNEED) || mprotect(start, size_t(size), PROT_NONE) ? errno : 0;
}

void PreferLargePages(void* start, int64_t size)
{
    constexpr int64_t smallestWorthIt = 2 << 20;
    if (size < smallestWorthIt)
        return;
    const uintptr_t intoPage = uintptr_t(start) % uintptr_t(PageSize());
    madvise(reinterpret_cast<void*>(uintptr_t(start) - intoPage), size_t(size) + intoPage, MADV_HUGEPAGE);
}

}
