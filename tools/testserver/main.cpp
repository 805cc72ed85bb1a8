// Serves a folder and a preset exchange on this machine until it is ended, and prints its address, then each request.
#include "tools/testserver/test_server.h"
#include <chrono>
#include <cstdio>
#include <filesystem>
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

// Throws std::logic_error for what it doesn't understand.
static void ReadOption(const std::string& name, const std::string& value, TestServer::Options& options,
    std::vector<TestServer::Fault>& faults)
{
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

int main(int argumentCount, char** arguments)
{
    if (argumentCount < 2) {
        std::fputs(Usage, stderr);
        return 2;
    }
    TestServer::Options options = {.log = true};
    std::vector<TestServer::Fault> faults;
    for (int i = 2; i < argumentCount; i += 2) {
        const std::string value = i + 1 < argumentCount ? arguments[i + 1] : "";
        try {
            ReadOption(arguments[i], value, options, faults);
        } catch (const std::logic_error&) {
            std::fprintf(stderr, "\"%s %s\" isn't understood. Called without arguments, testserver explains itself.\n",
                arguments[i], value.c_str());
            return 2;
        }
    }
    try {
        if (!std::filesystem::is_directory(arguments[1]))
            throw std::runtime_error(std::string("There is no folder \"") + arguments[1] + "\".");
        TestServer server(arguments[1], options);
        for (const auto& fault : faults)
            server.AddFault(fault);
        std::printf("%s\n", server.GetAddress().c_str());
        std::fflush(stdout);
        for (;;)
            std::this_thread::sleep_for(std::chrono::hours(1));
    } catch (const std::exception& exception) {
        std::fprintf(stderr, "%s\n", exception.what());
        return 2;
    }
}
