/*
 * Tests the font search and its caches on a small folder of real fonts, with a broken font and a
 * text file among them. Each Open makes a new ZSystemFonts on the same cache folder, like a
 * program that starts again, so what one object stored is what the next one finds. The last test
 * turns to the faces that ZFontFace::GetShared hands out.
 */
#include "gui/draw/text/font_scan.h"
#include "data/file/testing/test_folder.h"
#include "gui/draw/text/testing/test_fonts.h"

class SystemFonts : public FolderTest {
protected:
    SystemFonts()
    {
        for (const char* name : {"Roboto-Regular.ttf", "Roboto-Italic.ttf", "Roboto-Light.ttf"})
            m_sources.push_back(RobotoFolder + name);
        m_sources.push_back(MonospacedFont);
    }

    void SetUp() override
    {
        FolderTest::SetUp();
        // The fonts lie one level below the folder that is searched, so the scan has to go down.
        ZFile::CreatePath(Path("fonts/below"));
        ZFile::CreatePath(Path("cache"));
        for (const ZString& source : m_sources)
            ZFile::CopyToFolder(source, Path("fonts/below"));
        // Its name passes the filter, so it is opened and fails there. The text file is already
        // kept out by its ending.
        Save("fonts/broken.ttf", "no font");
        Save("fonts/readme.txt", "no font either");
    }

    std::unique_ptr<ZSystemFonts> Open() const
    {
        // One of the folders doesn't exist, which must not stop the scan of the other.
        return std::make_unique<ZSystemFonts>(ZStringArray{Path("fonts"), Path("missing")}, Path("cache"));
    }
    ZString FontPath(const char* name) const { return Path("fonts/below/") + name; }

    // Returns the message of the exception. A font that is found against expectation shows up with
    // its path in the failed comparison.
    static ZString Error(ZSystemFonts& fonts, const ZString& family, bool bold, bool italic)
    {
        try {
            return "found " + fonts.GetSystemFontDescriptor(family, bold, italic, false).path;
        } catch (const ZException& exception) {
            return exception.GetMessage();
        }
    }

    ZStringArray m_sources;
};

TEST_F(SystemFonts, AreListedByFamilyAndStyle)
{
    const auto fonts = Open();
    ZString list;
    for (const ZFontDescriptor& font : fonts->EnsureSystemFonts())
        list += font.family + (font.italic ? " italic;" : ";");
    // "Book" and "Light" are not among the plain style names and so become part of the family.
    EXPECT_EQ(list, "DejaVu Sans Mono Book;Roboto;Roboto italic;Roboto Light;");
}

TEST_F(SystemFonts, AreFoundByFamilyAndStyle)
{
    const auto fonts = Open();
    EXPECT_EQ(fonts->GetSystemFontDescriptor("ROBOTO", false, true, false).path, FontPath("Roboto-Italic.ttf"));
    EXPECT_EQ(Error(*fonts, "Roboto", true, false), "Font Roboto was not found in the system with correct styles.");
    EXPECT_EQ(Error(*fonts, "Robot", false, false), "Font Robot was not found in the system.");
    // There is no bold Roboto here, so the first of the family stands in, which is the upright
    // regular one.
    EXPECT_EQ(fonts->GetSystemFontDescriptor("Roboto", true, false, true).path, FontPath("Roboto-Regular.ttf"));
    EXPECT_EQ(fonts->GetSystemFontDescriptor("Roboto Light", false, false, false).path, FontPath("Roboto-Light.ttf"));
    // Another family, though its ASCII letters are those of one that was found.
    EXPECT_EQ(Error(*fonts, u"Roboto明", false, true), u"Font Roboto明 was not found in the system.");
}

TEST_F(SystemFonts, AreOpenedOnce)
{
    const size_t count = Open()->EnsureSystemFonts().size();
    const std::string cache = Load(Path("cache/SystemFonts11all.cache"));
    // Whoever opened these files now would leave them out.
    for (const char* name : {"Roboto-Regular.ttf", "Roboto-Italic.ttf", "Roboto-Light.ttf", "DejaVuSansMono.ttf"})
        Save(ZString("fonts/below/") + name, "overwritten");
    EXPECT_EQ(Open()->EnsureSystemFonts().size(), count);
    EXPECT_EQ(Load(Path("cache/SystemFonts11all.cache")), cache);

    ZFile::Delete(FontPath("Roboto-Light.ttf"));
    // The cache still lists the deleted font, but an entry counts only if the scan meets its file.
    EXPECT_EQ(Open()->EnsureSystemFonts().size(), count - 1);
}

TEST_F(SystemFonts, MovedFilesAreFoundAgain)
{
    EXPECT_EQ(Open()->GetSystemFontDescriptor("Roboto", false, false, false).path, FontPath("Roboto-Regular.ttf"));
    ZFile::Rename(FontPath("Roboto-Regular.ttf"), Path("fonts/Regular.ttf"));
    // The remembered path no longer leads to a file, so the folders are searched and the entry is
    // replaced.
    EXPECT_EQ(Open()->GetSystemFontDescriptor("Roboto", false, false, false).path, Path("fonts/Regular.ttf"));
    // From the cache alone: nothing is scanned.
    ZSystemFonts withoutFolders({}, Path("cache"));
    // The name is written in small letters here, so the key must be found whatever its case.
    EXPECT_EQ(withoutFolders.GetSystemFontDescriptor("roboto", false, false, false).path, Path("fonts/Regular.ttf"));

    // With both caches unreadable the answer has to come from a full scan.
    Save("cache/SystemFonts11.cache", "damaged");
    Save("cache/SystemFonts11all.cache", std::string(1000, '\xFF'));
    EXPECT_EQ(Open()->GetSystemFontDescriptor("Roboto", false, false, false).path, Path("fonts/Regular.ttf"));
}

TEST_F(SystemFonts, SharedFacesGoWithTheirLastFont)
{
    const ZString path = FontPath("Roboto-Regular.ttf");
    auto face = ZFontFace::GetShared(path, false, false, 12, 0);
    const auto same = ZFontFace::GetShared(path, false, false, 12.00001, 0);
    EXPECT_EQ(face, same);
    EXPECT_NE(face, ZFontFace::GetShared(path, true, false, 12, 0));
    EXPECT_NE(face, ZFontFace::GetShared(path, false, false, 13, 0));
    // Held by face and same. The list adds nothing, and the two other faces were released at the
    // end of their statements.
    EXPECT_EQ(face.use_count(), 2);
}
