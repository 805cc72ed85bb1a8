#pragma once
#include <cstdint>

namespace platform {

int64_t PageSize();

// Address space without memory behind it: null when there is none to be had.
void* ReserveMemory(int64_t size);
void FreeMemory(void* base, int64_t size);
// Gives the system's error number. Sizes are whole pages. Memory is zero whenever it is committed.
int CommitMemory(void* start, int64_t size);
int DecommitMemory(void* start, int64_t size);

// A hint for any block that will be written from end to end: with large pages that takes far fewer page faults.
void PreferLargePages(void* start, int64_t size);

}
