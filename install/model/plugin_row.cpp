#include "install/model/plugin_row.h"

ZPluginRow::ZPluginRow(const ZXmlItem& definitionItem, ZXmlItem& settings, int32_t index)
    : definition(definitionItem)
    , name(definition.GetAttribute("name").ToText())
    , flags(definition.GetAttributeText("flags"))
    , categoryIndex(index)
    , beta(definition.GetAttributeBool("beta"))
    , all(definition.GetAttributeBool("all"))
    , installed(settings.GetAttributeBool("Installed"))
    , m_settings(settings)
{
    Split(definition.GetValue().ToText(), u';', m_packageNames);
    // An empty name would be found in every file's.
    std::erase(m_packageNames, ZString());
    if (m_packageNames.empty())
        m_packageNames.push_back(name);
    Refresh();
}

void ZPluginRow::Refresh()
{
    m_settings.SetAttribute("Install", installRequested);
    m_settings.SetAttribute("Installed", installed);
    m_settings.SetAttribute("Uninstall", uninstallRequested);
    if (uninstallRequested)
        selected = false;
    else if (installRequested || installed)
        selected = true;
}

void ZPluginRow::SetInstalled(bool value)
{
    installed = value;
    installRequested = false;
    uninstallRequested = false;
    Refresh();
}
