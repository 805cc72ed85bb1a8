#include "install/commands/installer.h"
#include "data/file/file.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "foundation/text/units.h"
#include "install/apply/file_status.h"
#include "install/apply/install_record.h"
#include "install/apply/name_finder.h"
#include "install/apply/old_installations.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>
#include <functional>

using RunKind = ZInstallRun::Kind;

// A product whose packages are large: choosing everything doesn't include them.
static constexpr std::u16string_view SeparateProduct = u"Thrumwell";

static constexpr const char* LookCaption = "Looking for the installed plugins...";
static constexpr const char* LookCancelled = "The search for the installed plugins has been cancelled.";

static ZPluginFiles GetFiles(const std::vector<ZPluginRow*>& rows)
{
    ZPluginFiles plugins;
    for (const ZPluginRow* row : rows)
        plugins.insert({row->name, row->GetPackageNames()});
    return plugins;
}

ZInstaller::ZInstaller(ZInstallModel& model, const ZInstallServices& services)
    : m_model(model)
    , m_services(services)
    , m_dialogs(services.dialogs)
    , m_mode(services.mode)
    , m_run(model, services)
{
}

// False while a run is going on, or when the user doesn't wait for the look at the disk.
bool ZInstaller::BeginCommand()
{
    if (IsBusy())
        return false;
    m_run.ClearMessages();
    return FinishLook() && !IsBusy();
}

void ZInstaller::LookForPlugins()
{
    m_isLooking = true;
    const ZString binaries = m_model.FindBinaries();
    const auto found = std::make_shared<ZInstalledPackage>();
    m_services.worker.RunBeside({
        [found, path = m_model.GetStatePath(binaries)] { *found = ZInstallRecord::FindInstalled(path); },
        [=, this, revision = m_model.GetRevision()](const ZString&) {
            if (revision != m_model.GetRevision())
                return;
            m_isLooking = false;
            m_model.SetInstalled(binaries, *found);
        },
    });
}

bool ZInstaller::FinishLook()
{
    const bool isOver = !m_isLooking || m_services.WaitForLook(LookCaption, [this] { return !m_isLooking; });
    if (!isOver)
        m_run.AddFailure(LookCancelled);
    return isOver;
}

// Whatever a command does in the user's folders goes beside the window. Nothing when the user doesn't wait for it.
std::optional<ZString> ZInstaller::LookAtDisk(std::function<void()> work)
{
    const std::optional<ZString> problem = m_services.LookAtDisk(LookCaption, std::move(work));
    if (!problem)
        m_run.AddFailure(LookCancelled);
    return problem;
}

bool ZInstaller::StartRun(RunKind kind, const ZPluginFormats& formats)
{
    if (m_mode.offline && !HasOfflinePackages()) {
        for (ZInstallerPackage& package : m_model.packages) {
            package.KeepInstalledVersion();
            package.ClearRequest();
        }
    }
    return m_run.Start(kind, formats);
}

bool ZInstaller::HasFile(const ZInstallerPackage& package, const ZString& version) const
{
    ZString path;
    Attempt("Package path", [&] { path = m_model.GetDownload(package, version).localPath; });
    return ZFile::IsFile(path) && ZFile::IsFile(path + ".md5");
}

// A run would wait for ever for one that is missing.
bool ZInstaller::HasOfflinePackages()
{
    bool hasAll = true;
    for (const ZInstallerPackage& package : m_model.packages) {
        if (!package.IsRequested() || HasFile(package, package.GetTargetVersion()))
            continue;
        m_run.AddMissingPackage(package);
        hasAll = false;
    }
    return hasAll;
}

// --- Formats ---

ZPluginFormats ZInstaller::GetFormats(bool vstAllowed) const
{
    if (m_mode.silent)
        return {vstAllowed && !m_mode.cloud, true};
    ZPluginFormats formats = m_model.options.GetFormats();
    formats.vst &= vstAllowed;
    return formats;
}

// Tells the user what is wrong with the folder. One that can't be made is also a failure of the command. Nothing is
// made in the place of a drive that is away.
ZInstaller::VstFolder ZInstaller::CheckVst64Folder(const ZString& advice, bool mayBeAway)
{
    const ZString folder = m_model.options.GetVstFolder();
    if (folder.IsEmpty()) {
        WriteToLog("VST64 bit path is empty!");
        if (!m_mode.silent)
            m_dialogs.Error(
                "Folder for the 64bit VST plugins cannot be empty. Please specify correct folder for the 64bit "
                "VST plugins or disable VST plugins from installation settings. ");
        return VstFolder::NotSet;
    }
    const std::optional<ZString> problem = LookAtDisk([=, record = m_model.GetStatePath(m_model.FindBinaries())] {
        const ZString reach = ZInstallRecord::FindFolderProblem(record, folder);
        if (reach.IsEmpty())
            ZFile::CreatePath(folder);
        else if (!mayBeAway)
            throw ZException(reach);
    });
    if (!problem)
        return VstFolder::Failed;
    if (problem->IsEmpty())
        return VstFolder::Ready;
    const ZString message
        = ZFormat("The folder \"{0}\" for the 64bit VST plugins can't be made. Please specify another "
                  "folder or disable VST plugins from installation settings.\n{1}{2}",
            folder, *problem, advice);
    m_run.AddFailure(message);
    if (!m_mode.silent)
        m_dialogs.Error(EscapeXmlText(message));
    return VstFolder::Failed;
}

// --- Installation ---

template <class Matches> ZInstaller::Rows ZInstaller::CollectRows(Matches&& matches)
{
    Rows found;
    for (ZPluginRow& row : m_model.rows)
        if (std::invoke(matches, row))
            found.push_back(&row);
    return found;
}

// No names mean all plug-ins.
ZInstaller::Rows ZInstaller::FindRows(const ZStringArray& names, bool withRetired, ZStringArray& unknown)
{
    const auto fits = [&](const ZPluginRow& row) { return withRetired || !row.IsRetired(); };
    if (names.empty())
        return CollectRows(fits);
    Rows found;
    for (const ZString& name : names) {
        if (ZPluginRow* row = m_model.FindRow(name); row && fits(*row))
            found.push_back(row);
        else if (!name.IsEmpty())
            unknown.push_back(name);
    }
    return found;
}

ZString ZInstaller::DescribeUnknown(const ZStringArray& names, bool withRetired)
{
    ZStringArray known, unknown;
    for (const ZPluginRow* row : FindRows({}, withRetired, unknown))
        known.push_back(row->name);
    return known.empty() ? ZString("The catalogue has no plugins.")
                         : ZFormat("The catalogue has no plugin \"{0}\". The plugins are: {1}.", Join(names, u"\", \""),
                               Join(known, u", "));
}

bool ZInstaller::InstallNamed(const ZStringArray& names)
{
    if (!BeginCommand())
        return false;
    ZStringArray unknown;
    const Rows rows = FindRows(names, false, unknown);
    if (rows.empty()) {
        m_run.AddFailure(DescribeUnknown(unknown, false));
        return false;
    }
    if (!unknown.empty())
        m_run.AddNote(DescribeUnknown(unknown, false));
    const ZOldInstallations old = RemoveOldInstallations(m_model.GetCatalogue().installerDefinition, m_dialogs, true);
    const Rows others = CollectRows(
        [&](const ZPluginRow& row) { return row.IsInstalled() && std::ranges::find(rows, &row) == rows.end(); });
    using enum ZInstallerPackage::Repair;
    return RequestPackages(rows, true, old == ZOldInstallations::Removed ? Recheck : None)
        && RequestPackages(others, false) && StartRun(RunKind::InstallChange, GetFormats());
}

// The plug-ins make them anew.
static void DeleteFontCaches()
{
    for (const char* name : {"SystemFonts11.cache", "SystemFonts11all.cache"})
        Attempt("Delete font cache", [&] { ZFile::Delete(GetDataPath_File_User(name)); });
}

bool ZInstaller::InstallChange(bool repair, bool redownload)
{
    if (!BeginCommand())
        return false;
    const ZOldInstallations old = RemoveOldInstallations(m_model.GetCatalogue().installerDefinition, m_dialogs, false);
    if (old == ZOldInstallations::KeptByUser)
        return false;
    repair |= old == ZOldInstallations::Removed;

    const auto isUnwanted = [](const ZPluginRow& row) { return row.IsInstalled() && !row.IsSelected(); };
    const auto isNew
        = [&](const ZPluginRow& row) { return row.IsSelected() && !row.IsRetired() && (repair || !row.IsInstalled()); };
    const Rows unwanted = CollectRows(isUnwanted);
    const Rows wanted = CollectRows(isNew);
    const Rows others
        = CollectRows([&](const ZPluginRow& row) { return row.IsInstalled() && !isUnwanted(row) && !isNew(row); });
    if (wanted.empty() && others.empty()) {
        if (!unwanted.empty())
            return RequestUninstallAll();
        m_dialogs.Error("No plugin or instrument is selected for install!\nYou have to select some i.e. by clicking "
                        "its image or using some bundle.");
        return false;
    }
    for (const ZPluginRow* row : wanted)
        CheckRequiredPacks(row->name);
    if (m_model.options.GetFormats().vst) {
        // A removal takes what it reaches, and names the rest.
        if (CheckVst64Folder({}, !unwanted.empty()) != VstFolder::Ready)
            return false;
        WriteToLog("Install/change: VST64 folder OK");
    }
    // A run may have begun while a question was open.
    if (IsBusy())
        return false;

    if (repair)
        DeleteFontCaches();
    using enum ZInstallerPackage::Repair;
    if (!RequestPackages(wanted, true,
            !repair              ? None
                : m_mode.offline ? Rewrite
                : redownload     ? Redownload
                                 : Recheck)
        || !RequestPackages(others, false))
        return false;
    if (!unwanted.empty())
        RequestRemoval(unwanted, false);
    if (StartRun(RunKind::InstallChange, GetFormats()))
        return true;
    if (m_run.GetFailures().empty() && m_run.GetNotes().empty()) {
        WriteToLog("Install/change: Nothing new to install / change.");
        if (m_model.packages.empty())
            m_dialogs.Error(ZInstallRun::NoPackage);
        else
            m_dialogs.Inform("Nothing to install or uninstall.\nAll selected plugins are installed correctly.");
    }
    return false;
}

bool ZInstaller::Repair()
{
    if (IsBusy())
        return false;
    if (!m_model.IsAnyRowInstalled()) {
        m_dialogs.Error("No plugins or instruments are installed; there is nothing to repair in this installation!");
        return false;
    }
    const bool hasPackages = ZFile::IsFolder(m_model.GetPackageCache());
    if (m_mode.offline) {
        if (!hasPackages)
            m_dialogs.Error("No installation packages were found, please load the offline installation data again!");
        return hasPackages && InstallChange(true, false);
    }
    if (!hasPackages)
        return m_dialogs.AskYesNo(
                   "No installation packages were found. All packages must be re-downloaded. Do you want to "
                   "continue with the repair?",
                   true)
            && InstallChange(true, true);
    const ZDialogs::Answer answer
        = m_dialogs.AskYesNoCancel("Do you want to re-download all the installation packages?");
    return answer != ZDialogs::Answer::Cancel && InstallChange(true, answer == ZDialogs::Answer::Yes);
}

void ZInstaller::ToggleSelection(ZPluginRow& row, bool inDetail)
{
    if (m_model.IsSelectable(row))
        return row.SetSelected(!row.IsSelected());
    const ZString name = inDetail ? row.name : row.GetShownName();
    ZString text
        = "The " + name + " plugin is not fully compatible with current version: " + m_model.GetKernelVersion();
    if (inDetail)
        text += ". It requires minimum version: " + row.GetMinKernelVersion();
    text += ".\n\nTo (un)install this plugin, update your plugins to newer version or set version mode to 'Latest' or "
            "'Latest + beta'.";
    if (inDetail && row.beta)
        text
            += "\n\nNote: This plugin is currently in beta and requires the version mode to be set to 'Latest + Beta'!";
    m_dialogs.Inform(EscapeXmlText(text));
}

// The instruments are silent without their sounds.
void ZInstaller::CheckRequiredPacks(const ZString& plugin)
{
    if (!EqualNoCaseFolded(plugin, u"ZTonewright") && !EqualNoCaseFolded(plugin, u"Thrumwell"))
        return;
    for (ZAddon& addon : m_model.addons) {
        if (!addon.IsEssential() || addon.IsInstalled() || addon.GetActivity() != ZAddon::Activity::None
            || addon.IsQueued())
            continue;
        if (!m_dialogs.AskYesNo(
                ZFormat("{0} plugin requires pack ({1}) in order to work properly. Do you want to install it now?",
                    plugin, EscapeXmlText(addon.GetName()))))
            continue;
        if (!m_services.CheckSamplePaths())
            return;
        addon.SetQueued(true);
        m_model.settings.Save();
        // No run may follow.
        m_services.worker.Wake();
    }
}

namespace {

// Decides which packages belong to some plug-ins, in a time that doesn't grow with their number.
class PackageChoice {
public:
    PackageChoice(const std::vector<ZPluginRow*>& rows, bool withOptionalContent, bool isCloud)
        : m_withOptionalContent(withOptionalContent)
        , m_isCloud(isCloud)
    {
        for (const ZPluginRow* row : rows) {
            m_groups.insert(row->flags);
            m_names.Add(ToSmallLetters(row->name));
            m_hasAll |= row->all;
            m_hasSampler |= row->name.ContainsNoCase(u"ZTonewright");
        }
    }

    bool HasAll() const { return m_hasAll; }
    bool Includes(const ZInstallerPackage& package) const
    {
        const ZString& name = package.GetName();
        const ZPackageGroup group = FindPackageGroup(package.GetFlags());
        if (group == ZPackageGroup::All)
            return !(m_isCloud && name.ContainsNoCase(u"REDIST"));
        if (group == ZPackageGroup::ByPlugin)
            return true;
        if (group == ZPackageGroup::Optional && m_withOptionalContent)
            return !m_isCloud || m_hasSampler;
        return m_groups.contains(package.GetFlags()) || (m_hasAll && !name.ContainsNoCase(SeparateProduct))
            || !m_names.FindIn(ToSmallLetters(name)).empty();
    }

private:
    static std::u16string ToSmallLetters(std::u16string_view text)
    {
        std::u16string small;
        for (const char16_t c : text)
            small += FoldAscii(c);
        return small;
    }

    const bool m_withOptionalContent;
    const bool m_isCloud;
    bool m_hasAll = false;
    bool m_hasSampler = false;
    std::set<ZString, ZNameLess> m_groups;
    ZNameFinder m_names;
};

}

// Asks for the packages that the plug-ins lack: what belongs to them is there in the target version, in the chosen
// formats and folders. What is installed anew gets the plug-ins' own files in any case, and with a repair everything.
// False when the user doesn't wait for a drive: then nothing is requested.
bool ZInstaller::RequestPackages(Rows rows, bool anew, ZInstallerPackage::Repair repair)
{
    // One that has left the catalogue stays as it is. By its name, a package may bring another, such as its successor.
    std::erase_if(rows, [](const ZPluginRow* row) { return row->IsRetired(); });
    // What removed plug-ins have left rests until there are others.
    if (rows.empty())
        return true;
    const ZPluginFiles plugins = GetFiles(rows);
    // A silent run installs all formats, but only those of the settings are missed.
    const ZPluginFormats run = GetFormats();
    const ZPluginFormats chosen = m_model.options.GetFormats();
    const ZInstallTarget target = m_model.GetTarget({run.vst && chosen.vst, run.vst3 && chosen.vst3});
    const PackageChoice choice(rows, m_model.options.checkZtwInstr, m_mode.cloud);
    bool hasBinaries = false;
    for (ZInstallerPackage& package : m_model.packages) {
        if (!package.IsArchitectureEnabled() || !(package.IsInstalled() || choice.Includes(package)))
            continue;
        hasBinaries |= package.IsBinaryPackage();
        if (!package.HasVersion()) {
            // The chosen version may be older than the package, but not than the plug-ins.
            if (anew && (package.IsBinaryPackage() || !package.IsPublished()))
                m_run.AddFailure("The catalogue has no version of package " + package.GetName() + '.');
            continue;
        }
        const bool goesByPlugin
            = package.IsBinaryPackage() || FindPackageGroup(package.GetFlags()) == ZPackageGroup::ByPlugin;
        if (repair == ZInstallerPackage::Repair::None && !(anew && goesByPlugin) && package.HasTargetVersion()) {
            struct Answer {
                bool isAsWanted = false;
                std::set<ZString> notes;
            };
            const auto answer = std::make_shared<Answer>();
            const auto look = [=, path = m_model.GetStatePath(package.GetName()), version = package.GetTargetVersion(),
                                  files = goesByPlugin ? plugins.GetFileNames() : ZStringArray()] {
                answer->isAsWanted = ZInstallRecord::HasInstalled(path, version, files, target, &answer->notes);
            };
            if (!LookAtDisk(look)) {
                std::ranges::for_each(m_model.packages, &ZInstallerPackage::ClearRequest);
                return false;
            }
            if (answer->isAsWanted) {
                for (const ZString& note : answer->notes)
                    m_run.AddNote(note);
                continue;
            }
        }
        // Without names, a package that goes by plug-in installs all that it has.
        const bool hasNames = package.IsBinaryPackage() || (goesByPlugin && !choice.HasAll());
        package.RequestInstall(hasNames ? plugins : ZPluginFiles(), repair);
    }
    if (anew && !hasBinaries)
        m_run.AddFailure(ZInstallRun::NoPackage);
    return true;
}

// --- Removal ---

// What the plug-ins share with others stays.
void ZInstaller::RequestRemoval(const Rows& rows, bool removesAll)
{
    for (ZPluginRow* row : rows) {
        WriteToLog("Install/change, Request uninstall for " + row->name);
        row->SetSelected(false);
    }
    const ZString binaries = m_model.FindBinaries();
    m_run.Remove(binaries, GetFiles(rows), removesAll);
    // Those without files there are in packages of their own.
    std::set<ZString> packages;
    for (const auto& [name, files] : ZInstallRecord::ReadInstalled(m_model.GetStatePath(binaries)).plugins)
        if (const ZPluginRow* row = m_model.FindRow(name); files.empty() && std::ranges::find(rows, row) != rows.end())
            packages.merge(m_model.FindOwnPackages(*row));
    for (const ZPluginRow& row : m_model.rows)
        if ((row.IsInstalled() || row.IsSelected()) && std::ranges::find(rows, &row) == rows.end())
            for (const ZString& shared : m_model.FindOwnPackages(row))
                packages.erase(shared);
    for (const ZString& package : packages)
        m_run.Remove(package, {}, true);
}

// For a removal that finds nothing on record. Plug-ins may be there all the same: another user's in a shared folder, or
// those of somebody who has deleted the records.
void ZInstaller::TellWhatStays(const Rows& rows)
{
    const ZString vst3Folder = m_model.options.GetVst3Folder();
    const ZString folders[] = {m_model.options.GetVstFolder(),
        vst3Folder.IsEmpty() ? ZFile::CombinePath(GetSystemPath(ZFolder::Home), ".vst3/Corvinta") : vst3Folder};
    std::vector<std::pair<ZString, ZString>> places;
    for (const ZPluginRow* row : rows)
        for (const ZString& name : row->GetPackageNames())
            for (const ZString& folder : folders)
                for (const char* extension : {".vst3", ".so"})
                    if (!folder.IsEmpty())
                        places.emplace_back(row->GetShownName(), ZFile::CombinePath(folder, name + extension));
    struct Found {
        ZStringArray others;
        ZStringArray unrecorded;
    };
    const auto found = std::make_shared<Found>();
    const auto look = [=, record = m_model.GetStatePath(m_model.FindBinaries())] {
        const bool hasRecord = !IsGone(record);
        for (const auto& [plugin, path] : places) {
            if (IsOthers(path))
                found->others.push_back(DescribeOthers(path));
            else if (!hasRecord && !IsGone(path) && (found->unrecorded.empty() || found->unrecorded.back() != plugin))
                found->unrecorded.push_back(plugin);
        }
    };
    if (!LookAtDisk(look))
        return;
    for (const ZString& note : found->others)
        m_run.AddNote(note);
    if (!found->unrecorded.empty())
        m_run.AddFailure(ZFormat("These plugins are there, but it isn't on record that they were installed: {0}. "
                                 "Install them again, and then remove them.",
            Join(found->unrecorded, u", ")));
}

bool ZInstaller::UninstallNamed(const ZStringArray& names)
{
    if (!BeginCommand())
        return false;
    ZStringArray unknown;
    const Rows rows = FindRows(names, true, unknown);
    // Without a catalogue nobody knows whether a name is wrong.
    if (!unknown.empty() && m_model.GetCatalogue().HasDatabase()) {
        m_run.AddFailure(DescribeUnknown(unknown, true) + " Nothing has been removed.");
        return false;
    }
    const ZString binaries = m_model.FindBinaries();
    if ((names.empty() || !rows.empty()) && ZInstallRecord::ListsFiles(m_model.GetStatePath(binaries))) {
        RequestRemoval(rows, names.empty());
        return StartRun(RunKind::Uninstall, {});
    }
    TellWhatStays(rows);
    WriteToLog("Error: No pkg is installed and attempting to uninstall some plugin!");
    WriteToLog("Maybe the plugins have been completely uninstalled by Harborkeep with GUI and later is someone "
               "attempting to uninstall plugin(s) silently, i.e. via FLCloud app. Exitting the app.");
    return false;
}

bool ZInstaller::UninstallAll()
{
    if (!BeginCommand()
        || RemoveOldInstallations(m_model.GetCatalogue().installerDefinition, m_dialogs, false)
            == ZOldInstallations::KeptByUser)
        return false;
    if (FindPackagesToRemove().empty()) {
        TellWhatStays(CollectRows([](const ZPluginRow&) { return true; }));
        if (m_run.GetFailures().empty() && m_run.GetNotes().empty() && !m_model.IsAnyRowInstalled())
            m_run.AddFailure("Nothing to uninstall, you have to install some plugin first!");
        // Somebody may have deleted the records since the start.
        for (ZInstallerPackage& package : m_model.packages)
            package.SetInstalledVersion({});
        for (ZPluginRow& row : m_model.rows)
            row.SetInstalled(false);
        m_run.ShowMessages();
        return false;
    }
    return m_dialogs.AskYesNo("Do you want to uninstall all plugins?") && RequestUninstallAll();
}

ZStringArray ZInstaller::FindPackagesToRemove() const
{
    ZStringArray names = m_model.FindRecordedPackages();
    std::erase_if(names, [&](const ZString& name) { return !ZInstallRecord::ListsFiles(m_model.GetStatePath(name)); });
    return names;
}

bool ZInstaller::RequestUninstallAll()
{
    // A run may have begun while a question was open.
    if (IsBusy())
        return false;
    for (ZPluginRow& row : m_model.rows)
        row.SetSelected(false);
    for (const ZString& package : FindPackagesToRemove())
        m_run.Remove(package, {}, true);
    return StartRun(RunKind::Uninstall, {});
}

// --- Versions ---

bool ZInstaller::CheckForUpdates(bool mayUpdate)
{
    if (IsBusy())
        return false;
    m_run.ClearMessages();
    const ZVersionChoice& choice = m_model.GetVersionChoice();
    const ZVersionChoice newest = choice.HasBeta() && !m_mode.cloud ? choice : ZVersionChoice::Latest();
    WriteToLog("\nCheck for updates");
    WriteToLog(ZFormat("Check for updates, beta: {0}", int(newest.HasBeta())));
    const auto hasPluginsToUpdate = [this] {
        return std::ranges::any_of(
            m_model.rows, [](const ZPluginRow& row) { return row.IsInstalled() && !row.IsRetired(); });
    };
    // A download that was broken off has left a part.
    const auto hasWhole = [this](const ZInstallerPackage& package, const ZString& version) {
        return HasFile(package, version)
            && ZFile::GetSize(m_model.GetDownload(package, version).localPath) >= package.GetSize(version);
    };
    bool hasPlugins = hasPluginsToUpdate();
    bool hasUpdate = false;
    for (const ZInstallerPackage& package : m_model.packages) {
        WriteToLog(ZFormat(" Package {0}, UpdateVersion: {1} ", package.GetName(), package.FindVersion(newest)));
        if (hasPlugins && package.IsInstalled() && package.HasUpdate(newest)) {
            WriteToLog(ZFormat("Package {0} has update available.", package.GetName()));
            hasUpdate = true;
            mayUpdate &= !m_mode.offline || hasWhole(package, package.FindVersion(newest));
        }
    }
    WriteToLog(hasUpdate ? "\nSome packages can be updated.\n" : "\nNo update for any package is available.\n");
    WriteToLog("Plugin version is set to: " + choice.name);

    // Without an update nobody waits for a slow drive. With a fixed version only silent runs update.
    mayUpdate &= !choice.IsFixed() || (m_mode.silent && !m_mode.offline);
    hasUpdate = hasUpdate && mayUpdate && FinishLook();
    // Somebody may have deleted them. The next installation then begins with the newest version.
    hasPlugins = hasPluginsToUpdate();
    if (hasUpdate && hasPlugins && WantsUpdate()) {
        if (!m_mode.silent)
            WriteToLog("Performing package update");
        if (const VstFolder vstFolder = CheckUpdateFolder(ZString("\n") + ZInstallRun::UpdateAdvice);
            vstFolder != VstFolder::Failed)
            return StartUpdate(newest, vstFolder);
    }
    // Silent runs update despite a fixed version: they would go back and forth by turns.
    const bool isFixed = choice.IsFixed() && !(m_mode.silent && hasPlugins);
    for (ZInstallerPackage& package : m_model.packages) {
        if (hasPlugins && !isFixed && package.IsInstalled()
            && package.CanKeepVersion(choice.mode != ZVersionChoice::Mode::Latest))
            package.KeepInstalledVersion();
        else
            package.TakeVersion(isFixed ? choice : newest);
    }
    // Offline, the versions that are there still serve.
    if (m_mode.offline && std::ranges::any_of(m_model.packages, [&](const ZInstallerPackage& package) {
            return package.IsInstalled() && !hasWhole(package, package.GetTargetVersion());
        }))
        std::ranges::for_each(m_model.packages, &ZInstallerPackage::KeepInstalledVersion);
    return false;
}

bool ZInstaller::WantsUpdate()
{
    if (m_mode.silent)
        return true;
    if (m_mode.offline || m_model.options.checkAutoPkgUpdate) {
        m_dialogs.Inform("A new version of the installed plugins is available. Updating now!");
        return true;
    }
    return m_dialogs.AskYesNo(
        "A new version of the installed plugins is available.\n\nWould you like to update them now?", true);
}

// An update goes on without VST plug-ins when no folder is set for them, but not when theirs can't be made: they would
// stay behind unnoticed.
ZInstaller::VstFolder ZInstaller::CheckUpdateFolder(const ZString& advice)
{
    if (!m_model.options.GetFormats().vst || !m_model.IsAnyRowInstalled())
        return VstFolder::Ready;
    const VstFolder folder = CheckVst64Folder(advice);
    if (folder != VstFolder::Failed)
        WriteToLog(
            folder == VstFolder::Ready ? "Update: VST64 folder OK" : "Update: VST64 folder not set, disabling VST.");
    return folder;
}

// Gives each package the version of the choice, and brings what is installed there.
bool ZInstaller::StartUpdate(const ZVersionChoice& choice, VstFolder vstFolder)
{
    for (ZInstallerPackage& package : m_model.packages)
        package.TakeVersion(choice);
    return RequestPackages(CollectRows(&ZPluginRow::IsInstalled), true)
        && StartRun(RunKind::Update, GetFormats(vstFolder == VstFolder::Ready));
}

bool ZInstaller::ChangePluginVersion(int32_t index)
{
    if (IsBusy() || index == m_model.GetVersionIndex())
        return false;
    const ZVersionChoice choice = m_model.GetVersionChoices().at(index);
    const char* mode = "This is a manual version. It will remain fixed until you change it again.";
    if (choice.HasBeta())
        mode = "This is automatic mode with beta enabled. ZHarborkeep will use the latest stable packages, and if "
               "newer beta packages are available, they will also be used.";
    else if (!choice.IsFixed())
        mode = "This is automatic mode. ZHarborkeep will use the most recent stable packages only. Beta packages will "
               "not be used.";
    if (!m_dialogs.AskYesNo("You are about to change the plugin version to " + EscapeXmlText(choice.name) + ".\n\n"
                + mode
                + "\n\nThis will download any missing packages and re-install all installed packages. Are you sure you "
                  "want to proceed?",
            true))
        return false;
    return SetVersion(index);
}

bool ZInstaller::UseOfflineVersion()
{
    m_model.SetVersionIndex(FindOfflineVersion());
    // The packages are new, and need a version even if no run can begin now.
    for (ZInstallerPackage& package : m_model.packages)
        package.TakeVersion(m_model.GetVersionChoice());
    return !m_mode.silent && SetVersion(m_model.GetVersionIndex());
}

int32_t ZInstaller::FindOfflineVersion() const
{
    const ZString version = m_model.GetCatalogue().installerDatabase.GetAttributeText("TargetVersion");
    if (const int32_t index = m_model.FindVersionChoice(version); index >= 0)
        return index;
    // The newest fixed version that isn't newer.
    const std::vector<ZVersionChoice>& choices = m_model.GetVersionChoices();
    int32_t chosen = m_model.GetVersionIndex();
    for (size_t i = 0; i < choices.size(); ++i)
        if (choices[i].IsFixed() && (version.IsEmpty() || !CompareVersion(choices[i].name, version)))
            chosen = int32_t(i);
    return chosen;
}

bool ZInstaller::SetVersion(int32_t index)
{
    if (!BeginCommand())
        return false;
    if (m_model.packages.empty()) {
        m_dialogs.Error(ZInstallRun::NoPackage);
        return false;
    }
    const VstFolder vstFolder = CheckUpdateFolder();
    if (vstFolder == VstFolder::Failed || IsBusy())
        return false;
    m_model.SetVersionIndex(index);
    m_model.Save();
    if (m_model.IsAnyRowInstalled())
        for (ZPluginRow& row : m_model.rows)
            row.SetSelected(row.IsSelected() && row.IsInstalled());
    return StartUpdate(m_model.GetVersionChoice(), vstFolder);
}

// --- The package cache ---

void ZInstaller::DeletePackages()
{
    const ZString cache = m_model.GetPackageCache();
    if (!ZFile::Exists(cache))
        return m_dialogs.Error("Nothing to delete, installation packages have already been cleared.");
    const ZString question = ZString("Are you sure you want to delete all installation packages?\n")
        + (m_mode.offline ? "Since you are in offline mode, this operation will prevent any further plugin "
                            "installations.\n\nNote: To install plugins again, you will need to load the offline "
                            "installation data."
                          : "Future plugin installations or updates will require re-downloading these files.");
    if (IsBusy() || !m_dialogs.AskYesNo(question, true) || IsBusy())
        return;
    try {
        ZFile::DeleteFolder(cache);
    } catch (const ZException& exception) {
        return m_dialogs.Error(
            "Unable to delete installation packages, error: " + EscapeXmlText(exception.GetMessage()));
    }
    m_dialogs.Inform("All packages have been successfully deleted.");
}

void ZInstaller::ClearOldPackageFiles()
{
    if (IsBusy())
        return;
    for (const ZInstallerPackage& package : m_model.packages) {
        try {
            const ZString folder = JoinUntrustedPath(m_model.dataFolder, package.GetFolder());
            if (!package.HasVersion() || !ZFile::IsFolder(folder))
                continue;
            const ZString prefix = package.GetName() + u'_';
            // The installed version serves repairs without a connection. Of the others, the best one that is there
            // whole stays, and what was begun of a better one: a download goes on. Offline data that was loaded is of
            // the chosen version, also after an update that has failed. Silent runs update despite a fixed version.
            ZStringArray kept = {package.GetFileName(package.GetInstalledVersion())};
            const ZString next = m_mode.silent && !m_mode.offline ? package.GetTargetVersion()
                                                                  : package.FindNextVersion(m_model.GetVersionChoice());
            for (const ZString& version : {next, package.GetTargetVersion()}) {
                kept.push_back(package.GetFileName(version));
                const int64_t size = ZFile::GetSize(ZFile::CombinePath(folder, kept.back()));
                if (size > 0 && size >= package.GetSize(version))
                    break;
            }
            for (const ZFileEntry& entry : ZFile::GetEntries(folder)) {
                const bool isPackageFile = entry.name.StartsWith(prefix) && !entry.isFolder
                    && (entry.name.EndsWith(u".pkgm") || entry.name.EndsWith(u".pkgm.md5"));
                const auto isOf = [&](const ZString& file) { return entry.name.StartsWith(file); };
                if (isPackageFile && std::ranges::none_of(kept, isOf))
                    ZFile::Delete(ZFile::CombinePath(folder, entry.name));
            }
        } catch (const ZException& exception) {
            WriteToLog(exception.GetMessage());
        }
    }
}
