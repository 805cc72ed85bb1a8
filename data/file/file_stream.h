#pragma once
#include "data/stream/stream.h"
#include "platform/file.h"
#include <memory>

// Read; Edit reads and writes a file that exists; Create begins a new, empty file that can also be read. Its
// predecessor goes at once: a file that must survive a failure is written through a ZAtomicFileStream.
using ZFileMode = platform::File::Mode;

// A file on disk, buffered. Its failures name the file and the system's reason.
class ZFileStream : public ZStream {
public:
    ZFileStream() = default;
    explicit ZFileStream(const ZString& path, ZFileMode mode = ZFileMode::Read) { Open(path, mode); }
    // Closes silently: a writer calls Close() itself to learn whether everything arrived.
    ~ZFileStream() override;

    // Closes the previous file first. An empty path means the previous one.
    void Open(const ZString& path, ZFileMode mode = ZFileMode::Read);
    // Goes on at the end of the file, or begins a new one.
    void OpenForAppend(const ZString& path);
    // Throws when buffered bytes could not be written; the file is closed all the same.
    void Close();
    const ZString& GetPath() const { return m_path; }
    // Whether another user owns the file that is open, whatever has taken its place meanwhile.
    bool BelongsToOthers() const { return m_file.BelongsToOthers(); }
    void KeepToOwner() { m_file.KeepToOwner(); }

    void Write(const void* bytes, int64_t count) override;
    int64_t Read(void* buffer, int64_t count) override;
    // As Read, but from that position, and neither uses nor changes the stream's own. Any thread, while nobody writes.
    int64_t ReadAt(int64_t position, void* buffer, int64_t count);
    // As Write, but to that position, and neither uses nor changes the stream's own, nor its buffer.
    void WriteAt(int64_t position, const void* bytes, int64_t count);
    void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Start) override;
    int64_t GetPosition() override;
    int64_t GetSize() override;
    // Compares with the size that the file had when it was opened.
    bool IsEnd() override;
    void Flush() override;
    void Truncate() override;
    bool IsOpen() override { return m_file.IsOpen(); }
    // Copies the whole source into this new file, by the quickest method that the system has.
    void CopyFrom(ZFileStream& source);

protected:
    // Gives the system's error number, or 0.
    int WriteBuffer();
    [[noreturn]] void ThrowReadError(int error) const;
    [[noreturn]] void ThrowWriteError(int error) const;
    void EnsureOpen() const;

    platform::File m_file;
    ZString m_path;

private:
    static constexpr int64_t BufferSize = 65536;

    int64_t m_sizeAtOpen = 0;
    // Holds m_bufferFill bytes of the file from m_bufferStart on: read ahead, or not yet written when m_isDirty.
    std::unique_ptr<char[]> m_buffer;
    int64_t m_bufferStart = 0;
    int64_t m_bufferFill = 0;
    int64_t m_position = 0;
    bool m_isDirty = false;
};
