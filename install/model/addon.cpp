#include "install/model/addon.h"
#include "data/file/file.h"
#include "data/file/safe_path.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"

static int32_t VersionOf(const ZXmlItem& update)
{
    return update.GetAttributeInt("version", 1);
}

ZAddon::ZAddon(const ZXmlItem& definition, ZXmlItem& settings)
    : queued(settings.GetAttributeBool("Download"))
    , installed(settings.GetAttributeBool("Installed"))
    , installedVersion(settings.GetAttributeInt("Version", 1))
    , m_definition(definition)
    , m_settings(settings)
{
}

ZString ZAddon::GetImagePath() const
{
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

bool ZAddon::IsForVersion(const ZString& kernelVersion) const
{
    return ParseInt(WithoutDots(kernelVersion).Left(4)) >= ParseInt(WithoutDots(GetMinVersionText()));
}

ZDownload ZAddon::MakeDownload(const ZXmlItem& entry, const ZString& folder) const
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

std::vector<ZDownload> ZAddon::GetAllDownloads(const ZString& folder) const
{
    std::vector<ZDownload> downloads = {MakeDownload(m_definition, folder)};
    for (const ZXmlItem& update : m_definition.SubItems("update")) {
        downloads.push_back(MakeDownload(update, folder));
        downloads.back().name += ZFormat("_Update{0}", VersionOf(update) - 1);
    }
    return downloads;
}

const ZXmlItem* ZAddon::FindNextUpdate() const
{
    for (const ZXmlItem& update : m_definition.SubItems("update"))
        if (VersionOf(update) > installedVersion)
            return &update;
    return nullptr;
}

bool ZAddon::NeedsDownload() const
{
    return installed ? HasUpdate() : queued;
}

ZDownload ZAddon::StartDownload(const ZString& folder)
{
    m_update = installed ? FindNextUpdate() : nullptr;
    const ZDownload download = MakeDownload(m_update ? *m_update : m_definition, folder);
    downloading = true;
    return download;
}

bool ZAddon::ChooseFile(const ZString& fileName)
{
    auto hasName = [&](const ZXmlItem& entry) {
        return EqualNoCaseFolded(GetFileName(entry.GetAttributeText("url")), fileName);
    };
    m_update = nullptr;
    if (hasName(m_definition))
        return true;
    for (const ZXmlItem& update : m_definition.SubItems("update"))
        if (hasName(update))
            m_update = &update;
    return m_update;
}

void ZAddon::MarkInstalled()
{
    installed = true;
    installedVersion = m_update ? VersionOf(*m_update) : 1;
    queued = false;
    SaveState();
}

void ZAddon::MarkNotInstalled()
{
    installed = false;
    installedVersion = 1;
    SaveState();
}

void ZAddon::SaveState()
{
    m_settings.SetAttribute("Download", queued);
    m_settings.SetAttribute("Installed", installed);
    m_settings.SetAttribute("Version", installedVersion);
}

ZString ZAddon::GetStatusText() const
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
