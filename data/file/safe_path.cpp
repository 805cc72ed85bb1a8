#include "data/file/safe_path.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"

ZString JoinUntrustedPath(const ZString& folder, const ZString& relative, bool backslashSeparates)
{
    ZString name = relative;
    if (backslashSeparates)
        name.ReplaceChar(u'\\', u'/');
    bool isSafe = !name.StartsWith(u"/") && !ToSystemPath(name).empty() && !(name.Length() >= 2 && name[1] == ':');
    ZStringArray components;
    Split(name, u'/', components);
    std::erase_if(components, [](const ZString& part) { return part.IsEmpty() || part == u"."; });
    for (const ZString& part : components)
        isSafe = isSafe && part != u"..";
    if (!isSafe || components.empty() || folder.IsEmpty())
        throw ZException(ZFormat("The name \"{0}\" is not allowed here.", relative), ZErrorCode::CorruptContent);
    return ZFile::CombinePath(folder, Join(components, u"/"));
}
