#pragma once
#include "foundation/text/string.h"

class ZXmlItem;

// What to tell the user about a folder whose drive isn't mounted, or doesn't answer.
ZString DescribeOutOfReach(const ZString& folder);

// The link that leads nowhere on the way to the path; empty when there is none. Who moves a folder to a drive puts a
// link in its place.
ZString FindDeadLink(ZString path);

// A folder whose files are on record, or that the user has chosen for them. The record also keeps where the folder's
// drive was mounted: what is missing while the drive is away has not been removed.
class ZRecordedFolder {
public:
    // Throws unless the path is absolute.
    explicit ZRecordedFolder(const ZString& path);
    // With the mount point that is on record; empty when none is.
    ZRecordedFolder(const ZString& path, const ZString& formerMountPoint);
    // The attribute holds the path, and "mount" the place of the drive, if that isn't the home folder's.
    ZRecordedFolder(const ZXmlItem& item, const ZString& attribute);
    void Store(ZXmlItem& item, const ZString& attribute) const;

    const ZString& GetPath() const { return m_path; }
    // Empty: unknown, or the drive of the home folder.
    const ZString& GetMountPoint() const { return m_mountPoint; }
    // For a folder that can be reached: no other drive can have taken the place of this one, so what is missing there
    // was deleted.
    bool IsOnHomeDrive() const;
    // Tells that the folder can't be reached, so that nobody knows which of its files exist. Empty when it is there,
    // and also when somebody has deleted it: then its files are gone.
    ZString GetProblem() const;

private:
    bool IsAway() const;

    ZString m_path;
    ZString m_mountPoint;
};
