#pragma once
#include <string>

// The rule for everything that writes, moves or deletes: only links of this user and of root decide where that happens.
// Otherwise anybody who can write to a folder on the way would choose the file.
namespace platform {

// The folder that the path's last part lies in.
std::string FolderOf(const std::string& path);

// An entry of a folder that is about to be written, moved or deleted, and may not exist yet. The folder is found by the
// rule and then stays open, so nobody can put a link in its place before the work is done.
class Place {
public:
    Place() = default;
    ~Place() { Close(); }
    Place(const Place&) = delete;
    Place& operator=(const Place&) = delete;

    // Gives ForeignLink when another user's link is in the way, or the system's error number. If the entry is a link,
    // it is the link itself.
    int Find(const std::string& path);
    // If the entry is a link, what it leads to is the entry.
    int FindTarget(const std::string& path);

    // For the system's calls that take a folder's handle and a name in it.
    int GetFolder() const { return m_folder; }
    const char* GetName() const { return m_name.c_str(); }
    // The path without links.
    std::string GetPath() const { return m_way + (m_way.ends_with('/') ? "" : "/") + m_name; }

private:
    void Close();

    int m_folder = -1;
    std::string m_way;
    std::string m_name;
};

}
