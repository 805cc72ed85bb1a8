#include "install/download_item.h"
#include "data/file.h"
#include "foundation/format.h"

static int32_t VersionOf(const ZXmlItem& update)
{
    return update.GetAttributeInt("version", 1);
}

ZDownloadItem::ZDownloadItem(const ZXmlItem& definition, ZXmlItem& settings)
    : queued(settings.GetAttributeBool("Download"))
    , installed(settings.GetAttributeBool("Installed"))
    , installedVersion(settings.GetAttributeInt("Version", 1))
    , m_definition(definition)
    , m_settings(settings)
{
}

ZString ZDownloadItem::GetImagePath() const
{
    const ZString path = m_definition.GetAttribute("url").ToText();
    return m_definition.GetAttributeText("image", path.Left(path.Length() - GetExtension(path).Length()) + "jpg");
}

const ZXmlItem& ZDownloadItem::GetCurrentEntry() const
{
    return offlineEntry ? *offlineEntry : m_update ? *m_update : m_definition;
}

ZString ZDownloadItem::GetDownloadPath() const
{
    return GetCurrentEntry().GetAttribute("url").ToText();
}

ZString ZDownloadItem::GetMd5Path() const
{
    return GetCurrentEntry().GetAttributeText("md5", GetDownloadPath() + ".md5");
}

const ZXmlItem* ZDownloadItem::FindNextUpdate() const
{
    for (const ZXmlItem& update : m_definition.SubItems("update"))
        if (VersionOf(update) > installedVersion)
            return &update;
    return nullptr;
}

bool ZDownloadItem::NeedsDownload() const
{
    return onlyDownload || (installed ? HasUpdate() : queued);
}

bool ZDownloadItem::StartDownload()
{
    m_update = installed && !onlyDownload ? FindNextUpdate() : nullptr;
    if (installed && !onlyDownload && !m_update)
        return false;
    downloading = true;
    SaveState();
    return true;
}

void ZDownloadItem::MarkInstalled()
{
    installed = true;
    installedVersion = m_update ? VersionOf(*m_update) : 1;
    queued = false;
    SaveState();
}

void ZDownloadItem::MarkNotInstalled()
{
    installed = false;
    installedVersion = 1;
    SaveState();
}

void ZDownloadItem::SaveState()
{
    m_settings.SetAttribute("Download", queued);
    m_settings.SetAttribute("Installed", installed);
    m_settings.SetAttribute("Version", installedVersion);
}

ZString ZDownloadItem::GetStatusText() const
{
    if (onlyDownload)
        return downloading ? "Downloading ..." : "Queued";
    if (installing)
        return installed ? "Installing update..." : "Installing...";
    if (downloading)
        return installed ? "Downloading update..." : "Downloading...";
    if (installed && !(queued && HasUpdate()))
        return ZFormat("Installed version {0}", installedVersion);
    return !queued ? "" : installed ? "Update queued" : "Queued";
}
