/*
 * Finds the file for a family and style, with two XML caches in front of the search.
 * GetSystemFontDescriptor asks the look-up cache first; only a miss leads to EnsureSystemFonts,
 * which scans the folders once per object. The scan opens just those files that its own cache
 * doesn't list, and sorts the result. The answer then goes into the look-up cache for the next
 * start.
 */
#include "gui/draw/text/font_scan.h"
#include "data/file/file.h"
#include "data/tree/xml_item.h"
#include "foundation/text/format.h"
#include "platform/folders.h"
#include "runtime/folders.h"
#include <algorithm>
#include <set>

// An unreadable cache is an empty one.
static ZXmlItem LoadCache(const ZString& path, const char* rootName)
{
    ZXmlItem tree;
    Attempt("Load font cache", [&] { tree.LoadFromFile(path); });
    // A file that loads but has another root element counts as empty too.
    return tree.GetName() == rootName ? std::move(tree) : ZXmlItem(rootName);
}

ZSystemFonts& ZSystemFonts::Get()
{
    static ZSystemFonts& fonts = *new ZSystemFonts(
        {
            GetDataPath_Global("Fonts"),
            GetSystemPath(ZFolder::Fonts),
            "/usr/local/share/fonts",
            ZString::FromFileName(platform::DataFolder() + "/fonts"),
            ZString::FromFileName(platform::HomeFolder() + "/.fonts"),
        },
        GetDataPath_User({}));
    return fonts;
}

const std::vector<ZFontDescriptor>& ZSystemFonts::EnsureSystemFonts()
{
    // Threads that come during the scan wait here. Afterwards the list doesn't change any more and
    // is read without a lock.
    std::call_once(m_scanned, [this] { Attempt("ZSystemFonts::ReScanSystemFonts", [this] { ReScanSystemFonts(); }); });
    return m_fonts;
}

void ZSystemFonts::ReScanSystemFonts()
{
    const ZFileFilterList fontFiles("Fonts", "ttf;otf");
    std::set<ZString> newFiles;
    for (const ZString& folder : m_fontFolders)
        for (ZString& path : ZFile::GetFileList(folder, {}, {.recursive = true, .filter = &fontFiles}))
            newFiles.insert(std::move(path));

    const ZString cachePath = ZFile::CombinePath(m_cacheFolder, "SystemFonts11all.cache");
    ZXmlItem cache = LoadCache(cachePath, "ZSystemFontCacheAll");
    for (auto item = cache.begin(); item != cache.end();) {
        // The iterator steps on first, because Remove may take the item out from under it.
        ZXmlItem& font = *item++;
        const ZString path = font.GetAttributeText("Path");
        // Erasing does two things: it tells whether the file still exists, and it leaves in
        // newFiles only those that the cache doesn't know.
        if (newFiles.erase(path))
            m_fonts.push_back(
                {path, font.GetAttributeText("Face"), font.GetAttributeBool("I"), font.GetAttributeBool("B")});
        else
            font.Remove();
    }

    // Set by new fonts only. An entry whose file is gone is dropped again by the next scan.
    bool isChanged = false;
    for (const ZString& path : newFiles)
        Attempt("ZSystemFonts::ReScanSystemFonts", [&] {
            // Throws for a broken file before an entry is added, so that file isn't recorded, and
            // the next scan tries it again.
            const ZFontDescriptor font = ReadFontDescriptor(path);
            ZXmlItem& item = cache.AddSubItem("Font");
            item.SetAttribute("Path", font.path);
            item.SetAttribute("Face", font.family);
            if (font.italic)
                item.SetAttribute("I", true);
            if (font.bold)
                item.SetAttribute("B", true);
            m_fonts.push_back(font);
            isChanged = true;
        });
    if (isChanged)
        Attempt("Save font cache", [&] { cache.SaveToFile(cachePath); });

    // The search with anyStyle relies on this order: a family's first font is its upright regular
    // one, if it has one.
    std::stable_sort(m_fonts.begin(), m_fonts.end(), [](const ZFontDescriptor& a, const ZFontDescriptor& b) {
        const int32_t order = CompareNoCaseFolded(a.family, b.family);
        return order ? order < 0 : a.italic != b.italic ? b.italic : b.bold && !a.bold;
    });
}

ZFontDescriptor ZSystemFonts::GetSystemFontDescriptor(const ZString& family, bool bold, bool italic, bool anyStyle)
{
    ZString key = family;
    key.KeepAlphanumeric();
    // The key tells names apart by their ASCII letters and digits only.
    const bool hasKey = !key.IsEmpty() && std::all_of(family.begin(), family.end(), [](char16_t c) { return c < 128; });
    // "Roboto Light" in bold becomes RobotoLightB0, which serves as the name of an XML attribute.
    key += bold ? "B" : "0";
    key += italic ? "I" : "0";

    const ZString cachePath = ZFile::CombinePath(m_cacheFolder, "SystemFonts11.cache");
    ZXmlItem cache = LoadCache(cachePath, "ZSystemFontCache");
    if (hasKey) {
        const ZString path = cache.GetAttributeText(key);
        // A remembered file may have been moved or deleted since; then the search below replaces
        // the entry.
        if (!path.IsEmpty() && ZFile::IsFile(path))
            return {path, family, italic, bold};
    }

    const ZFontDescriptor* found = nullptr;
    bool hasFamily = false;
    for (const ZFontDescriptor& font : EnsureSystemFonts()) {
        if (!EqualNoCaseFolded(font.family, family))
            continue;
        if (font.bold == bold && font.italic == italic) {
            found = &font;
            break;
        }
        // Only the family's first font is kept as a substitute, and the loop goes on, as an exact
        // match may still follow.
        if (anyStyle && !hasFamily)
            found = &font;
        hasFamily = true;
    }
    if (!found)
        throw ZException(ZFormat(hasFamily ? "Font {0} was not found in the system with correct styles."
                                           : "Font {0} was not found in the system.",
            family));
    if (hasKey) {
        cache.SetAttribute(key, found->path);
        Attempt("Save font look-up cache", [&] { cache.SaveToFile(cachePath); });
    }
    return *found;
}
