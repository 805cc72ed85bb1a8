#pragma once
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "platform/testing/faults.h"
#include <gtest/gtest.h>

// A test with an empty folder of its own.
class FolderTest : public testing::Test {
protected:
    void SetUp() override
    {
        m_folder = ZFile::CombinePath(ZString::FromUtf8(testing::TempDir()), "folder");
        ZFile::CreatePath(m_folder);
    }
    void TearDown() override { ZFile::DeleteFolder(m_folder); }

    ZString Path(const ZString& name) const { return ZFile::CombinePath(m_folder, name); }

    ZString Save(const ZString& name, const std::string& content) const
    {
        const ZString path = Path(name);
        ZFile::CreatePath(GetDirectory(path));
        ZFileStream file(path, ZFileMode::Create);
        file.Write(content.data(), int64_t(content.size()));
        file.Close();
        return path;
    }

    void MakeLink(const char* target, const ZString& name) const
    {
        platform::testing::MakeLink(target, Path(name).ToUtf8().c_str());
    }

    // In place of a file: what can't be replaced by one.
    static void PutPipe(const ZString& path)
    {
        ZFile::Delete(path);
        mkfifo(path.ToUtf8().c_str(), 0600);
    }

    static std::string Load(const ZString& path)
    {
        ZFileStream file(path);
        std::string content(size_t(file.GetSize()), '\0');
        file.ReadExactly(content.data(), int64_t(content.size()));
        return content;
    }

    ZString m_folder;
};
