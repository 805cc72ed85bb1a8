#include "install/model/addon.h"
#include "data/file/safe_path.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include "net/http.h"
#include "net/website.h"
#include <algorithm>

static int32_t VersionOf(const ZXmlItem& update)
{
    return update.GetAttributeInt("version", 1);
}

ZAddon::ZAddon(const ZXmlItem& definition, ZXmlItem& settings)
    : m_definition(definition)
    , m_settings(settings)
    , m_queued(settings.GetAttributeBool("Download"))
    , m_isAskedFor(m_queued)
{
}

ZString ZAddon::GetDescription() const
{
    ZString markup = m_definition.GetValue().ToText();
    for (const char16_t* paragraph : {u"[p]", u"[P]"})
        markup.ReplaceAll(paragraph, u"<p>");
    return markup;
}

ZString ZAddon::GetWebAddress() const
{
    if (!m_definition.HasAttribute("www"))
        return {};
    const ZString page = m_definition.GetAttributeText("www");
    const int32_t anchor = page.Find(u'#');
    if (anchor < 0)
        return ::GetWebAddress(page);
    return ::GetWebAddress(page.Left(anchor)) + "#" + ZString::FromUtf8(EscapeUrl(page.Mid(anchor + 1)));
}

ZString ZAddon::GetPicturePath() const
{
    const ZString path = m_definition.GetAttributeText("url");
    return m_definition.GetAttributeText("image", path.IsEmpty() ? path : ChangeExtension(path, "jpg"));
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
        if (IsInstalled() && VersionOf(update) > m_installedVersion)
            return &update;
    return nullptr;
}

void ZAddon::SetQueued(bool queued)
{
    m_queued = m_isAskedFor = queued;
    if (queued)
        m_installedVersion = 0;
    m_retry = {};
    KeepRequest(queued);
}

void ZAddon::GiveUp()
{
    SetQueued(false);
    m_retry.GiveUp();
}

bool ZAddon::NeedsDownload() const
{
    return IsInstalled() ? HasUpdate() : m_queued;
}

int32_t ZAddon::GetNextVersion() const
{
    const ZXmlItem* update = FindNextUpdate();
    return update ? VersionOf(*update) : std::max(m_installedVersion, 1);
}

ZDownload ZAddon::GetNextDownload(const ZString& folder) const
{
    const ZXmlItem* update = FindNextUpdate();
    return MakeDownload(update ? *update : m_definition, folder);
}

int32_t ZAddon::FindVersion(const ZString& fileName) const
{
    const auto hasName = [&](const ZXmlItem& entry) {
        return EqualNoCaseFolded(GetFileName(entry.GetAttributeText("url")), fileName);
    };
    if (hasName(m_definition))
        return 1;
    int32_t version = 0;
    for (const ZXmlItem& update : m_definition.SubItems("update"))
        if (hasName(update))
            version = VersionOf(update);
    return version;
}

void ZAddon::MarkInstalled(int32_t version)
{
    const bool isAskedFor = m_isAskedFor;
    SetQueued(false);
    m_installedVersion = version;
    m_isAskedFor = isAskedFor && HasUpdate();
}

ZString ZAddon::GetStatusText() const
{
    if (m_onlyDownload)
        return m_activity == Activity::Downloading ? "Downloading ..." : "Queued";
    if (m_activity == Activity::Installing)
        return IsInstalled() ? "Installing update..." : "Installing...";
    // A stopped download takes a moment to end. The tile changes with the stop, not again under the user's next click.
    if (m_activity == Activity::Downloading && NeedsDownload())
        return IsInstalled() ? "Downloading update..." : "Downloading...";
    if (IsInstalled())
        return ZFormat("Installed version {0}", m_installedVersion);
    return m_queued ? "Queued" : "";
}
