#pragma once
#include "foundation/text/name_map.h"
#include "install/apply/file_mark.h"
#include "platform/file.h"
#include <deque>
#include <map>
#include <set>

class ZXmlItem;

// What an addon has put into a folder: "InstalledAddons/FILE.xml" there, where FILE is the name of the addon's first
// file. So the list moves, is copied and is away together with the files.
//
// The folder may come from anywhere: entries that lead out of it are left out, and no list is a link, or lies behind
// one that others may have put there.
class ZAddonList {
public:
    // A list that is missing or damaged is empty, and so is that of another user who has begun to install the addon and
    // hasn't finished: whoever may replace it installs the addon.
    ZAddonList(const ZString& folder, const ZString& file);
    // Both throw when the list can't be changed.
    void Save() const;
    void Delete() const;

    const ZString& GetPath() const { return m_path; }
    // Why the list can't be read; empty for a whole or a missing one.
    const ZString& GetProblem() const { return m_problem; }
    // Another user has installed the addon here. It serves all, and only he updates and removes it.
    bool BelongsToOthers() const { return m_isOthers; }
    // Tells the user so, and how he becomes the owner of what is his.
    ZString DescribeOwner() const;
    // The version that the addon has here: 0 when the list or all files are missing.
    int32_t GetInstalledVersion() const;
    // Tells of the user's link on the way to the addon's files that leads nowhere; empty when there is none.
    ZString GetLinkProblem() const;
    // Whether the addon has put a file there, or was about to.
    bool HasBrought(const ZString& path) const;
    // In place of all marks that the file has.
    void SetMark(const ZString& path, const ZFileMark& mark);

    // --- What the list's file holds. Paths are seen from the folder. ---

    // The addon's name.
    ZString name;
    // Of the newest of the addon's files of which nothing is missing here.
    int32_t version = 0;
    // The former list was lost. What equals the addon's files is taken for them then, not for the user's.
    bool isRebuilt = false;
    // Those that the addon brings for themselves, not for a file.
    std::set<ZString> folders;
    // One that is being replaced has several marks. An unknown mark means that the addon does without its own file,
    // since the user's was there.
    std::multimap<ZString, ZFileMark> files;

private:
    void Load(const ZXmlItem& tree);
    ZXmlItem ReadTree() const;
    void RefuseLink() const;

    ZString m_folder;
    ZString m_path;
    ZString m_problem;
    bool m_isOthers = false;
};

enum class ZFileOwner {
    // There is no file.
    Nobody,
    // The file is what an addon has put there.
    Addon,
    // It is another user's, and an addon that he has installed needs it, or only he may replace it.
    OtherUser,
    // All else, and what lies behind a link that isn't followed (LeadsOut).
    User,
};

struct ZFoundFile {
    ZFileOwner owner;
    // Of an addon's file.
    ZFileMark mark = {};
};

// A folder with the lists of all addons that are there. Together they tell whose its files are. Paths are seen from the
// folder. While this lives, the folder is a platform::ConfinedFolder.
class ZAddonFolder {
public:
    explicit ZAddonFolder(const ZString& path);
    ZAddonFolder(const ZAddonFolder&) = delete;
    ZAddonFolder& operator=(const ZAddonFolder&) = delete;

    const ZString& GetPath() const { return m_path; }
    // The list of the addon with that first file, which may be new.
    ZAddonList& GetList(const ZString& file);
    ZString Locate(const ZString& path) const;

    // This and the next one go by the lists as they were read.
    ZFoundFile Identify(const ZString& path) const;
    // Whether another addon than that of the list has the file, too.
    bool IsShared(const ZString& path, const ZAddonList& list) const;
    // Those others will know the file by the mark, once SaveShared has saved their lists.
    void Share(const ZString& path, const ZFileMark& mark, const ZAddonList& list);
    void SaveShared() const;

    // Whether a link at the path leads out of the folder, or one on the way there that others may have made: the place
    // behind it is the user's. His own links to folders are followed, and this throws when one leads nowhere.
    bool LeadsOut(const ZString& path) const;
    // That link.
    ZString FindLink(ZString path) const;

private:
    struct Entry {
        ZAddonList* list;
        ZFileMark mark;
    };
    using Entries = std::multimap<ZString, Entry, ZNameLess>;
    std::vector<const Entries::value_type*> Find(const ZString& path) const;

    const ZString m_path;
    const platform::ConfinedFolder m_confined;
    std::deque<ZAddonList> m_lists;
    // Of all lists.
    Entries m_entries;
    std::set<const ZAddonList*> m_changed;
};

// The path of a "dir" or "file" item in a list or an addon's package. Packages that were made on another system have
// backslashes. Throws when the path leads out of its folder.
ZString GetAddonPath(const ZXmlItem& item);

// Whether the path, seen from an addon's folder, is among the lists.
bool IsAmongAddonLists(const ZString& path);
// Whether the folder has a list of the addon with that first file, in whatever state.
bool HasAddonList(const ZString& folder, const ZString& file);
// The names of the first files of all addons that have a list in the folder.
ZStringArray FindAddonLists(const ZString& folder);
