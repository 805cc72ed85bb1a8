#include "data/file/kept_copy.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/file_support.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"

ZString SetAside(const ZString& path)
{
    ZString name = path + ".backup";
    // A link that leads nowhere has its name, too.
    platform::FileStatus status;
    for (int32_t number = 2; file_support::GetStatus(name, status, platform::Links::Stay) == 0; ++number)
        name = ZFormat("{0}.backup{1}", path, number);
    ZFile::Rename(path, name);
    return name;
}

static bool CanOpen(const ZString& path)
{
    return Attempt("CanOpen", [&] { const ZFileStream file(path); });
}

static void RenameOlderCopy(const ZString& copyPath)
{
    if (IsGone(copyPath))
        return;
    int32_t number = 1;
    while (ZFile::Exists(ZFormat("{0}.{1}", copyPath, number)))
        ++number;
    ZFile::Rename(copyPath, ZFormat("{0}.{1}", copyPath, number));
}

void KeepCopy(const ZString& path, const ZString& copyPath)
{
    if (CanOpen(copyPath)) {
        ZFileStream file(path), older(copyPath);
        if (file.Compare(older) == 0)
            return;
    }
    RenameOlderCopy(copyPath);
    ZFile::CreatePath(GetDirectory(copyPath));
    // Unlike ZFile::Copy, this is on the disk before the original goes.
    ZAtomicFileStream copy(copyPath);
    ZFileStream(path).CopyTo(copy);
    copy.Commit();
}

ZString GetDamagedCopyPath(const ZString& path)
{
    return path + ".damaged";
}

void KeepDamagedFile(const ZString& path)
{
    const ZString copyPath = GetDamagedCopyPath(path);
    if (CanOpen(path))
        return KeepCopy(path, copyPath);
    RenameOlderCopy(copyPath);
    ZFile::Rename(path, copyPath);
}
