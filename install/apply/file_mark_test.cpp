#include "install/apply/file_mark.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "data/file/testing/test_folder.h"
#include "platform/folder_exchange.h"
#include <thread>

class FileMarkTest : public FolderTest {
protected:
    ZString SaveWithTime(const char* path, const char* content, int64_t time)
    {
        const ZDateTime lastWrite = ZDateTime::FromSeconds(ZDateTime::SecondsAt1970 + time);
        ZFile::SetTimes(Save(path, content), &lastWrite);
        return Path(path);
    }
};

TEST_F(FileMarkTest, LearnsNoTimeOfWhatTakesTheFilesPlaceMeanwhile)
{
    SaveWithTime("addon/sound", "ours", 1000);
    SaveWithTime("takes/sound", "mine", 2000);
    const ZString path = Path("addon/sound");
    const ZString digest = ZFileMark::Read(path).digest;
    std::jthread neighbour([this](const std::stop_token& end) {
        while (!end.stop_requested())
            platform::Exchange(ToSystemPath(Path("addon")), ToSystemPath(Path("takes")));
    });
    for (int i = 0; i < 2000; ++i) {
        ZFileMark mark = {.size = 4, .time = 0, .digest = digest};
        ASSERT_EQ(mark.Recognize(path) ? mark.time : 1000, 1000);
    }
}

TEST_F(FileMarkTest, TheTimeOfAnotherUsersFileCountsOnlyForHis)
{
    const ZString his = SaveWithTime("his", "ours", 2000);
    const ZString mine = SaveWithTime("mine", "mine", 2000);
    if (!platform::testing::GiveAway(his.ToUtf8().c_str()))
        GTEST_SKIP() << "needs root";
    ZFileMark mark = {.size = 4, .time = 1000, .digest = ZFileMark::Read(his).digest};
    EXPECT_TRUE(mark.Recognize(his));
    EXPECT_EQ(mark.time, 1000);
    for (const ZFileMark& found : {mark, ZFileMark::Read(his)})
        EXPECT_THROW(ZFile::Delete(mine, {{found.AsStatus()}}), ZException);
    ZFile::Delete(his, {{mark.AsStatus()}});
}
