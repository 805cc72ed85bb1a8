#pragma once
#include "data/file/file_filter.h"
#include "gui/core/caption.h"

// What a directory tree and a file list show of the disk. Nothing watches it: each call looks anew.

// Keys compare as people sort file names: without case and accents, and with digits by their value wherever they stand,
// so "take9" is before "Take10". CompareNatural can't do this: it takes digits for a number only at the start of a
// word, and "-" and "+" for digits. A key is also made once for each name, not for each comparison.
std::u16string MakeFileNameKey(std::u16string_view name);

// A name or a path as the user is to see it. What would be invisible or end the line (control characters, bytes that
// are no UTF-8, letters that the font lacks) becomes the replacement sign.
ZString GetShownName(ZString name);

// A row of a directory tree.
struct ZFolderEntry {
    ZString path;
    // The last part of the path; of a drive or a personal folder at the top of the machine, the whole path.
    ZString name;
    // The text, and with icons also the icon and the font.
    ZCaption caption;
    // Lower ones stand before their siblings.
    int8_t priority = 0;
    // Nothing looks into it before the user opens it: it may be a network drive that doesn't answer.
    bool isMountPoint = false;
};

// The order of siblings.
bool IsFolderBefore(const ZFolderEntry& a, const ZFolderEntry& b);
// The subfolders without the hidden ones, sorted; none for a folder that can't be read. The empty path lists the
// places.
//
// With icons, a folder shows the PNG picture ".directoryicon" that lies in it or in the nearest folder above, and takes
// "font" and "priority" from its XML file ".dirsettings".
std::vector<ZFolderEntry> ListFolders(const ZString& folder, bool withIcons);
// The entry for one folder, which may be a hidden one.
ZFolderEntry DescribeFolder(const ZString& path, bool withIcons);
// Whether ListFolders would find any. True for a folder that can't be read.
bool HasSubfolders(const ZString& folder);

// With exactly one extension in all filters, that extension: names are then shown and typed without it. Else empty.
ZString GetOnlyExtension(const ZFileFilterList& filters);
// The name without the extension, if it has that one.
ZString HideExtension(const ZString& name, const ZString& extension);
// The names of the files that pass a filter, or of all without filters, sorted. Throws when the folder can't be read.
ZStringArray ListFiles(const ZString& folder, const ZFileFilterList& filters);
ZStdIcon GetFileIcon(const ZString& name);

// Gives a file or folder another name in the same folder, and gives the new path. Throws when the name is taken or is
// no name.
ZString RenameInFolder(const ZString& path, const ZString& newName);
