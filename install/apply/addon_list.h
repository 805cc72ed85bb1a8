#pragma once
#include "foundation/text/name_map.h"
#include "install/apply/file_mark.h"
#include "platform/file.h"
#include <deque>
#include <map>
#include <set>

class ZMemoryStream;

// What an addon has put into a folder: "InstalledAddons/FILE.xml" there, where FILE is the name of the addon's first
// file. So the list moves, is copied and is away together with the files.
//
// The folder may come from anywhere. Entries that lead out of it are left out, and nothing is written by way of a link
// that does.
class ZAddonList {
public:
    ZAddonList(const ZString& folder, const ZString& file);
    // Both throw when the list can't be changed. What can't even be read is never replaced, nor is another user's.
    void Save() const;
    void Delete() const;

    // Empty when there is none. One that is damaged has what can be read, and the problem.
    bool Exists() const { return m_exists; }
    const ZString& GetPath() const { return m_path; }
    const ZString& GetProblem() const { return m_problem; }
    // Another user has installed the addon here, so it serves both. What he has begun and not finished doesn't count:
    // its list is as one that was lost, and whoever can, installs the addon.
    bool BelongsToOthers() const { return m_isOthers; }

    // Whether the addon has a file of that path, or does without it since another one was there. Also true while
    // another user is installing it.
    bool Brings(const ZString& path) const;
    // Whether any of the files is there; also true for a list without files, as of an addon that brings only presets.
    bool HasFiles() const;
    // The version that the addon has here: 0 when the list or all files are missing.
    int32_t GetInstalledVersion() const { return m_problem.IsEmpty() && HasFiles() ? version : 0; }

    // The addon's name.
    ZString name;
    // Of the newest of the addon's files of which nothing is missing here.
    int32_t version = 0;
    // The former list was lost. What equals the addon's files is taken for them then, not for the user's.
    bool isRebuilt = false;
    std::set<ZString> folders;
    // By their paths. One that is being replaced has several marks, and an unknown one means that the user's own was in
    // the way.
    std::multimap<ZString, ZFileMark> files;

private:
    void ReadText(ZMemoryStream& text);

    ZString m_folder;
    ZString m_path;
    bool m_exists = false;
    bool m_isOthers = false;
    // Of an addon that another user has begun.
    std::set<ZString> m_begunFiles;
    ZString m_problem;
};

// A folder with the lists of all addons that are there. Together they tell what addons have put there; any other file
// belongs to the user. Paths are seen from the folder.
class ZAddonFolder {
public:
    explicit ZAddonFolder(const ZString& path);
    // The marks are found in the lists.
    ZAddonFolder(const ZAddonFolder&) = delete;
    ZAddonFolder& operator=(const ZAddonFolder&) = delete;

    // The list of the addon with that first file, which may be new.
    ZAddonList& GetList(const ZString& file);
    ZString Locate(const ZString& path) const;
    // The mark of a file that is still what an addon has put there, after ZFileMark::Recognize. Null for the user's, as
    // is whatever lies behind a link that leads out of the folder. Another user's list speaks only of files that aren't
    // this user's, and their marks are unknown: nothing is replaced or deleted by them.
    const ZFileMark* Recognize(const ZString& path);
    // Adds what the file may be by the marks of this user's lists, after Recognize.
    void AddKnown(const ZString& path, platform::KnownFiles& known) const;
    bool LeadsOut(const ZString& path);
    // The link by which the path does so.
    ZString FindLink(ZString path);
    // What this user's removals have left, since only another user's addon needed it. Recognize still knows it, and his
    // next removal takes what nobody needs any more. It has a list of its own: if the removed addon's stayed, others
    // could not always install that.
    const std::multimap<ZString, ZFileMark>& GetLeftFiles() const { return m_leftFiles.files; }
    // Whether another addon than that of the list has the file, too. Its list then gets the mark, by which it goes on
    // knowing the file. Another user's can't: there the left files get it. Also asks the lists that are new since then:
    // others may install addons during a removal.
    bool LeaveToOthers(const ZString& path, const ZFileMark& mark, const ZAddonList& list);
    // Saves what LeaveToOthers has changed. The left files are those that it has left by now.
    void SaveOthers();

private:
    struct File {
        ZAddonList* list;
        ZFileMark* mark;
    };
    std::vector<File> Find(const ZString& path) const;
    void ReadNewLists();

    const ZString m_path;
    std::deque<ZAddonList> m_lists;
    ZAddonList& m_leftFiles;
    std::multimap<ZString, ZFileMark> m_newLeftFiles;
    std::multimap<ZString, File, ZNameLess> m_files;
    // The folders that were looked at.
    std::map<ZString, bool> m_leadsOut;
    std::set<ZAddonList*> m_changed;
};

// Whether the path, seen from an addon's folder, is among the lists.
bool IsAmongAddonLists(const ZString& path);
// The names of the first files of all addons that have a list in the folder.
ZStringArray FindAddonLists(const ZString& folder);
