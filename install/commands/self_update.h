#pragma once
#include "install/commands/run.h"

// The version of this program.
inline constexpr const char* ManagerVersion = "02.11";

// Gives true when a newer version of this program has been fetched, verified and started: it takes this one's place,
// which has to end at once. Otherwise the user knows why, or there is none. Main thread; the worker does the fetching.
// Throws ZCancelled when the user doesn't wait for the list of versions.
//
// A version that was started before and did not take this one's place is only started again if the user agrees; he
// would never get into this program otherwise.
bool CheckSelfUpdate(ZInstallModel& model, const ZInstallServices& services);

// The name that the server and offline data have for the setup of a version: "ZHarborkeep_02_11_setup.exe".
inline constexpr const char* SetupEnding = "_setup.exe";
inline constexpr const char* MacSetupEnding = "_setupmac.zip";
ZString GetManagerSetupName(ZString version, const char* ending = SetupEnding);

// Brings a setup of that name into the folder, with its MD5 list, and gives its path. Of an existing file, the chunks
// that match the list are kept. Throws on any failure, also when the server has no list.
ZString DownloadManagerSetup(const ZString& name, const ZString& folder, ZServer& server, DownloadProgress& progress,
    double progressStart = 0, double progressEnd = 1);

// Throws when the setup, which must have been verified, can't be started.
void LaunchSelfUpdateSetup(const ZString& path);
