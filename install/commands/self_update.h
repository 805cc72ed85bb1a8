#pragma once
#include "install/commands/run.h"

// The version of this program.
inline constexpr const char* ManagerVersion = "02.11";

// Gives true when a newer version of this program is installed, now or by an earlier start: GetInstalledManager has to
// take this program's place. Otherwise there is none, or the user or the log knows why, and this program goes on. Main
// thread; the worker does the work. Throws ZCancelled when the user doesn't wait for the list of versions.
//
// A version that was tried before, while this program is still the older one, is only tried again if the user agrees.
bool CheckSelfUpdate(ZInstallModel& model, const ZInstallServices& services);

// The name that the server and offline data have for the setup of a version: "ZHarborkeep_02_11_setup.bin".
inline constexpr const char* SetupEnding = "_setup.bin";
inline constexpr const char* MacSetupEnding = "_setupmac.zip";
ZString GetManagerSetupName(ZString version, const char* ending = SetupEnding);

// Deletes the setups of all other versions from the folder.
void DeleteOtherSetups(const ZString& folder, const ZString& version);

// Brings a setup of that name into the folder, with the MD5 list that the server may have for it, and gives its path.
// Of an existing file, the chunks that match the list are kept. Throws on any failure.
ZString DownloadManagerSetup(const ZString& name, const ZString& folder, ZServer& server, DownloadProgress& progress,
    double progressStart = 0, double progressEnd = 1);

// Runs a setup until it has installed its version, and deletes it with its MD5 list. Throws its reason when it can't be
// installed; what was installed before is then still there.
void LaunchSelfUpdateSetup(const ZString& path, DownloadProgress& progress);
// The program that setups install.
ZString GetInstalledManager();
