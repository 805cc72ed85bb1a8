#pragma once
#include "data/tree/xml_item.h"

// One plug-in, with what the user chose for it. The window shows a tile for each row; a silent run uses the same
// fields.
class ZPluginRow {
public:
    // The category of a plug-in that is installed, but not in the catalogue any more. It can only be removed.
    static constexpr int32_t Retired = -1;

    // The plug-in's items in the installer definition and in the settings.
    ZPluginRow(const ZXmlItem& definition, ZXmlItem& settings, int32_t categoryIndex);

    // What packages call the plug-in: its own name, or those of its parts.
    const ZStringArray& GetPackageNames() const { return m_packageNames; }
    ZString GetMinKernelVersion() const { return definition.GetAttributeText("minkernel", "17.00.00"); }
    // On the server.
    ZString GetPicturePath() const { return "/download/PluginPictures/" + name + "00.png"; }
    bool IsRetired() const { return categoryIndex == Retired; }

    // Writes the marks into the settings and makes the selection follow them.
    void Refresh();
    // Something was installed or removed; nothing is requested any more.
    void SetInstalled(bool value);

    const ZXmlItem& definition;
    const ZString name;
    // The packages with the same flags belong to it.
    const ZString flags;
    const int32_t categoryIndex;
    const bool beta;
    // Choosing it means all plug-ins.
    const bool all;

    bool installed = false;
    bool installRequested = false;
    bool uninstallRequested = false;
    bool selected = false;
    // Neither its category's switch nor the search hides it.
    bool shown = true;
    // Whether the chosen version of the plug-ins includes it (ZInstallModel::UpdateAvailability).
    bool selectable = true;

private:
    ZXmlItem& m_settings;
    ZStringArray m_packageNames;
};
