#pragma once
#include "data/file/testing/test_folder.h"
#include "install/testing/server_tree.h"
#include "runtime/folders.h"
#include "tools/testserver/test_server.h"
#include <cstdlib>

// A test with a download server in the folder "server" and a user in the folder "home". Programs that it starts find
// both, and no display.
class ServedTest : public FolderTest {
protected:
    void SetUp() override
    {
        FolderTest::SetUp();
        // Before anything asks for the user's folders, which are found once.
        setenv("HOME", Path("home").ToUtf8().c_str(), 1);
        for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY"})
            unsetenv(name);
        for (const ZFolder folder : {ZFolder::UserData, ZFolder::Data})
            ZFile::CreatePath(GetSystemPath(folder));
        ZFile::CreatePath(Path("server"));
        http = std::make_unique<TestServer>(Path("server").ToUtf8());
        server = std::make_unique<ServerTree>(Path("server"));
        server->addons.SetAttribute("server", ZString::FromUtf8(http->GetAddress()));
        SetOnline(true);
    }
    void TearDown() override
    {
        for (const ZFolder folder : {ZFolder::UserData, ZFolder::Data})
            ZFile::DeleteFolder(GetSystemPath(folder));
        FolderTest::TearDown();
    }

    // Offline, the programs get an address where no server listens.
    void SetOnline(bool isOnline) const
    {
        setenv("ZHARBORKEEP_SERVER", isOnline ? http->GetAddress().c_str() : "http://127.0.0.1:9", 1);
    }

    // All files below a folder with their contents, sorted: "A.so=A 17.01;B.so=...". Without the addons' lists.
    std::string Read(const ZString& folder) const
    {
        const ZString path = folder.StartsWith(u"/") ? folder : Path(folder);
        std::string list;
        for (const ZString& name : ZFile::GetFileList(path, path, {.recursive = true}))
            if (!name.StartsWith(u"InstalledAddons/"))
                list += (list.empty() ? "" : ";") + name.ToUtf8() + '=' + Load(path + u'/' + name);
        return list;
    }

    std::unique_ptr<ServerTree> server;
    std::unique_ptr<TestServer> http;
};
