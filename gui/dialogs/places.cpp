#include "gui/dialogs/places.h"
#include "data/file/kept_copy.h"
#include "data/tree/tree_file.h"
#include "foundation/merge_sort.h"
#include "foundation/text/exception.h"
#include "runtime/folders.h"

std::vector<ZFileEntry> GetPlaces()
{
    std::vector<ZFileEntry> places;
    for (ZFileEntry& entry : ZFile::GetEntries("")) {
        entry.name = ZFile::NormalizePath(entry.name);
        // Drives are compared by their text alone: a dead network drive would never answer.
        const auto isSame = [&](const ZFileEntry& place) {
            return place.name == entry.name || (place.isSpecial && ZFile::IsSame(place.name, entry.name));
        };
        if (!entry.isSpecial || (ZFile::IsAccessibleFolder(entry.name) && std::ranges::none_of(places, isSame)))
            places.push_back(std::move(entry));
    }
    return places;
}

// Also when symbolic links lead to the folder.
static bool IsOnTheWayTo(const ZString& folder, ZString path)
{
    while (!path.IsEmpty() && !ZFile::IsSame(folder, path))
        path = GetDirectory(path);
    return !path.IsEmpty();
}

bool HoldsPlace(const ZString& folder)
{
    return std::ranges::any_of(GetPlaces(), [&](const ZFileEntry& place) {
        return GetPathBelow(folder, place.name) || (place.isSpecial && IsOnTheWayTo(folder, place.name));
    });
}

// --- Paths ---

ZString ResolveTypedPath(const ZString& text, const ZString& baseFolder)
{
    ZString path = text;
    if (text == u"~" || text.StartsWith(u"~/"))
        path.Replace(0, 1, GetSystemPath(ZFolder::Home));
    else if (!text.StartsWith(u"/") && !baseFolder.IsEmpty())
        path = baseFolder + u'/' + text;
    if (path.IsEmpty())
        return path;

    ZStringArray steps, names;
    Split(ZFile::NormalizePath(path), u'/', steps);
    for (const ZString& step : steps) {
        if (step == u".." && !names.empty())
            names.pop_back();
        else if (!step.IsEmpty() && step != u"." && step != u"..")
            names.push_back(step);
    }
    return "/" + Join(names, u"/");
}

std::optional<ZString> GetPathBelow(const ZString& folder, const ZString& other)
{
    if (other == folder)
        return ZString();
    const ZString prefix = folder.IsEmpty() || folder.EndsWith(u"/") ? folder : folder + u'/';
    return other.StartsWith(prefix) ? std::optional(other.Mid(prefix.Length())) : std::nullopt;
}

bool IsSameFolder(const ZString& folder, const ZString& other)
{
    if (folder == other || ZFile::IsSame(folder, other))
        return true;
    return EqualNoCaseFolded(folder, other) && !(ZFile::Exists(folder) && ZFile::Exists(other));
}

// --- Favourites ---

namespace {

// XML joins white space in an element's text, so an attribute holds the path as well. Older files lack it.
ZString ReadPath(const ZXmlItem& favourite)
{
    return favourite.GetAttributeText("path", favourite.GetValue().ToText());
}

// The file as it is now.
class Favourites {
public:
    Favourites()
    {
        if (!ZFile::Exists(m_path))
            return;
        m_isDamaged = !Attempt("Favourites", [&] { m_tree = LoadCheckedFromFile(m_path); });
        if (m_isDamaged)
            m_tree.LoadFromFile(m_path);
    }

    ZXmlItem& GetTree() { return m_tree; }

    ZXmlItem* Find(const ZString& folder)
    {
        ZXmlItem* same = nullptr;
        for (ZXmlItem& item : m_tree.SubItems("Path")) {
            const ZString path = ReadPath(item);
            if (path == folder)
                return &item;
            if (!same && IsSameFolder(path, folder))
                same = &item;
        }
        return same;
    }

    void Save()
    {
        if (m_isDamaged)
            KeepDamagedFile(m_path);
        m_tree.SetName("FavouritePaths");
        SaveXmlToFile(m_tree, m_path);
    }

private:
    const ZString m_path = GetDataPath_File_User("FavouritePaths.xml");
    ZXmlItem m_tree;
    bool m_isDamaged = false;
};

}

ZStringArray GetFavouriteFolders()
{
    ZStringArray folders;
    Attempt("GetFavouriteFolders", [&] {
        Favourites favourites;
        for (const ZXmlItem& item : favourites.GetTree().SubItems("Path"))
            if (ZString folder = ReadPath(item); !folder.IsEmpty())
                folders.push_back(std::move(folder));
    });
    ZMergeSort(folders, CompareNoCaseFolded);
    return folders;
}

bool AddFavouriteFolder(const ZString& folder)
{
    Favourites favourites;
    if (favourites.Find(folder))
        return false;
    ZXmlItem& favourite = favourites.GetTree().AddSubItem("Path");
    favourite.SetAttribute("path", folder);
    favourite.SetValue(folder);
    favourites.Save();
    return true;
}

bool RemoveFavouriteFolder(const ZString& folder)
{
    Favourites favourites;
    ZXmlItem* item = favourites.Find(folder);
    if (!item)
        return false;
    item->Remove();
    favourites.Save();
    return true;
}
