/*
 * Checks escaping, unescaping and the reduction of HTML to text, mostly with tables of input and
 * expected output.
 */
#include "foundation/text/entities.h"
#include <gtest/gtest.h>

TEST(Entities, Escape)
{
    EXPECT_EQ(EscapeXmlText("a<b&\"c\nd"), "a&lt;b&amp;&quot;c&#10;d");
    EXPECT_EQ(EscapeXmlText("'>"), "&apos;&gt;");
    EXPECT_EQ(EscapeXmlText("plain"), "plain");
}

TEST(Entities, Unescape)
{
    // The first case shows that case is ignored and that only one level is undone. In "&lt&gt;"
    // the second "&" stands where the ";" belongs and is lost.
    const struct {
        const char* text;
        const char* expected;
    } cases[] = {
        {"&AMP;lt;", "&lt;"},
        {"a&amp", "a&"},
        {"&unknown;&", "&unknown;&"},
        {"x&#10;y", "x\ny"},
        {"&#100;", "&#100;"},
        {"&lt&gt;", "<gt;"},
        {"&lt;&gt;&&quot;z", "<>&\"z"},
        {"", ""},
    };
    for (auto& c : cases)
        EXPECT_EQ(UnescapeXmlText(c.text), c.expected) << c.text;
}

TEST(Entities, HtmlBecomesText)
{
    // A bare ">" disappears, but "&lt;b&gt;" keeps its brackets, as references are replaced after
    // the tags are gone.
    const struct {
        const char* html;
        const char* expected;
    } cases[] = {
        {"a<br>b<b>c</b>&amp;&nbsp;d", "a\nbc& d"},
        {"line<BR/>two<br />", "line\ntwo\n"},
        {"a<b", "a<b"},
        {"a>b", "ab"},
        {"x&NBSP;y", "x y"},
        {"&lt;b&gt;", "<b>"},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZString::HtmlToText(c.html), c.expected) << c.html;
}
