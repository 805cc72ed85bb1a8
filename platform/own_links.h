#pragma once
#include <string>

// The rule for everything that writes, moves or deletes: only links of this user and of root decide where that happens.
// Otherwise anybody who can write to a folder on the way would choose the file.
namespace platform {

// Gives the path without links; its last part, or more, needn't exist. ForeignLink when another user's link is in the
// way, or the system's error number.
int FollowOwnLinks(const std::string& path, std::string& result);

// As above, for what changes an entry of a folder: if the entry is a link, the link itself.
int CheckWayTo(const std::string& entry);

// The folder that the path's last part lies in.
std::string FolderOf(const std::string& path);

}
