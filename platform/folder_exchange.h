#pragma once
#include <string>

// For changing many files of a folder in one step. What can fail gives the system's error number, or 0; not every file
// system can do it.
namespace platform {

// The folder's next state, in a folder beside it that only this user can enter. So nobody can give a draft's name to
// anything else of his, whoever may write there, and no two users meet.
std::string GetDraftPath(const std::string& path);
// Makes the folder around the draft, if it is missing.
int PrepareDraft(const std::string& draft);
// Makes a new folder with all that the given one holds. No content is copied: each file gets a second name, so it may
// be replaced or deleted in either folder alone, but not changed. Refuses a link to a folder, a folder that we couldn't
// empty, since its clone could never be deleted, and one with a link that begins with ".", which may lead elsewhere
// from the new place.
int CloneFolder(const std::string& path, const std::string& newPath);
// Swaps the names of two folders in one step; if the first is missing, the other only takes its name.
int Exchange(const std::string& path, const std::string& other);

}
