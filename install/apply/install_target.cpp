#include "install/apply/install_target.h"
#include "data/file/file.h"
#include "runtime/folders.h"
#include <algorithm>

ZPluginFiles::ZPluginFiles(std::initializer_list<const char*> names)
{
    for (const char* name : names)
        emplace(name, ZStringArray{name});
}

ZStringArray ZPluginFiles::GetFileNames() const
{
    ZStringArray names;
    for (const auto& [plugin, files] : *this)
        names.insert(names.end(), files.begin(), files.end());
    return names;
}

ZStringArray GetOwnFolders()
{
    const ZString home = GetSystemPath(ZFolder::Home);
    ZStringArray folders = {GetSystemPath(ZFolder::Data), GetSystemPath(ZFolder::UserData),
        ZFile::CombinePath(home, ".vst/Corvinta"), ZFile::CombinePath(home, ".vst3/Corvinta")};
    // What has that name directly in the home folder is the user's, and in the temporary one anybody's.
    for (int32_t i = 0; i < ZFolderCount; ++i) {
        const ZFolder shared = ZFolder(i);
        if (shared == ZFolder::Temporary || shared == ZFolder::OwnTemporary)
            continue;
        if (const ZString path = GetSystemPath(shared); !path.IsEmpty() && path != home)
            folders.push_back(ZFile::CombinePath(path, "Corvinta"));
    }
    return folders;
}

bool ZInstallTarget::Owns(const ZString& path) const
{
    return std::ranges::any_of(
        ownFolders, [&](const ZString& own) { return path == own || path.StartsWith(own + u'/'); });
}
