#pragma once
#include "data/xml_item.h"

// One plug-in of the catalogue, with what the user chose for it. The window shows a tile for each row; a silent run
// uses the same fields.
class ZPluginRow {
public:
    // The plug-in's items in the installer definition, below its category, and in the settings.
    ZPluginRow(const ZXmlItem& definition, ZXmlItem& settings, int32_t categoryIndex);

    // What packages call the plug-in: its own name, or those of its parts.
    const ZStringArray& GetPackageNames() const { return m_packageNames; }
    ZString GetMinKernelVersion() const { return definition.GetAttributeText("minkernel", "17.00.00"); }

    // Writes the marks into the settings and makes the selection follow them.
    void Refresh();
    // Something was installed or removed; nothing is requested any more.
    void SetInstalled(bool value);

    const ZXmlItem& definition;
    const ZString name;
    const ZString category;
    const int32_t categoryIndex;
    // The category that appears only on request.
    const bool hidden;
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
