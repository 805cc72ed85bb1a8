#pragma once
#include <string>

// For changing many files of a folder in one step. Both give the system's error number, or 0; not every file system
// can do it.
namespace platform {

// Whether we may change the folder and all folders in it.
bool CanChangeFolder(const std::string& path);
// Makes a new folder with all that the given one holds. No content is copied: each file gets a second name, so it may
// be replaced or deleted in either folder alone, but not changed. Refuses a link to a folder, and a folder that we
// couldn't empty, since its clone could never be deleted.
int CloneFolder(const std::string& path, const std::string& newPath);
// Swaps the names of two folders in one step.
int Exchange(const std::string& path, const std::string& other);

}
