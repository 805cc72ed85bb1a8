#include "runtime/registry_key.h"
#include "data/file/file.h"
#include "foundation/text/exception.h"
#include "foundation/text/number.h"
#include "runtime/folders.h"

static ZString ValueText(const ZXmlItem& value)
{
    enum { Text = 1, TextWithVariables = 2, Number32 = 4, Lines = 7, Number64 = 11 };
    const ZString data = value.GetAttributeText("data");
    switch (value.GetAttributeInt("type")) {
    case Text:
    case TextWithVariables: return data;
    case Lines: return data.Left((data + u'\n').Find(u'\n'));
    case Number32: return ZString::FromInt(int32_t(ParseInt(data)));
    case Number64: return ZString::FromInt(ParseInt(data));
    default: return {};
    }
}

void ZRegistryKey::Open(const ZRegistryHandle& parent, const ZString& name)
{
    const ZString file = ZFile::CombinePath(GetSystemPath(ZFolder::Data), "registry.xml");
    ZXmlItem registry;
    if (ZFile::GetSize(file) > 0)
        registry.LoadFromFile(file);

    ZRegistryKey key;
    key.m_handle.path = parent.path.IsEmpty() ? name : parent.path + u'\\' + name;
    // A key also exists by those below it.
    const ZString start = key.m_handle.path + u'\\';
    bool exists = false;
    for (const ZXmlItem& item : registry.SubItems("key")) {
        const ZString path = item.GetAttributeText("path") + u'\\';
        exists |= EqualNoCase(path.Left(start.Length()), start);
        if (EqualNoCase(path, start))
            key.m_values.AppendSubItemCopies(item);
    }
    if (!exists)
        throw ZException("Cannot open registry key " + name + ".");
    *this = std::move(key);
}

ZString ZRegistryKey::GetValue(const ZString& name) const
{
    for (const ZXmlItem& value : m_values.SubItems("value"))
        if (EqualNoCase(value.GetAttributeText("name"), name))
            return ValueText(value);
    throw ZException("Cannot get registry value " + name + ".");
}
