#include "ParameterState.h"
#include "SharedSettings.h"

#include <filesystem>
#include <gtest/gtest.h>

using namespace sorrelton;

namespace
{

/** Counts what the host hears of. */
struct TestProcessor : juce::AudioProcessorGraph, juce::AudioProcessorListener
{
    TestProcessor()
    {
        addParameter (level);
        addParameter (timing);
        addParameter (bypass);
        addListener (this);
    }

    std::vector<juce::RangedAudioParameter*> all() const    { return { timing, level, bypass }; }

    void load (const juce::String& xml, const juce::String& requiredRootName = {})
    {
        juce::MemoryBlock block;
        copyXmlToBinary (*juce::parseXML (xml), block);
        loadParameterState (block.getData(), (int) block.getSize(), all(), requiredRootName);
    }

    void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override { ++notifications; }
    void audioProcessorChanged (juce::AudioProcessor*, const juce::AudioProcessorListener::ChangeDetails&) override { }

    juce::AudioParameterFloat* level
        = new juce::AudioParameterFloat ({ "Level", 1 }, "Level", { -20.0f, 20.0f, 0.1f }, -8.0f);
    juce::AudioParameterChoice* timing
        = new juce::AudioParameterChoice ({ "Timing", 1 }, "Timing", { "fast", "slow", "auto" }, 1);
    juce::AudioParameterBool* bypass = new juce::AudioParameterBool ({ "Bypass", 1 }, "Bypass", false);
    int notifications = 0;
};

} // namespace

TEST (ParameterState, SavedBytesAreTheProjectFormat)
{
    TestProcessor processor;
    juce::MemoryBlock block;
    saveParameterState ("SorreltonTest", processor.all(), block);

    const auto* text = static_cast<const char*> (block.getData());
    ASSERT_GT (block.getSize(), 9u);
    EXPECT_EQ (std::string (text, 4), "VC2!");
    EXPECT_EQ (juce::ByteOrder::littleEndianInt (text + 4), block.getSize() - 9);
    EXPECT_TRUE (std::string (text + 8).ends_with (
        "<SorreltonTest Timing=\"0.5\" Level=\"0.300000011920929\" Bypass=\"0.0\"/>")) << text + 8;
}

TEST (ParameterState, LoadsWhatIsThereAndTellsTheHostOnce)
{
    struct { const char* xml; float level; int timing; bool bypass; int notifications; } cases[] = {
        { "<A Level='0.5' Timing='0.5' Bypass='0.0'/>",  0.0f, 1, false, 3 },
        { "<A Level='0.75' Timing='1.0' Bypass='1.0'/>", 10.0f, 2, true, 0 },
        { "<A level='0.5' Other='1.0'/>",               10.0f, 2, true,  0 },
        { "<A Level='2.5' Timing='-3' Bypass='1'/>",    20.0f, 0, true,  2 },
        { "<A Level='nan' Timing='inf' Bypass='nan'/>", -20.0f, 0, false, 3 },
        { "<A Level='none' Timing='1'/>",               -20.0f, 2, true, 1 },
    };

    for (auto& c : cases)
    {
        SCOPED_TRACE (c.xml);
        TestProcessor processor;
        *processor.level = 10.0f;
        *processor.timing = 2;
        *processor.bypass = true;
        processor.notifications = 0;
        processor.load (c.xml);
        EXPECT_FLOAT_EQ (processor.level->get(), c.level);
        EXPECT_EQ (processor.timing->getIndex(), c.timing);
        EXPECT_EQ (processor.bypass->get(), c.bypass);
        EXPECT_EQ (processor.notifications, c.notifications);
    }
}

TEST (ParameterState, ForeignBlocksChangeNothing)
{
    TestProcessor processor;
    processor.load ("<Other Level='1'/>", "SorreltonTest");
    loadParameterState ("VC2!", 4, processor.all());
    loadParameterState ("VC2!\xff\xff\xff\x7f<A Level", 17, processor.all());
    EXPECT_EQ (processor.notifications, 0);

    processor.load ("<sorreltontest Level='1'/>", "SorreltonTest");
    EXPECT_EQ (processor.notifications, 1);
}

TEST (ParameterState, NumbersWithTheirUnit)
{
    EXPECT_EQ (formatNumber (12.34f, 0, "dB"), "12.3 dB");
    EXPECT_EQ (formatNumber (12.34f, 3, "%"), "12. %");
    EXPECT_EQ (formatNumber (-8.0f, 2, "dB"), "-8 dB");
}

TEST (ParameterState, ATextWithoutANumberLeavesTheValue)
{
    NumberParameter level ({ "Level", 1 }, "Level", { -20.0f, 20.0f, 0.1f }, 12.0f);
    const juce::AudioProcessorParameter& parameter = level;

    struct { const char* typed; float value; } cases[] = {
        { "3,5 dB", 3.5f }, { " -4.26", -4.3f }, { "99", 20.0f }, { "", 12.0f }, { "loud", 12.0f }, { "nan", 12.0f },
    };

    for (auto& c : cases)
        EXPECT_NEAR (level.convertFrom0to1 (parameter.getValueForText (c.typed)), c.value, 1e-4f) << c.typed;
}

TEST (ParameterState, AChoiceIsTypedInAnyCase)
{
    ChoiceParameter choice ({ "Timing", 1 }, "Timing", { "fast", "slow", "auto" }, 1);
    const juce::AudioProcessorParameter& parameter = choice;

    for (const auto& [typed, value] : { std::pair { "Auto", 1.0f }, { " FAST ", 0.0f }, { "quick", 0.5f } })
        EXPECT_EQ (parameter.getValueForText (typed), value) << typed;
}

namespace
{

struct Preferences
{
    bool showValues = true;
    int mode = 0;
    double speed = 1.0;

    static constexpr auto product = "Common";
    static constexpr std::tuple attributes { SettingsAttribute { "showValues", &Preferences::showValues },
                                             SettingsAttribute { "mode", &Preferences::mode },
                                             SettingsAttribute { "speed", &Preferences::speed, 0.3, 1.8 } };
};

struct Settings : testing::Test
{
    ~Settings() override    { juce::File (getSettingsFolder ("Common")).getParentDirectory().deleteRecursively(); }

    const juce::File file { getSettingsFolder ("Common") + "settings.xml" };
};

} // namespace

TEST_F (Settings, AreKeptInAFileThatMayBeWriteProtected)
{
    ASSERT_TRUE (file.getFullPathName().endsWith ("/Sorrelton/Common/settings.xml")) << file.getFullPathName();
    SharedSettings<Preferences> settings;
    EXPECT_FALSE (settings.load());
    EXPECT_FALSE (file.getParentDirectory().exists());

    ASSERT_TRUE (settings.save ({}, { .mode = 2 }).wasOk());
    EXPECT_EQ (file.loadFileAsString(), "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n\r\n"
                                        "<SorreltonCommonSettings showValues=\"1\" mode=\"2\" speed=\"1.0\"/>\r\n");

    file.setReadOnly (true);
    ASSERT_TRUE (settings.save ({}, { .showValues = false }).wasOk());
    EXPECT_EQ (std::filesystem::status (file.getFullPathName().toStdString()).permissions()
                   & std::filesystem::perms (0222), std::filesystem::perms::owner_write);
    SharedSettings<Preferences> later;
    EXPECT_TRUE (later.load());
    EXPECT_FALSE (later.get().showValues);

    file.replaceWithText ("<Other speed='nan' showValues='yes'/>");
    EXPECT_TRUE (later.load());
    EXPECT_EQ (later.get().speed, 0.3);
    EXPECT_TRUE (later.get().showValues);

    file.replaceWithText ("not xml");
    EXPECT_FALSE (later.load());
    EXPECT_TRUE (later.get().showValues);
}

TEST_F (Settings, WhatAFileLacksIsOffAndWhatElseItHasStays)
{
    file.create();
    file.replaceWithText ("<Other mode='1' later='7'><more/></Other>");
    SharedSettings<Preferences> settings;
    ASSERT_TRUE (settings.load());
    EXPECT_FALSE (settings.get().showValues);
    EXPECT_EQ (settings.get().mode, 1);
    EXPECT_EQ (settings.get().speed, 0.3);

    ASSERT_TRUE (settings.save ({}, { .mode = 2 }).wasOk());
    EXPECT_TRUE (file.loadFileAsString().endsWith (
        "<SorreltonCommonSettings mode=\"2\" later=\"7\" showValues=\"0\" speed=\"0.3\">\r\n"
        "  <more/>\r\n"
        "</SorreltonCommonSettings>\r\n")) << file.loadFileAsString();
}

TEST_F (Settings, APageSavesOnlyWhatWasChangedOnIt)
{
    SettingsDraft<Preferences> first, second, third;
    first.chosen.mode = 2;
    ASSERT_TRUE (first.save().wasOk());
    second.chosen.showValues = false;
    ASSERT_TRUE (second.save().wasOk());
    EXPECT_EQ (second.chosen.mode, 2);

    // A page that is opened again shows what the others have saved, and its own changes.
    third.chosen.speed = 0.5;
    third.update();
    EXPECT_EQ (third.chosen.mode, 2);
    EXPECT_FALSE (third.chosen.showValues);
    EXPECT_EQ (third.chosen.speed, 0.5);
    third.revert();
    EXPECT_EQ (third.chosen.speed, 1.0);
}

TEST_F (Settings, AFailureToSaveTellsWhyAndChangesNothing)
{
    const auto maker = file.getParentDirectory().getParentDirectory();
    ASSERT_TRUE (maker.getParentDirectory().createDirectory());
    ASSERT_TRUE (maker.replaceWithText ("a plain file in place of the folder"));
    SharedSettings<Preferences> settings;
    const auto result = settings.save ({}, { .mode = 2 });
    EXPECT_EQ (result.getErrorMessage(), "\"" + file.getFullPathName() + "\" could not be written: Not a directory");
    EXPECT_EQ (settings.get().mode, 0);

    // Nor does the file become writable while the save is refused.
    ASSERT_TRUE (maker.deleteFile());
    ASSERT_TRUE (settings.save ({}, {}).wasOk());
    file.setReadOnly (true);
    ASSERT_TRUE (file.getSiblingFile (".settings.xml.new").getChildFile ("in the way").create());
    EXPECT_TRUE (settings.save ({}, { .mode = 2 }).failed());
    EXPECT_EQ (std::filesystem::status (file.getFullPathName().toStdString()).permissions()
                   & std::filesystem::perms (0222), std::filesystem::perms::none);
}
