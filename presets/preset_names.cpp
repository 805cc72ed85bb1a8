/*
 * Makes names for presets and keeps them distinct within a folder. Names are compared in the form
 * that FoldPresetName gives, but stored as they were written. Whoever meets a taken name calls
 * GetNextName over and over until the folded result is free. Random names join a word from each of
 * two lists, and a ZException on the way leads to the date and time instead.
 */
#include "presets/preset_names.h"
#include "WordListFiles.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/package/resource_library.h"
#include "foundation/random.h"
#include "foundation/text/format.h"
#include "runtime/folders.h"
#include <algorithm>
#include <unordered_map>
#include <unordered_set>

static ZString GetRandomWord(int32_t list, ZRandomState& random)
{
    const ZString name = ZFormat("WORDLIST{0}.txt", list);
    const ZString path = GetDataPath_File_User(name);
    ZResourceLibrary builtIn;
    builtIn.LoadFromMemory(WordListFiles());
    const std::unique_ptr<ZStream> file
        = ZFile::Exists(path) ? std::make_unique<ZFileStream>(path) : builtIn.Open(name);

    ZStringArray words;
    ZString line;
    // Reads the title away, so that it can't be drawn as a word.
    file->ReadLineUtf8(line, true);
    while (file->ReadLineUtf8(line, true)) {
        line.Trim();
        if (!line.IsEmpty())
            words.push_back(line);
    }
    // The exception ends in MakeRandomPresetName, and keeps the remainder below from dividing by
    // zero.
    if (words.empty())
        ThrowReadError();
    return words[random.Next() % words.size()];
}

ZString MakeRandomPresetName(ZRandomState& random)
{
    try {
        // Two statements fix the order of the draws, so that the same random state gives the same
        // name.
        ZString name = GetRandomWord(1, random) + u' ';
        name += GetRandomWord(2, random);
        name.MakeLower();
        if (name[0] >= 'a' && name[0] <= 'z')
            name.MutableData()[0] -= 'a' - 'A';
        return name;
    } catch (const ZException&) {
        return ZDateTime::Now().ToText();
    }
}

ZString FoldPresetName(ZString name)
{
    char16_t* data = name.MutableData();
    std::transform(data, data + name.Length(), data, FoldCharacter);
    return name;
}

static ZString GetNextName(ZString name)
{
    if (name.IsEmpty())
        return "X";
    // "Pad" becomes "Pad A", then "Pad B". After "Pad Z" comes "Pad Z A", since Z can't be counted
    // up.
    const int32_t last = name.Length() - 1;
    if (name[last] < 'A' || name[last] > 'Y')
        return name + " A";
    ++name.MutableData()[last];
    return name;
}

bool HasRepeatedNames(const ZXmlItem& folder)
{
    const ZXmlKey key = "name";
    std::unordered_set<ZString> names;
    for (const ZXmlItem& preset : folder.SubItems("preset"))
        if (!names.insert(FoldPresetName(preset.GetAttributeText(key))).second)
            return true;
    return false;
}

void MakeNamesUnique(ZXmlItem& folder)
{
    const ZXmlKey key = "name";
    std::unordered_set<ZString> names;
    // Each search goes on where the last one for that name ended: thousands of equal names stay quick.
    std::unordered_map<ZString, ZString> lastGiven;
    for (ZXmlItem& preset : folder.SubItems("preset")) {
        const ZString name = preset.GetAttributeText(key);
        if (names.insert(FoldPresetName(name)).second)
            continue;
        // A reference, so that the loop's result is remembered for the next equal name. With
        // "Pad", "Pad", "Pad A" the second takes "Pad A", and the third then has to become "Pad
        // B".
        ZString& candidate = lastGiven.try_emplace(name, name).first->second;
        do
            candidate = GetNextName(candidate);
        while (!names.insert(FoldPresetName(candidate)).second);
        preset.SetAttribute(key, candidate);
    }
}

void RenamePreset(ZXmlItem& preset, const ZString& name)
{
    const ZXmlKey key = "name";
    std::unordered_set<ZString> taken;
    // An unchanged name leaves the set empty and is kept even if another preset has it. For a
    // changed one the preset needs a parent.
    if (name != preset.GetAttributeText(key))
        for (const ZXmlItem& other : preset.GetParent()->SubItems("preset"))
            if (&other != &preset)
                taken.insert(FoldPresetName(other.GetAttributeText(key)));
    ZString candidate = name;
    while (taken.contains(FoldPresetName(candidate)))
        candidate = GetNextName(candidate);
    preset.SetAttribute(key, candidate);
}

ZString ReplaceHtmlBreaks(ZString text)
{
    for (const char16_t* tag : {u"<br />", u"<br/>", u"<br>"})
        text.ReplaceAll(tag, u"\n");
    text.ReplaceAll(u"&nbsp;", u" ");
    return text;
}
