#pragma once

#include <ostream>

/** Counts of the operations that the audio thread must not do. */
struct RealtimeUse
{
    int allocations = 0;    // and releases
    int locks = 0;          // and other waits, even if they didn't block
    int files = 0;          // opens, reads and writes, also of the terminal

    bool operator== (const RealtimeUse&) const = default;
};

std::ostream& operator<< (std::ostream&, const RealtimeUse&);

/** While it exists, counts the current thread's operations; see watchRealtime. */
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
