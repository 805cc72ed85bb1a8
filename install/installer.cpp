/*
 * Turns what the user or the command line wants into requests on the model's packages and hands
 * them to m_run, which carries them out. The public actions share one order: refuse while busy,
 * clear the old failures, decide what each package needs, then call m_run.Start. Package names to
 * install gather in package.plugins, which is emptied before new requests so that nothing is left
 * from an earlier one. Rows describe what the user sees, packages what is fetched, and IsNeeded
 * links the two. When a run ends, OnRunEnded notes the formats that are now in place.
 */
#include "install/installer.h"
#include "data/file.h"
#include "data/safe_path.h"
#include "foundation/exception.h"
#include "foundation/fold.h"
#include "foundation/format.h"
#include "foundation/units.h"
#include "install/addon_installer.h"
#include "install/old_installations.h"
#include "runtime/log.h"

using Request = ZInstallerPackage::Request;
using Kind = ZInstallRun::Kind;

// Its packages are large: choosing everything doesn't include them.
static constexpr std::u16string_view SeparateProduct = u"Thrumwell";

static void Append(ZStringArray& list, const ZStringArray& more)
{
    list.insert(list.end(), more.begin(), more.end());
}

// GetFormats reads m_model and m_mode, so the class must declare both before m_appliedFormats.
ZInstaller::ZInstaller(ZInstallModel& model, const ZInstallServices& services, Mode mode)
    : m_model(model)
    , m_dialogs(services.dialogs)
    , m_mode(mode)
    , m_appliedFormats(GetFormats())
    , m_run(model, services, mode.silent)
{
    m_run.OnEnded.AddHandler(this, &ZInstaller::OnRunEnded);
}

void ZInstaller::OnRunEnded(ZEventArgs& args)
{
    // After a failure the old formats stay on record, so the next InstallChange sees the
    // difference and requests the plug-ins again. A removal is started with empty formats, which
    // say nothing about what the user has chosen.
    if (Kind(args.value) != Kind::UninstallAll && m_run.GetFailures().empty())
        m_appliedFormats = m_run.GetFormats();
}

// --- Formats ---

ZPluginFormats ZInstaller::GetFormats(bool vstAllowed) const
{
    // In the order VST, VST3, AAX. A silent run ignores the options; in cloud mode only VST3
    // remains.
    if (m_mode.silent)
        return {vstAllowed && !m_mode.cloud, true, !m_mode.cloud};
    const ZInstallOptions& options = m_model.options;
    return {options.checkVst && vstAllowed, options.checkVst3, options.checkAax};
}

// Creates the folder if a path is set. An empty path gives false, with a dialog only when somebody
// is there to see it.
bool ZInstaller::CheckVst64Folder()
{
    const ZString& folder = m_model.options.vst64PluginsPath;
    if (!folder.IsEmpty()) {
        ZFile::CreatePath(folder);
        return true;
    }
    WriteToLog("VST64 bit path is empty!");
    if (!m_mode.silent)
        m_dialogs.Error("Folder for the 64bit VST plugins cannot be empty. Please specify correct folder for the 64bit "
                        "VST plugins or disable VST plugins from installation settings. ");
    return false;
}

// --- Installation ---

// No names mean all plug-ins.
std::vector<ZPluginRow*> ZInstaller::FindRows(const ZStringArray& names)
{
    // The pointers lead into the model's own rows. Unknown names are logged and left out, so the
    // result can be empty although names were given.
    std::vector<ZPluginRow*> found;
    if (names.empty())
        for (ZPluginRow& row : m_model.rows)
            found.push_back(&row);
    for (const ZString& name : names) {
        if (ZPluginRow* row = m_model.FindRow(name))
            found.push_back(row);
        else
            WriteToLog("The catalogue has no plugin \"" + name + "\".");
    }
    return found;
}

bool ZInstaller::InstallNamed(const ZStringArray& names)
{
    // Comes before ClearFailures, so that a refused call doesn't wipe the failures of the run in
    // progress.
    if (IsBusy())
        return false;
    m_run.ClearFailures();
    const std::vector<ZPluginRow*> rows = FindRows(names);
    if (rows.empty()) {
        m_run.AddFailure("The catalogue has none of the plugins to install.");
        return false;
    }
    // If old installations were removed, packages that count as installed are requested again,
    // too.
    const bool repair = RemoveOldInstallations(m_model.definition, m_dialogs, true) == ZOldInstallations::Removed;
    // One row with the "all" mark changes how packages are chosen for every row, so it has to be
    // known before the first request.
    bool allSelected = false;
    for (const ZPluginRow* row : rows)
        allSelected |= row->all;
    // RequestInstallation only appends, once for each row, so the lists are emptied here and not
    // there.
    for (ZInstallerPackage& package : m_model.packages)
        package.plugins.clear();
    for (ZPluginRow* row : rows)
        RequestInstallation(*row, allSelected, repair, false);
    return m_run.Start(Kind::InstallChange, GetFormats());
}

bool ZInstaller::InstallChange(bool repair, bool redownload)
{
    if (IsBusy())
        return false;
    m_run.ClearFailures();
    const ZOldInstallations old = RemoveOldInstallations(m_model.definition, m_dialogs, false);
    // The user chose to keep the old installation, so nothing is changed.
    if (old == ZOldInstallations::KeptByUser)
        return false;
    repair |= old == ZOldInstallations::Removed;
    bool anySelected = false;
    bool allSelected = false;
    for (const ZPluginRow& row : m_model.rows) {
        anySelected |= row.selected;
        allSelected |= row.selected && row.all;
        if (row.selected && (!row.installed || repair))
            OfferRequiredPacks(row.name);
    }
    // Selecting nothing while something is installed means removing everything. Only when nothing
    // is there is it a mistake to report.
    if (!anySelected) {
        if (m_model.IsAnyRowInstalled())
            return RemoveAll();
        m_dialogs.Error(
            "No plugin or instrument is selected for install!\nYou have to select some i.e. by clicking its "
            "image or using some bundle.");
        return false;
    }
    // Checked before any request is made, so that giving up here leaves no package requested.
    if (m_model.options.checkVst && !CheckVst64Folder())
        return false;

    for (ZInstallerPackage& package : m_model.packages)
        package.plugins.clear();
    std::vector<ZPluginRow*> removed;
    for (ZPluginRow& row : m_model.rows) {
        // A row that is installed but no longer selected goes; one that is selected and missing
        // comes. Selected and installed rows are left alone unless this is a repair.
        if (!row.selected && row.installed)
            removed.push_back(&row);
        else if (row.selected && (!row.installed || repair))
            RequestInstallation(row, allSelected, repair, redownload);
    }
    // A format that was switched on is missing for the plug-ins that are there.
    const ZPluginFormats formats = GetFormats();
    if (formats != m_appliedFormats)
        RequestInstalledPlugins();
    if (!removed.empty()) {
        // Plug-ins are taken out through the binary package alone. Without its record there is
        // nothing to remove them by, and that is reported as a failure while the rest goes on.
        ZInstallerPackage* binaries = m_model.GetBinaryPackage();
        if (binaries && binaries->installed)
            RequestRemoval(removed, *binaries);
        else
            m_run.AddFailure("Some plugins can't be uninstalled, because the record of their installation is missing.");
    }
    if (m_run.Start(Kind::InstallChange, formats))
        return true;
    WriteToLog("Install/change: Nothing new to install / change.");
    // With failures the message would be wrong, as something was to be done and couldn't be.
    if (m_run.GetFailures().empty())
        m_dialogs.Inform("Nothing to install or uninstall.\nAll selected plugins are installed correctly.");
    return false;
}

// The instruments are silent without their sounds.
void ZInstaller::OfferRequiredPacks(const ZString& plugin)
{
    if (!EqualNoCaseFolded(plugin, u"ZTonewright") && !EqualNoCaseFolded(plugin, u"Thrumwell"))
        return;
    for (ZDownloadItem& addon : m_model.addons) {
        // Packs that are queued already are passed over, so a pack accepted for one instrument
        // isn't offered again for the other.
        if (!addon.IsEssential() || addon.installed || addon.downloading || addon.queued)
            continue;
        if (!m_dialogs.AskYesNo(
                ZFormat("{0} plugin requires pack ({1}) in order to work properly. Do you want to install "
                        "it now?",
                    plugin, addon.GetName())))
            continue;
        // Without usable sample paths the remaining packs aren't offered either.
        if (!CheckSamplePaths(m_dialogs))
            return;
        addon.queued = true;
        addon.retry = {};
        addon.SaveState();
    }
}

// Whether installing the plug-in takes this package, too.
bool ZInstaller::IsNeeded(const ZInstallerPackage& package, const ZPluginRow& row, bool allSelected) const
{
    // The flags decide first, and the package's name is compared only when none of the groups
    // settles it. The order of the tests matters, since the first that applies gives the answer.
    const ZString& group = package.GetFlags();
    const ZString& name = package.GetName();
    auto isGroup = [&](std::u16string_view text) { return EqualNoCaseFolded(group, text); };
    auto has = [](const ZString& text, std::u16string_view part) { return text.FindNoCase(part) >= 0; };

    if (isGroup(u"global") || isGroup(u"uglobal")) {
        if (package.IsBinaryPackage())
            return true;
        // A missing global package is taken along with any plug-in, except for the REDIST ones in
        // cloud mode.
        if (!package.installed)
            return !(m_mode.cloud && has(name, u"REDIST"));
        // Global packages that are installed are requested again, apart from these four kinds.
        return !has(package.GetLogicalName(), u"Global data") && !has(package.GetLogicalName(), u"Kernel")
            && !has(name, u"REDIST") && !has(name, u"USER_PRESETS");
    }
    if (isGroup(u"gbypluginname") || isGroup(u"ubypluginname"))
        return true;
    // With the option off, such a package isn't ruled out but goes on to the tests below. In cloud
    // mode it is taken only for a ZTonewright row.
    if (isGroup(u"msfoptional") && m_model.options.checkZtwInstr)
        return !package.installed && (has(row.name, u"ZTonewright") || !m_mode.cloud);
    // A package and a plug-in with the same flags belong together; one that is installed isn't
    // requested again.
    if (!group.IsEmpty() && EqualNoCaseFolded(row.definition.GetAttributeText("flags"), group))
        return !package.installed;
    // Here the package's name must contain the plug-in's, and it doesn't matter whether it is
    // installed.
    if (!allSelected)
        return has(name, row.name);
    // With everything chosen, all that is missing is taken. A package with "Thrumwell" in its name
    // is left out for a row called "Reverb", for example, and included for the row "Thrumwell".
    return !package.installed && (!has(name, SeparateProduct) || has(name, row.name));
}

void ZInstaller::RequestInstallation(ZPluginRow& row, bool allSelected, bool repair, bool redownload)
{
    row.installRequested = true;
    row.Refresh();
    bool hasBinaries = false;
    for (ZInstallerPackage& package : m_model.packages) {
        // A repair adds the installed packages that the row itself wouldn't need.
        if (!package.IsArchitectureEnabled() || !(IsNeeded(package, row, allSelected) || (repair && package.installed)))
            continue;
        // Set before the version is checked, so that a binary package without a version is
        // reported once and not also as absent below.
        hasBinaries |= package.IsBinaryPackage();
        if (!package.HasVersion()) {
            m_run.AddFailure("The catalogue has no version of package " + package.GetName() + '.');
            continue;
        }
        // Without names, a package that goes by plug-in installs all that it has.
        const ZString& group = package.GetFlags();
        const bool byPlugin = EqualNoCaseFolded(group, u"gbypluginname") || EqualNoCaseFolded(group, u"ubypluginname");
        // The binary package gets the names even when everything is chosen; the packages that go
        // by plug-in get none then and so install in full.
        if (package.IsBinaryPackage() || (byPlugin && !allSelected))
            Append(package.plugins, row.GetPackageNames());
        package.recheck = repair && !m_mode.offline;
        package.redownload = redownload && !m_mode.offline;
        package.SetRequest(Request::Install);
    }
    if (!hasBinaries)
        m_run.AddFailure("The catalogue has no package with plugin " + row.name + '.');
}

// The installed plug-ins once more, from the binary package.
void ZInstaller::RequestInstalledPlugins()
{
    ZInstallerPackage* binaries = m_model.GetBinaryPackage();
    if (!binaries || !binaries->installed || !binaries->HasVersion())
        return;
    // Rows that are installed but not selected are about to be removed, so they mustn't be
    // requested here.
    for (const ZPluginRow& row : m_model.rows)
        if (row.installed && row.selected)
            Append(binaries->plugins, row.GetPackageNames());
    binaries->SetRequest(Request::Install);
}

// --- Removal ---

void ZInstaller::RequestRemoval(const std::vector<ZPluginRow*>& rows, ZInstallerPackage& package)
{
    ZStringArray plugins;
    for (ZPluginRow* row : rows) {
        row->uninstallRequested = true;
        row->Refresh();
        Append(plugins, row->GetPackageNames());
    }
    // Only hands the names over; the callers start the run afterwards, which lets RemoveAll
    // collect several packages first.
    m_run.Remove(package, plugins);
}

bool ZInstaller::UninstallNamed(const ZStringArray& names)
{
    if (IsBusy())
        return false;
    m_run.ClearFailures();
    const std::vector<ZPluginRow*> rows = FindRows(names);
    // Names that are all unknown must not pass as an empty list, which stands for all plug-ins.
    if (rows.empty() && !names.empty()) {
        m_run.AddFailure("The catalogue has none of the plugins to uninstall.");
        return false;
    }
    ZInstallerPackage* binaries = m_model.GetBinaryPackage();
    // Nothing is recorded as installed, so only the marks of the rows are put right and no run
    // begins.
    if (!binaries || !m_model.IsAnythingInstalled(*binaries)) {
        ForgetPlugins();
        return false;
    }
    RequestRemoval(rows, *binaries);
    // This kind is used for a few named plug-ins as well, which keeps OnRunEnded from recording
    // the empty formats.
    return m_run.Start(Kind::UninstallAll, {});
}

bool ZInstaller::UninstallAll()
{
    if (IsBusy())
        return false;
    m_run.ClearFailures();
    if (RemoveOldInstallations(m_model.definition, m_dialogs, false) == ZOldInstallations::KeptByUser)
        return false;
    if (!m_model.IsAnyPackageInstalled()) {
        // The error appears only if there was nothing to forget and no package was missing from
        // the catalogue.
        if (!ForgetPlugins())
            m_dialogs.Error("Nothing to uninstall, you have to install some plugin first!");
        return false;
    }
    // RemoveAll asks no question itself, so the answer has to be known before it is called.
    return m_dialogs.AskYesNo("Do you want to uninstall all plugins?") && RemoveAll();
}

bool ZInstaller::RemoveAll()
{
    std::vector<ZPluginRow*> rows;
    for (ZPluginRow& row : m_model.rows)
        rows.push_back(&row);
    // Each package with something installed is given all rows, whether or not they are selected.
    for (ZInstallerPackage& package : m_model.packages)
        if (m_model.IsAnythingInstalled(package))
            RequestRemoval(rows, package);
    return m_run.Start(Kind::UninstallAll, {});
}

// No package is installed, so no plug-in can be, whatever its mark says. Gives whether there was anything to forget.
bool ZInstaller::ForgetPlugins()
{
    for (const ZXmlItem& item : m_model.settings.packages.SubItems("item")) {
        const ZString name = item.GetAttributeText("name");
        // The settings know an installed package that the catalogue lacks. The marks are kept
        // then, since the plug-ins may well be there, and true keeps UninstallAll from saying that
        // there is nothing to uninstall.
        if (item.GetAttributeBool("Installed") && !m_model.FindPackage(name)) {
            m_run.AddFailure("The catalogue needed to uninstall package " + name + " is missing.");
            return true;
        }
    }
    bool found = false;
    for (ZPluginRow& row : m_model.rows) {
        // Read before the mark is cleared in the next step.
        found |= row.installed;
        if (row.installed)
            row.SetInstalled(false);
    }
    m_model.Save();
    return found;
}

// --- Versions ---

bool ZInstaller::CheckForUpdates()
{
    if (IsBusy())
        return false;
    m_run.ClearFailures();
    const bool withBeta = m_model.IsBetaSelected() && !m_mode.cloud;
    WriteToLog(ZFormat("Check for updates, beta: {0}", int(withBeta)));
    bool hasUpdate = false;
    for (ZInstallerPackage& package : m_model.packages) {
        package.ChooseUpdateVersion(withBeta);
        // HasUpdate comes after ChooseUpdateVersion, which picks the version for this package, and
        // only installed packages count.
        if (package.installed && package.HasUpdate(withBeta)) {
            WriteToLog(ZFormat("Package {0} has update available.", package.GetName()));
            hasUpdate = true;
        }
    }
    const ZString fixedVersion = m_model.GetFixedVersion();
    WriteToLog(hasUpdate ? "\nSome packages can be updated.\n" : "\nNo update for any package is available.\n");
    WriteToLog("Plugin version is set to: " + fixedVersion);

    if (hasUpdate && WantsUpdate(!fixedVersion.IsEmpty())) {
        WriteToLog("Performing package update");
        return StartUpdate([](ZInstallerPackage& package) { package.TakeUpdateVersion(); });
    }
    // No update is made, yet the versions are still set for later installations. A fixed version
    // applies to all packages; without one, only packages that aren't installed move on, and
    // installed ones keep theirs. The result is false because no run was started.
    for (ZInstallerPackage& package : m_model.packages) {
        if (!fixedVersion.IsEmpty())
            package.SelectVersionUpTo(fixedVersion);
        else if (!package.installed)
            package.TakeUpdateVersion();
        package.SaveState();
    }
    return false;
}

bool ZInstaller::WantsUpdate(bool hasFixedVersion)
{
    // Nobody can be asked, so a silent run updates unless it is offline and the version is fixed.
    if (m_mode.silent)
        return !(hasFixedVersion && m_mode.offline);
    // A version that the user has fixed isn't replaced by an update.
    if (hasFixedVersion)
        return false;
    if (m_mode.offline || m_model.options.checkAutoPkgUpdate) {
        m_dialogs.Inform("A new version of the installed plugins is available. Updating now!");
        return true;
    }
    return m_dialogs.AskYesNo(
        "A new version of the installed plugins is available.\n\nWould you like to update them now?");
}

// Gives each package its new version, which requests those that are installed, and installs them.
bool ZInstaller::StartUpdate(const std::function<void(ZInstallerPackage&)>& takeVersion)
{
    // An empty folder only drops VST from this update, while InstallChange gives up altogether.
    // The folder isn't checked when the option is off.
    const bool vstAllowed = !m_model.options.checkVst || CheckVst64Folder();
    for (ZInstallerPackage& package : m_model.packages) {
        package.plugins.clear();
        takeVersion(package);
    }
    // The names limit the binary package to the plug-ins that are installed. They are added after
    // the loop above, which would clear them again.
    if (ZInstallerPackage* binaries = m_model.GetBinaryPackage())
        for (const ZPluginRow& row : m_model.rows)
            if (row.installed)
                Append(binaries->plugins, row.GetPackageNames());
    return m_run.Start(Kind::Update, GetFormats(vstAllowed));
}

bool ZInstaller::ChangeVersion(int32_t version)
{
    // The version is an index into m_model.versions and is used below without a range check, so
    // the caller must pass a valid one.
    if (IsBusy() || version == m_model.selectedVersion)
        return false;
    // The last two entries aren't versions but the automatic modes: of ten entries, index 8
    // follows the stable packages and index 9 the beta ones, too.
    const int32_t betaVersion = int32_t(m_model.versions.size()) - 1;
    const char* mode = "This is a manual version. It will remain fixed until you change it again.";
    if (version == betaVersion)
        mode
            = "This is automatic mode with beta enabled. ZHarborkeep will use the latest stable packages, and if newer "
              "beta packages are available, they will also be used.";
    else if (version == betaVersion - 1)
        mode = "This is automatic mode. ZHarborkeep will use the most recent stable packages only. Beta packages will "
               "not "
               "be used.";
    if (!m_dialogs.AskYesNo("You are about to change the plugin version to " + m_model.versions[version] + ".\n\n"
            + mode
            + "\n\nThis will download any missing packages and re-install all installed packages. Are you "
              "sure you want to proceed?"))
        return false;
    return SetVersion(version);
}

bool ZInstaller::UseOfflineVersion()
{
    if (IsBusy())
        return false;
    const ZString version = m_model.database.GetAttributeText("TargetVersion");
    const ZStringArray& versions = m_model.versions;
    for (size_t i = 0; i < versions.size(); ++i)
        if (EqualNoCaseFolded(versions[i], version))
            return SetVersion(int32_t(i));
    // The newest one that isn't newer, but never one that follows the server.
    int32_t chosen = m_model.selectedVersion;
    // Leaves out the two automatic modes at the end. Adding to i avoids subtracting from an
    // unsigned size, which would wrap around for a list shorter than two.
    for (size_t i = 0; i + 2 < versions.size(); ++i)
        if (version.IsEmpty() || !CompareVersion(versions[i], version))
            chosen = int32_t(i);
    return SetVersion(chosen);
}

bool ZInstaller::SetVersion(int32_t version)
{
    m_run.ClearFailures();
    m_model.selectedVersion = version;
    const bool withBeta = m_model.IsBetaSelected();
    const ZString fixedVersion = m_model.GetFixedVersion();
    // On a machine with plug-ins, a change of version mustn't bring in new ones, so rows that
    // aren't installed lose their selection. On a fresh one the user's choice is kept.
    if (m_model.IsAnyPackageInstalled())
        for (ZPluginRow& row : m_model.rows)
            row.selected &= row.installed;
    return StartUpdate([&](ZInstallerPackage& package) {
        package.ChooseUpdateVersion(withBeta);
        // An automatic mode has no fixed version and takes the latest; otherwise each package
        // takes the newest version up to the fixed one.
        if (fixedVersion.IsEmpty())
            package.TakeLatestVersion(withBeta);
        else
            package.TakeVersionUpTo(fixedVersion);
    });
}

void ZInstaller::ClearOldPackageFiles()
{
    if (m_mode.offline || IsBusy())
        return;
    for (const ZInstallerPackage& package : m_model.packages) {
        // Caught for each package, so that one bad path or locked file doesn't keep the others
        // from being cleared.
        try {
            const ZString folder = JoinUntrustedPath(m_model.dataFolder, package.GetLocalPath());
            // Without a current version there is no telling which files are old.
            if (!package.HasVersion() || !ZFile::IsFolder(folder))
                continue;
            // The underscore keeps packages with similar names apart: "Common_" doesn't match
            // "CommonExtra_17.01.pkgm".
            const ZString prefix = package.GetName() + u'_';
            const ZString current = package.GetFileName();
            for (const ZFileEntry& entry : ZFile::GetEntries(folder)) {
                const bool isPackageFile = entry.name.StartsWith(prefix) && !entry.isFolder
                    && (entry.name.EndsWith(u".pkgm") || entry.name.EndsWith(u".pkgm.md5"));
                // Comparing only the beginning also spares the checksum: "Common_17.01.pkgm.md5"
                // starts with "Common_17.01.pkgm".
                if (isPackageFile && !entry.name.StartsWith(current))
                    ZFile::Delete(ZFile::CombinePath(folder, entry.name));
            }
        } catch (const ZException& exception) {
            WriteToLog(exception.GetMessage());
        }
    }
}
