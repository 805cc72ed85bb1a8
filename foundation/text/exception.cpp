#include "foundation/text/exception.h"
#include <atomic>

static std::atomic<void (*)(const ZString&)> g_trace = nullptr;

void TraceSystemException(const ZString& text)
{
    if (auto trace = g_trace.load())
        trace(text);
}

void SetSystemExceptionTrace(void (*trace)(const ZString& text))
{
    g_trace = trace;
}
