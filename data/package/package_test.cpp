#include "data/package/package.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/stream/memory_stream.h"
#include "foundation/threads/thread_pool.h"
#include <gtest/gtest.h>

namespace {

class Package : public testing::Test {
protected:
    void SetUp() override
    {
        m_folder = ZString::FromUtf8(testing::TempDir()) + u"package_test";
        ZFile::CreateFolder(m_folder);
        m_file = ZFile::CombinePath(m_folder, "test.pkgm");
        m_target = ZFile::CombinePath(m_folder, "target");
    }
    void TearDown() override { ZFile::DeleteFolder(m_folder); }

    static ZPackageSource Source()
    {
        return [](const ZXmlItem& item) -> std::unique_ptr<ZStream> {
            if (item.GetName() != "file")
                return nullptr;
            auto stream = std::make_unique<ZMemoryStream>();
            const std::string content = Content(item.GetAttributeInt("length"));
            stream->Write(content.data(), content.size());
            stream->Seek(0);
            return stream;
        };
    }

    // Compresses a little.
    static std::string Content(int length)
    {
        std::string content(length, 0);
        uint32_t state = length;
        for (char& c : content) {
            state = state * 1664525 + 1013904223;
            c = char(state >> 25);
        }
        return content;
    }

    static ZXmlItem Index(std::initializer_list<std::pair<const char*, int>> files)
    {
        ZXmlItem index("package");
        for (auto& [path, length] : files) {
            ZXmlItem& item = index.AddSubItem("file");
            item.SetAttribute("path", path);
            item.SetAttribute("length", length);
        }
        return index;
    }

    void Write(ZXmlItem index, int32_t flags = ZPackage_Default)
    {
        ZAtomicFileStream file(m_file);
        WritePackage(index, file, Source(), m_pool, flags);
        file.Commit();
    }

    static std::string Read(const ZString& path)
    {
        ZFileStream file(path);
        ZMemoryStream bytes;
        file.CopyTo(bytes);
        return std::string(bytes.GetBytes());
    }

    void WriteFile(const ZString& path, std::string_view bytes)
    {
        ZAtomicFileStream file(path);
        file.Write(bytes.data(), bytes.size());
        file.Commit();
    }

    ZString m_folder, m_file, m_target;
    ZThreadPool m_pool;
};

}

TEST_F(Package, RoundTripWithAllFlags)
{
    // Sizes around the pieces in which contents are compressed and read.
    const std::initializer_list<std::pair<const char*, int>> files = {
        {"empty", 0}, {"one", 1}, {"sub/piece", 524288}, {"sub/more", 524289}, {"buffer", 1048576}, {"long", 3000000}};
    for (int32_t flags : {0, 1, 2, 3, 7, 9, 19, 27}) {
        SCOPED_TRACE(flags);
        ZXmlItem index = Index(files);
        index.AddSubItem("dir").SetAttribute("path", "folder/in/folder");
        Write(index, flags);
        ZPackage package;
        package.Open(m_file);
        EXPECT_EQ(package.GetPackageFlags(), flags);
        ZXmlItem records("records");
        ZXmlItem& record = records.AddSubItem("record");
        ExtractPackage(package, m_target, {.record = &record});
        for (auto& [path, length] : files)
            EXPECT_TRUE(Read(ZFile::CombinePath(m_target, path)) == Content(length)) << path;
        EXPECT_TRUE(ZFile::IsFolder(ZFile::CombinePath(m_target, "folder/in/folder")));
        EXPECT_EQ(records.GetAttributeInt64("size"), 1 + 524288 + 524289 + 1048576 + 3000000);
        EXPECT_EQ(record.GetAttributeInt("count"), 6);
        ZFile::DeleteFolder(m_target);
    }
}

TEST_F(Package, OpensWhateverStreamHoldsIt)
{
    for (int32_t flags : {0, int32_t(ZPackage_Default)}) {
        ZMemoryStream stream;
        ZXmlItem index = Index({{"one", 1}, {"long", 3000000}});
        WritePackage(index, stream, Source(), m_pool, flags);
        ZPackage package;
        package.LoadIndex(stream);
        ExtractPackage(package, m_target);
        for (int length : {1, 3000000})
            EXPECT_TRUE(Read(ZFile::CombinePath(m_target, length == 1 ? "one" : "long")) == Content(length)) << flags;
        ZFile::DeleteFolder(m_target);
    }
}

// The whole content at once takes another way than its parts.
TEST_F(Package, ContentIsReadInAnyParts)
{
    const std::string content = Content(300000);
    for (int32_t flags : {0, 3, 19}) {
        SCOPED_TRACE(flags);
        Write(Index({{"a", 300000}, {"b", 10}}), flags);
        ZPackage package;
        package.Open(m_file);
        const auto stream = package.OpenItem(package.GetSubItem("file"));
        std::string read(content.size() + 1, 0);
        for (const int64_t start : {0, 200000, 0, 299999, 0}) {
            stream->Seek(start);
            const int64_t count = start ? 50000 : int64_t(read.size());
            const int64_t delivered = stream->Read(read.data(), count);
            EXPECT_EQ(delivered, std::min<int64_t>(count, 300000 - start));
            EXPECT_TRUE(read.compare(0, size_t(delivered), content, size_t(start), size_t(delivered)) == 0) << start;
        }
        EXPECT_EQ(stream->Read(read.data(), 1), 0);
        EXPECT_TRUE(stream->IsEnd());
    }
}

TEST_F(Package, SameInputGivesTheSameBytes)
{
    Write(Index({{"a", 2000000}, {"b", 10}}));
    const std::string first = Read(m_file);
    Write(Index({{"a", 2000000}, {"b", 10}}));
    EXPECT_TRUE(Read(m_file) == first);
}

// As at the end of a program, while another thread still writes a backup.
TEST_F(Package, PoolIsStoppedMeanwhile)
{
    ZXmlItem index = Index({{"a", 10}, {"b", 10}, {"c", 10}});
    const auto source = [&](const ZXmlItem& item) {
        m_pool.Stop();
        return Source()(item);
    };
    ZAtomicFileStream file(m_file);
    WritePackage(index, file, source, m_pool);
    file.Commit();
    ZPackage package;
    package.Open(m_file);
    ExtractPackage(package, m_target);
    EXPECT_EQ(Read(ZFile::CombinePath(m_target, "b")), Content(10));
}

// Written by hand from the format: a stored block, a plain index.
TEST_F(Package, SmallestPackage)
{
    const std::string_view bytes("hi\n"
                                 "\0ZBX"
                                 "Xp\0"
                                 "Aname\0sA\0"
                                 "Adestination\0s{userdata}/A\0"
                                 "Xfile\0"
                                 "Aname\0sa.txt\0"
                                 "Aop\0screate\0"
                                 "Atime\0s2024-01-02 03:04:06\0"
                                 "Afilesize\0"
                                 "1\3"
                                 "Afilestart\0"
                                 "1\0"
                                 "/~"
                                 "\xE5\xFD\x4E\x7B\x60\x78\x94\x8F\xD8\x8F\x1B\x8B\xA0\x10\x9D\x70"
                                 "\x80\0\0\0\0\0\0\0"
                                 "\0\0\0\0",
        159);
    WriteFile(m_file, bytes);
    ZPackage package;
    package.Open(m_file);
    const ZXmlItem& item = package.GetSubItem("file");
    ZMemoryStream content;
    package.OpenItem(item)->CopyTo(content);
    EXPECT_EQ(content.GetBytes(), "hi\n");
    EXPECT_EQ(item.GetAttributeText("op"), "create");
}

TEST_F(Package, NamesThatLeaveTheFolder)
{
    Write(Index({{"harmless", 1}, {"forged", 1}}));
    ZPackage package;
    package.Open(m_file);
    ZXmlItem& forged = *package.GetSubItem("file").GetNext();
    for (const ZString path :
        {u"../outside", u"a/../../outside", u"/tmp/outside", u"..\\outside", u".\xD800./outside", u""}) {
        SCOPED_TRACE(path.ToUtf8());
        forged.SetAttribute("path", path);
        EXPECT_THROW(ExtractPackage(package, m_target), ZException);
        // Nothing at all is taken from such a package.
        EXPECT_EQ(ZFile::GetEntries(m_folder).size(), 1u);
    }
    // A rare character, not a "/".
    forged.SetAttribute("path", u"..\U0010FE2Foutside");
    ExtractPackage(package, m_target);
    EXPECT_EQ(ZFile::GetEntries(m_target).size(), 2u);
}

TEST_F(Package, DamageIsFound)
{
    for (int32_t flags : {0, 3, 7}) {
        Write(Index({{"a", 300}}), flags);
        const std::string whole = Read(m_file);
        const std::string content = Content(300);
        const ZString damaged = ZFile::CombinePath(m_folder, "damaged.pkgm");
        auto isFoundOrHarmless = [&](const std::string& bytes) {
            ZFileStream file(damaged, ZFileMode::Create);
            file.Write(bytes.data(), bytes.size());
            file.Close();
            try {
                ZPackage package;
                package.Open(damaged);
                ZMemoryStream read;
                package.OpenItem(package.GetSubItem("file"))->CopyTo(read);
                // Stored blocks have no checksum.
                return !(flags & ZPackage_Compressed) || read.GetBytes() == content;
            } catch (const ZException&) {
                return true;
            }
        };
        for (size_t length = 0; length < whole.size(); ++length)
            EXPECT_TRUE(isFoundOrHarmless(whole.substr(0, length))) << length;
        for (size_t i = 0; i < whole.size(); ++i) {
            std::string flipped = whole;
            flipped[i] ^= 1 << i % 8;
            EXPECT_TRUE(isFoundOrHarmless(flipped)) << i;
        }
    }
}

TEST_F(Package, DamagedBlockLeavesTheOldFile)
{
    Write(Index({{"before", 1}, {"a", 300}}));
    std::string bytes = Read(m_file);
    ++bytes[100];
    WriteFile(m_file, bytes);
    ZPackage package;
    package.Open(m_file);
    ZFile::CreateFolder(m_target);
    const ZString target = ZFile::CombinePath(m_target, "a");
    const ZString before = ZFile::CombinePath(m_target, "before");
    WriteFile(target, "old");
    WriteFile(before, "old");
    EXPECT_THROW(ExtractPackage(package, m_target), ZException);
    EXPECT_EQ(Read(before), Content(1));
    EXPECT_EQ(Read(target), "old");
    EXPECT_EQ(ZFile::GetEntries(m_target).size(), 2u);
}

// As when a stick is pulled out, or another program writes the file again.
TEST_F(Package, AFileThatGoesWhileItIsReadIsAFailure)
{
    for (int32_t flags : {0, 3}) {
        Write(Index({{"a", 3000000}}), flags);
        ZPackage package;
        package.Open(m_file);
        const auto content = package.OpenItem(package.GetSubItem("file"));
        char byte;
        content->ReadExactly(&byte, 1);
        ZFileStream(m_file, ZFileMode::Edit).Truncate();
        ZMemoryStream rest;
        EXPECT_THROW(content->CopyTo(rest), ZException);
    }
}

TEST_F(Package, ForgedBlocks)
{
    Write(Index({{"a", 300}}), 0);
    ZPackage package;
    package.Open(m_file);
    const std::pair<int64_t, int64_t> blocks[] = {{-1, 1}, {0, -1}, {INT64_MAX, 1}, {1, INT64_MAX}, {0, 100000}};
    for (auto [start, size] : blocks) {
        ZXmlItem item("file");
        item.SetAttribute("filestart", start);
        item.SetAttribute("filesize", size);
        EXPECT_THROW(package.OpenItem(item), ZException) << start << " " << size;
    }
}

TEST_F(Package, IndexTooLargeToBeRead)
{
    ZXmlItem index("package");
    std::string noise = Content(5000000);
    index.SetValueBuffer(noise.data(), noise.size());
    ZMemoryStream output;
    EXPECT_THROW(WritePackage(index, output, Source(), m_pool), ZException);
}

TEST_F(Package, PresetsAreMerged)
{
    Write(Index({{"a.PRESETS", 5}, {"new.presets", 5}, {"a.txt", 5}}));
    ZFile::CreateFolder(m_target);
    for (const char* name : {"a.PRESETS", "a.txt"})
        WriteFile(ZFile::CombinePath(m_target, name), "old");
    ZPackage package;
    package.Open(m_file);
    ZString merged;
    ZXmlItem record;
    ExtractPackage(package, m_target, {.record = &record, .mergePresets = [&](const ZString& path, ZStream& content) {
                                           merged += GetFileName(path);
                                           EXPECT_EQ(content.GetSize(), 5);
                                       }});
    EXPECT_EQ(merged, "a.PRESETS");
    EXPECT_EQ(record.GetSubItemCount(), 2);
    EXPECT_EQ(Read(ZFile::CombinePath(m_target, "a.PRESETS")), "old");
    EXPECT_EQ(Read(ZFile::CombinePath(m_target, "new.presets")), Content(5));
    EXPECT_EQ(Read(ZFile::CombinePath(m_target, "a.txt")), Content(5));
}
