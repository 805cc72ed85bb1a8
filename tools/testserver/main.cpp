// Serves a folder and a preset exchange on this machine until it is ended, and prints its address, then each request.
#include "tools/testserver/test_server.h"
#include <chrono>
#include <cstdio>
#include <stdexcept>

static const char Usage[] = "testserver FOLDER [--port N] [--certificate FILE] [--path END [fault...]]...\n"
                            "\n"
                            "--port N           0, or none: any free port\n"
                            "--certificate FILE speaks https; clients find the new certificate in the file\n"
                            "\n"
                            "Faults are for the requests whose path ends like the --path before them, \"\" for all:\n"
                            "--count N          only the first N requests\n"
                            "--status N         answers with this status alone, such as 404\n"
                            "--redirect URL     leads there\n"
                            "--empty 1          has no bytes\n"
                            "--endless 1        has no end\n"
                            "--no-ranges 1      always sends the whole file\n"
                            "--damage N         the file's byte N arrives damaged\n"
                            "--drop N           the connection ends before byte N\n"
                            "--stall N          nothing comes from byte N on\n"
                            "--speed N          bytes per second\n";

int main(int argumentCount, char** arguments)
{
    if (argumentCount < 2 || argumentCount % 2 != 0) {
        std::fputs(Usage, stderr);
        return 2;
    }
    try {
        TestServer::Options options = {.log = true};
        std::vector<TestServer::Fault> faults;
        for (int i = 2; i < argumentCount; i += 2) {
            const std::string name = arguments[i];
            const std::string value = arguments[i + 1];
            if (name == "--port")
                options.port = std::stoi(value);
            else if (name == "--certificate")
                options.certificatePath = value;
            else if (name == "--path")
                faults.push_back({.path = value});
            else if (faults.empty())
                throw std::invalid_argument(name);
            else if (name == "--count")
                faults.back().count = std::stoi(value);
            else if (name == "--status")
                faults.back().status = std::stoi(value);
            else if (name == "--redirect")
                faults.back().redirect = value;
            else if (name == "--empty")
                faults.back().isEmpty = value != "0";
            else if (name == "--endless")
                faults.back().isEndless = value != "0";
            else if (name == "--no-ranges")
                faults.back().ignoresRanges = value != "0";
            else if (name == "--damage")
                faults.back().damageAt = std::stoll(value);
            else if (name == "--drop")
                faults.back().dropAt = std::stoll(value);
            else if (name == "--stall")
                faults.back().stallAt = std::stoll(value);
            else if (name == "--speed")
                faults.back().bytesPerSecond = std::stoll(value);
            else
                throw std::invalid_argument(name);
        }
        TestServer server(arguments[1], options);
        for (const auto& fault : faults)
            server.AddFault(fault);
        std::printf("%s\n", server.GetAddress().c_str());
        std::fflush(stdout);
        for (;;)
            std::this_thread::sleep_for(std::chrono::hours(1));
    } catch (const std::exception& exception) {
        std::fprintf(stderr, "%s\n%s", exception.what(), Usage);
        return 2;
    }
}
