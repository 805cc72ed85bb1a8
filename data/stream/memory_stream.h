#pragma once
#include "data/stream/stream.h"

// Bytes in memory, in a block that grows with what is written.
class ZMemoryStream : public ZStream {
public:
    ZMemoryStream() = default;
    // Reads a block that belongs to someone else, without copying it. The first write makes a private copy.
    ZMemoryStream(const void* bytes, int64_t size) { Attach(bytes, size); }
    ~ZMemoryStream() override { FreeBuffer(); }

    void Attach(const void* bytes, int64_t size);
    // Writes go into the block itself; only one that goes beyond its end makes a private copy.
    void Attach(void* bytes, int64_t size);
    void FreeBuffer();

    const uint8_t* GetData() const { return m_data; }
    // All bytes of the stream, whatever its position. Valid until the next call that changes the stream.
    std::string_view GetBytes() const { return {reinterpret_cast<const char*>(m_data), size_t(m_size)}; }
    // The block to write to, GetSize() bytes of it. Valid until the next call that changes the stream.
    uint8_t* MutableData();
    // Added bytes are undefined until they are written.
    void SetSize(int64_t size);

    void Write(const void* bytes, int64_t count) override;
    int64_t Read(void* buffer, int64_t count) override;
    void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Start) override;
    int64_t GetPosition() override { return m_position; }
    int64_t GetSize() override { return m_size; }
    bool IsEnd() override { return m_position >= m_size; }
    void Flush() override { }
    void Truncate() override { SetSize(m_position); }

private:
    void Reserve(int64_t capacity);

    uint8_t* m_data = nullptr;
    // 0 for a borrowed block.
    int64_t m_capacity = 0;
    int64_t m_size = 0;
    int64_t m_position = 0;
    // The number of bytes of a borrowed block that may be written in place.
    int64_t m_writableSize = 0;
};

// A window of fixed size on another stream, from its current position on.
class ZSizeStream : public ZStream {
public:
    // A window that is not seekable asks nothing but reading or writing of the stream below.
    ZSizeStream(ZStream& inner, int64_t size, bool seekable = false);

    // Writes what fits, then throws when there was more.
    void Write(const void* bytes, int64_t count) override;
    int64_t Read(void* buffer, int64_t count) override;
    void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Start) override;
    int64_t GetPosition() override { return m_position; }
    int64_t GetSize() override { return m_size; }
    bool IsEnd() override { return m_position >= m_size; }
    void Flush() override { m_inner.Flush(); }
    ZStream& GetSubStream() override { return m_inner; }

private:
    ZStream& m_inner;
    int64_t m_start;
    int64_t m_position = 0;
    int64_t m_size;
    bool m_seekable;
};

// Keeps each byte as two hexadecimal digits in the stream below. Positions and sizes count decoded bytes.
class ZHexStream : public ZStream {
public:
    explicit ZHexStream(ZStream& inner)
        : m_inner(inner)
    {
    }

    void Write(const void* bytes, int64_t count) override;
    int64_t Read(void* buffer, int64_t count) override;
    void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Start) override { m_inner.Seek(offset * 2, origin); }
    int64_t GetPosition() override { return m_inner.GetPosition() / 2; }
    int64_t GetSize() override { return m_inner.GetSize() / 2; }
    bool IsEnd() override { return m_inner.IsEnd(); }
    void Flush() override { m_inner.Flush(); }

private:
    ZStream& m_inner;
};
