/*
 * Counts what a watched thread does by standing in for the C library's functions. RealtimeWatch
 * points a thread-local pointer at the caller's RealtimeUse; each replacement passes its counter
 * to count, which adds to it only while that pointer is set, and then hands the work on to the C
 * library. Allocation goes to glibc's internal names, most other functions are looked up with
 * dlsym, and variadic ones are passed to a relative that accepts their arguments. In a sanitizer
 * build, hooks for allocations and releases take the place of all this.
 */
#include "RealtimeCheck.h"

#include <atomic>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <dlfcn.h>
#include <fcntl.h>
#include <poll.h>
#include <pthread.h>
#include <semaphore.h>
#include <sys/mman.h>
#include <sys/uio.h>
#include <unistd.h>

// This program's own malloc, pthread_mutex_lock and so on come before those of the C library, for all that it loads.

static thread_local RealtimeUse* watched = nullptr;

// Watches on one thread must not nest: the destructor sets null, not the earlier pointer, so the
// end of an inner watch would also end the outer one.
RealtimeWatch::RealtimeWatch (RealtimeUse& use)     { watched = &use; }
RealtimeWatch::~RealtimeWatch()                     { watched = nullptr; }

std::ostream& operator<< (std::ostream& out, const RealtimeUse& use)
{
    return out << use.allocations << " allocations, " << use.locks << " locks, " << use.files << " file operations";
}

// The replacements are found by their plain C names, so C++ must not mangle them.
extern "C"
{

// Kept out of line so that a breakpoint here stops at each counted operation, with the code that
// caused it further up the stack.
[[gnu::noinline]] void realtimeUseFound (int& counter)
{
    ++counter;
}

// Each thread has its own pointer, so threads without a watch pass through uncounted. The pointer
// starts as a constant null and needs no set-up, which matters because malloc can get here before
// main runs.
static inline void count (int RealtimeUse::* counter)
{
    if (watched != nullptr)
        realtimeUseFound (watched->*counter);
}

#if defined (__SANITIZE_ADDRESS__) || defined (__SANITIZE_THREAD__)

// A sanitizer must keep its own versions of these functions. It reports allocations; nothing else is counted.
int __sanitizer_install_malloc_and_free_hooks (void (*) (const volatile void*, size_t),
                                               void (*) (const volatile void*));

// Runs when the program is loaded, before main. Both hooks add to the same counter, as releases
// count as allocations.
[[gnu::constructor]] static void installHooks()
{
    __sanitizer_install_malloc_and_free_hooks ([] (const volatile void*, size_t) { count (&RealtimeUse::allocations); },
                                               [] (const volatile void*) { count (&RealtimeUse::allocations); });
}

#else

#pragma GCC visibility push(default)

// The names under which glibc offers its own allocator. Finding it with dlsym instead could
// recurse without end, since dlsym may allocate.
void* __libc_malloc (size_t);
void* __libc_calloc (size_t, size_t);
void* __libc_realloc (void*, size_t);
void* __libc_memalign (size_t, size_t);
void __libc_free (void*);

static void countAllocation()                               { count (&RealtimeUse::allocations); }

void* malloc (size_t size) noexcept                         { countAllocation(); return __libc_malloc (size); }
void* calloc (size_t n, size_t size) noexcept               { countAllocation(); return __libc_calloc (n, size); }
// Counts once, whether the block grows, moves or is released.
void* realloc (void* block, size_t size) noexcept           { countAllocation(); return __libc_realloc (block, size); }
void* memalign (size_t align, size_t size) noexcept         { countAllocation(); return __libc_memalign (align, size); }
void* aligned_alloc (size_t align, size_t size) noexcept    { return memalign (align, size); }

// Counted inside memalign. This function reports failure by its result, so a null block becomes
// ENOMEM.
int posix_memalign (void** block, size_t alignment, size_t size) noexcept
{
    *block = memalign (alignment, size);
    return *block != nullptr ? 0 : ENOMEM;
}

void free (void* block) noexcept
{
    // Releasing null does nothing, so it isn't counted.
    if (block != nullptr)
        countAllocation();

    __libc_free (block);
}

// Defines a function that counts and then does what the C library's own does. No lock is held around dlsym, which waits
// while another thread loads a library: that one's start may call the same function.
#define COUNTED(counter, result, name, parameters, arguments, exceptions)                                   \
    result name parameters exceptions                                                                       \
    {                                                                                                       \
        static std::atomic<result (*) parameters> known { nullptr };                                        \
        auto* original = known.load();                                                                      \
                                                                                                            \
        if (original == nullptr)                                                                            \
            known = original = reinterpret_cast<result (*) parameters> (dlsym (RTLD_NEXT, #name));          \
                                                                                                            \
        count (&RealtimeUse::counter);                                                                      \
        return original arguments;                                                                          \
    }

using Mutex = pthread_mutex_t*;
using Condition = pthread_cond_t*;
using Time = const timespec*;

// This line defines an mmap that adds to allocations and calls the next mmap in the search order
// after this one. Threads that look it up at the same time store the same address. The last
// argument has to match the C library's declaration: noexcept, or nothing for functions at which a
// thread can be cancelled. Try-locks are left out of the list on purpose of the count: they don't
// wait.
COUNTED (allocations, void*, mmap, (void* a, size_t n, int p, int f, int d, off_t o), (a, n, p, f, d, o), noexcept)

COUNTED (locks, int, pthread_mutex_lock, (Mutex m), (m), noexcept)
COUNTED (locks, int, pthread_mutex_timedlock, (Mutex m, Time t), (m, t), noexcept)
COUNTED (locks, int, pthread_mutex_clocklock, (Mutex m, clockid_t c, Time t), (m, c, t), noexcept)
COUNTED (locks, int, pthread_rwlock_rdlock, (pthread_rwlock_t* l), (l), noexcept)
COUNTED (locks, int, pthread_rwlock_wrlock, (pthread_rwlock_t* l), (l), noexcept)
COUNTED (locks, int, pthread_cond_wait, (Condition c, Mutex m), (c, m), )
COUNTED (locks, int, pthread_cond_timedwait, (Condition c, Mutex m, Time t), (c, m, t), )
COUNTED (locks, int, pthread_cond_clockwait, (Condition c, Mutex m, clockid_t k, Time t), (c, m, k, t), )
COUNTED (locks, int, pthread_join, (pthread_t t, void** result), (t, result), )
COUNTED (locks, int, sem_wait, (sem_t* s), (s), )
COUNTED (locks, int, sem_timedwait, (sem_t* s, Time t), (s, t), )
COUNTED (locks, int, nanosleep, (Time t, timespec* rest), (t, rest), )
COUNTED (locks, int, clock_nanosleep, (clockid_t c, int flags, Time t, timespec* rest), (c, flags, t, rest), )
COUNTED (locks, int, usleep, (useconds_t t), (t), )
COUNTED (locks, int, poll, (pollfd* files, nfds_t n, int t), (files, n, t), )
COUNTED (locks, int, sched_yield, (), (), noexcept)     // what spin locks and waiting atomics do first

COUNTED (files, ssize_t, read, (int file, void* bytes, size_t size), (file, bytes, size), )
COUNTED (files, ssize_t, write, (int file, const void* bytes, size_t size), (file, bytes, size), )
COUNTED (files, ssize_t, writev, (int file, const iovec* parts, int n), (file, parts, n), )
COUNTED (files, FILE*, fopen, (const char* name, const char* mode), (name, mode), )
COUNTED (files, FILE*, fopen64, (const char* name, const char* mode), (name, mode), )

// The C library's own calls of write can't be seen from here.
COUNTED (files, size_t, fwrite, (const void* bytes, size_t size, size_t n, FILE* file), (bytes, size, n, file), )
COUNTED (files, int, fputs, (const char* text, FILE* file), (text, file), )
COUNTED (files, int, puts, (const char* text), (text), )
COUNTED (files, int, fputc, (int c, FILE* file), (c, file), )
COUNTED (files, int, putc, (int c, FILE* file), (c, file), )
COUNTED (files, int, fflush, (FILE* file), (file), )

// The same for one with further arguments after `last`, which the call finds in `rest`.
#define COUNTED_VARIADIC(name, parameters, last, call)      \
    int name parameters                                     \
    {                                                       \
        count (&RealtimeUse::files);                        \
        va_list rest;                                       \
        va_start (rest, last);                              \
        const int result = call;                            \
        va_end (rest);                                      \
        return result;                                      \
    }

static int openFile (const char* name, int flags, va_list rest)
{
    // The mode argument exists only when a file may be created, and must not be read otherwise.
    // O_TMPFILE contains the bit of O_DIRECTORY, so all its bits are compared; otherwise opening a
    // plain directory would look like creating a file.
    const bool creates = (flags & O_CREAT) != 0 || (flags & O_TMPFILE) == O_TMPFILE;
    // A call of open would come back to the replacement below. openat isn't replaced, and with
    // AT_FDCWD it treats relative paths as open does.
    return openat (AT_FDCWD, name, flags, creates ? va_arg (rest, mode_t) : 0);
}

// Variable arguments can't be handed on to another variadic function, so each of these calls one
// that takes a va_list. Those aren't replaced, which keeps the count at one.
COUNTED_VARIADIC (open, (const char* name, int flags, ...), flags, openFile (name, flags, rest))
COUNTED_VARIADIC (open64, (const char* name, int flags, ...), flags, openFile (name, flags, rest))
COUNTED_VARIADIC (printf, (const char* format, ...), format, vfprintf (stdout, format, rest))
COUNTED_VARIADIC (fprintf, (FILE* file, const char* format, ...), format, vfprintf (file, format, rest))

#pragma GCC visibility pop

#endif

} // extern "C"
