#pragma once
#include "data/stream/stream.h"

// Standard input and standard output. Lines end with LF.
class ZConsoleStream : public ZStream {
public:
    void Write(const void* bytes, int64_t count) override;
    int64_t Read(void* buffer, int64_t count) override;
    void WriteLine(const ZString& text, bool lfOnly = true) override;
    void Flush() override;
};
