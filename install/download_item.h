#pragma once
#include "data/xml_item.h"

// One addon of the catalogue: a pack of samples or presets, and the updates to it, which are fetched one after the other.
class ZDownloadItem {
public:
    // The addon's items in the addon list and in the settings.
    ZDownloadItem(const ZXmlItem& definition, ZXmlItem& settings);

    ZString GetName() const { return m_definition.GetAttribute("name").ToText(); }
    // The product that the addon is for.
    ZString GetType() const { return m_definition.GetAttributeText("type", "ZTonewright"); }
    bool IsEssential() const { return m_definition.GetAttributeBool("essential"); }
    bool IsBeta() const { return m_definition.GetAttributeBool("beta"); }
    ZString GetSizeText() const { return m_definition.GetAttributeText("size"); }
    ZString GetPriceText() const { return IsEssential() ? "Essential!" : m_definition.GetAttributeText("price", "FREE"); }
    ZString GetWebPath() const { return m_definition.GetAttribute("www").ToText(); }
    ZString GetImagePath() const;
    ZString GetMinVersionText() const { return m_definition.GetAttributeText("minversion", "15.00"); }
    const ZXmlItem& GetDefinition() const { return m_definition; }

    // What is fetched now, or would be: paths on the server.
    ZString GetDownloadPath() const;
    ZString GetMd5Path() const;

    // An installed addon needs its updates, whether it was asked for or not.
    bool NeedsDownload() const;
    // Chooses the update to fetch, if it is one. False when there is nothing to fetch.
    bool StartDownload();
    // The file that was fetched is installed.
    void MarkInstalled();
    void MarkNotInstalled();
    // Writes the marks into the settings.
    void SaveState();

    // "Queued", "Installing update..." and the like; empty for an addon that nothing is known about.
    ZString GetStatusText() const;

    // The user wants it.
    bool queued = false;
    bool downloading = false;
    bool installing = false;
    bool installed = false;
    // Fetched for another machine: all of it, one file after the other, and not installed here.
    bool onlyDownload = false;
    // Then the file to fetch: the addon's own item or one of its updates.
    const ZXmlItem* offlineEntry = nullptr;
    int32_t installedVersion = 1;

private:
    bool HasUpdate() const { return FindNextUpdate(); }
    const ZXmlItem* FindNextUpdate() const;
    const ZXmlItem& GetCurrentEntry() const;

    const ZXmlItem& m_definition;
    ZXmlItem& m_settings;
    const ZXmlItem* m_update = nullptr;
};
