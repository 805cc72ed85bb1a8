#include "presets/preset_exchange.h"
#include "data/file/testing/test_folder.h"
#include "presets/testing/test_presets.h"
#include "runtime/folders.h"

namespace {

class PresetExchange : public FolderTest {
protected:
    void SetUp() override
    {
        FolderTest::SetUp();
        m_database = ZPresetDatabase::Get("T", Save("T.presets", Xml("<p><preset name='Mine' v='1'/></p>")));
    }

    // Shares ownership of the whole root while pointing at its first child. The root is fetched
    // anew on each call, so a test sees the marks that an exchange has just set.
    ZPresetRef Mine() const
    {
        const ZPresetRef root = m_database->GetRoot();
        return {root, &*root->begin()};
    }

    ZExchangeResult Exchange(const ZPresetRef& preset, const ZString& answer)
    {
        const auto transfer = [&](const ZExchangeForm& form, ZMemoryStream& stream) {
            m_sent = form[2].second;
            stream.WriteText(answer);
        };
        return ExchangePresets(*m_database, "T", preset, {transfer});
    }

    // The form of one preset in an answer: the bytes of its XML as hexadecimal text, ended by a
    // line break.
    static ZString Line(const std::string& xml)
    {
        return ZMemoryStream(Xml(xml).c_str(), xml.size()).ToHexText() + "\r\n";
    }

    std::shared_ptr<ZPresetDatabase> m_database;
    ZString m_sent;
};

TEST_F(PresetExchange, APresetIsMarkedOnlyOnceTheServerHasIt)
{
    for (const char* status : {"", "OK.", "Closed"}) {
        // The 5000 dots show that the message quotes a long answer uncut, after repeating its
        // status line.
        const ZString answer = ZString(status) + u'\n' + ZString(std::string(5000, '.'));
        try {
            Exchange(Mine(), answer);
            ADD_FAILURE();
        } catch (const ZException& exception) {
            EXPECT_TRUE(exception.GetMessage().EndsWith(u":\n\n" + ZString(status) + u'\n' + answer));
        }
        EXPECT_FALSE(Mine()->HasAttribute("ExchangeIndex"));
    }
    // Case and surrounding blanks of the status don't matter, while "OK." above is refused.
    EXPECT_EQ(Exchange(Mine(), " ok ").added, 0);
    EXPECT_TRUE(Mine()->HasAttribute("ExchangeIndex"));

    // Another user receives what was sent.
    m_database = ZPresetDatabase::Get("T", Path("Other.presets"));
    // The answer is put together before the call, so it still holds the old m_sent when the
    // transfer overwrites that.
    Exchange(nullptr, "OK\n" + m_sent);
    EXPECT_EQ(DescribePresets(*m_database->GetRoot()), "ONLINE EXCHANGE(Mine=1)");
}

TEST_F(PresetExchange, OnlyNewAndSoundPresetsAreAdded)
{
    ZFileStream(GetDataPath_File_User("DEBUG.xml"), ZFileMode::Create);
    // Four lines are refused: "XY", a folder, a preset without a name and one without a time.
    // Counted from 0 after the status line, "Good" is number 4, as in the log.
    const ZString answer = "OK\nXY\n" + Line("<Directory Name='D' ExchangeIndex='2020-01-01 00:00:00'/>")
        + Line("<preset ExchangeIndex='2020-01-01 00:00:00'><state/></preset>") + Line("<preset name='NoTime'/>")
        + Line("<preset name='Good' v='2' Favourite='1' PresetID='T' ExchangeIndex='2020-01-01 00:00:00'/>");
    const ZExchangeResult first = Exchange(nullptr, answer);
    EXPECT_EQ(first.added, 1);
    EXPECT_EQ(std::ranges::count(first.errors, u'\n'), 4);
    EXPECT_TRUE(Load(GetDataPath_File_User("OnlinePresetExchangeLog.txt")).starts_with("PRESET 4, T, src = \r\n"));
    // The time of "Good" is no longer new after the first run, so the same answer adds no second
    // copy.
    EXPECT_EQ(Exchange(nullptr, answer).known, 1);
    EXPECT_EQ(DescribePresets(*m_database->GetRoot()), "Mine=1 ONLINE EXCHANGE(Good=2)");
    EXPECT_TRUE(m_database->GetRoot()->GetSubItem("Directory").HasAttribute("Timestamp"));
}

TEST_F(PresetExchange, OnlyPresetsAfterTheLastRunAreAdded)
{
    m_database->Change([](ZXmlItem& root) {
        root.GetOrAddSubItemWhere("Directory", "Name", "ONLINE EXCHANGE")
            .SetAttribute("Timestamp", "2020-01-02 00:00:00");
    });
    // One second before, equal and one second after the stored time: an equal time counts as
    // known.
    const ZExchangeResult result = Exchange(nullptr,
        "OK\n" + Line("<preset name='Before' ExchangeIndex='2020-01-01 23:59:59'/>")
            + Line("<preset name='Then' ExchangeIndex='2020-01-02 00:00:00'/>")
            + Line("<preset name='After' ExchangeIndex='2020-01-02 00:00:01'/>"));
    EXPECT_EQ(result.known, 2);
    EXPECT_EQ(DescribePresets(*m_database->GetRoot()), "Mine=1 ONLINE EXCHANGE(After=)");
}

TEST_F(PresetExchange, ASampleIsSentWithoutItsPath)
{
    m_database->Change([](ZXmlItem& root) {
        root.begin()->Clear();
        *root.begin() = ParsePresets("<preset name='Mine'><Harmonics SampleFilePath='/home/ann/a.wav'/></preset>");
    });
    Exchange(Mine(), "OK");
    ZMemoryStream bytes;
    bytes.WriteHexText(m_sent);
    // Writing has left the position at the end, and loading reads from the current one.
    bytes.Seek(0);
    ZXmlItem sent;
    sent.LoadChecked(bytes);
    // The default "none" tells an emptied attribute from a missing one: the path is blanked, not
    // removed. The stored preset keeps its own.
    EXPECT_EQ(ExpandPreset(sent).GetSubItem("Harmonics").GetAttributeText("SampleFilePath", "none"), "");
    EXPECT_EQ(ExpandPreset(*Mine()).GetSubItem("Harmonics").GetAttributeText("SampleFilePath"), "/home/ann/a.wav");
}

}
