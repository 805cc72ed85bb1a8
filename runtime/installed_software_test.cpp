#include "runtime/installed_software.h"
#include "data/file/testing/test_folder.h"
#include "runtime/folders.h"
#include "runtime/registry_key.h"

// The home folder is the test program's own.
class InstalledSoftware : public FolderTest {
protected:
    void SetRegistry(const std::string& text)
    {
        ZFile::CreatePath(GetSystemPath(ZFolder::Data));
        ZFile::CopyToFolder(Save("registry.xml", text), GetSystemPath(ZFolder::Data));
    }
};

TEST_F(InstalledSoftware, ReadsTheRegistry)
{
    ZRegistryKey key;
    EXPECT_THROW(key.Open({}, "software"), ZException);
    SetRegistry("<registry><key path=\"Software\\Product\">"
                "<value name=\"UninstallString\" type=\"1\" data=\"C:\\Programs\\Product\\setup.exe\"/>"
                "<value name=\"Lines\" type=\"7\" data=\"first&#10;second\"/>"
                "<value name=\"Small\" type=\"4\" data=\"4294967295\"/>"
                "<value name=\"Large\" type=\"11\" data=\"18446744073709551615\"/>"
                "<value name=\"Bytes\" type=\"3\" data=\"00\"/>"
                "</key></registry>");
    struct {
        const char* name;
        const char* expected;
    } cases[] = {
        {"uninstallstring", "C:\\Programs\\Product\\setup.exe"},
        {"Lines", "first"},
        {"Small", "-1"},
        {"Large", "-1"},
        {"Bytes", ""},
    };
    key.Open({}, "software");
    EXPECT_THROW(key.GetValue("Lines"), ZException);
    key.Open(key.GetHandle(), "PRODUCT");
    EXPECT_THROW(key.Open({}, "soft"), ZException);
    for (auto& c : cases)
        EXPECT_EQ(key.GetValue(c.name), c.expected) << c.name;
    key.Close();
    EXPECT_THROW(key.GetValue("Lines"), ZException);
}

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
    SetRegistry("<registry><key path=\"software\\microsoft\\windows\\currentversion\\uninstall\\Listed\">"
                "<value name=\"UninstallString\" type=\"1\" data=\""
        + listed.ToUtf8() + "/setup.exe\"/></key></registry>");

    EXPECT_EQ(GetSoftwareInstallationPath("Corvinta Usual"), usual);
    EXPECT_EQ(GetSoftwareInstallationPath("Corvinta Short"), shortName);
    EXPECT_EQ(GetSoftwareInstallationPath("Listed"), listed);
    EXPECT_THROW(GetSoftwareInstallationPath("Corvinta Missing"), ZException);
}
