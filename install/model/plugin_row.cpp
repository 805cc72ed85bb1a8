#include "install/model/plugin_row.h"
#include "net/http.h"
#include "net/website.h"
#include <algorithm>

// The names of the parts in an item's value; without any, the plug-in's own.
static ZStringArray ReadPackageNames(const ZXmlItem& item, const ZString& plugin)
{
    ZStringArray names;
    Split(item.GetValue().ToText(), u';', names);
    // An empty name would be found in every file's.
    std::erase(names, ZString());
    if (names.empty())
        names.push_back(plugin);
    return names;
}

ZPluginRow::ZPluginRow(const ZXmlItem& definitionItem, ZXmlItem& settings, int32_t index)
    : definition(definitionItem)
    , name(definition.GetAttribute("name").ToText())
    , flags(definition.GetAttributeText("flags"))
    , categoryIndex(index)
    , beta(definition.GetAttributeBool("beta"))
    , all(definition.GetAttributeBool("all"))
    , m_settings(settings)
    , m_packageNames(ReadPackageNames(definition, name))
    , m_installed(settings.GetAttributeBool("Installed"))
{
    SetRequest(Request::None);
}

ZStringArray ZPluginRow::GetInstalledNames() const
{
    ZStringArray names = m_packageNames;
    if (m_installed)
        for (const ZString& former : ReadPackageNames(m_settings, name))
            if (std::ranges::find(names, former) == names.end())
                names.push_back(former);
    return names;
}

ZString ZPluginRow::GetWebAddress() const
{
    return ::GetWebAddress(EscapeName(name));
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
    // A removal needs the names of all parts, also of those that the catalogue no longer has.
    if (installed && !IsRetired())
        m_settings.SetValue(Join(GetInstalledNames(), u";"));
    m_installed = installed;
    SetRequest(Request::None);
}
