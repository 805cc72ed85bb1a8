/*
 * Packs the preset files of a data folder into one package and merges such a package back into a
 * folder. The package's index lists the relative paths, and each item of it leads to the bytes of
 * one file. Both directions collect errors file by file, so one bad file doesn't stop the others,
 * and both pass over the folders that IsLeftOut() names. Files are written through
 * ZAtomicFileStream and count only after Commit(), so whatever throws before that leaves the old
 * file in place.
 */
#include "presets/preset_backup.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/kept_copy.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"
#include "foundation/threads/thread_pool.h"
#include "presets/preset_file.h"
#include "presets/preset_tree.h"

constexpr const char* KeepFolder = "PRESETBACKUP";
constexpr const char* IndexName = "PresetBackup";
// 1073741824 bytes; an entry of exactly this size is still accepted.
constexpr int64_t MaxEntrySize = 1 << 30;

// Looks only at the first part of the path: "PRESETBACKUP/Foo.presets" is left out,
// "Foo/PRESETBACKUP/Bar.presets" is not. A path without a slash is compared as a whole.
static bool IsLeftOut(const ZString& relativePath)
{
    const int32_t end = relativePath.Find(u'/');
    const ZString folder = end < 0 ? relativePath : relativePath.Left(end);
    return EqualNoCase(folder, ZString(KeepFolder)) || EqualNoCase(folder, u"!temp");
}

static ZString ReportErrors(const ZString& errors, size_t processed, const ZStringArray& names)
{
    return ZFormat(
        "There have been errors:\n\n{0}\nProcessed {1} preset files:\n\n{2}", errors, processed, Join(names, u", "));
}

// --- Backup ---

// Relative to the data folder. Files and folders that can't be opened go to the errors.
static ZStringArray FindPresetFiles(const ZString& dataFolder, ZString& errors)
{
    const ZFileFilterList filter("Preset files", "presets");
    ZStringArray found
        = ZFile::GetFileList(dataFolder, dataFolder, {.folders = true, .recursive = true, .filter = &filter});
    std::erase_if(found, IsLeftOut);

    ZStringArray files;
    for (const ZString& name : found) {
        const ZString path = ZFile::CombinePath(dataFolder, name);
        try {
            CheckPackedName(name);
            if (ZFile::IsFolder(path)) {
                // Called only for the exception it throws when the folder can't be read; folders
                // are listed for this check and never join the result.
                ZFile::GetEntries(path);
            } else {
                // Opening is only a test here. ReadForBackup() opens the file again when its turn
                // comes.
                const ZFileStream file(path);
                files.push_back(name);
            }
        } catch (const ZException& exception) {
            errors += exception.GetMessage() + u'\n';
        }
    }
    return files;
}

// The file's bytes; of a damaged file the presets that can be read, since a restore would refuse the file itself.
static std::unique_ptr<ZStream> ReadForBackup(const ZString& path, ZString& errors)
{
    auto bytes = std::make_unique<ZMemoryStream>();
    ZFileStream(path).CopyTo(*bytes);
    // An undamaged file goes into the backup byte for byte; only a damaged one is replaced by what
    // was rescued.
    if (const auto [root, damage] = RescuePresetFile(*bytes, path); !damage.IsEmpty()) {
        errors += damage + u'\n';
        bytes = std::make_unique<ZMemoryStream>();
        root.SaveZbx(*bytes, false);
    }
    // Copying or saving leaves the position at the end, where a reader would find nothing.
    bytes->Seek(0);
    return bytes;
}

ZString BackupPresets(const ZString& dataFolder, const ZString& backupPath)
{
    ZString errors;
    const ZStringArray paths = FindPresetFiles(dataFolder, errors);
    ZXmlItem index(IndexName);
    for (const ZString& path : paths)
        index.AddSubItem("file").SetAttribute("path", path);

    // The index's root has no parent and no file, hence the null. Reading may add to the errors,
    // so they are complete only after WritePackage().
    const auto source = [&](const ZXmlItem& item) {
        return item.GetParent() ? ReadForBackup(ZFile::CombinePath(dataFolder, item.GetAttributeText("path")), errors)
                                : nullptr;
    };
    ZThreadPool pool;
    ZAtomicFileStream file(backupPath);
    WritePackage(index, file, source, pool);
    // Has to stand between writing and Commit(). With errors but no older backup at the path, the
    // incomplete one is still kept.
    if (!errors.IsEmpty() && !IsGone(backupPath))
        throw ZException(ZFormat("{0}\nThe older backup \"{1}\" may hold presets that can no longer be read, so it has "
                                 "not been replaced. Please choose another name.",
            errors, backupPath));
    file.Commit();

    if (errors.IsEmpty())
        return ZFormat(
            "Backup has been successful, processed {0} preset files:\n\n{1}", paths.size(), Join(paths, u", "));
    return ReportErrors(errors + "The backup has only those presets that could be read.\n", paths.size(), paths);
}

// --- Restore ---

// "Foo.presets" for the "Foopresets.xml" of an older backup.
static ZString GetPresentName(const ZString& path)
{
    // "Foopresets.xml" has the ending at 3 and becomes "Foo.presets". At 0 the name is
    // "presets.xml" itself, which stays.
    const int32_t oldEnding = path.FindNoCase(u"presets.xml");
    return oldEnding > 0 ? path.Left(oldEnding) + ".presets" : path;
}

// Relative to the data folder. Empty for a path that leads out of it.
static ZString GetTargetName(const ZString& dataFolder, const ZString& entryPath)
{
    ZString path;
    if (!Attempt("GetTargetName", [&] { path = JoinUntrustedPath(dataFolder, GetPresentName(entryPath)); }))
        return {};
    // The checks below thus apply to the joined path and not to the text in the backup.
    path = ZFile::RelativePath(path, dataFolder);
    // A folder with the name of a preset or settings file would keep that file from ever being saved.
    const bool blocksAFile = path.ContainsNoCase(u".presets/") || path.ContainsNoCase(u".xml/");
    if (blocksAFile || (!HasExtension(path, u"presets") && !EqualNoCase(path, u"presets.xml")))
        throw ZException(ZFormat("\"{0}\" is not a preset file.", path));
    return path;
}

static void ReadEntry(const ZPackage& backup, const ZXmlItem& item, const ZString& name, ZMemoryStream& content)
{
    try {
        const auto entry = backup.OpenItem(item);
        // Checked before copying, since the whole entry is held in memory.
        if (entry->GetSize() > MaxEntrySize)
            throw ZException("It is too large.");
        entry->CopyTo(content);
        content.Seek(0);
    } catch (const ZException& exception) {
        throw ZException(
            ZFormat("The preset file \"{0}\" can't be read from the backup: {1}", name, exception.GetMessage()));
    }
}

// Gives whether the file was written.
static bool RestoreFile(const ZString& dataFolder, const ZString& name, ZMemoryStream& content)
{
    // Content that can't be loaded throws here, before any folder or file is touched.
    ZXmlItem restored = LoadPresetFile(content, name);

    const ZString path = ZFile::CombinePath(dataFolder, name);
    ZFile::CreatePath(GetDirectory(path));
    // Held until the function returns, so no other holder of the lock can save between reading the
    // present file and replacing it.
    const ZPresetFileLock lock;
    ZMemoryStream merged;
    // Points to the backup's bytes until a merge has succeeded. Both streams live as long as the
    // pointer.
    ZMemoryStream* result = &content;
    if (const ZString basePath = FindFileToMergeWith(path); !basePath.IsEmpty()) {
        ZMemoryStream present;
        ZFileStream(basePath).CopyTo(present);
        // The file to merge with can be another one than the target. Only the target is about to
        // be overwritten, so only it is copied.
        if (basePath == path)
            KeepCopy(path, ZFile::CombinePath(ZFile::CombinePath(dataFolder, KeepFolder), name));
        // Lives outside the lambda to tell two outcomes apart: a merge that succeeded with nothing
        // to change, which writes no file, and one that failed.
        int32_t count = 0;
        const auto merge = [&] {
            ZXmlItem presets = RescuePresetFile(present, basePath).root;
            count = MergeFolder(presets, restored,
                {.mode = ZPresetMergeOptions::Mode::Replace, .isRestoring = true, .exchangeIndex = 0});
            if (!count)
                return;
            presets.SaveXmlText(merged);
            merged.Seek(0);
            // The merged text is loaded once more before it may replace anything. If that throws,
            // Attempt() fails and the backup's own bytes are written.
            RequirePresets(LoadPresetFile(merged, path), path);
        };
        // What is left of a damaged file can't always be merged. The backup's file then takes its place.
        if (Attempt("Merge presets", merge)) {
            if (!count)
                return false;
            result = &merged;
        }
    }
    ZAtomicFileStream file(path);
    file.Write(result->GetData(), result->GetSize());
    file.Commit();
    return true;
}

ZString RestorePresets(const ZString& dataFolder, const ZString& backupPath)
{
    ZPackage backup;
    try {
        backup.Open(backupPath);
    } catch (const ZException& exception) {
        throw ZException(ZFormat("The backup \"{0}\" can't be read: {1}", backupPath, exception.GetMessage()));
    }
    // Either sign is enough: an empty backup is known by its name, and one with another name by
    // its file items.
    if (!backup.HasSubItem("file") && backup.GetName() != IndexName)
        throw ZException(ZFormat("The file \"{0}\" is not a backup of presets.", backupPath));
    ZString errors;
    ZStringArray names;
    size_t written = 0;
    for (const ZXmlItem& item : backup.SubItems("file")) {
        try {
            const ZString name = GetTargetName(dataFolder, item.GetAttributeText("path"));
            if (name.IsEmpty() || IsLeftOut(name))
                continue;
            // Added before reading, so the report also lists files that fail or need no change,
            // while only written ones are counted. With three entries, one of them unreadable, it
            // can say 2 and list three names.
            names.push_back(name);
            ZMemoryStream content;
            ReadEntry(backup, item, name, content);
            written += RestoreFile(dataFolder, name, content);
        } catch (const ZException& exception) {
            errors += exception.GetMessage() + u'\n';
        }
    }
    if (errors.IsEmpty())
        return ZFormat("Restore has been successful, processed {0} preset files:\n\n{1}", written, Join(names, u", "));
    return ReportErrors(errors, written, names);
}
