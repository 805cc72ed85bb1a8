#include "install/model/installer_package.h"
#include "foundation/text/datetime.h"
#include "foundation/text/fold.h"
#include "foundation/text/units.h"
#include "runtime/log.h"

ZInstallerPackage::ZInstallerPackage(
    const ZXmlItem& definition, const ZXmlItem* database, const ZString& name, const ZString& folder)
    : m_definition(definition)
    , m_database(database)
    , m_name(name)
    , m_folder(folder)
    , m_flags(definition.GetAttributeText("flags"))
    , m_logicalName(definition.GetAttributeText("name"))
{
    if (!database)
        return;
    int64_t stableTime = 0;
    int64_t betaTime = 0;
    // The last entry of each kind counts, not the highest version.
    for (const ZXmlItem& entry : *database) {
        const bool isBeta = entry.GetAttributeBool("beta");
        (isBeta ? m_betaVersion : m_stableVersion) = entry.GetAttributeText("version");
        (isBeta ? betaTime : stableTime) = ZDateTime::Parse(entry.GetAttribute("time").ToText()).ToMicroseconds();
    }
    m_betaIsNewer = !m_betaVersion.IsEmpty() && betaTime > stableTime;
}

bool ZInstallerPackage::IsBinaryPackageName(const ZString& name)
{
    return EqualNoCaseFolded(name, u"BINEffects_binx64") || EqualNoCaseFolded(name, u"BINEffectsMac_bin");
}

bool ZInstallerPackage::IsKernel() const
{
    return EqualNoCaseFolded(m_logicalName, u"Kernel") && IsArchitectureEnabled();
}

bool ZInstallerPackage::IsArchitectureEnabled() const
{
    return !m_definition.GetAttributeBool("mac") && m_definition.GetAttributeBool("archenabled", true);
}

// --- Versions ---

ZString ZInstallerPackage::FindVersion(const ZVersionChoice& choice) const
{
    if (!choice.IsFixed() || !m_database)
        return m_stableVersion.IsEmpty() || (choice.HasBeta() && m_betaIsNewer) ? m_betaVersion : m_stableVersion;
    // The newest stable version that is not newer than the chosen one.
    ZString found;
    for (const ZXmlItem& entry : *m_database) {
        if (entry.GetAttributeBool("beta"))
            continue;
        const ZString offered = entry.GetAttributeText("version");
        if (CompareVersion(offered, choice.name))
            break;
        found = offered;
    }
    return found;
}

ZString ZInstallerPackage::FindNextVersion(const ZVersionChoice& choice) const
{
    // A package that is still a trial comes with the plug-ins that need it, but is then left alone.
    const bool isTrial = m_stableVersion.IsEmpty() && !choice.HasBeta();
    return isTrial && IsInstalled() && FindEntry(m_installedVersion) ? m_installedVersion : FindVersion(choice);
}

const ZXmlItem* ZInstallerPackage::FindEntry(const ZString& version) const
{
    if (m_database)
        for (const ZXmlItem& entry : *m_database)
            if (entry.GetAttributeText("version") == version)
                return &entry;
    return nullptr;
}

int64_t ZInstallerPackage::GetSize(const ZString& version) const
{
    const ZXmlItem* entry = FindEntry(version);
    return entry ? entry->GetAttributeInt64("size") : 0;
}

bool ZInstallerPackage::HasUpdate(const ZVersionChoice& choice) const
{
    return (choice.HasBeta() || !m_stableVersion.IsEmpty())
        && IsNewerPackageVersion(FindVersion(choice), m_installedVersion);
}

bool ZInstallerPackage::CanKeepVersion(bool withBeta) const
{
    const ZXmlItem* entry = FindEntry(m_installedVersion);
    return entry && (withBeta || !entry->GetAttributeBool("beta"));
}

void ZInstallerPackage::TakeVersion(const ZVersionChoice& choice)
{
    m_targetVersion = FindNextVersion(choice);
    if (m_targetVersion.IsEmpty())
        KeepInstalledVersion();
    WriteToLog("  Package " + m_name + " CurrentPackageVersion set to: " + m_targetVersion);
}

void ZInstallerPackage::KeepInstalledVersion()
{
    if (IsInstalled())
        m_targetVersion = m_installedVersion;
}

// --- The next run ---

void ZInstallerPackage::RequestInstall(const ZPluginFiles& plugins, Repair repair)
{
    if (plugins.empty() || (m_isRequested && m_plugins.empty()))
        m_plugins.clear();
    else
        m_plugins.insert(plugins.begin(), plugins.end());
    m_isRequested = true;
    m_repair = std::max(m_repair, repair);
}

void ZInstallerPackage::ClearRequest()
{
    m_isRequested = false;
    m_plugins.clear();
    m_repair = Repair::None;
}
