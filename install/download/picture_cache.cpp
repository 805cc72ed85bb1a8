/*
 * Gets a picture from the folder or else from the server, and turns every ZException into a log
 * line and an empty path. The download goes to memory first, and the folder is touched only once
 * the size has been checked.
 */
#include "install/download/picture_cache.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/room.h"
#include "data/file/safe_path.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include "runtime/log.h"

static constexpr int64_t MaxFileSize = 8 << 20;

ZString FetchPicture(
    ZServer* server, const ZString& path, const ZString& folder, const std::function<bool()>& isAborted)
{
    try {
        const ZString name = GetFileName(path);
        const ZString localPath = JoinUntrustedPath(folder, name);
        // The catalogue names the file, and there may be others in the folder.
        if (!ZFileFilterList::Images().Matches(name))
            throw ZException("\"" + path + "\" is no picture.");
        if (ZFile::Exists(localPath))
            return localPath;
        if (!server)
            return {};
        // The size isn't known before the download, so room for the largest allowed picture is
        // required.
        RequireRoom({{localPath, MaxFileSize}}, name);
        ZMemoryStream picture;
        server->DownloadToStream(
            path, picture, [&] { return picture.GetSize() > MaxFileSize || (isAborted && isAborted()); });
        // The callback above only stops a running transfer; this catches a picture that grew past
        // the limit before it was asked again.
        if (picture.GetSize() > MaxFileSize)
            throw ZException("The picture \"" + path + "\" is too large.");
        if (!picture.GetSize())
            return {};
        ZFile::CreatePath(folder);
        // A later call returns an existing file without looking into it, so nothing partial may
        // get this name.
        ZAtomicFileStream file(localPath);
        file.Write(picture.GetData(), picture.GetSize());
        file.Commit(ZDurability::System);
        return localPath;
    } catch (const ZException& exception) {
        WriteToLog(exception.GetMessage());
        return {};
    }
}
