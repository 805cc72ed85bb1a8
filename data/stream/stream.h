#pragma once
#include "foundation/text/exception.h"
#include <limits>

enum class ZSeekOrigin { Start, Current, End };

// Bytes to read or write: a file, memory, or a layer over another stream. A kind overrides what it can do; the rest
// throws (ZErrorCode::NotImplemented). A stream belongs to one thread at a time.
//
// A layer keeps a plain reference to the stream below it: destroy the layer first.
class ZStream {
public:
    ZStream() = default;
    virtual ~ZStream() = default;
    ZStream(const ZStream&) = delete;
    ZStream& operator=(const ZStream&) = delete;

    // Writes all of it or throws.
    virtual void Write(const void* bytes, int64_t count);
    // Gives the number of bytes read: fewer than count only at the end, 0 when nothing is left.
    virtual int64_t Read(void* buffer, int64_t count);
    // A memory stream clamps the position to 0..size. Streams without random access can only skip forward.
    virtual void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Start);
    virtual int64_t GetPosition();
    virtual int64_t GetSize();
    virtual bool IsEnd();
    virtual void Flush();
    // Cuts the stream at the current position.
    virtual void Truncate();
    virtual bool IsOpen() { return true; }
    // The stream that this layer stands on.
    virtual ZStream& GetSubStream();

    // Throws ThrowReadError's exception when fewer bytes are left.
    void ReadExactly(void* buffer, int64_t count);

    // As ZCodec::ReadLine. Each byte becomes one character unless the text is UTF-8.
    bool ReadLineUtf8(ZString& line, bool isUtf8 = false);
    // Throws at the end of the stream.
    ZString ReadLineText(bool isUtf8 = false);
    // What is left, each byte as one character: zero bytes become line feeds, other control characters but tabs go.
    ZString ReadAllText();

    // As UTF-8.
    void WriteText(const ZString& text);
    // Ends the line with CR LF, or with LF alone.
    virtual void WriteLine(const ZString& text, bool lfOnly = false);

    // What is left as pairs of upper-case digits, and back. An odd last digit is ignored, any other character throws.
    ZString ToHexText();
    int64_t WriteHexText(const ZString& digits);

    // What is left as Base64 in the application's own alphabet, which ends in "+-"; with a "$" in front if asked for.
    ZString ToBase64Text(bool dollarPrefix = false);
    // Writes what such a text holds and gives the number of bytes. Decoding stops at the first foreign character. With
    // hexAllowed only a text that begins with "$" is Base64, any other is pairs of hexadecimal digits.
    int64_t WriteDecodedText(const ZString& text, bool hexAllowed);

    // Copies up to count bytes from here to the target's position and gives their number.
    int64_t CopyTo(ZStream& target, int64_t count = std::numeric_limits<int64_t>::max());
    // Compares what is left of both and rewinds them. 0: the same bytes; otherwise as the first difference. Of two
    // streams of different length the shorter one is less.
    int32_t Compare(ZStream& other);
};

// For a record that could not be read whole.
[[noreturn]] void ThrowReadError();
