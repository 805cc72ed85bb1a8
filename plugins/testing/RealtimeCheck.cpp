#include "RealtimeCheck.h"

#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <dlfcn.h>
#include <fcntl.h>
#include <pthread.h>
#include <semaphore.h>
#include <unistd.h>

// This program's own malloc, pthread_mutex_lock and so on come before those of the C library, for all that it loads.

static thread_local RealtimeUse* watched = nullptr;

void beginRealtimeWatch (RealtimeUse& use)    { watched = &use; }
void endRealtimeWatch()                       { watched = nullptr; }

std::ostream& operator<< (std::ostream& out, const RealtimeUse& use)
{
    return out << use.allocations << " allocations, " << use.locks << " locks, " << use.files << " file operations";
}

extern "C"
{

[[gnu::noinline]] void realtimeUseFound (int& counter)
{
    ++counter;
}

static inline void count (int RealtimeUse::* counter)
{
    if (watched != nullptr)
        realtimeUseFound (watched->*counter);
}

#pragma GCC visibility push(default)

void* __libc_malloc (size_t);
void* __libc_calloc (size_t, size_t);
void* __libc_realloc (void*, size_t);
void* __libc_memalign (size_t, size_t);
void __libc_free (void*);

void* malloc (size_t size) noexcept                         { count (&RealtimeUse::allocations); return __libc_malloc (size); }
void* calloc (size_t number, size_t size) noexcept          { count (&RealtimeUse::allocations); return __libc_calloc (number, size); }
void* realloc (void* block, size_t size) noexcept           { count (&RealtimeUse::allocations); return __libc_realloc (block, size); }
void* memalign (size_t alignment, size_t size) noexcept     { count (&RealtimeUse::allocations); return __libc_memalign (alignment, size); }
void* aligned_alloc (size_t alignment, size_t size) noexcept { return memalign (alignment, size); }

int posix_memalign (void** block, size_t alignment, size_t size) noexcept
{
    *block = memalign (alignment, size);
    return *block != nullptr ? 0 : ENOMEM;
}

void free (void* block) noexcept
{
    if (block != nullptr)
        count (&RealtimeUse::allocations);

    __libc_free (block);
}

// Defines a function that counts and then does what the C library's own does.
#define COUNTED(counter, result, name, parameters, arguments, exceptions)                                   \
    result name parameters exceptions                                                                       \
    {                                                                                                       \
        static const auto original = reinterpret_cast<result (*) parameters> (dlsym (RTLD_NEXT, #name));    \
        count (&RealtimeUse::counter);                                                                      \
        return original arguments;                                                                          \
    }

COUNTED (locks, int, pthread_mutex_lock, (pthread_mutex_t* m), (m), noexcept)
COUNTED (locks, int, pthread_rwlock_rdlock, (pthread_rwlock_t* l), (l), noexcept)
COUNTED (locks, int, pthread_rwlock_wrlock, (pthread_rwlock_t* l), (l), noexcept)
COUNTED (locks, int, pthread_cond_wait, (pthread_cond_t* c, pthread_mutex_t* m), (c, m), )
COUNTED (locks, int, pthread_cond_timedwait, (pthread_cond_t* c, pthread_mutex_t* m, const timespec* t), (c, m, t), )
COUNTED (locks, int, sem_wait, (sem_t* s), (s), )
COUNTED (locks, int, nanosleep, (const timespec* t, timespec* rest), (t, rest), )
COUNTED (files, ssize_t, write, (int file, const void* bytes, size_t size), (file, bytes, size), )
COUNTED (files, size_t, fwrite, (const void* bytes, size_t size, size_t number, FILE* file), (bytes, size, number, file), )
COUNTED (files, FILE*, fopen, (const char* name, const char* mode), (name, mode), )

int open (const char* name, int flags, ...)
{
    mode_t mode = 0;

    if ((flags & (O_CREAT | O_TMPFILE)) != 0)
    {
        va_list arguments;
        va_start (arguments, flags);
        mode = va_arg (arguments, mode_t);
        va_end (arguments);
    }

    count (&RealtimeUse::files);
    return openat (AT_FDCWD, name, flags, mode);
}

#pragma GCC visibility pop

} // extern "C"
