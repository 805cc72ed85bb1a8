#include "data/file/file_stream.h"
#include "data/file/file_support.h"
#include <algorithm>
#include <cerrno>

ZFileStream::~ZFileStream()
{
    WriteBuffer();
}

void ZFileStream::Open(const ZString& path, ZFileMode mode)
{
    Close();
    if (!path.IsEmpty())
        m_path = path;
    if (m_path.IsEmpty())
        throw ZException("Empty filename cannot be created. This is an internal error.");
    if (int error = m_file.Open(ToSystemPath(m_path), mode)) {
        const char* pattern = mode == ZFileMode::Create
            ? "File \"{0}\" could not be created. Make sure there is no write-protected file already existing.\nError: "
              "\"{1}\"."
            : "File \"{0}\" could not be opened. Make sure that it exists.\nError: \"{1}\".";
        throw ZException(ZFormat(pattern, m_path, file_support::DescribeError(error, {m_path})),
            file_support::GetErrorCode(error, ZErrorCode::CannotOpen));
    }
    m_sizeAtOpen = GetSize();
}

void ZFileStream::OpenForAppend(const ZString& path)
{
    // Only a missing file may be begun anew: one that can't be opened right now still holds what was written before.
    platform::FileStatus status;
    const bool exists = platform::GetStatus(ToSystemPath(path.IsEmpty() ? m_path : path), status) == 0;
    Open(path, exists ? ZFileMode::Edit : ZFileMode::Create);
    Seek(0, ZSeekOrigin::End);
}

void ZFileStream::Close()
{
    const int writeError = WriteBuffer();
    const int closeError = m_file.Close();
    m_position = m_bufferFill = 0;
    m_isDirty = false;
    if (writeError || closeError)
        ThrowWriteError(writeError ? writeError : closeError);
}

void ZFileStream::Write(const void* bytes, int64_t count)
{
    EnsureOpen();
    if (count <= 0)
        return;
    const bool continuesBuffer = m_isDirty && m_position == m_bufferStart + m_bufferFill;
    if (!continuesBuffer || m_bufferFill + count > BufferSize) {
        if (int error = WriteBuffer())
            ThrowWriteError(error);
        m_bufferStart = m_position;
        m_bufferFill = 0;
    }
    if (count >= BufferSize) {
        if (int error = m_file.Write(m_position, bytes, count))
            ThrowWriteError(error);
    } else {
        if (!m_buffer)
            m_buffer = std::make_unique_for_overwrite<char[]>(BufferSize);
        std::memcpy(m_buffer.get() + m_bufferFill, bytes, size_t(count));
        m_bufferFill += count;
        m_isDirty = true;
    }
    m_position += count;
}

int64_t ZFileStream::Read(void* buffer, int64_t count)
{
    EnsureOpen();
    if (m_isDirty)
        Flush();
    char* target = static_cast<char*>(buffer);
    int64_t total = 0;
    while (total < count) {
        const int64_t offset = m_position - m_bufferStart;
        int64_t delivered;
        if (offset >= 0 && offset < m_bufferFill) {
            delivered = std::min(m_bufferFill - offset, count - total);
            std::memcpy(target + total, m_buffer.get() + offset, size_t(delivered));
        } else if (count - total >= BufferSize) {
            delivered = ReadAt(m_position, target + total, count - total);
        } else {
            if (!m_buffer)
                m_buffer = std::make_unique_for_overwrite<char[]>(BufferSize);
            m_bufferStart = m_position;
            m_bufferFill = 0;
            m_bufferFill = delivered = ReadAt(m_position, m_buffer.get(), BufferSize);
            if (delivered)
                continue;
        }
        if (!delivered)
            break;
        total += delivered;
        m_position += delivered;
    }
    return total;
}

int64_t ZFileStream::ReadAt(int64_t position, void* buffer, int64_t count)
{
    int64_t delivered;
    if (const int error = m_file.Read(position, buffer, count, delivered))
        ThrowReadError(error);
    return delivered;
}

void ZFileStream::WriteAt(int64_t position, const void* bytes, int64_t count)
{
    if (const int error = m_file.Write(position, bytes, count))
        ThrowWriteError(error);
}

void ZFileStream::Seek(int64_t offset, ZSeekOrigin origin)
{
    EnsureOpen();
    const int64_t start = origin == ZSeekOrigin::Start ? 0 : origin == ZSeekOrigin::Current ? m_position : GetSize();
    if (offset < -start || offset > INT64_MAX - start)
        throw ZException(ZFormat("Error performing seek \"{0}\", error \"{1}\".", m_path, platform::ErrorText(EINVAL)),
            ZErrorCode::CorruptContent);
    m_position = start + offset;
}

int64_t ZFileStream::GetPosition()
{
    EnsureOpen();
    return m_position;
}

int64_t ZFileStream::GetSize()
{
    EnsureOpen();
    int64_t size = 0;
    m_file.GetSize(size);
    return m_isDirty ? std::max(size, m_bufferStart + m_bufferFill) : size;
}

bool ZFileStream::IsEnd()
{
    EnsureOpen();
    return m_position >= m_sizeAtOpen;
}

void ZFileStream::Flush()
{
    EnsureOpen();
    if (int error = WriteBuffer())
        ThrowWriteError(error);
}

void ZFileStream::Truncate()
{
    Flush();
    m_bufferFill = 0;
    if (int error = m_file.SetSize(m_position))
        ThrowWriteError(error);
}

void ZFileStream::CopyFrom(ZFileStream& source)
{
    Flush();
    source.Flush();
    m_bufferFill = 0;
    if (int error = m_file.CopyFrom(source.m_file))
        ThrowWriteError(error);
    m_position = GetSize();
}

int ZFileStream::WriteBuffer()
{
    if (!m_isDirty)
        return 0;
    const int error = m_file.Write(m_bufferStart, m_buffer.get(), m_bufferFill);
    // After a failure the bytes stay, for the next attempt to fail as well.
    m_isDirty = error != 0;
    return error;
}

void ZFileStream::ThrowReadError(int error) const
{
    throw ZException(ZFormat("Error reading from file \"{0}\", error \"{1}\".", m_path, platform::ErrorText(error)),
        ZErrorCode::CorruptContent);
}

void ZFileStream::ThrowWriteError(int error) const
{
    throw ZException(
        ZFormat("Error writing to file \"{0}\", error \"{1}\".", m_path, file_support::DescribeError(error, {m_path})),
        file_support::GetErrorCode(error, ZErrorCode::CorruptContent));
}

void ZFileStream::EnsureOpen() const
{
    if (!m_file.IsOpen())
        throw ZException("File stream is not initialized.", ZErrorCode::NotOpen);
}
