#include "data/file/foreign_file.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "platform/folders.h"
#include "platform/system.h"
#include <algorithm>

void RefuseForeignFile(const ZString& path)
{
    if (platform::BelongsToOthers(ToSystemPath(path))) {
        const ZString owner = ZString::FromFileName(platform::GetOwner(ToSystemPath(path)));
        const ZString wayBack = DescribeWayBack(owner, GetDirectory(path));
        throw ZException(ZFormat("\"{0}\" belongs to {1}, who could change what is written there.{2}", path, owner,
                             wayBack.IsEmpty() ? " Choose another folder, or move that file elsewhere." : wayBack),
            ZErrorCode::Refused);
    }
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
    if (!platform::IsClosed(place))
        return;
    const ZString owner = ZString::FromFileName(platform::GetOwner(place));
    throw ZException(ZFormat("\"{0}\" belongs to {1}, and you may not write there. Choose another folder.{2}", folder,
                         owner, DescribeWayBack(owner, folder, "try again", platform::GetMountPoint(place) != place)),
        ZErrorCode::Refused);
}

ZString DescribeWayBack(const ZString& owner, const ZString& folder, const char* next, bool withContent)
{
    const bool hasAccount = std::ranges::any_of(owner, [](char16_t c) { return c < '0' || c > '9'; });
    std::string place = platform::ResolveLinks(ToSystemPath(folder));
    const std::string home = platform::ResolveLinks(platform::HomeFolder());
    if ((hasAccount && owner != "root") || place.empty() || home.empty())
        return {};
    // A whole disk may also hold the backup of a system, which stays root's.
    if (withContent && platform::GetMountPoint(place) == place)
        return {};
    // The disks of the system lie on the way to the home folder.
    if (!place.starts_with(home + '/') && home.starts_with(platform::GetMountPoint(place)))
        return {};
    // Of a program's settings all: whoever has started it with "sudo" has more than one such file there.
    const std::string settings = platform::ResolveLinks(platform::ConfigFolder());
    if (!settings.empty() && place.starts_with(settings + '/'))
        place = place.substr(0, place.find('/', settings.size() + 1));
    ZString path = ZString::FromFileName(place);
    path.ReplaceAll(u"'", u"'\\''");
    return ZFormat(
        " If this should be yours, type this command into a terminal, and then {0}:\nsudo chown {1}--from={2} "
        "{3} '{4}'",
        next, withContent ? "-R " : "", owner, ZString::FromFileName(platform::UserName()), path);
}
