// Links: foundation
#include "bench/compare.h"
#include "foundation/threads/thread_pool.h"
#include <functional>
#include <queue>

// What one writes in a quarter of an hour: a queue of functions, a mutex, a condition.
class PlainPool {
public:
    // The threads start in the body, when all members, even those declared after m_threads, are
    // already initialised; Work reads them at once.
    explicit PlainPool(int threads)
    {
        for (int i = 0; i < threads; ++i)
            m_threads.emplace_back([this] { Work(); });
    }

    ~PlainPool()
    {
        {
            std::lock_guard lock(m_mutex);
            // Set under the mutex, so that a worker can't test the old value and then sleep
            // through the notification.
            m_stopping = true;
        }
        m_changed.notify_all();
        for (auto& thread : m_threads)
            thread.join();
    }

    void Add(std::function<void()> task)
    {
        {
            std::lock_guard lock(m_mutex);
            m_tasks.push(std::move(task));
        }
        m_changed.notify_one();
    }

private:
    void Work()
    {
        std::unique_lock lock(m_mutex);
        for (;;) {
            m_changed.wait(lock, [this] { return m_stopping || !m_tasks.empty(); });
            // Waking with an empty queue means stopping. While tasks are left, a stopping pool
            // still runs them, so the destructor's joins wait for the whole queue.
            if (m_tasks.empty())
                return;
            auto task = std::move(m_tasks.front());
            m_tasks.pop();
            // The task runs unlocked, or the threads would take turns and Add would have to wait.
            lock.unlock();
            task();
            lock.lock();
        }
    }

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::queue<std::function<void()>> m_tasks;
    std::vector<std::thread> m_threads;
    bool m_stopping = false;
};

// Counts down to the end of a batch.
struct Batch {
    void End()
    {
        if (--left == 0)
            left.notify_all();
    }
    void Wait()
    {
        // Sleeps while left still has the value just read. If it went from 3 to 2 in between, wait
        // returns at once and the loop reads again.
        while (int now = left)
            left.wait(now);
    }

    std::atomic<int> left = 0;
};

struct Task : ZTask {
    void Run() override
    {
        // About what a glance at a small record costs; 0 is an empty task.
        for (int i = 0; i < work; ++i)
            sum = sum * 31 + i;
        batch->End();
    }

    Batch* batch = nullptr;
    int work = 0;
    // Nothing reads the result; volatile keeps the loop from being optimised away.
    volatile int sum = 0;
};

static void Compare(const char* job, int count, int work, int batches = 1)
{
    ZThreadPool ours;
    ours.SetThreadCount();
    PlainPool plain(ours.GetThreadCount());
    std::vector<Task> tasks(static_cast<size_t>(count));
    Batch batch;
    auto run = [&](auto add) {
        for (int i = 0; i < batches; ++i) {
            // Must come before the first add, as a task may end at once.
            batch.left = count;
            for (Task& task : tasks) {
                // Run counts down before it returns, so the pool may still be busy with a task
                // when Wait is over.
                task.WaitUntilIdle();
                task.batch = &batch;
                task.work = work;
                add(task);
            }
            batch.Wait();
        }
        return 1;
    };
    CompareSpeed(
        job, "mutex and std::queue", [&] { return run([&](Task& task) { ours.AddTask(task); }); },
        [&] { return run([&](Task& task) { plain.Add([&task] { task.Run(); }); }); },
        "Each of our threads wakes the next, which takes long when other programs hold the processors.");
}

int main()
{
    std::puts("No well-known library does this work: the plain pool beside ours only gives a scale.");
    Compare("100,000 empty tasks", 100'000, 0);
    Compare("100,000 tasks of a microsecond", 100'000, 500);
    Compare("500 times 8 tasks", 8, 500, 500);
}
