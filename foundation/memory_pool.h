#pragma once
#include <cstddef>
#include <memory>

// Scratch memory for computations that ask for the same sizes again and again: after the first time it costs no call of
// the heap. For any thread.
//
//     const ZMemoryPool::Block phases = ZMemoryPool::Allocate(count * sizeof(float));
class ZMemoryPool {
public:
    static constexpr size_t Alignment = 32;

    struct GiveBack {
        void operator()(void* data) const;
        // The block's real size, which may be more than was asked for.
        size_t size = 0;
    };
    // A block returns to the pool when it is destroyed.
    using Block = std::unique_ptr<void, GiveBack>;

    // At least that many bytes, not cleared.
    static Block Allocate(size_t size);
    // Frees the blocks that nobody uses.
    static void FreeAll();
};
