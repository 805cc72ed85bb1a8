#include "install/apply/install_record.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/safe_path.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "install/apply/file_status.h"
#include "runtime/log.h"
#include <algorithm>

using Kind = ZInstallStep::Kind;

// The item of the script's root that holds the entries. Records of earlier programs have the script alone.
static constexpr const char* ListName = "installed";

ZInstallRecord ZInstallRecord::OpenForRemoval(const ZString& path, const ZInstallTarget& target)
{
    ZInstallRecord record(path);
    try {
        const ZXmlItem stored = LoadCheckedFromFile(path);
        if (const ZXmlItem* list = stored.FindSubItem(ListName))
            record.ReadEntries(*list);
        else
            record.AdoptExistingFiles(stored, target);
        record.SetScript(stored);
    } catch (const ZException& exception) {
        throw ZException(
            ZFormat("The record \"{0}\" of what was installed can't be read. Install or repair the plugins "
                    "again, which writes it anew, and then remove them. {1}",
                path, exception.GetMessage()));
    }
    return record;
}

ZInstallRecord ZInstallRecord::OpenForInstallation(
    const ZPackageJob& job, const ZXmlItem& script, const ZInstallTarget& target)
{
    const ZString& path = job.statePath;
    // One that is merely out of reach must not be replaced.
    if (!IsGone(path))
        ZFileStream(path).Close();
    ZInstallRecord record(path);
    if (!Attempt("Read record", [&] { record = OpenForRemoval(path, target); })) {
        // What the damage has spared may know of former folders.
        Attempt("Read damaged record", [&] {
            ZXmlItem stump;
            stump.LoadFromFile(path);
            WriteToLog("  The record " + path + " is damaged, and is written anew.");
            record.ReadEntries(stump.GetSubItem(ListName));
        });
        record.AdoptExistingFiles(script, target);
    }
    record.SetScript(script);
    for (ZInstallStep& step : PlanPackage(script, job.plugins, true)) {
        // Until the installation has succeeded, nobody knows which version the file is of.
        const bool hasVersion = record.HasVersion(step, job.version);
        record.Add(std::move(step), hasVersion ? job.version : ZString(), true);
    }
    return record;
}

bool ZInstallRecord::ListsFiles(const ZString& path)
{
    if (IsGone(path))
        return false;
    bool hasFiles = true;
    Attempt(
        "Read record", [&] { hasFiles = LoadCheckedFromFile(path).GetSubItem(ListName).CountSubItems("file") > 0; });
    return hasFiles;
}

bool ZInstallRecord::HasInstalled(
    const ZString& path, const ZString& version, const ZStringArray& plugins, const ZInstallTarget& target)
{
    bool hasAll = false;
    Attempt("Read record", [&] {
        ZXmlItem script = LoadCheckedFromFile(path);
        ZInstallRecord record(path);
        record.ReadEntries(script.GetSubItem(ListName));
        UpdateSelectedComponentsAndPaths(script, target, true);
        hasAll = std::ranges::all_of(PlanPackage(script, plugins, true), [&](const ZInstallStep& step) {
            return step.kind != Kind::DeleteFile || record.HasVersion(step, version);
        });
    });
    return hasAll;
}

void ZInstallRecord::SetScript(const ZXmlItem& script)
{
    m_script = script;
    // No package may bring entries of its own.
    while (ZXmlItem* list = m_script.FindSubItem(ListName))
        list->Remove();
}

// Throws for a damaged entry, but only after it has read all others.
void ZInstallRecord::ReadEntries(const ZXmlItem& list)
{
    ZString damage;
    for (const ZXmlItem& folder : list.SubItems("folder")) {
        const ZString root = folder.GetAttributeText("path");
        if (!root.StartsWith(u"/")) {
            damage = ZFormat("The folder \"{0}\" is not absolute.", root);
            continue;
        }
        if (folder.GetAttributeBool("remove"))
            Add(MakeRemovalStep(Kind::RemoveFolder, root, root));
        for (const ZXmlItem& item : folder) {
            const Kind kind = item.GetName() == "file" ? Kind::DeleteFile : Kind::RemoveFolder;
            try {
                Add(MakeRemovalStep(kind, root, JoinUntrustedPath(root, item.GetAttributeText("path"))),
                    item.GetAttributeText("version"));
            } catch (const ZException& exception) {
                damage = exception.GetMessage();
            }
        }
    }
    if (!damage.IsEmpty())
        throw ZException(damage, ZErrorCode::CorruptContent);
}

ZInstallRecord::Key ZInstallRecord::GetKey(const ZInstallStep& step)
{
    return {step.path, step.kind == Kind::CreateFolder || step.kind == Kind::RemoveFolder};
}

void ZInstallRecord::Add(ZInstallStep step, const ZString& version, bool isCurrent)
{
    step.item = nullptr;
    const Key key = GetKey(step);
    m_entries[key] = {std::move(step), version, isCurrent};
}

bool ZInstallRecord::HasVersion(const ZInstallStep& step, const ZString& version) const
{
    const auto entry = m_entries.find(GetKey(step));
    return entry != m_entries.end() && entry->second.version == version && !version.IsEmpty();
}

void ZInstallRecord::SetInstalled(const ZString& version)
{
    for (auto& [key, entry] : m_entries)
        if (entry.isCurrent)
            entry.version = version;
}

// The files of all plug-ins, in the folders that the script has gone to and in those that each format has now.
void ZInstallRecord::AdoptExistingFiles(ZXmlItem script, const ZInstallTarget& target)
{
    script.RemoveAttribute("detectitems");
    const auto adopt = [&] {
        for (ZInstallStep& step : PlanPackage(script, {}, true))
            if (!IsGone(step.path))
                Add(std::move(step));
    };
    adopt();
    ZInstallTarget allFormats = target;
    allFormats.formats = {};
    UpdateSelectedComponentsAndPaths(script, allFormats, true);
    adopt();
}

// Files first, then the folders of bundles, then all other folders; inner folders before outer ones.
template <class Matches> ZInstallPlan ZInstallRecord::Plan(Matches&& matches) const
{
    ZInstallPlan plan;
    for (auto entry = m_entries.rbegin(); entry != m_entries.rend(); ++entry)
        if (matches(entry->second))
            plan.push_back(entry->second.step);
    std::ranges::stable_sort(plan, {},
        [](const ZInstallStep& step) { return std::pair(step.kind == Kind::RemoveFolder, step.bundle.IsEmpty()); });
    return plan;
}

ZInstallPlan ZInstallRecord::PlanRemoval(const ZPluginFilter* filter) const
{
    return Plan([&](const Entry& entry) { return !filter || filter->Wants(entry.step); });
}

ZInstallPlan ZInstallRecord::PlanCleanup(const ZInstallPlan& installation) const
{
    std::set<ZString> bundles;
    std::set<Key> keys;
    for (const ZInstallStep& step : installation) {
        if (step.bundle.IsEmpty())
            continue;
        keys.insert(GetKey(step));
        if (step.kind == Kind::WriteFile)
            bundles.insert(step.bundle);
    }
    return Plan([&](const Entry& entry) {
        const ZInstallStep& step = entry.step;
        return !entry.isCurrent && bundles.contains(step.bundle) && step.path != step.bundle
            && !keys.contains(GetKey(step));
    });
}

void ZInstallRecord::Forget(const ZInstallPlan& plan)
{
    // A folder that still holds something gets another chance.
    for (const ZInstallStep& step : plan)
        if (step.kind == Kind::DeleteFile || IsGone(step.path))
            m_entries.erase(GetKey(step));
}

void ZInstallRecord::Save() const
{
    // The list stands before the script, so that as much of it as possible survives damage to the file's end.
    ZXmlItem stored(m_script.GetName());
    ZXmlItem& list = stored.AddSubItem(ListName);
    stored.MergeFrom(m_script);
    for (const auto& [key, entry] : m_entries) {
        const ZInstallStep& step = entry.step;
        ZXmlItem* folder = nullptr;
        for (ZXmlItem& known : list)
            if (known.GetAttributeText("path") == step.root)
                folder = &known;
        if (!folder) {
            folder = &list.AddSubItem("folder");
            folder->SetAttribute("path", step.root);
        }
        if (step.path == step.root) {
            folder->SetAttribute("remove", 1);
            continue;
        }
        const bool isFile = step.kind == Kind::DeleteFile;
        ZXmlItem& item = folder->AddSubItem(isFile ? "file" : "dir");
        item.SetAttribute("path", step.GetRelativePath());
        if (isFile && !entry.version.IsEmpty())
            item.SetAttribute("version", entry.version);
    }
    ZFile::CreatePath(GetDirectory(m_path));
    SaveXmlToFile(stored, m_path);
}
