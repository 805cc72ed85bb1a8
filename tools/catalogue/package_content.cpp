#include "tools/catalogue/package_content.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"

void PackageContent::Add(ZXmlItem& parent, const ZString& path)
{
    const bool isFolder = ZFile::IsFolder(path);
    ZXmlItem& item = parent.AddSubItem(isFolder ? "dir" : "file");
    item.SetAttribute("name", GetFileName(path));
    item.SetAttribute("op", "create");
    if (isFolder)
        return AddFilesOf(item, path);
    item.SetAttribute("time", ZFile::GetTimes(path).lastWrite.ToText());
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
