#pragma once
#include "data/resource_library.h"
#include "foundation/thread_pool.h"

// What the whole process shares. Its objects are made on first use and never destroyed, so that nothing depends on the
// order in which a program's statics go; Stop empties them.
class ZLibraryContext {
public:
    // Nothing the second time, until Stop. The bytes are a resource library linked into the program, or empty.
    static void Start(std::string_view builtInResources = {});

    // Ends the pool's threads, then runs what AtStop collected, the last one first. Harmless when called twice.
    static void Stop();
    // For the caches and registries of the layers above: empty them, keep the objects.
    static void AtStop(void (*function)());

    // For short pieces of work on all processors. Call its SetThreadCount before each batch.
    static ZThreadPool& GetSharedPool();

    // Pictures, styles and texts that came with the program. Read-only after the start.
    static ZResourceLibrary& GetResources();

    // Texts by key, for the documentation; main thread only. "{{{key}}}" inside a text stands for another one. A key
    // that is missing, or is part of its own text, gives an empty text.
    static void AddText(const ZString& key, const ZString& text);
    static ZString GetText(const ZString& key);
};
