/*
 * Exercises the item tree through its public calls: key hashing, attributes, searches among
 * sub-items, tree walks, copies and moves between related items, sorting, merging and values read
 * as bytes. Each test builds a small tree of its own, so the tests share no state. Many of them
 * compare whole trees by way of Show, which puts names, values, attributes and order into one
 * line. Names with accented letters tell the two kinds of matching apart: sub-item searches fold
 * accents, while attribute keys only ignore case.
 */
#include "data/tree/xml_item.h"
#include "foundation/random.h"
#include "foundation/text/exception.h"
#include <gtest/gtest.h>

namespace {

// A short form of a tree: name(attribute=text,...)[sub-items].
ZString Show(const ZXmlItem& item)
{
    ZString text = item.GetName();
    // An empty value leaves no trace, so "a" stands for an item without value, and "b:v" for one
    // with the value v.
    if (!item.GetValue().IsEmpty())
        text += u":" + item.GetValue().ToText();
    for (const ZXmlAttribute& attribute : item.GetAttributes())
        text += u" " + attribute.key.GetName() + u"=" + attribute.value.ToText();
    if (item.GetSubItemCount()) {
        text += u"[";
        // The first sub-item is known by its address, not its contents, so equal siblings still
        // get a comma between them.
        for (const ZXmlItem& subItem : item)
            text += (&subItem == &*item.begin() ? u"" : u", ") + Show(subItem);
        text += u"]";
    }
    return text;
}

}

TEST(XmlKey, Hash)
{
    const struct {
        const char16_t* name;
        uint32_t hash;
    } cases[] = {
        {u"filestart", 0x398E1AA6},
        {u"FileStart", 0x398E1AA6},
        {u"filesize", 0x217168D8},
        {u"id", 0x1B60404D},
        {u"name", 0xE6E17F14},
        {u"\u00E9", 0x7D4B7A55},
        {u"", 0},
    };
    // The first two rows differ only in case and share one hash. The numbers are pinned, so a
    // change of the hash function shows up here.
    for (auto& c : cases)
        EXPECT_EQ(ZXmlKey::NameHash(c.name), c.hash);
    EXPECT_TRUE(ZXmlKey("Path") == ZXmlKey("path"));
    // Keys don't fold accents, unlike the sub-item searches tested below.
    EXPECT_FALSE(ZXmlKey(ZString(u"\u00E9")) == ZXmlKey("e"));
}

TEST(XmlItem, Attributes)
{
    ZXmlItem item("a");
    item.SetAttribute("one", 1);
    item.SetAttribute("two", "2");
    // The key matches "one", so the value is replaced in place: the attribute keeps its first
    // spelling and its position before "two".
    item.SetAttribute("ONE", 3);
    EXPECT_EQ(Show(item), "a one=3 two=2");
    // The text "2" is converted to a number; the default of 7 only counts when the attribute is
    // missing, as in the next line.
    EXPECT_EQ(item.GetAttributeInt("two", 7), 2);
    EXPECT_EQ(item.GetAttributeInt("three", 7), 7);
    EXPECT_TRUE(item.GetAttributeBool("three", true));
    item.RemoveAttribute("One");
    EXPECT_FALSE(item.HasAttribute("one"));
    try {
        item.GetAttribute("one");
        FAIL();
    } catch (const ZException& exception) {
        EXPECT_EQ(exception.GetMessage(), "Could not find required attribute (one).");
    }
}

TEST(XmlItem, SubItemsAreFoundByFoldedName)
{
    // In document order the ids are 1, 4 and 2, where 4 sits one level deeper inside "other". That
    // tells searches among direct sub-items from those through the whole tree.
    ZXmlItem root("root");
    root.AddSubItem("Item").SetAttribute("id", 1);
    root.AddSubItem("other").AddSubItem("item").SetAttribute("id", 4);
    root.AddSubItem(u"\u00CDTEM").SetAttribute("id", 2);
    ZString ids;
    for (ZXmlItem& item : root.SubItems("item"))
        ids += item.GetAttributeText("id");
    // Id 4 is missing, since SubItems stays among the direct sub-items; the accented name is found
    // because it folds to "item".
    EXPECT_EQ(ids, "12");
    EXPECT_EQ(root.FindSubItemWhere("item", "id", 2)->GetName(), u"\u00CDTEM");
    EXPECT_EQ(&root.GetOrAddSubItemWhere("item", "id", 2), root.FindSubItemWhere("item", "id", 2));
    EXPECT_EQ(root.GetOrAddSubItemWhere("item", "id", 3).GetAttributeInt("id"), 3);
    // The count covers all levels: ids 1, 2 and 3 directly below the root, and 4 inside "other".
    EXPECT_EQ(root.CountSubItems("ITEM"), 4);
    EXPECT_EQ(root.FindSubItemDeep("item"), &*root.begin());
    // The list is in document order, so the nested id 4 comes second, before the direct sub-item
    // with id 2.
    EXPECT_EQ(root.CollectSubItems("item")[1]->GetAttributeInt("id"), 4);
    // The predicate sees the id followed by a blank, hence "4 " and not "4".
    EXPECT_EQ(root.CountMatches("item", "id", "none", [](const ZString& text) { return text == "4 "; }), 1);
    EXPECT_THROW(root.GetSubItem("absent"), ZException);
}

TEST(XmlItem, SubItemsAreFoundByTheirBeginning)
{
    ZXmlItem root("root");
    EXPECT_FALSE(root.SubItems("res").NextPrefix());
    // "re" is shorter than the prefix and "press" has it only in the middle, so neither may match.
    for (const char16_t* name : {u"re", u"res", u"press", u"R\u00C9Sources"})
        root.AddSubItem(name);
    ZStringArray names;
    auto item = root.SubItems("res");
    // NextPrefix has to be called before the first access: it moves to the first match, and then
    // on to each further one.
    while (item.NextPrefix())
        names.push_back(item->GetName());
    EXPECT_EQ(names, (ZStringArray{"res", u"R\u00C9Sources"}));
    EXPECT_FALSE(item.NextPrefix()) << "it stays at the end";
}

TEST(XmlItem, TreeWalkStaysBelowItsRoot)
{
    ZXmlItem root("root");
    ZXmlItem& a = root.AddSubItem("a");
    a.AddSubItem("b");
    a.AddSubItem("c");
    root.AddSubItem("d");
    auto walk = [](const ZXmlItem& from) {
        ZString names;
        for (const ZXmlItem& item : from.Tree())
            names += item.GetName() + u" ";
        return names;
    };
    // An item comes before its sub-items. The walk from a must not run on to its sibling d, nor
    // the one from the leaf b to c.
    EXPECT_EQ(walk(root), "root a b c d ");
    EXPECT_EQ(walk(a), "a b c ");
    EXPECT_EQ(walk(*a.begin()), "b ");
}

TEST(XmlItem, CopiesFromInsideItself)
{
    ZXmlItem root("root");
    ZXmlItem& a = root.AddSubItem("a");
    a.SetAttribute("x", 1);
    a.AddSubItem("b").SetValue("v");
    // The copy shows the root as it was before the call; had it included the new sub-item, it
    // would contain itself.
    root.AddSubItem(root);
    EXPECT_EQ(Show(root), "root[a x=1[b:v], root[a x=1[b:v]]]");
    // Attributes are set and sub-items are appended, so after two merges there is one x=1 but two
    // b:v.
    root.MergeFrom(a);
    root.MergeFrom(a);
    EXPECT_EQ(Show(root), "root x=1[a x=1[b:v], root[a x=1[b:v]], b:v, b:v]");
    EXPECT_EQ(root.FindSubItem("b")->GetParent(), &root);
    // The four sub-items become eight; copying must not go on to the ones it has just appended.
    root.AppendSubItemCopies(root);
    EXPECT_EQ(root.GetSubItemCount(), 8);
    // The source belongs to the target, so its contents must be secured before the old sub-items
    // go. The reference a isn't used after this.
    root = a;
    EXPECT_EQ(Show(root), "a x=1[b:v]");
    root = std::move(*root.begin());
    EXPECT_EQ(Show(root), "b:v");
}

TEST(XmlItem, MovedTreesKeepTheirParents)
{
    ZXmlItem first("first");
    first.AddSubItem("a").AddSubItem("b");
    ZXmlItem second(std::move(first));
    // Removal works through the parent, so the moved sub-items must belong to second and no longer
    // to first.
    second.begin()->begin()->Remove();
    second.AddSubItem("c");
    EXPECT_EQ(Show(second), "first[a, c]");
    EXPECT_EQ(second.begin()->GetNext()->GetName(), "c");
    // An item without a parent has nothing to be removed from and stays as it is.
    second.Remove();
    EXPECT_EQ(Show(second), "first[a, c]");
}

TEST(XmlItem, SortKeepsTheOrderOfEqualItems)
{
    ZXmlItem root("r");
    for (const char16_t* name : {u"b", u"\u00C4", u"a", u"B"})
        root.AddSubItem(u"i").SetAttribute("n", name);
    root.AddSubItem("none");
    root.SortSubItemsByAttribute("n");
    // The accented A equals a, and b equals B, so each pair keeps the order in which it was added.
    // The item without the attribute comes first.
    EXPECT_EQ(Show(root), u"r[none, i n=\u00C4, i n=a, i n=b, i n=B]");
}

// Every user of the shared generator depends on the number of draws, so the result is pinned. From this state on every
// kind of choice occurs; the expected trees come from a separate script.
TEST(XmlItem, RandomMerge)
{
    ZXmlItem target("t"), source("s");
    // The halved index gives each name twice: 0 to 5 in the target, 2 to 7 in the source, so that
    // 2 to 5 occur on both sides.
    for (int i = 0; i < 12; ++i) {
        target.AddSubItem(ZString::FromInt(i / 2)).SetAttribute("from", "t");
        source.AddSubItem(ZString::FromInt(i / 2 + 2)).SetAttribute("from", "s");
        source.SetAttribute(ZString::FromInt(i), i);
    }
    source.SetValue("s");
    ZRandomState random(93);
    target.RandomMerge(source, true, random);
    EXPECT_EQ(Show(target),
        "t:s 2=2 4=4 9=9[0 from=t, 0 from=t, 1 from=t, 1 from=t, 2 from=s, 2 from=t, 3 from=t, "
        "4 from=t, 4 from=s, 5 from=t, 4 from=s, 7 from=s, 7 from=s]");
    // The merge uses up source sub-items: 2 to 5 are gone, even 3 and 5, of which no source item
    // reached the target. The value and the attributes stay.
    EXPECT_EQ(Show(source),
        "s:s 0=0 1=1 2=2 3=3 4=4 5=5 6=6 7=7 8=8 9=9 10=10 11=11"
        "[6 from=s, 6 from=s, 7 from=s, 7 from=s]");
    EXPECT_EQ(random.Next(), 2843562658u);
}

TEST(XmlItem, ValueBytes)
{
    using TooShort = ZXmlItem::TooShort;
    ZXmlItem item("a");
    item.SetValueBuffer("abc", 3, true);
    char buffer[6] = "?????";
    EXPECT_THROW(item.ReadValueBytes(buffer, 5, false, TooShort::Throw), ZException);
    // Three of the five bytes are there; Accept copies those and leaves the question marks behind
    // them alone.
    EXPECT_EQ(item.ReadValueBytes(buffer, 5, false, TooShort::Accept), 3);
    EXPECT_STREQ(buffer, "abc??");
    EXPECT_EQ(item.ReadValueBytes(buffer, 5, false, TooShort::FillWithZeros), 3);
    EXPECT_EQ(buffer[3], 0);
    // A number has no bytes to give. The buffer still began with 'a', so the zero checked below
    // shows that it gets cleared even with Accept.
    item.SetValue(5);
    EXPECT_EQ(item.ReadValueBytes(buffer, 5, false, TooShort::Accept), 0);
    EXPECT_EQ(buffer[0], 0);
}

TEST(XmlItem, MergesAnItemWithoutSubItems)
{
    ZXmlItem target, source;
    // The target's own sub-item must survive a merge that brings only an attribute.
    target.AddSubItem("own");
    source.SetAttribute("a", 1);
    target.MergeFrom(source);
    EXPECT_EQ(target.GetSubItemCount(), 1);
    EXPECT_EQ(target.GetAttributeInt("a"), 1);
}
