#include "install/apply/file_mark.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "data/file/testing/test_folder.h"
#include "platform/folder_exchange.h"
#include <thread>

using FileMarkTest = FolderTest;

TEST_F(FileMarkTest, LearnsNoTimeOfWhatTakesTheFilesPlaceMeanwhile)
{
    const auto save = [&](const char* path, const char* content, int64_t time) {
        const ZDateTime lastWrite = ZDateTime::FromSeconds(ZDateTime::SecondsAt1970 + time);
        ZFile::SetTimes(Save(path, content), &lastWrite);
    };
    save("addon/sound", "ours", 1000);
    save("takes/sound", "mine", 2000);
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
