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
    // Fetch the MD5 list again even if one is on the disk.
    bool redownload = false;
    // Ask the server for nothing: a file that isn't complete fails.
    bool onlyChecks = false;
    // The download's share of the progress bar.
    double progressStart = 0;
    double progressEnd = 1;
};

// Returns when the whole file is on the disk and verified. Goes on from the verified bytes that an earlier call has
// left; a file that is complete is only checked. One call is one try: it throws on any failure, and soon after an abort
// request.
void DownloadFile(ZServer& server, const ZDownload& download, DownloadProgress& progress);
