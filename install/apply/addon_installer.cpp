#include "install/apply/addon_installer.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/foreign_file.h"
#include "data/file/room.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "data/stream/md5.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include "install/apply/addon_plan.h"
#include "install/apply/preset_file_merger.h"
#include "install/apply/shared_folders.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>
#include <optional>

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
    const ZAddonList list(folder.GetPath(), job.firstFile);
    return list.BelongsToOthers() && list.version < job.version ? list.DescribeOwner() : list.GetLinkProblem();
}

ZString FindAddonRefusal(const ZAddonJob& job, const ZString& type, const ZAddonTarget& target)
{
    const ZAddonRecord record(job.firstFile);
    for (const ZAddonPart part : {ZAddonPart::Samples, ZAddonPart::Drums}) {
        const bool isOfType = EqualNoCaseFolded(type, part == ZAddonPart::Drums ? u"Thrumwell" : u"ZTonewright");
        if (!(record.Exists() ? record.Has(part) : isOfType))
            continue;
        const ZString refusal = FindRefusal(job, part, target.GetFolder(part));
        if (!refusal.IsEmpty())
            return refusal;
    }
    return {};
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

using StepKind = ZAddonStep::Kind;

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
        m_parts.try_emplace(ZAddonPart::Drums, m_package, m_target.GetFolder(ZAddonPart::Drums));
        return Install();
    }

    ZAddonResult InstallZTonewrightProduct()
    {
        OpenPackage();
        ZString product = m_package.GetAttributeText("PluginID", "ZTonewright");
        for (const char* known : {"ZTonewright", "ZXXX"})
            if (EqualNoCaseFolded(product, ZString(known)))
                product = known;
        const ZString devicesPath = GetProductDevicesPath(product);
        ZFile::CreatePath(devicesPath);
        if (const ZXmlItem* samples = m_package.FindSubItem("Samples"))
            m_parts.try_emplace(ZAddonPart::Samples, *samples, m_target.GetFolder(ZAddonPart::Samples));
        if (const ZXmlItem* devices = m_package.FindSubItem("Devices"))
            m_parts.try_emplace(ZAddonPart::Devices, *devices, ZRecordedFolder(devicesPath));
        return Install(JoinUntrustedPath(GetSystemPath(ZFolder::UserData), product + ".presets"));
    }

private:
    // What goes to one folder.
    struct Part {
        const ZXmlItem& items;
        ZRecordedFolder place;
        ZAddonFolder* folder = nullptr;
        ZAddonPlan plan = {};
    };

    void OpenPackage()
    {
        m_package.Open(m_job.path);
        // A download is this user's file. Whoever may write to its folder can put another one there meanwhile.
        if (m_job.isVerified && m_package.BelongsToOthers())
            throw ZException("Another user has exchanged the file since it was downloaded.", ZErrorCode::Refused);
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

    ZAddonResult Install(const ZString& presetsPath = {})
    {
        // All sounds of the addon get the version, whatever the file brings.
        static const ZXmlItem nothing;
        for (const ZAddonPart part : {ZAddonPart::Samples, ZAddonPart::Drums})
            if (m_record.Has(part))
                m_parts.try_emplace(part, nothing, m_target.GetFolder(part));
        CheckFolders();
        if (m_job.neededVersion)
            if (const int32_t version = FindInstalledVersion(m_record, m_target); version < m_job.neededVersion)
                return {version, m_keptFiles};
        PlanAll();
        // The drive may have gone meanwhile.
        CheckFolders();

        for (auto& [kind, part] : m_parts)
            InstallPart(kind, part);
        // Last, since an update that fails is tried again at each start, and must not merge its presets each time.
        if (ZXmlItem* presets = presetsPath.IsEmpty() ? nullptr : m_package.FindSubItem("Presets")) {
            m_progress.Report("Installing presets", 0);
            AddPresets(presetsPath, *presets, m_dialogs);
        }
        SaveRecord(m_job.version);
        return {m_job.version, m_keptFiles};
    }

    void CheckFolders() const
    {
        for (const auto& [kind, part] : m_parts) {
            const ZString refusal = FindRefusal(m_job, kind, part.place);
            if (!refusal.IsEmpty())
                throw ZException(refusal);
        }
    }

    void SaveRecord(int32_t version)
    {
        m_record.SetName(m_job.name);
        m_record.SetVersion(version);
        m_record.Save();
    }

    // --- First pass: only reads, so a refusal leaves all as it was ---

    void PlanAll()
    {
        m_progress.Report(ZFormat("Checking what is there of {0}...", m_job.name), 0);
        std::vector<ZNewFile> newFiles;
        for (auto& [kind, part] : m_parts) {
            part.folder = &OpenFolder(part.place.GetPath());
            ZAddonList& list = part.folder->GetList(m_job.firstFile);
            if (list.BelongsToOthers())
                continue;
            // The user may have moved the sounds alone.
            list.isRebuilt |= IsGone(list.GetPath()) && m_record.Has(kind);
            part.plan = PlanInstallation(m_package, part.items, kind, *part.folder, list);
            RefuseClosedFolders(part, list);
            for (const ZAddonStep& step : part.plan) {
                const ZString place = part.folder->Locate(step.path);
                if (step.item)
                    newFiles.push_back({place, step.item->GetAttributeInt64("filesize"), step.kind == StepKind::Merge});
                m_keptFiles.erase(place);
                if (!step.obstacle.IsEmpty() && m_keptFiles.insert(step.obstacle).second)
                    WriteToLog(ZFormat("    Leaving \"{0}\"", step.obstacle));
            }
        }
        RequireRoom(newFiles, "addon " + m_job.name);
    }

    // Samples and drums may go to the same folder, which has one list of the addon.
    ZAddonFolder& OpenFolder(const ZString& path)
    {
        for (ZAddonFolder& folder : m_folders)
            if (folder.GetPath() == path || ZFile::IsSame(folder.GetPath(), path))
                return folder;
        return m_folders.emplace_back(path);
    }

    static void RefuseClosedFolders(const Part& part, const ZAddonList& list)
    {
        std::set<ZString> folders = {GetDirectory(list.GetPath())};
        for (const ZAddonStep& step : part.plan)
            if (step.item)
                folders.insert(GetDirectory(part.folder->Locate(step.path)));
        // The outer ones first: the command that gives them back to the user serves those in them, too.
        std::set<ZString> present;
        for (ZString folder : folders) {
            while (IsGone(folder))
                folder = GetDirectory(folder);
            present.insert(folder);
        }
        std::ranges::for_each(present, RefuseClosedFolder);
    }

    // --- Second pass: does what was planned ---

    void InstallPart(ZAddonPart kind, const Part& part)
    {
        m_record.AddFolder(kind, part.place);
        ZAddonList& list = part.folder->GetList(m_job.firstFile);
        if (list.BelongsToOthers())
            return;
        m_progress.Report(kind == ZAddonPart::Drums ? ZString(ZFormat("Installing pack {0}", GetFileName(m_job.path)))
                : kind == ZAddonPart::Samples       ? ZString("Installing samples")
                                                    : ZString("Installing devices"),
            0);
        // Before the first file changes: after a kill, the list knows each as it was and as it should be.
        EnterPlan(part.plan, list);
        list.version = std::min(list.version, m_job.version - 1);
        list.Save();
        // Of sounds the list tells how far they have come here, and another folder may still have them. Of devices only
        // the record does.
        const int32_t version = m_record.GetVersion();
        SaveRecord(kind == ZAddonPart::Devices ? std::min(version, m_job.version - 1) : version);

        ZXmlItem items;
        for (const ZAddonStep& step : part.plan) {
            if (Delete(step, *part.folder))
                list.files.erase(step.path);
            if (step.item)
                items.AddSubItem(*step.item);
        }
        if (items.GetSubItemCount())
            Write(kind, items, part.place.GetPath(), list);
        list.version = m_job.version;
        list.Save();
    }

    void EnterPlan(const ZAddonPlan& plan, ZAddonList& list) const
    {
        list.name = m_job.name;
        for (const ZAddonStep& step : plan) {
            if (step.kind == StepKind::CreateFolder)
                list.folders.insert(step.path);
            if (step.kind == StepKind::Write)
                list.SetMark(step.path, GetNewMark(*step.item));
            if (step.kind == StepKind::Write && step.mark.IsKnown())
                list.files.emplace(step.path, step.mark);
            if (step.kind == StepKind::Keep)
                list.SetMark(step.path, step.mark);
            // Of one of the addon's that the user has changed, the mark stays: he may take that back.
            if (step.kind == StepKind::Leave && !list.files.contains(step.path))
                list.files.emplace(step.path, ZFileMark());
        }
    }

    // Without a digest, the file is known by its time and size.
    ZFileMark GetNewMark(const ZXmlItem& item, const ZString& digest = {}) const
    {
        return {item.GetAttributeInt64("filesize"), m_time.ToSeconds() - ZDateTime::SecondsAt1970, digest};
    }

    // Gives the list's marks their digests.
    void Write(ZAddonPart kind, const ZXmlItem& items, const ZString& folder, ZAddonList& list)
    {
        ZString status;
        ZExtractOptions options = {
            .index = &items,
            .rights = platform::Rights::AsAround,
            .time = m_time,
            .onWritten =
                [&](const ZXmlItem& item, const ZString& digest) {
                    m_hasWritten = true;
                    // Presets that were merged are the user's.
                    if (const ZString path = GetAddonPath(item); list.HasBrought(path))
                        list.SetMark(path, GetNewMark(item, digest));
                },
            .showStatus = [&](const ZString& text) { status = text; },
            .showProgress =
                [&](int64_t done, int64_t total) {
                    m_progress.ThrowIfClosing();
                    m_progress.Show(status, double(done) / double(total));
                },
        };
        if (kind == ZAddonPart::Devices)
            options.mergePresets = [&](const ZString& path, ZStream& content) {
                MergePresetFile(path, content, std::nullopt, m_dialogs);
            };
        // Nobody can unmount the drive while a file there is open.
        const ZFileStream openList(list.GetPath());
        try {
            ExtractPackage(m_package, folder, options);
        } catch (const ZException& exception) {
            // An update leaves an addon that can be used, and is tried again.
            if (m_job.version > 1 || !m_hasWritten)
                throw;
            throw ZException(exception.GetMessage()
                    + "\n\nWhat has been written so far takes up room. \"Uninstall addons\" removes it.",
                exception.GetCode());
        }
    }

    const ZAddonJob& m_job;
    const ZAddonTarget& m_target;
    ZDialogs& m_dialogs;
    DownloadProgress& m_progress;
    ZPackage m_package;
    ZAddonRecord m_record;
    const ZDateTime m_time = ZDateTime::NowUtc();
    std::map<ZAddonPart, Part> m_parts;
    std::deque<ZAddonFolder> m_folders;
    std::set<ZString> m_keptFiles;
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
            throw ZException(ZFormat("Error installing {0} '{1}'.\n\n{2}", isPack ? "pack" : "product", job.path,
                                 exception.GetMessage()),
                exception.GetCode());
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
