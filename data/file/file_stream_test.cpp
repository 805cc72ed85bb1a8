#include "data/file/atomic_file.h"
#include "data/file/mapped_file_stream.h"
#include "data/file/room.h"
#include "data/file/testing/test_folder.h"
#include "foundation/text/format.h"
#include <random>

class FileStream : public FolderTest { };
class AtomicFile : public FolderTest { };

// Reading, writing and seeking in any order do what they do to a text in memory.
TEST_F(FileStream, BehavesLikeMemory)
{
    const ZString path = Path("file");
    std::string expected;
    std::mt19937 random(1);
    auto below = [&](size_t limit) { return size_t(random() % (limit + 1)); };
    {
        ZFileStream file(path, ZFileMode::Create);
        size_t position = 0;
        for (int i = 0; i < 3000; ++i) {
            const size_t length = random() % 10 ? below(200) : below(150000);
            switch (random() % 8) {
            case 0:
                position = below(expected.size());
                file.Seek(int64_t(position));
                break;
            case 1:
                if (random() % 50)
                    break;
                file.Truncate();
                expected.resize(position);
                break;
            case 2:
            case 3:
            case 4: {
                std::string read(length, '\0');
                read.resize(size_t(file.Read(read.data(), int64_t(length))));
                ASSERT_TRUE(read == expected.substr(position, length)) << i;
                position += read.size();
                break;
            }
            default: {
                const std::string bytes(length, char(i));
                file.Write(bytes.data(), int64_t(length));
                if (expected.size() < position + length)
                    expected.resize(position + length);
                expected.replace(position, length, bytes);
                position += length;
            }
            }
            ASSERT_EQ(file.GetPosition(), int64_t(position));
            ASSERT_EQ(file.GetSize(), int64_t(expected.size()));
        }
        file.Close();
    }
    EXPECT_TRUE(Load(path) == expected);
}

TEST_F(FileStream, SaysWhatFailed)
{
    const ZString path = Path("missing");
    try {
        ZFileStream file(path);
        FAIL();
    } catch (const ZException& e) {
        EXPECT_EQ(e.GetMessage(),
            "File \"" + path
                + "\" could not be opened. Make sure that it exists.\n"
                  "Error: \"No such file or directory\".");
        EXPECT_EQ(e.GetCode(), ZErrorCode::CannotOpen);
    }
    EXPECT_THROW(ZFileStream(m_folder, ZFileMode::Read), ZException);
    EXPECT_THROW(ZFileStream(m_folder, ZFileMode::Create), ZException);
    // It passes for an empty file, and never ends.
    EXPECT_THROW(ZFileStream("/dev/zero", ZFileMode::Read), ZException);
    EXPECT_THROW(ZFileStream("", ZFileMode::Create), ZException);
    ZFileStream file(Save("file", "x"));
    for (int64_t offset : {int64_t(-2), INT64_MAX})
        EXPECT_THROW(file.Seek(offset, ZSeekOrigin::End), ZException);
    ZFileStream closed;
    EXPECT_THROW(closed.Write("x", 1), ZException);
}

TEST_F(FileStream, ReportsAFullDiskAtTheLatestWhenClosed)
{
    platform::testing::FullDisk full(4096);
    ZFileStream file(Path("file"), ZFileMode::Create);
    // Small enough to wait in the buffer.
    const std::string bytes(8000, 'x');
    file.Write(bytes.data(), int64_t(bytes.size()));
    try {
        file.Close();
        ADD_FAILURE();
    } catch (const ZException& exception) {
        EXPECT_EQ(exception.GetCode(), ZErrorCode::NoRoom);
    }
    EXPECT_FALSE(file.IsOpen());
}

TEST_F(FileStream, RequiresRoomWhereTheDiskTellsThatItHasLess)
{
    constexpr int64_t TooMuch = int64_t(1) << 60;
    EXPECT_NO_THROW(RequireRoom({{Path("a"), 0}}, "nothing"));
    EXPECT_NO_THROW(RequireRoom({{"/proc/a", TooMuch}}, "a disk that tells nothing"));
    try {
        RequireRoom({{Path("not/made yet/a"), 1}, {Path("not/b"), TooMuch - 1}}, "addon Brass");
        ADD_FAILURE();
    } catch (const ZException& exception) {
        EXPECT_EQ(exception.GetCode(), ZErrorCode::NoRoom);
        const ZString expected = ZFormat("There is not enough room in \"{0}\" for addon Brass: {1} MB must be free, ",
            Path("not"), (TooMuch + SpareRoom) >> 20);
        EXPECT_TRUE(exception.GetMessage().StartsWith(expected)) << exception.GetMessage().ToUtf8();
    }
    const platform::testing::SmallDisk disk(m_folder.ToUtf8(), SpareRoom + 8192);
    if (!disk.IsMounted())
        GTEST_SKIP() << "Only root can mount a disk.";
}

// Many are written before the first old one goes.
TEST_F(FileStream, RequiresRoomForNewFilesBesideTheOldOnes)
{
    constexpr int64_t Size = ZFileReplacements::MaxBytes + 4096;
    const platform::testing::SmallDisk disk(m_folder.ToUtf8(), SpareRoom + 2 * Size);
    if (!disk.IsMounted())
        GTEST_SKIP() << "Only root can mount a disk.";
    std::vector<ZNewFile> files;
    for (const char* name : {"a", "b", "c", "d"}) {
        // Holes take no room.
        const ZString path = Save(name, "");
        std::filesystem::resize_file(path.ToUtf8(), Size);
        files.push_back({path, Size});
    }
    EXPECT_NO_THROW(RequireRoom(files, "what fits"));
    files[0].keepsFormer = true;
    EXPECT_THROW(RequireRoom(files, "what doesn't"), ZException);
    EXPECT_THROW(RequireRoom({{files[1].path, 2 * Size + 1}}, "what doesn't"), ZException);
}

// Also where only he can delete it.
TEST_F(FileStream, WritesIntoNoFileOfAnotherUser)
{
    const std::string path = Save("shared/file", "his").ToUtf8();
    platform::testing::SetAccess(path.c_str(), 0666);
    platform::testing::SetAccess(Path("shared").ToUtf8().c_str(), 01777);
    if (!platform::testing::GiveAway(path.c_str()))
        GTEST_SKIP() << "needs root";
    for (const ZFileMode mode : {ZFileMode::Edit, ZFileMode::Create})
        EXPECT_TRUE(platform::testing::RunAsUser(
            [&] { return !Attempt("Open", [&] { ZFileStream(ZString::FromUtf8(path), mode); }); }));
    EXPECT_EQ(Load(ZString::FromUtf8(path)), "his");
}

TEST_F(FileStream, AppendsOrBegins)
{
    for (const char* expected : {"one", "oneone"}) {
        ZFileStream file;
        file.OpenForAppend(Path("file"));
        file.Write("one", 3);
        file.Close();
        EXPECT_EQ(Load(Path("file")), expected);
    }
}

TEST_F(FileStream, OpensItsFileAgainWithoutAPath)
{
    ZFileStream file(Save("file", "one"));
    file.OpenForAppend("");
    file.Write("two", 3);
    file.Open("");
    EXPECT_EQ(file.ReadLineText(), "onetwo");
}

TEST_F(FileStream, MappedFile)
{
    ZMappedFileStream file(Save("file", "0123456789"));
    file.Seek(-3, ZSeekOrigin::End);
    EXPECT_EQ(file.ReadAllText(), "789");
    EXPECT_THROW(file.Write("x", 1), ZException);
    // Replacing the file doesn't touch what is mapped.
    Save("file", "x");
    file.Seek(0);
    EXPECT_EQ(file.ReadAllText(), "0123456789");
    EXPECT_THROW(file.Open(Save("empty", "")), ZException);
    EXPECT_FALSE(file.IsOpen());
}

TEST_F(AtomicFile, TakesTheTargetsPlaceOnlyWhenCommitted)
{
    const ZString path = Save("settings.xml", "old");
    platform::testing::SetAccess(path.ToUtf8().c_str(), 0440);
    {
        ZAtomicFileStream file(path);
        file.Write("new", 3);
        file.Flush();
        // Listings of ".xml" don't see it, and nothing is left of it afterwards.
        EXPECT_EQ(Load(path), "old");
    }
    EXPECT_EQ(ZFile::GetEntries(m_folder).size(), 1u);
    ZFileStream reader(path);
    ZAtomicFileStream file(path);
    file.Write("new", 3);
    file.Commit();
    EXPECT_EQ(Load(path), "new");
    EXPECT_EQ(reader.ReadAllText(), "old");
    EXPECT_EQ(ZFile::GetEntries(m_folder).size(), 1u);
}

TEST_F(AtomicFile, NobodyElseWritesIntoWhatTakesHisFilesPlace)
{
    const ZString path = Save("file", "his");
    platform::testing::SetAccess(path.ToUtf8().c_str(), 0666);
    if (!platform::testing::GiveAway(path.ToUtf8().c_str()))
        GTEST_SKIP() << "needs root";
    ZAtomicFileStream file(path);
    file.Write("mine", 4);
    file.Commit();
    EXPECT_EQ(int(std::filesystem::status(path.ToUtf8()).permissions()), 0644);
}

TEST_F(AtomicFile, KeepsTheOldContentWhateverHappens)
{
    const ZString path = Save("settings.xml", "old");
    const std::string bytes(200000, 'x');
    auto save = [&] {
        ZAtomicFileStream file(path);
        file.Write(bytes.data(), int64_t(bytes.size()));
        file.Write("end", 3);
        file.Commit();
    };
    {
        platform::testing::FullDisk full(100000);
        EXPECT_THROW(save(), ZException);
    }
    EXPECT_EQ(Load(path), "old");

    platform::testing::RunAndKill([&] {
        auto& file = *new ZAtomicFileStream(path);
        file.Write(bytes.data(), int64_t(bytes.size()));
    });
    EXPECT_EQ(Load(path), "old");
    EXPECT_EQ(ZFile::GetEntries(m_folder).size(), 1u);

    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0555);
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return !Attempt("test", save); }));
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0755);
    EXPECT_EQ(Load(path), "old");

    save();
    EXPECT_EQ(ZFile::GetSize(path), 200003);
}

TEST_F(AtomicFile, RemovesWhatKilledProgramsLeftAndNothingElse)
{
    using namespace platform::testing;
    const auto part = [](int process, const char* end) { return "left/.corvinta-" + ZString::FromInt(process) + end; };
    const ZString leftOver = Save(part(NoProcess, "-0.part"), "x");
    ZStringArray kept = {Save(part(ThisProcess(), "-999999.part"), "x"), Save(part(NoProcess, "-0.part.wav"), "x"),
        Save(part(NoProcess, "-mix.part"), "x"), Path(part(NoProcess, "-1.part"))};

    // The last one is still being written, by a process that can't be seen from here.
    platform::File open;
    platform::TemporaryFile temporary;
    ASSERT_EQ(temporary.Open(Path("elsewhere").ToUtf8(), open), 0);
    ASSERT_TRUE(NameOpenFile(m_folder.ToUtf8(), kept.back().ToUtf8()));

    ZAtomicFileStream(Path("left/new")).Commit();
    EXPECT_FALSE(ZFile::Exists(leftOver));
    for (const ZString& path : kept)
        EXPECT_TRUE(ZFile::Exists(path)) << path.ToUtf8();
}

TEST_F(AtomicFile, RefusesWhatIsNoFile)
{
    EXPECT_THROW(ZAtomicFileStream{m_folder}, ZException);
    EXPECT_THROW(ZAtomicFileStream{"/dev/null"}, ZException);
    EXPECT_THROW(ZAtomicFileStream{""}, ZException);
    EXPECT_THROW(ZAtomicFileStream{Path("missing/file")}, ZException);
}

// So many that the first are committed while the others are still being written.
TEST_F(AtomicFile, ReplacementsArriveOrSayWhatFailed)
{
    constexpr int count = 450;
    const auto replaceAll = [&](const char* content, int obstacle) {
        ZFileReplacements replacements;
        for (int i = 0; i < count; ++i) {
            const ZString path = Path(ZString::FromInt(i));
            auto file = std::make_unique<ZAtomicFileStream>(path);
            file->WriteText(content);
            if (i == obstacle) {
                ZFile::Delete(path);
                ZFile::CreateFolder(path);
            }
            replacements.Add(std::move(file));
        }
        replacements.Commit();
    };
    replaceAll("old", -1);
    replaceAll("new", -1);
    for (int i = 0; i < count; ++i)
        ASSERT_EQ(Load(Path(ZString::FromInt(i))), "new") << i;
    EXPECT_THROW(replaceAll("newer", 10), ZException);
    EXPECT_THROW(replaceAll("newer", 440), ZException);
    EXPECT_EQ(ZFile::GetEntries(m_folder).size(), size_t(count));
}
