#pragma once
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "runtime/folders.h"
#include <gtest/gtest.h>

// The home folder of a test program is a scratch folder. This puts files into it, and takes them away again.
class ScratchHome {
public:
    ScratchHome() { Clear(); }
    ~ScratchHome() { Clear(); }

    static ZString Path(const ZString& name) { return ZFile::CombinePath(GetSystemPath(ZFolder::Home), name); }
    static bool Has(const ZString& name) { return ZFile::Exists(Path(name)); }

    // Empty files; a name that ends in "/" is a folder.
    static void Make(std::initializer_list<ZString> names)
    {
        for (const ZString& name : names)
            if (name.EndsWith(u"/"))
                ZFile::CreatePath(Path(name));
            else
                Write(Path(name), "");
    }

    static void Write(const ZString& path, std::string_view content)
    {
        ZFile::CreatePath(GetDirectory(path));
        ZFileStream file(path, ZFileMode::Create);
        file.Write(content.data(), std::ssize(content));
    }

private:
    static void Clear()
    {
        if (Path({}) != ZFile::NormalizePath(ZString::FromUtf8(testing::TempDir())))
            throw std::logic_error("The home folder is not the test's scratch folder.");
        for (const ZFileEntry& entry : ZFile::GetEntries(Path({})))
            ZFile::DeleteFolder(Path(entry.name));
    }
};
