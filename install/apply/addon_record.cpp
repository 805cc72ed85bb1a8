#include "install/apply/addon_record.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/stream/memory_stream.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "install/apply/shared_folders.h"
#include "platform/file.h"
#include "runtime/folders.h"
#include <algorithm>
#include <span>

using EntryKind = ZAddonEntry::Kind;
using Whereabouts = ZAddonFolder::Whereabouts;

// The names of the entries in the file, by their kinds.
static constexpr const char* EntryNames[] = {"file", "found", "kept", "dir"};
static constexpr const char* Borrowed = "borrowed";
static constexpr const char* Drive = "drive";
static constexpr const char* Copy = "copy";
static constexpr const char* Moved = "moved";
static constexpr const char* Replaced = "replaced";

ZString GetInstallLogPath()
{
    return GetDataPath_User("InstalledProducts");
}

static ZString GetAddonName(const ZXmlItem& record, const ZString& recordPath)
{
    const ZString name = record.GetAttributeText("name");
    return name.IsEmpty() ? GetFileTitle(recordPath) : name;
}

// The folder in which an instrument looks for its content. The product is what a package calls itself.
static ZString GetProductDevicesPath(const ZString& product)
{
    ZString name = product + "Devices";
    if (EqualNoCaseFolded(product, u"ZTonewright"))
        name = "ZTonewrightInstruments";
    else if (EqualNoCaseFolded(product, u"ZXXX"))
        name = "Corvinta ZXXX/ActivePresets";
    return JoinUntrustedPath(GetSystemPath(ZFolder::UserData), name);
}

static bool IsFile(const ZAddonEntry& entry)
{
    return entry.kind == EntryKind::File;
}

static bool IsFolder(const ZAddonEntry& entry)
{
    return entry.kind == EntryKind::Folder;
}

// An installation that failed or was killed may never have written it.
static bool IsUnfinished(const ZAddonEntry& entry)
{
    return IsFile(entry) && entry.mark.time && entry.mark.digest.IsEmpty();
}

static bool IsFor(const ZAddonFolder& folder, const ZString& kind, const ZString& path)
{
    return folder.kind == kind && folder.place && folder.place->GetPath() == path;
}

// There is one for each kind and place, and for each drive that had the place. Gives that of the mounted one.
template <class Folders> static auto FindMounted(Folders& folders, const ZString& kind, const ZString& path)
{
    const auto folder = std::ranges::find_if(
        folders, [&](const ZAddonFolder& f) { return f.whereabouts == Whereabouts::Here && IsFor(f, kind, path); });
    return folder == folders.end() ? nullptr : &*folder;
}

ZString FindDrive(const ZString& folder)
{
    return ZString::FromUtf8(platform::GetDriveId(ToSystemPath(folder)));
}

ZString ZAddonFolder::Locate(const ZAddonEntry& entry) const
{
    return JoinUntrustedPath(place->GetPath(), entry.path);
}

bool ZAddonFolder::HasOtherPresent() const
{
    return place && present && place->GetPath() != present->GetPath()
        && !ZFile::IsSame(place->GetPath(), present->GetPath());
}

bool ZAddonFolder::HasFiles() const
{
    return std::ranges::any_of(entries, IsFile);
}

// --- Loading ---

ZAddonRecord::ZAddonRecord(const ZString& recordPath, const ZAddonTarget& target)
    : path(recordPath)
    , m_target(target)
{
    ZXmlItem tree;
    try {
        tree = LoadCheckedFromFile(path);
    } catch (const ZException& exception) {
        problem = exception.GetMessage();
        Attempt("Read damaged record", [&] { tree.LoadFromFile(path); });
    }
    name = GetAddonName(tree, path);
    product = tree.GetAttributeText("PluginID");
    platform::FileStatus status;
    platform::GetStatus(ToSystemPath(path), status);
    for (const ZXmlItem& list : tree)
        ReadFolder(list);
    FindDrives();
    FollowMovedFiles();
    for (ZAddonFolder& folder : folders) {
        if (folder.whereabouts != Whereabouts::Here && IsReplaced(folder))
            folder.whereabouts = Whereabouts::Replaced;
        // The oldest records lack the sizes, too, by which copies are known.
        for (ZAddonEntry& entry : folder.entries)
            if (IsFile(entry) && !entry.mark.IsKnown() && folder.whereabouts == Whereabouts::Here
                && entry.mark.MatchesStatus(folder.Locate(entry)))
                entry.mark.size = ZFile::GetSize(folder.Locate(entry));
    }
}

// As seen from its mount point, which is "/". Empty for a link that leads there.
static ZString GetPathOnDrive(const ZRecordedFolder& folder)
{
    const ZString path = folder.GetPath() + u'/';
    const ZString& mountPoint = folder.GetMountPoint();
    return path.StartsWith(mountPoint + u'/') ? path.Mid(mountPoint.Length()) : ZString();
}

// Whether the drive is mounted at another place by now.
bool ZAddonRecord::HasMovedWithDrive(const ZAddonFolder& folder) const
{
    if (folder.whereabouts == Whereabouts::Here || folder.drive.IsEmpty() || !folder.place || !folder.present)
        return false;
    const ZString pathOnDrive = GetPathOnDrive(*folder.present);
    return !pathOnDrive.IsEmpty() && pathOnDrive == GetPathOnDrive(*folder.place)
        && GetDrive(*folder.present) == folder.drive;
}

void ZAddonRecord::ReadFolder(const ZXmlItem& list)
{
    std::optional<ZRecordedFolder> place;
    Attempt("Find folder", [&] {
        // Older records don't name it: the present one is the best guess.
        place = list.HasAttribute("folder") ? ZRecordedFolder(list, "folder") : GetPresentFolder(list.GetName());
    });
    const ZString drive = list.GetAttributeText(Drive);
    ZAddonFolder& former = GetFolder(list.GetName(), place, drive);
    const bool hasMoved = HasMovedWithDrive(former);
    ZAddonFolder& folder = hasMoved ? GetFolder(list.GetName(), former.present, drive) : former;
    isChanged |= hasMoved;
    folder.isCopy = list.HasAttribute(Copy);
    folder.isMoved = list.HasAttribute(Moved);
    for (const ZXmlItem& item : list) {
        const auto name = std::ranges::find_if(
            EntryNames, [&](const char* name) { return EqualNoCaseFolded(item.GetName(), ZString(name)); });
        // Items of older records have the path as the value. Anybody may have changed it: what leads out of the folder
        // is left alone.
        const ZString path = item.GetAttributeText("path", item.GetValue().ToText());
        if (name == std::end(EntryNames) || !Attempt("Read path", [&] { JoinUntrustedPath("/", path); }))
            continue;
        ZAddonEntry& entry = folder.entries.emplace_back(ZAddonEntry{
            .kind = ZAddonEntry::Kind(name - EntryNames),
            .path = path,
            .mark = ZFileMark::Load(item),
            .isBorrowed = item.HasAttribute(Borrowed),
        });
        if (const ZXmlItem* replaced = item.FindSubItem(Replaced))
            entry.replaced = ZFileMark::Load(*replaced);
    }
}

ZRecordedFolder ZAddonRecord::GetPresentFolder(const ZString& kind) const
{
    const auto isNamed = [&](std::u16string_view name) { return EqualNoCaseFolded(kind, name); };
    const ZString path = isNamed(u"Samples") ? m_target.sampleRoot
        : isNamed(u"Thrumwell")              ? GetThrumwellFactoryPath()
        : isNamed(u"Devices") ? GetProductDevicesPath(product.IsEmpty() ? ZString("ZTonewright") : product)
                              : GetProductDevicesPath(kind);
    return FindSharedFolder(path);
}

ZString ZAddonRecord::GetDrive(const ZRecordedFolder& place) const
{
    return place.IsOnHomeDrive() ? ZString() : m_target.findDrive(place.GetPath());
}

Whereabouts ZAddonRecord::FindWhereabouts(const ZAddonFolder& folder) const
{
    if (!folder.place || !folder.place->GetProblem().IsEmpty())
        return Whereabouts::Away;
    const ZString mounted
        = folder.drive.IsEmpty() ? GetDrive(*folder.place) : m_target.findDrive(folder.place->GetPath());
    return mounted.IsEmpty() || mounted == folder.drive ? Whereabouts::Here : Whereabouts::Exchanged;
}

// Whether the mounted drive is the folder's, or a copy of it, by the files that are there.
static bool HasFilesOf(const ZAddonFolder& folder)
{
    const auto isThere = [&](const ZAddonEntry& entry) { return IsFile(entry) && !IsGone(folder.Locate(entry)); };
    const auto isMost = [&](int64_t count) { return count > std::ranges::count_if(folder.entries, IsFile) / 2; };
    // Earlier programs didn't name the drive. One file of the recorded time is enough.
    if (folder.drive.IsEmpty())
        return isMost(std::ranges::count_if(folder.entries, isThere))
            || std::ranges::any_of(folder.entries, [&](const ZAddonEntry& entry) {
                   return isThere(entry) && entry.mark.size && entry.mark.MatchesStatus(folder.Locate(entry));
               });
    // One of another size is another version.
    const auto hasSize = [&](const ZAddonEntry& entry) {
        return isThere(entry) && (!entry.mark.IsKnown() || ZFile::GetSize(folder.Locate(entry)) == entry.mark.size);
    };
    return isMost(std::ranges::count_if(folder.entries, hasSize))
        && std::ranges::any_of(folder.entries,
            [&](const ZAddonEntry& entry) { return isThere(entry) && entry.mark.Matches(folder.Locate(entry)); });
}

// Who replaces a drive goes on with copies in the same place, and earlier programs didn't name the drive. So a list
// that isn't for the mounted one may be, unless that has its own.
void ZAddonRecord::FindDrives()
{
    for (size_t i = 0; i < folders.size(); ++i) {
        ZAddonFolder& folder = folders[i];
        if (folder.whereabouts != Whereabouts::Exchanged || FindMounted(folders, folder.kind, folder.place->GetPath()))
            continue;
        const bool isKnown = !folder.drive.IsEmpty();
        // What an earlier program has listed may be on another drive, unless all of it is here as it was. The oldest
        // marks don't tell.
        folder.isMoved |= !isKnown && std::ranges::any_of(folder.entries, [&](const ZAddonEntry& entry) {
            return IsFile(entry) && !entry.mark.digest.IsEmpty() && !entry.mark.MatchesStatus(folder.Locate(entry));
        });
        ZAddonFolder mounted = folder;
        // It may have missed updates.
        for (ZAddonEntry& entry : mounted.entries)
            if (entry.replaced.IsKnown() && entry.replaced.Matches(mounted.Locate(entry)))
                entry.mark = entry.replaced;
        if (!folder.HasOtherPresent() && HasFilesOf(mounted)) {
            mounted.drive = GetDrive(*folder.place);
            mounted.isCopy = isKnown;
            mounted.whereabouts = Whereabouts::Here;
            (isKnown ? folders.emplace_back() : folder) = std::move(mounted);
            isChanged = true;
        } else if (!isKnown)
            folder.whereabouts = Whereabouts::Here;
    }
}

ZAddonFolder& ZAddonRecord::GetFolder(
    const ZString& kind, const std::optional<ZRecordedFolder>& place, const ZString& drive)
{
    for (ZAddonFolder& folder : folders)
        if (place && IsFor(folder, kind, place->GetPath()) && folder.drive == drive)
            return folder;
    ZAddonFolder& folder = folders.emplace_back(ZAddonFolder{kind, place, drive});
    folder.whereabouts = FindWhereabouts(folder);
    Attempt("Find folder", [&] { folder.present = GetPresentFolder(kind); });
    return folder;
}

// Who chooses another folder often moves his sounds there, and they then move on record, too.
void ZAddonRecord::FollowMovedFiles()
{
    // What a former drive had may have moved with the present one.
    std::ranges::stable_partition(
        folders, [](const ZAddonFolder& folder) { return folder.whereabouts == Whereabouts::Here; });
    for (size_t i = 0; i < folders.size(); ++i) {
        ZAddonFolder& former = folders[i];
        if (!former.HasOtherPresent() || !former.present->GetProblem().IsEmpty())
            continue;
        // Another drive may be mounted in the place of the one that still has them. What has been installed anew since
        // then has not moved.
        const bool mayBeExchanged = former.whereabouts != Whereabouts::Away && !former.place->IsOnHomeDrive();
        ZAddonFolder* listed = FindMounted(folders, former.kind, former.present->GetPath());
        std::set<ZString> installedAnew;
        if (listed && mayBeExchanged)
            for (const ZAddonEntry& entry : listed->entries)
                if (IsFile(entry) && !entry.mark.digest.IsEmpty())
                    installedAnew.insert(entry.path);
        const auto moved = std::ranges::stable_partition(former.entries, [&](const ZAddonEntry& entry) {
            return !IsFile(entry) || installedAnew.contains(entry.path)
                || (former.whereabouts != Whereabouts::Exchanged && !IsGone(former.Locate(entry)));
        });
        const auto locateNow
            = [&](const ZAddonEntry& entry) { return JoinUntrustedPath(former.present->GetPath(), entry.path); };
        const auto isThere = [&](const ZAddonEntry& entry) { return !IsGone(locateNow(entry)); };
        const auto count = std::ranges::count_if(moved, isThere);
        if (!count)
            continue;
        // Some may have come with another addon, or be those that an update has replaced.
        const auto isSame = [&](const ZAddonEntry& entry) {
            return isThere(entry) && (!entry.mark.time || entry.mark.Matches(locateNow(entry)));
        };
        if (mayBeExchanged && (count <= std::ranges::ssize(moved) / 2 || std::ranges::none_of(moved, isSame)))
            continue;
        ZAddonFolder& now = listed ? *listed : GetFolder(former.kind, former.present, GetDrive(*former.present));
        if (!listed) {
            now.isCopy = former.isCopy;
            // Earlier programs' marks don't tell an update.
            now.isMoved = !moved.front().mark.digest.IsEmpty()
                && !std::ranges::all_of(
                    moved, [&](const ZAddonEntry& entry) { return entry.mark.MatchesStatus(locateNow(entry)); });
        }
        const size_t countBefore = now.entries.size();
        if (former.whereabouts != Whereabouts::Here) {
            // What is on a drive that is away stays on record, and may have been copied, at several times.
            std::set<ZString> known;
            for (const ZAddonEntry& entry : now.entries)
                known.insert(entry.path);
            std::ranges::copy_if(moved, std::back_inserter(now.entries),
                [&](const ZAddonEntry& entry) { return !known.contains(entry.path) && isThere(entry); });
        } else {
            now.entries.insert(now.entries.end(), moved.begin(), moved.end());
            former.entries.erase(moved.begin(), moved.end());
            // Nobody needs the former drive any more once it has none of them.
            if (std::ranges::none_of(former.entries, IsFile))
                former.entries.clear();
        }
        isChanged |= now.entries.size() > countBefore;
    }
    std::erase_if(folders, [](const ZAddonFolder& folder) { return folder.entries.empty(); });
}

// Whether most of the files are in the folder of now: their drive is mounted there, or a new one has taken its place.
bool ZAddonRecord::IsReplaced(const ZAddonFolder& folder) const
{
    const ZAddonFolder* now
        = folder.HasOtherPresent() ? FindMounted(folders, folder.kind, folder.present->GetPath()) : nullptr;
    if (!now)
        return false;
    // One alone may be a licence that other addons have brought there, too.
    const auto isThere = [&](const ZAddonEntry& entry) { return IsFile(entry) && !IsGone(now->Locate(entry)); };
    if (std::ranges::count_if(folder.entries, isThere) <= std::ranges::count_if(folder.entries, IsFile) / 2)
        return false;
    // An update may have replaced them since. Only what is on record for the folder of now knows that.
    return std::ranges::any_of(now->entries,
        [&](const ZAddonEntry& entry) { return IsFile(entry) && entry.mark.Matches(now->Locate(entry)); });
}

// --- Saving ---

void ZAddonRecord::Add(const ZAddonFolder& installed, bool isComplete)
{
    std::map<ZString, const ZAddonEntry*> brought;
    for (const ZAddonEntry& entry : installed.entries)
        brought[entry.path] = &entry;
    ZAddonFolder& folder = GetFolder(installed.kind, installed.place, installed.drive);
    folder.place = installed.place;
    folder.isCopy = folder.isMoved = false;
    std::erase_if(folder.entries, [&](const ZAddonEntry& former) {
        const auto successor = brought.find(former.path);
        if (successor == brought.end())
            return false;
        const ZAddonEntry& entry = *successor->second;
        // Of a file that the user has changed, the installed one stays on record.
        return (entry.kind != EntryKind::Kept || former.kind == EntryKind::Kept)
            && (isComplete || (entry.mark.size == former.mark.size && entry.mark.time == former.mark.time));
    });
    folder.entries.insert(folder.entries.end(), installed.entries.begin(), installed.entries.end());
}

int32_t ZAddonRecord::CountFiles() const
{
    int64_t count = 0;
    for (const ZAddonFolder& folder : folders)
        count += std::ranges::count_if(folder.entries, IsFile);
    return int32_t(count);
}

void ZAddonRecord::Save() const
{
    // One that is merely out of reach must not be replaced.
    if (!IsGone(path))
        ZFileStream(path).Close();
    ZXmlItem record("Installation");
    record.SetAttribute("name", name);
    record.SetAttribute("type", product.IsEmpty() ? ZString("Thrumwell") : product);
    if (!product.IsEmpty())
        record.SetAttribute("PluginID", product);
    record.SetAttribute("count", CountFiles());
    for (const ZAddonFolder& folder : folders) {
        if (folder.entries.empty())
            continue;
        ZXmlItem& list = record.AddSubItem(folder.kind);
        if (folder.place)
            folder.place->Store(list, "folder");
        if (!folder.drive.IsEmpty())
            list.SetAttribute(Drive, folder.drive);
        if (folder.isCopy)
            list.SetAttribute(Copy, 1);
        if (folder.isMoved)
            list.SetAttribute(Moved, 1);
        for (const ZAddonEntry& entry : folder.entries) {
            ZXmlItem& item = list.AddSubItem(EntryNames[int(entry.kind)]);
            item.SetAttribute("path", entry.path);
            if (entry.isBorrowed)
                item.SetAttribute(Borrowed, 1);
            entry.mark.Store(item);
            if (entry.replaced.IsKnown())
                entry.replaced.Store(item.AddSubItem(Replaced));
        }
    }
    SaveXmlToFile(record, path);
}

// --- All records ---

ZAddonFiles::ZAddonFiles(const ZString& folder, const ZAddonTarget& target, const ZStringArray& exceptRecords)
    : m_folder(folder)
{
    for (const ZString& path : ZFile::GetFileList(GetInstallLogPath(), {}, {})) {
        if (std::ranges::find(exceptRecords, path) != exceptRecords.end())
            continue;
        ZAddonRecord& record = m_records.emplace_back(path, target);
        for (ZAddonFolder& listed : record.folders) {
            if (!listed.place)
                continue;
            // The folder may be on record by another name, such as that of a link.
            const bool isSame = listed.place->GetPath() == folder || ZFile::IsSame(listed.place->GetPath(), folder);
            const bool isOnOtherDrive = listed.whereabouts == Whereabouts::Exchanged;
            const bool mayBeOnOtherDrive
                = isOnOtherDrive || (listed.drive.IsEmpty() && !record.GetDrive(*listed.place).IsEmpty());
            m_isAway |= isSame && listed.whereabouts != Whereabouts::Here && !isOnOtherDrive;
            for (ZAddonEntry& entry : listed.entries)
                if (IsFile(entry)) {
                    const ZString path = JoinUntrustedPath(folder, entry.path);
                    m_files.emplace(
                        isSame ? path : listed.Locate(entry), File{entry, record, isOnOtherDrive, mayBeOnOtherDrive});
                    if (!isSame)
                        m_elsewhere.emplace(path, File{entry, record});
                }
        }
    }
}

std::vector<const ZAddonFiles::File*> ZAddonFiles::Find(const ZString& path) const
{
    std::vector<const File*> found;
    // On some disks, names that differ only in case are one file.
    const auto [first, last] = m_files.equal_range(path);
    for (auto file = first; file != last; ++file)
        if (file->first == path || ZFile::IsSame(file->first, path))
            found.push_back(&file->second);
    return found;
}

bool ZAddonFiles::Contains(const ZString& path) const
{
    return std::ranges::any_of(Find(path), [](const File* file) { return !file->isOnOtherDrive; })
        || FindInstalled(path);
}

std::set<ZString> ZAddonFiles::List() const
{
    std::set<ZString> files;
    for (const auto& [path, file] : m_files)
        if (path.StartsWith(m_folder + u'/') && (m_isAway || file.isOnOtherDrive || !IsGone(path)))
            files.insert(path.Mid(m_folder.Length() + 1));
    return files;
}

namespace {

// What one of an addon's records lists for one kind of files.
struct Update {
    ZAddonEntries entries;
    // To the place that is used now.
    bool isInstalled = false;
    bool isUnfinished = false;
};

}

// What the record's own installation has brought.
static const ZFileMark& GetBrought(const ZAddonEntry& entry)
{
    return entry.replaced.IsKnown() ? entry.replaced : entry.mark;
}

static bool HasAny(std::span<const Update> updates, const ZString& path, const auto& condition)
{
    return std::ranges::any_of(updates, [&](const Update& update) {
        const auto [first, last] = update.entries.equal_range(path);
        return std::any_of(first, last, [&](const auto& item) { return condition(*item.second); });
    });
}

// Whether something is missing of the updates since the last one that was installed here, or is an earlier version.
// They went to another place, and the user may have copied all from there, or a part. His own files serve in place of
// any. The first of them isn't an update.
static bool LacksLast(std::span<const Update> updates, const auto& isOnRecord)
{
    bool isCopied = false;
    // What later ones have brought, too.
    std::set<ZString> later;
    for (size_t i = updates.size(); i-- > 1 && !updates[i].isInstalled;) {
        // What it has brought as it was before tells nothing.
        const auto isUnchanged = [&](const auto& item) {
            const auto& [path, entry] = item;
            auto earlier = updates.first(i);
            while (!earlier.empty() && !earlier.back().entries.contains(path))
                earlier = earlier.first(earlier.size() - 1);
            const ZString& digest = GetBrought(*entry).digest;
            const auto isSame = [&](const ZAddonEntry& former) { return GetBrought(former).digest == digest; };
            return !digest.IsEmpty() && !earlier.empty() && HasAny(earlier.last(1), path, isSame);
        };
        ZAddonEntries brought = updates[i].entries;
        std::erase_if(brought, isUnchanged);
        const auto isThere = [](const ZString& path, const ZAddonEntry& entry) {
            return !IsGone(path) && (entry.mark.Matches(path) || entry.replaced.Matches(path));
        };
        const auto isOutdated = [&](const ZString& path, const ZAddonEntry& entry) {
            const auto isFormer = [&](const ZAddonEntry& former) { return GetBrought(former).Matches(path); };
            return HasAny(updates.first(i), path, isFormer) && !isThere(path, entry);
        };
        // One new file tells it: he may have deleted others.
        isCopied |= !updates[i].isUnfinished
            && std::ranges::any_of(brought, [&](const auto& item) { return isThere(item.first, *item.second); });
        for (const auto& [path, entry] : brought)
            // What was kept may be the very file that is here, unless that is on record as the addon's.
            if (!later.contains(path) && (entry->kind != EntryKind::Kept || isOnRecord(path))
                && (IsGone(path) ? !isCopied : isOutdated(path, *entry)))
                return true;
        for (const auto& [path, entry] : brought)
            later.insert(path);
    }
    return false;
}

bool ZAddonFiles::LacksNeeded(const ZString& kind, const ZStringArray& records) const
{
    std::vector<Update> updates;
    ZAddonEntries ofKind, all;
    for (const ZString& recordPath : records) {
        const auto record = std::ranges::find(m_records, recordPath, &ZAddonRecord::path);
        if (record == m_records.end())
            continue;
        Update& update = updates.emplace_back();
        for (const ZAddonFolder& folder : record->folders) {
            if (!folder.present)
                continue;
            const bool isOfKind = folder.kind == kind;
            if (isOfKind && folder.whereabouts != Whereabouts::Exchanged && !folder.HasOtherPresent()) {
                const bool isUnfinished = std::ranges::any_of(folder.entries, IsUnfinished);
                update.isUnfinished |= isUnfinished;
                update.isInstalled |= !isUnfinished && !folder.isCopy && !folder.isMoved
                    && !std::ranges::all_of(folder.entries, IsFolder);
            }
            for (const ZAddonEntry& entry : folder.entries) {
                const ZString path = JoinUntrustedPath(folder.present->GetPath(), entry.path);
                all.emplace(path, &entry);
                if (!isOfKind)
                    continue;
                ofKind.emplace(path, &entry);
                // Folders have no mark, nor has what earlier programs found. The user's own that is gone from its
                // place, too, has been deleted.
                if (IsFile(entry)
                    || (entry.mark.IsKnown()
                        && (folder.whereabouts != Whereabouts::Here || !IsGone(folder.Locate(entry)))))
                    update.entries.emplace(path, &entry);
            }
        }
    }
    // Instruments have one place, and their presets are merged.
    const bool areSounds = kind == "Samples" || kind == "Thrumwell";
    const auto isOnRecord = [&](const ZString& path) { return FindInstalled(path) != nullptr; };
    return areSounds ? AreMostMissing(ofKind) || LacksLast(updates, isOnRecord)
                     : AreMostMissing(ofKind) && AreMostMissing(all);
}

const ZFileMark* ZAddonFiles::FindInstalled(const ZString& path) const
{
    const std::vector<const File*> files = Find(path);
    // Another drive's list may have the same file with another time, and by that one it would be read.
    for (const auto matches : {&ZFileMark::MatchesStatus, &ZFileMark::Matches})
        for (const File* file : files)
            if ((file->entry.mark.*matches)(path))
                return &file->entry.mark;
    return nullptr;
}

bool ZAddonFiles::IsCopyOf(const ZString& addon, const ZString& path) const
{
    bool isCopy = false;
    const auto [first, last] = m_elsewhere.equal_range(path);
    for (auto file = first; file != last; ++file) {
        const ZAddonEntry& entry = file->second.entry;
        // Without a size, it may be any file of that name.
        if (!entry.mark.IsKnown() || (!entry.mark.Matches(path) && !entry.replaced.Matches(path)))
            continue;
        if (!EqualNoCaseFolded(file->second.record.name, addon))
            return false;
        isCopy |= !entry.isBorrowed;
    }
    return isCopy;
}

ZString ZAddonFiles::FindOtherAddon(const ZString& path, const ZAddonRecord& record) const
{
    for (const File* file : Find(path))
        if (!file->entry.isBorrowed && file->record.path != record.path
            && !EqualNoCaseFolded(file->record.name, record.name)
            && (!file->isOnOtherDrive || file->entry.mark.Matches(path)))
            return file->record.name;
    return {};
}

void ZAddonFiles::UpdateMark(const ZString& path, const ZFileMark& mark)
{
    for (const File* file : Find(path)) {
        if (file->mayBeOnOtherDrive)
            continue;
        if (!file->entry.replaced.IsKnown() && file->entry.mark.digest != mark.digest)
            file->entry.replaced = file->entry.mark;
        file->entry.mark = mark;
        file->record.isChanged = true;
    }
}

void ZAddonFiles::Save(const ZString& exceptRecord) const
{
    for (const ZAddonRecord& record : m_records)
        // A damaged one must not pass for a whole one.
        if (record.isChanged && record.problem.IsEmpty() && record.path != exceptRecord)
            Attempt("Save installation log", [&] { record.Save(); });
}

std::set<ZString> RecordAddonFiles(const ZString& folder, const ZAddonTarget& target)
{
    const ZAddonFiles files(folder, target);
    files.Save();
    return files.List();
}

bool AreMostMissing(const ZAddonEntries& entries)
{
    std::set<ZString> present, missing, unfinished;
    for (const auto& [path, entry] : entries) {
        if (entry->kind != EntryKind::File && entry->kind != EntryKind::Found)
            continue;
        if (!IsGone(path))
            present.insert(path);
        else if (IsUnfinished(*entry))
            unfinished.insert(path);
        else
            missing.insert(path);
    }
    return missing.size() > present.size() || (present.empty() && !unfinished.empty());
}

std::vector<ZAddonSummary> FindAddonRecords()
{
    std::vector<ZAddonSummary> records;
    for (const ZString& path : ZFile::GetFileList(GetInstallLogPath(), {}, {})) {
        // The root's attributes are enough, and a record may list ten thousand files.
        ZXmlItem record;
        Attempt("Read installation log", [&] {
            ZMemoryStream beginning;
            ZFileStream(path).CopyTo(beginning, 4096);
            beginning.Seek(0);
            record.Load(beginning);
        });
        records.push_back({path, GetAddonName(record, path), std::max(record.GetAttributeInt("count", 1000), 1)});
    }
    return records;
}
