#include "runtime/shared_folders.h"
#include "data/file/file.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "runtime/folders.h"

ZString MakeAbsoluteFromHome(ZString folder)
{
    if (folder == "~")
        return GetSystemPath(ZFolder::Home);
    folder.ReplaceChar(u'\\', u'/');
    if (folder.IsEmpty() || folder.StartsWith(u"/"))
        return ZFile::NormalizePath(folder);
    return ZFile::NormalizePath(
        ZFile::CombinePath(GetSystemPath(ZFolder::Home), folder.StartsWith(u"~/") ? folder.Mid(2) : folder));
}

namespace {

// A folder that the instruments look up in a settings file of their own.
struct SharedFolder {
    const char* file;
    const char* root;
    const char* key;
    // The name of the default folder, which lies beside the folder for programs.
    const char* otherwise;

    ZString Get() const
    {
        const ZString path = MakeAbsoluteFromHome(Load().GetAttributeText(key));
        return path.IsEmpty() ? ZFile::GetSiblingPath(GetSystemPath(ZFolder::Programs), otherwise) : path;
    }
    void Set(const ZString& path) const
    {
        // Other settings of the file are kept as far as they can be read.
        ZXmlItem settings;
        Attempt(file, [&] { settings.LoadFromFile(GetDataPath_File_User(file)); });
        settings.SetName(root);
        settings.SetAttribute(key, MakeAbsoluteFromHome(path));
        SaveXmlToFile(settings, GetDataPath_File_User(file));
    }

private:
    ZXmlItem Load() const
    {
        ZXmlItem settings;
        Attempt(file, [&] { settings = LoadCheckedFromFile(GetDataPath_File_User(file)); });
        return settings;
    }
};

constexpr SharedFolder ThrumwellFactory = {"ThrumwellConfig.xml", "ThrumwellConfig", "Path", "Thrumwell"};
constexpr SharedFolder SampleRoot = {"GPU.xml", "GPU", "SampleRoot", "Samples"};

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
    if (!ZFile::Exists(GetDataPath_File_User(ThrumwellFactory.file)))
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
