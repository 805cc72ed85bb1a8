#pragma once
#include "foundation/text/string.h"

// The folders that everybody shares. The numbers are those of the variables that installer scripts use.
enum class ZFolder : int32_t {
    // Our own folders: data for all our programs, and each user's data.
    Data = 0,
    UserData = 1,
    Home = 2,
    SharedDocuments = 3,
    Documents = 4,
    Programs = 5,
    CommonPrograms = 6,
    StartMenu = 7,
    UserStartMenu = 8,
    StartMenuPrograms = 9,
    UserStartMenuPrograms = 10,
    // 11 and 13 name folders that don't exist here: their paths are empty.
    SharedDesktop = 11,
    Desktop = 12,
    System = 13,
    Libraries = 14,
    Fonts = 15,
    Downloads = 16,
    Music = 17,
    Videos = 18,
    Pictures = 19,
    Temporary = 20,
    // Our own temporary folder, which only this user can read.
    OwnTemporary = 21,
};
constexpr int32_t ZFolderCount = 22;

// Found once, on the first call. OwnTemporary is created by each call for it, which throws when that fails. Throws
// "Index out of range." for a number that isn't there.
ZString GetSystemPath(ZFolder folder);

enum class ZIfMissing { Create, UseGlobal };

// The subfolder of UserData (itself when empty). A failure to create it shows when something is written there.
ZString GetDataPath_User(const ZString& subfolder, ZIfMissing ifMissing = ZIfMissing::Create);
// The subfolder of Data, created when missing.
ZString GetDataPath_Global(const ZString& subfolder);
// The path of a file in GetDataPath_User. With copyFromGlobal, a file or folder that is missing there is first copied
// from GetDataPath_Global, if that has it.
ZString GetDataPath_File_User(const ZString& file, bool copyFromGlobal = false, const ZString& subfolder = {});
