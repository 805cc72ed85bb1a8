#pragma once
#include "install/run.h"

// The version of this program.
inline constexpr const char* ManagerVersion = "02.11";

// Gives true when a newer version of this program has been fetched, verified and started: it takes this one's place,
// which has to end at once. Otherwise the user knows why, or there is none. Main thread; it serves while the setup is
// fetched.
//
// The caller remembers which version was started last. When that did not take this one's place after all, it is only
// started again if the user agrees; he would never get into this program otherwise.
bool UpdateSelf(const ZInstallServices& services, bool automatic, ZString& startedVersion);

// The newest version that the server offers, and the name of its setup there. Throws when the server has no sound list.
struct ZManagerSetup {
    ZString version;
    ZString name;
};
ZManagerSetup FindNewestSetup(ZServer& server);

// Brings a setup of that name into the folder. One that is there is only used when it is the server's. Throws when
// there is no way to verify it, too.
ZString DownloadSetup(const ZString& name, const ZString& folder, ZServer& server, DownloadProgress& progress);

// Throws when the setup, which must have been verified, can't be started.
void StartSetup(const ZString& path);
