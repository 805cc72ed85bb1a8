/*
 * Makes HTTP requests with libcurl and prepares the text of URLs and forms for them. A
 * ZHttpRequest borrows a pair of handles from a shared idle list, is set up by its constructor and
 * setters, and then does its work in one of the two Perform methods. Run drives the transfer on
 * the calling thread, while libcurl calls OnConnected to check the peer and OnData to pass on the
 * bytes. Both callbacks park exceptions in m_failure, which ThrowFailure throws once libcurl has
 * returned. The destructor gives the handles back, so later requests can use the open connections.
 */
#include "net/http.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include "net/curl_library.h"
#include "runtime/context.h"
#include "runtime/log.h"
#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <strings.h>
#include <thread>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

struct Handles {
    CURL* transfer;
    // Has the open connections.
    CURLM* connections;
};

// What ended requests have left for the next ones.
struct IdleHandles {
    std::mutex mutex;
    std::vector<Handles> handles;
    // Whether CloseIdle is registered to run at the stop. CloseIdle clears it, so handles given
    // back later register it again.
    bool isClosedAtStop = false;
};

IdleHandles& GetIdle()
{
    static IdleHandles& idle = *new IdleHandles;
    return idle;
}

// Either handle may be null, as after a failed start in TakeHandles; libcurl accepts that.
void Close(const Handles& handles)
{
    Curl().easy_cleanup(handles.transfer);
    Curl().multi_cleanup(handles.connections);
}

void CloseIdle()
{
    std::lock_guard lock(GetIdle().mutex);
    for (const Handles& handles : GetIdle().handles)
        Close(handles);
    GetIdle().handles.clear();
    GetIdle().isClosedAtStop = false;
}

// Takes the pair that was given back last, or makes a new one outside the lock.
Handles TakeHandles()
{
    {
        std::lock_guard lock(GetIdle().mutex);
        auto& idle = GetIdle().handles;
        if (!idle.empty()) {
            const Handles handles = idle.back();
            idle.pop_back();
            return handles;
        }
    }
    const Handles handles = {Curl().easy_init(), Curl().multi_init()};
    if (!handles.transfer || !handles.connections) {
        Close(handles);
        throw ZException("Cannot contact the server. Failed to initialize libcurl", ZErrorCode::Transfer);
    }
    return handles;
}

void GiveBack(const Handles& handles)
{
    std::lock_guard lock(GetIdle().mutex);
    if (!std::exchange(GetIdle().isClosedAtStop, true))
        ZLibraryContext::AtStop(CloseIdle);
    GetIdle().handles.push_back(handles);
}

std::string Escape(char byte)
{
    // Without the cast, a byte above 0x7F could count as negative. Two digits are always written:
    // a tab becomes "%09".
    return '%' + ZString::FromUInt(uint8_t(byte), 16, 2, u'0').ToUtf8();
}

}

// Keeps escapes that are already there, so escaping twice changes nothing more: "a b%20c%zz"
// becomes "a%20b%20c%25zz". A "#" is escaped too, since it would otherwise begin a fragment and
// cut off the path.
std::string EscapeUrl(const ZString& url)
{
    const std::string bytes = url.ToUtf8();
    const auto isDigit = [&](size_t i) { return i < bytes.size() && std::isxdigit(uint8_t(bytes[i])); };
    std::string escaped;
    for (size_t i = 0; i < bytes.size(); ++i) {
        const char c = bytes[i];
        const bool isKept = c == '%' ? isDigit(i + 1) && isDigit(i + 2) : c > ' ' && c < 0x7F && c != '#';
        escaped += isKept ? std::string(1, c) : Escape(c);
    }
    return escaped;
}

// Prepares a plain name for EscapeUrl, which would take "?" for the start of a query and "%20" for
// an escape. "50%20.wav" becomes "50%2520.wav", which unescapes to the name again. In "100%.wav"
// the sign is left for EscapeUrl to handle.
ZString EscapeName(const ZString& name)
{
    const auto isDigit = [&](int32_t i) { return i < name.Length() && name[i] < 0x80 && std::isxdigit(name[i]); };
    ZString escaped;
    for (int32_t i = 0; i < name.Length(); ++i) {
        if (name[i] == '?')
            escaped += "%3F";
        else if (name[i] == '%' && isDigit(i + 1) && isDigit(i + 2))
            escaped += "%25";
        else
            escaped += name[i];
    }
    return escaped;
}

ZString UnescapeUrl(const ZString& url)
{
    const std::string bytes = url.ToUtf8();
    int length = 0;
    // The length comes from libcurl, since the result may contain a zero byte after "%00". The
    // memory is libcurl's and must go back through its own free.
    const std::unique_ptr<char, decltype(&curl_free)> path(
        Curl().easy_unescape(nullptr, bytes.c_str(), int(bytes.size()), &length), Curl().free);
    return path ? ZString::FromUtf8({path.get(), size_t(length)}) : url;
}

bool IsSafeUrl(const ZString& url)
{
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(Curl().url(), Curl().url_cleanup);
    // Parses the same escaped text that the constructor gives to the transfer, so the host checked
    // here is the host requested. Text without a scheme fails to parse.
    if (Curl().url_set(parts.get(), CURLUPART_URL, EscapeUrl(url).c_str(), 0))
        return false;
    const auto get = [&](CURLUPart part) {
        // Stays null when the URL lacks the part, which then reads as empty.
        char* text = nullptr;
        Curl().url_get(parts.get(), part, &text, 0);
        std::string result = text ? text : "";
        Curl().free(text);
        return result;
    };
    const std::string scheme = get(CURLUPART_SCHEME);
    const std::string host = get(CURLUPART_HOST);
    // A name that only looks like such an address fails once it is connected.
    return !host.empty()
        && (scheme == "https" || (scheme == "http" && (host == "localhost" || host.starts_with("127."))));
}

ZHttpRequest::ZHttpRequest(const ZString& url, std::function<bool()> isAborted)
    : m_isAborted(std::move(isAborted))
    , m_details(CURL_ERROR_SIZE, '\0')
{
    // Checked before handles are taken: no destructor runs after a constructor has thrown, so
    // nothing would give them back.
    if (!IsSafeUrl(url))
        throw ZException(
            "Cannot contact the server. The address \"" + url + "\" is not a secure one.", ZErrorCode::Transfer);
    const Handles handles = TakeHandles();
    m_transfer = handles.transfer;
    m_connections = handles.connections;

    // easy_setopt is variadic and converts nothing, so numbers must be passed as long or
    // curl_off_t. libcurl copies most strings, but not the error buffer or the form's fields,
    // which have to outlive the transfer.
    const auto set = [&](CURLoption option, auto value) { Curl().easy_setopt(m_transfer, option, value); };
    set(CURLOPT_URL, EscapeUrl(url).c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    set(CURLOPT_PREREQFUNCTION, OnConnected);
    set(CURLOPT_PREREQDATA, this);
    // This machine is reached directly.
    if (url.FindNoCase(u"http:") == 0)
        set(CURLOPT_PROXY, "");
    // HTTP/2 only where encryption tells that the server has it: no offers to upgrade.
    set(CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_2TLS));
    set(CURLOPT_SSL_VERIFYPEER, 1L);
    set(CURLOPT_SSL_VERIFYHOST, 2L);
    // In addition to the certificates that the system trusts.
    if (const char* certificates = std::getenv("ZHARBORKEEP_CERTIFICATES"); certificates && *certificates)
        set(CURLOPT_CAINFO, certificates);

    set(CURLOPT_USERAGENT, "Corvinta plugin manager.");
    AddHeader("Accept", "*/*");
    AddHeader("Accept-Language", "en-US,en;q=0.9");
    set(CURLOPT_CONNECTTIMEOUT, 30L);
    set(CURLOPT_FAILONERROR, 1L);
    set(CURLOPT_FOLLOWLOCATION, 1L);
    SetRedirectLimit(5);
    set(CURLOPT_AUTOREFERER, 1L);
    set(CURLOPT_IPRESOLVE, long(CURL_IPRESOLVE_V4));
    set(CURLOPT_DNS_CACHE_TIMEOUT, 0L);
    set(CURLOPT_TCP_KEEPALIVE, 1L);
    set(CURLOPT_TCP_KEEPIDLE, 60L);
    set(CURLOPT_TCP_KEEPINTVL, 30L);
    // No signals, and no waiting for a name server when the request ends early.
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L);

    set(CURLOPT_ERRORBUFFER, m_details.data());
    set(CURLOPT_WRITEFUNCTION, OnData);
    set(CURLOPT_WRITEDATA, this);
}

ZHttpRequest::~ZHttpRequest()
{
    // The connections stay.
    Curl().easy_reset(m_transfer);
    // The handle points to this list without owning it, so the list is freed only after the reset
    // has dropped the pointer.
    Curl().slist_free_all(m_headers);
    GiveBack({m_transfer, m_connections});
}

void ZHttpRequest::AddHeader(const ZString& name, const ZString& value)
{
    const std::string line = (name + ": " + value).ToUtf8();
    // A line break in a value would begin another header.
    if (line.find_first_of("\r\n") != line.npos)
        throw ZException("A header of a request has only one line.", ZErrorCode::Transfer);
    m_headers = Curl().slist_append(m_headers, line.c_str());
    Curl().easy_setopt(m_transfer, CURLOPT_HTTPHEADER, m_headers);
}

void ZHttpRequest::SetRedirectLimit(int count)
{
    Curl().easy_setopt(m_transfer, CURLOPT_MAXREDIRS, long(count));
}

// Makes the request a POST: a = "x y" and b = "1" give "a=x%20y&b=1". Names are not encoded, so
// they must be plain. libcurl reads m_form in place during the transfer; a second call replaces
// all fields.
void ZHttpRequest::SetPostForm(const std::vector<std::pair<ZString, ZString>>& fields)
{
    m_form.clear();
    for (const auto& [name, value] : fields) {
        if (!m_form.empty())
            m_form += '&';
        m_form += name.ToUtf8() + '=' + UrlEncode(value);
    }
    Curl().easy_setopt(m_transfer, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(m_form.size()));
    Curl().easy_setopt(m_transfer, CURLOPT_POSTFIELDS, m_form.c_str());
}

// Limits one whole run, however well it advances; m_silenceLimit is for runs in which nothing
// moves. The Perform for small bodies may run twice, each time with the full limit.
void ZHttpRequest::SetTimeLimit(std::chrono::seconds limit)
{
    Curl().easy_setopt(m_transfer, CURLOPT_TIMEOUT, long(limit.count()));
}

void ZHttpRequest::Perform(ZMemoryStream& body)
{
    m_target = &body;
    // An empty text offers every compression libcurl knows. OnData then gets unpacked bytes, so
    // MaxBodySize limits the unpacked size.
    Curl().easy_setopt(m_transfer, CURLOPT_ACCEPT_ENCODING, "");
    const auto run = [&] {
        // A second run must not add to what the first one left behind.
        body.SetSize(0);
        m_room = MaxBodySize;
        return Run();
    };
    int code = run();
    // A form that may have arrived isn't sent again.
    if (code == CURLE_COULDNT_RESOLVE_HOST || code == CURLE_COULDNT_CONNECT
        || (code == CURLE_OPERATION_TIMEDOUT && m_form.empty())) {
        // Waits about a second in short steps, so an abort is noticed soon. After an abort, Run
        // ends before it transfers anything and reports it.
        for (int i = 0; i < 10 && !IsAborted(); ++i)
            std::this_thread::sleep_for(100ms);
        code = run();
    }
    ThrowFailure(code);
    body.Seek(0);
}

// Writes from the target's current position on, so the caller must have placed it at the offset.
// An offset of 1000 asks for "1000-", and OnData copes with a server that sends the whole file
// anyway. There is no second attempt here.
void ZHttpRequest::Perform(ZStream& target, int64_t offset)
{
    m_target = &target;
    m_offset = offset;
    m_room = INT64_MAX;
    // Ranges count the bytes of the file, so it must come as it is.
    Curl().easy_setopt(m_transfer, CURLOPT_ACCEPT_ENCODING, nullptr);
    Curl().easy_setopt(m_transfer, CURLOPT_RANGE, (std::to_string(offset) + '-').c_str());
    Curl().easy_setopt(m_transfer, CURLOPT_BUFFERSIZE, 131072L);
    ThrowFailure(Run());
}

// Zero until a response has arrived; after redirects, the status of the latest response.
int ZHttpRequest::GetStatus() const
{
    long status = 0;
    Curl().easy_getinfo(m_transfer, CURLINFO_RESPONSE_CODE, &status);
    return int(status);
}

// An unknown size comes as -1 and gives 0. With a resumed download, both numbers cover only the
// part that the server sends now.
double ZHttpRequest::GetProgress() const
{
    curl_off_t received = 0, size = 0;
    Curl().easy_getinfo(m_transfer, CURLINFO_SIZE_DOWNLOAD_T, &received);
    Curl().easy_getinfo(m_transfer, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &size);
    return size > 0 ? double(received) / double(size) : 0;
}

int ZHttpRequest::Run()
{
    const auto countBytes = [this] {
        curl_off_t sent = 0;
        curl_off_t received = 0;
        Curl().easy_getinfo(m_transfer, CURLINFO_SIZE_UPLOAD_T, &sent);
        Curl().easy_getinfo(m_transfer, CURLINFO_SIZE_DOWNLOAD_T, &received);
        return sent + received;
    };
    m_wasEncrypted = false;
    Curl().multi_add_handle(m_connections, m_transfer);
    // Stands when the loop ends because of IsAborted.
    CURLcode code = CURLE_ABORTED_BY_CALLBACK;
    int64_t bytes = 0;
    auto lastChange = Clock::now();
    while (!IsAborted()) {
        int running = 0;
        Curl().multi_perform(m_connections, &running);
        int left = 0;
        if (const CURLMsg* message = Curl().multi_info_read(m_connections, &left)) {
            // Copied at once, since the message is no longer valid after the handle is removed.
            code = message->data.result;
            break;
        }
        // Bytes in either direction count as a sign of life, so a long upload isn't taken for
        // silence.
        if (const int64_t now = countBytes(); now != bytes) {
            bytes = now;
            lastChange = Clock::now();
        } else if (Clock::now() - lastChange > m_silenceLimit) {
            code = CURLE_OPERATION_TIMEDOUT;
            break;
        }
        // Returns early when there is traffic; the 100 ms bound how long an abort can go
        // unnoticed.
        Curl().multi_poll(m_connections, nullptr, 0, 100, nullptr);
    }
    // Needed however the loop ended: the handle can be added again, or given back, only when it is
    // detached.
    Curl().multi_remove_handle(m_connections, m_transfer);
    return code;
}

void ZHttpRequest::ThrowFailure(int code)
{
    // Goes first, because libcurl knows only that a callback failed. A refusal by OnConnected
    // would otherwise be reported as an abort by the user.
    if (m_failure)
        std::rethrow_exception(std::exchange(m_failure, nullptr));
    if (code == CURLE_ABORTED_BY_CALLBACK)
        throw ZException(AbortedMessage, ZErrorCode::Transfer);
    if (code != CURLE_OK) {
        if (m_details.front())
            WriteToLog("  " + ZString::FromUtf8(m_details.c_str()));
        throw ZException(Curl().easy_strerror(CURLcode(code)), ZErrorCode::Transfer);
    }
    // CURLOPT_FAILONERROR covers 400 and above; this catches the rest, such as 304.
    if (GetStatus() < 200 || GetStatus() > 299)
        throw ZException("Cannot download the file. ", ZErrorCode::Transfer);
}

size_t ZHttpRequest::OnData(const char* bytes, size_t size, size_t count, void* request)
{
    ZHttpRequest& self = *static_cast<ZHttpRequest*>(request);
    int64_t left = int64_t(size * count);
    // Status 206 means that the server starts at the offset. With any other status the bytes
    // before it are dropped: for an offset of 1000 and blocks of 600, the first block is skipped
    // whole, and the second loses 400 and writes 200.
    if (self.m_offset) {
        const int status = self.GetStatus();
        const int64_t skipped = status == 206 ? 0 : std::min(left, self.m_offset);
        self.m_offset = status == 206 ? 0 : self.m_offset - skipped;
        bytes += skipped;
        left -= skipped;
    }
    try {
        if ((self.m_room -= left) < 0)
            throw ZException("The server sends more than such a file can hold.", ZErrorCode::Transfer);
        self.m_target->Write(bytes, left);
        // Skipped bytes count as handled, since any other number makes libcurl end the transfer.
        return size * count;
    } catch (...) {
        // An exception must not pass through libcurl's C code, so it waits here for ThrowFailure.
        self.m_failure = std::current_exception();
        return 0;
    }
}

// Before each request, also of a redirect.
int ZHttpRequest::OnConnected(void* request, char* address, char*, int, int)
{
    // IsSafeUrl sees only the first URL as text, while this sees the numeric address actually
    // reached. Plain HTTP is accepted only on 127.x, and not once the same run has used
    // encryption, so a redirect can't lead from https down to http.
    ZHttpRequest& self = *static_cast<ZHttpRequest*>(request);
    const char* scheme = nullptr;
    Curl().easy_getinfo(self.m_transfer, CURLINFO_SCHEME, &scheme);
    if (scheme && strcasecmp(scheme, "https") == 0) {
        self.m_wasEncrypted = true;
        return CURL_PREREQFUNC_OK;
    }
    if (!self.m_wasEncrypted && std::string_view(address).starts_with("127."))
        return CURL_PREREQFUNC_OK;
    self.m_failure = std::make_exception_ptr(
        ZException("The server leads to an address that is not a secure one.", ZErrorCode::Transfer));
    return CURL_PREREQFUNC_ABORT;
}

// Encodes everything but ASCII letters and digits, a space as "%20". Text that fits Latin-1 is
// sent as one byte per character, other text as UTF-8: "é" alone is the byte 0xE9, but next to a
// character above 0xFF it becomes 0xC3 0xA9.
std::string UrlEncode(const ZString& text)
{
    const bool isLatin1 = std::all_of(text.begin(), text.end(), [](char16_t c) { return c <= 0xFF; });
    const std::string bytes = isLatin1 ? std::string(text.begin(), text.end()) : text.ToUtf8();
    std::string encoded;
    for (const char c : bytes) {
        const bool isKept = (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
        encoded += isKept ? std::string(1, c) : Escape(c);
    }
    return encoded;
}
