#include "install/apply/addon_installer.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "data/stream/md5.h"
#include "data/stream/memory_stream.h"
#include "data/tree/tree_file.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "foundation/text/name_map.h"
#include "foundation/text/number.h"
#include "install/apply/file_mark.h"
#include "install/apply/file_status.h"
#include "install/apply/preset_file_merger.h"
#include "install/apply/recorded_folder.h"
#include "platform/file.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>
#include <deque>
#include <map>
#include <optional>
#include <set>

static constexpr const char* Sampler = "ZTonewright";

static bool IsDrumPack(const ZString& path)
{
    return HasExtension(path, u"thrumwellpack");
}

bool IsAddonFile(const ZString& path)
{
    return IsDrumPack(path) || HasExtension(path, u"zproduct");
}

// --- Folders ---

ZString GetInstallLogPath()
{
    return GetDataPath_User("InstalledProducts");
}

bool CheckSamplePaths(ZDialogs& dialogs)
{
    ZString drums, samples;
    try {
        drums = GetThrumwellFactoryPath();
        samples = GetSampleRoot();
    } catch (const ZException& exception) {
        dialogs.Error(EscapeXmlText(exception.GetMessage()));
        return false;
    }
    if (drums.IsEmpty())
        dialogs.Error("Please specify the Thrumwell factory path first. Even if you are not using Thrumwell, some of "
                      "our plugins still require its resources.");
    else if (samples.IsEmpty())
        dialogs.Error("Please specify the ZTonewright sample path first. Even if you are not using ZTonewright, some "
                      "of our plugins still require its resources.");
    else if (drums == samples || ZFile::IsSame(drums, samples))
        dialogs.Error("Please make sure the <cgreen>ZTonewright sample path</cgreen> and <cgreen>Thrumwell factory "
                      "path</cgreen> are different. Keeping them identical could make things very messy and chaotic.");
    else
        return true;
    return false;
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

static ZString EnsureSampleRoot(const ZAddonTarget& target, ZDialogs& dialogs)
{
    if (target.sampleRoot.StartsWith(u"/"))
        return target.sampleRoot;
    dialogs.InformWithClose(
        "<l1><cgreen>Sample root folder hasn't been selected yet, please do that now.</cgreen></l1><p><p>Sample root "
        "defines the main path for samples and sample banks. By placing all factory content in a single folder the "
        "plugin always knows where the data is, since these may be referenced from various places. It is recommended "
        "to use a high-speed SSD drive for this data for optimal performance.");
    const ZString folder = dialogs.PickFolder("Select sample root path", {});
    if (folder.IsEmpty())
        throw ZException("Sample root folder needs to be specified first.");
    if (target.saveSampleRoot)
        target.saveSampleRoot(folder);
    return folder;
}

// --- Records ---

// Marks the entry of another addon's sound that stands in the place of the addon's own. It serves both, and stays until
// both are removed.
static constexpr const char* Borrowed = "borrowed";

// There is a record for each of an addon's updates.
static ZString GetAddonName(const ZXmlItem& record, const ZString& recordPath)
{
    const ZString name = record.GetAttributeText("name");
    return name.IsEmpty() ? GetFileTitle(recordPath) : name;
}

// Items of older records have the path as the value.
static ZString GetListedPath(const ZXmlItem& item)
{
    return item.GetAttributeText("path", item.GetValue().ToText());
}

// Where files of the list's kind go now; may be empty.
static ZString GetPresentFolder(const ZXmlItem& record, const ZXmlItem& list, const ZAddonTarget& target)
{
    const auto isNamed = [&](std::u16string_view name) { return EqualNoCaseFolded(list.GetName(), name); };
    return isNamed(u"Samples")  ? target.sampleRoot
        : isNamed(u"Thrumwell") ? GetThrumwellFactoryPath()
        : isNamed(u"Devices")   ? GetProductDevicesPath(record.GetAttributeText("PluginID", Sampler))
                                : GetProductDevicesPath(list.GetName());
}

// The folder of a record's list. Older records don't name it: the present one is the best guess. Throws when there is
// none.
static ZRecordedFolder GetListFolder(const ZXmlItem& record, const ZXmlItem& list, const ZAddonTarget& target)
{
    if (list.HasAttribute("folder"))
        return ZRecordedFolder(list, "folder");
    const ZString folder = GetPresentFolder(record, list, target);
    if (!folder.StartsWith(u"/"))
        throw ZException("The folder of the files is not known any more.");
    return ZRecordedFolder(folder);
}

// What is on record for files of the list's kind in that folder.
static std::vector<const ZXmlItem*> FindItems(
    const ZXmlItem& record, const ZXmlItem& list, const ZString& folder, const ZAddonTarget& target)
{
    std::vector<const ZXmlItem*> items;
    for (const ZXmlItem& other : record)
        if (other.GetName() == list.GetName() && GetListFolder(record, other, target).GetPath() == folder)
            for (const ZXmlItem& item : other)
                items.push_back(&item);
    return items;
}

// Who chooses another folder often moves his sounds there, and they then move on record, too. The marks tell which of
// the files are the addon's. Gives whether there are any.
static bool FollowMovedFiles(ZXmlItem& record, const ZAddonTarget& target)
{
    std::vector<ZXmlItem> lists;
    const auto follow = [&](ZXmlItem& list) {
        const ZString present = GetPresentFolder(record, list, target);
        const ZRecordedFolder former = GetListFolder(record, list, target);
        if (!present.StartsWith(u"/") || former.GetPath() == present)
            return;
        // What is on a drive that is away stays on record, and may have been copied, at several times.
        const bool isAway = !former.GetProblem().IsEmpty();
        std::set<ZString> known;
        if (isAway)
            for (const ZXmlItem* item : FindItems(record, list, present, target))
                known.insert(GetListedPath(*item));
        bool hasMoved = false;
        ZXmlItem moved(list.GetName());
        ZRecordedFolder(present).Store(moved, "folder");
        ZXmlItem rest = list;
        rest.ClearSubItems();
        for (const ZXmlItem& item : list) {
            const ZString path = GetListedPath(item);
            if (!EqualNoCaseFolded(item.GetName(), u"file") || !IsGone(JoinUntrustedPath(former.GetPath(), path)))
                rest.AddSubItem(item);
            else if (!known.contains(path)) {
                const bool isThere = !IsGone(JoinUntrustedPath(present, path));
                hasMoved |= isThere;
                if (isThere || !isAway)
                    moved.AddSubItem(item);
            }
        }
        if (!hasMoved)
            return;
        lists.push_back(std::move(moved));
        if (isAway)
            return;
        // Nobody needs the former drive any more once it has none of them.
        if (rest.CountSubItems("file"))
            list = std::move(rest);
        else
            list.Remove();
    };
    for (auto next = record.begin(); next != record.end();) {
        ZXmlItem& list = *next++;
        Attempt("Read installation log", [&] { follow(list); });
    }
    for (const ZXmlItem& list : lists)
        record.AddSubItem(list);
    return !lists.empty();
}

// Earlier programs kept the sizes of sounds at most. What has changed since they wrote the record may be the user's: it
// gets the mark of an empty file. Gives whether the user has moved any.
static bool CompleteRecord(ZXmlItem& record, const ZString& recordPath, const ZAddonTarget& target)
{
    platform::FileStatus recordStatus;
    if (platform::GetStatus(ToSystemPath(recordPath), recordStatus))
        return false;
    const auto complete = [&](ZXmlItem& item, const ZRecordedFolder& folder) {
        const ZFileMark former = ZFileMark::Load(item);
        platform::FileStatus status;
        ZFileMark mark = {0, 0, {}};
        if (platform::GetStatus(ToSystemPath(JoinUntrustedPath(folder.GetPath(), GetListedPath(item))), status) == 0
            && (former.IsKnown() ? former.size == status.size && status.writeTime <= recordStatus.writeTime
                                 : status.changeTime <= recordStatus.writeTime))
            mark = {status.size, status.writeTime, {}};
        mark.Store(item);
    };
    for (ZXmlItem& list : record)
        Attempt("Read installation log", [&] {
            const ZRecordedFolder folder = GetListFolder(record, list, target);
            if (!folder.GetProblem().IsEmpty())
                return;
            for (ZXmlItem& item : list.SubItems("file"))
                if (!item.HasAttribute("time"))
                    Attempt("Read installation log", [&] { complete(item, folder); });
        });
    return FollowMovedFiles(record, target);
}

// False when the user has put something else in the file's place.
static bool IsAsInstalled(const ZXmlItem& item, const ZString& path)
{
    return !item.HasAttribute("time") || ZFileMark::Load(item).Matches(path);
}

namespace {

// What addons have put into a folder, by all records but the one. Any other file belongs to the user.
class RecordedFiles {
public:
    RecordedFiles(const ZString& folder, const ZAddonTarget& target, const ZString& exceptRecord = {})
        : m_folder(folder)
    {
        for (const ZString& path : ZFile::GetFileList(GetInstallLogPath(), {}, {})) {
            if (path == exceptRecord)
                continue;
            Record& record = m_records.emplace_back(path);
            Attempt("Read installation log", [&] { record.tree.LoadFromFile(path); });
            record.isChanged = CompleteRecord(record.tree, path, target);
            for (ZXmlItem& list : record.tree)
                Attempt("Read installation log", [&] { Add(GetListFolder(record.tree, list, target), list, record); });
        }
    }

    // Whether any of them is still there.
    bool HasAny() const
    {
        return std::ranges::any_of(
            m_files, [&](const auto& file) { return file.first.StartsWith(m_folder + u'/') && !IsGone(file.first); });
    }
    bool Contains(const ZString& path) const { return !Find(path).empty(); }
    // The entry of a file that is still what an addon has put there; null for the user's.
    const ZXmlItem* FindInstalled(const ZString& path) const
    {
        for (const File* file : Find(path))
            if (IsAsInstalled(file->item, path))
                return &file->item;
        return nullptr;
    }
    // Whether the user has copied the file from another folder, where it is on record as that addon's alone. What other
    // addons need here, too, must not go with this one: their records don't know the copy.
    bool IsCopyOf(const ZString& addon, const ZString& path) const
    {
        bool isCopy = false;
        const auto [first, last] = m_elsewhere.equal_range(path);
        for (auto entry = first; entry != last; ++entry) {
            const auto& [item, record] = entry->second;
            if (!ZFileMark::Load(item).Matches(path))
                continue;
            if (!EqualNoCaseFolded(GetAddonName(record.tree, record.path), addon))
                return false;
            isCopy |= !item.HasAttribute(Borrowed);
        }
        return isCopy;
    }
    // Another addon than the record's that has put the file there; empty when there is none.
    ZString FindOtherAddon(const ZString& path, const ZXmlItem& record, const ZString& recordPath) const
    {
        for (const File* file : Find(path)) {
            const ZString name = GetAddonName(file->record.tree, file->record.path);
            if (file->record.path != recordPath && !EqualNoCaseFolded(name, GetAddonName(record, recordPath))
                && !file->item.HasAttribute(Borrowed))
                return name;
        }
        return {};
    }

    // The file has been replaced for another addon. Those that have it, too, would take it for the user's.
    void UpdateMark(const ZString& path, const ZFileMark& mark)
    {
        for (const File* file : Find(path)) {
            mark.Store(file->item);
            file->record.isChanged = true;
        }
    }
    void Save(const ZString& exceptRecord = {}) const
    {
        for (const Record& record : m_records)
            if (record.isChanged && record.path != exceptRecord)
                Attempt("Save installation log", [&] {
                    // A damaged one must not pass for a whole one.
                    LoadCheckedFromFile(record.path);
                    SaveXmlToFile(record.tree, record.path);
                });
    }
    // The drive of the folder is away.
    bool IsAway() const { return m_isAway; }

private:
    struct Record {
        explicit Record(const ZString& file)
            : path(file)
        {
        }
        ZString path;
        ZXmlItem tree;
        bool isChanged = false;
    };
    struct File {
        ZXmlItem& item;
        Record& record;
    };

    std::vector<const File*> Find(const ZString& path) const
    {
        std::vector<const File*> found;
        // On some disks, names that differ only in case are one file.
        const auto [first, last] = m_files.equal_range(path);
        for (auto file = first; file != last; ++file)
            if (file->first == path || ZFile::IsSame(file->first, path))
                found.push_back(&file->second);
        return found;
    }

    void Add(const ZRecordedFolder& recorded, ZXmlItem& list, Record& record)
    {
        // The folder may be on record by another name, such as that of a link.
        const bool isSame = recorded.GetPath() == m_folder || ZFile::IsSame(recorded.GetPath(), m_folder);
        const ZString& folder = isSame ? m_folder : recorded.GetPath();
        m_isAway |= isSame && !recorded.GetProblem().IsEmpty();
        for (ZXmlItem& item : list.SubItems("file"))
            Attempt("Find file", [&] {
                const ZString path = GetListedPath(item);
                m_files.emplace(JoinUntrustedPath(folder, path), File{item, record});
                if (!isSame)
                    m_elsewhere.emplace(JoinUntrustedPath(m_folder, path), File{item, record});
            });
    }

    const ZString& m_folder;
    std::deque<Record> m_records;
    std::multimap<ZString, File, ZNameLess> m_files;
    // The files of other folders, by the paths that copies of them would have in this one.
    std::multimap<ZString, File, ZNameLess> m_elsewhere;
    bool m_isAway = false;
};

}

bool RecordAddonFiles(const ZString& folder, const ZAddonTarget& target)
{
    const RecordedFiles recorded(folder, target);
    recorded.Save();
    return recorded.HasAny();
}

// --- Installation ---

namespace {

class AddonInstallation {
public:
    AddonInstallation(const ZAddonJob& job, const ZAddonTarget& target, ZDialogs& dialogs, DownloadProgress& progress)
        : m_job(job)
        , m_recordPath(ZFile::CombinePath(GetInstallLogPath(), GetFileName(job.path) + ".xml"))
        , m_target(target)
        , m_dialogs(dialogs)
        , m_progress(progress)
        , m_keptFiles(job.keptFiles)
    {
        m_record.SetAttribute("name", job.name);
        m_isRecordDamaged
            = !IsGone(m_recordPath) && !Attempt("Read installation log", [&] { LoadCheckedFromFile(m_recordPath); });
    }

    void InstallThrumwellPack(bool isVerified)
    {
        if (!isVerified)
            TestPack();
        m_progress.Report(ZFormat("Installing pack {0}", GetFileName(m_job.path)), 0);
        m_package.Open(m_job.path);
        m_record.SetAttribute("type", "Thrumwell");
        Extract(m_package, GetThrumwellFactoryPath(), "Thrumwell");
    }

    void InstallZTonewrightProduct(const ZString& sampleRoot)
    {
        m_package.Open(m_job.path);
        const ZString product = m_package.GetAttributeText("PluginID", Sampler);
        const ZString devicesPath = GetProductDevicesPath(product);
        ZFile::CreatePath(devicesPath);
        m_record.SetAttribute("type", product);
        m_record.SetAttribute("PluginID", product);
        if (ZXmlItem* presets = m_package.FindSubItem("Presets")) {
            m_progress.Report("Installing presets", 0);
            AddPresets(JoinUntrustedPath(GetSystemPath(ZFolder::UserData), product + ".presets"), *presets, m_dialogs);
        }
        if (const ZXmlItem* devices = m_package.FindSubItem("Devices")) {
            m_progress.Report("Installing devices", 0);
            // The list's name tells a removal the folder.
            Extract(*devices, devicesPath, EqualNoCaseFolded(product, ZString(Sampler)) ? Sampler : "Devices", true);
        }
        if (const ZXmlItem* samples = m_package.FindSubItem("Samples")) {
            m_progress.Report("Installing samples", 0);
            Extract(*samples, sampleRoot, "Samples");
        }
        SaveRecord(true);
    }

    ZKeptFiles TakeKeptFiles() { return std::move(m_keptFiles); }

private:
    // Against the list that was fetched with it, if there is one.
    void TestPack()
    {
        if (!ZFile::Exists(m_job.path + ".md5"))
            return;
        ZFileStream list(m_job.path + ".md5");
        ZString digest = list.ReadLineText();
        digest.Trim();
        const int64_t size = ParseInt(list.ReadLineText());

        const ZString status = ZFormat("Testing pack {0}", GetFileName(m_job.path));
        m_progress.Report(status, 0);
        ZFileStream pack(m_job.path);
        if (pack.GetSize() != size)
            throw ZException(
                ZFormat("Thrumwell pack is corrupt, size should be {0} but is {1}.", size, pack.GetSize()));
        ZMd5Stream md5;
        while (pack.CopyTo(md5, 1 << 20)) {
            m_progress.ThrowIfClosing();
            m_progress.Show(status, double(pack.GetPosition()) / double(size));
        }
        if (!EqualNoCase(md5.GetDigestText(), digest))
            throw ZException(ZFormat("Thrumwell pack is corrupt, MD5 does not match, should be {0} but is {1}.", digest,
                md5.GetDigestText()));
    }

    void Extract(const ZXmlItem& index, const ZString& folder, const char* listName, bool mergesPresets = false)
    {
        ZString status;
        ZExtractOptions options = {
            .showStatus = [&](const ZString& text) { status = text; },
            .showProgress =
                [&](int64_t done, int64_t total) {
                    m_progress.ThrowIfClosing();
                    m_progress.Show(status, double(done) / double(total));
                },
        };
        if (mergesPresets)
            options.mergePresets = [&](const ZString& path, ZStream& content) {
                MergePresetFile(path, content, std::nullopt, m_dialogs);
            };
        RecordedFiles recorded(folder, m_target);
        // Otherwise the files would go to the disk below, and vanish when the drive is back.
        if (recorded.IsAway())
            throw ZException(DescribeOutOfReach(folder));
        ZFile::CreatePath(folder);
        ZXmlItem& list = m_record.AddSubItem(listName);
        ZRecordedFolder(folder).Store(list, "folder");
        const ZXmlItem chosen = ChooseItems(index, folder, recorded, list, mergesPresets);
        options.index = &chosen;
        std::map<ZString, ZString> digests;
        options.time = m_time;
        options.onWritten
            = [&](const ZXmlItem& item, const ZString& digest) { digests[item.GetAttributeText("path")] = digest; };
        // Before the first file, so that a killed or failed installation can be taken back, too.
        SaveRecord(false);
        ExtractPackage(m_package, folder, options);
        for (ZXmlItem& item : list.SubItems("file")) {
            const auto digest = digests.find(GetListedPath(item));
            if (digest == digests.end())
                continue;
            ZFileMark mark = ZFileMark::Load(item);
            mark.digest = digest->second;
            mark.Store(item);
            recorded.UpdateMark(JoinUntrustedPath(folder, digest->first), mark);
        }
        SaveRecord(true);
        recorded.Save(m_recordPath);
    }

    // Gives the index without the files of the user and of other addons, and puts on record what it will install.
    ZXmlItem ChooseItems(
        const ZXmlItem& index, const ZString& folder, const RecordedFiles& recorded, ZXmlItem& list, bool mergesPresets)
    {
        ZXmlItem chosen;
        for (const ZXmlItem& item : index.SubItems("dir")) {
            chosen.AddSubItem(item);
            if (const ZString path = item.GetAttributeText("path"); IsGone(JoinUntrustedPath(folder, path)))
                list.AddSubItem("dir").SetAttribute("path", path);
        }
        for (const ZXmlItem& item : index.SubItems("file")) {
            const ZString relative = item.GetAttributeText("path");
            const ZString path = JoinUntrustedPath(folder, relative);
            const bool isGone = IsGone(path);
            const ZString otherAddon = recorded.FindOtherAddon(path, m_record, m_recordPath);
            const ZXmlItem* installed = isGone ? nullptr : recorded.FindInstalled(path);
            // Reads the whole file, so once is enough.
            std::optional<bool> comparison;
            const auto isSame = [&] { return comparison ? *comparison : *(comparison = HasContentOf(item, path)); };
            // What the record can't prove, or has lost by damage, can still be recognised, and so is what addons share.
            const bool isOwn = isGone || (installed && otherAddon.IsEmpty())
                || ((m_isRecordDamaged || recorded.Contains(path)) && isSame())
                || (otherAddon.IsEmpty() && recorded.IsCopyOf(m_job.name, path))
                || (installed && IsUpdateOf(otherAddon));
            if (isOwn) {
                ZXmlItem& entry = list.AddSubItem("file");
                entry.SetAttribute("path", relative);
                ZFileMark{item.GetAttributeInt64("filesize"), m_time.ToSeconds() - ZDateTime::SecondsAt1970, {}}.Store(
                    entry);
            }
            m_keptFiles.erase(path);
            if (isOwn || (mergesPresets && HasExtension(path, u"presets")))
                chosen.AddSubItem(item);
            else if (isSame())
                list.AddSubItem("found").SetAttribute("path", relative);
            else {
                // It is the user's when he has changed it since.
                m_keptFiles[path] = installed ? otherAddon : ZString();
                if (installed) {
                    ZXmlItem& entry = list.AddSubItem("file");
                    entry.SetAttribute("path", relative);
                    entry.SetAttribute(Borrowed, 1);
                    ZFileMark::Load(*installed).Store(entry);
                }
            }
        }
        return chosen;
    }

    // Only the catalogue knows which files belong to one addon.
    bool IsUpdateOf(const ZString& addon)
    {
        if (m_job.isInCatalogue)
            return false;
        const auto [answer, isNew] = m_updated.emplace(addon, false);
        if (isNew)
            answer->second
                = m_dialogs.AskYesNo(EscapeXmlText(ZFormat("\"{0}\" and \"{1}\" have different sounds of the same "
                                                           "name. Is the first one an update of the other, so "
                                                           "that its sounds replace them?",
                    m_job.name, addon)));
        return answer->second;
    }

    bool HasContentOf(const ZXmlItem& item, const ZString& path)
    {
        m_progress.ThrowIfClosing();
        m_progress.Show(ZFormat("Checking what is there of {0}...", GetFileName(m_job.path)), 0);
        return HasContent(path, m_package, item);
    }

    // What an earlier installation of the same file has put elsewhere, or in addition, stays on record. Until the new
    // files are complete, so do the marks of those that they replace: each may still be there.
    void SaveRecord(bool isComplete)
    {
        // One that is merely out of reach must not be replaced.
        if (!IsGone(m_recordPath))
            ZFileStream(m_recordPath).Close();
        ZXmlItem record = m_record;
        ZXmlItem former;
        Attempt("Read installation log", [&] { former.LoadFromFile(m_recordPath); });
        CompleteRecord(former, m_recordPath, m_target);
        std::set<ZString> known;
        // Gives the items that are not known yet.
        const auto takeNew = [&](const ZXmlItem& list) {
            const ZString place = list.GetName() + u'\n' + GetRecordedPath(list, "folder") + u'\n';
            ZXmlItem rest = list;
            rest.ClearSubItems();
            for (const ZXmlItem& item : list) {
                const ZString mark = isComplete
                    ? ZString()
                    : ZFormat("\n{0} {1}", item.GetAttributeText("size"), item.GetAttributeText("time"));
                if (known.insert(place + GetListedPath(item) + mark).second)
                    rest.AddSubItem(item);
            }
            return rest;
        };
        for (const ZXmlItem& list : m_record)
            takeNew(list);
        for (const ZXmlItem& list : former)
            if (const ZXmlItem rest = takeNew(list); rest.GetSubItemCount())
                record.AddSubItem(rest);
        int32_t count = 0;
        for (const ZXmlItem& list : record)
            count += list.CountSubItems("file");
        record.SetAttribute("count", count);
        SaveXmlToFile(record, m_recordPath);
    }

    const ZAddonJob& m_job;
    const ZString m_recordPath;
    bool m_isRecordDamaged;
    const ZAddonTarget& m_target;
    ZDialogs& m_dialogs;
    DownloadProgress& m_progress;
    ZPackage m_package;
    ZXmlItem m_record{"Installation"};
    const ZDateTime m_time = ZDateTime::NowUtc();
    ZKeptFiles m_keptFiles;
    // The user's answers.
    std::map<ZString, bool> m_updated;
};

}

ZKeptFiles InstallAddon(const ZAddonJob& job, const ZAddonTarget& target, ZDialogs& dialogs, DownloadProgress& progress)
{
    WriteToLog("\nINSTALLING " + job.path);
    progress.Report(ZFormat("Installing {0}...", job.name), 0);
    WriteToLog("  name " + job.name);
    AddonInstallation installation(job, target, dialogs, progress);
    try {
        if (!IsAddonFile(job.path))
            throw ZException("Unknown addon type " + job.path);
        const bool isPack = IsDrumPack(job.path);
        WriteToLog(isPack ? "  installing Thrumwell pack" : "  installing product");
        const ZString sampleRoot = isPack ? ZString() : EnsureSampleRoot(target, dialogs);
        try {
            isPack ? installation.InstallThrumwellPack(job.isVerified)
                   : installation.InstallZTonewrightProduct(sampleRoot);
            // The safe answer to an open question may have left something out.
            progress.ThrowIfClosing();
        } catch (const ZException& exception) {
            throw ZException(ZFormat("Error installing {0} '{1}'.\n\n{2}", isPack ? "pack" : "product", job.path,
                                 exception.GetMessage()),
                exception.GetCode());
        }
    } catch (const ZException& exception) {
        WriteToLog("  Exception " + exception.GetMessage());
        progress.Report(ZFormat("Installation of {0} addon failed.", job.name), 0);
        throw;
    }
    WriteToLog("  success");
    progress.Report(ZFormat("Installation of {0} addon finished successfully.", job.name), 0);
    return installation.TakeKeptFiles();
}

// --- Removal ---

static int32_t GetRemovalWeight(const ZXmlItem& record)
{
    return std::max(record.GetAttributeInt("count", 1000), 1);
}

std::vector<ZAddonRecord> FindAddonRecords()
{
    std::vector<ZAddonRecord> records;
    for (const ZString& path : ZFile::GetFileList(GetInstallLogPath(), {}, {})) {
        // The root's attributes are enough, and a record may list ten thousand files.
        ZXmlItem record;
        Attempt("Read installation log", [&] {
            ZMemoryStream beginning;
            ZFileStream(path).CopyTo(beginning, 4096);
            beginning.Seek(0);
            record.Load(beginning);
        });
        records.push_back({path, GetAddonName(record, path), GetRemovalWeight(record)});
    }
    return records;
}

namespace {

class AddonRemoval {
public:
    AddonRemoval(const ZString& recordPath, const ZXmlItem& record, const ZAddonTarget& target,
        DownloadProgress& progress, double start, double end)
        : m_recordPath(recordPath)
        , m_record(record)
        , m_target(target)
        , m_status(ZFormat("Uninstalling {0}...", record.GetAttribute("name").ToText()))
        , m_step((end - start) / GetRemovalWeight(record))
        , m_end(end)
        , m_value(start)
        , m_progress(progress)
    {
        m_progress.Report(m_status, start);
    }

    // Gives the list with the files that are still there. It may have been changed by anybody: what leads out of the
    // folder is left alone.
    ZXmlItem RemoveListedFiles(const ZXmlItem& list)
    {
        ZString folder;
        try {
            const ZRecordedFolder recorded = GetListFolder(m_record, list, m_target);
            if (const ZString problem = recorded.GetProblem(); !problem.IsEmpty())
                throw ZException(problem);
            folder = recorded.GetPath();
        } catch (const ZException& exception) {
            failures.push_back(exception.GetMessage());
            return list;
        }
        // The user may have copied the files to the folder that is chosen now. Those copies are his.
        ZString present;
        Attempt("Find folder", [&] { present = GetPresentFolder(m_record, list, m_target); });
        const bool mayHaveCopies = present.StartsWith(u"/") && present != folder;
        // He may also have moved them there, and its drive may be away now. No record knows that drive yet.
        ZXmlItem unrecorded;
        unrecorded.SetAttribute("folder", present);
        const ZString presentProblem = mayHaveCopies ? ZRecordedFolder(unrecorded, "folder").GetProblem() : ZString();
        const RecordedFiles filesOfOthers(folder, m_target, m_recordPath);
        const auto leave = [&](const ZString& path) {
            if (!filesOfOthers.Contains(path))
                keptFiles.insert(path);
        };
        ZXmlItem rest = list;
        rest.ClearSubItems();
        std::set<ZString> folders;
        std::set<ZString> deadLinks;
        for (const ZXmlItem& item : list) {
            m_progress.ThrowIfClosing();
            try {
                const ZString path = JoinUntrustedPath(folder, GetListedPath(item));
                if (EqualNoCaseFolded(item.GetName(), u"dir")) {
                    folders.insert(path);
                } else if (EqualNoCaseFolded(item.GetName(), u"found")) {
                    rest.AddSubItem(item);
                    leave(path);
                } else if (EqualNoCaseFolded(item.GetName(), u"file")) {
                    folders.insert(GetDirectory(path));
                    if (mayHaveCopies)
                        leave(JoinUntrustedPath(present, GetListedPath(item)));
                    if (filesOfOthers.Contains(path))
                        continue;
                    if (IsGone(path)) {
                        const ZString deadLink = FindDeadLink(path);
                        if (!deadLink.IsEmpty())
                            deadLinks.insert(deadLink);
                        if (!deadLink.IsEmpty() || !presentProblem.IsEmpty())
                            rest.AddSubItem(item);
                    } else if (!IsAsInstalled(item, path))
                        keptFiles.insert(path);
                    else if (!RemoveFile(path))
                        rest.AddSubItem(item);
                }
            } catch (const ZException& exception) {
                WriteToLog(exception.GetMessage());
            }
        }
        for (const ZString& link : deadLinks)
            failures.push_back(DescribeOutOfReach(link));
        if (!presentProblem.IsEmpty() && rest.CountSubItems("file"))
            failures.push_back(presentProblem);
        // The inner ones first, and upwards as long as nothing else is there.
        for (auto path = folders.rbegin(); path != folders.rend(); ++path)
            for (ZString empty = *path; empty.Length() > folder.Length(); empty = GetDirectory(empty))
                if (!Attempt("Remove folder", [&] { ZFile::RemoveFolder(empty); }))
                    break;
        return rest;
    }

    ZStringArray failures;
    // Some may have gone later, by another mark of theirs.
    std::set<ZString> keptFiles;

private:
    // False when the file could not be deleted.
    bool RemoveFile(const ZString& path)
    {
        m_progress.Show(m_status, std::min(m_value += m_step, m_end));
        // Older records name files into which presets were only merged.
        if (HasExtension(path, u"presets"))
            return true;
        try {
            ZFile::Delete(path);
            return true;
        } catch (const ZException& exception) {
            failures.push_back(exception.GetMessage());
            return false;
        }
    }

    const ZString& m_recordPath;
    const ZXmlItem& m_record;
    const ZAddonTarget& m_target;
    const ZString m_status;
    const double m_step;
    const double m_end;
    double m_value;
    DownloadProgress& m_progress;
};

}

// Whether the drive of the list's folder is away, and the folder of now has most of its files: that drive is mounted
// there, or a new one has replaced it.
static bool IsReplaced(const ZXmlItem& record, const ZXmlItem& list, const ZAddonTarget& target)
{
    if (GetListFolder(record, list, target).GetProblem().IsEmpty())
        return false;
    const ZString present = GetPresentFolder(record, list, target);
    // One alone may be a licence that other addons have brought there, too.
    int32_t count = 0;
    for (const ZXmlItem& item : list.SubItems("file"))
        count += !IsGone(JoinUntrustedPath(present, GetListedPath(item)));
    if (count <= list.CountSubItems("file") / 2)
        return false;
    // An update may have replaced them since. Only what is on record for the folder of now knows that.
    return std::ranges::any_of(FindItems(record, list, present, target), [&](const ZXmlItem* item) {
        return item->GetName() == "file"
            && ZFileMark::Load(*item).Matches(JoinUntrustedPath(present, GetListedPath(*item)));
    });
}

ZStringArray UninstallAddon(const ZString& recordPath, const ZAddonTarget& target, DownloadProgress& progress,
    double progressStart, double progressEnd)
{
    ZXmlItem record;
    try {
        record = LoadCheckedFromFile(recordPath);
    } catch (const ZException& exception) {
        throw ZException(
            ZFormat("The record \"{0}\" of what was installed can't be read. Install the addon again, which "
                    "writes it anew, and then remove it. {1}",
                recordPath, exception.GetMessage()));
    }
    CompleteRecord(record, recordPath, target);
    record.SetAttribute("name", GetAddonName(record, recordPath));
    std::set<ZString> lostFolders;
    for (auto next = record.begin(); next != record.end();) {
        ZXmlItem& list = *next++;
        Attempt("Read installation log", [&] {
            // Nobody may ever bring back the former drive. If somebody does, it may still have them.
            if (!IsReplaced(record, list, target))
                return;
            lostFolders.insert(GetListFolder(record, list, target).GetPath());
            list.Remove();
        });
    }
    AddonRemoval removal(recordPath, record, target, progress, progressStart, progressEnd);
    ZXmlItem left = record;
    left.ClearSubItems();
    for (const ZXmlItem& list : record) {
        if (const ZXmlItem rest = removal.RemoveListedFiles(list); rest.GetSubItemCount())
            left.AddSubItem(rest);
    }
    if (!removal.failures.empty()) {
        // What is gone is off the record: whoever makes a file of that name now keeps it.
        Attempt("Save installation log", [&] { SaveXmlToFile(left, recordPath); });
        throw ZException(Join(removal.failures, u"\n"));
    }
    ZFile::Delete(recordPath);
    progress.Report(ZFormat("Uninstallation of {0} completed successfully.", record.GetAttributeText("name")), 0);
    std::erase_if(removal.keptFiles, IsGone);
    removal.keptFiles.merge(lostFolders);
    for (const ZString& path : removal.keptFiles)
        WriteToLog(ZFormat("    Leaving \"{0}\", which may be the user's or can't be reached", path));
    return {removal.keptFiles.begin(), removal.keptFiles.end()};
}
