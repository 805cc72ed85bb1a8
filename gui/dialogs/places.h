#pragma once
#include "data/file/file.h"
#include <optional>

// The folders that the user knows by name: drives, personal folders and favourites.

// The drives, then those of home, desktop, documents and downloads that exist, each once.
std::vector<ZFileEntry> GetPlaces();
// The folder is a place or holds one, or it is the empty path: nobody renames or deletes it by a slip.
bool HoldsPlace(const ZString& folder);

// The absolute path, without "." and "..", that a user means by a text. "~" is the home folder; a relative text starts
// at the base folder, or without one at the current folder. The empty text gives the base folder.
ZString ResolveTypedPath(const ZString& text, const ZString& baseFolder);
// The path from the folder down to the other, empty for the folder itself; none when the other lies outside. Every path
// lies below the empty folder.
std::optional<ZString> GetPathBelow(const ZString& folder, const ZString& other);
// Case and accents count, unless one of the two doesn't exist.
bool IsSameFolder(const ZString& folder, const ZString& other);

// The favourites are one list for all programs, in the user's "FavouritePaths.xml". Sorted; empty without a file.
ZStringArray GetFavouriteFolders();
// Both give false when there is nothing to do, and throw when the file can't be read or written. Of a damaged file what
// is readable stays, and so does a copy with ".damaged" behind its name.
bool AddFavouriteFolder(const ZString& folder);
bool RemoveFavouriteFolder(const ZString& folder);
