#include "install/commands/self_update.h"
#include "data/file/file.h"
#include "data/file/room.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "foundation/text/units.h"
#include "install/download/file_download.h"
#include "net/website.h"
#include "platform/error.h"
#include "platform/folders.h"
#include "platform/process.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>

// The setting with the version whose setup was started last.
static constexpr const char* TriedVersion = "StartedSelfUpdate";
// The setting with the version that the last successful setup has installed.
static constexpr const char* InstalledVersion = "InstalledSelfUpdate";

namespace {

struct Setup {
    ZString version;
    ZString name;
};

}

// The newest setup of the server's list. Throws when the list is damaged.
static Setup FindManagerSetup(ZStream& content)
{
    ZXmlItem list;
    list.LoadChecked(content);
    for (const ZXmlItem& platform : list.SubItems("zharborkeep_installers")) {
        if (!EqualNoCaseFolded(platform.GetAttribute("name").ToText(), u"AVAILABLE_VERSIONS_PC"))
            continue;
        // Only the last one counts.
        for (const ZXmlItem& setup : platform.SubItems("zharborkeep"))
            if (!setup.GetNext())
                return {setup.GetAttribute("version").ToText(), setup.GetAttribute("setupname").ToText()};
    }
    throw ZException("No corresponding Harborkeep version found in HARBORKEEPDATABASE! XML is corrupted.");
}

ZString GetManagerSetupName(ZString version, const char* ending)
{
    if (const int32_t dot = version.Find(u'.'); dot >= 0)
        version.Replace(dot, 1, u"_");
    return "ZHarborkeep_" + version + ending;
}

void DeleteOtherSetups(const ZString& folder, const ZString& version)
{
    const ZString endings[] = {ZString(SetupEnding), ZString(MacSetupEnding), "_setupmac.pkg"};
    const ZString current = GetManagerSetupName(version, "_setup");
    for (const ZString& name : ZFile::GetFileList(folder, folder, {})) {
        const bool isSetup = std::ranges::any_of(endings, [&](const ZString& ending) {
            return name.StartsWith(u"ZHarborkeep_") && (name.EndsWith(ending) || name.EndsWith(ending + ".md5"));
        });
        if (isSetup && name.Find(current) < 0)
            Attempt("Delete setup", [&] { ZFile::Delete(ZFile::CombinePath(folder, name)); });
    }
}

ZString DownloadManagerSetup(const ZString& name, const ZString& folder, ZServer& server, DownloadProgress& progress,
    double progressStart, double progressEnd)
{
    const ZString path = "zharborkeep/" + name;
    const ZDownload download = {
        .name = name,
        .path = GetServerPath(path),
        .md5Path = GetServerPath(path + ".md5"),
        .localPath = JoinUntrustedPath(folder, name),
        .fetchesListAnew = true,
        .canLackList = true,
        .progressStart = progressStart,
        .progressEnd = progressEnd,
    };
    try {
        DownloadFile(server, download, progress);
    } catch (const ZException& exception) {
        if (exception.GetCode() != ZErrorCode::Transfer)
            throw ZException("Cannot save setup: " + download.localPath + u' ' + exception.GetMessage());
        throw ZException("Download error: " + exception.GetMessage() + " \nsetup file: " + name, ZErrorCode::Transfer);
    }
    return download.localPath;
}

ZString GetInstalledManager()
{
    return ZFile::CombinePath(GetSystemPath(ZFolder::Programs), "Corvinta/ZHarborkeep");
}

void LaunchSelfUpdateSetup(const ZString& path, DownloadProgress& progress)
{
    RequireRoom({{GetInstalledManager(), ZFile::GetSize(path)}}, GetFileName(path));
    WriteToLog("Launching new Harborkeep setup for update.");
    platform::ProgramResult result;
    const auto isAborted = [&] { return progress.IsAbortRequested(); };
    const int error = platform::RunProgram(ToSystemPath(path), {"/silent"}, result, isAborted);
    for (const char* ending : {"", ".md5"})
        Attempt("Delete setup", [&] { ZFile::Delete(path + ending); });
    if (error)
        throw ZException(ZFormat("Could not execute file \"{0}\": {1}", path, platform::ErrorText(error)));
    ZString reason = ZString::FromUtf8(result.errors);
    reason.Trim();
    if (result.exitCode)
        throw ZException(
            reason.IsEmpty() ? ZFormat("The setup \"{0}\" has ended with code {1}.", path, result.exitCode) : reason);
    if (!ZFile::IsFile(GetInstalledManager()))
        throw ZException(ZFormat("The setup \"{0}\" has not installed \"{1}\".", path, GetInstalledManager()));
    WriteToLog("Launched new Harborkeep setup for update.");
}

// The server chooses the name, so no file of the user's is replaced: what is started lies in a folder of ours. His
// downloads only lend what they have of it, and get a copy when they have none.
static ZString DownloadNewSetup(const ZString& name, ZServer& server, DownloadProgress& progress)
{
    const ZString folder = GetSystemPath(ZFolder::OwnTemporary);
    const ZString path = JoinUntrustedPath(folder, name);
    const ZString usersFile = ZFile::CombinePath(GetSystemPath(ZFolder::Downloads), GetFileName(path));
    const bool isSetup = path.EndsWith(ZString(SetupEnding));
    if (isSetup && ZFile::IsFile(usersFile)) {
        WriteToLog(ZFormat("\nSetup: {0} for self update already exists! User probably downloaded the latest setup "
                           "manually before and did not run it yet.",
            name));
        Attempt("Take setup", [&] {
            RequireRoom({{path, ZFile::GetSize(usersFile)}}, name);
            ZFile::Copy(usersFile, path);
        });
    }
    DownloadManagerSetup(name, folder, server, progress);
    if (isSetup && IsGone(usersFile))
        Attempt("Keep setup", [&] {
            const int64_t size = ZFile::GetSize(path);
            RequireRoom({{usersFile, size}, {GetInstalledManager(), size}}, name);
            ZFile::CreatePath(GetDirectory(usersFile));
            ZFile::Copy(path, usersFile);
            WriteToLog("Harborkeep  installer sucesfully copied to: " + usersFile);
        });
    return path;
}

static void ShowError(const ZString& text, ZDialogs& dialogs)
{
    WriteToLog(text);
    dialogs.Error(EscapeXmlText(text));
}

// Empty when the server has none that is newer than this program, or can't tell.
static std::optional<Setup> FindNewerSetup(ZInstallModel& model, const ZInstallServices& services)
{
    ZMemoryStream content;
    try {
        services.RunBehindWait("Looking for a new version of ZHarborkeep...", [&] {
            services.server.DownloadToStream(
                "/download/ZHARBORKEEPDATABASE.xml", content, [&] { return services.progress.IsAbortRequested(); });
        });
    } catch (const ZException& exception) {
        ShowError("Could not download Harborkeep version list - HARBORKEEPDATABASE.xml.\nPlease check your internet "
                  "connection.\n\n"
                + exception.GetMessage(),
            services.dialogs);
        return {};
    }
    Setup newest;
    try {
        newest = FindManagerSetup(content);
    } catch (const ZException& exception) {
        ShowError("Downloaded list of available Harborkeep versions is corrupt, self update will not work. It is "
                  "recommended to reinstall this app and send this message to our support. Error: "
                + exception.GetMessage(),
            services.dialogs);
        return {};
    }
    if (!newest.name.IsEmpty())
        model.newestManagerVersion = newest.version;
    const bool isNewer = CompareVersion(newest.version, ManagerVersion);
    WriteToLog(ZFormat("\nHarborkeep update check, is this version up to date? : {0}", int(!isNewer)));
    WriteToLog(
        ZFormat("\nHarborkeep installed version: {0}, Harborkeep newest version: {1}", ManagerVersion, newest.version));
    return isNewer ? std::optional(newest) : std::nullopt;
}

// Asks it for its help, as the setup did. A program that lacks a library since then would vanish at every start.
static bool CanRunInstalledManager()
{
    platform::ProgramResult result;
    return !platform::RunProgram(ToSystemPath(GetInstalledManager()), {"/silent", "/help"}, result, {})
        && result.exitCode == 3;
}

bool CheckSelfUpdate(ZInstallModel& model, const ZInstallServices& services)
{
    const std::optional<Setup> setup = FindNewerSetup(model, services);
    if (!setup)
        return false;
    ZXmlItem& settings = model.settings.packages;
    // Somebody has started an older program from another place.
    const bool isInstalled = setup->version == settings.GetAttributeText(InstalledVersion)
        && !ZFile::IsSame(GetInstalledManager(), ZString::FromFileName(platform::ProgramPath()))
        && CanRunInstalledManager();
    const bool wasTried = !isInstalled && setup->version == settings.GetAttributeText(TriedVersion);
    const ZString news = ZFormat("A new version {0} of ZHarborkeep is available. ", setup->version);
    if ((wasTried || !model.options.checkAutoSelfUpdate)
        && !services.dialogs.AskYesNo(EscapeXmlText(news) + "Would you like to update now ? ", !wasTried))
        return false;
    if (isInstalled)
        return true;

    WriteToLog("Performing Harborkeep self update...");
    const auto run = [&](const std::function<void()>& work) { services.RunBehindWait(news + "Updating now...", work); };
    try {
        // An update that was broken off has left its setup there.
        DeleteOtherSetups(GetSystemPath(ZFolder::OwnTemporary), setup->version);
        ZString path;
        run([&] { path = DownloadNewSetup(setup->name, services.server, services.progress); });
        // The tried version must be on the disk first: a setup that doesn't help would run again at every start.
        settings.SetAttribute(TriedVersion, setup->version);
        model.settings.Save();
        if (!model.settings.GetProblem().IsEmpty())
            throw ZException(model.settings.GetProblem());
        run([&] { LaunchSelfUpdateSetup(path, services.progress); });
        settings.SetAttribute(InstalledVersion, setup->version);
        model.settings.Save();
        return true;
    } catch (const ZCancelled&) {
        services.progress.Show({}, 0);
        return false;
    } catch (const ZException& exception) {
        services.progress.Show(exception.GetMessage(), 0);
        // The next start tries again.
        if (exception.GetCode() == ZErrorCode::Transfer) {
            WriteToLog(exception.GetMessage());
            return false;
        }
        ShowError("Cannot perform Harborkeep self update, error: " + exception.GetMessage()
                + "\nPlease download and install Harborkeep manually from:" + GetWebAddress("downloads"),
            services.dialogs);
        return false;
    }
}
