// Links: test_server server_folder platform_window_testing
// From the start of the real ZHarborkeep, and of guiview with all controls, to the window on the screen, beside Qt's
// widget gallery (Debian package qtbase5-examples) or the program that is the first argument. The X server and the
// download server are its own.
#include "large_catalogue.h"
#include "platform/window/testing/virtual_display.h"
#include "tools/testserver/test_server.h"
#include <algorithm>
#include <csignal>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <functional>
#include <thread>

using namespace std::chrono_literals;
using namespace platform::window;
using namespace platform::window::testing;
namespace fs = std::filesystem;

namespace {

// Milliseconds since the start.
struct Times {
    // Half of the window looks as it will.
    double painted = 0;
    // All of it does: the pictures in view are there.
    double complete = 0;
    // The processor time of all the program's threads, until the window is complete.
    double processor = 0;
};

using Command = std::vector<std::string>;

// A program, and what its window looks like once it has settled.
class Contestant {
public:
    Contestant(VirtualDisplay& display, Command command)
        : m_display(display)
        , m_command(std::move(command))
    {
        // The first start makes the settings and fills the caches.
        Program program(m_command);
        Require(display.waitFor([&] { return !display.windows().empty(); }));
        std::this_thread::sleep_for(3s);
        m_area = display.windows().back().area;
        m_settled = ReadSomeRows();
        End(program);
    }

    void Run()
    {
        const auto start = Clock::now();
        Program program(m_command);
        const auto waitForShare = [&](double share) {
            Require(m_display.waitFor([&] { return GetSettledShare() >= share; }));
            return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
        };
        Times& times = m_runs.emplace_back();
        times.painted = waitForShare(0.5);
        // A cursor may blink.
        times.complete = waitForShare(0.995);
        clockid_t clock;
        timespec used{};
        if (clock_getcpuclockid(program.id(), &clock) == 0)
            clock_gettime(clock, &used);
        times.processor = 1e3 * double(used.tv_sec) + 1e-6 * double(used.tv_nsec);
        End(program);
    }

    std::string GetName() const { return fs::path(m_command[0]).filename(); }

    double GetMedian(double Times::* figure)
    {
        std::ranges::sort(m_runs, {}, figure);
        return m_runs[m_runs.size() / 2].*figure;
    }

private:
    void Require(bool hasHappened) const
    {
        if (!hasHappened)
            throw std::runtime_error("Waited in vain for " + m_command[0]);
    }

    void End(Program& program) const
    {
        kill(program.id(), SIGTERM);
        Require(m_display.waitFor([&] { return program.exitCode() && m_display.windows().empty(); }));
    }

    // Reading the whole window would take the X server's time from the program.
    std::vector<uint32_t> ReadSomeRows() const
    {
        std::vector<uint32_t> pixels;
        for (int y = m_area.height / 32; y < m_area.height; y += m_area.height / 16) {
            const Screenshot row = m_display.screenshot({m_area.x, m_area.y + y, m_area.width, 1});
            pixels.insert(pixels.end(), row.pixels.begin(), row.pixels.end());
        }
        return pixels;
    }

    double GetSettledShare() const
    {
        if (m_display.windows().empty())
            return 0;
        const std::vector<uint32_t> pixels = ReadSomeRows();
        size_t same = 0;
        for (size_t i = 0; i < pixels.size(); ++i)
            same += pixels[i] == m_settled[i];
        return double(same) / double(pixels.size());
    }

    VirtualDisplay& m_display;
    const Command m_command;
    Rect m_area;
    std::vector<uint32_t> m_settled;
    std::vector<Times> m_runs;
};

const fs::path Programs = fs::canonical("/proc/self/exe").parent_path();

// The start reads no package, so a few bytes stand in for each plug-in.
void PublishSample(const fs::path& folder, const std::string& address)
{
    const fs::path plugins = folder.string() + ".plugins";
    for (const fs::path& picture : FindSamplePictures()) {
        const std::string name = picture.stem();
        for (const fs::path& place : {plugins / "VST", plugins / "VST3" / (name + ".vst3") / "Contents/x86_64-linux"}) {
            fs::create_directories(place);
            std::ofstream(place / (name + ".so")) << name;
        }
    }
    Program publisher({Programs / "publish-sample", folder, address, plugins});
    while (!publisher.exitCode())
        std::this_thread::sleep_for(10ms);
    if (publisher.exitCode() != 0)
        throw std::runtime_error("The sample catalogue could not be made.");
}

// "prepare" comes before each of our own runs.
void Compare(
    const char* title, const Command& command, const Command& rivalCommand,
    const std::function<void()>& prepare = [] { })
{
    VirtualDisplay display(VirtualDisplay::Manager::None, {1920, 1080});
    Contestant ours(display, command);
    Contestant rival(display, rivalCommand);
    for (int32_t run = 0; run < 9; ++run) {
        prepare();
        ours.Run();
        rival.Run();
    }
    std::printf("%s\n", title);
    for (const auto& [name, figure] : {std::pair{"painted", &Times::painted}, {"with its pictures", &Times::complete},
             {"processor time", &Times::processor}})
        std::printf("    %-20s %8.1f ms  %-12s %8.1f ms  ratio %.2f\n", name, ours.GetMedian(figure),
            rival.GetName().c_str(), rival.GetMedian(figure), ours.GetMedian(figure) / rival.GetMedian(figure));
    std::fflush(stdout);
}

}

int main(int argumentCount, char** arguments)
try {
    const Command rival
        = {argumentCount > 1 ? arguments[1] : "/usr/lib/x86_64-linux-gnu/qt5/examples/widgets/gallery/gallery"};
    std::string scratch = fs::temp_directory_path() / "start-bench-XXXXXX";
    if (!mkdtemp(scratch.data()))
        return 1;
    unsetenv("XDG_CONFIG_HOME");
    setenv("XDG_RUNTIME_DIR", scratch.c_str(), 1);

    setenv("HOME", scratch.c_str(), 1);
    Compare("all controls, in guiview", {Programs / "guiview", GALLERY}, rival);

    const struct {
        const char* title;
        void (*publish)(const fs::path& folder, const std::string& address);
        bool keepsPictures;
    } cases[] = {
        {"the sample catalogue", PublishSample, true},
        {"1,000 plug-ins and 1,000 addons", PublishLargeCatalogue, true},
        {"the same, with the pictures still on the server", PublishLargeCatalogue, false},
    };
    for (const auto& [title, publish, keepsPictures] : cases) {
        const fs::path home = fs::path(scratch) / "home";
        fs::create_directories(home / "server");
        TestServer http(home / "server");
        publish(home / "server", http.GetAddress());
        setenv("HOME", home.c_str(), 1);
        setenv("ZHARBORKEEP_SERVER", http.GetAddress().c_str(), 1);
        Compare(title, {Programs / "ZHarborkeep"}, rival, [&] {
            if (!keepsPictures)
                fs::remove_all(home / ".config/Corvinta/Downloader/PluginPictures");
        });
        fs::remove_all(home);
    }
    fs::remove_all(scratch);
} catch (const std::exception& exception) {
    std::fprintf(stderr, "%s\n", exception.what());
    return 1;
}
