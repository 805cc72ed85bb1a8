/*
 * Keeps the two functions that get reports of caught exceptions, one for each kind; being atomic,
 * they can be set while other threads report.
 */
#include "foundation/text/exception.h"
#include <atomic>

static std::atomic<void (*)(const ZString&)> g_trace = nullptr;
static std::atomic<void (*)(const char*, const ZException&)> g_dropTrace = nullptr;

void TraceSystemException(const ZString& text)
{
    // Loaded once, so that the function tested is the one called even if another thread sets null
    // in between.
    if (auto trace = g_trace.load())
        trace(text);
}

void SetSystemExceptionTrace(void (*trace)(const ZString& text))
{
    g_trace = trace;
}

void TraceDroppedException(const char* label, const ZException& exception)
{
    if (auto trace = g_dropTrace.load())
        trace(label, exception);
}

void SetDroppedExceptionTrace(void (*trace)(const char* label, const ZException& exception))
{
    g_dropTrace = trace;
}
