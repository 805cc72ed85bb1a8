#pragma once
#include "apps/manager/window/testing/desktop_test.h"
#include "apps/manager/window/testing/user.h"
#include "apps/manager/window/windowed_run.h"
#include "gui/controls/tab_set.h"
#include "gui/core/global_settings.h"
#include "gui/editors/gui_module.h"
#include "gui/style/textured_styles.h"

// The application inside the test's process, for tests that must look at its controls. The mouse and keys are real.
class WindowTest : public DesktopTest {
protected:
    enum Tab { Plugins, Addons, Settings };

    void SetUp() override
    {
        DesktopTest::SetUp();
        user.emplace(*display);
    }

    // One start of the program. When the user is through and the window is still open, the system ends the program.
    void Use(const std::function<void()>& actions)
    {
        InstallGuiToolkit();
        ZWindows::Get().Start(std::make_shared<ZTexturedStyles>());
        ZGlobalSettings::Get().gpu = 0;
        ZEvent onEndRequested;
        std::atomic<bool> isThrough = false;
        std::thread thread([&] {
            try {
                actions();
            } catch (const std::exception& exception) {
                ADD_FAILURE() << exception.what();
            }
            platform::main_thread::post([&] {
                onEndRequested.ExecuteImmediately({});
                isThrough = true;
            });
        });
        EXPECT_NO_THROW(EXPECT_EQ(RunWithWindow({}, GetData(), onEndRequested), ExitDone));
        platform::main_thread::serveUntil([&] { return isThrough.load(); });
        thread.join();
        ZWindows::Get().Stop();
        platform::window::closeDisplay();
    }

    void OpenTab(Tab tab)
    {
        user->Click("Tabs", [&](ZControl& tabs) { return static_cast<ZTabSet&>(tabs).GetTabRect(tab); });
        User::With<ZTabSet>("Tabs", [&](ZTabSet& tabs) { return tabs.GetSelectedTab() == tab; });
    }

    void Change(const ZStringArray& tiles)
    {
        for (const ZString& tile : tiles)
            user->Click(tile + "/Picture");
        user->Click("Install");
        user->Answer("finished successfully", "Ok");
    }

    std::optional<User> user;
};
