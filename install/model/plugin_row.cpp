#include "install/model/plugin_row.h"
#include "net/http.h"
#include "net/website.h"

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

ZPluginRow::ZPluginRow(const ZXmlItem& definitionItem, int32_t index)
    : definition(definitionItem)
    , name(definition.GetAttribute("name").ToText())
    , flags(definition.GetAttributeText("flags"))
    , categoryIndex(index)
    , beta(definition.GetAttributeBool("beta"))
    , all(definition.GetAttributeBool("all"))
    , m_packageNames(ReadPackageNames(definition, name))
{
}

ZString ZPluginRow::GetWebAddress() const
{
    return ::GetWebAddress(EscapeName(name));
}

void ZPluginRow::SetInstalled(bool installed)
{
    if (m_installed != installed)
        m_selected = installed;
    m_installed = installed;
}
