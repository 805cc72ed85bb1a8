#pragma once
#include "data/stream/memory_stream.h"
#include "data/package/package.h"
#include "data/file/test_folder.h"
#include "foundation/threads/thread_pool.h"
#include "install/apply/preset_merger.h"
#include "install/download/progress.h"
#include "install/testing/test_dialogs.h"
#include "runtime/folders.h"

// Appends, so that a test sees what was merged into what.
class TestMerger : public ZPresetMerger {
public:
    void MergePresetFile(const ZString& path, ZStream& content, const ZDateTime&, ZDialogs&) override
    {
        if (onMerge)
            onMerge();
        merged += GetFileName(path) + ';';
        ZFileStream file;
        file.OpenForAppend(path);
        content.CopyTo(file);
        file.Close();
    }
    void AddPresets(const ZString& path, ZXmlItem& presets) override
    {
        merged += GetFileName(path) + '+' + ZString::FromInt(presets.GetSubItemCount()) + ';';
    }

    // The names of the files, with the number of presets where a tree was added: "a.presets;b.presets+2;"
    ZString merged;
    std::function<void()> onMerge;
};

// A test that makes a package and installs it. The user's data folder is empty at first.
class InstallationTest : public FolderTest {
protected:
    void SetUp() override
    {
        FolderTest::SetUp();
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
        const auto source = [](const ZXmlItem& item) -> std::unique_ptr<ZStream> {
            if (item.GetName() != "file")
                return nullptr;
            auto content = std::make_unique<ZMemoryStream>();
            content->WriteText(item.GetAttributeText("content", item.GetAttributeText("path")));
            content->Seek(0);
            return content;
        };
        ZFileStream package(Path(name), ZFileMode::Create);
        // Its threads end here: tests double the process, and a lock that one of them held would stay locked there.
        ZThreadPool pool;
        WritePackage(index, package, source, pool);
        package.Close();
        return Path(name);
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

    TestMerger merger;
    TestDialogs dialogs;
    DownloadProgress progress;
};
