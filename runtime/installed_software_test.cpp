#include "data/test_folder.h"
#include "runtime/folders.h"
#include "runtime/installed_software.h"

class InstalledSoftware : public FolderTest { };

TEST_F(InstalledSoftware, ReadsTheRegistry)
{
    const ZString file = Save("registry.xml",
        "<registry><key path=\"Software\\Product\">"
        "<value name=\"UninstallString\" type=\"1\" data=\"C:\\Programs\\Product\\setup.exe\"/>"
        "<value name=\"Lines\" type=\"7\" data=\"first&#10;second\"/>"
        "<value name=\"Small\" type=\"4\" data=\"4294967295\"/>"
        "<value name=\"Large\" type=\"11\" data=\"18446744073709551615\"/>"
        "<value name=\"Bytes\" type=\"3\" data=\"00\"/>"
        "</key></registry>");
    struct { const char* name; const char* expected; } cases[] = {
        {"uninstallstring", "C:\\Programs\\Product\\setup.exe"}, {"Lines", "first"}, {"Small", "-1"}, {"Large", "-1"}, {"Bytes", ""},
    };
    for (auto& c : cases)
        EXPECT_EQ(ReadRegistryValue(file, "software\\PRODUCT", c.name), c.expected) << c.name;
    EXPECT_THROW(ReadRegistryValue(file, "software\\PRODUCT", "missing"), ZException);
    EXPECT_THROW(ReadRegistryValue(file, "software", "UninstallString"), ZException);
    EXPECT_THROW(ReadRegistryValue(Path("missing"), "software\\PRODUCT", "Lines"), ZException);
}

// The home folder is the test program's own.
TEST_F(InstalledSoftware, FindsTheInstallationFolder)
{
    const auto install = [](const ZString& folder) {
        ZFile::CreatePath(folder);
        ZFileStream(ZFile::CombinePath(folder, "setup.state"), ZFileMode::Create);
        return folder;
    };
    const ZString programs = ZFile::CombinePath(GetSystemPath(ZFolder::Programs), "Corvinta");
    const ZString usual = install(ZFile::CombinePath(programs, "Corvinta Usual"));
    const ZString shortName = install(ZFile::CombinePath(programs, "Short"));
    const ZString listed = install(Path("listed"));
    ZFile::CreatePath(GetSystemPath(ZFolder::Data));
    ZFile::Copy(Save("registry.xml",
        "<registry><key path=\"software\\microsoft\\windows\\currentversion\\uninstall\\Listed\">"
        "<value name=\"UninstallString\" type=\"1\" data=\"" + listed.ToUtf8() + "/setup.exe\"/></key></registry>"),
        ZFile::CombinePath(GetSystemPath(ZFolder::Data), "registry.xml"));

    EXPECT_EQ(GetSoftwareInstallationPath("Corvinta Usual"), usual);
    EXPECT_EQ(GetSoftwareInstallationPath("Corvinta Short"), shortName);
    EXPECT_EQ(GetSoftwareInstallationPath("Listed"), listed);
    EXPECT_THROW(GetSoftwareInstallationPath("Corvinta Missing"), ZException);
}
