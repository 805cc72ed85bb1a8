/*
 * Writes the sample folder's attributes straight into the shared settings, as an instrument would,
 * lets KeepSharedFolders or a setter work on them, and checks what the getter gives and what is
 * stored. The getter already corrects a path for a renamed home folder; KeepSharedFolders puts the
 * correction into the file. It does so in functions posted to the main thread, so the tests serve
 * that thread until the last one has run.
 */
#include "install/apply/shared_folders.h"
#include "install/testing/installation_test.h"
#include "platform/main_thread.h"
#include "runtime/shared_settings.h"
#include <filesystem>
#include <fstream>

using SharedFoldersTest = InstallationTest;

// The changes of meanwhile come before any correction is stored, since posted functions run only
// in serveUntil. The corrections are posted ahead of the function that sets isDone. That one
// refers to a local variable, so this must not return before it has run.
static void KeepAndWait(const std::function<void()>& meanwhile = [] { })
{
    bool isDone = false;
    KeepSharedFolders([&] { isDone = true; });
    meanwhile();
    platform::main_thread::serveUntil([&] { return isDone; });
}

TEST_F(SharedFoldersTest, AreTypedFromTheHomeFolder)
{
    const ZString home = GetSystemPath(ZFolder::Home);
    // Backslashes become slashes only in a relative path without "~/"; after "~/" or "/" they are
    // part of a name.
    const std::pair<const char*, ZString> cases[] = {
        {"~", home},
        {"~/VST/", home + "/VST"},
        {"VST", home + "/VST"},
        {"~/a\\b", home + "/a\\b"},
        {"/a\\b/", "/a\\b"},
        // From another system.
        {"a\\b", home + "/a/b"},
        {"", ""},
    };
    for (const auto& [typed, expected] : cases)
        EXPECT_EQ(MakeAbsoluteFromHome(typed), expected) << typed;
}

TEST_F(SharedFoldersTest, MoveWithTheHomeFolder)
{
    const ZString home = GetSystemPath(ZFolder::Home);
    const ZString away = GetDirectory(home) + "/away";
    // A path moves to the present home folder only if it lies in the former one, and keeps its
    // rest, here "/Kits". The second case is the former home folder itself. Without one on record
    // the path is left alone.
    const struct {
        ZString stored, home, expected;
    } cases[] = {
        {away + "/Kits", away, home + "/Kits"},
        {away, away, home},
        {away + "/Kits", home, away + "/Kits"},
        // By an instrument.
        {away + "/Kits", "", away + "/Kits"},
    };
    for (const auto& [stored, formerHome, expected] : cases) {
        SCOPED_TRACE(stored.ToUtf8() + " of " + formerHome.ToUtf8());
        GpuSettings.Change([&](ZXmlItem& tree) {
            tree.SetAttribute("SampleRoot", stored);
            tree.SetAttribute("SampleRootHome", formerHome);
        });
        EXPECT_EQ(GetSampleRoot(), expected);
        KeepAndWait();
        // What the instruments read.
        EXPECT_EQ(GpuSettings.Load().GetAttributeText("SampleRoot"), expected);
        // The present home folder is on record now, so reading again must not shift the path once
        // more.
        EXPECT_EQ(GetSampleRoot(), expected);
    }
}

TEST_F(SharedFoldersTest, TheDefaultOneIsKeptButReplacesNone)
{
    KeepSampleRoot();
    EXPECT_EQ(GpuSettings.Load().GetAttributeText("SampleRoot"), GetSystemPath(ZFolder::Music) + "/Samples");
    SetSampleRoot("/samples");
    KeepSampleRoot();
    EXPECT_EQ(GetSampleRoot(), "/samples");
    // Who clears the field has no folder until the next start.
    SetSampleRoot({});
    KeepSampleRoot();
    EXPECT_EQ(GetSampleRoot(), "");
    // KeepSampleRoot leaves the empty attribute alone because it exists; KeepSharedFolders takes
    // it for a cleared field and stores the default folder.
    KeepAndWait();
    EXPECT_EQ(GetSampleRoot(), GetSystemPath(ZFolder::Music) + "/Samples");
}

TEST_F(SharedFoldersTest, AreCorrectedUnlessAnotherIsChosen)
{
    const auto setFolder = [](const char* path) {
        GpuSettings.Change([&](ZXmlItem& tree) {
            tree.SetAttribute("SampleRoot", path);
            tree.SetAttribute("SampleRootMount", "/");
        });
    };
    const auto getMountPoint = [] { return GpuSettings.Load().GetAttributeText("SampleRootMount"); };
    setFolder("/proc/sys");
    KeepAndWait();
    EXPECT_EQ(getMountPoint(), "/proc");
    // The user chooses another one before the drive answers.
    setFolder("/proc/sys");
    // The check still works with the settings from before this change. It then finds another path
    // in the file than its own and stores nothing, so the mount point stays "/".
    KeepAndWait([&] { setFolder("/dev"); });
    EXPECT_EQ(GetSampleRoot(), "/dev");
    EXPECT_EQ(getMountPoint(), "/");
}

TEST_F(SharedFoldersTest, KnowTheirDriveWhileItIsAway)
{
    const ZString home = GetSystemPath(ZFolder::Home);
    // The settings start with folder and mountPoint; expected is the mount point stored
    // afterwards. A recorded one is dropped if the folder can't lie below it, or else the last
    // case would pass for a folder on a drive that is away.
    const struct {
        const char* name;
        ZString folder, mountPoint, expected;
        bool isAway;
    } cases[] = {
        {"chosen by an instrument", "/proc/sys", "", "/proc", false},
        {"moved to another drive", "/proc/sys", "/", "/proc", false},
        {"on a drive that is away", home + "/nas/Samples", "~/nas", "~/nas", true},
        {"with a slash at its end", home + "/nas/Samples/", "~/nas", "~/nas", true},
        {"behind a link to its mount point", home + "/link/Samples", "~/nas", "~/nas", true},
        {"behind a dead link", home + "/dead link", "/no drive", "/no drive", true},
        {"at home", home + "/Samples", "", "", false},
        {"chosen by an instrument after one on a drive", home + "/Samples", "/no drive", "", false},
    };
    // Nothing is mounted on this folder, so as the recorded place of a drive it means that the
    // drive is away.
    ZFile::CreatePath(home + "/nas");
    std::filesystem::create_symlink((home + "/nas").ToUtf8(), (home + "/link").ToUtf8());
    std::filesystem::create_symlink("/no drive/Samples", (home + "/dead link").ToUtf8());
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        GpuSettings.Change([&](ZXmlItem& tree) {
            tree.SetAttribute("SampleRoot", c.folder);
            tree.SetAttribute("SampleRootMount", c.mountPoint);
        });
        // Choosing the same folder again is no news of its drive.
        for (const auto& keep : {+[] { KeepAndWait(); }, +[] { SetSampleRoot(GetSampleRoot()); }}) {
            keep();
            EXPECT_EQ(GpuSettings.Load().GetAttributeText("SampleRootMount"), c.expected);
            EXPECT_EQ(!FindSharedFolder(c.folder).GetProblem().IsEmpty(), c.isAway);
        }
    }
    // A new folder is no folder on a drive that is away.
    SetSampleRoot("/new/Samples");
    // Where not even "/new" exists, a record without a mount point would count as away;
    // SetSampleRoot has stored the present one.
    EXPECT_EQ(FindSharedFolder("/new/Samples").GetProblem(), "");
    for (const char* name : {"/link", "/dead link"})
        ZFile::Delete(home + name);
    ZFile::RemoveFolder(home + "/nas");
}

TEST_F(SharedFoldersTest, AFolderThatMayHaveBeenLostIsNotTheDefaultOne)
{
    const std::string path = GpuSettings.GetPath().ToUtf8();
    // In each case something lies at the path, but the folder can't be read from it: an empty
    // file, one cut within the attribute's name, a dead link, a directory.
    const std::function<void()> cases[] = {
        [&] { std::ofstream(path).close(); },
        [&] { std::ofstream(path) << "<GPU HDPI=\"0\" Sampl"; },
        [&] { std::filesystem::create_symlink("/no drive/GPU.xml", path); },
        [&] { std::filesystem::create_directory(path); },
    };
    for (const auto& spoil : cases) {
        SCOPED_TRACE(&spoil - cases);
        std::filesystem::remove(path);
        spoil();
        try {
            const ZString folder = GetSampleRoot();
            ADD_FAILURE() << folder.ToUtf8();
        } catch (const ZException& exception) {
            EXPECT_GE(exception.GetMessage().Find(u"GPU.xml"), 0);
        }
        // The interface can do without.
        EXPECT_EQ(GpuSettings.Load().GetAttributeInt("FPS", 30), 30);
    }
    std::filesystem::remove(path);
    std::ofstream(path).close();
    SetSampleRoot("/samples");
    EXPECT_EQ(GetSampleRoot(), "/samples");
}

TEST_F(SharedFoldersTest, OfADamagedFileEverybodyGetsWhatIsLeft)
{
    const std::string path = GpuSettings.GetPath().ToUtf8();
    // The cut is in the last value, so SampleRoot before it is whole and can still be used.
    const std::string damaged = "<GPU HDPI=\"0\" SampleRoot=\"/samples\" FPS=\"6";
    EXPECT_EQ(GetSampleRoot(), GetSystemPath(ZFolder::Music) + "/Samples");
    std::ofstream(path) << damaged;
    EXPECT_EQ(GetSampleRoot(), "/samples");
    EXPECT_EQ(Load(GpuSettings.GetPath()), damaged);

    SetSampleRoot("~/other");
    EXPECT_EQ(GetSampleRoot(), GetSystemPath(ZFolder::Home) + "/other");
    EXPECT_EQ(GpuSettings.Load().GetAttributeText("HDPI"), "0");
    EXPECT_EQ(Load(GpuSettings.GetPath() + ".damaged"), damaged);
    // A sound file needs no copy.
    SetSampleRoot("/samples");
    EXPECT_FALSE(std::filesystem::exists(path + ".damaged.1"));
}
