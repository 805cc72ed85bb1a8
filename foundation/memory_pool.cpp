#include "foundation/memory_pool.h"
#include <algorithm>
#include <mutex>
#include <new>
#include <vector>

namespace {

// Small blocks have one of five sizes, each four times the one before. Larger ones have the size that was asked for.
constexpr size_t SmallestSize = 256;
constexpr size_t LargeClass = 5;
constexpr std::align_val_t Aligned{ZMemoryPool::Alignment};

struct Unused {
    void* data;
    size_t size;
};

struct SizeClass {
    std::mutex mutex;
    // The one that came back last is at the end.
    std::vector<Unused> blocks;
};

SizeClass& GetClass(size_t index)
{
    static SizeClass* const classes = new SizeClass[LargeClass + 1];
    return classes[index];
}

size_t ClassOf(size_t size)
{
    size_t index = 0;
    while (index < LargeClass && size > SmallestSize << 2 * index)
        ++index;
    return index;
}

}

ZMemoryPool::Block ZMemoryPool::Allocate(size_t size)
{
    const size_t index = ClassOf(size);
    if (index != LargeClass)
        size = SmallestSize << 2 * index;
    auto& [mutex, blocks] = GetClass(index);
    std::lock_guard lock(mutex);
    const auto fitting = std::find_if(blocks.rbegin(), blocks.rend(), [=](Unused block) { return block.size >= size; });
    if (fitting != blocks.rend()) {
        Block block(fitting->data, {fitting->size});
        blocks.erase(std::prev(fitting.base()));
        return block;
    }
    // The new block takes the place of the largest, so that there are never more than were in use at one time.
    if (const auto largest = std::ranges::max_element(blocks, {}, &Unused::size); largest != blocks.end()) {
        ::operator delete(largest->data, Aligned);
        blocks.erase(largest);
    }
    return Block(::operator new(size, Aligned), {size});
}

void ZMemoryPool::GiveBack::operator()(void* data) const
{
    auto& [mutex, blocks] = GetClass(ClassOf(size));
    std::lock_guard lock(mutex);
    blocks.push_back({data, size});
}

void ZMemoryPool::FreeAll()
{
    for (size_t index = 0; index <= LargeClass; ++index) {
        auto& [mutex, blocks] = GetClass(index);
        std::lock_guard lock(mutex);
        for (; !blocks.empty(); blocks.pop_back())
            ::operator delete(blocks.back().data, Aligned);
    }
}
