/*
 * Answers HTTP/1.1 requests on the loopback address, plain or over TLS, with one accepting thread
 * and one more thread for each connection. A connection reads a request, records it, picks at most
 * one fault for it, and answers from the preset map or from a file below the folder. The server's
 * mutex guards the requests, faults and presets, which the test's own thread reaches too. The list
 * of connections has no lock: only the accepting thread changes it until the destructor has joined
 * that thread.
 */
#include "tools/testserver/test_server.h"
#include "platform/file.h"
#include "platform/system.h"
#include <algorithm>
#include <arpa/inet.h>
#include <cctype>
#include <chrono>
#include <cstdio>
#include <netinet/tcp.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <stdexcept>
#include <strings.h>
#include <sys/socket.h>
#include <unistd.h>
#include <utility>

// --- https ---

struct TestServer::Encryption {
    // Makes a new key and a certificate signed with that same key. Only the certificate goes to
    // the file; the key stays in this process.
    explicit Encryption(const std::string& certificatePath)
    {
        EVP_PKEY* key = EVP_EC_gen("P-256");
        X509* certificate = X509_new();
        X509_set_version(certificate, 2);
        ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1);
        X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
        X509_gmtime_adj(X509_getm_notAfter(certificate), 24 * 3600);
        X509_set_pubkey(certificate, key);
        X509_NAME* name = X509_get_subject_name(certificate);
        X509_NAME_add_entry_by_txt(
            name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("localhost"), -1, -1, 0);
        X509_set_issuer_name(certificate, name);
        // Clients compare the host with these names rather than with CN, and the IP address that
        // GetAddress gives needs an IP entry.
        X509_EXTENSION* extension
            = X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "IP:127.0.0.1,DNS:localhost");
        X509_add_ext(certificate, extension, -1);
        X509_EXTENSION_free(extension);
        X509_sign(certificate, key, EVP_sha256());

        context = SSL_CTX_new(TLS_server_method());
        SSL_CTX_use_certificate(context, certificate);
        SSL_CTX_use_PrivateKey(context, key);
        std::FILE* file = std::fopen(certificatePath.c_str(), "w");
        if (!file)
            throw std::runtime_error("can't write " + certificatePath);
        PEM_write_X509(file, certificate);
        std::fclose(file);
        X509_free(certificate);
        EVP_PKEY_free(key);
    }
    ~Encryption() { SSL_CTX_free(context); }

    SSL_CTX* context;
};

// --- One connection ---

class TestServer::Connection {
public:
    Connection(TestServer& server, int socket)
        : m_server(server)
        , m_socket(socket)
        , m_thread([this] {
            Serve();
            // Lets the client see the end at once but leaves the descriptor open, since the
            // destructor still uses its number. The flag is set last, so that whoever sees it
            // joins a thread with nothing left to do.
            shutdown(m_socket, SHUT_RDWR);
            m_hasEnded = true;
        })
    {
    }
    ~Connection()
    {
        // Wakes the thread if it waits for the client, so that the join can return. The close must
        // follow the join, or the thread could use a number that already belongs to another file.
        shutdown(m_socket, SHUT_RDWR);
        m_thread.join();
        close(m_socket);
    }

    bool HasEnded() const { return m_hasEnded; }

private:
    void Serve()
    {
        if (m_server.m_encryption) {
            m_ssl.reset(SSL_new(m_server.m_encryption->context));
            SSL_set_fd(m_ssl.get(), m_socket);
            if (SSL_accept(m_ssl.get()) != 1)
                return;
        }
        Request request;
        while (ReadRequest(request)) {
            if (m_server.m_options.log) {
                std::printf("%s %s %s\n", request.method.c_str(), request.path.c_str(), request.range.c_str());
                std::fflush(stdout);
            }
            Fault fault;
            {
                // Covers only the record and the choice. The fault is copied out, so that Answer
                // runs without the lock: a slow answer holds up no other connection, and
                // ClearFaults doesn't change an answer under way.
                std::lock_guard lock(m_server.m_mutex);
                m_server.m_requests.push_back(request);
                for (Fault& candidate : m_server.m_faults) {
                    // Used-up faults stay in the list and are passed over. Two faults for one path
                    // with a count of 1 each thus hit the first and the second request in turn.
                    if (candidate.count > 0 && request.path.ends_with(candidate.path)) {
                        --candidate.count;
                        fault = candidate;
                        break;
                    }
                }
            }
            if (!Answer(request, fault))
                return;
        }
    }

    bool Receive()
    {
        char buffer[16384];
        const auto count
            = m_ssl ? SSL_read(m_ssl.get(), buffer, sizeof buffer) : recv(m_socket, buffer, sizeof buffer, 0);
        if (count > 0)
            m_received.append(buffer, size_t(count));
        return count > 0;
    }

    bool Send(const char* bytes, int64_t count)
    {
        while (count > 0) {
            // SSL_write takes an int, hence the limit of 1 MiB. Either call may send less than
            // asked, so the loop goes on from there.
            const int64_t sent = m_ssl ? SSL_write(m_ssl.get(), bytes, int(std::min<int64_t>(count, 1 << 20)))
                                       : send(m_socket, bytes, size_t(count), 0);
            if (sent <= 0)
                return false;
            bytes += sent;
            count -= sent;
        }
        return true;
    }

    // Takes one request off the front of m_received and leaves what follows, which may be the
    // start of the next one. False also when the head has fewer than two spaces.
    bool ReadRequest(Request& request)
    {
        size_t end;
        while ((end = m_received.find("\r\n\r\n")) == std::string::npos)
            if (!Receive())
                return false;
        const std::string head = m_received.substr(0, end + 2);
        m_received.erase(0, end + 4);

        const size_t first = head.find(' ');
        const size_t second = head.find(' ', first + 1);
        if (second == std::string::npos)
            return false;
        request = {.method = head.substr(0, first), .path = Unescape(head.substr(first + 1, second - first - 1))};
        request.range = FindHeader(head, "Range:");
        request.head = head;
        const size_t length = size_t(std::atoll(FindHeader(head, "Content-Length:").c_str()));
        while (m_received.size() < length)
            if (!Receive())
                return false;
        request.body = m_received.substr(0, length);
        m_received.erase(0, length);
        return true;
    }

    // The name includes its colon and matches in any case. The head must end in a line break,
    // which ReadRequest keeps for this: the last find + 1 is then the size and ends the loop,
    // whereas npos + 1 would wrap to 0 and start over.
    static std::string FindHeader(const std::string& head, const std::string& name)
    {
        for (size_t line = head.find('\n') + 1; line < head.size(); line = head.find('\n', line) + 1) {
            if (strncasecmp(head.c_str() + line, name.c_str(), name.size()) != 0)
                continue;
            const size_t start = head.find_first_not_of(' ', line + name.size());
            return head.substr(start, head.find('\r', start) - start);
        }
        return {};
    }

    // Cuts off the query and decodes escapes: "/a%20b?x=1" gives "/a b". The "?" is looked for
    // before decoding, so an escaped one stays in the path.
    static std::string Unescape(const std::string& path)
    {
        std::string result;
        for (size_t i = 0; i < path.size() && path[i] != '?'; ++i) {
            if (path[i] == '%' && i + 2 < path.size() && std::isxdigit(uint8_t(path[i + 1]))) {
                result += char(std::stoi(path.substr(i + 1, 2), nullptr, 16));
                i += 2;
            } else {
                result += path[i];
            }
        }
        return result;
    }

    bool SendHead(const std::string& status, int64_t length, const std::string& headers = {})
    {
        const std::string head
            = "HTTP/1.1 " + status + "\r\nContent-Length: " + std::to_string(length) + "\r\n" + headers + "\r\n";
        return Send(head.data(), int64_t(head.size()));
    }

    // False ends the connection.
    bool Answer(const Request& request, const Fault& fault)
    {
        // Runs without the mutex, so it may call methods such as AddFault. It comes first so that
        // it combines with the other faults, and so that the answer sees the files as it leaves
        // them.
        if (fault.meanwhile)
            fault.meanwhile();
        if (!fault.redirect.empty())
            return SendHead("302 Found", 0, "Location: " + fault.redirect + "\r\n");
        if (fault.status)
            return SendHead(std::to_string(fault.status) + " Fault", 0);
        if (fault.isEmpty)
            return SendHead("200 OK", 0);
        if (fault.isEndless) {
            const std::string zeros(1 << 17, '\0');
            // Promises 2^60 bytes and stops when Send fails, because the client has left or the
            // destructor has shut the socket down.
            for (bool goesOn = SendHead("200 OK", int64_t(1) << 60); goesOn;)
                goesOn = Send(zeros.data(), int64_t(zeros.size()));
            return false;
        }

        if (request.method == "POST" && request.path.ends_with("/zonlinepresetexchangev11.php"))
            return AnswerExchange(request.body);

        platform::File file;
        int64_t size = 0;
        std::string path = m_server.m_folder + '/' + request.path;
        platform::FileStatus status;
        if (platform::GetStatus(path, status) == 0 && status.isFolder)
            path += "/index.html";
        // The check for "/.." precedes Open, so that no such path is opened. It sees the folder's
        // own path too, which must therefore be given without such steps.
        if (path.find("/..") != std::string::npos || file.Open(path, platform::File::Mode::Read) || file.GetSize(size))
            return SendHead("404 Not Found", 0);

        int64_t start = 0;
        std::string headers = "Accept-Ranges: bytes\r\n";
        if (path.ends_with(".html"))
            headers += "Content-Type: text/html\r\n";
        const bool isPart = request.range.starts_with("bytes=") && !fault.ignoresRanges;
        if (isPart) {
            // Only the start counts; the answer runs to the end of the file. Of 1000 bytes,
            // "bytes=400-" gets 600 with "bytes 400-999/1000", and "bytes=1000-" gets status 416.
            start = std::atoll(request.range.c_str() + 6);
            if (start >= size)
                return SendHead("416 Range Not Satisfiable", 0);
            headers += "Content-Range: bytes " + std::to_string(start) + '-' + std::to_string(size - 1) + '/'
                + std::to_string(size) + "\r\n";
        }
        return SendHead(isPart ? "206 Partial Content" : "200 OK", size - start, headers)
            && SendFile(file, start, size, fault);
    }

    // The form "id=7&preset=abc" adds the line "abc" under "7" and gets "OK" and all lines under
    // "7". Without a preset it only reads them.
    bool AnswerExchange(const std::string& form)
    {
        const auto getField = [&](const std::string& name) {
            const size_t start = ('&' + form).find('&' + name + '=');
            return start == std::string::npos
                ? ""
                : form.substr(start, form.find('&', start) - start).substr(name.size() + 1);
        };
        std::string answer = "OK\n";
        {
            std::lock_guard lock(m_server.m_mutex);
            std::string& presets = m_server.m_presets[getField("id")];
            if (const std::string preset = getField("preset"); !preset.empty())
                presets += preset + '\n';
            answer += presets;
        }
        return SendHead("200 OK", int64_t(answer.size())) && Send(answer.data(), int64_t(answer.size()));
    }

    bool SendFile(platform::File& file, int64_t position, int64_t end, const Fault& fault)
    {
        // Makes twenty pieces a second with the pause below: 1000000 bytes per second gives pieces
        // of 50000. Rates under 20 would give 0, and an empty piece ends the connection.
        const int64_t pieceSize = fault.bytesPerSecond ? std::max<int64_t>(fault.bytesPerSecond / 20, 1) : 1 << 17;
        std::string piece;
        while (position < end) {
            if (position == fault.dropAt)
                return false;
            if (position == fault.stallAt) {
                while (Receive()) { }
                return false;
            }
            int64_t next = std::min(end, position + pieceSize);
            // Ends the piece exactly at the next drop or stall, so that the comparisons above
            // can't miss it. From position 0 with dropAt 100000, the piece shrinks from 131072 to
            // 100000 bytes, and the next round ends the connection.
            for (const int64_t stop : {fault.dropAt, fault.stallAt})
                if (stop > position)
                    next = std::min(next, stop);
            piece.resize(size_t(next - position));
            int64_t count = 0;
            if (file.Read(position, piece.data(), next - position, count) || !count)
                return false;
            // Flips one bit, so the length stays right and only the content tells. The position
            // counts from the start of the file, also in a partial answer.
            if (fault.damageAt >= position && fault.damageAt < position + count)
                piece[size_t(fault.damageAt - position)] ^= 1;
            if (!Send(piece.data(), count))
                return false;
            position += count;
            if (fault.bytesPerSecond)
                std::this_thread::sleep_for(std::chrono::milliseconds(50));
        }
        return true;
    }

    TestServer& m_server;
    const int m_socket;
    std::unique_ptr<SSL, decltype(&SSL_free)> m_ssl{nullptr, SSL_free};
    std::string m_received;
    std::atomic<bool> m_hasEnded = false;
    // Must stay the last member: the constructor starts it at once, and Serve uses the ones above.
    std::thread m_thread;
};

// --- The server ---

TestServer::TestServer(const std::string& folder, const Options& options)
    : m_folder(folder)
    , m_options(options)
    , m_socket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0))
{
    platform::IgnoreBrokenPipes();
    if (!options.certificatePath.empty())
        m_encryption = std::make_unique<Encryption>(options.certificatePath);
    const int on = 1;
    setsockopt(m_socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    sockaddr_in address
        = {.sin_family = AF_INET, .sin_port = htons(uint16_t(options.port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t length = sizeof address;
    if (bind(m_socket, reinterpret_cast<sockaddr*>(&address), length) != 0 || listen(m_socket, 64) != 0)
        throw std::runtime_error("can't listen on port " + std::to_string(options.port));
    getsockname(m_socket, reinterpret_cast<sockaddr*>(&address), &length);
    m_port = ntohs(address.sin_port);
    m_thread = std::thread([this] { Accept(); });
}

TestServer::~TestServer()
{
    // Makes the waiting accept4 fail, which ends Accept. After the join no connection can be
    // added, so the list can be cleared without a lock.
    shutdown(m_socket, SHUT_RDWR);
    m_thread.join();
    m_connections.clear();
    close(m_socket);
}

std::string TestServer::GetAddress() const
{
    return (m_encryption ? "https" : "http") + std::string("://127.0.0.1:") + std::to_string(m_port);
}

void TestServer::AddFault(const Fault& fault)
{
    std::lock_guard lock(m_mutex);
    m_faults.push_back(fault);
}

void TestServer::ClearFaults()
{
    std::lock_guard lock(m_mutex);
    m_faults.clear();
}

std::vector<TestServer::Request> TestServer::TakeRequests()
{
    std::lock_guard lock(m_mutex);
    return std::exchange(m_requests, {});
}

void TestServer::Accept()
{
    for (;;) {
        const int connection = accept4(m_socket, nullptr, nullptr, SOCK_CLOEXEC);
        if (connection < 0)
            return;
        const int on = 1;
        // Head and body are sent separately; without this, a small body could wait until the head
        // is acknowledged.
        setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        // Removing a connection joins its thread and closes its socket, so that ended ones don't
        // pile up.
        m_connections.remove_if([](const Connection& former) { return former.HasEnded(); });
        m_connections.emplace_back(*this, connection);
    }
}
