/*
 * Merges small preset files in a test folder and compares the names and values that the user's
 * file and its copies hold afterwards. Presets writes the XML, Merge hands it over from memory
 * with one fixed time, and Read gives a file back as pairs in file order. The answer to the
 * question about an unreadable file is set in dialogs.rewrites. Steps within a test go on with the
 * files that earlier ones left, so their order matters.
 */
#include "install/apply/preset_file_merger.h"
#include "data/file/testing/test_folder.h"
#include "data/stream/memory_stream.h"
#include "install/testing/test_dialogs.h"
#include "runtime/log.h"

namespace {

// Each Merge passes this time, so a file that was merged once is passed over until Save writes it
// again with another time.
const ZDateTime Time = ZDateTime::Parse("2024-01-02 03:04:06");

class PresetFileMergerTest : public FolderTest {
protected:
    ZString Merge(const ZString& name, const std::string& content)
    {
        ZMemoryStream stream(content.data(), int64_t(content.size()));
        return MergePresetFile(Path(name), stream, Time, dialogs);
    }

    // "a=1 b=2"
    std::string Read(const ZString& name) const
    {
        ZXmlItem root;
        root.LoadFromFile(Path(name));
        std::string text;
        for (const ZXmlItem& preset : root.SubItems("preset"))
            text += (text.empty() ? "" : " ") + preset.GetAttributeText("name").ToUtf8() + '='
                + preset.GetAttributeText("v").ToUtf8();
        return text;
    }

    static std::string Presets(const std::string& names, const char* value)
    {
        std::string text = "<presets>";
        for (char name : names)
            text += std::string("<preset name=\"") + name + "\" v=\"" + value + "\"/>";
        return text + "</presets>";
    }

    TestDialogs dialogs;
};

}

TEST_F(PresetFileMergerTest, KeepsWhatTheUserHas)
{
    Merge("P.presets", Presets("ab", "1"));
    EXPECT_EQ(Load(Path("P.presets")), Presets("ab", "1"));
    Merge("P.presets", Presets("ab", "1"));
    EXPECT_FALSE(ZFile::Exists(Path("P.presetsbackup")));

    Save("P.presets", Presets("au", "user"));
    OpenLog(Path("log"));
    Merge("P.presets", Presets("ab", "2"));
    CloseLog();
    const std::string log = Load(Path("log"));
    // The count includes a, which replaces the user's: his value is left only in the backup.
    const std::string report = "    Merging.\n    Returned count: 2\n    Saving backup\n    Saving new file "
        + Path("P.presets").ToUtf8() + "\n    Added presets : 2";
    EXPECT_NE(log.find(report), std::string::npos) << log;
    EXPECT_EQ(Read("P.presets"), "a=2 u=user b=2");
    EXPECT_EQ(Read("P.presetsbackup"), "a=user u=user");
    // This time is the mark of a finished merge: because of it the next content is skipped,
    // although it brings a new preset c.
    EXPECT_EQ(ZFile::GetTimes(Path("P.presets")).lastWrite, Time);
    // The same package again.
    Merge("P.presets", Presets("c", "3"));
    EXPECT_EQ(Read("P.presets"), "a=2 u=user b=2");
    // No later package takes the backup away.
    Save("P.presets", Presets("b", "user"));
    Merge("P.presets", Presets("b", "4"));
    EXPECT_EQ(Read("P.presetsbackup"), "b=user");
    EXPECT_EQ(Read("P.presetsbackup.1"), "a=user u=user");

    // The first database takes over the presets of the older file.
    Save("Qpresets.xml", Presets("u", "user"));
    Merge("Q.presets", Presets("a", "1"));
    EXPECT_EQ(Read("Q.presets"), "u=user a=1");
    EXPECT_EQ(Read("Qpresets.xml"), "u=user");

    Save("StyleSettings_A.presets", Presets("au", "user"));
    Merge("StyleSettings_A.presets", Presets("ab", "1"));
    // In this file an equal name replaces nothing: both a stay, and the package's presets come
    // first.
    EXPECT_EQ(Read("StyleSettings_A.presets"), "a=1 b=1 a=user u=user");
}

TEST_F(PresetFileMergerTest, ADamagedFileIsNeverTakenForAnEmptyOne)
{
    // 9 characters for the root tag, 27 for preset a and 24 of preset u: the text ends just before
    // the last quote of u's value.
    const std::string damaged = Presets("au", "user").substr(0, 60);
    Save("P.presets", damaged);
    Save("P.presetsbackup", "sound");
    // No answer has been set yet: the user goes on without the new presets, so the reason comes
    // back and the file stays as it is.
    EXPECT_GE(Merge("P.presets", Presets("b", "1")).Find(u"P.presets\" is damaged"), 0);
    EXPECT_EQ(Load(Path("P.presets")), damaged);
    dialogs.rewrites = ZDialogs::Rewrite::No;
    EXPECT_THROW(Merge("P.presets", Presets("b", "1")), ZException);
    EXPECT_EQ(Load(Path("P.presets")), damaged);
    dialogs.rewrites = ZDialogs::Rewrite::Yes;
    EXPECT_EQ(Merge("P.presets", Presets("b", "1")), "");
    EXPECT_EQ(Read("P.presets"), "b=1");
    EXPECT_EQ(Load(Path("P.presets.damaged")), damaged);
    EXPECT_EQ(Load(Path("P.presetsbackup")), "sound");

    // Neither does a damaged package change anything.
    for (const std::string& content : {damaged, std::string("<p><preset name=\"c\"/><Directory/></p>")})
        EXPECT_THROW(Merge("P.presets", content), ZException);
    EXPECT_EQ(Read("P.presets"), "b=1");
}

TEST_F(PresetFileMergerTest, AFileThatCantBeLookedAtIsNotMissing)
{
    // It lies on a drive that is away.
    platform::testing::MakeLink("drive/P.presets", Path("P.presets").ToUtf8().c_str());
    // With the folder there, writing through the link would succeed and create the file, which the
    // last check would notice.
    ZFile::CreatePath(Path("drive"));
    EXPECT_NE(Merge("P.presets", Presets("b", "1")), "");
    EXPECT_FALSE(ZFile::Exists(Path("drive/P.presets")));
}

TEST_F(PresetFileMergerTest, AFileThatIsRestoredDuringTheQuestionIsMerged)
{
    Save("P.presets", Presets("au", "user").substr(0, 60));
    dialogs.rewrites = ZDialogs::Rewrite::Yes;
    // The sound file arrives while the question is open. Only a merge that reads the file again
    // after the answer keeps a and u.
    dialogs.onRewrite = [&] { Save("P.presets", Presets("au", "user")); };
    Merge("P.presets", Presets("b", "1"));
    EXPECT_EQ(Read("P.presets"), "a=user u=user b=1");
}

TEST_F(PresetFileMergerTest, ContentAddsOnlyWhatIsMissing)
{
    ZXmlItem presets;
    const std::string text = Presets("ab", "1");
    ZMemoryStream stream(text.data(), int64_t(text.size()));
    presets.LoadXmlText(stream);
    AddPresets(Path("P.presets"), presets, dialogs);
    EXPECT_EQ(Read("P.presets"), "a=1 b=1");
    // They aren't the user's own, so he can't submit them.
    ZXmlItem added;
    added.LoadFromFile(Path("P.presets"));
    // A result of -1 would mean that the attribute is missing.
    EXPECT_EQ(added.GetSubItem("preset").GetAttributeInt("ExchangeIndex", -1), 0);
    Save("P.presets", Presets("bu", "user"));
    AddPresets(Path("P.presets"), presets, dialogs);
    // Unlike after MergePresetFile, the user's b keeps its value; only a is added.
    EXPECT_EQ(Read("P.presets"), "b=user u=user a=1");

    Save("Qpresets.xml", Presets("u", "user"));
    AddPresets(Path("Q.presets"), presets, dialogs);
    EXPECT_EQ(Read("Q.presets"), "u=user a=1 b=1");

    const std::string damaged = "<presets><preset";
    Save("P.presets", damaged);
    AddPresets(Path("P.presets"), presets, dialogs);
    // AddPresets returns nothing, so going on without the presets shows only in the untouched
    // file.
    EXPECT_EQ(Load(Path("P.presets")), damaged);
    dialogs.rewrites = ZDialogs::Rewrite::No;
    EXPECT_THROW(AddPresets(Path("P.presets"), presets, dialogs), ZException);
    dialogs.rewrites = ZDialogs::Rewrite::Yes;
    AddPresets(Path("P.presets"), presets, dialogs);
    EXPECT_EQ(Read("P.presets"), "a=1 b=1");
    EXPECT_EQ(Load(Path("P.presets.damaged")), damaged);
}
