#pragma once
#include "install/download/progress.h"
#include "install/download/server.h"

// A large file that the server keeps beside an MD5 list.
struct ZDownload {
    // The name that status texts use.
    ZString name;
    bool isAddon = false;
    // The paths of the file and of its MD5 list on the server.
    ZString path;
    ZString md5Path;
    // The file's path on this machine. The MD5 list is kept beside the file.
    ZString localPath;
    // As far as the catalogue tells, for RequireRoomForAll; 0 when that is unknown. The MD5 list has the true one.
    int64_t size = 0;
    // Even if an MD5 list is on the disk.
    bool fetchesListAnew = false;
    // Where the server has no MD5 list, the whole file is fetched without one, whatever is there of it.
    bool canLackList = false;
    // Where the file's content will be unpacked: it takes about as much there. Empty when it mostly replaces what is
    // there, as an update does.
    ZString contentFolder;
    // Use nothing of the file that is there.
    bool beginsAnew = false;
    // Ask the server for nothing: a file that isn't complete fails.
    bool onlyChecks = false;
    // The download's share of the progress bar.
    double progressStart = 0;
    double progressEnd = 1;
};

// Returns when the whole file is on the disk and verified. Goes on from the verified bytes that an earlier call has
// left. One call is one try: it throws on any failure, and soon after an abort request.
//
// What doesn't fit isn't begun. After a failure that no other try can mend (ZRetry::CanHelp), such as a disk that turns
// out to be full, no incomplete file stays.
void DownloadFile(ZServer& server, const ZDownload& download, DownloadProgress& progress);

// To be called before the first of several files is fetched: throws when there is no room for what is missing of all,
// as far as the catalogue tells their sizes.
void RequireRoomForAll(const std::vector<ZDownload>& downloads, const ZString& what);

// Deletes a file that was fetched and its MD5 list, and then the folders above them, below that root, which are empty.
void DeleteDownloaded(const ZString& path, const ZString& root);

// Gives a link at the path another name if others may write to its folder: they can have moved one there that leads to
// any file of the user's.
void SetForeignLinkAside(const ZString& path);
