#pragma once
#include "data/tree/xml_item.h"
#include "install/download/server.h"

// One plug-in of the catalogue: whether it is installed, and whether the user wants to have it. The window shows a tile
// for each row.
class ZPluginRow {
public:
    // The category index of a plug-in that is installed, but no longer in the catalogue. It can only be removed.
    static constexpr int32_t Retired = -1;

    // The plug-in's item in the installer definition.
    ZPluginRow(const ZXmlItem& definition, int32_t categoryIndex);

    // The names that the plug-in's files have in packages: its own, or those of its parts.
    const ZStringArray& GetPackageNames() const { return m_packageNames; }
    // The name on the tile.
    ZString GetShownName() const { return definition.GetAttributeText("namevisual", name); }
    ZString GetMinKernelVersion() const { return definition.GetAttributeText("minkernel", "17.00.00"); }
    // The path of the tile's picture on the server.
    ZString GetPicturePath() const { return GetServerPath("PluginPictures/" + name + "00.png"); }
    ZString GetWebAddress() const;
    bool IsRetired() const { return categoryIndex == Retired; }

    // The user wants to have the plug-in.
    bool IsSelected() const { return m_selected; }
    void SetSelected(bool selected) { m_selected = selected; }

    bool IsInstalled() const { return m_installed; }
    // The selection follows a change.
    void SetInstalled(bool installed);

    const ZXmlItem& definition;
    const ZString name;
    // The packages with the same flags belong to the plug-in.
    const ZString flags;
    const int32_t categoryIndex;
    const bool beta;
    // Selecting this row means all plug-ins.
    const bool all;

private:
    ZStringArray m_packageNames;
    bool m_installed = false;
    bool m_selected = false;
};
