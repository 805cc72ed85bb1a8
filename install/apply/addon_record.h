#pragma once
#include "foundation/text/name_map.h"
#include "install/apply/file_mark.h"
#include "install/apply/recorded_folder.h"
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

class ZXmlItem;

// The folder with the record of each installed addon.
ZString GetInstallLogPath();

// The identity of the drive with the folder; empty when the system doesn't know it.
ZString FindDrive(const ZString& folder);

struct ZAddonTarget {
    // The user's folder for samples. When it is empty the user is asked for one, which is passed to saveSampleRoot.
    ZString sampleRoot;
    std::function<void(const ZString& folder)> saveSampleRoot;
    // Tests play drives.
    std::function<ZString(const ZString& folder)> findDrive = FindDrive;
};

struct ZAddonEntry {
    // Found and Kept are the user's: a file of the same content that was there before the addon, and one of another
    // content, with which the addon does without its own.
    enum class Kind { File, Found, Kept, Folder };
    Kind kind = Kind::File;
    // Seen from the folder that has it.
    ZString path;
    // A file's. Of Kept, that of the addon's own file, which isn't there.
    ZFileMark mark = {};
    // Another addon's sound that stands in the place of the addon's own. It serves both, and stays until both are
    // removed.
    bool isBorrowed = false;
    // What the record's own installation wrote, when a later one has replaced it. A copy on another drive may still
    // have it.
    ZFileMark replaced = {};
};

// What a record lists for one folder. While an update replaces a file, there may be several entries for it.
struct ZAddonFolder {
    // Here also means that the user has deleted them. Away: their drive is, or nobody knows the folder any more.
    // Exchanged: another drive is mounted in the place of theirs. Replaced: their drive isn't there, but the present
    // folder has most of them.
    enum class Whereabouts { Here, Away, Exchanged, Replaced };

    ZString Locate(const ZAddonEntry& entry) const;
    // The user has chosen another folder since.
    bool HasOtherPresent() const;
    bool HasFiles() const;

    // What goes there: "Samples", "Thrumwell" for drums, "Devices", or the name of the product whose devices they are.
    ZString kind;
    std::optional<ZRecordedFolder> place;
    // The drive that the place was on, by its identity. Empty: unknown, or the drive of the home folder.
    ZString drive = {};
    // The user has copied all of them to that drive, from the one that had the place before.
    bool isCopy = false;
    // Files of those names were found there after the user had chosen the folder, and some may be older.
    bool isMoved = false;
    // Where such files go now, if that is known.
    std::optional<ZRecordedFolder> present = {};
    Whereabouts whereabouts = Whereabouts::Away;
    std::vector<ZAddonEntry> entries = {};
};

// What one file of an addon has put on the disk. An addon has a record for each of its updates.
class ZAddonRecord {
public:
    // Follows files that the user has moved to the present folder. Of a damaged record the entries before the damage
    // are there, and still protect their files.
    ZAddonRecord(const ZString& recordPath, const ZAddonTarget& target);
    // Throws when the record is there but can't be opened.
    void Save() const;

    int32_t CountFiles() const;
    // Where files of the kind go now. Throws when nobody knows.
    ZRecordedFolder GetPresentFolder(const ZString& kind) const;
    // What tells the folder's drive from another one in its place, as ZAddonFolder keeps it.
    ZString GetDrive(const ZRecordedFolder& place) const;

    // Takes what an installation brings. What earlier ones have put elsewhere, or in addition, stays on record. Until
    // the new files are complete, so do the marks of those that they replace: each may still be there.
    void Add(const ZAddonFolder& installed, bool isComplete);

    ZString path;
    // Why the record can't be read as a whole, as when there is none.
    ZString problem;
    // The addon's name.
    ZString name;
    // The instrument that the addon is for; empty for a pack of drums.
    ZString product;
    // One for each kind, place and drive.
    std::deque<ZAddonFolder> folders;
    // The record knows more than its file.
    bool isChanged = false;

private:
    void ReadFolder(const ZXmlItem& list);
    ZAddonFolder& GetFolder(const ZString& kind, const std::optional<ZRecordedFolder>& place, const ZString& drive);
    ZAddonFolder::Whereabouts FindWhereabouts(const ZAddonFolder& folder) const;
    bool HasMovedWithDrive(const ZAddonFolder& folder) const;
    void FindDrives();
    void FollowMovedFiles();
    bool IsReplaced(const ZAddonFolder& folder) const;

    ZAddonTarget m_target;
};

// What addons have put into a folder, by all records but those. Any other file belongs to the user.
class ZAddonFiles {
public:
    ZAddonFiles(const ZString& folder, const ZAddonTarget& target, const ZStringArray& exceptRecords = {});
    // The maps lead into the records.
    ZAddonFiles(const ZAddonFiles&) = delete;
    ZAddonFiles& operator=(const ZAddonFiles&) = delete;

    // The drive of the folder is away.
    bool IsAway() const { return m_isAway; }
    // Those that are there, or may be on a drive that isn't, as seen from the folder.
    std::set<ZString> List() const;
    // Whether most of what these records list for that kind of files is missing where such files go now, or whether the
    // last of them went to another place, and something of theirs is missing here or is an earlier version. Of
    // instruments the first one counts only when most of the sounds are missing, too: the user may have deleted what he
    // has no use for.
    bool LacksNeeded(const ZString& kind, const ZStringArray& records) const;
    bool Contains(const ZString& path) const;
    // The mark of a file that is still what an addon has put there; null for the user's.
    const ZFileMark* FindInstalled(const ZString& path) const;
    // Whether the user has copied the file from another folder, where it is on record as that addon's alone. What other
    // addons need here, too, must not go with this one: their records don't know the copy.
    bool IsCopyOf(const ZString& addon, const ZString& path) const;
    // Another addon than the record's that has put the file there; empty when there is none.
    ZString FindOtherAddon(const ZString& path, const ZAddonRecord& record) const;

    // The file has been replaced for another addon. Those that have it, too, would take it for the user's.
    void UpdateMark(const ZString& path, const ZFileMark& mark);
    // Saves what has changed.
    void Save(const ZString& exceptRecord = {}) const;

private:
    struct File {
        ZAddonEntry& entry;
        ZAddonRecord& record;
        // Another drive is mounted in the place of its own. There, only a copy counts.
        bool isOnOtherDrive = false;
        // So may what an earlier program has recorded, when the mounted one lacks most of it.
        bool mayBeOnOtherDrive = false;
    };
    using FileMap = std::multimap<ZString, File, ZNameLess>;

    // Those of other drives, too.
    std::vector<const File*> Find(const ZString& path) const;

    const ZString m_folder;
    std::deque<ZAddonRecord> m_records;
    FileMap m_files;
    // The files of other folders, by the paths that copies of them would have in this one.
    FileMap m_elsewhere;
    bool m_isAway = false;
};

// Puts on record what the user has moved to the folder: once another one is chosen, nobody would find it. Gives all
// files of addons there, as ZAddonFiles::List does.
std::set<ZString> RecordAddonFiles(const ZString& folder, const ZAddonTarget& target);

// Entries by their paths. While an update replaces a file, there may be several for it.
using ZAddonEntries = std::multimap<ZString, const ZAddonEntry*>;
// Whether most of the files are missing: somebody has deleted them, or another drive is mounted in the place of theirs.
bool AreMostMissing(const ZAddonEntries& entries);

// What the beginning of a record tells.
struct ZAddonSummary {
    // The record's.
    ZString path;
    // The addon's name.
    ZString name;
    // How much of the progress bar the removal takes, compared with that of other records.
    int32_t weight;
};
// Has damaged records, too: their removal fails and says why.
std::vector<ZAddonSummary> FindAddonRecords();
