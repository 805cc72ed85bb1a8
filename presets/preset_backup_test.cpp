#include "presets/preset_backup.h"
#include "data/file/testing/test_folder.h"
#include "data/package/package.h"
#include "foundation/threads/thread_pool.h"
#include "presets/preset_file.h"
#include "presets/preset_tree.h"
#include "presets/testing/test_presets.h"

namespace {

const std::string OnePreset = Xml("<p><preset name='A' v='1'/></p>");

class PresetBackup : public FolderTest {
protected:
    ZString Backup() const { return BackupPresets(Path("data"), Path("backup")); }
    ZString Restore() const { return RestorePresets(Path("data"), Path("backup")); }
    ZString Stored(const ZString& name) const { return DescribePresets(LoadPresetFile(Path("data/" + name))); }
    ZString ListFiles() const { return Join(ZFile::GetFileList(m_folder, m_folder, {.recursive = true}), u" "); }
};

TEST_F(PresetBackup, DeletedFilesComeBackByteForByte)
{
    for (const char* name :
        {"T.presets", "Sub/U.PRESETS", "Oldpresets.xml", "PRESETBACKUP/T.presets", "!temp/T.presets"})
        Save(ZString("data/") + name, OnePreset);
    EXPECT_EQ(Backup(), "Backup has been successful, processed 2 preset files:\n\nSub/U.PRESETS, T.presets");
    ZFile::DeleteFolder(Path("data"));
    EXPECT_EQ(Restore(), "Restore has been successful, processed 2 preset files:\n\nSub/U.PRESETS, T.presets");
    EXPECT_EQ(Load(Path("data/Sub/U.PRESETS")), OnePreset);
}

TEST_F(PresetBackup, WhatCantBeOpenedIsNamedAndTheRestIsSaved)
{
    Save("data/T.presets", OnePreset);
    Save("data/locked/U.presets", OnePreset);
    Save(ZString::FromFileName("data/Fl\xF6te.presets"), OnePreset);
    platform::testing::MakeLink("gone", Path("data/link.presets").ToUtf8().c_str());
    platform::testing::SetAccess(Path("data/locked").ToUtf8().c_str(), 0);
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        const ZString report = Backup();
        return report.StartsWith(u"There have been errors") && report.ContainsNoCase(u"data/locked\"")
            && report.ContainsNoCase(u"data/link.presets\"") && report.ContainsNoCase(u"not valid UTF-8")
            && report.EndsWith(u"Processed 1 preset files:\n\nT.presets");
    }));
    platform::testing::SetAccess(Path("data/locked").ToUtf8().c_str(), 0700);
}

TEST_F(PresetBackup, RestoringMergesAndKeepsEveryFormerFile)
{
    ZXmlItem packed = ParsePresets("<p><preset name='A' v='1' info='warm' Favourite='1'/><preset name='A' v='2'/>"
                                   "<preset name='B' v='3'/></p>");
    CompactDatabase(packed);
    packed.SaveToFile(Save("data/T.presets", ""));
    Backup();
    Save("data/T.presets", Xml("<p><preset name='A' v='7'/><preset name='New' v='8'/></p>"));
    for (int i = 0; i < 2; ++i) {
        Restore();
        EXPECT_EQ(Stored("T.presets"), "A=1* New=8 A=2 B=3");
    }
    const ZXmlItem restored = LoadPresetFile(Path("data/T.presets"));
    EXPECT_EQ(restored.begin()->GetAttributeText("info"), "warm");
    EXPECT_EQ(restored.begin()->GetAttributeText("ExchangeIndex"), "0");
    EXPECT_EQ(Stored("PRESETBACKUP/T.presets.1"), "A=7 New=8");
}

TEST_F(PresetBackup, AFullDiskLeavesTheOlderBackup)
{
    Save("data/T.presets", OnePreset);
    Save("backup", "older");
    {
        const platform::testing::FullDisk full(20);
        EXPECT_THROW(Backup(), ZException);
    }
    EXPECT_EQ(Load(Path("backup")), "older");
    try {
        Restore();
        ADD_FAILURE();
    } catch (const ZException& exception) {
        EXPECT_TRUE(exception.GetMessage().ContainsNoCase(Path("backup")));
    }
}

TEST_F(PresetBackup, ADamagedFileIsNamedAndNeverReplacesAnOlderBackup)
{
    Save("data/T.presets", Xml("<p><preset name='A' v='1'/><preset na"));
    Save("data/U.presets", OnePreset);
    Save("backup", "older");
    EXPECT_THROW(Backup(), ZException);
    EXPECT_EQ(Load(Path("backup")), "older");

    ZFile::Delete(Path("backup"));
    const ZString report = Backup();
    EXPECT_TRUE(report.StartsWith(u"There have been errors") && report.ContainsNoCase(u"T.presets\" is damaged"));
    ZFile::DeleteFolder(Path("data"));
    EXPECT_TRUE(Restore().StartsWith(u"Restore has been successful"));
    EXPECT_EQ(Stored("T.presets") + Stored("U.presets"), "A=1A=1");
}

TEST_F(PresetBackup, PresetsComeBackHoweverTheirFileIsDamaged)
{
    const struct {
        const char* file;
        const char* restored;
    } cases[] = {
        {"<p><preset name='B' v='2'/><preset", "B=2 A=1"},
        // What can be read of these is no good for a merge.
        {"<p><Directory><preset name='B' v='2'/>", "A=1"},
        {"<p><preset name='B' v='2'/><pre\xC0set/></p>", "A=1"},
    };
    Save("data/T.presets", OnePreset);
    Backup();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.file);
        Save("data/T.presets", Xml(c.file));
        EXPECT_TRUE(Restore().StartsWith(u"Restore has been successful"));
        EXPECT_EQ(Stored("T.presets"), c.restored);
        EXPECT_EQ(Load(Path("data/PRESETBACKUP/T.presets")), Xml(c.file));
    }
}

TEST_F(PresetBackup, RestoringHidesNoOlderFileAndSpoilsNoText)
{
    const ZString odd = u" <a&b> \"\u00e9\u4e2d\U0001F3B9\"\t\n ";
    ZXmlItem presets = ParsePresets("<p><Directory><preset v='1' Favourite='1'/></Directory></p>");
    for (ZXmlItem& item : presets.Tree())
        item.SetAttribute("name", odd);
    CompactDatabase(presets);
    presets.SaveToFile(Save("data/T.presets", ""));
    Backup();
    ZFile::Delete(Path("data/T.presets"));
    Save("data/Tpresets.xml", OnePreset);
    Restore();
    EXPECT_EQ(Stored("T.presets"), "A=1 " + odd + "(" + odd + "=1*)");
}

TEST_F(PresetBackup, AHostileBackupWritesOnlySoundPresetFiles)
{
    Save("data/Good.presets", OnePreset);
    ZXmlItem index("PresetBackup");
    for (const ZString& path :
        ZStringArray{"../Out.presets", Path("Out.presets"), "!DownloaderOverride.xml", "./PRESETBACKUP/Good.presets",
            "Good.presets", "Oldpresets.xml", "Next.presets/A.presets", "GPU.xml/A.presets"})
        index.AddSubItem("file").SetAttribute("path", path);
    const auto source = [](const ZXmlItem& item) -> std::unique_ptr<ZStream> {
        const std::string_view text
            = item.GetAttributeText("path") == "Good.presets" ? "<p><preset" : OnePreset.c_str();
        return item.GetParent() ? std::make_unique<ZMemoryStream>(text.data(), text.size()) : nullptr;
    };
    ZThreadPool pool;
    ZFileStream file(Path("backup"), ZFileMode::Create);
    WritePackage(index, file, source, pool);
    file.Close();

    const ZString report = Restore();
    EXPECT_TRUE(report.StartsWith(u"There have been errors") && report.ContainsNoCase(u"Processed 1 "));
    EXPECT_FALSE(report.ContainsNoCase(u"Out.presets"));
    EXPECT_EQ(ListFiles(), "backup data/Good.presets data/Old.presets");
    EXPECT_EQ(Load(Path("data/Good.presets")), OnePreset);
}

}
