#pragma once
#include "install/download/progress.h"
#include "install/download/server.h"

// A large file that the server keeps beside an MD5 list.
struct ZDownload {
    // For messages.
    ZString name;
    bool isAddon = false;
    // On the server.
    ZString path;
    ZString md5Path;
    // On this machine. The list is kept beside it.
    ZString localPath;
    // The list that is on the disk may be out of date.
    bool redownload = false;
    // The part of the progress bar for it.
    double progressStart = 0;
    double progressEnd = 1;
};

// Returns when the whole file is on the disk and verified. Goes on from the verified bytes that an earlier call has
// left; a file that is complete is only checked. Throws when it fails, soon after an abort request, too; one call is
// one try.
void DownloadFile(ZServer& server, const ZDownload& download, DownloadProgress& progress);
