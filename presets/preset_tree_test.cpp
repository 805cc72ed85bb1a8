/*
 * Checks merging, the clean-up of names and compaction on small trees. Parse and Tree build them
 * from a short notation, and Text writes them back in it, so that a case is a line of input and a
 * line of expected output. Text shows the plain attribute "content", so a packed preset appears
 * with nothing after its colon.
 */
#include "presets/preset_tree.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include <gtest/gtest.h>

using Mode = ZPresetMergeOptions::Mode;

namespace {

// "warm:a folder[deep:b] :c" as a tree; the text after ":" is what the preset holds, and "#" marks an exchange index.
void Parse(const char*& text, ZXmlItem& folder)
{
    // The position is shared by all levels: an inner call stops at "]", and the outer one steps
    // over it. A name must be followed by ":" or "[".
    while (*text && *text != ']') {
        std::string name;
        while (*text && !strchr(":[] ", *text))
            name += *text++;
        if (*text == '[') {
            ZXmlItem& subfolder = folder.AddSubItem("Directory");
            subfolder.SetAttribute("Name", ZString(std::string_view(name)));
            Parse(++text, subfolder);
            ++text;
        } else if (*text == ':') {
            ZXmlItem& preset = folder.AddSubItem("preset");
            if (!name.empty())
                preset.SetAttribute("name", ZString(std::string_view(name)));
            // The content is exactly one character, which therefore has to follow the colon.
            preset.SetAttribute("content", ZString(std::string_view(++text, 1)));
            ++text;
        } else {
            ++text;
        }
    }
}

ZXmlItem Tree(const char* text)
{
    ZXmlItem root("presets");
    Parse(text, root);
    return root;
}

std::string Text(const ZXmlItem& folder)
{
    std::string text;
    for (const ZXmlItem& item : folder) {
        text += text.empty() ? "" : " ";
        if (item.GetName() == "Directory")
            text += item.GetAttributeText("Name").ToUtf8() + '[' + Text(item) + ']';
        else
            text += item.GetAttributeText("name").ToUtf8() + ':' + item.GetAttributeText("content").ToUtf8()
                + (item.HasAttribute("ExchangeIndex") ? "#" + item.GetAttributeText("ExchangeIndex").ToUtf8() : "");
    }
    return text;
}

}

TEST(PresetTree, MergesFolders)
{
    // In the fourth case "a" is kept and gets no mark, so b, d and f make 3. In the fifth, both
    // arriving presets fold to the same name as "A": the first replaces it, and the second finds
    // no partner left and is added. The folder "A" keeps its spelling, as only its contents are
    // merged.
    const struct {
        const char* target;
        const char* source;
        ZPresetMergeOptions options;
        int count;
        const char* merged;
    } cases[] = {
        {"a:1 b:1", "B:2 c:2 c:3", {.mode = Mode::Keep}, 2, "a:1 b:1 c:2 c:3"},
        {"a:1 b:1", "B:2 c:2", {.mode = Mode::Replace, .exchangeIndex = 0}, 2, "a:1 B:2#0 c:2#0"},
        {"a:1", "a:1", {.mode = Mode::Add}, 1, "a:1 a:1"},
        {"x[a:1] y[]", "X[a:2 b:2] z[d:1 e[f:1]]", {.mode = Mode::Keep, .exchangeIndex = 7}, 3,
            "x[a:1 b:2#7] y[] z[d:1#7 e[f:1#7]]"},
        {"A:1 A[]", "\xC5:2 \xE5:3 \xC5[b:1]", {.mode = Mode::Replace}, 3, "\u00C5:2 A[b:1] \u00E5:3"},
        {":1", ":1 :2", {.mode = Mode::Keep}, 1, ":1 :2"},
        {"Bass[a:1]", "DeepBasses[b:1] HarpPads[] Bassdrum[] Bassline[] Other[]",
            {.mode = Mode::Add, .categories = true}, 1, "Bass[a:1 b:1] Arp[] Drums[] Other[]"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.source);
        ZXmlItem target = Tree(c.target);
        ZXmlItem source = Tree(c.source);
        EXPECT_EQ(MergeFolder(target, source, c.options), c.count);
        EXPECT_EQ(Text(target), c.merged);
    }
    // What is packed takes the place of the content only.
    ZXmlItem target = Tree("a:1");
    ZXmlItem packed = Tree("a:2");
    CompactDatabase(packed);
    MergeFolder(target, packed, {.mode = Mode::Replace});
    // The attribute still says 1, while the new settings are in the value, which the next line
    // compares.
    EXPECT_EQ(Text(target), "a:1");
    EXPECT_EQ(target.begin()->GetValue().ToText(), packed.begin()->GetValue().ToText());

    // New settings from a maker leave the user's heart.
    target.begin()->SetAttribute("Favourite", 1);
    ZXmlItem plain = Tree("a:2");
    MergeFolder(target, plain, {.mode = Mode::Replace});
    EXPECT_EQ(Text(target), "a:2");
    EXPECT_TRUE(target.begin()->HasAttribute("Favourite"));

    // The default mode looks for partners, and without a name it needs the content as key, which
    // sub-items rule out.
    ZXmlItem nameless = Tree(":1");
    nameless.begin()->AddSubItem("state");
    EXPECT_THROW(MergeFolder(target, nameless, {}), ZException);
}

TEST(PresetTree, NamesLoseSuperfluousWhiteSpace)
{
    ZXmlItem root = Tree("x[a:1]");
    ZXmlItem& preset = *root.begin()->begin();
    // White space at the start, mixed and doubled inside, and at the end.
    preset.SetAttribute("name", "\n Soft \t warm  bass ");
    NormalizePresetNames(root);
    EXPECT_EQ(preset.GetAttributeText("name"), "Soft warm bass");
}

TEST(PresetTree, CompactionKeepsTheWholePreset)
{
    ZXmlItem root = Tree("a:1 x[b:2]");
    ZXmlItem& preset = *root.begin();
    preset.SetAttribute("info", "text");
    preset.SetAttribute("Favourite", 1);
    preset.SetAttribute("ExchangeIndex", 5);
    // This one is packed along with its parent. The empty preset added next is removed, and the
    // copy after it is packed on its own, so the changes are "a", "b" and the copy: 3.
    preset.AddSubItem("preset").SetAttribute("name", "inside");
    root.AddSubItem("preset");
    root.AddSubItem(preset);
    // Taken before compaction, which changes the preset in place.
    const ZXmlItem before = preset;

    EXPECT_EQ(CompactDatabase(root), 3);
    EXPECT_EQ(root.GetSubItemCount(), 3);
    std::string attributes;
    for (const ZXmlAttribute& attribute : preset.GetAttributes())
        attributes += attribute.key.GetName().ToUtf8() + '=' + attribute.value.ToText().ToUtf8() + ' ';
    EXPECT_EQ(attributes, "name=a info=text compressed=1 Favourite=1 ExchangeIndex=0 ");
    EXPECT_EQ(preset.GetSubItemCount(), 0);

    ZMemoryStream content;
    preset.ReadValueInto(content);
    ZXmlItem after;
    after.LoadZbx(content);
    // The packed content still has the exchange index 5, though the attribute outside is 0.
    EXPECT_EQ(after.SaveToText(), before.SaveToText());
    EXPECT_EQ(CompactDatabase(root), 0);

    // A nameless one that holds something ends it.
    ZXmlItem nameless = Tree("a:1 :2 b:3");
    EXPECT_EQ(CompactDatabase(nameless), 0);
    // "a" was packed before the nameless preset stopped the walk, and "b" wasn't reached.
    EXPECT_EQ(Text(nameless), "a: :2 b:3");
}

TEST(PresetTree, TheExchangeFolderHasNoFolders)
{
    // Parse ends a name at a blank, so the folder gets its real name afterwards.
    ZXmlItem root = Tree("x[y[a:1]] E[own:1 A[a:1 b:1] B[c:1 C[d:1]]]");
    ZXmlItem* exchange = root.FindSubItemWhere("Directory", "Name", "E");
    exchange->SetAttribute("Name", "ONLINE EXCHANGE");
    // Six presets are packed, and dissolving the folders counts as one more change. The folder "y"
    // stays, since it lies outside the exchange folder.
    EXPECT_EQ(CompactDatabase(root), 7);
    EXPECT_EQ(Text(root), "x[y[a:]] ONLINE EXCHANGE[own: a: b: c: d:]");
    EXPECT_EQ(CompactDatabase(root), 0);
}
