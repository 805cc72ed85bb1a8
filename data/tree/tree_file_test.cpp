/*
 * Checks that trees survive being written and read as ZBX, XML, compressed data and encoded text,
 * and that damaged or oversized input fails with a known message. Zbx and Xml write a tree into
 * bytes, and Loaded reads bytes with LoadChecked. Outcome joins the two and gives either the tree
 * as compact XML or the exception's message, so one table can hold successes and failures alike.
 */
#include "data/tree/tree_file.h"
#include "data/file/file.h"
#include "data/stream/compressed_stream.h"
#include "data/stream/memory_stream.h"
#include "data/tree/xml_text.h"
#include "foundation/text/exception.h"
#include <gtest/gtest.h>

using namespace std::literals;

namespace {

std::string Zbx(const ZXmlItem& tree, bool compressed = false)
{
    ZMemoryStream stream;
    tree.SaveZbx(stream, compressed);
    return std::string(stream.GetBytes());
}

std::string Xml(const ZXmlItem& tree, bool compressed = false, bool compact = false)
{
    ZMemoryStream stream;
    tree.SaveXmlText(stream, compressed, compact);
    return std::string(stream.GetBytes());
}

ZXmlItem Loaded(std::string_view bytes)
{
    ZMemoryStream stream(bytes.data(), bytes.size());
    ZXmlItem tree;
    tree.LoadChecked(stream);
    return tree;
}

// The message of the failure, or the tree as compact text without its header.
ZString Outcome(std::string_view bytes)
{
    try {
        const std::string text = Xml(Loaded(bytes), false, true);
        // The XML declaration has 38 characters and its line end is the 39th, so the outcome
        // begins with the root's tag.
        return ZString::FromUtf8(text).Mid(39);
    } catch (const ZException& exception) {
        return exception.GetMessage();
    }
}

// One of every kind of value.
ZXmlItem SampleTree()
{
    ZXmlItem tree("root");
    tree.SetAttribute("int", 70000);
    // The euro sign lies above 0xFF, which forces the UTF-8 form in ZBX; the markup characters and
    // the line end need escaping in XML.
    tree.SetAttribute("text", u"<\u00E9 \u20AC & \"'\n>");
    ZXmlItem& sub = tree.AddSubItem("sub");
    sub.SetValue("a value");
    sub.AddSubItem("bytes").SetValueBuffer("\0\1\2\3", 4, true);
    sub.SetAttribute("real", 0.5);
    tree.AddSubItem("empty");
    return tree;
}

} // namespace

TEST(Zbx, Bytes)
{
    ZXmlItem tree("a");
    EXPECT_EQ(Zbx(tree), "\0ZBXXa\0~"sv);
    tree.SetAttribute("n", 300);
    tree.AddSubItem("b").SetValue(0);
    // X opens an element, A begins an attribute and V a value; names end in a zero. 300 doesn't
    // fit into one byte, so it gets the tag 2 and the bytes 2C 01, low byte first. The slash
    // closes b, and the tilde ends the document in place of a slash for the root.
    EXPECT_EQ(Zbx(tree), "\0ZBXXa\0An\0002\x2C\x01Xb\0V1\0/~"sv);
}

TEST(Zbx, Failures)
{
    // The row with four FF bytes is a text of length -1, which is refused before anything is
    // taken. The last three rows lack the end mark, give a value outside of any element, and close
    // an element that was never opened.
    const struct {
        std::string_view bytes;
        const char* message;
    } cases[] = {
        {"\0ZBX~"sv, "Unexpected ZBX end."},
        {"\0ZBXXa\0/"sv, "Incorrect ZBX ending."},
        {"\0ZBXXa\0Xb\0~"sv, "Unexpected ZBX end."},
        {"\0ZBXXa\0?"sv, "Incorrect ZBX command identifier."},
        {"\0ZBXXa\0V!"sv, "Unknown variant type."},
        {"\0ZBXXab"sv, "Not a terminated string for GetStringLength."},
        {"\0ZBXX"sv, "Invalid buffer GetStringLength call."},
        {"\0ZBXXa\0Vu\xFF\xFF\xFF\xFF"sv, "Data range not available."},
        {"\0ZBXXa\0"sv, "Invalid ZBX data."},
        {"\0ZBXV1\0"sv, "Invalid ZBX data."},
        {"\0ZBX/"sv, "Invalid ZBX data."},
    };
    for (auto& c : cases)
        EXPECT_EQ(Outcome(c.bytes), c.message);
}

TEST(Zbx, KeepsRepeatedAttributesAndRepairsNames)
{
    // The space in the first name is dropped, which makes both names "ab", and both attributes
    // stay. What follows the end mark is ignored.
    EXPECT_EQ(Outcome("\0ZBXXa\0Aa b\0s1\0Aab\0s2\0~rest"sv), "<a ab=\"1\" ab=\"2\"/>\n");
}

TEST(TreeFile, EveryFormLoadsTheSameTree)
{
    const ZXmlItem tree = SampleTree();
    const std::string expected = Xml(tree);
    const std::string forms[]
        = {Zbx(tree), Zbx(tree, true), expected, Xml(tree, true), Xml(tree, false, true), tree.SaveToText().ToUtf8()};
    for (auto& form : forms)
        EXPECT_EQ(Xml(Loaded(form)), expected);
    // XML shows the number 1 and the text "1" alike, so the ZBX bytes are compared to see that the
    // types survive too.
    EXPECT_EQ(Zbx(Loaded(Zbx(tree, true))), Zbx(tree));

    SetZbxDisabled(true);
    EXPECT_EQ(Zbx(tree), expected);
    // The switch holds for the whole process; left on, it would give XML to the later tests that
    // ask for ZBX.
    SetZbxDisabled(false);
}

TEST(TreeFile, KeepsThePathOfAFolderThatIsNotNamedInUtf8)
{
    // The byte FC can't occur in UTF-8, so the name survives only if the writers and readers carry
    // such a byte through.
    const ZString path = ZString::FromFileName("/media/M\xFCll");
    ZXmlItem tree("settings");
    tree.SetAttribute("path", path);
    tree.SetValue(path);
    for (const std::string& form : {Zbx(tree), Xml(tree), Xml(tree, true)}) {
        EXPECT_EQ(Loaded(form).GetAttributeText("path"), path);
        EXPECT_EQ(Loaded(form).GetValue().ToText(), path);
    }
}

// Whatever a file holds, loading ends in an exception or in a tree that can be walked. A cut file is known as such,
// unless only its last line end or padding is missing.
TEST(TreeFile, DamagedFiles)
{
    const ZXmlItem tree = SampleTree();
    for (const std::string& whole :
        {Zbx(tree), Zbx(tree, true), Xml(tree), Xml(tree, true), tree.SaveToText().ToUtf8()}) {
        for (size_t length = 0; length < whole.size(); ++length) {
            const ZString outcome = Outcome(whole.substr(0, length));
            // An outcome that begins with "<" means that the cut file was loaded. That is accepted
            // when just the final line end is missing, or when the first missing character is an
            // equals sign, as in Base64 padding.
            EXPECT_TRUE(whole.substr(length) == "\n" || whole[length] == '=' || !outcome.StartsWith(u"<")) << length;
        }
        // Flips one bit in one byte at a time: byte 10 is changed by 1 << 2 = 4. The outcome is
        // not compared, because some changes still give a valid tree; an exception other than
        // ZException fails the test.
        for (size_t i = 0; i < whole.size(); ++i) {
            std::string flipped = whole;
            flipped[i] ^= 1 << i % 8;
            Outcome(flipped);
        }
    }
}

TEST(TreeFile, LoadAcceptsForeignContent)
{
    ZXmlItem tree("name");
    tree.SetAttribute("a", 1);
    ZMemoryStream hello("hello", 5);
    tree.Load(hello);
    // Load reports nothing about text outside of an element, but the tree was cleared before
    // parsing.
    EXPECT_FALSE(tree.HasAttribute("a"));
    ZMemoryStream cut("<a><b/><c", 9);
    tree.Load(cut);
    // Plain XML keeps what was parsed before the error.
    EXPECT_TRUE(tree.HasSubItem("b"));
    ZMemoryStream unclosed("<a><d>", 6);
    tree.LoadXmlText(unclosed);
    EXPECT_TRUE(tree.HasSubItem("d"));
    ZMemoryStream cutZbx("\0ZBXXa\0Xb\0/", 11);
    tree.Load(cutZbx);
    // Failing ZBX clears the tree, although b was already complete.
    EXPECT_FALSE(tree.HasSubItem("b"));
    ZMemoryStream empty;
    EXPECT_THROW(tree.Load(empty), ZException);
}

TEST(TreeFile, TooManyLevels)
{
    // Walking this many levels by recursion could exhaust the stack, so the parsers have to stop
    // early.
    std::string zbx("\0ZBX", 4), xml;
    for (int i = 0; i < 300000; ++i) {
        zbx += "Xa\0"sv;
        xml += "<a>";
    }
    EXPECT_EQ(Outcome(zbx), "The tree has too many levels.");
    EXPECT_EQ(Outcome(xml), "The tree has too many levels.");

    ZXmlItem tree("a");
    ZXmlItem* deepest = &tree;
    // The root has depth 0 and the loop adds 1023 levels, which makes exactly the 1024 that
    // TreeLimits allows.
    for (int i = 1; i < 1024; ++i)
        deepest = &deepest->AddSubItem("a");
    EXPECT_EQ(Zbx(Loaded(Xml(tree))), Zbx(tree));
    // A file that could not be read again is not written, and the old one stays.
    const ZString path = ZString::FromUtf8(testing::TempDir()) + u"tree_file_test.xml";
    SaveXmlToFile(tree, path);
    const int64_t size = ZFile::GetSize(path);
    // This item has depth 1024, the first that is refused.
    deepest->AddSubItem("a");
    EXPECT_THROW(SaveXmlToFile(tree, path), ZException);
    EXPECT_THROW(tree.SaveToFile(path), ZException);
    EXPECT_EQ(ZFile::GetSize(path), size);
    ZFile::Delete(path);
}

// Attributes of an instruction are counted like all others, but not kept: the test needs no gigabyte.
TEST(TreeFile, TooManyNodes)
{
    // 8000 instructions with 1000 attributes make 8,000,000 nodes, which equals
    // TreeLimits::MaxNodes and still passes; the root takes the count past it at the latest.
    std::string instruction = "<?i";
    for (int i = 0; i < 1000; ++i)
        instruction += " a=b";
    instruction += " ?>";
    std::string text;
    for (int i = 0; i < 8000; ++i)
        text += instruction;
    EXPECT_EQ(Outcome(text + "<a/>"), "The tree has too many elements and attributes.");
}

TEST(XmlText, Reading)
{
    // Several rows fix rules that are looser than strict XML. Closing names may differ in case.
    // Single quotes become part of an element's attribute value, though the declaration accepts
    // them as delimiters. Line breaks in attribute values vanish, and white space in text shrinks
    // to one space. Entities are decoded once, so &AMP;lt; becomes the text &lt;. A declared
    // encoding without a codec fails when a byte outside ASCII needs it, such as A4.
    const struct {
        std::string_view text;
        const char16_t* outcome;
    } cases[] = {
        {"\xEF\xBB\xBF<?xml version=\"1.0\"?>\r\n<!-- c --><!DOCTYPE a>\r\n<a\r\nb=\"1\"/>\r\nrest <",
            u"<a b=\"1\"/>\n"},
        {"<a> x  y\n\t z </a>", u"<a>x y z</a>\n"},
        {"<a>x<b/>y</a>", u"<a>x y<b/>\n</a>\n"},
        {"<a v='1' w = 2 x=\"a\r\nb\"/>", u"<a v=\"&apos;1&apos;\" w=\"2\" x=\"ab\"/>\n"},
        {"<a><![CDATA[ <b> &amp; ]]></a>", u"<a>&lt;b&gt; &amp;amp;</a>\n"},
        {"<a><![OTHER[x]]></a>", u"<a/>\n"},
        {"<a>&lt;&#10;&gt;&#65;&#100;&AMP;lt;</a>", u"<a>&lt;&#10;&gt;&amp;#65;&amp;#100;&amp;lt;</a>\n"},
        {"<\xC3\x89><b></B></e>", u"<\u00C9><b/>\n</\u00C9>\n"},
        {"<?xml encoding=\"windows-1252\"?>\n<a>\x80\xE9</a>", u"<a>\u20AC\u00E9</a>\n"},
        {"<?xml version=\"1\" encoding=\"latin2\"?>\r\n<a version=\"\xF5\"/>", u"<a version=\"\u0151\"/>\n"},
        {"<?xml version='1.0' encoding='utf-8'?>\n<a>\xC3\xA9</a>", u"<a>\u00E9</a>\n"},
        {"<?xml version='1.0' encoding='cp1252' standalone='yes'?>\n<a>\xE9</a>", u"<a>\u00E9</a>\n"},
        {"<?xml version=\"1.0\" encoding=\"ISO-8859-15\"?>\n<a>b</a>", u"<a>b</a>\n"},
        {"<?xml version=\"1.0\" encoding=\"utf-16\"?>\n<a>b</a>", u"<a>b</a>\n"},
        {"<?xml version=\"1.0\" encoding=\"ISO-8859-15\"?>\n<a>\xA4</a>", u"No codec found for encoding ISO-8859-15."},

        {"", u"Could not read the required data from stream."},
        {"<a><b>", u"Invalid file contents. The text ends before its last element does."},
        {" ", u"Error parsing a XML file."},
        {"<!-- c -->", u"The XML does not contain any elements."},
        {"0123456789012345678901234567890123456789<a/>",
            u"Text outside of any element. '01234567890123456789012345678901'"},
        {"<a></b>", u"Invalid file contents. Invalid closing element name."},
        {"</a>", u"Invalid file contents. Invalid closing element name."},
        {"<a></a", u"Invalid file contents. Invalid closing element syntax. 'a'"},
        {"<a b>", u"Invalid file contents. Invalid character found where attribute was expected. '>'"},
        {"<a b", u"Invalid file contents. Invalid character found where attribute was expected. ' '"},
        {"<a b=\"1", u"Invalid file contents. No ending delimiter found."},
        {"<a \"", u"Invalid file contents. Special character found where attribute was expected. '\"'"},
        {"<a / b", u"Invalid file contents. Invalid element finishing sequence. 'b'"},
        {"<a ? b", u"Invalid file contents. Invalid special element sequence. 'b'"},
        {"<a><", u"Invalid file contents. No element name found. ' '"},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.text);
        EXPECT_EQ(Outcome(c.text), c.outcome);
    }
}

TEST(XmlText, AHandlerReadsUntilItHasEnough)
{
    struct Handler : ZXmlParseHandler {
        bool OnElement(const ZString& name, ZXmlAttributeList& attributes, bool isEnd) override
        {
            seen += (isEnd ? "/" : "") + name;
            for (const ZXmlAttribute& attribute : attributes)
                seen += " " + attribute.key.GetName() + "=" + attribute.value.ToText();
            seen += ";";
            // Returning true ends the parsing. An empty last matches no name or text of the
            // document, so that row runs to its end.
            return name == last;
        }
        bool OnText(ZString text) override
        {
            seen += "'" + text + "';";
            return text == last;
        }
        ZString last, seen;
    };
    const struct {
        const char* last;
        const char* seen;
    } cases[] = {
        {"", "a x=1;' y z ';b;/b;' ';c;'&';/c;/a;"},
        {"b", "a x=1;' y z ';b;"},
        {"&", "a x=1;' y z ';b;/b;' ';c;'&';"},
    };
    for (auto& c : cases) {
        Handler handler;
        handler.last = c.last;
        // The result is true even when the handler stops before the root is closed.
        EXPECT_TRUE(ParseXmlText("<?xml version=\"1.0\"?><a x=\"1\">\n y\t z\n<b/> <c>&amp;</c></a>", handler));
        EXPECT_EQ(handler.seen, c.seen);
    }
    Handler handler;
    // Text without a root gives false here, not an exception.
    EXPECT_FALSE(ParseXmlText("", handler));
}

TEST(XmlText, HugeTextsAreNotRecoded)
{
    // The spaces take 67,108,864 bytes, and the E9 after them is the one byte that makes recoding
    // necessary.
    EXPECT_EQ(Outcome("<?xml encoding=\"cp1252\"?>\n<a/>" + std::string(64 << 20, ' ') + '\xE9'),
        "Invalid file contents. A text of this size must be in UTF-8.");
}

TEST(XmlText, IndentedLayout)
{
    ZXmlItem tree("a");
    tree.SetAttribute("n", "<");
    ZXmlItem& sub = tree.AddSubItem("b");
    ZString words;
    for (int i = 0; i < 13; ++i)
        words += "123456789 ";
    // The 133 characters are too long for one line, so the value moves to lines of its own, broken
    // after the seventh word.
    sub.SetValue(words + u"end");
    EXPECT_EQ(Xml(tree),
        "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n"
        "<a n=\"&lt;\">\n"
        "\t<b>\n"
        "\t\t123456789 123456789 123456789 123456789 123456789 123456789 123456789\n"
        "\t\t123456789 123456789 123456789 123456789 123456789 123456789 end\n"
        "\t</b>\n"
        "</a>\n");
    // Loading turns the line break and its tabs into one space, which restores the value.
    EXPECT_EQ(Loaded(Xml(tree)).GetSubItem("b").GetValue().ToText(), words + u"end");

    tree.AddSubItem("");
    EXPECT_THROW(Xml(tree, false, true), ZException);
}
