#pragma once
#include <string>

// Where this program and its user keep things, by the desktop's standard and its environment variables. UTF-8, without
// a "/" at the end.
namespace platform {

// The path is read once, so it stays right after an update has replaced the file.
const std::string& ProgramPath();

std::string HomeFolder();
std::string DataFolder();
std::string ConfigFolder();
std::string TemporaryFolder();

// "DESKTOP", "DOCUMENTS", "DOWNLOAD", "MUSIC", "PICTURES", "VIDEOS", "PUBLICSHARE", as the user has set them up. When
// he has not: the folder of the usual name in his home, or nothing without such a name.
std::string UserFolder(const std::string& name, const std::string& usualName = {});

}
