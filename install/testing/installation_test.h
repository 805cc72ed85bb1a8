#pragma once
#include "data/file/testing/test_folder.h"
#include "data/package/package.h"
#include "data/stream/memory_stream.h"
#include "foundation/threads/thread_pool.h"
#include "install/download/progress.h"
#include "install/testing/test_dialogs.h"
#include "runtime/folders.h"
#include <cstdlib>
#include <map>

// A test that makes a package and installs it. The user's data folder is empty at first.
class InstallationTest : public FolderTest {
protected:
    void SetUp() override
    {
        FolderTest::SetUp();
        // Tests with a server have another.
        setenv("HOME", testing::TempDir().c_str(), 1);
        ZFile::CreatePath(GetSystemPath(ZFolder::UserData));
    }
    void TearDown() override
    {
        ZFile::DeleteFolder(GetSystemPath(ZFolder::UserData));
        FolderTest::TearDown();
    }

    // Each item "file" holds its "content", or else its "path". Gives the path of the package.
    ZString Pack(const ZString& name, ZXmlItem index) const
    {
        // The index goes without them, since a record keeps it: on a full disk the files must fail, not the record.
        std::map<const ZXmlItem*, ZString> contents;
        for (ZXmlItem& item : index.Tree()) {
            if (item.GetName() != "file")
                continue;
            contents[&item] = item.GetAttributeText("content", item.GetAttributeText("path"));
            item.RemoveAttribute("content");
        }
        const auto source = [&](const ZXmlItem& item) -> std::unique_ptr<ZStream> {
            const auto found = contents.find(&item);
            if (found == contents.end())
                return nullptr;
            auto content = std::make_unique<ZMemoryStream>();
            content->WriteText(found->second);
            content->Seek(0);
            return content;
        };
        ZFileStream package(Path(name), ZFileMode::Create);
        // The pool ends its threads here: tests double the process, and a lock that one held would stay locked there.
        ZThreadPool pool;
        WritePackage(index, package, source, pool);
        package.Close();
        return Path(name);
    }

    // A preset file with one preset for each letter.
    static std::string Presets(std::string_view names)
    {
        std::string text = "<presets>";
        for (const char name : names)
            text += std::string("<preset name=\"") + name + "\"/>";
        return text + "</presets>";
    }
    // The names of the presets in a file, in one row.
    static std::string ReadPresets(const ZString& path)
    {
        ZXmlItem root;
        root.LoadFromFile(path);
        std::string names;
        for (const ZXmlItem& preset : root.SubItems("preset"))
            names += preset.GetAttributeText("name").ToUtf8();
        return names;
    }

    // The message of what the action throws, or nothing.
    static std::string GetFailure(const std::function<void()>& action)
    {
        try {
            action();
            return {};
        } catch (const ZException& exception) {
            return exception.GetMessage().ToUtf8();
        }
    }

    TestDialogs dialogs;
    DownloadProgress progress;
};
