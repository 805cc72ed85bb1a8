#pragma once
#include "data/stream/memory_stream.h"
#include "platform/file.h"

// Reads a file through a mapping of the whole of it. The file may only be replaced, never written, while it is mapped.
class ZMappedFileStream : public ZStream {
public:
    ZMappedFileStream() = default;
    explicit ZMappedFileStream(const ZString& path) { Open(path); }

    // An empty file can't be mapped.
    void Open(const ZString& path);
    void Close();

    const uint8_t* GetData() const { return m_mapping.GetData(); }

    int64_t Read(void* buffer, int64_t count) override { return m_bytes.Read(buffer, count); }
    void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Start) override { m_bytes.Seek(offset, origin); }
    int64_t GetPosition() override { return m_bytes.GetPosition(); }
    int64_t GetSize() override { return m_bytes.GetSize(); }
    bool IsEnd() override { return m_bytes.IsEnd(); }
    bool IsOpen() override { return GetData() != nullptr; }

private:
    platform::MappedFile m_mapping;
    ZMemoryStream m_bytes;
};
