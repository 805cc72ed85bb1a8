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
    SocketStartup = 512,
    Transfer = 513,
    Drawing = 768,
};

// The one exception type of the application. The message is complete and is shown to the user as it stands.
class ZException {
public:
    explicit ZException(ZString message, ZErrorCode code = ZErrorCode::General)
        : m_message(std::move(message))
        , m_code(code)
    {
    }
    virtual ~ZException() = default;

    const ZString& GetMessage() const { return m_message; }
    ZErrorCode GetCode() const { return m_code; }

private:
    ZString m_message;
    ZErrorCode m_code;
};

// Receives what a boundary caught that is no ZException. Does nothing until a function is set.
void TraceSystemException(const ZString& text);
void SetSystemExceptionTrace(void (*trace)(const ZString& text));

// A boundary, where the framework calls outward into handlers, threads and painting: a ZException is dropped, anything
// else is traced under the label. Gives whether the body ended normally.
template <class Body> bool Guard(const char* label, Body&& body)
{
    try {
        body();
        return true;
    } catch (const ZException&) {
    } catch (...) {
        TraceSystemException(ZString("SYSTEM EXCEPTION! ") + label);
    }
    return false;
}
