/*
 * Checks how the samples folder is turned into an absolute path, stored in GpuSettings and kept
 * right when the home folder or a drive changes. The tests mostly write the attributes
 * "SampleRoot", "SampleRootHome" and "SampleRootMount" themselves, let KeepSharedFolders correct
 * them, and then read the file again. That correction ends with a callback, so KeepAndWait serves
 * the main thread until it has come. Tests that write the settings file delete it at their end,
 * because the next one uses the same path.
 */
#include "runtime/shared_folders.h"
#include "data/file/file.h"
#include "platform/main_thread.h"
#include "runtime/folders.h"
#include "runtime/shared_settings.h"
#include <filesystem>
#include <gtest/gtest.h>

// `meanwhile` runs between the start of the correction and the wait, so a test can change the
// settings before the main thread is served.
static void KeepAndWait(const std::function<void()>& meanwhile = [] { })
{
    bool isDone = false;
    // The callback writes to a local variable by reference, so this function mustn't return before
    // it has been called.
    KeepSharedFolders([&] { isDone = true; });
    meanwhile();
    platform::main_thread::serveUntil([&] { return isDone; });
}

TEST(SharedFolders, AreTypedFromTheHomeFolder)
{
    const ZString home = GetSystemPath(ZFolder::Home);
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

TEST(SharedFolders, MoveWithTheHomeFolder)
{
    const ZString home = GetSystemPath(ZFolder::Home);
    // A folder beside the home folder, so that neither path lies within the other.
    const ZString away = GetDirectory(home) + "/away";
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
        // The getter gives the moved path while the file still holds the former one; only
        // KeepAndWait brings the file up to date, and the getter must not move the path a second
        // time.
        EXPECT_EQ(GetSampleRoot(), expected);
        KeepAndWait();
        // What the instruments read.
        EXPECT_EQ(GpuSettings.Load().GetAttributeText("SampleRoot"), expected);
        EXPECT_EQ(GetSampleRoot(), expected);
    }
    ZFile::Delete(GpuSettings.GetPath());
}

TEST(SharedFolders, AreCorrectedUnlessAnotherIsChosen)
{
    const auto setFolder = [](const char* path) {
        GpuSettings.Change([&](ZXmlItem& tree) {
            tree.SetAttribute("SampleRoot", path);
            tree.SetAttribute("SampleRootMount", "/");
        });
    };
    const auto getMountPoint = [] { return GpuSettings.Load().GetAttributeText("SampleRootMount"); };
    // "/proc" is a mount of its own, so the "/" that setFolder stores beside "/proc/sys" is wrong
    // and has to be replaced.
    setFolder("/proc/sys");
    KeepAndWait();
    EXPECT_EQ(getMountPoint(), "/proc");
    // The user chooses another one before the drive answers.
    setFolder("/proc/sys");
    // The mount point found for "/proc/sys" mustn't be written beside "/dev", so the "/" stored
    // with the new choice stays.
    KeepAndWait([&] { setFolder("/dev"); });
    EXPECT_EQ(GetSampleRoot(), "/dev");
    EXPECT_EQ(getMountPoint(), "/");
    ZFile::Delete(GpuSettings.GetPath());
}

TEST(SharedFolders, KnowTheirDriveWhileItIsAway)
{
    const ZString home = GetSystemPath(ZFolder::Home);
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
    // An ordinary folder with nothing mounted on it, so a drive whose mount point is "~/nas"
    // counts as away.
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
    EXPECT_EQ(FindSharedFolder("/new/Samples").GetProblem(), "");
    for (const char* name : {"/link", "/dead link"})
        ZFile::Delete(home + name);
    ZFile::RemoveFolder(home + "/nas");
    ZFile::Delete(GpuSettings.GetPath());
}
