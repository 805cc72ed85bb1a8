#pragma once
#include <cstdint>

// A block that can grow up to a limit without ever moving. Only its current size costs memory.
class ZVirtualMemory {
public:
    // With a limit of 0 or less, or when there is no address space left, the block is empty for ever.
    explicit ZVirtualMemory(int64_t limit);
    ~ZVirtualMemory();
    ZVirtualMemory(const ZVirtualMemory&) = delete;
    ZVirtualMemory& operator=(const ZVirtualMemory&) = delete;

    // Null when nothing could be reserved.
    void* GetData() const { return m_data; }
    int64_t GetSize() const { return m_size; }
    // New bytes are zero, at least where the block was never that large before. Throws beyond the limit.
    void Resize(int64_t size);

private:
    void* m_data = nullptr;
    int64_t m_reserved = 0;
    int64_t m_size = 0;
};
