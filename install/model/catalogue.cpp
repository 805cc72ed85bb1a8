#include "install/model/catalogue.h"
#include "data/file/file.h"
#include "data/tree/tree_file.h"
#include "foundation/text/fold.h"
#include "install/model/settings.h"

bool ZCatalogue::HasDatabase() const
{
    return installerDatabase.GetSubItemCount() || !installerDatabase.GetAttributes().empty();
}

void ZCatalogue::Save(const ZString& folder) const
{
    SaveIfChanged(
        ZFile::CombinePath(folder, DefinitionFile), [&](ZStream& file) { installerDefinition.SaveZbx(file, true); });
    // Without a name it would be no XML.
    if (!addonList.GetName().IsEmpty())
        SaveIfChanged(ZFile::CombinePath(folder, AddonListFile), [&](ZStream& file) { addonList.SaveXmlText(file); });
    SaveIfChanged(
        ZFile::CombinePath(folder, DatabaseFile), [&](ZStream& file) { installerDatabase.SaveZbx(file, true); });
}

ZXmlItem LoadCatalogueFile(const ZString& folder, const char* name)
{
    return LoadCheckedFromFile(ZFile::CombinePath(folder, name));
}

ZString GetPackageFolder(const ZXmlItem& files)
{
    const ZString path = files.GetAttribute("path").ToText();
    return path.ContainsNoCase(u"BINEffects") ? "PKG/" + path : path;
}

ZString GetPackageName(const ZXmlItem& files)
{
    const ZString folder = GetPackageFolder(files);
    ZString name;
    int32_t start = 0;
    for (int32_t at; (at = folder.FindNoCase(u"PKG/", start)) >= 0; start = at + 4)
        name += folder.Mid(start, at - start);
    name += folder.Mid(start);
    // Files are named after it.
    name.ReplaceChar(u'/', u'_');
    name.ReplaceChar(u'\\', u'_');
    return name;
}

ZPackageGroup FindPackageGroup(const ZString& flags)
{
    constexpr std::pair<std::u16string_view, ZPackageGroup> groups[] = {
        {u"global", ZPackageGroup::All},
        {u"uglobal", ZPackageGroup::All},
        {u"gbypluginname", ZPackageGroup::ByPlugin},
        {u"ubypluginname", ZPackageGroup::ByPlugin},
        {u"msfoptional", ZPackageGroup::Optional},
    };
    for (const auto& [name, group] : groups)
        if (EqualNoCaseFolded(flags, name))
            return group;
    return ZPackageGroup::Some;
}
