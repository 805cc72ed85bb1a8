#include "install/model/plugin_row.h"
#include "net/website.h"

ZPluginRow::ZPluginRow(const ZXmlItem& definitionItem, ZXmlItem& settings, int32_t index)
    : definition(definitionItem)
    , name(definition.GetAttribute("name").ToText())
    , flags(definition.GetAttributeText("flags"))
    , categoryIndex(index)
    , beta(definition.GetAttributeBool("beta"))
    , all(definition.GetAttributeBool("all"))
    , m_settings(settings)
    , m_installed(settings.GetAttributeBool("Installed"))
{
    Split(definition.GetValue().ToText(), u';', m_packageNames);
    // An empty name would be found in every file's.
    std::erase(m_packageNames, ZString());
    if (m_packageNames.empty())
        m_packageNames.push_back(name);
    SetRequest(Request::None);
}

ZString ZPluginRow::GetWebAddress() const
{
    return ::GetWebAddress(name);
}

void ZPluginRow::SetRequest(Request request)
{
    m_request = request;
    m_settings.SetAttribute("Install", request == Request::Install);
    m_settings.SetAttribute("Installed", m_installed);
    m_settings.SetAttribute("Uninstall", request == Request::Uninstall);
    if (request == Request::Uninstall)
        m_selected = false;
    else if (request == Request::Install || m_installed)
        m_selected = true;
}

void ZPluginRow::SetInstalled(bool installed)
{
    m_installed = installed;
    // A removal needs the names of the parts, also when the catalogue no longer has the plug-in.
    if (installed && !IsRetired())
        m_settings.SetValue(definition.GetValue());
    SetRequest(Request::None);
}
