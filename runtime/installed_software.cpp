#include "runtime/installed_software.h"
#include "data/file.h"
#include "data/xml_item.h"
#include "foundation/exception.h"
#include "foundation/number.h"
#include "runtime/folders.h"

namespace {

bool HasSetupState(const ZString& folder)
{
    return ZFile::Exists(ZFile::CombinePath(folder, "setup.state"));
}

ZXmlItem* FindNoCase(ZXmlItem& parent, const ZString& kind, const ZXmlKey& attribute, const ZString& text)
{
    for (ZXmlItem& item : parent.SubItems(kind))
        if (EqualNoCase(item.GetAttributeText(attribute), text))
            return &item;
    return nullptr;
}

}

ZString GetSoftwareInstallationPath(const ZString& product)
{
    ZString folder;
    Guard("ZFile::GetSoftwareInstallationPath", [&] {
        const ZString file = ZFile::CombinePath(GetSystemPath(ZFolder::Data), "registry.xml");
        const ZString key = "software\\microsoft\\windows\\currentversion\\uninstall\\" + product;
        folder = GetDirectory(ZFile::NormalizePath(ReadRegistryValue(file, key, "UninstallString")));
    });
    if (!folder.IsEmpty() && HasSetupState(folder))
        return folder;

    folder = ZFile::CombinePath(ZFile::CombinePath(GetSystemPath(ZFolder::Programs), "Corvinta"), product);
    if (HasSetupState(folder))
        return folder;
    // The folder may go without the maker's name.
    const ZString maker = "Corvinta ";
    for (int32_t i; (i = folder.FindNoCase(maker)) >= 0;)
        folder.Erase(i, maker.Length());
    if (HasSetupState(folder))
        return folder;
    throw ZException("Software installation has not been found. Please use the newest installer.");
}

ZString ReadRegistryValue(const ZString& file, const ZString& key, const ZString& name)
{
    ZXmlItem registry;
    if (ZFile::IsFile(file))
        registry.LoadFromFile(file);
    ZXmlItem* item = FindNoCase(registry, "key", "path", key);
    if (!item)
        throw ZException("Cannot open registry key " + key + ".");
    const ZXmlItem* value = FindNoCase(*item, "value", "name", name);
    if (!value)
        throw ZException("Cannot get registry value " + name + ".");
    const ZString data = value->GetAttributeText("data");
    switch (value->GetAttributeInt("type")) {
    case 1:
    case 2:
        return data;
    case 7: {
        const int32_t end = data.Find(u'\n');
        return end < 0 ? data : data.Left(end);
    }
    case 4:
        return ZString::FromInt(int32_t(ParseInt(data)));
    case 11:
        return ZString::FromInt(ParseInt(data));
    default:
        return {};
    }
}
