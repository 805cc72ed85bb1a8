/*
 * Builds records by hand, reads them as ZRecordedFolder and checks whether the folder counts as
 * out of reach and what Store writes back. The cases rely on "/" and "/proc" being mounted and on
 * "/no drive" not existing.
 */
#include "install/apply/recorded_folder.h"
#include "data/file/testing/test_folder.h"
#include "data/tree/xml_item.h"
#include "runtime/folders.h"
#include <filesystem>

using RecordedFolderTest = FolderTest;

TEST_F(RecordedFolderTest, IsOutOfReachOnlyWhileItsDriveIsAway)
{
    Save("full/file", "");
    ZFile::CreatePath(Path("empty"));
    std::filesystem::create_symlink("/no drive/folder", Path("link").ToUtf8());
    // "full" can be reached because it has entries, whatever its mount point; "empty" and
    // "deleted" count as away only when nothing is mounted at the recorded place. The 300 letters
    // are more than a file name may have, an error that IsAway doesn't take for a deletion.
    const struct {
        ZString path;
        const char* mountPoint;
        bool isOutOfReach;
    } cases[] = {
        {Path("deleted"), "/", false},
        {Path("deleted"), "/proc", false},
        {Path("deleted"), "/no drive", true},
        {Path("empty"), "/no drive", true},
        {Path("full"), "/no drive", false},
        // As an instrument has chosen it.
        {Path("deleted"), "", false},
        {"/no drive/deleted", "", true},
        {Path("link"), "/", true},
        {Path("link/folder"), "/", true},
        // Stands for a drive that doesn't answer: the system can't tell whether the folder exists.
        {Path(std::string(300, 'x').c_str()), "/", true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.path.ToUtf8() + ' ' + c.mountPoint);
        ZXmlItem item("folder");
        item.SetAttribute("path", c.path);
        item.SetAttribute("mount", c.mountPoint);
        // What is out of reach stays so when the record is saved meanwhile.
        for (int i = 0; i < 2; ++i) {
            // The second round reads what Store wrote: while the drive is away, that must be the
            // former mount point, not the present one.
            const ZRecordedFolder folder(item, "path");
            EXPECT_EQ(folder.GetPath(), c.path);
            EXPECT_EQ(!folder.GetProblem().IsEmpty(), c.isOutOfReach);
            folder.Store(item, "path");
        }
    }
}

TEST_F(RecordedFolderTest, MovesAlongWithTheHomeFolder)
{
    const ZString home = GetSystemPath(ZFolder::Home);
    ZXmlItem item("folder");
    ZRecordedFolder(home + "/VST").Store(item, "path");
    EXPECT_EQ(item.GetAttributeText("path"), "~/VST");
    // The folder is on the home folder's drive, so no mount point is kept.
    EXPECT_FALSE(item.HasAttribute("mount"));
    EXPECT_EQ(ZRecordedFolder(item, "path").GetPath(), home + "/VST");
    item.SetAttribute("path", "relative");
    EXPECT_THROW(ZRecordedFolder(item, "path"), ZException);
}
