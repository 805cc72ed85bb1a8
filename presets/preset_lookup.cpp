/*
 * Finds presets in a database tree, by index, by a remembered text or by an element of another
 * version of the tree, and reads their content. References depend on the order that CollectPresets
 * makes. Finding again walks from the root down by names and falls back on digests of the settings
 * where names are repeated; the check before destroying something compares the same digests.
 * Reading unpacks a preset and adds the attributes that it shares with its folder.
 */
#include "presets/preset_lookup.h"
#include "data/stream/md5.h"
#include "data/stream/memory_stream.h"
#include "foundation/merge_sort.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include <algorithm>
#include <map>

constexpr const char* NotFoundMessage = "Preset hasn't been found.";

static ZString GetName(const ZXmlItem& item)
{
    static const ZXmlKey key = "name";
    return item.GetAttributeText(key);
}

bool IsPreset(const ZXmlItem& item)
{
    return EqualNoCaseFolded(item.GetName(), u"preset");
}

bool IsPresetFolder(const ZXmlItem& item)
{
    return EqualNoCaseFolded(item.GetName(), u"Directory");
}

bool IsRandomizerFolder(const ZXmlItem& item)
{
    // The parent must be the root, which has no parent itself. A folder "Randomizer" further down
    // is an ordinary one.
    if (!IsPresetFolder(item) || !item.GetParent() || item.GetParent()->GetParent())
        return false;
    const ZString name = GetName(item);
    return EqualNoCaseFolded(name, u"Randomizer") || EqualNoCaseFolded(name, u"Randomizer Multi");
}

// --- Order ---

static ZPresetPointers GetSortedFolders(const ZXmlItem& folder, bool withRandomizer)
{
    ZPresetPointers folders;
    for (const ZXmlItem& sub : folder.SubItems("Directory"))
        if (withRandomizer || !IsRandomizerFolder(sub))
            folders.push_back(&sub);
    ZMergeSort(folders, [](auto* a, auto* b) { return CompareNoCaseFolded(GetName(*a), GetName(*b)); });
    return folders;
}

ZPresetPointers CollectPresets(const ZXmlItem& folder, bool withRandomizer)
{
    ZPresetPointers presets;
    for (const ZXmlItem& preset : folder.SubItems("preset"))
        presets.push_back(&preset);
    // The filter matters only directly below the root, so the recursion can pass true. The result
    // differs from the order of the file, which ZPresetIndex uses, so indexes of the two must not
    // be mixed.
    for (const ZXmlItem* sub : GetSortedFolders(folder, withRandomizer))
        std::ranges::copy(CollectPresets(*sub, true), std::back_inserter(presets));
    return presets;
}

const ZXmlItem& FindPresetByIndex(const ZXmlItem& root, int32_t index)
{
    // Counts down to 0. A negative index never gets there and ends in the exception, like one that
    // is too large.
    for (const ZXmlItem& preset : root.SubItems("preset"))
        if (index-- == 0)
            return preset;
    throw ZException(NotFoundMessage);
}

// --- References ---

static ZString GetPresetFolderPath(const ZXmlItem& item)
{
    const ZXmlItem* parent = item.GetParent();
    // The name of the root is left out: "Lead" in folder "c" of folder "A" gives "A~c~Lead". A "~"
    // inside a name stays as it is, so paths are compared whole and not split.
    return parent && parent->GetParent() ? GetPresetFolderPath(*parent) + u'~' + GetName(item) : GetName(item);
}

ZString GetPresetReference(const ZXmlItem& preset, const ZPresetPointers& presets)
{
    if (!GetName(preset).IsEmpty())
        return GetPresetFolderPath(preset);
    const auto found = std::ranges::find(presets, &preset);
    // The index is valid only for a list in the same order. A preset that isn't in the list gives
    // "~-1", which FindPresetIndex resolves to nothing.
    return "~" + ZString::FromInt(found == presets.end() ? -1 : found - presets.begin());
}

int32_t FindPresetIndex(const ZPresetPointers& presets, const ZString& reference, int32_t likelyIndex)
{
    if (reference.IsEmpty())
        return -1;
    const auto isMeant = [&](const ZXmlItem* preset) {
        // Comparing the end of the text first avoids building the path of presets that can't
        // match.
        return reference.EndsWith(GetName(*preset)) && GetPresetFolderPath(*preset) == reference;
    };
    // As size_t, the default -1 becomes a huge number, so one comparison rejects both negative and
    // too large indexes.
    if (size_t(likelyIndex) < presets.size() && isMeant(presets[size_t(likelyIndex)]))
        return likelyIndex;
    if (const auto found = std::ranges::find_if(presets, isMeant); found != presets.end())
        return int32_t(found - presets.begin());
    // Reached only when no path matches, so a path goes before an index. The number must read back
    // as the same text: "~012" parses to 12, but "~12" differs from it and the result is -1.
    const int64_t index = reference[0] == u'~' ? ParseInt(reference.Mid(1)) : -1;
    return size_t(index) < presets.size() && reference == "~" + ZString::FromInt(index) ? int32_t(index) : -1;
}

// --- Other versions ---

// A preset without a name is known by its content.
static ZString GetIdentity(const ZXmlItem& item)
{
    static const ZXmlKey key = "name";
    // An attribute that is present but empty still counts as a name here. Folders are known by
    // their name even if they have none.
    if (item.HasAttribute(key) || !IsPreset(item))
        return GetName(item);
    ZMemoryStream text;
    item.SaveXmlText(text, false, true);
    return ZString(text.GetBytes());
}

static ZPresetPointers GetNamesakes(const ZXmlItem& folder, const ZXmlItem& element)
{
    const ZString identity = GetIdentity(element);
    ZPresetPointers namesakes;
    for (const ZXmlItem& item : folder.SubItems(element.GetName()))
        if (GetIdentity(item) == identity)
            namesakes.push_back(&item);
    return namesakes;
}

// Of all that was stored, whatever the preset's present name. Packing doesn't change it.
static ZString GetSettingsDigest(const ZXmlItem& preset)
{
    ZMemoryStream bytes;
    // Unpacked bytes and a freshly saved element are to give the same digest, so the element is
    // saved without packing. A packed value that can't be read doesn't throw; the element as it
    // stands goes into the digest instead.
    if (!preset.HasAttribute("compressed") || !Attempt("GetSettingsDigest", [&] { preset.ReadValueInto(bytes, true); }))
        preset.SaveZbx(bytes, false);
    ZMd5Stream digest;
    digest.Write(bytes.GetData(), bytes.GetSize());
    return digest.GetDigestText();
}

// Resolves the parent first, up to the root, which always corresponds to the root. Then the
// element's place among its namesakes in the old folder picks one from the new folder.
const ZXmlItem* FindAgain(const ZXmlItem& root, const ZXmlItem& element)
{
    if (!element.GetParent())
        return &root;
    const ZXmlItem* folder = FindAgain(root, *element.GetParent());
    if (!folder)
        return nullptr;
    ZPresetPointers before = GetNamesakes(*element.GetParent(), element);
    ZPresetPointers now = GetNamesakes(*folder, element);

    // Namesakes may have come, gone or moved: an installation puts its colour schemes before the user's.
    if (IsPreset(element) && (before.size() > 1 || now.size() > 1)) {
        const auto differs
            = [own = GetSettingsDigest(element)](auto* preset) { return GetSettingsDigest(*preset) != own; };
        // With as many namesakes as before and none holding these settings, the preset is taken as
        // edited and its place decides. Otherwise only those with equal settings stay. From
        // settings 1, 2 to 9, 1, 2, looking for 1 leaves one on each side and finds the second
        // preset; from 1, 2 to 9, 2 it finds 9.
        if (before.size() != now.size() || !std::ranges::all_of(now, differs)) {
            std::erase_if(before, differs);
            std::erase_if(now, differs);
        }
    }
    // The element is still in the old list, because its digest equals its own. Having at least as
    // many entries now keeps the index in range.
    return now.size() < before.size() ? nullptr : now[size_t(std::ranges::find(before, &element) - before.begin())];
}

ZXmlItem& GetAgain(ZXmlItem& root, const ZXmlItem& element)
{
    const ZXmlItem* found = FindAgain(root, element);
    if (!found)
        throw ZException(IsPreset(element) ? NotFoundMessage : "Folder hasn't been found.");
    // The element lies within the root that was passed as changeable, so dropping const is valid.
    return const_cast<ZXmlItem&>(*found);
}

static ZStringArray GetAllDigests(const ZXmlItem& element)
{
    ZStringArray digests;
    for (const ZXmlItem* preset : IsPreset(element) ? ZPresetPointers{&element} : CollectPresets(element, true))
        digests.push_back(GetSettingsDigest(*preset));
    // std::ranges::includes in GetAgainToDestroy requires sorted input.
    std::ranges::sort(digests);
    return digests;
}

ZXmlItem& GetAgainToDestroy(ZXmlItem& root, const ZXmlItem& element)
{
    ZXmlItem& found = GetAgain(root, element);
    // What is there now must be contained in what the user saw, repeats included. Having seen 1
    // and 2, finding just 1 passes, while 1 and 3, or 1 twice, throws.
    if (!std::ranges::includes(GetAllDigests(element), GetAllDigests(found)))
        throw ZException("Another window or program has just saved presets here, so nothing has been deleted or "
                         "replaced. Please check the presets and try again.");
    return found;
}

// --- Content ---

ZXmlItem ExpandPreset(const ZXmlItem& preset)
{
    if (!preset.HasAttribute("compressed"))
        return preset;
    ZXmlItem expanded;
    try {
        ZMemoryStream content;
        preset.ReadValueInto(content, true);
        expanded.LoadChecked(content);
    } catch (const ZException& exception) {
        throw ZException(ZFormat("The preset \"{0}\" is damaged: {1}", GetName(preset), exception.GetMessage()),
            ZErrorCode::CorruptContent);
    }
    // Since it was packed, the preset may have been renamed.
    for (const ZXmlKey key : {"name", "info"})
        if (const ZVariant* value = preset.FindAttribute(key))
            expanded.SetAttribute(key, *value);
    return expanded;
}

static const ZVariant* FindSharedAttribute(const ZXmlItem& item, const ZXmlKey& key)
{
    const ZVariant* own = item.FindAttribute(key);
    // Looks one level up at most; attributes of folders further up don't count.
    return own || !item.GetParent() ? own : item.GetParent()->FindAttribute(key);
}

void CopySharedAttributes(const ZXmlItem& source, ZXmlItem& target)
{
    for (int32_t i = 0; i < 100; ++i) {
        const ZXmlKey key("SharedAttribute" + ZString::FromInt(i));
        const ZVariant* value = FindSharedAttribute(source, key);
        if (!value)
            return;
        // What the target's folder has already isn't stored once more.
        if (const ZVariant* present = FindSharedAttribute(target, key);
            !present || present->ToText() != value->ToText())
            target.SetAttribute(key, *value);
    }
}

ZXmlItem ReadPreset(const ZXmlItem& preset)
{
    ZXmlItem expanded = ExpandPreset(preset);
    // The expanded copy has no parent, so the shared values are stored in it directly.
    if (preset.HasAttribute("compressed"))
        CopySharedAttributes(preset, expanded);
    return expanded;
}

ZString MakeAuthorsReport(const ZXmlItem& folder)
{
    constexpr std::u16string_view Marker = u"Author: ";
    const auto isBefore = [](const ZString& a, const ZString& b) { return CompareNoCaseFolded(a, b) < 0; };
    // Spellings that differ in case share an entry, which keeps the one met first: "ANN" and then
    // "Ann" are reported as "ANN: 2".
    std::map<ZString, int32_t, decltype(isBefore)> authors;
    const ZPresetPointers presets = CollectPresets(folder, true);
    int32_t undefined = 0;
    for (const ZXmlItem* preset : presets) {
        // The added line break ends an author who stands on the last line, so the search for the
        // end always succeeds.
        const ZString info = preset->GetAttributeText("info") + u'\n';
        const int32_t marker = info.FindNoCase(Marker);
        const int32_t start = marker + int32_t(Marker.size());
        // The conditional yields the counter itself, which is then incremented. Without a marker
        // the map isn't touched, so no empty author appears.
        ++(marker < 0 ? undefined : authors[info.Mid(start, info.Find(u'\n', start) - start)]);
    }
    ZStringArray lines;
    for (const auto& [author, count] : authors)
        lines.push_back(ZFormat("{0}: {1}", author, count));
    return ZFormat("Total: {0}\nUndefined: {1}\n", presets.size(), undefined).GetText() + u'\n' + Join(lines, u"\n");
}
