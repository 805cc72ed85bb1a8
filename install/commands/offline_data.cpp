#include "install/commands/offline_data.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/foreign_file.h"
#include "data/file/kept_copy.h"
#include "data/file/room.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "foundation/text/name_map.h"
#include "foundation/text/units.h"
#include "install/apply/addon_installer.h"
#include "install/commands/self_update.h"
#include "install/download/chunk_verifier.h"
#include "install/download/file_download.h"
#include "runtime/log.h"

// An addon that we have put somewhere has its MD5 list beside it. Any other is the user's, and gets another name first:
// copying onto a link would replace what it leads to.
static void CopyBesideUsersAddon(const ZString& source, const ZString& target, const std::function<void()>& copy)
{
    ZString keptName;
    if (IsAddonFile(target) && !IsGone(target) && !ZFile::Exists(target + ".md5")) {
        ZFileStream present(target), next(source);
        if (present.Compare(next)) {
            keptName = SetAside(target);
            WriteToLog(ZFormat("Keeping \"{0}\" as \"{1}\"", target, keptName));
        }
    }
    try {
        copy();
    } catch (const ZException&) {
        if (!keptName.IsEmpty() && IsGone(target))
            Attempt("Give the user's file its name back", [&] { ZFile::Rename(keptName, target); });
        throw;
    }
}

static void CopyWithList(const ZString& source, const ZString& target, DownloadProgress& progress)
{
    if (ZFile::IsSame(source, target))
        return;
    WriteToLog("Copying file: " + source + " to " + target);
    CopyBesideUsersAddon(source, target, [&] {
        for (const ZString& path : {target, target + ".md5"}) {
            RefuseForeignFile(path);
            SetForeignLinkAside(path);
        }
        ZFileStream listFile(source + ".md5");
        const ZMd5List list = ZMd5List::Read(listFile);
        ZFile::CreatePath(GetDirectory(target));
        ZFileStream content(source);
        ZAtomicFileStream file(target);
        ZChunkVerifier verifier(list, 0, [&](const char* bytes, int64_t count) {
            progress.ThrowIfAborted();
            file.Write(bytes, count);
        });
        content.CopyTo(verifier);
        verifier.Flush();
        if (file.GetPosition() != list.size)
            throw ZException("The file is incomplete.");
        file.Commit(ZDurability::System);
        ZFile::Copy(source + ".md5", target + ".md5");
    });
}

void CopyVerified(const ZString& source, const ZString& target, DownloadProgress& progress)
{
    try {
        CopyWithList(source, target, progress);
    } catch (const ZException& exception) {
        throw ZException(
            "Error copying file: " + source + " to folder " + GetDirectory(target) + ' ' + exception.GetMessage(),
            exception.GetCode());
    }
}

bool IsCopied(const ZString& source, const ZString& target, const DownloadProgress& progress)
{
    if (ZFile::IsSame(source, target))
        return true;
    if (!ZFile::IsFile(target) || ZFile::GetSize(source) != ZFile::GetSize(target) || !ZFile::Exists(target + ".md5"))
        return false;
    const bool isCopied = Attempt("IsCopied", [&] {
        RefuseForeignFile(target);
        ZFileStream listFile(source + ".md5"), targetListFile(target + ".md5");
        if (listFile.Compare(targetListFile))
            throw ZException("The lists differ.");
        const ZMd5List list = ZMd5List::Read(listFile);
        ZFileStream content(target);
        ZChunkVerifier verifier(list, 0, [&](const char*, int64_t) { progress.ThrowIfAborted(); });
        content.CopyTo(verifier);
        verifier.Flush();
        if (verifier.CountMissingBytes() > 0)
            throw ZException("The file is incomplete.");
    });
    progress.ThrowIfAborted();
    return isCopied;
}

// Some folders have the database alone.
static void LoadIfPresent(ZXmlItem& tree, const ZString& folder, const char* name)
{
    try {
        if (ZFile::Exists(ZFile::CombinePath(folder, name)))
            tree = LoadCatalogueFile(folder, name);
    } catch (const ZException& exception) {
        throw ZException(ZFormat(
            "Cannot load file {0}, please contact our support, or try creating the offline installation data again.{1}",
            name, exception.GetMessage()));
    }
}

ZStringArray ReadOfflineFolder(const ZString& folder, ZCatalogue& catalogue)
{
    LoadIfPresent(catalogue.installerDefinition, folder, ZCatalogue::DefinitionFile);
    LoadIfPresent(catalogue.addonList, folder, ZCatalogue::AddonListFile);
    LoadIfPresent(catalogue.installerDatabase, folder, ZCatalogue::DatabaseFile);

    ZNameMap<const ZXmlItem*> versionLists;
    for (const ZXmlItem& list : catalogue.installerDatabase.SubItems("packages"))
        versionLists.emplace(list.GetAttributeText("name"), &list);
    ZStringArray found;
    for (const ZXmlItem& files : catalogue.installerDefinition.SubItems("files")) {
        const ZString name = GetPackageName(files);
        const auto list = versionLists.find(name);
        if (list == versionLists.end())
            continue;
        for (const ZXmlItem& entry : *list->second) {
            const ZString path
                = GetPackageFolder(files) + u'/' + name + u'_' + entry.GetAttributeText("version") + ".pkgm";
            if (ZFile::IsFile(JoinUntrustedPath(folder, path)))
                found.push_back(path);
        }
    }
    return found;
}

void CopyOfflinePackages(
    const ZString& folder, ZCatalogue& catalogue, const ZString& dataFolder, DownloadProgress& progress)
{
    if (!ZFile::Exists(ZFile::CombinePath(folder, ZCatalogue::DatabaseFile)))
        throw ZException(ZFormat("The folder with offline installation data is incomplete; the file {0} is "
                                 "missing.\nPlease double-check that you have selected the correct folder with the "
                                 "offline installation data for loading.\nIf you are sure the folder path is correct, "
                                 "it is incomplete and you need to download the offline installation data again.",
            ZCatalogue::DatabaseFile));
    const ZStringArray packages = ReadOfflineFolder(folder, catalogue);
    if (packages.empty() || !ZFile::IsFolder(ZFile::CombinePath(folder, "PKG")))
        throw ZException("Folder with offline installation data is incomplete: missing folder with packages. \nPlease "
                         "download the offline installation data again.");
    std::vector<ZNewFile> missing;
    for (const ZString& name : packages) {
        const ZString target = JoinUntrustedPath(dataFolder, name);
        const int64_t size = ZFile::GetSize(ZFile::CombinePath(folder, name));
        if (size != ZFile::GetSize(target))
            missing.push_back({target, size});
    }
    RequireRoom(missing, "the installation packages");
    WriteToLog("\nCopying folder '(UP)PKG' from : " + folder + " to user data folder: " + dataFolder);
    for (size_t i = 0; i < packages.size(); ++i) {
        progress.Show("Loading offline installation data...", double(i) / double(packages.size()));
        const ZString source = ZFile::CombinePath(folder, packages[i]);
        const ZString target = JoinUntrustedPath(dataFolder, packages[i]);
        try {
            // There may be no room for a second copy beside one that is there. Both are read whole.
            if (!IsCopied(source, target, progress) || !IsCopied(target, source, progress))
                CopyVerified(source, target, progress);
        } catch (const ZException& exception) {
            throw ZException("Cannot copy folder with packages from offline installation folder to:  " + dataFolder
                + " Try to delete the target folder: " + dataFolder + "/PKG and then try again. "
                + exception.GetMessage());
        }
    }
}

// The user's own files have no list.
static bool HasOfflineAddon(const ZString& source, const ZString& target)
{
    return ZFile::GetSize(source) == ZFile::GetSize(target)
        && (!ZFile::Exists(source + ".md5") || ZFile::Exists(target + ".md5"));
}

void CopyOfflineFile(const ZString& source, const ZString& target, DownloadProgress& progress)
{
    const ZString folder = GetDirectory(target);
    try {
        ZFile::CreatePath(folder);
        if (ZFile::Exists(source + ".md5"))
            CopyWithList(source, target, progress);
        else
            CopyBesideUsersAddon(source, target, [&] { ZFile::Copy(source, target); });
    } catch (const ZException& exception) {
        throw ZException("Cannot copy file: " + source + " to :" + folder + "\n " + exception.GetMessage());
    }
}

void CopyAll(const std::vector<std::function<void()>>& copies, const DownloadProgress& progress)
{
    ZStringArray failures;
    for (const auto& copy : copies) {
        try {
            copy();
        } catch (const ZException& exception) {
            if (progress.IsAbortRequested())
                throw;
            WriteToLog(exception.GetMessage());
            failures.push_back(exception.GetMessage());
        }
    }
    if (!failures.empty())
        throw ZException(JoinForBox(failures));
}

void CopyOfflineAddons(const ZString& folder, const ZString& addonFolder, DownloadProgress& progress)
{
    std::vector<std::function<void()>> copies;
    std::vector<ZNewFile> missing;
    for (const ZString& name : ZFile::GetFileList(folder, folder, {})) {
        const ZString source = ZFile::CombinePath(folder, name);
        const ZString target = ZFile::CombinePath(addonFolder, name);
        if (!IsAddonFile(name) || HasOfflineAddon(source, target))
            continue;
        missing.push_back({target, ZFile::GetSize(source)});
        copies.push_back([&, source, target] { CopyOfflineFile(source, target, progress); });
    }
    RequireRoom(missing, "the addons");
    CopyAll(copies, progress);
}

ZOfflineSetup FindOfflineSetup(const ZString& folder)
{
    constexpr std::u16string_view prefix = u"ZHarborkeep_";
    for (const ZString& name : ZFile::GetFileList(folder, folder, {})) {
        if (!name.StartsWith(prefix) || !name.EndsWith(ZString(SetupEnding)))
            continue;
        ZString version = name.Mid(int32_t(prefix.size()), 5);
        version.ReplaceChar(u'_', u'.');
        if (CompareVersion(version, ManagerVersion))
            return {version, name};
    }
    return {};
}
