#include "presets/preset_database.h"
#include "data/file/testing/test_folder.h"
#include "presets/preset_file.h"
#include "presets/testing/test_presets.h"
#include "runtime/folders.h"
#include <filesystem>
#include <thread>

namespace {

const std::string TwoPresets = Xml("<p><preset name='A' v='1'/><preset name='B' v='2'/></p>");

void Append(ZXmlItem& root, const ZString& name)
{
    root.AddSubItem("preset").SetAttribute("name", name);
}

class PresetDatabase : public FolderTest {
protected:
    void Open(const std::string& content) { m_database = ZPresetDatabase::Get("T", Save("T.presets", content)); }
    void Add(const ZString& name)
    {
        m_database->Change([&](ZXmlItem& root) { Append(root, name); });
    }
    ZString Shown() const { return DescribePresets(*m_database->GetRoot()); }
    ZString Stored() const { return DescribePresets(LoadPresetFile(m_database->GetPath())); }

    std::shared_ptr<ZPresetDatabase> m_database;
};

TEST_F(PresetDatabase, ADamagedFileIsKeptAndReportedOnce)
{
    const struct {
        std::string content;
        const char* afterwards;
    } cases[] = {{Xml("<p><preset name='A' v='1'/><preset na"), "A=1 New="}, {"Dear diary", "New="},
        {"<html><body/></html>", "New="}, {std::string("\0ZBXX\3", 6), "New="}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content);
        Open(c.content);
        Shown();
        EXPECT_EQ(Load(Path("T.presets")), c.content);
        EXPECT_TRUE(m_database->TakeWarning().value_or("").ContainsNoCase(Path("T.presets.damaged")));
        Add("New");
        EXPECT_FALSE(m_database->TakeWarning());
        EXPECT_EQ(Stored(), c.afterwards);
        EXPECT_EQ(Load(Path("T.presets.damaged")), c.content);
    }
    EXPECT_EQ(Load(Path("T.presets.damaged.1")), cases[0].content);
    EXPECT_EQ(Load(Path("T.presets.damaged.2")), cases[1].content);
}

TEST_F(PresetDatabase, ACutFileShowsThePresetsBeforeTheCut)
{
    Open(TwoPresets);
    Shown();
    const std::string stored = Load(Path("T.presets"));
    std::vector<ZString> stages;
    for (size_t size = 1; size < stored.size(); ++size) {
        Open(stored.substr(0, size));
        if (const ZString shown = Shown(); stages.empty() || stages.back() != shown)
            stages.push_back(shown);
    }
    EXPECT_EQ(Join(stages, u", "), ", A=1, A=1 B=2");
}

TEST_F(PresetDatabase, AnUnreadableFileIsNeverReplaced)
{
    Open(TwoPresets);
    for (const ZString& folder : {GetDirectory(m_folder), m_folder})
        platform::testing::SetAccess(folder.ToUtf8().c_str(), 0777);
    platform::testing::SetAccess(Path("T.presets").ToUtf8().c_str(), 0);
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        const bool isWarned = Shown().IsEmpty() && m_database->TakeWarning();
        ZFileStream(Path("writable"), ZFileMode::Create);
        return isWarned && !Attempt("test", [&] { Add("New"); });
    }));
    platform::testing::SetAccess(Path("T.presets").ToUtf8().c_str(), 0600);
    EXPECT_EQ(Load(Path("T.presets")), TwoPresets);
}

TEST_F(PresetDatabase, AFileThatCantBeLookedAtIsNotMissing)
{
    // It lies on a drive that is away.
    platform::testing::MakeLink("drive/T.presets", Path("T.presets").ToUtf8().c_str());
    ZFile::CreatePath(Path("drive"));
    m_database = ZPresetDatabase::Get("T", Path("T.presets"));
    EXPECT_EQ(Shown(), "");
    EXPECT_TRUE(m_database->TakeWarning());
    EXPECT_THROW(Add("New"), ZException);
    EXPECT_FALSE(ZFile::Exists(Path("drive/T.presets")));
}

TEST_F(PresetDatabase, AFailedChangeLeavesFileAndVersion)
{
    Open(TwoPresets);
    const ZPresetRef before = m_database->GetRoot();
    {
        const platform::testing::FullDisk full(10);
        EXPECT_THROW(Add("New"), ZException);
    }
    const auto nestTooDeeply = [](ZXmlItem& root) {
        ZXmlItem* item = &root;
        for (int i = 0; i < 2000; ++i)
            item = &item->AddSubItem("Directory");
    };
    EXPECT_THROW(m_database->Change(nestTooDeeply), ZException);
    EXPECT_EQ(m_database->GetRoot(), before);
    EXPECT_EQ(Stored(), "A=1 B=2");
}

TEST_F(PresetDatabase, AKillInTheMiddleOfAStoreLeavesTheOldFile)
{
    // The damaged file is copied before the store.
    for (const std::string& content : {TwoPresets, TwoPresets.substr(0, TwoPresets.size() - 2)}) {
        Open(content);
        for (const int64_t written : {0, 1, 40}) {
            platform::testing::RunAndKill([&] {
                const platform::testing::FullDisk full(written);
                std::signal(SIGXFSZ, [](int) { std::raise(SIGKILL); });
                Attempt("test", [&] { Add("Lost"); });
            });
            EXPECT_EQ(Load(Path("T.presets")), content);
            EXPECT_FALSE(ZFile::Exists(Path("T.presets.damaged")));
        }
        // The killed programs' locks are gone.
        Add("C");
        EXPECT_EQ(Stored(), "A=1 B=2 C=");
    }
}

TEST_F(PresetDatabase, AChangeFindsItsPresetInWhatOthersHaveStored)
{
    Open(TwoPresets);
    EXPECT_EQ(ZPresetDatabase::Get("Other", Path("T.presets")), m_database);
    const ZPresetRef old = m_database->GetRoot();
    const auto remove = [&](int32_t index) {
        m_database->Change([&](ZXmlItem& root) { GetAgain(root, FindPresetByIndex(*old, index)).Remove(); });
    };
    Save("T.presets", Xml("<p><preset name='X' v='9'/><preset name='Y' v='8'/><preset name='B' v='2'/></p>"));
    EXPECT_THROW(remove(0), ZException);
    remove(1);
    EXPECT_EQ(Shown(), "X=9 Y=8");
    Save("T.presets", TwoPresets);
    EXPECT_EQ(Shown(), "A=1 B=2");
}

TEST_F(PresetDatabase, OtherThreadsAndProgramsLoseNothing)
{
    constexpr int Each = 15;
    Open("");
    const auto addDirectly = [&] {
        for (int i = 0; i < Each; ++i) {
            const ZPresetFileLock lock;
            ZXmlItem root = LoadPresetFile(Path("T.presets"));
            Append(root, "Other");
            root.SaveToFile(Path("T.presets"));
        }
    };
    const pid_t program = fork();
    if (program == 0) {
        addDirectly();
        _exit(0);
    }
    std::thread thread(addDirectly);
    for (int i = 0; i < Each; ++i)
        Add("Own");
    thread.join();
    waitpid(program, nullptr, 0);
    EXPECT_EQ(m_database->GetRoot()->GetSubItemCount(), 3 * Each);
    // Other users can't hold the lock.
    const std::filesystem::path lockFile = GetDataPath_File_User(".lock").ToUtf8();
    EXPECT_EQ(int(std::filesystem::status(lockFile).permissions()), 0600);
}

TEST_F(PresetDatabase, AFirstFileBeginsWithTheOlderOrTheSharedOne)
{
    ParsePresets(TwoPresets).SaveToFile(ZFile::CombinePath(GetDataPath_Global({}), "Shared.presets"));
    ParsePresets(TwoPresets).SaveToFile(ZFile::CombinePath(GetDataPath_Global({}), "Old.presets"));
    ParsePresets("<p><preset name='C' v='3'/></p>").SaveToFile(GetDataPath_File_User("Oldpresets.xml"));
    m_database = ZPresetDatabase::Get("Later");
    EXPECT_EQ(Shown(), "");
    ParsePresets(TwoPresets).SaveToFile(ZFile::CombinePath(GetDataPath_Global({}), "Later.presets"));
    EXPECT_EQ(Shown(), "A=1 B=2");
    // The administrator's drive is away.
    platform::testing::MakeLink(
        "no drive", ZFile::CombinePath(GetDataPath_Global({}), "Away.presets").ToUtf8().c_str());
    for (const auto& [product, expected] :
        {std::pair{"Shared", "A=1 B=2 N="}, {"Old", "C=3 N="}, {"None", "N="}, {"Away", "N="}}) {
        m_database = ZPresetDatabase::Get(product);
        Shown();
        EXPECT_FALSE(ZFile::Exists(m_database->GetPath()));
        Add("N");
        EXPECT_EQ(Stored(), expected);
    }
}

}
