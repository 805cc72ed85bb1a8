#pragma once
#include "data/tree/xml_item.h"
#include "install/download/file_download.h"
#include "install/download/retry.h"

// One addon of the catalogue: a pack of samples or presets, and the updates to it, which are fetched one after the
// other.
class ZAddon {
public:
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
    ZString GetWebPath() const { return m_definition.GetAttribute("www").ToText(); }
    ZString GetImagePath() const;
    ZString GetMinVersionText() const { return m_definition.GetAttributeText("minversion", "15.00"); }
    // Whether plug-ins of that version can use it.
    bool IsForVersion(const ZString& kernelVersion) const;
    const ZXmlItem& GetDefinition() const { return m_definition; }

    // An installed addon needs its updates, whether it was asked for or not.
    bool NeedsDownload() const;
    // Chooses the next file, which is the addon's own or that of an update, and tells how to get it into the folder.
    // Throws when the catalogue has no sound path for it.
    ZDownload StartDownload(const ZString& folder);
    // The addon's own file and those of all updates.
    std::vector<ZDownload> GetAllDownloads(const ZString& folder) const;
    // For a file that the user has: chooses what has that name on the server. False when nothing has.
    bool ChooseFile(const ZString& fileName);
    // The file that was chosen last is installed.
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
    // It is being fetched for another machine, and not installed here.
    bool onlyDownload = false;
    int32_t installedVersion = 1;
    ZRetry retry;

private:
    bool HasUpdate() const { return FindNextUpdate(); }
    const ZXmlItem* FindNextUpdate() const;
    ZDownload MakeDownload(const ZXmlItem& entry, const ZString& folder) const;

    const ZXmlItem& m_definition;
    ZXmlItem& m_settings;
    const ZXmlItem* m_update = nullptr;
};
