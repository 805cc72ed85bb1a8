#include "apps/manager/window/testing/window_test.h"
#include "data/tree/tree_file.h"
#include "gui/controls/container.h"
#include "gui/controls/scroller_container.h"
#include "gui/core/timer.h"
#include "install/apply/addon_record.h"
#include "install/model/model.h"

namespace {

// The window with long and hostile catalogues, bad servers and disks, and a user who clicks at random.
class HardUseTest : public WindowTest {
protected:
    // "Plugin 0" and so on, with pictures. No package has them.
    void AddTiles(int32_t count)
    {
        ZMemoryStream picture;
        MakeProgramIcon(32).SavePng(picture);
        ZXmlItem& category = server->definition.AddSubItem("category");
        category.SetAttribute("name", "Many");
        category.SetAttribute("columns", 4);
        for (int32_t i = 0; i < count; ++i) {
            const ZString name = ZFormat("Plugin {0}", i);
            category.AddSubItem("item").SetAttribute("name", name);
            if (i % 8 == 0)
                Save("server/download/PluginPictures/" + name + "00.png", std::string(picture.GetBytes()));
        }
        server->Save();
    }

    void ActAtRandom(std::minstd_rand& random);
};

// Lies over a whole window, and counts how often any of that is laid out or painted.
class Watcher : public ZControl {
public:
    explicit Watcher(ZControl& window)
        : ZControl(&window, "Watcher", ZControlType::NoBackground)
    {
        overlayControl = mouseTransparent = true;
        minimalSizeCoversChildren = autoSizeToMinimal = false;
        SetSize(window.GetSize());
    }

    int32_t count = 0;

protected:
    void PaintContent(ZDrawer&) override { ++count; }
    void OnPlacementChanged() override
    {
        ++count;
        ZControl::OnPlacementChanged();
    }
};

// One click, key or turn of the wheel. None leads out of the test's folders, to a browser or to the end.
void HardUseTest::ActAtRandom(std::minstd_rand& random)
{
    static constexpr const char* targets[] = {"Alpha/Picture", "Beta/Picture", "Gamma/Picture", "Install", "Install",
        "Repair", "UninstallAll", "SelectAll", "SelectNone", "VersionMode/Left", "VersionMode/Right", "Effects",
        "Search", "Clear", "Clear", "Drums/Download", "InstallAll", "UninstallAddons", "DeletePackages",
        "PrepareOffline", "PrepareOffline", "Yes", "Yes", "No", "Ok", "Ok", "Cancel"};
    static constexpr ZKey keys[] = {ZKey::Tab, ZKey::A, ZKey::Backspace, ZKey::PageDown, ZKey::Home, ZKey::Left};
    std::optional<platform::window::Point> point;
    User::With<ZControl>({}, [&](ZControl&) {
        ZWindows::Get().AllowPresses();
        for (int32_t tries = 0; tries < 100 && !point; ++tries) {
            ZControl* target = User::Find(targets[random() % std::size(targets)]);
            // An error box has only "Close", like the main window.
            if (!target && User::Find("Info"))
                target = User::Find("Close");
            if (target && !target->GetVisibleRect().IsEmpty())
                point = User::GetMiddle(*target, target->GetVisibleRect());
            else if (auto* tabs = static_cast<ZTabSet*>(User::Find("Tabs")); tabs && random() % 8 == 0)
                point = User::GetMiddle(*tabs, tabs->GetTabRect(random() % 2 ? Plugins : int32_t(random() % 3)));
        }
        return true;
    });
    if (point)
        display->click(*point);
    if (random() % 5 == 0)
        display->pressKey(keys[random() % std::size(keys)]);
    if (random() % 10 == 0)
        display->turnWheel(int32_t(random() % 12) - 4);
}

}

TEST_F(HardUseTest, AnIdleWindowIsNeitherLaidOutNorPainted)
{
    server->AddAddon("Drums", 1);
    AddTiles(100);
    Use([&] {
        Change({"Alpha"});
        Watcher* watcher = nullptr;
        std::unique_ptr<ZTimer> timer;
        int32_t quietTicks = 0;
        User::With<ZControl>("Install", [&](ZControl& button) {
            watcher = new Watcher(button.GetWindow());
            timer = std::make_unique<ZTimer>();
            timer->OnTick.AddHandler(watcher, [&] {
                watcher->GetWindow().Refresh();
                quietTicks = std::exchange(watcher->count, 0) ? 0 : quietTicks + 1;
            });
            timer->Start(100);
            return true;
        });
        // The last pictures may still come.
        User::WaitUntil("a second of rest", [&] { return quietTicks >= 10; });
        platform::main_thread::call([&] { timer.reset(); });

        user->Click("Beta/Picture");
        User::WaitUntil("a paint that the watcher sees", [&] { return watcher->count > 0; });
    });
}

TEST_F(HardUseTest, OfALongListOnlyTheTilesNearTheViewHaveContent)
{
    AddTiles(1000);
    Use([&] {
        user->Click("Alpha/Picture");
        User::SeesNo("Plugin 999/Picture");
        User::With<ZScrollerContainer>("AddOns", [](ZScrollerContainer& list) {
            ZScrollBar& bar = list.GetScrollBar(ZAxis::Vertical);
            return !bar.SetPosition(bar.GetPosition() + list.GetHeight(), true);
        });
        user->Click("Plugin 999/Picture");
        User::Sees("Bundles/2");
        User::SeesNo("Plugin 500/Picture");

        // A tile that gets its content back shows what the model says.
        user->Click("SelectAll");
        user->Click("Search");
        display->type(U"5");
        User::Locate("Plugin 5/Picture");
        display->type(U"00");
        User::Sees("Plugin 500/Picture");
        User::With<ZContainer>("Plugin 500", [](ZContainer& tile) { return tile.IsSelected(); });
    });
}

TEST_F(HardUseTest, TheCataloguesTextsAreNoMarkupAndPushNoButtonOutOfReach)
{
    const ZString huge(std::u16string(100'000, u'W'));
    ZXmlItem& category = *server->definition.FindSubItem("category");
    category.SetAttribute("name", huge);
    category.AddSubItem("item").SetAttribute("name", "<b>Delta");
    category.AddSubItem("item").SetAttribute("name", huge);
    ZXmlItem& bundle = server->definition.AddSubItem("bundle");
    bundle.SetAttribute("name", huge);
    bundle.SetAttribute("id", 1);
    server->database.GetOrAddSubItem("versions").AddSubItem("version").SetAttribute("name", huge);
    server->AddAddon("Drums", 1);
    server->addons.FindSubItem("item")->SetValue("<img icon=Search width=4096 height=4096>" + huge);
    server->Save();
    const auto seesWhole = [](const char* name) {
        User::With<ZControl>(name, [](ZControl& control) { return control.GetVisibleRect() == control.GetRect(); });
    };
    Use([&] {
        User::Reads("<b>Delta");
        seesWhole("UninstallAll");
        seesWhole("VersionMode");
        OpenTab(Addons);
        seesWhole("UninstallAddons");
    });
}

TEST_F(HardUseTest, TheWaitForAStalledServerCanBeCancelled)
{
    http->AddFault({.path = "PRODUCTSX.xml", .stallAt = 1});
    Use([&] {
        User::Reads("Downloading the list");
        user->Click("Cancel");
        user->Answer("cancel the operation", "Yes");
        User::SeesNo({});
    });
}

TEST_F(HardUseTest, TheUserHearsOnceThatTheSettingsCannotBeSaved)
{
    const ZString file = GetData() + "/SettingsPackage.xml";
    Use([&] {
        OpenTab(Settings);
        if (ZFile::Exists(file))
            ZFile::Delete(file);
        ZFile::CreatePath(file + "/in the way");
        user->Click("AutoPkgUpdate");
        user->Answer("save its settings", "Close");
        user->Click("AutoSelfUpdate");
        // No second box is in the way.
        OpenTab(Plugins);
        ZFile::DeleteFolder(file);
    });
    EXPECT_FALSE(LoadCheckedFromFile(file).GetAttributeBool("CheckAutoSelfUpdate", true));
}

// Other and longer sequences: --gtest_random_seed=N.
TEST_F(HardUseTest, RandomInputDuringDownloadsLeavesRecordsAndFilesInAgreement)
{
    server->AddData("Big", "17.01", 200'000);
    server->AddAddon("Drums", 1, 200'000);
    Publish("17.02");
    AddTiles(40);
    http->AddFault({.path = "00.png", .count = 2, .stallAt = 1});
    http->AddFault({.path = "Big_17.01.pkgm", .count = 1, .dropAt = 100'000});
    http->AddFault({.path = ".pkgm", .bytesPerSecond = 1'000'000});
    http->AddFault({.path = ".zproduct", .bytesPerSecond = 1'000'000});
    Use([&] {
        const int32_t seed = GTEST_FLAG_GET(random_seed);
        std::minstd_rand random(seed + 1);
        OpenTab(Settings);
        user->Click("PluginOfflinePanel/TitleBar/Collapse");
        User::Sees("PrepareOffline");
        OpenTab(Plugins);
        for (int32_t actions = seed ? 600 : 150; actions > 0; --actions)
            ActAtRandom(random);
        // An end in the middle of a run would leave it half done. The last clicks may still start one, and the bar of
        // an idle window shows it half a second later.
        int32_t quietLooks = 0;
        User::With<ZControl>({}, [&](ZControl& front) {
            const bool isBox = front.GetOwnerWindow();
            quietLooks = isBox || front.FindControl("Progress")->IsEnabled() ? 0 : quietLooks + 1;
            if (isBox)
                front.CancelOwnedModalLoops();
            return quietLooks > 150;
        });
    });
    ZInstallModel model(GetData(), true, GetSystemPath(ZFolder::Data) + "/Installed");
    model.SetCatalogue({server->definition, server->addons, server->database});
    for (const ZPluginRow& row : model.rows)
        for (const char* folder : {Vst, Vst3}) {
            const ZString file = Path(ZFormat("{0}/{1}.so", folder, row.name));
            EXPECT_EQ(ZFile::Exists(file), row.IsInstalled()) << file.ToUtf8();
        }
    EXPECT_EQ(ZFile::Exists(Path("samples/Drums.wav")), ZAddonRecord("Drums_1.zproduct").GetVersion() > 0);
}
