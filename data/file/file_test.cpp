#include "data/file/file.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/file/testing/test_folder.h"
#include <thread>

using namespace std::string_view_literals;

class File : public FolderTest { };

TEST(Paths, CombineAndRelative)
{
    struct {
        const char* folder;
        const char* relative;
        const char* expected;
    } combined[] = {
        {"C:/a/b", "c.txt", "C:/a/b/c.txt"},
        {"C:/a/b/", "../c", "C:/a/c"},
        {"C:/a/b", "../../c", "C:/c"},
        {"..", "../x", "../../x"},
        {"a", "../../x", "../x"},
        {"", "x", "x"},
        {"/", "x", "/x"},
        {"C:/a", "", "C:/a"},
        {"C:/a", "\\", "C:/a"},
        {"/a", "\\", "/a/\\"},
        {"C:/a/", "/b", "C:/a/b"},
        {"C:\\dir", "x", "C:\\dir/x"},
        {"/a", "../x", "/x"},
        {"", "/", "/"},
    };
    for (auto& c : combined)
        EXPECT_EQ(ZFile::CombinePath(c.folder, c.relative), c.expected) << c.folder << " + " << c.relative;

    struct {
        const char* path;
        const char* base;
        const char* expected;
    } relative[] = {
        {"C:/a/b", "C:/a", "b"},
        {"C:/a/b/c.txt", "C:/a/d/e", "../../b/c.txt"},
        {"D:/x", "C:/y", "D:/x"},
        {"C:/A", "c:/a", ""},
        {"C:/a", "", "C:/a"},
        {"/a/b", "/", "a/b"},
        {"/", "/a", ".."},
        {"/a/b", "/a", "b"},
        {"/s/bass/x", "/s/Bass", "../bass/x"},
    };
    for (auto& c : relative)
        EXPECT_EQ(ZFile::RelativePath(c.path, c.base), c.expected) << c.path << " from " << c.base;
}

TEST(Paths, Parts)
{
    struct {
        const char* path;
        const char* name;
        const char* directory;
        const char* title;
        const char* extension;
    } cases[] = {
        {"C:/a/b", "b", "C:/a", "b", ""},
        {"C:", "C:", "", "C:", ""},
        {"file.txt", "file.txt", "", "file", "txt"},
        {"C:/a/", "", "C:/a", "", ""},
        {"C:\\a/b.txt", "a/b.txt", "C:", "a/b", "txt"},
        {"archive.tar.gz", "archive.tar.gz", "", "archive.tar", "gz"},
        {".hidden", ".hidden", "", "", "hidden"},
        {"C:/x.y/z", "z", "C:/x.y", "z", ""},
        {"/x", "x", "/", "x", ""},
        {"/", "", "", "", ""},
        {"/a/b\\c.txt", "b\\c.txt", "/a", "b\\c", "txt"},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.path);
        EXPECT_EQ(GetFileName(c.path), c.name);
        EXPECT_EQ(GetDirectory(c.path), c.directory);
        EXPECT_EQ(GetFileTitle(c.path), c.title);
        EXPECT_EQ(GetExtension(c.path), c.extension);
    }
    EXPECT_EQ(ChangeExtension("dir.d/name", "xml"), "dir.d/name.xml");
    EXPECT_EQ(ChangeExtension("a.b.c", "d"), "a.b.d");
    EXPECT_EQ(ChangeExtension("", "txt"), ".txt");
}

TEST_F(File, NormalizePath)
{
    ZFile::SetCurrentFolder(m_folder);
    struct {
        ZString path, expected;
    } cases[] = {
        {"C:\\Data\\Offline\\", "C:/Data/Offline"},
        {"C:\\", "C:"},
        {"\\\\server\\share", "//server/share"},
        {"", ""},
        {"/", "/"},
        {"/a/", "/a"},
        {"/a\\b", "/a\\b"},
        {"../x/", Path("") + "/../x"},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZFile::NormalizePath(c.path), c.expected);
    ZFile::SetCurrentFolder("/");
    EXPECT_EQ(ZFile::NormalizePath("x"), "/x");
}

TEST(Paths, UntrustedNamesStayInTheFolder)
{
    struct {
        ZString name;
        const char* expected;
    } cases[] = {
        {"a/b.txt", "/root/a/b.txt"},
        {"a\\b.txt", "/root/a/b.txt"},
        {"./a//b/", "/root/a/b"},
        {"..a/b..", "/root/..a/b.."},
        {"a/../../b", nullptr},
        {"a\\..\\..\\b", nullptr},
        {"..", nullptr},
        {"/etc/passwd", nullptr},
        {"\\\\server\\x", nullptr},
        {"C:x", nullptr},
        {"", nullptr},
        {"./.", nullptr},
        {u"a\0b"sv, nullptr},
        // Half a pair is left out of the bytes that the system gets.
        {u".\xD800./b", nullptr},
        {u"\xDC00../b", nullptr},
        {u"..\xD800", nullptr},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.name.ToUtf8());
        if (c.expected)
            EXPECT_EQ(JoinUntrustedPath("/root", c.name), c.expected);
        else
            EXPECT_THROW(JoinUntrustedPath("/root", c.name), ZException);
    }
    EXPECT_THROW(JoinUntrustedPath("", "a"), ZException);
}

TEST_F(File, DeletesEverythingButWhatLinksLeadTo)
{
    Save("kept/file", "x");
    Save("tree/a/.hidden", "x");
    Save("tree/\u00E9t\u00E9", "x");
    // Made by a program that didn't know about UTF-8.
    for (const char* name : {"/\xE9t\xE9", "/\\"}) {
        platform::File odd;
        ASSERT_EQ(odd.Open(ToSystemPath(Path("tree")) + name, platform::File::Mode::Create), 0);
    }
    MakeLink("../kept", "tree/link");
    MakeLink("nowhere", "tree/broken");
    MakeLink("kept", "alias");
    ZFile::DeleteFolder(Path("tree"));
    EXPECT_FALSE(ZFile::Exists(Path("tree")));
    for (const char* name : {"alias/.", "kept/../", "kept/./"})
        EXPECT_THROW(ZFile::DeleteFolder(Path(name)), ZException) << name;
    ZFile::DeleteFolder(Path("alias/"));
    EXPECT_FALSE(ZFile::Exists(Path("alias")));
    EXPECT_EQ(Load(Path("kept/file")), "x");
    for (const ZString& path : {ZString(""), ZString("/"), ZString("//"), Path("missing")})
        EXPECT_THROW(ZFile::DeleteFolder(path), ZException) << path.ToUtf8();
}

TEST_F(File, WalksContentsBeforeTheirFolder)
{
    Save("a/x", "");
    Save("b", "");
    MakeLink("a", "link");
    ZString visited;
    const auto visit = [&](const ZString& path, bool isFolder) {
        visited += ZFile::RelativePath(path, m_folder) + (isFolder ? "/ " : " ");
    };
    ZFile::WalkTree(m_folder, visit, true);
    EXPECT_EQ(visited, "a/x a/ b link ");
}

TEST_F(File, CreatesPaths)
{
    EXPECT_TRUE(ZFile::CreatePath(Path("a/b/c")));
    EXPECT_FALSE(ZFile::CreatePath(Path("a/b/c")));
    Save("file", "");
    MakeLink("drive", "link");
    for (const auto& [name, reason] :
        {std::pair("file", "File exists"), {"link", "It is a link to a folder that can't be reached."}}) {
        try {
            ZFile::CreatePath(Path(ZString(name) + "/x"));
            ADD_FAILURE() << name;
        } catch (const ZException& e) {
            EXPECT_TRUE(e.GetMessage().StartsWith("Could not create path \"" + Path(name) + "\". " + reason));
        }
    }
}

TEST_F(File, RenameNeverReplaces)
{
    Save("a", "a");
    Save("b", "b");
    EXPECT_THROW(ZFile::Rename(Path("a"), Path("b")), ZException);
    ZFile::Rename(Path("a"), Path("A"));
    EXPECT_EQ(Load(Path("A")), "a");
    EXPECT_EQ(Load(Path("b")), "b");
}

TEST_F(File, CopiesAndMovesFolders)
{
    const std::string large(1000000, 'x');
    Save("source/sub/large", large);
    Save("source/same", "new");
    Save("source/empty", "");
    MakeLink("..", "source/up");
    Save("target/same", "old");
    Save("target/own", "own");
    ZFile::CopyFolder(Path("source"), Path("target"));
    EXPECT_TRUE(Load(Path("target/sub/large")) == large);
    EXPECT_EQ(Load(Path("target/same")), "new");
    EXPECT_EQ(Load(Path("target/own")), "own");
    EXPECT_EQ(ZFile::GetSize(Path("target/empty")), 0);

    // A folder in itself would never end.
    EXPECT_THROW(ZFile::CopyFolder(Path("source"), Path("source/sub/new/deep")), ZException);
    EXPECT_THROW(ZFile::Move(Path("source"), Path("source/sub/new")), ZException);
    EXPECT_FALSE(ZFile::Exists(Path("source/sub/new")));

    Save("source/same", "newer");
    ZFile::Move(Path("source"), Path("target"));
    EXPECT_FALSE(ZFile::Exists(Path("source")));
    EXPECT_EQ(Load(Path("target/same")), "newer");
    EXPECT_EQ(Load(Path("target/own")), "own");

    // The same file by another name: nothing may get lost.
    MakeLink("target", "again");
    ZFile::Move(Path("target/own"), Path("again/own"));
    ZFile::Copy(Path("target/own"), Path("again/own"));
    EXPECT_EQ(Load(Path("target/own")), "own");
    EXPECT_THROW(ZFile::CopyFolder(Path("target"), ""), ZException);
    EXPECT_THROW(ZFile::Move("", Path("x")), ZException);
    EXPECT_THROW(ZFile::Copy(Path("missing"), Path("target/own")), ZException);
    EXPECT_EQ(Load(Path("target/own")), "own");
}

TEST_F(File, MovesToAnotherDisk)
{
    // Named like this run's own folder: other runs go on at the same time.
    const ZString other = "/dev/shm/" + GetFileName(GetDirectory(m_folder));
    if (!ZFile::IsFolder("/dev/shm"))
        GTEST_SKIP() << "no second file system here";
    Save("tree/sub/file", "x");
    MakeLink("sub/file", "tree/link");
    ZFile::Move(Path("tree"), other);
    EXPECT_FALSE(ZFile::Exists(Path("tree")));
    EXPECT_EQ(Load(other + "/link"), "x");
    ZFile::DeleteFolder(other);
}

TEST_F(File, Lists)
{
    for (const char* name : {"file 10.wav", "file 2.WAV", "notes.txt", ".hidden/in.wav", "sub/a.wav"})
        Save(name, "x");
    MakeLink("..", "sub/up");
    const ZFileListOptions audio = {.recursive = true, .filter = &ZFileFilterList::Audio()};
    EXPECT_EQ(ZFile::GetFileList(m_folder, m_folder, audio),
        (ZStringArray{".hidden/in.wav", "file 2.WAV", "file 10.wav", "sub/a.wav"}));
    EXPECT_EQ(
        ZFile::GetFileList(m_folder, m_folder, {.folders = true, .files = false}), (ZStringArray{".hidden", "sub"}));
    EXPECT_EQ(ZFile::GetFileList(Path(".hidden"), "", {}), ZStringArray{Path(".hidden/in.wav")});
    EXPECT_EQ(ZFile::GetFileList(Path("sub/a.wav"), m_folder, audio), ZStringArray{"sub/a.wav"});
    EXPECT_EQ(ZFile::GetFileList(Path("missing"), m_folder, audio), ZStringArray{});
    EXPECT_THROW(ZFile::GetEntries(Path("missing")), ZException);

    const std::vector<ZFileEntry> top = ZFile::GetEntries("");
    EXPECT_EQ(top.front().name, "/");
    EXPECT_TRUE(top.back().isSpecial);
    EXPECT_EQ(GetFileName(top.back().name), "Downloads");
}

TEST_F(File, MountedVolumes)
{
    const ZString table = Save("mounts",
        "/dev/sda1 / ext4 rw 0 0\n"
        "proc /proc proc rw 0 0\n"
        "/dev/sda2 /boot/efi vfat rw 0 0\n"
        "/dev/loop3 /snap/core/1 squashfs ro 0 0\n"
        "/dev/sdc1 /run/media/ann/My\\040Samples exfat rw 0 0\n"
        "/dev/sdb1 /samples ext4 rw 0 0\n"
        "nas:/music /srv/music nfs4 rw 0 0\n"
        "/dev/sda1 /etc/hosts ext4 rw 0 0\n");
    EXPECT_EQ(platform::GetDrives(ToSystemPath(table)),
        (std::vector<std::string>{"/", "/run/media/ann/My Samples", "/samples", "/srv/music"}));
}

TEST_F(File, Times)
{
    const ZString path = Save("file", "x");
    struct {
        ZDateTime set, read;
    } cases[] = {
        {{2024, 3, 1, 9, 5, 7, 123}, {2024, 3, 1, 9, 5, 7, 0}},
        {{2023, 2, 31}, {2023, 2, 28}},
        {{2024, 2, 31}, {2024, 2, 29}},
    };
    for (auto& c : cases) {
        ZFile::SetTimes(path, &c.set);
        const ZFileTimes times = ZFile::GetTimes(path);
        EXPECT_EQ(times.lastWrite.ToText(), c.read.ToText());
        EXPECT_GT(times.lastAccess.year, 2024);
    }
    const ZDateTime impossible = {2024, 13, 1};
    EXPECT_THROW(ZFile::SetTimes(path, &impossible), ZException);
    EXPECT_THROW(ZFile::GetTimes(m_folder), ZException);
}

TEST_F(File, Execute)
{
    // A program out of a package has no right to run yet. One parameter may hold several, or a quoted one.
    const ZString program = Save("program", "#!/bin/sh\nprintf '%s|' \"$@\" >\"$0.out\"\nexit 7\n");
    const ZStringArray parameters = {"--zoom 2", "\"a b\"", "say \\\"x\\\""};
    EXPECT_EQ(ZFile::Execute(program, &parameters, "", true), 7);
    EXPECT_EQ(Load(program + ".out"), "--zoom|2|a b|say|\"x\"|");
    const ZStringArray suicide = {"-c", "\"kill -9 $$\""};
    EXPECT_EQ(ZFile::Execute("sh", &suicide, "", true), 137);
    try {
        ZFile::Execute(Path("missing"));
        FAIL();
    } catch (const ZException& e) {
        EXPECT_EQ(e.GetMessage(), "Could not execute file \"" + Path("missing") + "\". No such file or directory");
    }
}

TEST_F(File, ExecuteOpensWhatIsNoProgram)
{
    const ZString opener = Save("bin/xdg-open", "#!/bin/sh\nprintf %s \"$1\" >\"$0.out\"\nexit 4\n");
    const ZString document = Save("manual.pdf", "%PDF");
    // On a disk made for another system every file has the right to run.
    for (const ZString& path : {opener, document})
        platform::testing::SetAccess(path.ToUtf8().c_str(), 0755);
    const std::string commands = std::getenv("PATH");
    setenv("PATH", Path("bin").ToUtf8().c_str(), 1);
    for (const ZString& address : {document, ZString("https://example.com/?a b")}) {
        EXPECT_EQ(ZFile::Execute(address, nullptr, "", true), 4);
        EXPECT_EQ(Load(opener + ".out"), address.ToUtf8());
    }
    const ZString opened = opener + ".out";
    ZFile::Delete(opened);
    ZFile::ExecuteWWW(document);
    while (!ZFile::Exists(opened) || Load(opened) != document.ToUtf8())
        std::this_thread::yield();
    ZFile::Delete(opener);
    EXPECT_THROW(ZFile::Execute(document), ZException);
    ZFile::ExecuteWWW(document);
    setenv("PATH", commands.c_str(), 1);
}

TEST(FileFilter, MatchesExtensions)
{
    struct {
        const char* extensions;
        const char* name;
        bool matches;
    } cases[] = {
        {"wav;AIFF;mp3", "x.WAV", true},
        {"wav;AIFF;mp3", "x.aiff", true},
        {"wav;AIFF;mp3", "x.wav.bak", false},
        {"wav;AIFF;mp3", "x", false},
        {"", "x.any", true},
        {"wav;;aif", "README", true},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZFileFilterList("", c.extensions).Matches(c.name), c.matches) << c.extensions << ' ' << c.name;
    EXPECT_EQ(ZFileFilter("", "wav;AIFF;mp3").extensions, (ZStringArray{"AIFF", "mp3", "wav"}));
    EXPECT_FALSE(ZFileFilterList().Matches("x"));
    EXPECT_FALSE(ZFileFilterList::Audio().Matches("notes.txt"));
}

TEST_F(File, OnlyOnesOwnLinksDecideWhereSomethingIsWritten)
{
    const auto write = [](const ZString& path) {
        ZAtomicFileStream file(path);
        file.Write("new", 3);
        file.Commit();
    };
    const ZString thesis = Save("mine/thesis.odt", "thesis");
    MakeLink("mine/thesis.odt", "settings.xml");
    MakeLink("mine/first.xml", "first.xml");
    write(Path("settings.xml"));
    write(Path("first.xml"));
    EXPECT_EQ(Load(thesis), "new");
    EXPECT_EQ(Load(Path("mine/first.xml")), "new");

    if (!platform::testing::MakeForeignLink("mine/thesis.odt", Path("list.xml").ToUtf8().c_str())
        || !platform::testing::MakeForeignLink("mine", Path("folder").ToUtf8().c_str()))
        GTEST_SKIP() << "needs root";
    const ZString other = Save("other", "x");
    const std::function<void()> attempts[] = {
        [&] { write(Path("list.xml")); },
        [&] { ZFileStream(Path("list.xml"), ZFileMode::Create); },
        [&] { ZFileStream(Path("list.xml"), ZFileMode::Edit); },
        [&] { write(Path("folder/thesis.odt")); },
        [&] { write(Path("folder/../folder/new")); },
        [&] { ZFile::CreatePath(Path("folder/new")); },
        [&] { ZFile::Delete(Path("folder/thesis.odt")); },
        [&] { ZFile::Rename(Path("folder/thesis.odt"), Path("thesis.odt")); },
        [&] { ZFile::Move(other, Path("folder/thesis.odt")); },
    };
    for (const auto& attempt : attempts) {
        try {
            attempt();
            ADD_FAILURE() << &attempt - attempts;
        } catch (const ZException& exception) {
            EXPECT_GT(exception.GetMessage().Find(u"belongs to another user"), 0) << exception.GetMessage().ToUtf8();
        }
    }
    EXPECT_EQ(Load(thesis), "new");
    EXPECT_EQ(ZFile::GetEntries(Path("mine")).size(), 2u);
    // The link itself is no way to anything.
    EXPECT_EQ(Load(Path("list.xml")), "new");
    ZFile::Delete(Path("list.xml"));
    EXPECT_TRUE(ZFile::Exists(thesis));
}

TEST_F(File, NoLinkLeadsOutOfAConfinedFolder)
{
    const ZString take = Save("mine/take", "mine");
    const std::string drive = Path("drive").ToUtf8();
    ZFile::CreatePath(Path("drive/inner"));
    // The folder goes by two paths.
    MakeLink("drive", "samples");
    MakeLink("../mine", "drive/kit");
    MakeLink("../mine/take", "drive/take");
    MakeLink("inner", "drive/own");
    const std::function<void()> attempts[] = {
        [&] { ZAtomicFileStream(Path("samples/kit/take")).Commit(); },
        [&] { ZAtomicFileStream(Path("samples/take")).Commit(); },
        [&] { ZAtomicFileStream(Path("drive/kit/new")).Commit(); },
        [&] { ZFileStream(Path("samples/take"), ZFileMode::Edit); },
        [&] { ZFile::Delete(Path("samples/kit/take")); },
        [&] { ZFile::CreatePath(Path("drive/kit/folder")); },
        [&] { ZFile::Rename(Path("samples/kit/take"), Path("samples/moved")); },
    };
    const platform::ConfinedFolder confined(ToSystemPath(Path("samples")));
    platform::testing::SetAccess(drive.c_str(), 0777);
    for (const auto& attempt : attempts)
        EXPECT_THROW(attempt(), ZException) << &attempt - attempts;
    EXPECT_EQ(Load(take), "mine");
    EXPECT_EQ(ZFile::GetEntries(Path("mine")).size(), 1u);
    ZAtomicFileStream(Path("samples/own/new")).Commit();
    EXPECT_TRUE(ZFile::Exists(Path("drive/inner/new")));

    // In a private folder, the user's links lead where he wants.
    platform::testing::SetAccess(drive.c_str(), 0755);
    ZAtomicFileStream(Path("samples/kit/take")).Commit();
    EXPECT_EQ(Load(take), "");
}

TEST_F(File, AHomeThatShowsAnotherOwnerHasOnesOwnLinks)
{
    for (const char* name : {"home", "elsewhere"}) {
        ZFile::CreatePath(Path(name));
        platform::testing::SetAccess(Path(name).ToUtf8().c_str(), 0777);
    }
    const std::string home = Path("home").ToUtf8();
    if (!platform::testing::GiveAway(home.c_str())
        || !platform::testing::MakeForeignLink("../elsewhere", (home + "/.config").c_str())
        || !platform::testing::MakeForeignLink("../elsewhere", (home + "/neighbours").c_str(), 12346))
        GTEST_SKIP() << "needs root";
    const std::string formerHome = getenv("HOME");
    setenv("HOME", home.c_str(), 1);
    const auto canCreate
        = [&](const char* name) { return Attempt("Create folder", [&] { ZFile::CreatePath(Path(name)); }); };
    // By "sudo -E", root may have a home that isn't his.
    EXPECT_FALSE(canCreate("home/.config/root"));
    EXPECT_TRUE(platform::testing::RunAsUser(
        [&] { return canCreate("home/.config/own") && !canCreate("home/neighbours/other"); }));
    setenv("HOME", formerHome.c_str(), 1);
}

TEST_F(File, WhatIsNewInASharedFolderIsAsOpenAsThat)
{
    struct Case {
        int around;
        int folder;
        int file;
    };
    const std::string shared = Path("shared").ToUtf8();
    const auto test = [&](const Case& c) {
        ZFile::CreatePath(Path("shared/a/b"), platform::Rights::AsAround);
        ZAtomicFileStream(Path("shared/a/b/file"), platform::Rights::AsAround).Commit();
        using platform::testing::GetAccess;
        for (const char* folder : {"/a", "/a/b"})
            EXPECT_EQ(GetAccess(shared + folder), c.folder);
        EXPECT_EQ(GetAccess(shared + "/a/b/file"), c.file);
        ZFile::DeleteFolder(Path("shared/a"));
        return !HasFailure();
    };
    const mode_t mask = umask(077);
    ZFile::CreatePath(Path("shared"));
    // In the first one, nobody else can write.
    for (const Case& c : {Case{0755, 0700, 0600}, {0775, 0775, 0644}, {02770, 02770, 0640}, {01777, 01777, 0644}}) {
        SCOPED_TRACE(c.around);
        platform::testing::SetAccess(shared.c_str(), c.around);
        test(c);
        ZFile::CreatePath(Path("shared/usual"));
        EXPECT_EQ(platform::testing::GetAccess(shared + "/usual") & 0777, 0700);
        ZFile::DeleteFolder(Path("shared/usual"));
    }
    // A group that isn't the user's: his own gets no more than all others.
    umask(022);
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0755);
    if (chown(shared.c_str(), 65534, 12345) == 0)
        for (const Case& c : {Case{0775, 0755, 0644}, {0777, 0777, 0644}}) {
            SCOPED_TRACE(c.around);
            platform::testing::SetAccess(shared.c_str(), c.around);
            EXPECT_TRUE(platform::testing::RunAsUser([&] { return test(c); }));
        }
    umask(mask);
}

TEST_F(File, WhoIsRefusedLearnsWhomToAsk)
{
    Save("theirs/closed/file", "theirs");
    platform::testing::SetAccess(Path("theirs/closed").ToUtf8().c_str(), 0700);
    // RunAsUser's own.
    if (chown(Save("mine", "mine").ToUtf8().c_str(), 65534, 65534))
        GTEST_SKIP() << "needs root";
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    const std::pair<std::function<void()>, const char*> attempts[] = {
        {[&] { ZAtomicFileStream(Path("theirs/new")); }, "theirs"},
        {[&] { ZFileStream(Path("theirs/closed/file")); }, "theirs/closed"},
        {[&] { ZFile::CreatePath(Path("theirs/closed/folder/new")); }, "theirs/closed"},
        {[&] { ZFile::Rename(Path("mine"), Path("theirs/mine")); }, "theirs"},
    };
    for (const auto& [attempt, place] : attempts) {
        SCOPED_TRACE(place);
        const std::string reason = "Permission denied, since " + Path(place).ToUtf8() + " belongs to root";
        EXPECT_TRUE(platform::testing::RunAsUser([&] {
            try {
                attempt();
            } catch (const ZException& exception) {
                return exception.GetMessage().ToUtf8().find(reason) != std::string::npos;
            }
            return false;
        }));
    }
}

TEST_F(File, ANameThatIsTooLongForTheDiskIsGone)
{
    EXPECT_TRUE(IsGone(Path(std::string(300, 'x').c_str())));
}

TEST_F(File, NothingWaitsForAPipeInThePlaceOfAFolder)
{
    PutPipe(Save("folder", ""));
    EXPECT_THROW(ZFile::SyncToDisk(Path("folder")), ZException);
}

TEST_F(File, NobodyPutsALinkInTheWayAfterTheCheck)
{
    const ZString thesis = Save("mine/thesis.odt", "thesis");
    const int access = platform::testing::GetAccess(Path("mine").ToUtf8());
    const ZString folder = Path("shared/folder");
    ZFile::CreatePath(folder);
    platform::testing::SetAccess(Path("shared").ToUtf8().c_str(), 0777);
    const platform::testing::LinkAttack attack(folder.ToUtf8(), Path("mine").ToUtf8());
    if (!attack.IsGoingOn())
        GTEST_SKIP() << "needs root";
    const ZString file = folder + "/thesis.odt";
    const std::function<void()> acts[] = {
        [&] {
            ZAtomicFileStream stream(file);
            stream.Write("new", 3);
            stream.Commit(ZDurability::System);
        },
        [&] { ZFileStream(file, ZFileMode::Edit).Write("new", 3); },
        [&] { ZFile::Rename(file, folder + "/other"); },
        [&] { ZFile::Delete(folder + "/other"); },
        [&] { ZFileStream(file, ZFileMode::Create).Write("new", 3); },
        [&] { ZFile::Delete(file); },
        [&] { ZFile::CreateFolder(folder + "/new"); },
        [&] { ZFile::RemoveFolder(folder + "/new"); },
        [&] { ZFile::RemoveFolder(folder); },
        [&] { ZFile::CreateFolder(folder, platform::Rights::AsAround); },
    };
    for (int i = 0; i < 2000; ++i)
        for (const auto& act : acts)
            Attempt("act", act);
    EXPECT_EQ(Load(thesis), "thesis");
    EXPECT_EQ(ZFile::GetEntries(Path("mine")).size(), 1u);
    EXPECT_EQ(platform::testing::GetAccess(Path("mine").ToUtf8()), access);
}
