#include "tools/catalogue/package_content.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/stream/md5.h"
#include <cstring>

// Some hosts pass over a plug-in whose program is newer than their last scan, and so open songs without it after each
// update. An old time avoids that. It follows from the content, since a host may also look for changes, and is even,
// since FAT has no odd seconds.
static ZDateTime GetProgramTime(const ZString& path)
{
    ZMd5Stream md5;
    ZFileStream(path).CopyTo(md5);
    const ZMd5Digest digest = md5.GetDigest();
    uint32_t number;
    std::memcpy(&number, digest.data(), sizeof number);
    const int64_t begin = ZDateTime{.year = 2000}.ToSeconds();
    const int64_t end = ZDateTime{.year = 2010}.ToSeconds();
    return ZDateTime::FromSeconds(begin + number % ((end - begin) / 2) * 2);
}

void PackageContent::Add(ZXmlItem& parent, const ZString& path)
{
    const bool isFolder = ZFile::IsFolder(path);
    ZXmlItem& item = parent.AddSubItem(isFolder ? "dir" : "file");
    item.SetAttribute("name", GetFileName(path));
    item.SetAttribute("op", "create");
    if (isFolder)
        return AddFilesOf(item, path);
    const ZDateTime time = HasExtension(path, u"so") ? GetProgramTime(path) : ZFile::GetTimes(path).lastWrite;
    item.SetAttribute("time", time.ToText());
    m_files[&item] = path;
}

void PackageContent::AddFilesOf(ZXmlItem& parent, const ZString& folder)
{
    for (const ZFileEntry& entry : ZFile::GetEntries(folder))
        Add(parent, ZFile::CombinePath(folder, entry.name));
}

void PackageContent::AddPaths(ZXmlItem& parent, const ZString& folder)
{
    for (const ZString& path : ZFile::GetFileList(folder, folder, {.recursive = true})) {
        // Such as the ".DS_Store" that a Mac leaves in each folder.
        if (("/" + path).Find(u"/.") >= 0)
            continue;
        ZXmlItem& item = parent.AddSubItem("file");
        item.SetAttribute("path", path);
        m_files[&item] = ZFile::CombinePath(folder, path);
    }
}

ZPackageSource PackageContent::GetSource() const
{
    return [this](const ZXmlItem& item) -> std::unique_ptr<ZStream> {
        auto file = m_files.find(&item);
        return file == m_files.end() ? nullptr : std::make_unique<ZFileStream>(file->second);
    };
}
