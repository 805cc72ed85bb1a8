/*
 * Backs the block with reserved address space and commits or gives back whole pages as the size
 * changes, so the data never moves.
 */
#include "foundation/virtual_memory.h"
#include "foundation/text/exception.h"
#include "platform/error.h"
#include "platform/memory.h"
#include <cerrno>

static int64_t WholePages(int64_t size)
{
    const int64_t page = platform::PageSize();
    // Rounds up: with pages of 4096 bytes, 1 gives 4096, 4096 stays and 4097 gives 8192.
    return (size + page - 1) / page * page;
}

ZVirtualMemory::ZVirtualMemory(int64_t limit)
{
    // The upper bound keeps the sum in WholePages from overflowing.
    if (limit <= 0 || limit > INT64_MAX - platform::PageSize())
        return;
    m_data = platform::ReserveMemory(WholePages(limit));
    if (m_data)
        m_reserved = WholePages(limit);
}

ZVirtualMemory::~ZVirtualMemory()
{
    if (m_data)
        platform::FreeMemory(m_data, m_reserved);
}

void ZVirtualMemory::Resize(int64_t size)
{
    int error = size < 0 || size > m_reserved ? ENOMEM : 0;
    if (!error) {
        const int64_t from = WholePages(m_size), to = WholePages(size);
        char* data = static_cast<char*>(m_data);
        if (to > from)
            error = platform::CommitMemory(data + from, to - from);
        else if (to < from)
            error = platform::DecommitMemory(data + to, from - to);
    }
    if (error)
        throw ZException(ZString("Error reallocating virtual memory: ") + platform::ErrorText(error));
    // Stored last, so that a failed call leaves the old size in force.
    m_size = size;
}
