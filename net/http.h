#pragma once
#include "foundation/text/string.h"
#include <chrono>
#include <exception>
#include <functional>
#include <utility>

class ZMemoryStream;
class ZStream;
struct curl_slist;

// The message of the exception that an aborted transfer throws.
inline constexpr const char* AbortedMessage = "Current download has been aborted.";

// Whether the address is "https://...", or "http://..." to this machine.
bool IsSafeUrl(const ZString& url);

// Escapes what a path on the disk may hold and an address may not, such as blanks, as UTF-8. What is escaped already
// stays so.
std::string EscapeUrl(const ZString& url);

// A name on the disk as part of an address, where "?" and "%20" would have a meaning. EscapeUrl does the rest.
ZString EscapeName(const ZString& name);

// The path on the disk that a server finds by such an address.
ZString UnescapeUrl(const ZString& url);

// One transfer over HTTP, for everything that goes over the network. Only https, and http to this machine; a redirect
// never leads from https to http. Open connections are kept for the next request.
//
// Failures are ZExceptions with ZErrorCode::Transfer, and whatever the stream throws that takes the body.
class ZHttpRequest {
public:
    // isAborted is called many times a second, on the thread of the transfer.
    explicit ZHttpRequest(const ZString& url, std::function<bool()> isAborted = {});
    ~ZHttpRequest();
    ZHttpRequest(const ZHttpRequest&) = delete;
    ZHttpRequest& operator=(const ZHttpRequest&) = delete;

    // A header goes along to where the server redirects; "Authorization" and "Cookie" never to another host.
    void AddHeader(const ZString& name, const ZString& value);
    // More redirects than that are a failure.
    void SetRedirectLimit(int count);
    // The request posts a form with these names and values. Names are sent as they are.
    void SetPostForm(const std::vector<std::pair<ZString, ZString>>& fields);
    // The limit for the whole transfer. There is none by default: one that moves arrives, however slow it is.
    void SetTimeLimit(std::chrono::seconds limit);
    // A server that sends nothing for so long is given up, also while it is being connected.
    void SetSilenceLimit(std::chrono::milliseconds limit) { m_silenceLimit = limit; }

    // Replaces the stream's content by the whole body. When the server can't be reached, tries once more.
    // Throws for a body of more than MaxBodySize.
    void Perform(ZMemoryStream& body);
    static constexpr int64_t MaxBodySize = 128 << 20;
    // Writes the body from the offset on to the target, as it arrives.
    void Perform(ZStream& target, int64_t offset);

    // The HTTP status of the last answer, also after a failure; 0 when there was none.
    int GetStatus() const;
    // How much of the body has arrived, from 0 to 1; 0 when the server doesn't tell its size. For isAborted.
    double GetProgress() const;

private:
    static size_t OnData(const char* bytes, size_t size, size_t count, void* request);
    static int OnConnected(void* request, char* address, char* localAddress, int port, int localPort);

    bool IsAborted() const { return m_isAborted && m_isAborted(); }
    // Gives libcurl's code.
    int Run();
    void ThrowFailure(int code);

    std::function<bool()> m_isAborted;
    void* m_transfer;
    void* m_connections;
    curl_slist* m_headers = nullptr;
    std::string m_form;
    std::chrono::milliseconds m_silenceLimit = std::chrono::seconds(30);
    ZStream* m_target = nullptr;
    // How many more bytes the target may take.
    int64_t m_room = 0;
    // The bytes still to be skipped when the server ignores the range and sends the whole file.
    int64_t m_offset = 0;
    bool m_wasEncrypted = false;
    std::exception_ptr m_failure;
    // What libcurl says about a failure beyond the exception's message.
    std::string m_details;
};

// Letters and digits stay, every other character becomes "%" and two hexadecimal digits for each byte: of Latin-1, or
// of UTF-8 when that has not all of the text's characters.
std::string UrlEncode(const ZString& text);
