#pragma once
#include <cstddef>
#include <mutex>
#include <new>

// The memory of list nodes that are made and thrown away by the hundred thousand, several times as fast as the heap: an
// allocator for std::list. Each thread keeps some free nodes; full batches of them go round among the threads. Memory
// stays with the pool.
template <class Node> class ZNodePool {
public:
    using value_type = Node;

    ZNodePool() = default;
    template <class Other> ZNodePool(const ZNodePool<Other>&) { }
    template <class Other> bool operator==(const ZNodePool<Other>&) const { return true; }

    Node* allocate(size_t)
    {
        if constexpr (!IsPooling)
            return static_cast<Node*>(::operator new(sizeof(Node)));
        if (!t_free.first)
            TakeBatch();
        Free* node = t_free.first;
        t_free.first = node->next;
        --t_free.count;
        // The next node is wanted soon, and free ones lie anywhere.
        __builtin_prefetch(t_free.first, 1);
        return reinterpret_cast<Node*>(node);
    }

    void deallocate(Node* node, size_t) noexcept
    {
        if constexpr (!IsPooling)
            return ::operator delete(node);
        if (!t_free.first && !t_free.isThreadEnding)
            t_end.Register();
        t_free.first = new (node) Free{t_free.first};
        if (++t_free.count == BatchSize || t_free.isThreadEnding)
            GiveBatch();
    }

private:
    // The address sanitizer wants to see each node come and go.
#ifdef __SANITIZE_ADDRESS__
    static constexpr bool IsPooling = false;
#else
    static constexpr bool IsPooling = true;
#endif
    static constexpr int BatchSize = 512;

    struct Free {
        Free* next;
        // Links the batches that no thread holds; set in a batch's first node.
        Free* nextBatch = nullptr;
        int count = 0;
    };

    // Has no destructor, since trees may be destroyed until the very end of a thread.
    struct ThreadState {
        Free* first;
        int count;
        bool isThreadEnding;
    };
    struct ThreadEnd {
        void Register() { }
        ~ThreadEnd()
        {
            t_free.isThreadEnding = true;
            if (t_free.first)
                GiveBatch();
        }
    };

    static void GiveBatch()
    {
        Free* batch = t_free.first;
        batch->count = t_free.count;
        t_free.first = nullptr;
        t_free.count = 0;
        std::lock_guard lock(s_mutex);
        batch->nextBatch = s_batches;
        s_batches = batch;
    }

    static void TakeBatch()
    {
        if (!t_free.isThreadEnding)
            t_end.Register();
        {
            std::lock_guard lock(s_mutex);
            if (s_batches) {
                t_free.first = s_batches;
                t_free.count = s_batches->count;
                s_batches = s_batches->nextBatch;
                return;
            }
        }
        auto* nodes = static_cast<Node*>(::operator new(BatchSize * sizeof(Node)));
        for (int i = BatchSize; i-- > 0;)
            t_free.first = new (nodes + i) Free{t_free.first};
        t_free.count = BatchSize;
    }

    static inline thread_local ThreadState t_free{};
    static inline thread_local ThreadEnd t_end;
    static inline std::mutex s_mutex;
    static inline Free* s_batches = nullptr;
};
