#include "data/file/file.h"
#include "data/file/file_support.h"
#include "foundation/merge_sort.h"
#include "foundation/text/fold.h"
#include "platform/folders.h"

using namespace file_support;

namespace {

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
    Attempt("ZFile::GetFileList", [&] { entries = ZFile::GetEntries(folder); });
    parents.push_back(status);
    for (const ZFileEntry& entry : entries) {
        const ZString name = EntryPath(prefix, entry.name);
        if (entry.isFolder ? options.folders
                           : options.files && (!options.filter || options.filter->Matches(entry.name)))
            list.push_back(name);
        if (entry.isFolder && options.recursive)
            AddEntries(EntryPath(folder, entry.name), name, options, parents, list);
    }
    parents.pop_back();
}

}

std::vector<ZFileEntry> ZFile::GetEntries(const ZString& folder)
{
    std::vector<ZFileEntry> entries;
    if (folder.IsEmpty()) {
        for (const ZString& drive : GetDrives())
            entries.push_back({drive, true, false});
        for (const std::string& own : {platform::HomeFolder(), platform::UserFolder("DESKTOP", "Desktop"),
                 platform::UserFolder("DOCUMENTS", "Documents"), platform::UserFolder("DOWNLOAD", "Downloads")})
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
