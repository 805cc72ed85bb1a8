#include "runtime/folders.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "platform/file.h"
#include "platform/folders.h"

static std::vector<ZString> FindFolders()
{
    const std::string home = platform::HomeFolder(), data = platform::DataFolder();
    const std::string documents = platform::UserFolder("DOCUMENTS", "Documents"),
                      shared = platform::UserFolder("PUBLICSHARE");
    const std::string userData = platform::ConfigFolder() + "/Corvinta";
    const std::string folders[ZFolderCount] = {
        data + "/Corvinta",
        userData,
        home,
        shared.empty() ? documents : shared,
        documents,
        // Writable for the user, as everything beside it must be.
        home + "/.local/opt",
        home + "/.local/opt/common",
        "/usr/share/applications",
        data + "/applications",
        "/usr/share/applications",
        data + "/applications",
        "",
        platform::UserFolder("DESKTOP", "Desktop"),
        "",
        data + "/Corvinta/LIB",
        "/usr/share/fonts",
        platform::UserFolder("DOWNLOAD", "Downloads"),
        platform::UserFolder("MUSIC", "Music"),
        platform::UserFolder("VIDEOS", "Videos"),
        platform::UserFolder("PICTURES", "Pictures"),
        platform::TemporaryFolder(),
        userData + "/!temp",
    };
    std::vector<ZString> result;
    for (const std::string& folder : folders)
        result.push_back(ZString::FromFileName(folder));
    return result;
}

ZString GetSystemPath(ZFolder folder)
{
    static const std::vector<ZString>& folders = *new std::vector<ZString>(FindFolders());
    if (size_t(folder) >= folders.size())
        throw ZException("Index out of range.");
    const ZString& path = folders[size_t(folder)];
    if (folder == ZFolder::OwnTemporary) {
        ZFile::CreatePath(path);
        // Disks made for other systems have no rights to set, and refuse.
        platform::MakeFolderPrivate(path.ToUtf8());
    }
    return path;
}

ZString GetDataPath_User(const ZString& subfolder, ZIfMissing ifMissing)
{
    ZString path = ZFile::NormalizePath(ZFile::CombinePath(GetSystemPath(ZFolder::UserData), subfolder));
    if (ZFile::Exists(path))
        return path;
    if (ifMissing == ZIfMissing::UseGlobal)
        return GetDataPath_Global(subfolder);
    Attempt("GetDataPath_User", [&] { ZFile::CreatePath(path); });
    return path;
}

ZString GetDataPath_Global(const ZString& subfolder)
{
    ZString path = ZFile::NormalizePath(ZFile::CombinePath(GetSystemPath(ZFolder::Data), subfolder));
    Attempt("GetDataPath_Global", [&] { ZFile::CreatePath(path); });
    return path;
}

ZString GetDataPath_File_User(const ZString& file, bool copyFromGlobal, const ZString& subfolder)
{
    ZString path = ZFile::CombinePath(GetDataPath_User(subfolder), file);
    if (copyFromGlobal && IsGone(path)) {
        Attempt("GetDataPath_File_User", [&] {
            ZString source = ZFile::CombinePath(GetDataPath_Global(subfolder), file);
            if (ZFile::Exists(source))
                ZFile::CopyFolder(source, path);
        });
    }
    return path;
}
