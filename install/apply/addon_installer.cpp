#include "install/apply/addon_installer.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/stream/md5.h"
#include "data/package/package.h"
#include "data/file/safe_path.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>
#include <set>
#include "install/apply/preset_file_merger.h"
#include "install/apply/file_status.h"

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
    const ZString drums = GetThrumwellFactoryPath();
    const ZString samples = GetSampleRoot();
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
    const ZString path = JoinUntrustedPath(GetSystemPath(ZFolder::UserData), name);
    ZFile::CreatePath(path);
    return path;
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

// Of an item of a record's list. Older records have the path as the value.
static ZString GetListedPath(const ZXmlItem& item)
{
    return item.GetAttributeText("path", item.GetValue().ToText());
}

// --- Installation ---

namespace {

class AddonInstallation {
public:
    AddonInstallation(const ZString& path, const ZString& name, const ZAddonTarget& target, ZDialogs& dialogs,
        DownloadProgress& progress)
        : m_path(path)
        , m_target(target)
        , m_dialogs(dialogs)
        , m_progress(progress)
    {
        m_record.SetAttribute("name", name);
    }

    void InstallThrumwellPack()
    {
        try {
            TestPack();
            m_progress.Report(ZFormat("Installing pack {0}", GetFileName(m_path)), 0);
            m_package.Open(m_path);
            m_record.SetAttribute("type", "Thrumwell");
            Extract(m_package, GetThrumwellFactoryPath(), "Thrumwell");
            SaveRecord();
        } catch (const ZException& exception) {
            throw ZException(
                ZFormat("Error installing pack '{0}'.\n\n{1}", m_path, exception.GetMessage()), exception.GetCode());
        }
    }

    void InstallZTonewrightProduct()
    {
        const ZString sampleRoot = EnsureSampleRoot(m_target, m_dialogs);
        m_package.Open(m_path);
        const ZString product = m_package.GetAttributeText("PluginID", Sampler);
        const ZString devicesPath = GetProductDevicesPath(product);
        m_record.SetAttribute("type", product);
        m_record.SetAttribute("PluginID", product);
        if (ZXmlItem* presets = m_package.FindSubItem("Presets")) {
            m_progress.Report("Installing presets", 0);
            AddPresets(JoinUntrustedPath(GetSystemPath(ZFolder::UserData), product + ".presets"), *presets);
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
        SaveRecord();
    }

    // What a failed installation has written can be removed, too.
    void SavePartialRecord()
    {
        if (m_record.GetSubItemCount())
            Attempt("Save installation log", [&] { SaveRecord(); });
    }

private:
    // Against the list that was fetched with it, if there is one.
    void TestPack()
    {
        if (!ZFile::Exists(m_path + ".md5"))
            return;
        ZFileStream list(m_path + ".md5");
        ZString digest = list.ReadLineText();
        digest.Trim();
        const int64_t size = ParseInt(list.ReadLineText());

        const ZString status = ZFormat("Testing pack {0}", GetFileName(m_path));
        m_progress.Report(status, 0);
        ZFileStream pack(m_path);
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
        ZFile::CreatePath(folder);
        ZXmlItem& list = m_record.AddSubItem(listName);
        list.SetAttribute("folder", folder);
        RecordNewFiles(index, list);
        ZExtractOptions options = {
            .index = &index,
            .record = &list,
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
        ExtractPackage(m_package, folder, options);
    }

    // Saves what is about to come, so that a killed installation can be taken back, too.
    void RecordNewFiles(const ZXmlItem& index, ZXmlItem& list)
    {
        for (const char* kind : {"dir", "file"})
            for (const ZXmlItem& item : index.SubItems(kind))
                if (const ZString path = item.GetAttributeText("path");
                    IsGone(JoinUntrustedPath(list.GetAttributeText("folder"), path)))
                    list.AddSubItem(kind).SetAttribute("path", path);
        SaveRecord();
        list.ClearSubItems();
    }

    // What an earlier installation of the same file has put elsewhere, or in addition, stays on record.
    void SaveRecord()
    {
        const ZString path = ZFile::CombinePath(GetInstallLogPath(), GetFileName(m_path) + ".xml");
        ZXmlItem record = m_record;
        ZXmlItem former;
        Attempt("Read installation log", [&] { former.LoadFromFile(path); });
        std::set<ZString> known;
        const auto isNew = [&](const ZXmlItem& list, const ZXmlItem& item) {
            return known.insert(list.GetName() + u'\n' + list.GetAttributeText("folder") + u'\n' + GetListedPath(item))
                .second;
        };
        for (const ZXmlItem& list : m_record)
            for (const ZXmlItem& item : list)
                isNew(list, item);
        for (const ZXmlItem& list : former) {
            ZXmlItem rest = list;
            rest.ClearSubItems();
            for (const ZXmlItem& item : list)
                if (isNew(list, item))
                    rest.AddSubItem(item);
            if (rest.GetSubItemCount())
                record.AddSubItem(rest);
        }
        SaveXmlToFile(record, path);
    }

    const ZString& m_path;
    const ZAddonTarget& m_target;
    ZDialogs& m_dialogs;
    DownloadProgress& m_progress;
    ZPackage m_package;
    ZXmlItem m_record{"Installation"};
};

}

void InstallAddon(
    const ZString& path, const ZString& name, const ZAddonTarget& target, ZDialogs& dialogs, DownloadProgress& progress)
{
    WriteToLog("\nINSTALLING " + path);
    progress.Report(ZFormat("Installing {0}...", name), 0);
    WriteToLog("  name " + name);
    AddonInstallation installation(path, name, target, dialogs, progress);
    try {
        if (!IsAddonFile(path))
            throw ZException("Unknown addon type " + path);
        WriteToLog(IsDrumPack(path) ? "  installing Thrumwell pack" : "  installing product");
        IsDrumPack(path) ? installation.InstallThrumwellPack() : installation.InstallZTonewrightProduct();
    } catch (const ZException& exception) {
        WriteToLog("  Exception " + exception.GetMessage());
        installation.SavePartialRecord();
        throw;
    }
    WriteToLog("  success");
    progress.Report(ZFormat("Installation of {0} addon finished successfully.", name), 0);
}

// --- Removal ---

int32_t GetRemovalWeight(const ZXmlItem& record)
{
    return std::max(record.GetAttributeInt("count", 1000), 1);
}

namespace {

// The files of all installed addons but the one.
std::set<ZString> FindFilesOfOthers(const ZString& recordPath)
{
    std::set<ZString> files;
    for (const ZString& path : ZFile::GetFileList(GetInstallLogPath(), {}, {})) {
        ZXmlItem record;
        if (path != recordPath)
            Attempt("Read installation log", [&] { record.LoadFromFile(path); });
        for (const ZXmlItem& list : record)
            for (const ZXmlItem& item : list.SubItems("file"))
                Attempt("Find file",
                    [&] { files.insert(JoinUntrustedPath(list.GetAttributeText("folder"), GetListedPath(item))); });
    }
    return files;
}

class AddonRemoval {
public:
    AddonRemoval(
        const ZXmlItem& record, std::set<ZString> filesOfOthers, DownloadProgress& progress, double start, double end)
        : m_filesOfOthers(std::move(filesOfOthers))
        , m_status(ZFormat("Uninstalling {0}...", record.GetAttribute("name").ToText()))
        , m_step((end - start) / GetRemovalWeight(record))
        , m_end(end)
        , m_value(start)
        , m_progress(progress)
    {
        m_progress.Report(m_status, start);
    }

    // The list may have been changed by anybody: what leads out of the folder is left alone.
    void RemoveListedFiles(const ZString& folder, const ZXmlItem& list)
    {
        if (!folder.StartsWith(u"/")) {
            failures.push_back("The folder of the files is not known any more.");
            return;
        }
        std::set<ZString> folders;
        for (const ZXmlItem& item : list) {
            m_progress.ThrowIfClosing();
            try {
                const ZString path = JoinUntrustedPath(folder, GetListedPath(item));
                if (EqualNoCaseFolded(item.GetName(), u"dir")) {
                    folders.insert(path);
                } else if (EqualNoCaseFolded(item.GetName(), u"file")) {
                    RemoveFile(path);
                    folders.insert(GetDirectory(path));
                }
            } catch (const ZException& exception) {
                WriteToLog(exception.GetMessage());
            }
        }
        // The inner ones first, and upwards as long as nothing else is there.
        for (auto path = folders.rbegin(); path != folders.rend(); ++path)
            for (ZString empty = *path; empty.Length() > folder.Length(); empty = GetDirectory(empty))
                if (!Attempt("Remove folder", [&] { ZFile::RemoveFolder(empty); }))
                    break;
    }

    ZStringArray failures;

private:
    void RemoveFile(const ZString& path)
    {
        m_progress.Show(m_status, std::min(m_value += m_step, m_end));
        // Older records name files into which presets were only merged.
        if (IsGone(path) || HasExtension(path, u"presets") || m_filesOfOthers.contains(path))
            return;
        try {
            ZFile::Delete(path);
        } catch (const ZException& exception) {
            failures.push_back(exception.GetMessage());
        }
    }

    const std::set<ZString> m_filesOfOthers;
    const ZString m_status;
    const double m_step;
    const double m_end;
    double m_value;
    DownloadProgress& m_progress;
};

}

void UninstallAddon(const ZString& recordPath, const ZAddonTarget& target, DownloadProgress& progress,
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
    if (record.GetAttributeText("name").IsEmpty())
        record.SetAttribute("name", GetFileTitle(recordPath));
    AddonRemoval removal(record, FindFilesOfOthers(recordPath), progress, progressStart, progressEnd);
    // Older records don't name the folder of a list: the present one is the best guess.
    auto remove = [&](const char* listName, auto&& getFolder) {
        for (const ZXmlItem& list : record.SubItems(listName))
            removal.RemoveListedFiles(
                list.HasAttribute("folder") ? list.GetAttributeText("folder") : getFolder(), list);
    };
    remove("Samples", [&] { return target.sampleRoot; });
    remove("Thrumwell", [] { return GetThrumwellFactoryPath(); });
    remove(Sampler, [] { return GetProductDevicesPath(Sampler); });
    remove("Devices", [&] { return GetProductDevicesPath(record.GetAttributeText("PluginID", Sampler)); });
    remove("ZXXX", [] { return GetProductDevicesPath("ZXXX"); });
    if (!removal.failures.empty())
        throw ZException(Join(removal.failures, u"\n"));
    ZFile::Delete(recordPath);
    progress.Report(ZFormat("Uninstallation of {0} completed successfully.", record.GetAttributeText("name")), 0);
}
