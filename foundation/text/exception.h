#pragma once
#include "foundation/text/string.h"

// Sorts failures into the few families that callers tell apart.
enum class ZErrorCode : int32_t {
    General = 0,
    NotImplemented = 1,
    InvalidSeekOrigin = 2,
    CorruptContent = 256,
    CannotOpen = 257,
    NotOpen = 258,
    // Nothing more can be written there: trying again gives the same until somebody has made room.
    NoRoom = 259,
    // The message says what somebody has to do first, such as mount a drive, or choose a folder without another user's
    // file.
    Refused = 260,
    SocketStartup = 512,
    Transfer = 513,
    Drawing = 768,
};

// The one exception type of the application. The message is complete and is shown to the user as it stands.
class ZException {
public:
    explicit ZException(ZString message, ZErrorCode code = ZErrorCode::General, ZString context = {})
        : m_context(std::move(context))
        , m_message(std::move(message))
        , m_code(code)
    {
    }
    virtual ~ZException() = default;

    const ZString& GetMessage() const { return m_message; }
    ZErrorCode GetCode() const { return m_code; }
    // Where it happened, for whoever catches it; users don't see it.
    const ZString& GetContext() const { return m_context; }

private:
    ZString m_context;
    ZString m_message;
    ZErrorCode m_code;
};

// Receives a text for each other exception that Guard catches. Does nothing until a function is set.
void TraceSystemException(const ZString& text);
void SetSystemExceptionTrace(void (*trace)(const ZString& text));

// Receives each ZException that Guard drops. Does nothing until a function is set; tests set one.
void TraceDroppedException(const char* label, const ZException& exception);
void SetDroppedExceptionTrace(void (*trace)(const char* label, const ZException& exception));

// A boundary, where the framework calls outward into handlers, threads and painting: nothing that is thrown gets past
// it, and users see nothing of it. Tests fail on it. Gives whether the body ended normally.
template <class Body> bool Guard(const char* label, Body&& body)
{
    try {
        body();
        return true;
    } catch (const ZException& exception) {
        TraceDroppedException(label, exception);
    } catch (...) {
        TraceSystemException(ZString("SYSTEM EXCEPTION! ") + label);
    }
    return false;
}

// For work that is allowed to fail, such as reading a cache: as Guard, but a ZException isn't traced.
template <class Body> bool Attempt(const char* label, Body&& body)
{
    bool succeeded = false;
    Guard(label, [&] {
        try {
            body();
            succeeded = true;
        } catch (const ZException&) {
        }
    });
    return succeeded;
}
