#include "presets/preset_backup.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/kept_copy.h"
#include "data/file/safe_path.h"
#include "data/package/package.h"
#include "data/stream/memory_stream.h"
#include "data/tree/tree_file.h"
#include "foundation/text/format.h"
#include "foundation/threads/thread_pool.h"
#include "presets/preset_file.h"
#include "presets/preset_tree.h"

constexpr const char* KeepFolder = "PRESETBACKUP";
constexpr int64_t MaxEntrySize = 1 << 30;

static bool IsLeftOut(const ZString& relativePath)
{
    const ZString folder = relativePath.Left(std::max(relativePath.Find(u'/'), 0));
    return EqualNoCase(folder, ZString(KeepFolder)) || EqualNoCase(folder, u"!temp");
}

ZString BackupPresets(const ZString& dataFolder, const ZString& backupPath)
{
    const ZFileFilterList filter("Preset files", "presets");
    ZStringArray paths = ZFile::GetFileList(dataFolder, dataFolder, {.recursive = true, .filter = &filter});
    std::erase_if(paths, IsLeftOut);
    ZXmlItem index("PresetBackup");
    for (const ZString& path : paths)
        index.AddSubItem("file").SetAttribute("path", path);

    ZThreadPool pool;
    ZAtomicFileStream file(backupPath);
    WritePackage(index, file, MakeFileSource(dataFolder), pool);
    file.Commit();
    return ZFormat("Backup has been successful, processed {0} preset files:\n\n{1}", paths.size(), Join(paths, u", "));
}

// Relative to the data folder. Older backups have "Foopresets.xml" for "Foo.presets".
static ZString GetTargetName(const ZString& dataFolder, ZString path)
{
    if (const int32_t oldEnding = path.FindNoCase(u"presets.xml"); oldEnding > 0)
        path = path.Left(oldEnding) + ".presets";
    path = ZFile::RelativePath(JoinUntrustedPath(dataFolder, path), dataFolder);
    if (!HasExtension(path, u"presets") && !EqualNoCase(path, u"presets.xml"))
        throw ZException(ZFormat("\"{0}\" is not a preset file.", path));
    return path;
}

static bool CanMerge(const ZXmlItem& folder)
{
    for (const ZXmlItem& preset : folder.SubItems("preset"))
        if (!preset.HasAttribute("name") && preset.GetSubItemCount())
            return false;
    for (const ZXmlItem& sub : folder.SubItems("Directory"))
        if (!CanMerge(sub))
            return false;
    return true;
}

// Gives whether the file was written.
static bool RestoreFile(const ZString& dataFolder, const ZString& name, ZStream& entry)
{
    if (entry.GetSize() > MaxEntrySize)
        throw ZException(ZFormat("The preset file \"{0}\" is too large.", name));
    ZMemoryStream content;
    entry.CopyTo(content);
    content.Seek(0);
    ZXmlItem restored = LoadPresetFile(content, name);

    const ZString path = ZFile::CombinePath(dataFolder, name);
    ZFile::CreatePath(GetDirectory(path));
    const ZPresetFileLock lock(path);
    if (ZFile::Exists(path)) {
        ZXmlItem presets = LoadPresetFile(path);
        KeepCopy(path, ZFile::CombinePath(ZFile::CombinePath(dataFolder, KeepFolder), name));
        if (CanMerge(presets) && CanMerge(restored)) {
            if (MergeFolder(presets, restored, {.mode = ZPresetMergeOptions::Mode::Replace, .exchangeIndex = 0}) == 0)
                return false;
            SaveXmlToFile(presets, path);
            return true;
        }
    }
    ZAtomicFileStream file(path);
    file.Write(content.GetData(), content.GetSize());
    file.Commit();
    return true;
}

ZString RestorePresets(const ZString& dataFolder, const ZString& backupPath)
{
    ZPackage backup;
    backup.Open(backupPath);
    ZString errors;
    ZStringArray names;
    int32_t written = 0;
    for (const ZXmlItem& item : backup.SubItems("file")) {
        try {
            const ZString name = GetTargetName(dataFolder, item.GetAttributeText("path"));
            if (IsLeftOut(name))
                continue;
            names.push_back(name);
            written += RestoreFile(dataFolder, name, *backup.OpenItem(item));
        } catch (const ZException& exception) {
            errors += exception.GetMessage() + u'\n';
        }
    }
    const ZString list = Join(names, u", ");
    if (errors.IsEmpty())
        return ZFormat("Restore has been successful, processed {0} preset files:\n\n{1}", written, list);
    return ZFormat("There have been errors:\n\n{0}\nProcessed {1} preset files:\n\n{2}", errors, written, list);
}
