#include "install/apply/preset_file_merger.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/kept_copy.h"
#include "foundation/text/entities.h"
#include "foundation/text/format.h"
#include "presets/preset_file.h"
#include "presets/preset_tree.h"
#include "runtime/log.h"

using Mode = ZPresetMergeOptions::Mode;

static void Log(const ZString& text)
{
    WriteToLog("    " + text);
}

static bool IsUnchanged(const ZString& path, ZStream& content, const std::optional<ZDateTime>& time)
{
    if (!ZFile::Exists(path))
        return false;
    if (time && ZFile::GetTimes(path).lastWrite.ToSeconds() == time->ToSeconds())
        return true;
    ZFileStream file(path);
    return file.GetSize() == content.GetSize() && content.Compare(file) == 0;
}

static void KeepBackup(const ZString& path)
{
    if (!ZFile::Exists(path))
        return;
    Log("Saving backup");
    KeepCopy(path, path + "backup");
}

static void Save(ZXmlItem& presets, const ZString& path, bool compressed, const std::optional<ZDateTime>& time)
{
    KeepBackup(path);
    Log("Saving new file " + path);
    if (presets.GetName().IsEmpty())
        presets.SetName("XML");
    ZAtomicFileStream file(path);
    presets.SaveZbx(file, compressed);
    if (time)
        file.SetLastWrite(*time);
    file.Commit();
}

static void SaveUnchanged(ZStream& content, const ZString& path)
{
    ZAtomicFileStream file(path);
    content.CopyTo(file);
    file.Commit();
}

static ZDialogs::Rewrite AskRewrite(const ZString& path, const ZString& error, ZDialogs& dialogs)
{
    return dialogs.AskRewrite(
        ZFormat("<b>Preset file seems to be corrupt<b><p><p>{0}<p><p>Do you want to rewrite it? That will destroy any "
                "presets that "
                "you have created. <p>If you select <cred>No</cred>, the installation will abort. <p>If you select "
                "<cred>Ignore</cred>, the installation will continue without creating the file.</b><p><p>Error: {1}",
            EscapeXmlText(path), EscapeXmlText(error)));
}

void MergePresetFile(const ZString& path, ZStream& content, const std::optional<ZDateTime>& time, ZDialogs& dialogs)
{
    std::optional<ZPresetFileLock> lock(std::in_place);
    if (IsUnchanged(path, content, time))
        return Log("Omitting because unchanged.");

    const ZString basePath = FindFileToMergeWith(path);
    if (basePath.IsEmpty())
        return SaveUnchanged(content, path);
    ZXmlItem base;
    try {
        base = LoadPresetFile(basePath);
    } catch (const ZException& exception) {
        lock.reset();
        switch (AskRewrite(basePath, exception.GetMessage(), dialogs)) {
        case ZDialogs::Rewrite::Yes:
            lock.emplace();
            // The user may have restored the file during the question.
            if (Attempt("MergePresetFile", [&] { base = LoadPresetFile(basePath); }))
                break;
            Log("Couldn't load existing presets. Rewriting.");
            // Beside the backup, which may be the last sound copy.
            if (ZFile::Exists(path))
                KeepDamagedFile(path);
            return SaveUnchanged(content, path);
        case ZDialogs::Rewrite::Ignore: return Log("Couldn't load existing presets. Ignoring.");
        case ZDialogs::Rewrite::No:
            throw ZException("Couldn't load existing presets. Terminating. " + exception.GetMessage());
        }
    }
    ZXmlItem arrived;
    arrived.LoadChecked(content);

    Log("Merging.");
    NormalizePresetNames(base);
    NormalizePresetNames(arrived);
    // New style settings come first, and all that the user has follow.
    const bool isInverted = GetFileName(path).ContainsNoCase(u"StyleSettings_");
    if (isInverted) {
        Log("Style settings -> inverted merging");
        std::swap(base, arrived);
    }
    int32_t count = 0;
    try {
        count = MergeFolder(base, arrived, {.mode = isInverted ? Mode::Add : Mode::Replace, .exchangeIndex = 0});
    } catch (const ZException& exception) {
        throw ZException("Cannot merge: " + exception.GetMessage());
    }
    Log(ZFormat("Returned count: {0}", count));
    if (count <= 0)
        return;
    Save(base, path, false, time);
    Log(ZFormat("Added presets : {0}", count));
}

void AddPresets(const ZString& path, ZXmlItem& presets)
{
    const ZPresetFileLock lock;
    const ZString basePath = FindFileToMergeWith(path);
    ZXmlItem base = basePath.IsEmpty() ? ZXmlItem(GetFileTitle(path) + "presets") : LoadPresetFile(basePath);
    NormalizePresetNames(base);
    NormalizePresetNames(presets);
    if (MergeFolder(base, presets, {.mode = Mode::Keep}) > 0)
        Save(base, path, true, std::nullopt);
}
