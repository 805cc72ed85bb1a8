// Links: manager_window test_server server_folder platform_window_testing
// ZHarborkeep's window with 1,000 plug-ins, 1,000 addons and their pictures, on an X server of its own: processor time
// of this process.
#include "apps/manager/manager.h"
#include "apps/manager/window/main_window.h"
#include "apps/manager/window/window_dialogs.h"
#include "gui/controls/edit.h"
#include "gui/core/global_settings.h"
#include "gui/core/windows.h"
#include "gui/style/textured_styles.h"
#include "large_catalogue.h"
#include "platform/window/testing/virtual_display.h"
#include "runtime/folders.h"
#include "tools/testserver/test_server.h"
#include <cstdio>
#include <ctime>
#include <filesystem>

using namespace std::chrono_literals;
namespace window = platform::window;

static void Report(const char* job, const std::function<void()>& run)
{
    const std::clock_t start = std::clock();
    run();
    const double milliseconds = 1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC;
    std::printf("%-60s %8.2f ms\n", job, milliseconds);
}

static void MeasureWindow()
{
    ZWindowDialogs dialogs;
    std::optional<ZManager> manager;
    Report("connect, and load the catalogue",
        [&] { manager.emplace(ZArguments(), GetDataPath_User("Downloader"), dialogs); });
    std::optional<ZMainWindow> main;
    Report("build, lay out and paint the window", [&] {
        main.emplace(*manager);
        main->ShowWindow();
        main->RepaintWindow();
    });
    const auto idle = [](auto time) { window::pumpUntil([] { return false; }, window::Clock::now() + time); };
    Report("three seconds, with the other tiles and the pictures in view", [&] { idle(3s); });
    Report("a second of rest", [&] { idle(1s); });

    auto& search = static_cast<ZEdit&>(*main->FindControl("Search"));
    for (const char* text : {"p", "1", "12", "123", "12", "1", ""})
        Report((std::string("search for \"") + text + "\", with layout and paint; a frame has 16.7").c_str(), [&] {
            search.SetText(text);
            search.OnChange.ExecuteImmediately({&search});
            main->RepaintWindow();
        });
}

int main()
{
    std::string home = std::filesystem::temp_directory_path() / "manager-bench-XXXXXX";
    if (!mkdtemp(home.data()))
        return 1;
    setenv("HOME", home.c_str(), 1);
    unsetenv("XDG_CONFIG_HOME");
    TestServer http(home);
    PublishLargeCatalogue(home, http.GetAddress());
    setenv("ZHARBORKEEP_SERVER", http.GetAddress().c_str(), 1);

    window::testing::VirtualDisplay display(window::testing::VirtualDisplay::Manager::None, {1280, 1024});
    ZWindows::Get().Start(std::make_shared<ZTexturedStyles>());
    ZGlobalSettings::Get().gpu = 0;
    MeasureWindow();
    ZWindows::Get().Stop();
    std::filesystem::remove_all(home);
}
