#include "install/apply/shared_folders.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "install/apply/recorded_folder.h"
#include "platform/main_thread.h"
#include "runtime/folders.h"
#include "runtime/shared_settings.h"
#include <algorithm>
#include <filesystem>
#include <thread>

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

// Whether the folder is on the drive that was mounted there, or may be: what can't be followed may lead to it.
static bool MayBeBelow(const ZString& folder, const ZString& mountPoint)
{
    std::error_code error;
    const std::filesystem::path place = std::filesystem::weakly_canonical(ToSystemPath(folder), error);
    const std::filesystem::path drive = ToSystemPath(mountPoint);
    return error || !FindDeadLink(folder).IsEmpty() || std::ranges::mismatch(drive, place).in1 == drive.end();
}

namespace {

// A folder that the instruments look up, too, so its path is stored in full.
struct SharedFolder {
    ZSharedSettings settings;
    const char* key;
    // The home folder at that time. A folder in it moves along when it gets another name.
    const char* homeKey;
    // Where its drive was mounted.
    const char* mountKey;
    // The name of the default folder, which lies in the user's music, where file managers show it.
    const char* otherwise;

    ZString GetDefault() const { return ZFile::CombinePath(GetSystemPath(ZFolder::Music), otherwise); }

    ZString Get() const { return Get(settings.LoadWith(key)); }
    ZString Get(const ZXmlItem& tree) const
    {
        if (!tree.HasAttribute(key))
            return GetDefault();
        const ZString path = tree.GetAttributeText(key);
        const ZString home = tree.GetAttributeText(homeKey);
        return !home.IsEmpty() && (path + u'/').StartsWith(home + u'/')
            ? GetSystemPath(ZFolder::Home) + path.Mid(home.Length())
            : MakeAbsoluteFromHome(path);
    }
    bool IsChosen(const ZString& path) const
    {
        return ZFile::NormalizePath(settings.Load().GetAttributeText(key)) == ZFile::NormalizePath(path);
    }
    // The chosen folder with its drive, which may be away. The instruments know nothing of drives: they choose another
    // folder and leave the drive of the former one.
    ZRecordedFolder WithDrive(const ZString& path) const { return WithDrive(path, settings.Load()); }
    ZRecordedFolder WithDrive(const ZString& path, const ZXmlItem& tree) const
    {
        const ZString mountPoint = FromStoredFolder(tree.GetAttributeText(mountKey));
        return {path, MayBeBelow(path, mountPoint) ? mountPoint : ZString()};
    }
    void Choose(const ZString& path) const
    {
        const ZString folder = MakeAbsoluteFromHome(path);
        if (folder.IsEmpty())
            Set({}, {});
        else
            Set(folder, (IsChosen(folder) ? WithDrive(folder) : ZRecordedFolder(folder)).GetMountPoint());
    }
    void ChooseDefault() const { Choose(GetDefault()); }
    void Set(const ZString& path, const ZString& mountPoint) const
    {
        settings.Change([&](ZXmlItem& tree) {
            tree.SetAttribute(key, path);
            tree.SetAttribute(homeKey, GetSystemPath(ZFolder::Home));
            tree.SetAttribute(mountKey, ToStoredFolder(mountPoint));
        });
    }
    // The user has cleared the field in "Settings".
    bool IsCleared() const
    {
        const ZXmlItem tree = settings.Load();
        return tree.HasAttribute(key) && tree.GetAttributeText(key).IsEmpty();
    }
    // The home folder may have got another name, and the folder may be on another drive now. Looks at that drive, and
    // gives what corrects the settings if the folder is still the chosen one.
    std::function<void()> Check(const ZXmlItem& tree) const
    {
        return [*this, folder = WithDrive(Get(tree), tree), stored = tree.GetAttributeText(key)] {
            const ZXmlItem now = settings.Load();
            if (now.GetAttributeText(key) == stored
                && (now.GetAttributeText(homeKey) != GetSystemPath(ZFolder::Home)
                    || now.GetAttributeText(mountKey) != ToStoredFolder(folder.GetMountPoint())))
                Attempt("KeepSharedFolders", [&] { Set(folder.GetPath(), folder.GetMountPoint()); });
        };
    }
};

constexpr SharedFolder ThrumwellFactory
    = {{"ThrumwellConfig.xml", "ThrumwellConfig"}, "Path", "PathHome", "PathMount", "Thrumwell"};
constexpr SharedFolder SampleRoot = {GpuSettings, "SampleRoot", "SampleRootHome", "SampleRootMount", "Samples"};

}

ZString GetThrumwellFactoryPath()
{
    return ThrumwellFactory.Get();
}
void SetThrumwellFactoryPath(const ZString& path)
{
    ThrumwellFactory.Choose(path);
}
ZString GetSampleRoot()
{
    return SampleRoot.Get();
}
void SetSampleRoot(const ZString& path)
{
    SampleRoot.Choose(path);
}
void KeepSampleRoot()
{
    if (!SampleRoot.settings.LoadWith(SampleRoot.key).HasAttribute(SampleRoot.key))
        SampleRoot.ChooseDefault();
}
ZRecordedFolder FindSharedFolder(const ZString& path)
{
    for (const SharedFolder& folder : {ThrumwellFactory, SampleRoot})
        if (folder.IsChosen(path))
            return folder.WithDrive(path);
    return {path, {}};
}
void KeepSharedFolders(const std::function<void()>& done)
{
    if (IsGone(ThrumwellFactory.settings.GetPath()) || ThrumwellFactory.IsCleared())
        Attempt("KeepSharedFolders", [] { ThrumwellFactory.ChooseDefault(); });
    if (SampleRoot.IsCleared())
        Attempt("KeepSharedFolders", [] { SampleRoot.ChooseDefault(); });
    const auto check = [drums = ThrumwellFactory.settings.Load(), samples = SampleRoot.settings.Load(), done] {
        for (const auto& [folder, tree] : {std::pair(ThrumwellFactory, &drums), {SampleRoot, &samples}})
            if (tree->HasAttribute(folder.key))
                Attempt("KeepSharedFolders", [&] { platform::main_thread::post(folder.Check(*tree)); });
        if (done)
            platform::main_thread::post(done);
    };
    // Nobody waits for this thread: a drive that doesn't answer may hold it up for minutes.
    Guard("KeepSharedFolders", [&] { std::thread(check).detach(); });
}
