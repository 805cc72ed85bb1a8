/*
 * Tests the lookup, the browsing index, the stored selection, and the editing, naming and
 * randomizing of presets on small trees written as XML. Many of them compare a whole tree as one
 * text, in which "F(X=1)" is a folder F with a preset X whose v is 1. Packing a tree with
 * CompactDatabase before a check shows that the stored form makes no difference.
 */
#include "data/file/file_stream.h"
#include "data/tree/preset_selection.h"
#include "data/tree/settings_archive.h"
#include "foundation/random.h"
#include "presets/preset_edits.h"
#include "presets/preset_index.h"
#include "presets/preset_names.h"
#include "presets/preset_randomizer.h"
#include "presets/preset_tree.h"
#include "presets/testing/test_presets.h"
#include "runtime/folders.h"
#include <gtest/gtest.h>
#include <set>

namespace {

// The folders stand out of alphabetical order, between the root's own presets, so the sorted order
// and the order of the file differ. There are six presets, one of them in the randomizer, two with
// the same path and one without a name.
constexpr const char* Sample = R"(<p>
    <Directory Name='b'><preset name='Warm' info='Author: Ann&#10;bass' Favourite='1'/></Directory>
    <preset name='x~y' info='author: ANN'/>
    <Directory Name='Randomizer'><preset name='Hidden'/></Directory>
    <Directory Name='A'><Directory Name='c'><preset name='Lead'/><preset name='Lead'/></Directory></Directory>
    <preset v='1'/></p>)";

TEST(PresetLookup, EveryPresetIsFoundByItsReferenceAndInACopy)
{
    const ZXmlItem root = ParsePresets(Sample), copy = root;
    const ZPresetPointers presets = CollectPresets(root, false);
    ZStringArray references;
    for (int32_t i = 0; i < std::ssize(presets); ++i) {
        references.push_back(GetPresetReference(*presets[i], presets));
        // The likely index is needed here: without it the second "Lead" would be found as the
        // first.
        EXPECT_EQ(FindPresetIndex(presets, references.back(), i), i);
        EXPECT_EQ(FindAgain(copy, *presets[i]), CollectPresets(copy, false)[i]);
    }
    // The root's own presets come first, then folder "A" before "b". The nameless preset is second
    // in this order, hence "~1".
    EXPECT_EQ(Join(references, u" "), "x~y ~1 A~c~Lead A~c~Lead b~Warm");
    EXPECT_EQ(FindPresetIndex(presets, "A~c~Lead"), 2);
    // The list holds indexes 0 to 4, so "~5" is just past its end. "Warm" lacks its folder, and
    // "Hidden" was left out when the list was collected.
    for (const char* missing : {"", "~5", "~-1", "~gone", "Warm", "Randomizer~Hidden"})
        EXPECT_EQ(FindPresetIndex(presets, missing), -1) << missing;
    // An empty name tells nothing, either.
    const ZXmlItem nameless = ParsePresets("<p><preset name='A'/><preset name=''/></p>");
    EXPECT_EQ(GetPresetReference(*std::prev(nameless.end()), CollectPresets(nameless, false)), "~1");
    // The report includes the randomizer, which makes six. "ANN" is the spelling of the root's
    // preset, which is collected before the one in "b".
    EXPECT_EQ(MakeAuthorsReport(root), "Total: 6\nUndefined: 4\n\nANN: 2");
}

TEST(PresetLookup, NamesakesAreToldApartByTheirSettings)
{
    const auto make = [](std::string_view values) {
        ZXmlItem root("p");
        // Each character becomes the settings of one more preset, and the name is "A" throughout.
        for (const char value : values)
            root.AddSubItem(ParsePresets(std::string("<preset name='A' v='") + value + "'/>"));
        return root;
    };
    const ZXmlItem before = make("12");
    // Where the first preset is now; -1 when it is gone.
    const std::pair<const char*, int32_t> cases[]
        = {{"912", 1}, {"21", 1}, {"1", 0}, {"2", -1}, {"92", 0}, {"982", -1}};
    // The preset with 1 is looked for. In "21" it has moved to place 1. In "2" and "982" the
    // number of namesakes has changed and none has its settings, so it is gone. In "92" the number
    // is the same, so place 0 counts as its edited form.
    for (const auto& [values, place] : cases) {
        ZXmlItem now = make(values);
        // Only the new version is packed, so matching also depends on equal digests for packed and
        // plain presets.
        CompactDatabase(now);
        EXPECT_EQ(FindAgain(now, *before.begin()), place < 0 ? nullptr : &FindPresetByIndex(now, place)) << values;
    }
}

TEST(PresetLookup, APackedPresetComesWithItsSharedAttributes)
{
    ZXmlItem root = ParsePresets("<p SharedAttribute0='a' SharedAttribute2='c'><preset name='A' v='1'/></p>");
    CompactDatabase(root);
    const ZXmlItem preset = ReadPreset(*root.begin());
    EXPECT_EQ(preset.GetAttributeText("v") + preset.GetAttributeText("SharedAttribute0"), "1a");
    // The search stops at the missing SharedAttribute1, so number 2 isn't reached.
    EXPECT_FALSE(preset.HasAttribute("SharedAttribute2"));
    // The preset is still marked as packed, but its value can no longer be unpacked.
    root.begin()->SetValueBuffer("junk", 4);
    EXPECT_THROW(ReadPreset(*root.begin()), ZException);
}

TEST(PresetLookup, APresetKeepsWhatItSharedWithItsFormerFolder)
{
    const auto get
        = [](const ZXmlItem& folder) { return ReadPreset(*folder.begin()).GetAttributeText("SharedAttribute0"); };
    ZXmlItem source = ParsePresets("<p SharedAttribute0='a'><preset name='A' v='1'/></p>");
    CompactDatabase(source);
    // The targets have a value of their own, "b". A preset that arrived without its "a" would read
    // "b" from its new folder.
    ZXmlItem replaced = ParsePresets("<p SharedAttribute0='b'/>"), merged = replaced, moved = replaced;
    ReplaceFolderContent(replaced, source);
    MergeFolder(merged, source, {});
    // Stands last because it takes the preset out of the source that the two calls above copy
    // from.
    MovePresetToFolder(*source.begin(), moved);
    EXPECT_EQ(get(replaced) + get(merged) + get(moved), "aaa");
}

TEST(PresetLookup, TheIndexListsAndCountsWhatIsFound)
{
    ZPresetIndex index(std::make_shared<ZXmlItem>(ParsePresets(Sample)), false);
    const ZPresetIndex::Folder& root = index.GetRoot();
    using List = std::vector<int32_t>;
    // The indexes follow the file: "Warm" 0, "x~y" 1, the two "Lead" 2 and 3, the nameless one 4.
    EXPECT_EQ(index.List(root, false, false), (List{1, 4}));
    EXPECT_EQ(index.List(root, true, true), List{0});
    // The blank joins "BASS" and "warm", which both occur in preset 0, one in its information and
    // one in its name. "hidden" matches nothing, as this index was built without the randomizer.
    index.Search("BASS warm|lead|hidden");
    EXPECT_EQ(index.List(root, true, false), (List{0, 2, 3}));
    ASSERT_EQ(root.folders.size(), 2u);
    // Folders are sorted, so "A" with both "Lead" is first and "b" second.
    EXPECT_EQ(index.Count(root.folders[0]).found, 2);
    EXPECT_EQ(index.Count(root.folders[1]).found, 1);
    const ZPresetIndex withRandomizer(index.Share(*root.element), true);
    // The root leaves out "Hidden" and gives 6 - 1 = 5, whereas the randomizer folder, sorted
    // last, counts its own preset.
    EXPECT_EQ(withRandomizer.Count(withRandomizer.GetRoot()).total, 5);
    EXPECT_EQ(withRandomizer.Count(withRandomizer.GetRoot().folders[2]).total, 1);
}

TEST(PresetLookup, TheCurrentPresetIsStoredByItsReference)
{
    const struct {
        const char *name, *reference, *loadedName;
    } cases[] = {
        {"Warm", "Bass~Warm", "Warm"}, {"Bass ~ soft", "Pads~Bass ~ soft", " soft"}, {"", "~12", "12"}, {"", "", ""}};
    // Into an element that holds another selection.
    ZXmlItem element;
    element.SetAttribute("CurrentPresetName", "Other");
    // The element is reused, so the final empty case also shows that storing nothing replaces the
    // earlier selection.
    for (const auto& c : cases) {
        ZPresetSelection{c.name, c.reference}.Serialize(ZSettingsArchive::Storing(element));
        ZPresetSelection loaded;
        loaded.Serialize(ZSettingsArchive::Loading(element));
        // The loaded name is what follows the last "~" of the reference. A name that contains "~"
        // therefore comes back shortened, as " soft", while the reference stays complete.
        EXPECT_EQ(loaded.reference + "|" + loaded.name, ZString(c.reference) + "|" + c.loadedName);
    }
}

TEST(PresetEdits, PresetsMovePastFolders)
{
    ZXmlItem root = ParsePresets("<p><preset name='A'/><Directory Name='F'><preset name='X'/></Directory><preset "
                                 "name='B'/><preset name='C'/></p>");
    const auto get = [&](const char* name) -> ZXmlItem& { return *root.FindSubItemWhere("preset", "name", name); };
    // Moved down, a preset lands behind the target; moved up, as "C" is next, it lands before it.
    // The folder between them keeps its place.
    MovePresetToPlace(get("A"), get("B"));
    EXPECT_EQ(DescribePresets(root), "F(X=) B= A= C=");
    MovePresetToPlace(get("C"), get("B"));
    // The folder "F" has become the first child, since "A" no longer stands before it.
    MovePresetToFolder(get("B"), *root.begin());
    EXPECT_EQ(DescribePresets(root), "F(X= B=) C= A=");
}

TEST(PresetEdits, ReplacingAPresetLeavesNothingOfItsOldSettings)
{
    const auto replace = [](ZKeptAttributes kept) {
        ZXmlItem preset = ParsePresets("<preset name='A' Favourite='1' value='7' EMail='' ProbabilityLow='5' "
                                       "SharedAttribute0='s' Skew='1'><Zoom/></preset>");
        ReplacePresetSettings(preset, ParsePresets("<preset Phase='2'/>"), kept);
        ZStringArray keys;
        for (const ZXmlAttribute& attribute : preset.GetAttributes())
            keys.push_back(attribute.key.GetName());
        return Join(keys, u" ");
    };
    // The settings "value" and "Skew" vanish in both modes. Keeping everything adds "EMail",
    // although it is empty, the probability and the shared attribute.
    EXPECT_EQ(replace(ZKeptAttributes::Header), "Phase name Favourite");
    EXPECT_EQ(replace(ZKeptAttributes::All), "Phase name Favourite EMail ProbabilityLow SharedAttribute0");
}

TEST(PresetEdits, ReplacingTheRootKeepsTheRandomizer)
{
    ZXmlItem root = ParsePresets(Sample);
    // The result is the number of presets taken over. The folders "A" and "b" are gone, and the
    // randomizer stands behind the new content.
    EXPECT_EQ(ReplaceFolderContent(root, ParsePresets("<d><preset name='N'/></d>")), 1);
    EXPECT_EQ(DescribePresets(root), "N= Randomizer(Hidden=)");
}

TEST(PresetNames, RepeatedNamesAreCountedOn)
{
    ZXmlItem folder;
    for (const char16_t* name : {u"Pad", u"pad", u"Pad", u"Lead Z", u"Lead Z", u"", u"", u"", u"", u"", u"BASS",
             u"BASS", u"A", u"\u00C5", u"\u00E5", u"\u043C\u043E\u0438", u"\u043C\u043E\u0439"})
        folder.AddSubItem("preset").SetAttribute("name", ZString(name));
    EXPECT_TRUE(HasRepeatedNames(folder));
    MakeNamesUnique(folder);
    EXPECT_FALSE(HasRepeatedNames(folder));
    // A repeated name gets a letter appended, or its final capital is counted on, so "BASS"
    // becomes "BAST". After "Z" comes "Z A". Letters that differ only in case or in a diacritic
    // count as equal, which is why the accented names following "A" change.
    EXPECT_EQ(DescribePresets(folder),
        u"Pad= pad A= Pad B= Lead Z= Lead Z A= = X= Y= Z= Z A= BASS= BAST= A= \u00C5 A= \u00E5 B= "
        u"\u043C\u043E\u0438= \u043C\u043E\u0439 A=");
}

TEST(PresetNames, ARenamedPresetLeavesTheOthersTheirNames)
{
    ZXmlItem folder = ParsePresets("<d><preset name='Solo'/><preset name='Lead'/><preset name='Lead A'/></d>");
    ZXmlItem& solo = *folder.SubItems("preset").begin();
    // The renames build on each other. "lead" clashes with "Lead", and "A" is taken, so "B"
    // follows. After that the preset's own name is no obstacle, even when just its case changes.
    for (const auto& [name, expected] : {std::pair{"lead", "lead B"}, {"lead B", "lead B"}, {"Lead b", "Lead b"}}) {
        RenamePreset(solo, name);
        EXPECT_EQ(DescribePresets(folder), ZString(expected) + "= Lead= Lead A=");
    }
}

TEST(PresetNames, TheUsersWordListsWin)
{
    ZRandomState random(1);
    // Has to run before the lists are written, to see a name made without them.
    EXPECT_GE(MakeRandomPresetName(random)[0], 'A');
    const auto write = [](const char* name, const char* text) {
        ZFileStream(GetDataPath_File_User(name), ZFileMode::Create).WriteText(text);
    };
    write("WORDLIST1.txt", "Title\n amber\r\n");
    write("WORDLIST2.txt", "Title\nRIVER");
    // The first line of a list isn't used as a word. Blanks and line ends are trimmed, the first
    // word gets a capital and the second is put in lower case.
    EXPECT_EQ(MakeRandomPresetName(random), "Amber river");
    write("WORDLIST2.txt", "");
    EXPECT_TRUE(MakeRandomPresetName(random).StartsWith(u"20"));
}

TEST(PresetRandomizer, TheFolderSaysWhatIsMixed)
{
    const struct {
        const char* attributes;
        // The digits are the values of "a" and "b". With mixing they may come from different
        // presets, giving "12" or "21"; with Merge or Iterations at 0 they stay together.
        std::set<ZString> results;
    } cases[] = {{"", {"11", "12", "21", "22"}}, {"Merge='0'", {"11", "22"}}, {"Iterations='0'", {"11", "22"}}};
    ZRandomState random(1);
    for (const auto& c : cases) {
        ZXmlItem root = ParsePresets(std::string("<p><preset name='X' a='9'/><Directory Name='Randomizer'>")
            + "<Directory Name='F' Probability='1000000' AllowPostProcessing='0' " + c.attributes
            + "><preset name='A' a='1' b='1'/><preset name='B' a='2' b='2'/></Directory>"
              "<Directory Name='Never' Probability='0'/></Directory></p>");
        CompactDatabase(root);
        std::set<ZString> results;
        // Repeated draws let the possible mixtures turn up, and the fixed seed makes the outcome
        // repeatable. A 9 would mean that "X", outside the randomizer, had been used.
        for (int i = 0; i < 100; ++i) {
            const ZRandomSettings settings = MakeRandomSettings(root, {}, random);
            // Must be an ASSERT: it leaves the test before the null preset would be dereferenced
            // below.
            ASSERT_TRUE(settings.preset && !settings.allowsPostProcessing);
            results.insert(settings.preset->GetAttributeText("a") + settings.preset->GetAttributeText("b"));
        }
        EXPECT_EQ(results, c.results) << c.attributes;
    }
    // Without a randomizer folder the result is a null preset, not an exception.
    EXPECT_FALSE(MakeRandomSettings(ParsePresets("<p><preset name='X'/></p>"), {}, random).preset);
}

}
