#include "data/file/foreign_file.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"

void RefuseForeignFile(const ZString& path)
{
    if (platform::BelongsToOthers(ToSystemPath(path)))
        throw ZException(
            ZFormat("\"{0}\" belongs to {1}, who could change what is written there. Choose another folder, "
                    "or move that file elsewhere.",
                path, ZString::FromFileName(platform::GetOwner(ToSystemPath(path)))),
            ZErrorCode::Refused);
    if (ZFile::Exists(path))
        return;
    const ZString folder = GetDirectory(path);
    ZString present = folder;
    while (!present.IsEmpty() && !ZFile::Exists(present))
        present = GetDirectory(present);
    // While a drive is away, its place is mostly root's, and the drive may come back.
    if (present == folder || platform::GetOwner(ToSystemPath(present)) != "root")
        RefuseClosedFolder(present);
}

void RefuseClosedFolder(const ZString& folder)
{
    const std::string place = platform::ResolveLinks(ToSystemPath(folder));
    if (platform::IsClosed(place))
        throw ZException(ZFormat("\"{0}\" belongs to {1}, and you may not write there. Choose another folder.", folder,
                             ZString::FromFileName(platform::GetOwner(place))),
            ZErrorCode::Refused);
}
