#pragma once

#include <ostream>

/** What a piece of code did that the audio thread must not do. */
struct RealtimeUse
{
    int allocations = 0;    // and releases
    int locks = 0;          // and other waits, even if nothing held them up
    int files = 0;          // opened, read or written; the terminal is one too

    bool operator== (const RealtimeUse&) const = default;
};

std::ostream& operator<< (std::ostream&, const RealtimeUse&);

/** Counts what this thread does for as long as it lives; see watchRealtime. */
class RealtimeWatch
{
public:
    explicit RealtimeWatch (RealtimeUse&);
    ~RealtimeWatch();
};

/** Runs the work and counts what it does on this thread, in plug-ins that were loaded from files, too:

        EXPECT_EQ (watchRealtime ([&] { processor.processBlock (buffer, midi); }), RealtimeUse());

    Under a sanitizer only allocations are counted.
    To find the place, run the test in a debugger with a breakpoint on realtimeUseFound. */
template <typename Work>
RealtimeUse watchRealtime (Work&& work)
{
    RealtimeUse use;

    {
        const RealtimeWatch watch (use);
        work();
    }

    return use;
}
