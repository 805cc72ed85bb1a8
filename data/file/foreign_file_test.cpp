#include "data/file/foreign_file.h"
#include "data/file/testing/test_folder.h"
#include "platform/system.h"

class ForeignFile : public FolderTest { };

// A command for a folder of the system could ruin it.
TEST_F(ForeignFile, OnlyTheUsersFoldersAreGivenBackToHim)
{
    const std::string formerHome = std::getenv("HOME");
    const ZString user = ZString::FromFileName(platform::UserName());
    for (const char* name : {"new/Music", "home/Bob's & Ann's", "home/.config/Corvinta/Downloader/PKG"})
        ZFile::CreatePath(Path(name));
    const struct {
        const char* home;
        const char* owner;
        ZString folder;
        ZString command;
    } cases[] = {
        {"new", "root", Path("new/Music"), "-R --from=root " + user + " '" + Path("new/Music") + "'"},
        {"home", "12345", Path("home/Bob's & Ann's"),
            "--from=12345 " + user + " '" + Path("home/Bob'\\''s & Ann'\\''s") + "'"},
        {"home", "root", Path("home/.config/Corvinta/Downloader/PKG"), " '" + Path("home/.config/Corvinta") + "'"},
        {"home", "root", "/dev/shm", ""},
        {"home", "daemon", Path("home/.config"), ""},
        {"home", "root", Path("new/Music"), ""},
        {"home", "root", Path("home/missing"), ""},
        {"home", "root", "/usr/lib", ""},
        {"home", "root", "/", ""},
        {"home", "", "", ""},
        {"home/missing", "root", "/usr/lib", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.folder.ToUtf8());
        setenv("HOME", Path(c.home).ToUtf8().c_str(), 1);
        const ZString text = DescribeWayBack(c.owner, c.folder);
        EXPECT_EQ(text.IsEmpty(), c.command.IsEmpty());
        EXPECT_TRUE(text.EndsWith(c.command)) << text.ToUtf8();
    }
    setenv("HOME", formerHome.c_str(), 1);
}

// It may also hold the backup of a system.
TEST_F(ForeignFile, OfADiskOnlyTheTopFolderIsGivenBack)
{
    ZFile::CreatePath(Path("disk"));
    const platform::testing::SmallDisk disk(Path("disk").ToUtf8(), 1 << 20);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    platform::testing::SetAccess(Path("disk").ToUtf8().c_str(), 0755);
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        try {
            RefuseClosedFolder(Path("disk"));
            return false;
        } catch (const ZException& exception) {
            return exception.GetMessage().EndsWith("sudo chown --from=root nobody '" + Path("disk") + "'");
        }
    }));
}
