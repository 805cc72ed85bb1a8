/*
 * Supplies what the tree and the file list show: subfolders with captions, icons and order, and
 * file names that pass the filters. ListFolders finds the entries, EntryMaker fills in each one,
 * and SortByKey puts them in order; ListFiles shares the sorting and the name key. Trouble with
 * folders is caught here and gives a shorter list, while ListFiles lets exceptions through to its
 * caller. Shown names may differ from real ones, so paths are built from the real names only.
 */
#include "gui/dialogs/folder_model.h"
#include "data/file/file_stream.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "gui/dialogs/places.h"
#include "gui/draw/formats/pixel_limit.h"
#include "gui/draw/text/default_fonts.h"
#include "runtime/folders.h"
#include <algorithm>
#include <map>

static bool IsVisible(char16_t character)
{
    // ASCII is decided without the font; only control characters are invisible there.
    if (character < 0x80)
        return character >= ' ' && character != 0x7F;
    // Loaded at the first name that needs it, and kept until the program ends.
    static const ZFont& font = *[] {
        auto* loaded = new ZFont;
        LoadDefaultFont(*loaded, ZStdFont::Normal, 1);
        return loaded;
    }();
    // Index 0 is the glyph that a font uses for characters it lacks.
    return font.GetGlyph(character).index != 0;
}

ZString GetShownName(ZString name)
{
    for (int32_t i = 0; i < name.Length(); ++i) {
        if (IsVisible(name[i]))
            continue;
        // A character above U+FFFF takes two units, the second in the range DC00 to DFFF. Both are
        // replaced by one mark, and the loop goes on after it.
        const bool isPair = i + 1 < name.Length() && (name[i + 1] & 0xFC00) == 0xDC00;
        name.Replace(i, isPair ? 2 : 1, u"\ufffd");
    }
    return ZCaption::KeepNumberSigns(name);
}

// --- Order ---

std::u16string MakeFileNameKey(std::u16string_view name)
{
    const auto isDigit = [](char16_t c) { return c >= '0' && c <= '9'; };
    std::u16string key;
    key.reserve(name.size() + 4);
    for (auto next = name.begin(); next != name.end();) {
        if (!isDigit(*next)) {
            key += FoldCharacter(*next++);
            continue;
        }
        // The longer one of two numbers is greater.
        const auto end = std::find_if_not(next, name.end(), isDigit);
        // Leading zeros don't count: "007" and "7" get the same key, and the stable sort leaves
        // such names in their given order. For "0" no digits remain and the length is 0.
        const auto first = std::find_if(next, end, [](char16_t c) { return c != '0'; });
        // A number becomes "0", its length and its digits. "file2" has length 1 and "file10"
        // length 2, so "file2" comes first, though "1" is less than "2". The "0" in front keeps
        // numbers where digits sort among other characters.
        key += {u'0', char16_t(end - first)};
        key.append(first, end);
        next = end;
    }
    return key;
}

// Stable; each key is made once.
template <class Element, class MakeKey> static void SortByKey(std::vector<Element>& elements, MakeKey makeKey)
{
    std::vector<std::invoke_result_t<MakeKey, Element&>> keys;
    std::vector<uint32_t> order;
    keys.reserve(elements.size());
    for (Element& element : elements) {
        order.push_back(uint32_t(keys.size()));
        keys.push_back(makeKey(element));
    }
    // Only the indices are sorted. The elements stay put meanwhile, so that keys[a] still belongs
    // to elements[a].
    std::ranges::stable_sort(order, [&](uint32_t a, uint32_t b) { return keys[a] < keys[b]; });
    std::vector<Element> sorted;
    sorted.reserve(elements.size());
    // Each index occurs once, so no element is moved from twice.
    for (const uint32_t index : order)
        sorted.push_back(std::move(elements[index]));
    elements = std::move(sorted);
}

static std::pair<int8_t, std::u16string> MakeFolderKey(const ZFolderEntry& folder)
{
    // Priority decides first, lower values in front, and the name only among equals: -1 comes
    // before the ordinary 0, and 1 after it.
    return {folder.priority, MakeFileNameKey(folder.name)};
}

bool IsFolderBefore(const ZFolderEntry& a, const ZFolderEntry& b)
{
    // The same key as in ListFolders, so a single entry can be put in its place among listed ones.
    return MakeFolderKey(a) < MakeFolderKey(b);
}

// --- Folders ---

// Anybody may have made the file, and of any size; a row has room for an icon.
static ZBitmap LoadIcon(const ZString& path)
{
    constexpr int32_t IconSize = 16, LeastDenseWidth = 20;
    // Allows 4,194,304 pixels. It has to exist before the file is loaded.
    const ZPixelLimit limit(2048 * 2048);
    ZBitmap picture;
    picture.LoadPngFile(path);
    // A picture at least 20 wide is taken as drawn at double density. One of 64 by 48 gets a limit
    // of 32, shrinks to 32 by 24, and with the divisor 2 takes up 16 by 12.
    const int32_t density = picture.GetWidth() >= LeastDenseWidth ? 2 : 1;
    const int32_t length = std::max(picture.GetWidth(), picture.GetHeight()), maxLength = IconSize * density;
    if (length > maxLength) {
        // The product is made in 64 bits so that it can't overflow. A very thin picture keeps at
        // least one pixel: 100 by 1 gives 32 by 1, not 32 by 0.
        const auto shrink = [&](int64_t side) { return int32_t(std::max<int64_t>(side * maxLength / length, 1)); };
        ResizeSmoothly(picture, shrink(picture.GetWidth()), shrink(picture.GetHeight()));
    }
    picture.scaleDivisor = int8_t(density);
    return picture;
}

// None when the folder has no picture file; no icon when the file is no picture. A picture is loaded once.
static std::optional<ZCaption::Icon> LoadFolderPicture(const ZString& folder)
{
    // Icons point to the bitmaps in here. A std::map doesn't move its elements as it grows, and
    // nothing is erased, so the pointers stay valid.
    static auto& cache = *new std::map<ZString, ZBitmap>;
    const ZString path = ZFile::CombinePath(folder, ".directoryicon");
    if (!ZFile::Exists(path))
        return {};
    if (!cache.contains(path)) {
        ZBitmap picture;
        // An empty icon is still a result, unlike the {} above: the search ends here, and no
        // inherited picture takes its place. The failure isn't cached, so the next call tries
        // again.
        if (!Attempt("LoadFolderPicture", [&] { picture = LoadIcon(path); }))
            return ZCaption::Icon();
        cache.emplace(path, std::move(picture));
    }
    return &cache.at(path);
}

static std::optional<ZCaption::Icon> FindPictureFrom(ZString folder)
{
    // The nearest picture wins, beginning with the folder itself. The loop ends when GetDirectory
    // has nothing left above.
    for (; !folder.IsEmpty(); folder = GetDirectory(folder))
        if (auto picture = LoadFolderPicture(folder))
            return picture;
    return {};
}

static ZStdIcon GetFolderIcon(const ZString& path)
{
    constexpr std::pair<ZFolder, ZStdIcon> personal[]
        = {{ZFolder::Home, ZStdIcon::User}, {ZFolder::Documents, ZStdIcon::Report},
            {ZFolder::Downloads, ZStdIcon::Download}, {ZFolder::Desktop, ZStdIcon::Layout}};
    for (const auto& [folder, icon] : personal)
        if (path == GetSystemPath(folder))
            return icon;
    return ZStdIcon::Directory;
}

// Anybody may have made the file. Packed, a few kilobytes unfold to a million elements.
static bool IsSmallPlainTree(const ZString& path)
{
    constexpr int64_t MaxSize = 4096;
    char first = 0;
    ZFileStream file(path);
    // The size is checked before anything is read. An empty file fails at Read and so isn't
    // loaded.
    return file.GetSize() <= MaxSize && file.Read(&first, 1) && first != '$' && (first & 15) != 8;
}

static void ReadFolderSettings(ZFolderEntry& entry)
{
    const ZString path = ZFile::CombinePath(entry.path, ".dirsettings");
    ZXmlItem settings;
    const auto load = [&] {
        // A file that is turned down raises no error: the settings stay empty, and the entry keeps
        // its font and priority.
        if (IsSmallPlainTree(path))
            settings.LoadFromFile(path);
    };
    if (!ZFile::Exists(path) || !Attempt("Load directory settings", load))
        return;
    // A name that isn't found becomes index 0, the first font.
    if (settings.HasAttribute("font"))
        entry.caption.font = ZStdFont(std::max(ZStdFontNames.Find(settings.GetAttributeText("font")), 0));
    if (const ZVariant* priority = settings.FindAttribute("priority"))
        entry.priority = priority->ToInt8();
}

namespace {

// Makes the entries for the subfolders of one folder.
class EntryMaker {
public:
    EntryMaker(const ZString& parent, bool withIcons)
        : m_parent(parent)
        , m_withIcons(withIcons)
        , m_inheritedPicture(withIcons ? FindPictureFrom(parent) : std::nullopt)
    {
    }

    ZFolderEntry Make(const ZFileEntry& found) const
    {
        ZFolderEntry entry{ZFile::CombinePath(m_parent, found.name), found.name};
        // The name of a special entry can be a whole path, of which the caption shows the last
        // part.
        entry.caption = GetShownName(found.isSpecial ? GetFileName(found.name) : found.name);
        // Special entries get 1 and so follow the others, which have 0. The folder's own settings,
        // read below, may override that.
        entry.priority = found.isSpecial;
        entry.isMountPoint = !found.isSpecial && std::ranges::count(m_drives, entry.path);
        if (m_withIcons && entry.isMountPoint) {
            // For a mount point neither picture nor settings are read from the folder.
            entry.caption.SetIcon(ZStdIcon::Drive);
        } else if (m_withIcons) {
            // A special entry may lie anywhere, so its picture is sought along its own path. An
            // ordinary one looks in its own folder only, as the parent's picture is known already.
            const auto own = found.isSpecial ? FindPictureFrom(entry.path) : LoadFolderPicture(entry.path);
            entry.caption.SetIcon(own.value_or(m_inheritedPicture.value_or(GetFolderIcon(entry.path))));
            // Without icons the settings aren't read, so priorities can differ. Entries that are
            // compared with each other should be made with the same withIcons.
            ReadFolderSettings(entry);
        }
        return entry;
    }

private:
    const ZString m_parent;
    const bool m_withIcons;
    const std::optional<ZCaption::Icon> m_inheritedPicture;
    const ZStringArray m_drives = ZFile::GetDrives();
};

}

static std::vector<ZFileEntry> FindSubfolders(const ZString& folder)
{
    // The empty path stands for the level above all folders, which holds the places.
    std::vector<ZFileEntry> entries = folder.IsEmpty() ? GetPlaces() : ZFile::GetEntries(folder);
    std::erase_if(
        entries, [&](const ZFileEntry& entry) { return !entry.isFolder || ZFile::IsHiddenEntry(folder, entry.name); });
    return entries;
}

std::vector<ZFolderEntry> ListFolders(const ZString& folder, bool withIcons)
{
    std::vector<ZFolderEntry> folders;
    Attempt("ListFolders", [&] {
        const EntryMaker maker(folder, withIcons);
        // If this fails midway, the entries made so far are kept, and are still sorted below.
        for (const ZFileEntry& found : FindSubfolders(folder))
            folders.push_back(maker.Make(found));
    });
    SortByKey(folders, MakeFolderKey);
    return folders;
}

ZFolderEntry DescribeFolder(const ZString& path, bool withIcons)
{
    return EntryMaker(GetDirectory(path), withIcons).Make({GetFileName(path), true});
}

bool HasSubfolders(const ZString& folder)
{
    // Stays true when the folder can't be read: unknown counts as having subfolders.
    bool hasAny = true;
    Attempt("HasSubfolders", [&] { hasAny = !FindSubfolders(folder).empty(); });
    return hasAny;
}

// --- Files ---

ZString GetOnlyExtension(const ZFileFilterList& filters)
{
    const std::vector<ZFileFilter>& all = filters.GetFilters();
    // A filter "wav" gives "wav"; "txt;rtf" or two filters give an empty result, and callers then
    // show whole names.
    return all.size() == 1 && all[0].extensions.size() == 1 ? all[0].extensions[0] : ZString();
}

ZString HideExtension(const ZString& name, const ZString& extension)
{
    // "b<i>.WAV" with "wav" has 8 characters, of which the first 4, "b<i>", remain.
    const bool hasIt = !extension.IsEmpty() && HasExtension(name, extension);
    // ".wav" keeps its whole name.
    return hasIt && name.Length() > extension.Length() + 1 ? name.Left(name.Length() - extension.Length() - 1) : name;
}

ZStringArray ListFiles(const ZString& folder, const ZFileFilterList& filters)
{
    ZStringArray names;
    for (ZFileEntry& entry : ZFile::GetEntries(folder))
        if (!entry.isFolder && (filters.GetFilters().empty() || filters.Matches(entry.name)))
            names.push_back(std::move(entry.name));
    const ZString extension = GetOnlyExtension(filters);
    // Sorted as the rows are shown. With the extension "a b.wav" would come before "a.wav", since
    // a blank sorts before a dot; without it "a" comes first.
    SortByKey(names, [&](const ZString& name) { return MakeFileNameKey(HideExtension(name, extension)); });
    return names;
}

ZStdIcon GetFileIcon(const ZString& name)
{
    const ZString extension = GetExtension(name);
    if (ZFileFilterList::Audio().FindFilter(extension))
        return ZStdIcon::Audio;
    if (ZFileFilterList::Images().FindFilter(extension))
        return ZStdIcon::Eye;
    return ZFileFilterList::Texts().FindFilter(extension) ? ZStdIcon::List : ZStdIcon::Report;
}

ZString RenameInFolder(const ZString& path, const ZString& newName)
{
    // A slash would take the file to another folder, and "." and ".." are folders themselves.
    if (newName.IsEmpty() || newName == u"." || newName == u".." || newName.Find(u'/') >= 0)
        throw ZException(ZFormat("Could not rename file \"{0}\" to \"{1}\".", path, newName));
    const ZString newPath = ZFile::GetSiblingPath(path, newName);
    // An unchanged name succeeds without touching the disk.
    if (newPath != path)
        ZFile::Rename(path, newPath, false);
    return newPath;
}
