#include "install/apply/addon_installer.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/room.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "data/stream/md5.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include "install/apply/addon_list.h"
#include "install/apply/file_status.h"
#include "install/apply/preset_file_merger.h"
#include "install/apply/shared_folders.h"
#include "install/download/file_download.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>
#include <optional>
#include <ranges>

bool IsAddonFile(const ZString& path)
{
    return IsDrumPack(path) || HasExtension(path, u"zproduct");
}

ZString FindSamplePathProblem()
{
    const ZString drums = GetThrumwellFactoryPath();
    const ZString samples = GetSampleRoot();
    if (drums.IsEmpty())
        return "Please specify the Thrumwell factory path first. Even if you are not using Thrumwell, some of our "
               "plugins still require its resources.";
    if (samples.IsEmpty())
        return "Please specify the ZTonewright sample path first. Even if you are not using ZTonewright, some of our "
               "plugins still require its resources.";
    if (drums == samples || ZFile::IsSame(drums, samples))
        return "Please make sure the <cgreen>ZTonewright sample path</cgreen> and <cgreen>Thrumwell factory "
               "path</cgreen> are different. Keeping them identical could make things very messy and chaotic.";
    return {};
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

// The marks of files, by their paths.
using ZAddonMarks = std::map<ZString, ZFileMark>;

// What may be replaced or deleted, by its path. On some disks, names that differ only in case are one file.
using ZKnownByPath = std::map<ZString, platform::KnownFiles, ZNameLess>;

// As seen from its folder. Packages that were made on another system have backslashes.
static ZString GetRelativePath(const ZXmlItem& item)
{
    return JoinUntrustedPath("/", item.GetAttributeText("path")).Mid(1);
}

// Why the addon can't come to the folder; empty when it can.
static ZString FindRefusal(const ZAddonJob& job, ZAddonPart part, const ZRecordedFolder& folder)
{
    // Otherwise the files would go to the disk below, and vanish when the drive is back.
    const ZString problem = folder.GetProblem();
    if (!problem.IsEmpty())
        return part == ZAddonPart::Devices
            ? problem
            : ZFormat("The folder \"{0}\" can't be reached. Mount its drive and try again, or choose another one in "
                      "Settings.",
                  folder.GetPath());
    // What another user has installed serves both, and only he updates and removes it.
    const ZAddonList list(folder.GetPath(), job.firstFile);
    if (list.BelongsToOthers() && list.GetInstalledVersion() < job.version)
        return ZFormat(
            "Another user has installed {0} in \"{1}\", and has to update it there.", job.name, folder.GetPath());
    if (list.BelongsToOthers() || !IsOthers(list.GetPath()))
        return {};
    if (platform::IsLocked(ToSystemPath(list.GetPath())))
        return ZFormat("Another user is installing {0} in \"{1}\" at this moment. Try again when he has finished.",
            job.name, folder.GetPath());
    // What he has only begun, whoever can completes.
    if (!CanReplace(list.GetPath()))
        return ZFormat("Another user has begun to install or remove {0} in \"{1}\", and has to finish that there.",
            job.name, folder.GetPath());
    return {};
}

// An update that has lacked room needn't be fetched again to find out that it still does. Empty when it may fit.
static ZString FindLackOfRoom(const ZAddonJob& job, const ZAddonRecord& record, ZAddonPart part, const ZString& folder)
{
    const int64_t needed = record.GetLackingRoom(job.version, part);
    if (!needed || !AreOnOneDisk(folder, job.path))
        return {};
    try {
        RequireRoom(folder, needed - std::max<int64_t>(ZFile::GetSize(job.path), 0), "addon " + job.name);
        return {};
    } catch (const ZLackOfRoom& exception) {
        return exception.GetMessage();
    }
}

ZString FindAddonRefusal(const ZAddonJob& job, const ZString& type, const ZAddonTarget& target)
{
    const ZAddonRecord record(job.firstFile);
    for (const ZAddonPart part : {ZAddonPart::Samples, ZAddonPart::Drums}) {
        const bool isOfType = EqualNoCaseFolded(type, part == ZAddonPart::Drums ? u"Thrumwell" : u"ZTonewright");
        if (!(record.Exists() ? record.Has(part) : isOfType))
            continue;
        const ZRecordedFolder folder = target.GetFolder(part);
        ZString refusal = FindRefusal(job, part, folder);
        if (refusal.IsEmpty())
            refusal = FindLackOfRoom(job, record, part, folder.GetPath());
        if (!refusal.IsEmpty())
            return refusal;
    }
    return FindLackOfRoom(job, record, ZAddonPart::Devices, GetSystemPath(ZFolder::UserData));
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

namespace {

class AddonInstallation {
public:
    AddonInstallation(const ZAddonJob& job, const ZAddonTarget& target, ZDialogs& dialogs, DownloadProgress& progress)
        : m_job(job)
        , m_target(target)
        , m_dialogs(dialogs)
        , m_progress(progress)
        , m_record(job.firstFile)
        , m_keptFiles(job.keptFiles)
    {
    }

    ZAddonResult InstallThrumwellPack()
    {
        if (!m_job.isVerified)
            TestPack();
        OpenPackage();
        m_parts.push_back({ZAddonPart::Drums, &m_package, m_target.GetFolder(ZAddonPart::Drums)});
        return Install();
    }

    ZAddonResult InstallZTonewrightProduct()
    {
        OpenPackage();
        const ZString product = m_package.GetAttributeText("PluginID", "ZTonewright");
        const ZString devicesPath = GetProductDevicesPath(product);
        ZFile::CreatePath(devicesPath);
        if (const ZXmlItem* samples = m_package.FindSubItem("Samples"))
            m_parts.push_back({ZAddonPart::Samples, samples, m_target.GetFolder(ZAddonPart::Samples)});
        if (const ZXmlItem* devices = m_package.FindSubItem("Devices"))
            m_parts.push_back({ZAddonPart::Devices, devices, ZRecordedFolder(devicesPath)});
        return Install(JoinUntrustedPath(GetSystemPath(ZFolder::UserData), product + ".presets"));
    }

private:
    struct Part {
        ZAddonPart part;
        const ZXmlItem* index;
        ZRecordedFolder folder;
    };

    ZAddonResult Install(const ZString& presetsPath = {})
    {
        // All sounds of the addon get the version, whatever the file brings.
        static const ZXmlItem nothing;
        for (const ZAddonPart part : {ZAddonPart::Samples, ZAddonPart::Drums})
            if (m_record.Has(part) && std::ranges::find(m_parts, part, &Part::part) == m_parts.end())
                m_parts.push_back({part, &nothing, m_target.GetFolder(part)});
        for (const Part& part : m_parts)
            CheckFolder(part);
        if (m_job.neededVersion)
            if (const int32_t version = FindInstalledVersion(m_record, m_target); version < m_job.neededVersion)
                return {version, m_keptFiles};

        m_record.ForgetLackingRoom();
        m_record.SetKnownLoss(false);
        // An update that fails is tried again at each start, and must not merge its presets each time. So the samples,
        // for which the drive may be full, come first.
        std::ranges::sort(m_parts, {}, &Part::part);
        const auto devices = std::ranges::find(m_parts, ZAddonPart::Devices, &Part::part);
        if (devices != m_parts.end() && m_job.version == 1)
            CheckRoomBesideSounds(*devices);
        for (auto part = m_parts.begin(); part != devices; ++part)
            Extract(*part);
        if (ZXmlItem* presets = presetsPath.IsEmpty() ? nullptr : m_package.FindSubItem("Presets")) {
            m_progress.Report("Installing presets", 0);
            AddPresets(presetsPath, *presets, m_dialogs);
        }
        if (devices != m_parts.end())
            Extract(*devices);
        m_record.SetName(m_job.name);
        m_record.SetVersion(m_job.version);
        m_record.Save();
        return {m_job.version, m_keptFiles, m_missingFiles};
    }

    void OpenPackage()
    {
        m_package.Open(m_job.path);
        // A download is this user's file. Whoever may write to its folder can put another one there meanwhile.
        if (m_job.isVerified && m_package.BelongsToOthers())
            throw ZException("Another user has exchanged the file since it was downloaded.", ZErrorCode::ForeignFile);
    }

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

    void CheckFolder(const Part& part) const
    {
        const ZString refusal = FindRefusal(m_job, part.part, part.folder);
        if (!refusal.IsEmpty())
            throw ZException(refusal);
    }

    void Extract(const Part& part, bool isRepeated = false)
    {
        m_commonFiles.clear();
        ZAddonFolder folder(part.folder.GetPath());
        ZAddonList& list = folder.GetList(m_job.firstFile);
        if (list.BelongsToOthers()) {
            // What has no digest may still be coming.
            for (const auto& [path, mark] : list.files)
                if (!mark.digest.IsEmpty() && IsGone(folder.Locate(path)))
                    m_missingFiles.insert(folder.Locate(path));
            m_record.AddFolder(part.part, part.folder);
            return;
        }
        // The list has to be written.
        const ZString listFolder = GetDirectory(list.GetPath());
        RefuseClosedFolder(IsGone(listFolder) ? part.folder.GetPath() : listFolder);
        m_progress.Report(part.part == ZAddonPart::Drums
                ? ZString(ZFormat("Installing pack {0}", GetFileName(m_job.path)))
                : part.part == ZAddonPart::Samples ? ZString("Installing samples")
                                                   : ZString("Installing devices"),
            0);
        // The user may have moved the sounds alone.
        list.isRebuilt |= !list.GetProblem().IsEmpty() || (!list.Exists() && m_record.Has(part.part));
        list.name = m_job.name;
        for (const ZXmlItem& item : part.index->SubItems("dir"))
            list.folders.insert(GetRelativePath(item));
        // By its time and size a file is known also after a killed installation.
        ZAddonMarks planned;
        std::set<ZString> giveWay;
        ZKnownByPath known;
        const ZXmlItem chosen = ChooseItems(part, folder, list, planned, giveWay, known);
        CheckRoom(part, folder, chosen);

        // The drive may have gone meanwhile.
        CheckFolder(part);
        ZFile::CreatePath(part.folder.GetPath(), platform::Rights::AsAround);
        // What was planned before, and was never written, is forgotten.
        std::erase_if(list.files, [&](const auto& file) {
            return planned.contains(file.first) && file.second.digest.IsEmpty()
                && !file.second.MatchesStatus(folder.Locate(file.first));
        });
        list.files.insert(planned.begin(), planned.end());
        list.version = std::min(list.version, m_job.version - 1);
        list.Save();
        // Nobody can unmount the drive while a file there is open, nor install the addon while that is locked.
        ZFileStream openList(list.GetPath());
        openList.Lock();
        m_record.SetName(m_job.name);
        m_record.AddFolder(part.part, part.folder);
        // Sounds that fail to come to one folder may still be in another.
        if (part.part == ZAddonPart::Devices)
            m_record.SetVersion(std::min(m_record.GetVersion(), m_job.version - 1));
        m_record.Save();

        // From the inside: a folder that has got a new file meanwhile stays.
        for (const ZString& path : std::views::reverse(giveWay)) {
            const ZString place = folder.Locate(path);
            ZFile::IsFolder(place) ? ZFile::RemoveFolder(place) : ZFile::Delete(place, known[path]);
        }
        try {
            Write(part, chosen, planned, known);
        } catch (const ZException&) {
            // Another user may have installed an addon with the same sounds meanwhile.
            const auto isOthers = [&](const ZString& path) { return IsOthers(folder.Locate(path)); };
            if (isRepeated || m_progress.IsClosing() || std::ranges::none_of(std::views::keys(planned), isOthers))
                throw;
            openList.Close();
            return Extract(part, true);
        }
        for (const ZString& path : giveWay)
            list.files.erase(path);
        for (const auto& [path, mark] : planned) {
            list.files.erase(path);
            list.files.emplace(path, mark);
            // These are folders now.
            for (ZString above = GetDirectory(path); !above.IsEmpty(); above = GetDirectory(above)) {
                list.files.erase(above);
                m_keptFiles.erase(folder.Locate(above));
            }
        }
        list.version = m_job.version;
        // Some servers don't replace an open file.
        openList.Close();
        // Another user may have removed an addon with the same sounds meanwhile.
        const auto hasGone = [&](const ZString& path) { return IsGone(folder.Locate(path)); };
        if (std::ranges::any_of(m_commonFiles, hasGone) || std::ranges::any_of(std::views::keys(planned), hasGone)) {
            if (isRepeated)
                throw ZException("Another user has removed some of its sounds meanwhile. Install it again.");
            return Extract(part, true);
        }
        list.Save();
    }

    // Sounds without their instruments would only take up room. An update leaves an addon that can be used.
    void CheckRoomBesideSounds(const Part& devices) const
    {
        const ZString& disk = devices.folder.GetPath();
        const auto requireRoom = [&](bool countsAll) {
            int64_t needed = 0;
            for (const Part& part : m_parts) {
                if (!AreOnOneDisk(part.folder.GetPath(), disk))
                    continue;
                for (const ZXmlItem& item : part.index->SubItems("file")) {
                    const ZString path = ZFile::CombinePath(part.folder.GetPath(), GetRelativePath(item));
                    needed += item.GetAttributeInt64("filesize");
                    needed -= countsAll ? 0 : std::max<int64_t>(ZFile::GetSize(path), 0);
                }
            }
            RequireRoom(disk, needed, "addon " + m_job.name);
        };
        if (!Attempt("Check room", [&] { requireRoom(true); }))
            requireRoom(false);
    }

    void CheckRoom(const Part& part, const ZAddonFolder& folder, const ZXmlItem& chosen)
    {
        int64_t needed = 0;
        const auto requireRoom = [&](bool countsAll) {
            int64_t taken = 0;
            int64_t mostTaken = 0;
            for (const ZXmlItem& item : chosen.SubItems("file")) {
                const int64_t size = item.GetAttributeInt64("filesize");
                mostTaken = std::max(mostTaken, taken + size);
                taken += size;
                if (!countsAll)
                    taken -= std::max<int64_t>(ZFile::GetSize(folder.Locate(GetRelativePath(item))), 0);
            }
            // A file lies beside the one that it replaces until it is complete. For so long, the spare room serves,
            // too.
            needed = std::max(taken, mostTaken - SpareRoom);
            RequireRoom(part.folder.GetPath(), needed, "addon " + m_job.name);
        };
        // Most disks have room for all, and no file needs to be looked at.
        if (Attempt("Check room", [&] { requireRoom(true); }))
            return;
        try {
            requireRoom(false);
        } catch (const ZLackOfRoom&) {
            // An update comes by itself, and would be fetched again at each start.
            if (m_job.version > 1) {
                m_record.SetLackingRoom(m_job.version, part.part, needed + ZFile::GetSize(m_job.path));
                Attempt("Save installation log", [&] { m_record.Save(); });
            }
            throw;
        }
    }

    // Gives the marks their digests.
    void Write(const Part& part, const ZXmlItem& chosen, ZAddonMarks& marks, ZKnownByPath& known)
    {
        ZString status;
        ZExtractOptions options = {
            .index = &chosen,
            .rights = platform::Rights::AsAround,
            .getReplacedFiles = [&](const ZXmlItem& item) { return known[GetRelativePath(item)]; },
            .time = m_time,
            .onWritten =
                [&](const ZXmlItem& item, const ZString& digest) {
                    if (const auto mark = marks.find(GetRelativePath(item)); mark != marks.end())
                        mark->second.digest = digest;
                    m_hasWritten = true;
                },
            .showStatus = [&](const ZString& text) { status = text; },
            .showProgress =
                [&](int64_t done, int64_t total) {
                    m_progress.ThrowIfClosing();
                    m_progress.Show(status, double(done) / double(total));
                },
        };
        if (part.part == ZAddonPart::Devices)
            options.mergePresets = [&](const ZString& path, ZStream& content) {
                MergePresetFile(path, content, std::nullopt, m_dialogs);
            };
        if (!chosen.GetSubItemCount())
            return;
        try {
            ExtractPackage(m_package, part.folder.GetPath(), options);
        } catch (const ZException& exception) {
            // An update leaves an addon that can be used, and is tried again.
            if (m_job.version > 1 || !m_hasWritten)
                throw;
            throw ZException(exception.GetMessage()
                    + "\n\nWhat has been written so far takes up room. \"Uninstall addons\" removes it.",
                exception.GetCode());
        }
    }

    // Both may be large.
    ZFileMark ReadIfSame(const ZXmlItem& item, const ZString& path)
    {
        m_progress.ThrowIfClosing();
        m_progress.Show(ZFormat("Checking what is there of {0}...", GetFileName(m_job.path)), 0);
        return ::ReadIfSame(path, m_package, item);
    }

    // Gives what keeps a new file or folder from its place, since it isn't the addon's own: a file, or a folder that
    // holds one. Without that, adds to giveWay what has to go first: a file that becomes a folder, or a folder with its
    // content that becomes a file.
    static ZString FindObstacle(
        const ZXmlItem& item, ZAddonFolder& folder, const ZAddonList& list, std::set<ZString>& giveWay)
    {
        const ZString target = GetRelativePath(item);
        ZString inTheWay = target;
        while (!inTheWay.IsEmpty() && IsGone(folder.Locate(inTheWay)))
            inTheWay = GetDirectory(inTheWay);
        const bool needsFolder = inTheWay != target || item.GetName() == "dir";
        if (inTheWay.IsEmpty() || (needsFolder && ZFile::IsFolder(folder.Locate(inTheWay))))
            return {};
        const ZString root = folder.Locate(inTheWay);
        bool isOwn = true;
        std::set<ZString> found;
        ZFile::WalkTree(root, [&](const ZString& place, bool isFolder) {
            const ZString path = inTheWay + place.Mid(root.Length());
            // The sounds of other addons in a folder are not the addon's to delete.
            isOwn &= isFolder
                || (folder.Recognize(path) && !IsOthers(place) && (path == inTheWay || list.files.contains(path)));
            // One file takes the place of another in one step.
            if (isFolder || needsFolder || path != target)
                found.insert(path);
        });
        if (!isOwn)
            return root;
        giveWay.merge(found);
        return {};
    }

    // Gives the index without what the user has there, the marks that the files will get, and what gives way to them.
    ZXmlItem ChooseItems(const Part& part, ZAddonFolder& folder, ZAddonList& list, ZAddonMarks& planned,
        std::set<ZString>& giveWay, ZKnownByPath& known)
    {
        ZXmlItem chosen;
        ZXmlItem merged;
        for (const ZXmlItem& item : part.index->SubItems("dir"))
            if (!folder.LeadsOut(GetRelativePath(item)) && FindObstacle(item, folder, list, giveWay).IsEmpty())
                chosen.AddSubItem(item);
        for (const ZXmlItem& item : part.index->SubItems("file")) {
            const ZString relative = GetRelativePath(item);
            // A list that an addon brings could claim any sound of the user's.
            if (IsAmongAddonLists(relative))
                continue;
            const ZString path = folder.Locate(relative);
            m_keptFiles.erase(path);
            if (part.part == ZAddonPart::Devices && HasExtension(path, u"presets")) {
                merged.AddSubItem(item);
                continue;
            }
            const bool leadsOut = folder.LeadsOut(relative);
            // Without the link, an installation would bring the file.
            const ZString obstacle = leadsOut ? folder.FindLink(relative) : FindObstacle(item, folder, list, giveWay);
            const ZFileMark same = obstacle.IsEmpty() ? ZFileMark() : ReadIfSame(item, path);
            // On a drive that takes no times, a killed installation has left files that no mark fits.
            const auto [first, last] = list.files.equal_range(relative);
            const bool wasPlanned = std::any_of(first, last, [](const auto& file) { return file.second.IsKnown(); });
            // Another user's serves both, and stays his while an addon of his has it, or where only he may change it.
            const auto isFree = [&] { return !IsOthers(path) || (CanReplace(path) && !folder.Recognize(relative)); };
            if (obstacle.IsEmpty() || (same.IsKnown() && !leadsOut && (list.isRebuilt || wasPlanned) && isFree())) {
                const ZFileMark mark
                    = {item.GetAttributeInt64("filesize"), m_time.ToSeconds() - ZDateTime::SecondsAt1970, {}};
                planned[relative] = mark;
                folder.AddKnown(relative, known[relative]);
                known[relative].push_back(mark.AsStatus());
                if (same.IsKnown())
                    known[relative].push_back(same.AsStatus());
                chosen.AddSubItem(item);
                continue;
            }
            // Of one of the addon's that he has changed, the mark stays: he may take that back.
            if (!list.files.contains(relative))
                list.files.emplace(relative, ZFileMark());
            if (same.IsKnown())
                m_commonFiles.insert(relative);
            else
                m_keptFiles.insert(obstacle);
        }
        // When all the rest has come.
        for (const ZXmlItem& item : merged)
            chosen.AddSubItem(item);
        for (const ZString& path : giveWay)
            folder.AddKnown(path, known[path]);
        return chosen;
    }

    const ZAddonJob& m_job;
    const ZAddonTarget& m_target;
    ZDialogs& m_dialogs;
    DownloadProgress& m_progress;
    ZPackage m_package;
    std::vector<Part> m_parts;
    ZAddonRecord m_record;
    const ZDateTime m_time = ZDateTime::NowUtc();
    std::set<ZString> m_keptFiles;
    std::set<ZString> m_missingFiles;
    // What was there already, and serves this addon, too.
    std::set<ZString> m_commonFiles;
    bool m_hasWritten = false;
};

}

ZAddonResult InstallAddon(const ZAddonJob& job, ZAddonTarget target, ZDialogs& dialogs, DownloadProgress& progress)
{
    WriteToLog("\nINSTALLING " + job.path);
    progress.Report(ZFormat("Installing {0}...", job.name), 0);
    WriteToLog("  name " + job.name);
    try {
        if (!IsAddonFile(job.path))
            throw ZException("Unknown addon type " + job.path);
        const bool isPack = IsDrumPack(job.path);
        WriteToLog(isPack ? "  installing Thrumwell pack" : "  installing product");
        if (!isPack)
            target.sampleRoot = EnsureSampleRoot(target, dialogs);
        ZAddonResult result;
        try {
            AddonInstallation installation(job, target, dialogs, progress);
            result = isPack ? installation.InstallThrumwellPack() : installation.InstallZTonewrightProduct();
            // The safe answer to an open question may have left something out.
            progress.ThrowIfClosing();
        } catch (const ZException& exception) {
            const ZString message = ZFormat(
                "Error installing {0} '{1}'.\n\n{2}", isPack ? "pack" : "product", job.path, exception.GetMessage());
            if (const auto* lackOfRoom = dynamic_cast<const ZLackOfRoom*>(&exception))
                throw ZLackOfRoom(message, lackOfRoom->GetFolder());
            throw ZException(message, exception.GetCode());
        }
        WriteToLog("  success");
        progress.Report(ZFormat("Installation of {0} addon finished successfully.", job.name), 0);
        return result;
    } catch (const ZException& exception) {
        WriteToLog("  Exception " + exception.GetMessage());
        progress.Report(ZFormat("Installation of {0} addon failed.", job.name), 0);
        throw;
    }
}
