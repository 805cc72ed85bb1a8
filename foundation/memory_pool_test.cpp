/*
 * Checks size, alignment and reuse of pooled blocks; the cases share one pool, so their order
 * matters.
 */
#include "foundation/memory_pool.h"
#include <cstring>
#include <gtest/gtest.h>

TEST(MemoryPool, GivesAlignedBlocksAndUsesThemAgain)
{
    // 65537 gets the 200'000 bytes that the case before it gave back, while 300'000 doesn't fit in
    // them and needs a new block.
    const struct {
        size_t wanted, size;
    } cases[] = {
        {0, 256},
        {256, 256},
        {257, 1024},
        {65536, 65536},
        {200'000, 200'000},
        {65537, 200'000},
        {300'000, 300'000},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.wanted);
        ZMemoryPool::Block block = ZMemoryPool::Allocate(c.wanted);
        void* const data = block.get();
        EXPECT_EQ(block.get_deleter().size, c.size);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(data) % ZMemoryPool::Alignment, 0u);
        std::memset(data, 1, c.size);
        // Has to come before the next call, which would otherwise find the block still in use and
        // give another.
        block.reset();
        block = ZMemoryPool::Allocate(c.wanted);
        EXPECT_EQ(block.get(), data);
    }
    // Both temporaries live until the end of the statement, so they can't be the same block.
    EXPECT_NE(ZMemoryPool::Allocate(1).get(), ZMemoryPool::Allocate(1).get());
    ZMemoryPool::FreeAll();
    EXPECT_EQ(ZMemoryPool::Allocate(65537).get_deleter().size, 65537u);
}
