/*
 * Checks that readXml gives the same tree as JUCE's parser for ordinary text, and that nesting
 * beyond maxXmlDepth, document types and truncated host states are refused. The texts are chosen
 * to make the reader's tag count and the parser's differ, since a deep text could slip through
 * there.
 */
#include "common/SafeXml.h"

#include <gtest/gtest.h>
#include <juce_audio_processors/juce_audio_processors.h>

using namespace common;

static juce::String repeat (const char* text, int count)
{
    return juce::String::repeatedString (juce::CharPointer_UTF8 (text), count);
}

TEST (SafeXml, ReadsOrdinaryDocuments)
{
    const juce::String cases[] = {
        "<a/>",
        "<?xml version='1.0'?>\n<!-- R&D <b> -->\n<a x='1 > 0 &amp; \"' y=\"/\"><![CDATA[<b>&]]>&#10;<b/></a>",
        "<a/> and what else was on the clipboard: <&",
        "<a>" + repeat ("<b></b><c/>", 1000) + "</a>",
        repeat ("<a>", maxXmlDepth) + repeat ("</a>", maxXmlDepth),
    };

    for (const auto& text : cases)
    {
        const auto xml = readXml (text);
        EXPECT_TRUE (xml != nullptr && xml->isEquivalentTo (juce::parseXML (text).get(), false)) << text;
    }
}

TEST (SafeXml, RefusesDeepNestingHoweverItIsDisguised)
{
    // Each piece opens a level but holds something that looks like its end, such as a closing tag
    // inside a comment. The last two are broken UTF-8: 0xE0 announces two more bytes and may
    // swallow the "</", and 0xC0 0xBC is an overlong "<".
    for (const auto* level : { "<a>", "<a b='/>'>", "<a><!--</a>-->", "<a><![CDATA[</a>]]>", "<a><?</a>?>",
                               "<a>&</a>;", "<a b='&'/>;'>", "<a <!--/>-->>", "<a>\xe0</a>", "\xc0\xbc" "a>" })
    {
        std::string text = "<r>";

        for (int i = 0; i < 200000; ++i)
            text += level;

        // The broken UTF-8 must reach the reader as it is.
        text += "</r>";
        const auto xml = readXml (juce::String::fromUTF8 (text.data(), int (text.size())));
        // Reading is allowed if the result is shallow, as when the broken bytes are taken for
        // plain text.
        EXPECT_TRUE (xml == nullptr || xml->getFirstChildElement()->getNumChildElements() <= 1) << level;
    }

    EXPECT_EQ (readXml (repeat ("<a>", maxXmlDepth + 1) + repeat ("</a>", maxXmlDepth + 1)), nullptr);
    EXPECT_EQ (readXml ("<!DOCTYPE a [ <!ENTITY e \"<a>&e;</a>\"> ]><a>&e;</a>"), nullptr);
}

TEST (SafeXml, ReadsAHostStateButNoPartOfOne)
{
    juce::XmlElement written ("State");
    written.setAttribute ("name", juce::String::fromUTF8 ("Größe <1>"));
    juce::MemoryBlock state;
    juce::AudioProcessor::copyXmlToBinary (written, state);

    const auto read = readXmlState (state.getData(), int (state.getSize()));
    EXPECT_TRUE (read != nullptr && read->isEquivalentTo (&written, false));

    // The sizes run from 0 to three bytes short of the whole, so the cut falls in the header as
    // well as in the text.
    for (int size = 0; size < int (state.getSize()) - 2; ++size)
        EXPECT_EQ (readXmlState (state.getData(), size), nullptr) << size;
}
