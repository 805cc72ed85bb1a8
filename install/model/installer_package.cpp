#include "install/model/installer_package.h"
#include "foundation/text/datetime.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "foundation/text/units.h"
#include "install/model/version.h"
#include "runtime/log.h"

ZInstallerPackage::ZInstallerPackage(
    ZXmlItem& definition, ZXmlItem& settings, const ZXmlItem* database, const ZString& name, const ZString& folder)
    : targetVersion(settings.GetAttributeText("Version"))
    , installed(settings.GetAttributeBool("Installed"))
    , downloaded(settings.GetAttributeBool("Downloaded"))
    , m_definition(definition)
    , m_settings(settings)
    , m_database(database)
    , m_name(name)
    , m_folder(folder)
    , m_flags(definition.GetAttributeText("flags"))
    , m_logicalName(definition.GetAttributeText("name"))
    , m_installedVersion(targetVersion)
{
}

bool ZInstallerPackage::IsBinaryPackage() const
{
    return EqualNoCaseFolded(m_name, u"BINEffects_binx64");
}

bool ZInstallerPackage::IsKernel() const
{
    return EqualNoCaseFolded(m_logicalName, u"Kernel") && !m_definition.GetAttributeBool("mac");
}

bool ZInstallerPackage::IsArchitectureEnabled() const
{
    return !m_definition.GetAttributeBool("mac") && m_definition.GetAttributeBool("archenabled", true);
}

ZString ZInstallerPackage::GetDownloadPath() const
{
    return "/download/" + m_folder + u'/' + GetFileName();
}

void ZInstallerPackage::ChooseUpdateVersion(bool withBeta)
{
    updateVersion = "n.a.";
    if (!m_database)
        return;
    m_stableVersion.Clear();
    m_betaVersion.Clear();
    int64_t stableTime = 0;
    int64_t betaTime = 0;
    // The last entry of each kind counts, not the highest version.
    for (const ZXmlItem& entry : *m_database) {
        const bool isBeta = entry.GetAttributeBool("beta");
        (isBeta ? m_betaVersion : m_stableVersion) = entry.GetAttributeText("version");
        (isBeta ? betaTime : stableTime) = ZDateTime::Parse(entry.GetAttribute("time").ToText()).ToMicroseconds();
        size = entry.GetAttributeInt64("size");
    }
    m_betaIsNewer = !m_betaVersion.IsEmpty() && betaTime > stableTime;
    updateVersion = m_stableVersion.IsEmpty() || (withBeta && m_betaIsNewer) ? m_betaVersion : m_stableVersion;
    WriteToLog(ZFormat(" Package {0}, UpdateVersion: {1} ", m_name, updateVersion));
}

bool ZInstallerPackage::HasUpdate(bool withBeta) const
{
    return (withBeta && IsNewerPackageVersion(m_betaVersion, m_installedVersion))
        || IsNewerPackageVersion(m_stableVersion, m_installedVersion);
}

void ZInstallerPackage::TakeUpdateVersion()
{
    if (!m_database || updateVersion.IsEmpty())
        return;
    const ZString former = targetVersion;
    targetVersion = updateVersion;
    RequestIfInstalled(former);
}

void ZInstallerPackage::TakeLatestVersion(bool withBeta)
{
    const ZString former = targetVersion;
    if (withBeta && m_betaIsNewer)
        targetVersion = m_betaVersion;
    else if (!m_stableVersion.IsEmpty())
        targetVersion = m_stableVersion;
    RequestIfInstalled(former);
}

void ZInstallerPackage::TakeVersionUpTo(const ZString& version)
{
    const ZString former = targetVersion;
    SelectVersionUpTo(version);
    RequestIfInstalled(former);
}

void ZInstallerPackage::SelectVersionUpTo(const ZString& version)
{
    if (!m_database)
        return;
    for (const ZXmlItem& entry : *m_database) {
        if (entry.GetAttributeBool("beta"))
            continue;
        const ZString offered = entry.GetAttributeText("version");
        if (CompareVersion(offered, version))
            break;
        targetVersion = offered;
        size = entry.GetAttributeInt64("size");
    }
}

void ZInstallerPackage::RequestIfInstalled(const ZString& formerVersion)
{
    WriteToLog("  Package " + m_name + " CurrentPackageVersion set to: " + targetVersion);
    const bool changed = !EqualNoCaseFolded(formerVersion, targetVersion);
    if (installed && HasVersion() && IsArchitectureEnabled() && (changed || IsBinaryPackage()))
        request = Request::Install;
    SaveState();
}

void ZInstallerPackage::SetRequest(Request value)
{
    request = value;
    SaveState();
}

void ZInstallerPackage::SetInstalled(bool value)
{
    installed = value;
    m_installedVersion = targetVersion;
    request = Request::None;
    SaveState();
}

void ZInstallerPackage::SaveState()
{
    m_settings.SetAttribute("Download", request == Request::Download || request == Request::Install);
    m_settings.SetAttribute("Downloaded", downloaded);
    m_settings.SetAttribute("Install", request == Request::Install);
    m_settings.SetAttribute("Installed", installed);
    m_settings.SetAttribute("Uninstall", request == Request::Uninstall);
    m_settings.SetAttribute("Version", installed ? m_installedVersion : targetVersion);
}
