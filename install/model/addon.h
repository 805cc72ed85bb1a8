#pragma once
#include "data/file/file.h"
#include "data/tree/xml_item.h"
#include "install/download/file_download.h"
#include "install/download/retry.h"

// One addon of the catalogue: a pack of samples or presets, and the updates to it, which are fetched one after the
// other. Whether the user wants it goes into the settings tree at once.
class ZAddon {
public:
    // What the worker is doing with the addon.
    enum class Activity { None, Downloading, Installing };

    // The addon's items in the addon list and in the settings.
    ZAddon(const ZXmlItem& definition, ZXmlItem& settings);

    ZString GetName() const { return m_definition.GetAttribute("name").ToText(); }
    // The product that the addon is for.
    ZString GetType() const { return m_definition.GetAttributeText("type", "ZTonewright"); }
    bool IsEssential() const { return m_definition.GetAttributeBool("essential"); }
    bool IsBeta() const { return m_definition.GetAttributeBool("beta"); }
    ZString GetSizeText() const { return m_definition.GetAttributeText("size"); }
    ZString GetPriceText() const
    {
        return IsEssential() ? "Essential!" : m_definition.GetAttributeText("price", "FREE");
    }
    // Markup, unlike all other texts of the catalogue.
    ZString GetDescription() const;
    // Empty when the addon has no page.
    ZString GetWebAddress() const;
    // The path of the tile's picture on the server; empty when the catalogue gives no hint of it.
    ZString GetPicturePath() const;
    ZString GetMinVersionText() const { return m_definition.GetAttributeText("minversion", "15.00"); }
    // Whether plug-ins of that version can use the addon.
    bool IsForVersion(const ZString& kernelVersion) const;
    const ZXmlItem& GetDefinition() const { return m_definition; }

    // By the name of its first file the addon is on record.
    ZString GetFirstFile() const { return GetFileName(m_definition.GetAttributeText("url")); }

    bool IsInstalled() const { return m_installedVersion > 0; }
    int32_t GetInstalledVersion() const { return m_installedVersion; }
    void SetInstalledVersion(int32_t version) { m_installedVersion = version; }

    // The user wants the addon, and it is fetched as soon as the worker is free: from its first file on, whatever is
    // installed.
    bool IsQueued() const { return m_queued; }
    void SetQueued(bool queued);
    // Only for the next start; SetQueued decides that, too.
    void KeepRequest(bool keeps) { m_settings.SetAttribute("Download", keeps); }
    // Until its newest version is there. Later files come by themselves, as updates.
    bool IsAskedFor() const { return m_isAskedFor; }
    // An installed addon needs its updates, whether it is queued or not.
    bool NeedsDownload() const;
    ZRetry::Clock::time_point GetNextTry() const { return m_retry.GetNextTry(); }
    void OnDownloadFailed(int64_t bytesOnDisk) { m_retry.OnFailed(bytesOnDisk); }
    // No further try until the addon is queued again.
    void GiveUp();

    Activity GetActivity() const { return m_activity; }
    void SetActivity(Activity activity) { m_activity = activity; }
    // The addon is being fetched for another machine, and is not installed here.
    void SetOnlyDownload(bool onlyDownload) { m_onlyDownload = onlyDownload; }

    // Each of the addon's files brings a version, and needs the files before it: its own brings 1, the updates more.
    // Gives the version of the next file that is missing; when all are there, the installed one.
    int32_t GetNextVersion() const;
    // The download of that file into the folder. Throws when the catalogue has no sound path for it.
    ZDownload GetNextDownload(const ZString& folder) const;
    // The addon's own file and those of all updates.
    std::vector<ZDownload> GetAllDownloads(const ZString& folder) const;
    // The version that the file of that name brings; 0 when the addon has no such file.
    int32_t FindVersion(const ZString& fileName) const;
    void MarkInstalled(int32_t version);

    // "Queued", "Installing update..." and the like; empty for an addon that is neither installed nor queued.
    ZString GetStatusText() const;

private:
    bool HasUpdate() const { return FindNextUpdate(); }
    const ZXmlItem* FindNextUpdate() const;
    ZDownload MakeDownload(const ZXmlItem& entry, const ZString& folder) const;

    const ZXmlItem& m_definition;
    ZXmlItem& m_settings;
    bool m_queued;
    bool m_isAskedFor;
    // 0: none.
    int32_t m_installedVersion = 0;
    Activity m_activity = Activity::None;
    bool m_onlyDownload = false;
    ZRetry m_retry;
};
