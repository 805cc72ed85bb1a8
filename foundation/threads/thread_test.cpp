/*
 * Tests the locks, the thread and the pool with real threads. Where order matters, semaphores,
 * gates and calls to the main thread hold a thread at a known point, so that few checks rest on
 * timing. Several tests would hang rather than fail if a wait never ended.
 */
#include "foundation/text/exception.h"
#include "foundation/threads/thread_pool.h"
#include "tools/testing/expected_drops.h"
#include <gtest/gtest.h>
#include <stdexcept>
#include <string>

using namespace std::chrono_literals;

TEST(Lock, GuardsAndPermits)
{
    ZCriticalSection section;
    ZLockGuard first(section), again(section);
    // Tried from another thread, since this one holds the section and could take it again.
    std::thread([&] {
        EXPECT_FALSE(section.Acquire(false));
        EXPECT_THROW(ZLockGuard(section, false), ZException);
    }).join();

    // Starts without permits; two releases then pay for exactly two acquires.
    ZSemaphore permits;
    EXPECT_FALSE(permits.Acquire(false));
    permits.Release();
    permits.Release();
    EXPECT_TRUE(permits.Acquire());
    EXPECT_TRUE(permits.Acquire(false));
    EXPECT_FALSE(permits.Acquire(false));
}

TEST(Lock, ReadersAndWriters)
{
    ZReadWriteLock lock;
    // Makes a single attempt on a fresh thread, because the lock tells holders apart by thread,
    // and gives back at once what it got.
    auto elsewhere = [&](bool exclusive) {
        bool taken = false;
        std::thread([&] {
            taken = lock.Acquire(false, exclusive);
            if (taken)
                lock.Release(exclusive);
        }).join();
        return taken;
    };
    lock.Acquire(true, false);
    EXPECT_TRUE(elsewhere(false));
    EXPECT_FALSE(elsewhere(true));
    EXPECT_TRUE(lock.Acquire(false, true)) << "the only reader may write";
    EXPECT_TRUE(lock.Acquire(false, true));
    // The write is now held twice, so the first release below still shuts others out. After the
    // second only this thread's read is left, which other readers may share.
    EXPECT_FALSE(elsewhere(false));
    lock.Release(true);
    EXPECT_FALSE(elsewhere(false));
    lock.Release(true);
    EXPECT_TRUE(elsewhere(false));
    lock.Release(false);
    EXPECT_TRUE(elsewhere(true));

    // Under load every writer's two steps stay together.
    int a = 0, b = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 6; ++i)
        threads.emplace_back([&, writes = i % 2 == 0] {
            for (int n = 0; n < 500; ++n) {
                ZLockGuard guard(lock, true, writes);
                if (writes)
                    ++a, ++b;
                else
                    EXPECT_EQ(a, b);
            }
        });
    for (auto& thread : threads)
        thread.join();
    // Three of the six threads write, 500 times each.
    EXPECT_EQ(a, 1500);
}

TEST(Thread, GivesItsResultAndRunsAgain)
{
    ExpectedDrops drops;
    struct {
        const char* name;
        std::function<int32_t()> function;
        int32_t expected;
    } cases[] = {
        {"result", [] { return 7; }, 7},
        {"no function", {}, -1},
        {"exception", []() -> int32_t { throw ZException("failed"); }, -1},
        {"foreign exception", []() -> int32_t { throw std::runtime_error("failed"); }, -1},
    };
    for (auto& test : cases) {
        SCOPED_TRACE(test.name);
        ZThread thread(test.function);
        EXPECT_EQ(thread.GetExitCode(), ZThread::NotStarted);
        // A thread that was never started counts as not running, so there is nothing to wait for.
        EXPECT_TRUE(thread.Wait());
        // The second round shows that an ended thread can be started again and gives the same
        // result.
        for (int run = 0; run < 2; ++run) {
            thread.Start();
            EXPECT_TRUE(thread.Wait());
            EXPECT_EQ(thread.GetExitCode(), test.expected);
        }
    }
}

TEST(Thread, TimeOutChangesNothingAndStopEndsSleep)
{
    // The function needs the very object it is handed to, so the pointer is filled in before
    // Start.
    ZThread* self = nullptr;
    ZSemaphore running;
    ZThread thread([&] {
        running.Release();
        return self->SleepUntilTerminated(60'000) ? 1 : 0;
    });
    self = &thread;
    thread.Start();
    // Stopped before that, it would not run at all.
    running.Acquire();
    // The thread sleeps for up to a minute, so 5 ms must run out, and the timed-out wait must
    // leave it running.
    EXPECT_FALSE(thread.Wait(5));
    EXPECT_TRUE(thread.IsRunning());
    // Has no effect on a running thread. If it began a new run, the pending stop request would be
    // reset.
    thread.Start();
    thread.Stop();
    // 1 means that the sleep was cut short by the request, not by its time.
    EXPECT_EQ(thread.GetExitCode(), 1);
}

TEST(Thread, TheMainThreadAnswersWhileItWaits)
{
    ZThread thread([] {
        int32_t answer = 0;
        // Answered from inside the Wait below. If the main thread just blocked there, the two
        // would wait for each other.
        platform::main_thread::call([&] { answer = platform::main_thread::isMainThread(); });
        return answer;
    });
    thread.Start();
    EXPECT_TRUE(thread.Wait());
    EXPECT_EQ(thread.GetExitCode(), 1);
}

TEST(Thread, FinishedHandlerMayDestroyTheThread)
{
    struct Owner : ZEventTarget {
        std::unique_ptr<ZThread> thread = std::make_unique<ZThread>([] { return 3; });
        int32_t result = 0;

        void OnFinished(ZEventArgs& args)
        {
            result = static_cast<ZThread*>(args.sender)->GetExitCode();
            thread.reset();
        }
    } owner;
    owner.thread->OnFinished.AddHandler(&owner, &Owner::OnFinished);
    owner.thread->Start();
    owner.thread->Wait();
    // Wait has seen the thread end, but the handler is only queued, and runs with the event queue
    // below.
    EXPECT_EQ(owner.result, 0);
    ZEventQueue::Run();
    EXPECT_FALSE(owner.thread);
    EXPECT_EQ(owner.result, 3);
}

namespace {

// A task whose work and readiness are set from outside. The flag is atomic because workers ask for
// it while the test changes it.
struct Task : ZTask {
    explicit Task(std::function<void()> work = [] { })
        : work(std::move(work))
    {
    }
    void Run() override { work(); }
    bool IsReady() override { return ready; }

    std::function<void()> work;
    std::atomic<bool> ready = true;
};

}

TEST(ThreadPool, ServesByPriorityThenArrival)
{
    ZThreadPool pool;
    std::string order;
    std::atomic<bool> go = false;
    // Occupies the only worker until the flag changes.
    Task gate([&] { go.wait(false); });
    Task low([&] { order += 'l'; }), high([&] { order += 'h'; }), high2([&] { order += 'i'; });
    Task cancelled([&] { order += 'x'; }), notReady([&] { order += 'n'; });
    notReady.ready = false;
    EXPECT_TRUE(pool.AddTask(gate, 4));
    EXPECT_TRUE(pool.AddTask(low, 0));
    EXPECT_FALSE(pool.AddTask(low, 4)) << "queued already";
    EXPECT_TRUE(pool.AddTask(notReady, 4));
    EXPECT_TRUE(pool.AddTask(high, 4));
    EXPECT_TRUE(pool.AddTask(cancelled, 4));
    EXPECT_TRUE(pool.AddTask(high2, 4));
    cancelled.Cancel();
    // The thread starts only now, when everything is queued, so the order doesn't depend on how
    // fast it is.
    pool.SetThreadCount(1);
    go = true;
    go.notify_all();
    low.WaitUntilIdle();
    // The unready task came before both high ones and is passed over, the cancelled one is taken
    // without a run, and the low one comes last.
    EXPECT_EQ(order, "hil");
    // Nobody is notified of this; the worker finds out when its short sleep ends.
    notReady.ready = true;
    notReady.WaitUntilIdle();
    EXPECT_EQ(order, "hiln");
    EXPECT_TRUE(cancelled.IsIdle());
}

TEST(ThreadPool, CollectsFailuresAndFollowsSuccessors)
{
    ZThreadPool pool;
    pool.SetThreadCount(2);
    const char* message = "A";
    Task failing([&] { throw ZException(message); });
    for (const char* text : {"A", "B"}) {
        message = text;
        pool.AddTask(failing);
        failing.WaitUntilIdle();
    }
    // The text of the first run is kept and the second is added on a new line.
    EXPECT_EQ(failing.GetErrorText(), "A\nB");
    Task noMemory([] { throw std::bad_alloc(); });
    pool.AddTask(noMemory);
    noMemory.WaitUntilIdle();
    EXPECT_EQ(noMemory.GetErrorText(), "Not enough memory.");

    // A task that is added again while it runs runs once more, and reads as busy until then.
    int runs = 0;
    Task last, repeated([&] {
        EXPECT_FALSE(pool.AddTask(repeated));
        // Runs 1 and 2 queue the task again and run 3 doesn't, which makes three in all.
        if (++runs < 3) {
            EXPECT_TRUE(pool.AddTask(repeated, 2, true));
        }
    });
    pool.AddTask(repeated);
    repeated.WaitUntilIdle();
    EXPECT_EQ(runs, 3);
    repeated.SetNext(&last);
    // Naming the same successor again is accepted, a different one is not.
    repeated.SetNext(&last);
    EXPECT_THROW(repeated.SetNext(&failing), ZException);
    bool lastRan = false;
    last.work = [&] { lastRan = true; };
    // This is run 4, so the task doesn't chain itself, which would clash with the successor set
    // above.
    pool.AddTask(repeated);
    // The successor is queued before this task turns idle, so the next wait can't return before it
    // has run.
    repeated.WaitUntilIdle();
    last.WaitUntilIdle();
    EXPECT_TRUE(lastRan);
}

TEST(ThreadPool, ATaskIsKnownByItsAddress)
{
    struct : ZTask {
        void Run() override { }
    } task;
    // 16 digits and the closing zero.
    char address[17];
    std::snprintf(address, sizeof address, "%016zX", reinterpret_cast<size_t>(&task));
    EXPECT_EQ(task.GetIdentityText(), address);
}

TEST(ThreadPool, NothingWaitsForEver)
{
    // Without threads the one who waits does the work, and so do tasks that wait for others of a full pool.
    ZThreadPool pool;
    int runs = 0;
    Task alone([&] { ++runs; });
    pool.AddTask(alone);
    // The pool has no threads yet, so the task runs right here.
    alone.WaitUntilIdle();
    EXPECT_EQ(runs, 1);

    pool.SetThreadCount(1);
    Task inner([&] { platform::main_thread::call([&] { ++runs; }); });
    Task outer([&] {
        pool.AddTask(inner);
        // The only worker is busy with this task, so it runs the inner one itself. The inner one
        // in turn needs the main thread, which answers while it waits for the outer one.
        inner.WaitUntilIdle();
    });
    pool.AddTask(outer);
    outer.WaitUntilIdle();
    EXPECT_EQ(runs, 2);

    // What is still queued when the pool stops doesn't run, and nobody waits for it.
    ZSemaphore running;
    Task last([&] {
        running.Release();
        // The main thread answers once it waits in Stop.
        platform::main_thread::call([] { });
    });
    Task dropped([&] { ++runs; }), awaited;
    // It never becomes ready, so its waiter can return only because Stop makes it idle.
    awaited.ready = false;
    for (Task* task : {&last, &dropped, &awaited})
        pool.AddTask(*task);
    std::thread waiter([&] { awaited.WaitUntilIdle(); });
    // Makes sure that the worker has taken the first task, which then holds it until Stop, with
    // the second still queued.
    running.Acquire();
    // Gives the other thread time to be waiting already when the pool stops.
    std::this_thread::sleep_for(5ms);
    pool.Stop();
    waiter.join();
    EXPECT_EQ(runs, 2);
    EXPECT_TRUE(dropped.IsIdle());
}

TEST(ThreadPool, WhoWaitsWhileThePoolStopsRunsNothing)
{
    // Repeated because the moment in question, between the end of the threads and the emptying of
    // the queues, is short.
    for (int round = 0; round < 100; ++round) {
        ZThreadPool pool;
        pool.SetThreadCount(1);
        int runs = 0;
        // The main thread answers once it waits in Stop.
        Task last([] { platform::main_thread::call([] { }); }), dropped([&] { ++runs; });
        pool.AddTask(last);
        pool.AddTask(dropped);
        std::thread waiter([&] {
            // From a count of 0 on, a waiter would run queued tasks itself, so it must find this
            // one idle already.
            while (pool.GetThreadCount() > 0)
                std::this_thread::yield();
            dropped.WaitUntilIdle();
        });
        pool.Stop();
        waiter.join();
        ASSERT_EQ(runs, 0);
    }
}

TEST(ThreadPool, TasksThatAreNotReadyKeepNobodyBusy)
{
    struct Waiting : ZTask {
        void Run() override { }
        // Counts the question, then answers with the flag.
        bool IsReady() override { return ++asked, ready; }
        std::atomic<int> asked = 0;
        std::atomic<bool> ready = false;
    } tasks[3];
    ZThreadPool pool;
    pool.SetThreadCount(8);
    const auto start = ZCondition::Clock::now();
    for (Waiting& task : tasks)
        pool.AddTask(task);
    std::this_thread::sleep_for(50ms);
    // Each thread looks every 5 ms at most.
    const int asked = tasks[0].asked;
    // After 50 ms that allows 20 + 8 * 10 = 100 questions; threads that looked without a pause
    // would ask far more.
    EXPECT_LE(asked, 20 + 8 * ((ZCondition::Clock::now() - start) / 5ms));
    for (Waiting& task : tasks)
        task.ready = true;
    for (Waiting& task : tasks)
        task.WaitUntilIdle();
}

TEST(ThreadPool, ManyTasksWhileItIsResized)
{
    ZThreadPool pool;
    std::atomic<int> runs = 0;
    std::vector<std::unique_ptr<Task>> tasks;
    for (int i = 0; i < 2000; ++i)
        tasks.push_back(std::make_unique<Task>([&] { ++runs; }));
    std::thread other([&] {
        // The count goes 1, 2, 3, 1 and so on, so each call really ends all threads and starts new
        // ones while tasks are queued.
        for (int i = 0; i < 10; ++i)
            pool.SetThreadCount(1 + i % 3);
    });
    // Spreads the tasks over all five priorities.
    for (size_t i = 0; i < tasks.size(); ++i)
        pool.AddTask(*tasks[i], int32_t(i % 5));
    // Each may go the moment it is idle.
    for (auto& task : tasks) {
        task->WaitUntilIdle();
        task.reset();
    }
    other.join();
    // No task was lost or run twice during the changes.
    EXPECT_EQ(runs, 2000);
    pool.SetThreadCount();
    // The default asks for one thread per logical processor, but at least 8.
    EXPECT_GE(pool.GetThreadCount(), 8);
}
