#include "data/file.h"
#include "data/atomic_file.h"
#include "data/system_path.h"
#include "foundation/fold.h"
#include "foundation/format.h"
#include "foundation/merge_sort.h"
#include "platform/error.h"
#include "platform/folders.h"
#include "platform/process.h"
#include <algorithm>
#include <cerrno>

using platform::FileStatus;
using platform::Links;

namespace {

// The pattern's text, then the system's reason.
template <class... Paths>
[[noreturn]] void Fail(int error, const char* pattern, const Paths&... paths)
{
    throw ZException(ZFormat(pattern, paths...).GetText() + " " + platform::ErrorText(error));
}

int GetStatus(const ZString& path, FileStatus& status, Links links = Links::Follow)
{
    return platform::GetStatus(ToSystemPath(path), status, links);
}

bool IsSameFile(const FileStatus& a, const FileStatus& b)
{
    return a.device == b.device && a.inode == b.inode;
}

bool IsLocal(const ZString& path)
{
    return path.StartsWith(u"/");
}

bool IsDrive(const ZString& path)
{
    return path.Length() >= 2 && path[1] == ':';
}

// What can be opened by its address.
bool IsAddress(const ZString& text)
{
    for (const char16_t* scheme : {u"http://", u"https://", u"mailto:"})
        if (text.FindNoCase(scheme) == 0)
            return true;
    return false;
}

// The position of the separator before the file name, or -1.
int32_t FindSeparator(const ZString& path)
{
    const int32_t backslash = IsLocal(path) ? -1 : path.ReverseFind(u'\\');
    return backslash >= 0 ? backslash : path.ReverseFind(u'/');
}

ZString WithoutEndSeparators(ZString path)
{
    while (path.Length() > 1 && path.EndsWith(u"/"))
        path.Erase(path.Length() - 1, 1);
    return path;
}

// For names out of a folder, which may be any: CombinePath takes some as steps.
ZString EntryPath(const ZString& folder, const ZString& name)
{
    return (folder.IsEmpty() || folder.EndsWith(u"/") ? folder : folder + "/") + name;
}

ZStringArray SplitPath(const ZString& path)
{
    ZStringArray components;
    if (path == u"/")
        components.emplace_back();
    else
        Split(path, u'/', components);
    return components;
}

// Whether the path, which may not exist yet, is the folder or lies in it, also by way of links.
bool IsInside(const ZString& path, const FileStatus& folder)
{
    ZString existing = ZFile::NormalizePath(path);
    FileStatus status;
    while (GetStatus(existing, status) && existing.Length() > 1)
        existing = GetDirectory(existing);
    for (std::string step = ToSystemPath(existing); platform::GetStatus(step, status) == 0; step += "/..") {
        if (IsSameFile(status, folder))
            return true;
        FileStatus parent;
        if (platform::GetStatus(step + "/..", parent) || IsSameFile(status, parent))
            break;
    }
    return false;
}

void DeleteTree(const ZString& path)
{
    FileStatus status;
    GetStatus(path, status, Links::Stay);
    if (!status.isFolder)
        return ZFile::Delete(path);
    for (const ZFileEntry& entry : ZFile::GetEntries(path))
        DeleteTree(EntryPath(path, entry.name));
    ZFile::RemoveFolder(path);
}

void CopyFile(const ZString& source, const ZString& destination, ZDurability durability)
{
    ZFileStream input(source);
    ZAtomicFileStream output(destination);
    output.CopyFrom(input);
    output.Commit(durability);
}

void CopyLink(const ZString& source, const ZString& destination)
{
    if (int error = platform::CopyLink(ToSystemPath(source), ToSystemPath(destination)))
        Fail(error, "Could not create path \"{0}\".", destination);
}

void CopyEntries(const ZString& source, const ZString& destination)
{
    ZFile::CreatePath(destination);
    for (const ZFileEntry& entry : ZFile::GetEntries(source)) {
        const ZString from = EntryPath(source, entry.name);
        const ZString to = EntryPath(destination, entry.name);
        FileStatus status;
        GetStatus(from, status, Links::Stay);
        if (status.isLink)
            CopyLink(from, to);
        else if (status.isFolder)
            CopyEntries(from, to);
        else
            ZFile::Copy(from, to);
    }
}

void MoveTree(const ZString& source, const ZString& destination)
{
    FileStatus status;
    GetStatus(source, status, Links::Stay);
    if (status.isFolder) {
        // What doesn't exist yet can take the whole folder at once.
        if (platform::Rename(ToSystemPath(source), ToSystemPath(destination)) == 0)
            return;
        ZFile::CreatePath(destination);
        for (const ZFileEntry& entry : ZFile::GetEntries(source))
            MoveTree(EntryPath(source, entry.name), EntryPath(destination, entry.name));
        platform::RemoveFolder(ToSystemPath(source));
        return;
    }
    if (platform::Replace(ToSystemPath(source), ToSystemPath(destination)) == 0 || ZFile::IsSame(source, destination))
        return;
    if (status.isLink)
        CopyLink(source, destination);
    else
        CopyFile(source, destination, ZDurability::Disk);
    // The file has arrived; a source that can't be deleted is no reason to say otherwise.
    platform::DeleteFile(ToSystemPath(source));
}

// Refuses to copy or move a folder into itself, which would never end.
void CheckDestination(const ZString& source, const ZString& destination, Links links)
{
    FileStatus status;
    if (source.IsEmpty() || destination.IsEmpty())
        Fail(ENOENT, "Could not create path \"{0}\".", destination);
    if (GetStatus(source, status, links) == 0 && status.isFolder && IsInside(destination, status))
        Fail(EINVAL, "Could not create path \"{0}\".", destination);
}

// parents are the folders on the way down to this one: a link may lead back to one of them.
void AddEntries(const ZString& folder, const ZString& prefix, const ZFileListOptions& options,
                std::vector<FileStatus>& parents, ZStringArray& list)
{
    FileStatus status;
    GetStatus(folder, status);
    for (const FileStatus& parent : parents)
        if (IsSameFile(parent, status))
            return;
    std::vector<ZFileEntry> entries;
    Guard("ZFile::GetFileList", [&] { entries = ZFile::GetEntries(folder); });
    parents.push_back(status);
    for (const ZFileEntry& entry : entries) {
        const ZString name = EntryPath(prefix, entry.name);
        if (entry.isFolder ? options.folders : options.files && (!options.filter || options.filter->Matches(entry.name)))
            list.push_back(name);
        if (entry.isFolder && options.recursive)
            AddEntries(EntryPath(folder, entry.name), name, options, parents, list);
    }
    parents.pop_back();
}

// The last possible day stands in for one that the month doesn't have.
int64_t ToFileTime(ZDateTime time, const ZString& path)
{
    time.microsecond = 0;
    for (int lowered = 0; lowered <= 3 && time.month >= 1 && time.month <= 12; ++lowered, --time.day) {
        const int64_t seconds = time.ToSeconds();
        if (ZDateTime::FromSeconds(seconds) == time)
            return seconds - ZDateTime::SecondsAt1970;
    }
    Fail(EINVAL, "Could not set system times to {0}.", path);
}

// Blanks separate, double quotes group, \" is a quote.
std::vector<std::string> CutParameters(const std::string& text)
{
    std::vector<std::string> parameters;
    bool isOpen = false, isQuoted = false;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool isEscaped = text.compare(i, 2, "\\\"") == 0;
        if (text[i] == ' ' && !isQuoted) {
            isOpen = false;
            continue;
        }
        if (!isOpen)
            parameters.emplace_back();
        isOpen = true;
        if (isEscaped)
            parameters.back() += text[++i];
        else if (text[i] == '"')
            isQuoted = !isQuoted;
        else
            parameters.back() += text[i];
    }
    return parameters;
}

}

ZString GetFileName(const ZString& path)
{
    return path.Mid(FindSeparator(path) + 1);
}

ZString GetDirectory(const ZString& path)
{
    const int32_t separator = FindSeparator(path);
    if (separator == 0 && IsLocal(path))
        return path.Length() > 1 ? "/" : "";
    return path.Left(std::max(separator, 0));
}

ZString GetFileTitle(const ZString& path)
{
    const ZString name = GetFileName(path);
    const int32_t dot = name.ReverseFind(u'.');
    return dot >= 0 ? name.Left(dot) : name;
}

ZString GetExtension(const ZString& path)
{
    const ZString name = GetFileName(path);
    const int32_t dot = name.ReverseFind(u'.');
    return dot >= 0 ? name.Mid(dot + 1) : ZString();
}

ZString ChangeExtension(const ZString& path, const ZString& extension)
{
    const int32_t dot = path.ReverseFind(u'.');
    return (dot > FindSeparator(path) ? path.Left(dot) : path) + "." + extension;
}

ZString ZFile::CombinePath(const ZString& folder, const ZString& relative)
{
    if (folder.IsEmpty() || folder == u"\\")
        return relative;
    if (relative.IsEmpty() || relative == u"/" || relative == u"\\")
        return folder;
    ZString base = folder.EndsWith(u"/") ? folder : folder + "/";
    ZString rest = IsLocal(relative) ? relative.Mid(1) : relative;
    while (base.Length() >= 2 && (rest == u".." || rest.StartsWith(u"../"))) {
        if (base == u"../" || base.EndsWith(u"/../"))
            break;
        rest.Erase(0, 3);
        base = base.Left(base.Left(base.Length() - 1).ReverseFind(u'/') + 1);
    }
    return base + rest;
}

ZString ZFile::GetSiblingPath(const ZString& path, const ZString& name)
{
    return CombinePath(GetDirectory(path), name);
}

ZString ZFile::RelativePath(const ZString& path, const ZString& base)
{
    if (base.IsEmpty())
        return path;
    // Only where paths were made elsewhere, case and accents don't tell two files apart.
    auto isEqual = [isLocal = IsLocal(path)](const ZString& a, const ZString& b) {
        return isLocal ? a == b : EqualNoCaseFolded(a, b);
    };
    const ZStringArray parts = SplitPath(path);
    const ZStringArray baseParts = SplitPath(base);
    const auto [part, basePart] = std::mismatch(parts.begin(), parts.end(), baseParts.begin(), baseParts.end(), isEqual);
    if (part == parts.begin())
        return path;
    ZString result;
    for (auto i = basePart; i != baseParts.end(); ++i)
        result = CombinePath(result, "..");
    for (auto i = part; i != parts.end(); ++i)
        result = CombinePath(result, *i);
    return result;
}

ZString ZFile::NormalizePath(const ZString& path)
{
    ZString result = path;
    if (IsDrive(path) || path.StartsWith(u"\\\\")) {
        result.ReplaceChar(u'\\', u'/');
    } else if (!IsLocal(path) && !path.IsEmpty()) {
        const ZString current = ZString::FromFileName(platform::GetCurrentFolder());
        if (!current.IsEmpty())
            result = (current == u"/" ? current : current + "/") + path;
    }
    if (result.Length() > 1 && result.EndsWith(u"/"))
        result.Erase(result.Length() - 1, 1);
    return result;
}

bool ZFile::Exists(const ZString& path)
{
    FileStatus status;
    return path.IsEmpty() || GetStatus(path, status) == 0;
}

bool ZFile::IsFolder(const ZString& path)
{
    FileStatus status;
    return path.IsEmpty() || (path.Length() == 2 && IsDrive(path)) || (GetStatus(path, status) == 0 && status.isFolder);
}

bool ZFile::IsFile(const ZString& path)
{
    return Exists(path) && !IsFolder(path);
}

bool ZFile::IsSame(const ZString& path, const ZString& other)
{
    FileStatus status, otherStatus;
    return GetStatus(path, status) == 0 && GetStatus(other, otherStatus) == 0 && IsSameFile(status, otherStatus);
}

bool ZFile::IsHiddenEntry(const ZString& folder, const ZString& name)
{
    return !folder.IsEmpty() && (name.IsEmpty() || name.StartsWith(u"."));
}

void ZFile::SetCurrentFolder(const ZString& path)
{
    platform::SetCurrentFolder(ToSystemPath(path));
}

bool ZFile::CreateFolder(const ZString& path)
{
    if (IsFolder(path))
        return false;
    const int error = platform::CreateFolder(ToSystemPath(path));
    // Another thread or program may have been quicker.
    if (error && !IsFolder(path))
        Fail(error, "Could not create path \"{0}\".", path);
    return !error;
}

bool ZFile::CreatePath(const ZString& path)
{
    if (IsFolder(path))
        return false;
    bool isCreated = false;
    for (int32_t i = 0; i <= path.Length(); ++i)
        if (i == path.Length() || path[i] == '/')
            isCreated |= CreateFolder(path.Left(i));
    return isCreated;
}

void ZFile::Delete(const ZString& path)
{
    if (int error = platform::DeleteFile(ToSystemPath(path)))
        Fail(error, "Could not delete file \"{0}\".", path);
}

void ZFile::RemoveFolder(const ZString& path)
{
    if (int error = platform::RemoveFolder(ToSystemPath(path)))
        Fail(error, "Could not remove directory \"{0}\".", path);
}

void ZFile::DeleteFolder(const ZString& path)
{
    // With a "/" at its end a link would stand for the folder that it leads to.
    const ZString folder = WithoutEndSeparators(path);
    if (folder.IsEmpty() || folder == u"/")
        Fail(EPERM, "Could not remove directory \"{0}\".", path);
    DeleteTree(folder);
}

void ZFile::Rename(const ZString& path, const ZString& newPath, bool skipEqual)
{
    if (skipEqual && CompareAccentInsensitive(path, newPath) == 0)
        return;
    if (int error = platform::Rename(ToSystemPath(path), ToSystemPath(newPath)))
        Fail(error, "Could not rename file \"{0}\" to \"{1}\".", path, newPath);
}

void ZFile::Copy(const ZString& source, const ZString& destination)
{
    CopyFile(source, destination, ZDurability::System);
}

void ZFile::CopyToFolder(const ZString& file, const ZString& folder)
{
    Copy(file, CombinePath(folder, GetFileName(file)));
}

void ZFile::CopyFolder(const ZString& source, const ZString& destination)
{
    if (!IsFolder(source))
        return Copy(source, destination);
    CheckDestination(source, destination, Links::Follow);
    CopyEntries(source, destination);
}

void ZFile::Move(const ZString& source, const ZString& destination)
{
    const ZString from = WithoutEndSeparators(source);
    if (IsSame(from, destination))
        return;
    CheckDestination(from, destination, Links::Stay);
    MoveTree(from, destination);
}

void ZFile::SyncToDisk(const ZString& folder)
{
    if (int error = platform::SyncToDisk(ToSystemPath(folder)))
        Fail(error, "Could not write all files in \"{0}\" to the disk.", folder);
}

int64_t ZFile::GetSize(const ZString& path)
{
    FileStatus status;
    return GetStatus(path, status) == 0 && !status.isFolder ? status.size : -1;
}

ZFileTimes ZFile::GetTimes(const ZString& path)
{
    FileStatus status;
    const int error = GetStatus(path, status);
    if (error || status.isFolder)
        Fail(error ? error : EISDIR, "Cannot retrieve file time of  \"{0}\".", path);
    const auto convert = [](int64_t time) { return ZDateTime::FromSeconds(time + ZDateTime::SecondsAt1970); };
    return {convert(status.creationTime), convert(status.writeTime), convert(status.accessTime)};
}

void ZFile::SetTimes(const ZString& path, const ZDateTime* lastWrite, const ZDateTime* lastAccess)
{
    FileStatus status;
    int error = GetStatus(path, status);
    if (error || status.isFolder)
        Fail(error ? error : EISDIR, "Cannot change file time for \"{0}\".", path);
    const int64_t writeTime = lastWrite ? ToFileTime(*lastWrite, path) : 0;
    const int64_t accessTime = lastAccess ? ToFileTime(*lastAccess, path) : 0;
    error = platform::SetTimes(ToSystemPath(path), lastWrite ? &writeTime : nullptr, lastAccess ? &accessTime : nullptr);
    if (error)
        Fail(error, "Could not set system times to {0}.", path);
}

std::vector<ZFileEntry> ZFile::GetEntries(const ZString& folder)
{
    std::vector<ZFileEntry> entries;
    if (folder.IsEmpty()) {
        for (const ZString& drive : GetDrives())
            entries.push_back({drive, true, false});
        for (const std::string& own : {platform::HomeFolder(), platform::UserFolder("DESKTOP", "Desktop"),
                                       platform::UserFolder("DOCUMENTS", "Documents"),
                                       platform::UserFolder("DOWNLOAD", "Downloads")})
            entries.push_back({ZString::FromFileName(own), true, true});
        return entries;
    }
    std::vector<platform::FolderEntry> found;
    if (int error = platform::ReadFolder(ToSystemPath(folder), found))
        Fail(error, "Could not access path \"{0}\" to get file list.", folder);
    for (const platform::FolderEntry& entry : found)
        entries.push_back({ZString::FromFileName(entry.name), entry.isFolder, false});
    return entries;
}

ZStringArray ZFile::GetFileList(const ZString& path, const ZString& base, const ZFileListOptions& options)
{
    const ZString folder = NormalizePath(path);
    const ZString prefix = RelativePath(folder, NormalizePath(base));
    ZStringArray list;
    if (IsFolder(folder)) {
        std::vector<FileStatus> parents;
        AddEntries(folder, prefix, options, parents, list);
        ZMergeSort(list, CompareNatural);
    } else if (options.files && Exists(folder) && (!options.filter || options.filter->Matches(folder))) {
        list.push_back(prefix);
    }
    return list;
}

ZStringArray ZFile::GetDrives()
{
    ZStringArray drives;
    for (const std::string& path : platform::GetDrives())
        drives.push_back(ZString::FromFileName(path));
    return drives;
}

int32_t ZFile::Execute(const ZString& program, const ZStringArray* parameters, const ZString& workingFolder, bool wait)
{
    if (!workingFolder.IsEmpty())
        SetCurrentFolder(workingFolder);
    const std::vector<std::string> arguments =
        parameters ? CutParameters(Join(*parameters, u" ").ToUtf8()) : std::vector<std::string>();
    int exitCode = 0;
    int error = platform::StartProgram(ToSystemPath(program), arguments, wait ? &exitCode : nullptr);
    // What is no program is a document or an address.
    if (error && (IsAddress(program) || (!program.IsEmpty() && Exists(program))))
        error = platform::OpenDocument(ToSystemPath(IsAddress(program) ? program : NormalizePath(program)));
    if (error)
        Fail(error, "Could not execute file \"{0}\".", program);
    return exitCode;
}

void ZFile::ExecuteWWW(const ZString& address)
{
    // It may come from a catalogue: nothing is started, only opened.
    if (IsAddress(address) || IsLocal(address))
        platform::OpenDocument(ToSystemPath(address));
}
