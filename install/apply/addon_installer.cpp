#include "install/apply/addon_installer.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "data/stream/md5.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include "install/apply/file_status.h"
#include "install/apply/preset_file_merger.h"
#include "install/apply/shared_folders.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <optional>

static constexpr const char* Sampler = "ZTonewright";

static bool IsDrumPack(const ZString& path)
{
    return HasExtension(path, u"thrumwellpack");
}

bool IsAddonFile(const ZString& path)
{
    return IsDrumPack(path) || HasExtension(path, u"zproduct");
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

namespace {

class AddonInstallation {
public:
    AddonInstallation(const ZAddonJob& job, const ZAddonTarget& target, ZDialogs& dialogs, DownloadProgress& progress)
        : m_job(job)
        , m_target(target)
        , m_dialogs(dialogs)
        , m_progress(progress)
        , m_record(ZFile::CombinePath(GetInstallLogPath(), GetFileName(job.path) + ".xml"), target)
        , m_isRecordDamaged(!IsGone(m_record.path) && !m_record.problem.IsEmpty())
        , m_keptFiles(job.keptFiles)
    {
        m_record.name = job.name;
    }

    void InstallThrumwellPack()
    {
        if (!m_job.isVerified)
            TestPack();
        m_progress.Report(ZFormat("Installing pack {0}", GetFileName(m_job.path)), 0);
        m_package.Open(m_job.path);
        Extract(m_package, "Thrumwell");
    }

    void InstallZTonewrightProduct()
    {
        m_package.Open(m_job.path);
        const ZString product = m_record.product = m_package.GetAttributeText("PluginID", Sampler);
        // The list's name tells a removal the folder.
        const ZString devicesKind = EqualNoCaseFolded(product, ZString(Sampler)) ? Sampler : "Devices";
        const ZXmlItem* devices = m_package.FindSubItem("Devices");
        const ZXmlItem* samples = m_package.FindSubItem("Samples");
        // An update that fails is tried again at each start, and must not merge its presets each time. So the samples,
        // for which the drive may be full, come first.
        if (devices)
            CheckFolder(devicesKind);
        ZFile::CreatePath(m_record.GetPresentFolder(devicesKind).GetPath());
        if (samples) {
            m_progress.Report("Installing samples", 0);
            Extract(*samples, "Samples");
        }
        if (ZXmlItem* presets = m_package.FindSubItem("Presets")) {
            m_progress.Report("Installing presets", 0);
            AddPresets(JoinUntrustedPath(GetSystemPath(ZFolder::UserData), product + ".presets"), *presets, m_dialogs);
        }
        if (devices) {
            m_progress.Report("Installing devices", 0);
            Extract(*devices, devicesKind, true);
        }
        m_record.Save();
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

    // Throws when the folder's drive is away, or may be another one.
    void CheckFolder(const ZString& kind) const
    {
        const ZRecordedFolder present = m_record.GetPresentFolder(kind);
        CheckFolder(kind, present, ZAddonFiles(present.GetPath(), m_target));
    }
    void CheckFolder(const ZString& kind, const ZRecordedFolder& present, const ZAddonFiles& recorded) const
    {
        const ZString& folder = present.GetPath();
        // Otherwise the files would go to the disk below, and vanish when the drive is back.
        if (recorded.IsAway() || !present.GetProblem().IsEmpty())
            throw ZException(DescribeOutOfReach(folder));
        if (recorded.LacksNeeded(kind, m_job.earlierRecords))
            throw ZException(ZFormat(
                "Files of the addon that the update needs are missing in the folder \"{0}\". If this is the right "
                "drive, install the addon again: double-click \"Installed version\" on its tile first. Otherwise mount "
                "the right one.",
                folder));
    }

    void Extract(const ZXmlItem& index, const ZString& kind, bool mergesPresets = false)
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
        const ZRecordedFolder present = m_record.GetPresentFolder(kind);
        const ZString& folder = present.GetPath();
        ZAddonFiles recorded(folder, m_target);
        // The drive may have gone during a question.
        CheckFolder(kind, present, recorded);
        ZFile::CreatePath(folder);
        ZAddonFolder installed = {kind, present, m_record.GetDrive(present)};
        const size_t answers = m_updated.size();
        const ZXmlItem chosen = ChooseItems(index, recorded, installed, mergesPresets);
        // Another drive may be there by now, with files of the user's. Where nobody can tell, a question gives him the
        // time to exchange them. The answer stands.
        if (m_updated.size() > answers || m_record.GetDrive(present) != installed.drive)
            return Extract(index, kind, mergesPresets);
        // The drive may have gone meanwhile.
        CheckFolder(kind, present, recorded);
        options.index = &chosen;
        std::map<ZString, ZString> digests;
        options.time = m_time;
        options.onWritten = [&](const ZXmlItem& item, const ZString& digest) {
            digests[item.GetAttributeText("path")] = digest;
            m_hasWritten = true;
        };
        // Before the first file, so that a killed installation can be taken back, too.
        ZAddonRecord planned = m_record;
        planned.Add(installed, false);
        planned.Save();
        const auto recordWritten = [&](bool isComplete) {
            std::erase_if(installed.entries, [&](ZAddonEntry& entry) {
                const ZString path = installed.Locate(entry);
                const auto digest = digests.find(entry.path);
                if (digest == digests.end()) {
                    // Never written. Of an installation that has written a part, the rest tells that it isn't complete.
                    if (!isComplete && m_hasWritten)
                        return false;
                    // One that has written nothing must not pass for one that found all.
                    return IsGone(path)
                        || (!isComplete
                            && (entry.kind == ZAddonEntry::Kind::Found || entry.kind == ZAddonEntry::Kind::Kept));
                }
                entry.mark.digest = digest->second;
                // After a failure the former file may still be there.
                if (isComplete || entry.mark.Matches(path))
                    recorded.UpdateMark(path, entry.mark);
                return false;
            });
            m_record.Add(installed, isComplete);
            m_record.Save();
            recorded.Save(m_record.path);
        };
        try {
            ExtractPackage(m_package, folder, options);
        } catch (const ZException& exception) {
            // By the files that were written, a removal notices another drive in the place of theirs.
            Attempt("Save installation log", [&] { recordWritten(false); });
            // An update leaves an addon that can be used, and is tried again.
            if (!m_job.earlierRecords.empty() || !m_hasWritten)
                throw;
            throw ZException(exception.GetMessage()
                    + "\n\nWhat has been written so far takes up room. \"Uninstall addons\" removes it.",
                exception.GetCode());
        }
        recordWritten(true);
    }

    // Gives the index without the files of the user and of other addons, and lists what it will install.
    ZXmlItem ChooseItems(
        const ZXmlItem& index, const ZAddonFiles& recorded, ZAddonFolder& installed, bool mergesPresets)
    {
        const ZString& folder = installed.place->GetPath();
        ZXmlItem chosen;
        ZXmlItem merged;
        for (const ZXmlItem& item : index.SubItems("dir")) {
            chosen.AddSubItem(item);
            if (const ZString path = item.GetAttributeText("path"); IsGone(JoinUntrustedPath(folder, path)))
                installed.entries.push_back({ZAddonEntry::Kind::Folder, path});
        }
        for (const ZXmlItem& item : index.SubItems("file")) {
            const ZString relative = item.GetAttributeText("path");
            const ZString path = JoinUntrustedPath(folder, relative);
            const bool isGone = IsGone(path);
            const bool isMerged = mergesPresets && HasExtension(path, u"presets");
            const ZString otherAddon = recorded.FindOtherAddon(path, m_record);
            const ZFileMark* present = isGone ? nullptr : recorded.FindInstalled(path);
            ZFileMark packed = {item.GetAttributeInt64("filesize"), m_time.ToSeconds() - ZDateTime::SecondsAt1970, {}};
            // Both files may be large, so each is read once at most.
            const auto readDigest = [&] {
                if (packed.digest.IsEmpty()) {
                    m_progress.ThrowIfClosing();
                    m_progress.Show(ZFormat("Checking what is there of {0}...", GetFileName(m_job.path)), 0);
                    packed.digest = ReadDigest(m_package, item);
                }
                return packed.digest;
            };
            std::optional<bool> comparison;
            const auto isSame = [&] {
                if (!comparison)
                    comparison
                        = ZFile::IsFile(path) && ZFile::GetSize(path) == packed.size && HasDigest(path, readDigest());
                return *comparison;
            };
            // What the record can't prove, or has lost by damage, can still be recognised, and so is what addons share.
            const bool isOwn = isGone || (present && otherAddon.IsEmpty())
                || ((m_isRecordDamaged || recorded.Contains(path)) && isSame())
                || (otherAddon.IsEmpty() && recorded.IsCopyOf(m_job.name, path)) || (present && IsUpdateOf(otherAddon));
            if (isOwn)
                // Without a digest it isn't written yet.
                installed.entries.push_back({.path = relative, .mark = {packed.size, packed.time, {}}});
            m_keptFiles.erase(path);
            if (isOwn || isMerged)
                (isMerged ? merged : chosen).AddSubItem(item);
            else if (isSame()) {
                // By its own time it is known again without being read.
                packed.time = ZFile::GetTimes(path).lastWrite.ToSeconds() - ZDateTime::SecondsAt1970;
                installed.entries.push_back({ZAddonEntry::Kind::Found, relative, packed});
            } else {
                // It is the user's when he has changed it since.
                m_keptFiles[path] = present ? otherAddon : ZString();
                if (present)
                    installed.entries.push_back({.path = relative, .mark = *present, .isBorrowed = true});
                else
                    installed.entries.push_back(
                        {ZAddonEntry::Kind::Kept, relative, {packed.size, packed.time, readDigest()}});
            }
        }
        // When all the rest has come.
        for (const ZXmlItem& item : merged)
            chosen.AddSubItem(item);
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

    const ZAddonJob& m_job;
    const ZAddonTarget& m_target;
    ZDialogs& m_dialogs;
    DownloadProgress& m_progress;
    ZPackage m_package;
    ZAddonRecord m_record;
    const bool m_isRecordDamaged;
    const ZDateTime m_time = ZDateTime::NowUtc();
    ZKeptFiles m_keptFiles;
    bool m_hasWritten = false;
    // The user's answers.
    std::map<ZString, bool> m_updated;
};

}

ZKeptFiles InstallAddon(const ZAddonJob& job, ZAddonTarget target, ZDialogs& dialogs, DownloadProgress& progress)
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
        AddonInstallation installation(job, target, dialogs, progress);
        try {
            isPack ? installation.InstallThrumwellPack() : installation.InstallZTonewrightProduct();
            // The safe answer to an open question may have left something out.
            progress.ThrowIfClosing();
        } catch (const ZException& exception) {
            throw ZException(ZFormat("Error installing {0} '{1}'.\n\n{2}", isPack ? "pack" : "product", job.path,
                                 exception.GetMessage()),
                exception.GetCode());
        }
        WriteToLog("  success");
        progress.Report(ZFormat("Installation of {0} addon finished successfully.", job.name), 0);
        return installation.TakeKeptFiles();
    } catch (const ZException& exception) {
        WriteToLog("  Exception " + exception.GetMessage());
        progress.Report(ZFormat("Installation of {0} addon failed.", job.name), 0);
        throw;
    }
}
