/*
 * Tests the text functions with tables of inputs and expected results, and sends a named state
 * through a mail link and back.
 */
#include "qelt/editor/support/Texts.h"
#include <gtest/gtest.h>

using namespace qelt;

TEST (Texts, AStateIsFoundInWhatSurroundsIt)
{
    // The second to fourth cases cover the general root and both directions between the editions.
    // The 40000 nested elements must be refused without using up the stack.
    const struct { juce::String text; const char* tag; bool accepted; } cases[] = {
        { "Hi,\n-- <QELTLumen a=\"1\"/> --\n<b>bye</b>", "QELTLumen", true },
        { "<Veldenhaus a=\"1\"/>", "QELTLumen", true },
        { "<QELTLumenCE a=\"1\"/>", "QELTLumen", true },
        { "<QELTLumen a=\"1\"/>", "QELTLumenCE", true },
        { "<QELTKelvor a=\"1\"/>", "QELTLumen", false },
        { "<QELTLumenPro a=\"1\"/>", "QELTLumen", false },
        { "<QELTLumen a=\"1", "QELTLumen", false },
        { juce::String::repeatedString ("<QELTLumen>", 40000), "QELTLumen", false },
        { "", "QELTLumen", false },
    };

    for (const auto& c : cases)
    {
        const auto state = parseStateText (c.text, c.tag);
        // Looks at the attribute too, as a state has to come through with its content.
        EXPECT_EQ (state != nullptr && state->getIntAttribute ("a") == 1, c.accepted) << c.text.substring (0, 40);
    }
}

TEST (Texts, ASharedStateCarriesItsNameThroughAMail)
{
    const juce::String state ("<QELTLumen a=\"$(x) `y`\"/>");
    EXPECT_EQ (buildShareText (state, ""), state);

    // The plus is the hard one: removeEscapeChars() turns a bare plus into a blank, so the link
    // must carry it escaped.
    const juce::String name ("A-B, C+ (1)");
    const auto link = makeShareMail ("QELT Lumen", buildShareText (state, name)).toString (true);
    // Quotes, dollars, backquotes and backslashes keep a meaning for a shell even between double
    // quotes.
    EXPECT_FALSE (link.containsAnyOf ("\"$`\\ \n")) << link;

    const auto pasted = parseStateText (juce::URL::removeEscapeChars (link), "QELTLumen");
    ASSERT_NE (pasted, nullptr);
    EXPECT_EQ (pasted->getStringAttribute (presetNameAttribute), name);
}

TEST (Texts, AgesAreCutOffButSecondsRounded)
{
    // 59600 ms round up to 60 seconds and don't become a minute, while 90 minutes are cut to 1
    // hour and 45.9 days to 45.
    const std::pair<double, const char*> cases[] = {
        { -5.0e9, "just a moment ago." }, { 499, "just a moment ago." }, { 59600, "60 second(s) ago." },
        { 60000, "1 minute(s) ago." }, { 90 * 60000, "1 hour(s) ago." }, { 45.9 * 86400000, "45 day(s) ago." }
    };

    for (const auto& [age, text] : cases)
        EXPECT_EQ (describeLastCheck (age), "Searched for updates " + juce::String (text));
}

TEST (Texts, AboutAndProcessing)
{
    const auto about = buildAboutText ({ "QELT Test", "1.2.3" }, "VST3");

    // Two blanks follow "Format:", one from the label and one put before the format. The last
    // three parts occur in the licence texts, so they show that the resources were found.
    for (const auto* part : { "Version: 1.2.3\n", "Format:  VST3 64bit\n", "Bitstream", "Open Font", "Apache License" })
        EXPECT_TRUE (about.containsIgnoreCase (part)) << part;

    EXPECT_EQ (buildProcessingText (64, 48000), "Plugin Latency: 64 samples (1.333 ms)\n\nI/O Sample-Rate: 48000 Hz");
}
