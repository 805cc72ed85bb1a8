#include "install/apply/old_installations.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/tree/xml_item.h"
#include "runtime/folders.h"
#include <cstdlib>
#include <gtest/gtest.h>

TEST(OldInstallations, ASilentRunDeletesOnlyProductFolders)
{
    const ZString home = ZString::FromUtf8(testing::TempDir()) + "oldInstallations";
    setenv("HOME", home.ToUtf8().c_str(), 1);
    const ZString programs = GetSystemPath(ZFolder::Programs) + "/Corvinta";
    ZXmlItem definition;
    for (const char* name : {"Old Audio Plugins", "Other", "../Corvinta/Outside Audio Plugins", "Missing"}) {
        definition.AddSubItem("uninstall").SetValue(name);
        if (ZString(name) != "Missing") {
            ZFile::CreatePath(programs + u'/' + name);
            ZFileStream(programs + u'/' + name + "/setup.state", ZFileMode::Create).Close();
        }
    }
    // The lookup drops the maker's name, which makes ".." of this.
    definition.AddSubItem("uninstall").SetValue(".Corvinta ./My Audio Plugins");
    ZFile::CreatePath(programs + "/../My Audio Plugins");
    ZFileStream(programs + "/../My Audio Plugins/setup.state", ZFileMode::Create).Close();
    ZSilentDialogs dialogs;
    // Nobody agrees.
    EXPECT_EQ(RemoveOldInstallations(definition, dialogs, false), ZOldInstallations::KeptByUser);
    EXPECT_EQ(RemoveOldInstallations(definition, dialogs, true), ZOldInstallations::Removed);
    EXPECT_FALSE(ZFile::Exists(programs + "/Old Audio Plugins"));
    EXPECT_TRUE(ZFile::Exists(programs + "/Other"));
    EXPECT_TRUE(ZFile::Exists(programs + "/Outside Audio Plugins"));
    EXPECT_TRUE(ZFile::Exists(programs + "/../My Audio Plugins"));
    ZFile::DeleteFolder(programs);
    EXPECT_EQ(RemoveOldInstallations(definition, dialogs, false), ZOldInstallations::None);
}
