#pragma once
#include "data/package/resource_library.h"
#include "foundation/threads/thread_pool.h"

// Bytes that are linked into the program; either may be empty.
struct ZBuiltIns {
    // A resource library.
    std::string_view resources = {};
    // Further data of the program, in any form.
    std::string_view data = {};
};

// What the whole process shares. Its objects are made on first use and never destroyed, so that nothing depends on the
// order in which a program's statics go; Stop empties them.
class ZLibraryContext {
public:
    // A second call does nothing, until Stop.
    static void Start(const ZBuiltIns& builtIns = {});

    // Ends the threads of all pools; what is still queued doesn't run.
    static void StopPools();
    // Calls StopPools, then the functions given to AtStop, the last one first. Harmless when called twice.
    static void Stop();
    // For the caches and registries of the layers above: empty them, keep the objects.
    static void AtStop(void (*function)());

    // For short pieces of work on all processors. Call its SetThreadCount before each batch.
    static ZThreadPool& GetSharedPool();
    // For work that must not wait behind the shared pool's, the first of them at a higher priority. They have no
    // threads until their user asks for some.
    static ZThreadPool& GetPool2();
    static ZThreadPool& GetPool3();

    // Pictures, styles and texts that came with the program. Read-only after the start.
    static ZResourceLibrary& GetResources();
    // Reads ZBuiltIns::data where it lies; main thread only.
    static ZMemoryStream& GetBuiltInData();

    // Texts by key, for the documentation; main thread only. "{{{key}}}" inside a text stands for another one. A key
    // that is missing, or is part of its own text, gives an empty text.
    static void AddText(const ZString& key, const ZString& text);
    static ZString GetText(const ZString& key);
};
