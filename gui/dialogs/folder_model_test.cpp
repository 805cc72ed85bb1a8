/*
 * Exercises the folder model and the places functions on a real directory tree that each test
 * builds anew. The fixture gets its home folder from ScratchHome; Path turns a name relative to
 * that home into a full path, and Path({}) is the home itself. Make and Write lay out the disk
 * first, then the function under test is called and its answer compared. As the functions look at
 * the disk on each call, a test can change files between two calls without having to refresh
 * anything.
 */
#include "gui/dialogs/folder_model.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "gui/dialogs/places.h"
#include "gui/dialogs/testing/scratch_home.h"
#include "platform/testing/faults.h"
#include <gtest/gtest.h>

namespace {

class Folders : public testing::Test, protected ScratchHome {
protected:
    // Joins the names into one string, so a single comparison checks both which folders are listed
    // and their order.
    static ZString List(const ZString& folder, bool withIcons)
    {
        ZStringArray names;
        for (const ZFolderEntry& entry : ListFolders(Path(folder), withIcons))
            names.push_back(entry.name);
        return Join(names, u" ");
    }
};

TEST_F(Folders, AreListedAsPeopleSortThem)
{
    // In Make a trailing slash stands for a folder, anything else for a file. Beta holds nothing
    // but a hidden folder, so it counts as having no subfolders.
    Make({"f/Folder10/", "f/Folder2/", "f/Beta/", "f/alpha/", u"f/\u00c4pfel/", "f/.hidden/", "f/file",
        "f/Beta/.only/"});
    EXPECT_EQ(List("f", false), u"alpha \u00c4pfel Beta Folder2 Folder10");
    EXPECT_EQ(List("missing", false), "");
    EXPECT_TRUE(HasSubfolders(Path("f")));
    EXPECT_FALSE(HasSubfolders(Path("f/Beta")));
    // An unreadable folder lists as empty and yet claims to have subfolders; the two answers
    // differ on purpose.
    EXPECT_TRUE(HasSubfolders(Path("missing")));
}

TEST_F(Folders, BringTheirOwnSettings)
{
    Make({"f/b/"});
    // The priority is kept in an int8_t, so 300 becomes 300 - 256 = 44 and "a" moves to the end.
    // An unknown font name gives Normal, whereas no settings at all give OfControl.
    Write(Path("f/a/.dirsettings"), R"(<s priority="300" font="unknown"/>)");
    Write(Path("f/c/.dirsettings"), R"(<s priority="-1" font="Bold"/>)");
    // Settings that can't be parsed leave the priority at 0, so "d" stays right after "b".
    Write(Path("f/d/.dirsettings"), "\x01garbage");
    EXPECT_EQ(List("f", false), "a b c d");
    EXPECT_EQ(List("f", true), "c b d a");
    const auto folders = ListFolders(Path("f"), true);
    EXPECT_EQ(folders[0].caption.font, ZStdFont::Bold);
    EXPECT_EQ(folders[1].caption.font, ZStdFont::OfControl);
    EXPECT_EQ(folders[3].caption.font, ZStdFont::Normal);
    EXPECT_EQ(folders[3].priority, 44);
}

TEST_F(Folders, ShowTheNearestPicture)
{
    Make({"f/own/", "f/plain/below/", "f/broken/.directoryicon", "other/"});
    ZBitmap(32, 32).SavePngFile(Path("f/.directoryicon"));
    ZBitmap(16, 16).SavePngFile(Path("f/own/.directoryicon"));
    const auto iconOf = [](const char* folder) { return DescribeFolder(Path(folder), true).caption.GetIcon(); };
    // Compares pointers: a folder without a picture of its own shares the very bitmap of the
    // folder above.
    EXPECT_EQ(std::get<const ZBitmap*>(iconOf("f/plain/below")), std::get<const ZBitmap*>(iconOf("f")));
    EXPECT_EQ(std::get<const ZBitmap*>(iconOf("f"))->scaleDivisor, 2);
    EXPECT_EQ(std::get<const ZBitmap*>(iconOf("f/own"))->scaleDivisor, 1);
    EXPECT_EQ(iconOf("f/broken").index(), 0u);
    EXPECT_EQ(std::get<ZStdIcon>(iconOf("other")), ZStdIcon::Directory);
}

// Folders with decorations may come from anybody.
TEST_F(Folders, DecorationCostsLittle)
{
    Make({"f/wide/", "f/huge/", "f/settings/", "f/packed/"});
    ZBitmap(1200, 300).SavePngFile(Path("f/wide/.directoryicon"));
    ZBitmap(3000, 3000).SavePngFile(Path("f/huge/.directoryicon"));
    Write(Path("f/settings/.dirsettings"), R"(<s priority="-1"/>)" + std::string(5000, ' '));
    ZXmlItem settings("s");
    settings.SetAttribute("priority", "-1");
    settings.SaveToFile(Path("f/packed/.dirsettings"));
    // By name the order is huge, packed, settings, wide. Were the -1 of "settings" or "packed"
    // honoured, that folder would come first, so folders[0] and folders[3] show that both were
    // ignored.
    const auto folders = ListFolders(Path("f"), true);
    EXPECT_EQ(folders[0].name, "huge");
    EXPECT_EQ(folders[0].caption.GetIcon().index(), 0u);
    const ZBitmap& icon = *std::get<const ZBitmap*>(folders[3].caption.GetIcon());
    // The longer side shrinks to 32 and the proportions stay: 1200 x 300 becomes 32 x 300 * 32 /
    // 1200 = 8.
    EXPECT_EQ((ZSize{icon.GetWidth(), icon.GetHeight()}), (ZSize{32, 8}));
}

TEST_F(Folders, TheMachineListsEachPlaceThatExistsOnce)
{
    Make({"Downloads/"});
    // Desktop leads back to the home folder, so it is no place of its own. Beyond the drives that
    // leaves two: the home and Downloads.
    platform::testing::MakeLink(".", Path("Desktop").ToUtf8().c_str());
    const auto places = ListFolders({}, true);
    ASSERT_EQ(places.size(), ZFile::GetDrives().size() + 2);
    EXPECT_EQ(places.front().path, "/");
    EXPECT_EQ(places.back().path, Path("Downloads"));
    EXPECT_EQ(places.back().caption.GetText(), "Downloads");

    // Paths through "top" and "Desktop" hold a place only once their links are resolved. "Down" is
    // merely the beginning of the text "Downloads", not a folder above it.
    platform::testing::MakeLink("/", Path("top").ToUtf8().c_str());
    const ZString aboveHome = GetDirectory(Path({}));
    for (const ZString& folder :
        {ZString(), ZString("/"), aboveHome, Path("top") + aboveHome, Path("Desktop/Downloads")})
        EXPECT_TRUE(HoldsPlace(folder)) << folder.ToUtf8();
    EXPECT_FALSE(HoldsPlace(Path("Down")));
}

TEST_F(Folders, FilesPassTheFilter)
{
    Make({"f/a10.wav", "f/a9.WAV", "f/B.wav", "f/a.wav", "f/a b.wav", "f/.x.wav", "f/c.txt", "f/folder.wav/"});
    // Unlike hidden folders, hidden files are listed. The extension is compared without case, and
    // folder.wav is missing because it is a folder.
    EXPECT_EQ(Join(ListFiles(Path("f"), {"Audio", "wav"}), u","), ".x.wav,a.wav,a b.wav,a9.WAV,a10.wav,B.wav");
    EXPECT_EQ(ListFiles(Path("f"), {}).size(), 7u);
    EXPECT_THROW(ListFiles(Path("missing"), {}), ZException);
}

TEST_F(Folders, RenamingLosesNoFile)
{
    Make({"f/a", "f/b", "f/sub/"});
    // The first three are no names, "b" is taken, and the last two would lead into another folder.
    // A file's present name isn't taken by itself.
    for (const char* name : {"", ".", "..", "b", "sub/a", "../a"})
        EXPECT_THROW(RenameInFolder(Path("f/a"), name), ZException) << name;
    EXPECT_EQ(RenameInFolder(Path("f/a"), "a"), Path("f/a"));
    RenameInFolder(Path("f/a"), u"\u00e4");
    EXPECT_TRUE(Has(u"f/\u00e4"));
}

TEST_F(Folders, TypedPaths)
{
    // An empty text means the base, ".." stops at the root, and "~" is the home only when it is a
    // whole part of the path.
    const struct {
        ZString text, base, path;
    } cases[] = {
        {"", "", ""},
        {"", "/base", "/base"},
        {"a/./b//", "/base", "/base/a/b"},
        {"a", "/", "/a"},
        {"../../..", "/base", "/"},
        {"/x/../y", "/base", "/y"},
        {"~", "/base", Path({})},
        {"~/.vst", "", Path(".vst")},
        {"~x", "/base", "/base/~x"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ResolveTypedPath(c.text, c.base), c.path);
    EXPECT_FALSE(GetPathBelow("/base", "/basement"));
    EXPECT_EQ(GetPathBelow("/", "/a/b"), ZString("a/b"));
}

TEST_F(Folders, Favourites)
{
    Make({"Data/", "data/"});
    for (const char* name : {"Zeta", "alpha", "Data", "data"})
        EXPECT_TRUE(AddFavouriteFolder(Path(name)));
    // "Data" and "data" both exist on the disk and are kept apart; "ALPHA" doesn't, and is refused
    // as the "alpha" already in the list.
    EXPECT_FALSE(AddFavouriteFolder(Path("ALPHA")));
    EXPECT_TRUE(RemoveFavouriteFolder(Path("data")));
    EXPECT_FALSE(RemoveFavouriteFolder(Path("data")));
    EXPECT_EQ(GetFavouriteFolders(), (ZStringArray{Path("alpha"), Path("Data"), Path("Zeta")}));
}

TEST_F(Folders, FavouritesKeepTheirWhiteSpace)
{
    // The list is stored as XML, where blanks, tabs and line ends in a text are easily trimmed or
    // merged.
    for (const char* name : {"two  blanks", "a\ttab", "at its end ", "a\nline", " "}) {
        const ZString folder = Path("f/") + name;
        EXPECT_TRUE(AddFavouriteFolder(folder));
        EXPECT_EQ(GetFavouriteFolders(), ZStringArray{folder}) << name;
        EXPECT_FALSE(AddFavouriteFolder(folder)) << name;
        EXPECT_TRUE(RemoveFavouriteFolder(folder)) << name;
    }
}

TEST_F(Folders, DamagedFavouritesAreKept)
{
    const ZString file = GetDataPath_File_User("FavouritePaths.xml");
    // The text breaks off inside the second entry; the complete first one must survive.
    const std::string_view cut = "<FavouritePaths><Path>/a</Path><Pa";
    Write(file, cut);
    EXPECT_TRUE(AddFavouriteFolder("/b"));
    EXPECT_EQ(GetFavouriteFolders(), (ZStringArray{"/a", "/b"}));
    EXPECT_EQ(ZFile::GetSize(file + ".damaged"), std::ssize(cut));

    Write(file, "<Fav");
    EXPECT_TRUE(AddFavouriteFolder("/c"));
    // The latest damaged file takes the plain name, and the earlier one moves on to ".1".
    EXPECT_EQ(ZFile::GetSize(file + ".damaged"), 4);
    EXPECT_EQ(ZFile::GetSize(file + ".damaged.1"), std::ssize(cut));
}

}
