#include "install/apply/recorded_folder.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "install/apply/shared_folders.h"
#include "platform/file.h"
#include "runtime/folders.h"
#include <cerrno>

ZString DescribeOutOfReach(const ZString& folder)
{
    return ZFormat("The folder \"{0}\" can't be reached. Mount its drive and try again.", folder);
}

static constexpr const char* MountPoint = "mount";

static ZString FindMountPoint(const ZString& path)
{
    return ZString::FromFileName(platform::GetMountPoint(ToSystemPath(path)));
}

static bool IsInHome(const ZString& path)
{
    return path.StartsWith(GetSystemPath(ZFolder::Home) + u'/');
}

ZRecordedFolder::ZRecordedFolder(const ZString& path)
    : m_path(path)
{
    if (!path.StartsWith(u"/"))
        throw ZException(ZFormat("The folder \"{0}\" is not absolute.", path), ZErrorCode::CorruptContent);
    m_mountPoint = FindMountPoint(path);
    // The record lies on that drive, too: where one of them is, the other is.
    if (IsInHome(path) && m_mountPoint == FindMountPoint(GetSystemPath(ZFolder::Home)))
        m_mountPoint = {};
}

ZRecordedFolder::ZRecordedFolder(const ZString& path, const ZString& formerMountPoint)
    : ZRecordedFolder(path)
{
    // The folder may have moved to another drive since then, but not while it can't be seen.
    const ZString present = std::exchange(m_mountPoint, formerMountPoint);
    if (!IsAway())
        m_mountPoint = present;
}

ZRecordedFolder::ZRecordedFolder(const ZXmlItem& item, const ZString& attribute)
    : ZRecordedFolder(
          FromStoredFolder(item.GetAttributeText(attribute)), FromStoredFolder(item.GetAttributeText(MountPoint)))
{
}

void ZRecordedFolder::Store(ZXmlItem& item, const ZString& attribute) const
{
    item.SetAttribute(attribute, ToStoredFolder(m_path));
    if (!m_mountPoint.IsEmpty())
        item.SetAttribute(MountPoint, ToStoredFolder(m_mountPoint));
}

ZString FindDeadLink(ZString path)
{
    while (!path.IsEmpty() && IsGone(path))
        path = GetDirectory(path);
    platform::FileStatus status;
    const bool isThere = platform::GetStatus(ToSystemPath(path), status, platform::Links::Stay) == 0;
    return isThere && platform::GetStatus(ToSystemPath(path), status) ? path : ZString();
}

bool ZRecordedFolder::IsAway() const
{
    if (!FindDeadLink(m_path).IsEmpty())
        return true;
    std::vector<platform::FolderEntry> entries;
    const int error = platform::ReadFolder(ToSystemPath(m_path), entries);
    // The drive is mounted, but doesn't answer: a server that is off, or a cable that has come loose.
    if (error && error != ENOENT && error != ENOTDIR && error != EACCES)
        return true;
    // An instrument has chosen it, and doesn't tell the drive. Who deletes a folder leaves the one around it.
    if (m_mountPoint.IsEmpty())
        return !IsInHome(m_path) && IsGone(m_path) && IsGone(GetDirectory(m_path));
    // An empty folder may be the place of the drive.
    return entries.empty() && FindMountPoint(m_mountPoint) != m_mountPoint;
}

bool ZRecordedFolder::IsOnHomeDrive() const
{
    return m_mountPoint.IsEmpty() || m_mountPoint == FindMountPoint(GetSystemPath(ZFolder::Home));
}

ZString ZRecordedFolder::GetProblem() const
{
    return IsAway() ? DescribeOutOfReach(m_path) : ZString();
}
