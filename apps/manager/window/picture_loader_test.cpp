#include "apps/manager/window/picture_loader.h"
#include "gui/draw/image.h"
#include "install/download/server.h"
#include "install/testing/served_test.h"
#include "platform/main_thread.h"
#include <map>

using namespace std::chrono_literals;

namespace {

class PictureLoaderTest : public ServedTest {
protected:
    void SetUp() override
    {
        ServedTest::SetUp();
        source.emplace(ZString::FromUtf8(http->GetAddress()));
        loader.emplace(&*source);
    }
    void TearDown() override
    {
        loader.reset();
        ServedTest::TearDown();
    }

    void SavePicture(const ZString& path, int32_t width, int32_t height)
    {
        ZFile::CreatePath(GetDirectory(Path(path)));
        ZBitmap(width, height).SavePngFile(Path(path));
    }

    void Load(const ZString& name)
    {
        const auto receive = [this, name](const ZBitmap& picture) { widths[name] = picture.GetWidth(); };
        loader->Load({"/download/" + name, Path("cache")},
            receivers.emplace_back(std::make_shared<ZPictureLoader::Receiver>(receive)));
    }

    // Shorter than the 21 seconds after which a stalled download is given up.
    static bool WaitUntil(const std::function<bool()>& condition)
    {
        using namespace platform::main_thread;
        for (const auto end = Clock::now() + 20s; Clock::now() < end;)
            if (serveUntil(condition, Clock::now() + 10ms))
                return true;
        return false;
    }

    std::optional<ZServer> source;
    std::optional<ZPictureLoader> loader;
    std::vector<std::shared_ptr<ZPictureLoader::Receiver>> receivers;
    std::map<ZString, int32_t> widths;
};

}

TEST_F(PictureLoaderTest, StalledDownloadsHoldUpNoOtherPicture)
{
    for (const char* path : {"server/download/stalled.png", "server/download/new.png", "cache/kept.png"})
        SavePicture(path, 8, 8);
    http->AddFault({.path = "stalled.png", .stallAt = 1});
    Load("stalled.png");
    Load("new.png");
    EXPECT_TRUE(WaitUntil([&] { return widths.contains("new.png"); }));

    for (int32_t i = 0; i < 20; ++i)
        Load("stalled.png");
    Load("kept.png");
    EXPECT_TRUE(WaitUntil([&] { return widths.contains("kept.png"); }));

    // Tiles that are gone make room for others.
    receivers.clear();
    SavePicture("server/download/later.png", 8, 8);
    Load("later.png");
    EXPECT_TRUE(WaitUntil([&] { return widths.contains("later.png"); }));
}

TEST_F(PictureLoaderTest, BrokenAndHugePicturesAreDeletedAndLargeOnesShrunk)
{
    Save("cache/broken.png", "\x89PNG and no more");
    SavePicture("cache/huge.png", 3000, 3000);
    SavePicture("cache/large.png", 4000, 10);
    for (const char* name : {"broken.png", "huge.png", "large.png"})
        Load(name);
    EXPECT_TRUE(WaitUntil([&] {
        return !widths.empty() && !ZFile::Exists(Path("cache/broken.png")) && !ZFile::Exists(Path("cache/huge.png"));
    }));
    EXPECT_EQ(widths, (std::map<ZString, int32_t>{{"large.png", 1120}}));
}

TEST_F(PictureLoaderTest, PicturesOutOfViewAreKeptForAStartWithoutAServer)
{
    SavePicture("server/download/far.png", 8, 8);
    loader->Prefetch({{"/download/missing.png", Path("cache")}, {"/download/far.png", Path("cache")}});
    EXPECT_TRUE(WaitUntil([&] { return ZFile::Exists(Path("cache/far.png")); }));
}
