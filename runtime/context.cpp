/*
 * Keeps one Context for the process and hands out references to its parts. Start fills it once;
 * Stop ends the pools, runs the registered functions and then empties the data, after which Start
 * works again. The mutex guards the list of functions and nothing else.
 */
#include "runtime/context.h"
#include "foundation/memory_pool.h"
#include "foundation/text/name_map.h"
#include <mutex>

namespace {

struct Context {
    struct Text {
        ZString text;
        // Set while GetText works on this text, so that a key met again inside its own text ends
        // the recursion.
        bool expanding = false;
    };

    ZThreadPool sharedPool, pool2, pool3;
    ZResourceLibrary resources;
    ZMemoryStream builtInData;
    ZNameMap<Text> texts;
    std::mutex mutex;
    std::vector<void (*)()> atStop;
    bool started = false;
};

Context& TheContext()
{
    static Context& context = *new Context;
    return context;
}

}

void ZLibraryContext::Start(const ZBuiltIns& builtIns)
{
    Context& context = TheContext();
    if (context.started)
        return;
    if (!builtIns.resources.empty())
        context.resources.LoadFromMemory(builtIns.resources);
    // The stream reads the caller's bytes in place, so they must last until Stop.
    context.builtInData.Attach(builtIns.data.data(), int64_t(builtIns.data.size()));
    context.sharedPool.SetPriority(4);
    context.pool2.SetPriority(5);
    context.pool3.SetPriority(4);
    context.started = true;
}

void ZLibraryContext::StopPools()
{
    for (ZThreadPool* pool : {&GetSharedPool(), &GetPool2(), &GetPool3()})
        pool->Stop();
}

void ZLibraryContext::Stop()
{
    Context& context = TheContext();
    context.started = false;
    // The pools go first, so that none of their threads still uses what the functions below empty.
    StopPools();
    std::vector<void (*)()> functions;
    {
        // The functions run after the lock is released, so one of them may call AtStop without a
        // deadlock. What it adds waits for the next Stop.
        std::lock_guard lock(context.mutex);
        functions.swap(context.atStop);
    }
    for (; !functions.empty(); functions.pop_back())
        functions.back()();
    context.resources.Clear();
    context.builtInData.FreeBuffer();
    context.texts.clear();
    ZMemoryPool::FreeAll();
}

void ZLibraryContext::AtStop(void (*function)())
{
    Context& context = TheContext();
    std::lock_guard lock(context.mutex);
    context.atStop.push_back(function);
}

ZThreadPool& ZLibraryContext::GetSharedPool()
{
    return TheContext().sharedPool;
}

ZThreadPool& ZLibraryContext::GetPool2()
{
    return TheContext().pool2;
}

ZThreadPool& ZLibraryContext::GetPool3()
{
    return TheContext().pool3;
}

ZResourceLibrary& ZLibraryContext::GetResources()
{
    return TheContext().resources;
}

ZMemoryStream& ZLibraryContext::GetBuiltInData()
{
    return TheContext().builtInData;
}

void ZLibraryContext::AddText(const ZString& key, const ZString& text)
{
    TheContext().texts[key].text = text;
}

ZString ZLibraryContext::GetText(const ZString& key)
{
    auto& texts = TheContext().texts;
    auto found = texts.find(key);
    if (found == texts.end() || found->second.expanding)
        return {};
    found->second.expanding = true;
    ZString result = found->second.text;
    // In "a{{{k}}}b" the start is 1 and the end 5, so 7 characters give way to the text of "k".
    // The search goes on at the same place, within what was put in. Braces that aren't closed stay
    // as they are.
    for (int32_t start = 0; (start = result.Find(u"{{{", start)) >= 0;) {
        int32_t end = result.Find(u"}}}", start + 3);
        if (end < 0)
            break;
        result.Replace(start, end + 3 - start, GetText(result.Mid(start + 3, end - start - 3)));
    }
    found->second.expanding = false;
    return result;
}
