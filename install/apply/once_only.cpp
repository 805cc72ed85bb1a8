#include "install/apply/once_only.h"
#include "data/file/system_path.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "runtime/folders.h"

static ZString GetOnceKey(const ZXmlItem& script)
{
    ZString name = script.GetAttributeText("name");
    name.KeepAlphanumeric();
    return script.GetAttributeBool("onlyonce") && script.GetAttributeBool("enabled") ? name : ZString();
}

// Throws when the file can't be opened: a new one must not replace it.
static ZXmlItem LoadOnceRecord()
{
    ZXmlItem record;
    if (const ZString path = GetDataPath_File_User("InstallerComponents.xml"); !IsGone(path))
        record.LoadFromFile(path);
    record.SetName("InstalledComponents");
    return record;
}

bool IsInstalledForGood(const ZXmlItem& script)
{
    const ZString key = GetOnceKey(script);
    return !key.IsEmpty() && LoadOnceRecord().GetAttributeBool(key);
}

void RememberComponent(const ZXmlItem& script)
{
    const ZString key = GetOnceKey(script);
    if (key.IsEmpty())
        return;
    Attempt("Save components", [&] {
        ZXmlItem record = LoadOnceRecord();
        record.SetAttribute(key, 1);
        SaveXmlToFile(record, GetDataPath_File_User("InstallerComponents.xml"));
    });
}
