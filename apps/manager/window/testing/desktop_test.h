#pragma once
#include "install/apply/shared_folders.h"
#include "install/testing/served_test.h"
#include "platform/window/testing/virtual_display.h"

// A user with a display of his own, and a server that offers the plug-ins Alpha, Beta and Gamma.
class DesktopTest : public ServedTest {
protected:
    using VirtualDisplay = platform::window::testing::VirtualDisplay;
    static constexpr const char* Vst = "home/.vst/Corvinta";
    static constexpr const char* Vst3 = "home/.vst3/Corvinta";

    void SetUp() override
    {
        ServedTest::SetUp();
        display.emplace(VirtualDisplay::Manager::None, GetScreen());
        SetSampleRoot(Path("samples"));
        Publish("17.01");
    }
    virtual platform::window::Size GetScreen() const { return {1280, 1200}; }

    void Publish(const char* version)
    {
        server->AddPlugins({"Alpha", "Beta", "Gamma"}, version);
        server->Save();
    }

    static ZString GetData() { return GetDataPath_User("Downloader"); }

    std::optional<VirtualDisplay> display;
};
