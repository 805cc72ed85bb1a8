/*
 * Runs FetchPicture against a local HTTP server with one good picture and several bad cases, then
 * checks what is left in the cache folder.
 */
#include "install/download/picture_cache.h"
#include "install/testing/served_test.h"

using PictureCacheTest = ServedTest;

TEST_F(PictureCacheTest, KeepsOnlyPicturesThatArrivedWhole)
{
    ZServer source(ZString::FromUtf8(http->GetAddress()));
    for (const char* name : {"Packs/a.jpg", "Packs/cut.jpg", "Settings.xml"})
        server->WriteFile(name, "from the server");
    server->WriteFile("empty.png", "");
    http->AddFault({.path = "cut.jpg", .dropAt = 4});
    // 9 MiB, just above the limit of 8 MiB.
    server->WriteFile("huge.png", std::string(9 << 20, 'x'));
    // Already in the folder, yet not returned: the name is checked before the kept file is looked
    // for.
    Save("cache/Settings.xml", "mine");
    for (const char* path : {"/download/Packs/cut.jpg", "/download/missing.png", "/download/empty.png",
             "/download/huge.png", "/download/Settings.xml"})
        EXPECT_EQ(FetchPicture(&source, path, Path("cache")), "") << path;

    EXPECT_EQ(FetchPicture(&source, "/download/Packs/a.jpg", Path("cache")), Path("cache/a.jpg"));
    EXPECT_EQ(Read("cache"), "a.jpg=from the server;Settings.xml=mine");
    // With the server gone, only the kept file can satisfy the second fetch.
    http.reset();
    EXPECT_EQ(FetchPicture(&source, "/download/Packs/a.jpg", Path("cache")), Path("cache/a.jpg"));
}
