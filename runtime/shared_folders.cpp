#include "runtime/shared_folders.h"
#include "data/file/file.h"
#include "foundation/text/exception.h"
#include "runtime/folders.h"
#include "runtime/shared_settings.h"

ZString MakeAbsoluteFromHome(ZString folder)
{
    const ZString home = GetSystemPath(ZFolder::Home);
    if (folder == "~")
        return home;
    if (folder.IsEmpty() || folder.StartsWith(u"/"))
        return ZFile::NormalizePath(folder);
    if (folder.StartsWith(u"~/"))
        return ZFile::NormalizePath(ZFile::CombinePath(home, folder.Mid(2)));
    // One from another system.
    folder.ReplaceChar(u'\\', u'/');
    return ZFile::NormalizePath(ZFile::CombinePath(home, folder));
}

ZString ToStoredFolder(const ZString& folder)
{
    const ZString home = GetSystemPath(ZFolder::Home);
    return folder.StartsWith(home + u'/') ? "~" + folder.Mid(home.Length()) : folder;
}

ZString FromStoredFolder(const ZString& stored)
{
    return stored.StartsWith(u"~/") ? GetSystemPath(ZFolder::Home) + stored.Mid(1) : stored;
}

ZString FollowHome(const ZString& folder)
{
    // Home folders lie side by side, and that one is gone.
    const ZString home = GetSystemPath(ZFolder::Home);
    const ZString homes = GetDirectory(home) + u'/';
    const int32_t end = folder.StartsWith(homes) ? folder.Find(u'/', homes.Length()) : -1;
    return end > 0 && !ZFile::Exists(folder.Left(end)) ? home + folder.Mid(end) : folder;
}

namespace {

// A folder that the instruments look up, too.
struct SharedFolder {
    ZSharedSettings settings;
    const char* key;
    // The name of the default folder, which lies beside the folder for programs.
    const char* otherwise;

    ZString Get() const
    {
        const ZString path = MakeAbsoluteFromHome(FollowHome(settings.Load().GetAttributeText(key)));
        return path.IsEmpty() ? ZFile::GetSiblingPath(GetSystemPath(ZFolder::Programs), otherwise) : path;
    }
    void Set(const ZString& path) const
    {
        settings.Change([&](ZXmlItem& tree) { tree.SetAttribute(key, MakeAbsoluteFromHome(path)); });
    }
};

constexpr SharedFolder ThrumwellFactory = {{"ThrumwellConfig.xml", "ThrumwellConfig"}, "Path", "Thrumwell"};
constexpr SharedFolder SampleRoot = {GpuSettings, "SampleRoot", "Samples"};

}

ZString GetThrumwellFactoryPath()
{
    return ThrumwellFactory.Get();
}
void SetThrumwellFactoryPath(const ZString& path)
{
    ThrumwellFactory.Set(path);
}
void EnsureThrumwellConfig()
{
    if (!ZFile::Exists(ThrumwellFactory.settings.GetPath()))
        Attempt("EnsureThrumwellConfig", [] { ThrumwellFactory.Set(ThrumwellFactory.Get()); });
}
ZString GetSampleRoot()
{
    return SampleRoot.Get();
}
void SetSampleRoot(const ZString& path)
{
    SampleRoot.Set(path);
}
