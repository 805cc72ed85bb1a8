#include "install/apply/preset_file_merger.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/kept_copy.h"
#include "data/file/system_path.h"
#include "foundation/text/entities.h"
#include "foundation/text/format.h"
#include "presets/preset_file.h"
#include "presets/preset_tree.h"
#include "runtime/log.h"

using Mode = ZPresetMergeOptions::Mode;

namespace {

// What a merge does: one entry in the log.
class Report {
public:
    ~Report()
    {
        if (!m_lines.empty())
            WriteToLog("    " + Join(m_lines, u"\n    "));
    }
    void Add(const ZString& line) { m_lines.push_back(line); }

private:
    ZStringArray m_lines;
};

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

static void KeepBackup(const ZString& path, Report& report)
{
    if (IsGone(path))
        return;
    report.Add("Saving backup");
    KeepCopy(path, path + "backup");
}

static void Save(
    ZXmlItem& presets, const ZString& path, bool compressed, const std::optional<ZDateTime>& time, Report& report)
{
    report.Add("Saving new file " + path);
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

namespace {

// The user's presets, with which those of a package are merged.
struct UsersPresets {
    enum class State { Loaded, Missing, Unreadable };
    State state = State::Missing;
    ZXmlItem tree;
    // Why they can't be read.
    ZString problem;
};

}

// The file at the path, or the one that stands in for it. The user decides about one that can't be read: "Missing" then
// means that a copy of it is kept, and a new file begins. Throws when he wants to stop. Needs the lock, and releases it
// during the question.
static UsersPresets LoadUsersPresets(
    const ZString& path, std::optional<ZPresetFileLock>& lock, ZDialogs& dialogs, Report& report,
    const std::function<void()>& onAnswered = [] { })
{
    const ZString basePath = FindFileToMergeWith(path);
    if (basePath.IsEmpty())
        return {};
    ZString error;
    try {
        return {UsersPresets::State::Loaded, LoadPresetFile(basePath), {}};
    } catch (const ZException& exception) {
        error = exception.GetMessage();
    }
    lock.reset();
    const ZDialogs::Rewrite answer = dialogs.AskRewrite(
        ZFormat("<b>Preset file seems to be corrupt<b><p><p>{0}<p><p>Do you want to rewrite it? That will destroy any "
                "presets that "
                "you have created. <p>If you select <cred>No</cred>, the installation will abort. <p>If you select "
                "<cred>Ignore</cred>, the installation will continue without creating the file.</b><p><p>Error: {1}",
            EscapeXmlText(basePath), EscapeXmlText(error)));
    if (answer == ZDialogs::Rewrite::No)
        throw ZException("Couldn't load existing presets. Terminating. " + error);
    onAnswered();
    lock.emplace();
    if (answer == ZDialogs::Rewrite::Ignore) {
        report.Add("Couldn't load existing presets. Ignoring.");
        return {UsersPresets::State::Unreadable, {}, error};
    }
    UsersPresets presets;
    // The user may have restored the file during the question.
    if (Attempt("LoadUsersPresets", [&] { presets.tree = LoadPresetFile(basePath); })) {
        presets.state = UsersPresets::State::Loaded;
        return presets;
    }
    report.Add("Couldn't load existing presets. Rewriting.");
    // Beside the backup, which may be the last sound copy.
    if (!IsGone(path))
        KeepDamagedFile(path);
    return {};
}

ZString MergePresetFile(const ZString& path, ZStream& content, const std::optional<ZDateTime>& time, ZDialogs& dialogs,
    const std::function<void()>& onAnswered)
{
    Report report;
    std::optional<ZPresetFileLock> lock(std::in_place);
    if (IsUnchanged(path, content, time)) {
        report.Add("Omitting because unchanged.");
        return {};
    }
    UsersPresets users = LoadUsersPresets(path, lock, dialogs, report, onAnswered);
    if (users.state == UsersPresets::State::Unreadable)
        return users.problem;
    if (users.state == UsersPresets::State::Missing) {
        SaveUnchanged(content, path);
        return {};
    }
    ZXmlItem& base = users.tree;
    ZXmlItem arrived;
    arrived.LoadChecked(content);

    report.Add("Merging.");
    NormalizePresetNames(base);
    NormalizePresetNames(arrived);
    // New style settings come first, and all that the user has follow.
    const bool isInverted = GetFileName(path).ContainsNoCase(u"StyleSettings_");
    if (isInverted) {
        report.Add("Style settings -> inverted merging");
        std::swap(base, arrived);
    }
    int32_t count = 0;
    try {
        count = MergeFolder(base, arrived, {.mode = isInverted ? Mode::Add : Mode::Replace, .exchangeIndex = 0});
    } catch (const ZException& exception) {
        throw ZException("Cannot merge: " + exception.GetMessage());
    }
    report.Add(ZFormat("Returned count: {0}", count));
    if (count <= 0)
        return {};
    KeepBackup(path, report);
    Save(base, path, false, time, report);
    report.Add(ZFormat("Added presets : {0}", count));
    return {};
}

void AddPresets(const ZString& path, ZXmlItem& presets, ZDialogs& dialogs)
{
    Report report;
    std::optional<ZPresetFileLock> lock(std::in_place);
    UsersPresets users = LoadUsersPresets(path, lock, dialogs, report);
    if (users.state == UsersPresets::State::Unreadable)
        return;
    const bool isNew = users.state == UsersPresets::State::Missing;
    ZXmlItem& base = users.tree;
    if (isNew)
        base.SetName(GetFileTitle(path) + "presets");
    NormalizePresetNames(base);
    NormalizePresetNames(presets);
    if (MergeFolder(base, presets, {.mode = Mode::Keep, .exchangeIndex = 0}) <= 0)
        return;
    if (!isNew)
        KeepBackup(path, report);
    Save(base, path, true, std::nullopt, report);
}
