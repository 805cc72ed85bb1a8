/*
 * Tracks one addon of the catalogue from queued to installed and works out which file to fetch for
 * it. StartDownload or ChooseFile picks an entry and remembers it in m_update, where null stands
 * for the addon's own file; MarkInstalled later reads the version from there, so it must follow
 * one of them. The state is loaded from the settings in the constructor and goes back there
 * through SaveState.
 */
#include "install/download_item.h"
#include "data/file.h"
#include "data/safe_path.h"
#include "foundation/format.h"
#include "foundation/number.h"

static int32_t VersionOf(const ZXmlItem& update)
{
    // Without a number an entry counts as version 1, the same as the addon's own file.
    return update.GetAttributeInt("version", 1);
}

// Both items are kept by reference, and m_update points into the definition, so they must outlive
// this object.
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
    // Only the letters of the extension are cut off and the dot stays: "a.zip" gives "a.jpg".
    const ZString path = m_definition.GetAttribute("url").ToText();
    return m_definition.GetAttributeText("image", path.Left(path.Length() - GetExtension(path).Length()) + "jpg");
}

// "17.05.00" gives "170500".
static ZString WithoutDots(const ZString& version)
{
    ZString kept;
    for (const char16_t c : version)
        if ((c >= u'0' && c <= u'9') || (FoldAscii(c) >= u'a' && FoldAscii(c) <= u'z'))
            kept += c;
    return kept;
}

bool ZDownloadItem::IsForVersion(const ZString& kernelVersion) const
{
    // Compares year and month as one number: "17.05.00" becomes 1705, and a minimum of "15.00"
    // becomes 1500.
    return ParseInt(WithoutDots(kernelVersion).Left(4)) >= ParseInt(WithoutDots(GetMinVersionText()));
}

ZDownload ZDownloadItem::MakeDownload(const ZXmlItem& entry, const ZString& folder) const
{
    const ZString path = entry.GetAttribute("url").ToText();
    return {
        .name = GetName(),
        .isAddon = true,
        .path = path,
        .md5Path = entry.GetAttributeText("md5", path + ".md5"),
        .localPath = JoinUntrustedPath(folder, GetFileName(path)),
    };
}

std::vector<ZDownload> ZDownloadItem::GetAllDownloads(const ZString& folder) const
{
    std::vector<ZDownload> downloads = {MakeDownload(m_definition, folder)};
    for (const ZXmlItem& update : m_definition.SubItems("update")) {
        downloads.push_back(MakeDownload(update, folder));
        // Version 2 is the first update, hence "_Update1".
        downloads.back().name += ZFormat("_Update{0}", VersionOf(update) - 1);
    }
    return downloads;
}

const ZXmlItem* ZDownloadItem::FindNextUpdate() const
{
    // Takes the first match, so the updates must be listed in ascending order to be installed one
    // by one.
    for (const ZXmlItem& update : m_definition.SubItems("update"))
        if (VersionOf(update) > installedVersion)
            return &update;
    return nullptr;
}

bool ZDownloadItem::NeedsDownload() const
{
    return installed ? HasUpdate() : queued;
}

ZDownload ZDownloadItem::StartDownload(const ZString& folder)
{
    m_update = installed ? FindNextUpdate() : nullptr;
    // An installed addon without a newer update falls back to its own file.
    const ZDownload download = MakeDownload(m_update ? *m_update : m_definition, folder);
    downloading = true;
    return download;
}

bool ZDownloadItem::ChooseFile(const ZString& fileName)
{
    auto hasName = [&](const ZXmlItem& entry) {
        return EqualNoCaseFolded(GetFileName(entry.GetAttributeText("url")), fileName);
    };
    m_update = nullptr;
    if (hasName(m_definition))
        return true;
    // Goes on after a match, so the last update with that file name wins.
    for (const ZXmlItem& update : m_definition.SubItems("update"))
        if (hasName(update))
            m_update = &update;
    return m_update;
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
    // A queued addon without an update still shows its installed version.
    if (installed && !(queued && HasUpdate()))
        return ZFormat("Installed version {0}", installedVersion);
    return !queued ? "" : installed ? "Update queued" : "Queued";
}
