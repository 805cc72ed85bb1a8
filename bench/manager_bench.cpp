// Links: manager_window test_server server_folder platform_window_testing
// ZHarborkeep's window with 1,000 plug-ins, 1,000 addons and their pictures, on an X server of its own: processor time
// of this process.
#include "apps/manager/manager.h"
#include "apps/manager/window/main_window.h"
#include "apps/manager/window/testing/user.h"
#include "apps/manager/window/window_dialogs.h"
#include "bench/budget.h"
#include "bench/scratch_home.h"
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

using namespace std::chrono_literals;
namespace window = platform::window;

static void Report(const char* job, const std::function<void()>& run)
{
    // Waiting for the server or for a deadline costs no processor time, so a long job can still
    // show a small number.
    std::printf("%-60s %8.2f ms\n", job, ProcessorMilliseconds(run));
}

static void MeasureWindow(window::testing::VirtualDisplay& display)
{
    ZWindowDialogs dialogs;
    // The optional lets the construction happen inside the measured job while the manager lives on
    // after it. The window below refers to the manager, so it is declared later and destroyed
    // first.
    std::optional<ZManager> manager;
    Report("connect, and load the catalogue",
        [&] { manager.emplace(ZArguments(), GetDataPath_User("Downloader"), dialogs).Start(); });
    std::optional<ZMainWindow> main;
    Report("build, lay out and paint the window", [&] {
        main.emplace(*manager);
        main->ShowWindow();
        main->RepaintWindow();
    });
    // The condition is never met, so the loop handles events until the time is up.
    const auto idle = [](auto time) { window::pumpUntil([] { return false; }, window::Clock::now() + time); };
    Report("half a second, with the pictures in view", [&] { idle(500ms); });
    // The other pictures are fetched meanwhile.
    const auto lastPicture = ZFile::CombinePath(manager->model.GetAddonPictureFolder(), "Plugin 99900.png");
    // This is the picture of addon 999: its name "Plugin 999" and the ending "00.png". Waiting for
    // it keeps the downloads out of the rest measured next.
    while (!ZFile::Exists(lastPicture))
        idle(100ms);
    Report("ten seconds of rest", [&] { idle(10s); });

    auto& search = static_cast<ZEdit&>(*main->FindControl("Search"));
    // The click gives the field the focus, so the keys pressed below arrive there.
    display.click(User::GetMiddle(search, search.GetRect()));
    ZString shownText;
    search.OnChange.AddHandler(&search, [&] { shownText = search.GetText(); });
    // 1,000 tiles become 271, 20 and 1.
    for (const ZKey key : {ZKey::P, ZKey::Backspace, ZKey('1'), ZKey('2'), ZKey('3'), ZKey::Backspace, ZKey::Backspace,
             ZKey::Backspace}) {
        // The pause lets the work of the previous key finish, so it isn't counted for this one.
        idle(300ms);
        const ZString before = shownText;
        const auto start = window::Clock::now();
        display.pressKey(key);
        // The real time starts before the key is sent, but the processor time after it, so sending
        // the key isn't charged to the window.
        const std::clock_t processorStart = std::clock();
        // Each round of the loop ends with the paint.
        window::pumpUntil([&] { return shownText != before; });
        std::printf("search \"%s\": from the key to the painted list %8.2f ms, processor %8.2f ms; a frame has 16.7\n",
            shownText.ToUtf8().c_str(), std::chrono::duration<double, std::milli>(window::Clock::now() - start).count(),
            1000.0 * double(std::clock() - processorStart) / CLOCKS_PER_SEC);
    }
}

int main()
{
    // The folder is declared first and so outlives the server that works in it.
    const ScratchHome home;
    TestServer http(home.GetPath());
    PublishLargeCatalogue(home.GetPath(), http.GetAddress());
    // This has to be set before MeasureWindow creates the manager, which connects at once.
    setenv("ZHARBORKEEP_SERVER", http.GetAddress().c_str(), 1);

    window::testing::VirtualDisplay display(window::testing::VirtualDisplay::Manager::None, {1280, 1024});
    ZWindows::Get().Start(std::make_shared<ZTexturedStyles>());
    ZGlobalSettings::Get().gpu = 0;
    MeasureWindow(display);
    // By now MeasureWindow has returned, and its window and manager are gone.
    ZWindows::Get().Stop();
}
