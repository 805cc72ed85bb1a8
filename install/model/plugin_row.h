#pragma once
#include "data/tree/xml_item.h"
#include "install/download/server.h"

// One plug-in of the catalogue, with its marks and the user's selection. The window shows a tile for each row. Every
// change of a mark goes into the settings tree at once.
class ZPluginRow {
public:
    // The category index of a plug-in that is installed, but no longer in the catalogue. It can only be removed.
    static constexpr int32_t Retired = -1;
    // What the present run is to do with the plug-in.
    enum class Request { None, Install, Uninstall };

    // The plug-in's items in the installer definition and in the settings.
    ZPluginRow(const ZXmlItem& definition, ZXmlItem& settings, int32_t categoryIndex);

    // The names that the plug-in's files have in packages: its own, or those of its parts.
    const ZStringArray& GetPackageNames() const { return m_packageNames; }
    // The names that the plug-in's files have had since it was installed, the present ones included.
    ZStringArray GetInstalledNames() const;
    // The name on the tile.
    ZString GetShownName() const { return definition.GetAttributeText("namevisual", name); }
    ZString GetMinKernelVersion() const { return definition.GetAttributeText("minkernel", "17.00.00"); }
    // The path of the tile's picture on the server.
    ZString GetPicturePath() const { return GetServerPath("PluginPictures/" + name + "00.png"); }
    ZString GetWebAddress() const;
    bool IsRetired() const { return categoryIndex == Retired; }

    // The user wants to have the plug-in. Installed plug-ins begin selected.
    bool IsSelected() const { return m_selected; }
    void SetSelected(bool selected) { m_selected = selected; }

    // The selection follows a request, and without one goes back to what is installed.
    Request GetRequest() const { return m_request; }
    void SetRequest(Request request);

    bool IsInstalled() const { return m_installed; }
    // Also ends the request.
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
    ZXmlItem& m_settings;
    ZStringArray m_packageNames;
    Request m_request = Request::None;
    bool m_installed;
    bool m_selected = false;
};
