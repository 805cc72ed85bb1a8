#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <limits>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// A web server for tests: serves a folder on this machine, with the faults that a test asks for, and keeps an online
// preset exchange until it ends. Its port is a free one unless it is given, so that tests can run side by side.
class TestServer {
public:
    struct Fault {
        // What the path of the request must end with; empty for all.
        std::string path;
        // The number of requests that get this fault; later ones are served normally.
        int count = std::numeric_limits<int>::max();
        // An answer without a file, such as 404.
        int status = 0;
        std::string redirect;
        bool isEmpty = false;
        bool ignoresRanges = false;
        // Zeros until the client has had enough.
        bool isEndless = false;
        // Positions in the file: a byte that arrives damaged, the end of the connection, and of all activity.
        int64_t damageAt = -1;
        int64_t dropAt = -1;
        int64_t stallAt = -1;
        int64_t bytesPerSecond = 0;
        // What happens elsewhere before the answer, on another thread.
        std::function<void()> meanwhile;
    };

    struct Request {
        std::string method;
        std::string path;
        // Such as "bytes=1048576-", or empty.
        std::string range;
        std::string body;
        // The request line and all headers.
        std::string head;
    };

    struct Options {
        int port = 0;
        // Speaks https, with a new certificate that is written to this file for the clients to trust.
        std::string certificatePath;
        // Prints each request on standard output.
        bool log = false;
    };

    explicit TestServer(const std::string& folder)
        : TestServer(folder, Options())
    {
    }
    TestServer(const std::string& folder, const Options& options);
    // Ends all connections.
    ~TestServer();
    TestServer(const TestServer&) = delete;
    TestServer& operator=(const TestServer&) = delete;

    // "http://127.0.0.1:12345"
    std::string GetAddress() const;

    // The first fault that matches a request applies.
    void AddFault(const Fault& fault);
    void ClearFaults();
    // The requests since the last call.
    std::vector<Request> TakeRequests();

private:
    class Connection;
    struct Encryption;

    void Accept();

    std::string m_folder;
    Options m_options;
    int m_socket;
    int m_port = 0;
    std::unique_ptr<Encryption> m_encryption;
    std::mutex m_mutex;
    // The lines of the exchange's answer, by product.
    std::map<std::string, std::string> m_presets;
    std::vector<Fault> m_faults;
    std::vector<Request> m_requests;
    std::list<Connection> m_connections;
    std::thread m_thread;
};
