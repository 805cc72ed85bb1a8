/*
 * Provides streams over memory and over parts or encodings of other streams. ZMemoryStream works
 * on a block that it either owns or borrows, and Reserve is where a borrowed block gives way to an
 * owned one; everything that changes bytes goes through it first. ZSizeStream counts its own
 * position and limits each call to the window before passing it to the stream below. ZHexStream
 * keeps no position of its own but converts between bytes and pairs of digits on the way.
 */
#include "data/stream/memory_stream.h"
#include "foundation/text/hex.h"
#include <algorithm>
#include <bit>
#include <cstdlib>
#include <new>

namespace {

void CheckCount(int64_t count, const char* message)
{
    if (count < 0)
        throw ZException(message);
}

// Turns an offset into a position from 0 to size. With size 100 and position 40, moving by -50
// from the current position gives 0, and by 70 gives 100.
int64_t ClampedTarget(int64_t offset, ZSeekOrigin origin, int64_t position, int64_t size)
{
    const int64_t start = origin == ZSeekOrigin::Start ? 0 : origin == ZSeekOrigin::Current ? position : size;
    // Compared without adding, so that no offset can overflow.
    return offset < -start ? 0 : offset > size - start ? size : start + offset;
}

}

void ZMemoryStream::Attach(const void* bytes, int64_t size)
{
    FreeBuffer();
    m_data = static_cast<uint8_t*>(const_cast<void*>(bytes));
    m_size = size;
}

void ZMemoryStream::Attach(void* bytes, int64_t size)
{
    // The cast selects the other overload. That one clears m_writableSize through FreeBuffer, so
    // the size is set only afterwards.
    Attach(static_cast<const void*>(bytes), size);
    m_writableSize = size;
}

void ZMemoryStream::FreeBuffer()
{
    // A capacity of 0 marks a borrowed block, which is left to its owner.
    if (m_capacity)
        std::free(m_data);
    m_data = nullptr;
    m_capacity = m_writableSize = m_size = m_position = 0;
}

uint8_t* ZMemoryStream::MutableData()
{
    // Replaces a block that was attached as read-only by a private copy; for an owned or writable
    // block this does nothing.
    Reserve(m_size);
    return m_data;
}

void ZMemoryStream::Reserve(int64_t needed)
{
    if (needed <= std::max(m_capacity, m_writableSize))
        return;
    // What is written once gets a block of its own size; what grows on grows by doubling.
    const int64_t capacity = m_capacity ? int64_t(std::bit_ceil(uint64_t(needed))) : needed;
    void* block = std::realloc(m_capacity ? m_data : nullptr, size_t(capacity));
    if (!block)
        throw std::bad_alloc();
    // realloc carries over the bytes of an owned block only. Those of a borrowed one have to be
    // copied here.
    if (!m_capacity && m_size)
        std::memcpy(block, m_data, size_t(std::min(m_size, needed)));
    m_data = static_cast<uint8_t*>(block);
    m_capacity = capacity;
}

void ZMemoryStream::SetSize(int64_t size)
{
    CheckCount(size, "Trying to write a block of negative size.");
    Reserve(size);
    m_size = size;
    // The position never lies beyond the size; Read relies on this when it subtracts the two.
    m_position = std::min(m_position, size);
}

void ZMemoryStream::Write(const void* bytes, int64_t count)
{
    CheckCount(count, "Trying to write a block of negative size.");
    if (!count)
        return;
    // Keeps the sum below from overflowing, and the next power of two in Reserve within an
    // int64_t.
    if (count > std::numeric_limits<int64_t>::max() / 2 - m_position)
        throw std::bad_alloc();
    // The whole size counts, not just the end of this write. Four bytes at position 10 of a
    // read-only block of 100 must reserve 100, or the private copy would lose the bytes after 14.
    Reserve(std::max(m_size, m_position + count));
    std::memcpy(m_data + m_position, bytes, size_t(count));
    m_position += count;
    m_size = std::max(m_size, m_position);
}

int64_t ZMemoryStream::Read(void* buffer, int64_t count)
{
    CheckCount(count, "Trying to read a block of negative size.");
    count = std::min(count, m_size - m_position);
    if (count)
        std::memcpy(buffer, m_data + m_position, size_t(count));
    m_position += count;
    return count;
}

void ZMemoryStream::Seek(int64_t offset, ZSeekOrigin origin)
{
    m_position = ClampedTarget(offset, origin, m_position, m_size);
}

ZSizeStream::ZSizeStream(ZStream& inner, int64_t size, bool seekable)
    : m_inner(inner)
    , m_start(seekable ? inner.GetPosition() : 0)
    , m_size(size)
    , m_seekable(seekable)
{
}

void ZSizeStream::Write(const void* bytes, int64_t count)
{
    const int64_t fitting = std::min(count, m_size - m_position);
    m_inner.Write(bytes, fitting);
    m_position += fitting;
    if (fitting < count)
        throw ZException("The stream cannot be written, because its size is out of range.", ZErrorCode::CorruptContent);
}

int64_t ZSizeStream::Read(void* buffer, int64_t count)
{
    const int64_t delivered = m_inner.Read(buffer, std::min(count, m_size - m_position));
    m_position += delivered;
    return delivered;
}

void ZSizeStream::Seek(int64_t offset, ZSeekOrigin origin)
{
    // Where it can't seek, the offset may be the position itself, whatever the origin.
    if (!m_seekable && offset == m_position)
        return;
    const int64_t target = ClampedTarget(offset, origin, m_position, m_size);
    // The position changes only after the inner seek, so it stays as it was when that throws.
    if (m_seekable)
        m_inner.Seek(m_start + target);
    else if (target != m_position)
        throw ZException("Seeking operation is forbidden for the size-stream.", ZErrorCode::CorruptContent);
    m_position = target;
}

void ZHexStream::Write(const void* bytes, int64_t count)
{
    // Borrows the bytes without a copy, just to use ToHexText on them. A negative count is treated
    // as none.
    ZMemoryStream source(bytes, std::max<int64_t>(count, 0));
    m_inner.WriteText(source.ToHexText());
}

int64_t ZHexStream::Read(void* buffer, int64_t count)
{
    uint8_t* target = static_cast<uint8_t*>(buffer);
    int64_t total = 0;
    while (total < count) {
        char digits[256];
        // Never asks for more digits than the caller's bytes need, so the inner stream isn't read
        // too far. One round yields up to 128 bytes.
        const int64_t wanted = std::min<int64_t>(count - total, sizeof(digits) / 2);
        const int64_t delivered = m_inner.Read(digits, 2 * wanted) / 2;
        for (int64_t i = 0; i < delivered; ++i)
            *target++ = uint8_t(HexDigitValue(uint8_t(digits[2 * i])) * 16 + HexDigitValue(uint8_t(digits[2 * i + 1])));
        total += delivered;
        if (delivered < wanted)
            break;
    }
    return total;
}
