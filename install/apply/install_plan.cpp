#include "install/apply/install_plan.h"
#include "data/file/file.h"
#include "data/file/safe_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "runtime/log.h"
#include <algorithm>

using Kind = ZInstallStep::Kind;

bool IsBundleName(const ZString& path)
{
    constexpr std::u16string_view BundleExtensions[] = {u"vst3", u"vst", u"lv2"};
    const ZString extension = GetExtension(path);
    return std::ranges::any_of(
        BundleExtensions, [&](std::u16string_view known) { return EqualNoCaseFolded(extension, known); });
}

namespace {

constexpr int MaxDepth = 64;

// Products whose folders have a shorter name.
constexpr std::u16string_view ShortNames[][2] = {
    {u"QELT Lumen", u"Lumen"},
    {u"QELT Kelvor", u"Kelvor"},
    {u"Sorrelton Corvel", u"Corvel"},
};

// A leading dot only hides a file.
bool HasAnyExtension(const ZString& name)
{
    return name.ReverseFind(u'.') > 0;
}

// Throws for one that isn't absolute, or has "..". The variables' folders may have a "\" in their names.
ZString ResolveFolder(ZString path, const ZInstallTarget& target)
{
    target.variables.SubstituteVariables(path);
    ZString folder;
    // A variable may stand for "/", and another one follow.
    if (!path.StartsWith(u"/")
        || !Attempt("Resolve folder", [&] { folder = JoinUntrustedPath("/", "." + path, false); }))
        throw ZException(ZFormat("Packages may not use the folder \"{0}\".", path), ZErrorCode::CorruptContent);
    return folder;
}

// The outermost bundle below the root that is the path or holds it.
ZString FindBundle(const ZString& root, ZString path)
{
    ZString bundle;
    for (; path.Length() > root.Length(); path = GetDirectory(path))
        if (IsBundleName(path))
            bundle = path;
    return bundle;
}

class Planner {
public:
    Planner(const ZXmlItem& script, const ZStringArray& plugins)
        : m_script(script)
        , m_filter(script, plugins)
    {
    }

    // The component is the script itself or one of its copies: the same tree in another folder, unless the copy has a
    // tree of its own, for a format that has other files.
    void AddComponent(const ZXmlItem& component)
    {
        if (!component.GetAttributeBool("enabled"))
            return;
        m_folder = component.GetAttribute("currentpath").ToText();
        m_extensions.clear();
        for (const ZXmlItem& extension : component.SubItems("extension"))
            m_extensions.emplace_back(extension.GetAttribute("src").ToText(), extension.GetAttribute("dst").ToText());
        m_mergesPresets = component.GetAttributeBool("mergepresets", true);
        if (component.GetAttributeBool("createpath", true))
            m_plan.push_back({Kind::CreateFolder, m_folder, m_folder});
        // The folders inside a bundle are part of it.
        const bool isFlat = component.GetAttributeBool("ignoresubdirs") && !HasAnyExtension(GetFileName(m_folder));
        const bool hasTree = component.HasSubItem("dir") || component.HasSubItem("file");
        AddItems(m_folder, hasTree ? component : m_script,
            {.isFlat = isFlat,
                .stays = !m_script.GetAttributeBool("uninstall", true) || m_script.GetAttributeBool("onlyonce")});
    }

    ZInstallPlan TakePlan() { return std::move(m_plan); }

private:
    struct Place {
        bool isFlat = false;
        bool isRewritable = true;
        bool stays = false;
        int depth = 0;
    };

    void AddItems(const ZString& folder, const ZXmlItem& node, Place place)
    {
        if (++place.depth > MaxDepth)
            throw ZException("The folders of the package are nested too deeply.", ZErrorCode::CorruptContent);
        place.isRewritable = place.isRewritable && node.GetAttributeBool("rewritable", true);
        place.stays = place.stays || !place.isRewritable || !node.GetAttributeBool("uninstall", true);
        for (const ZXmlItem& item : node) {
            const bool isFile = EqualNoCaseFolded(item.GetName(), u"file");
            if (!isFile && !EqualNoCaseFolded(item.GetName(), u"dir"))
                continue;
            const ZString name = GetItemName(item, node);
            const ZString path = JoinUntrustedPath(folder, name);
            if (isFile)
                AddFile(path, item, place);
            else if (place.isFlat && name.Find(u'.') < 0)
                AddItems(folder, item, place);
            else
                AddFolder(path, item, place);
        }
    }

    void AddFile(const ZString& path, const ZXmlItem& item, const Place& place)
    {
        ZInstallStep step = MakeRemovalStep(Kind::DeleteFile, m_folder, path);
        if (!m_filter.Wants(step))
            return;
        step.item = &item;
        step.rewritable = place.isRewritable;
        step.mergesPresets = m_mergesPresets;
        step.stays = place.stays;
        const ZString operation = item.GetAttribute("op").ToText();
        if (EqualNoCaseFolded(operation, u"create") || EqualNoCaseFolded(operation, u"update"))
            step.kind = Kind::WriteFile;
        else if (!EqualNoCaseFolded(operation, u"delete") || !place.isRewritable)
            step.kind = Kind::LeaveFile;
        m_plan.push_back(std::move(step));
    }

    void AddFolder(const ZString& path, const ZXmlItem& item, Place place)
    {
        ZInstallStep step = {Kind::CreateFolder, m_folder, path, &item, FindBundle(m_folder, path)};
        step.stays = place.stays;
        if (EqualNoCaseFolded(item.GetAttribute("op").ToText(), u"create") && m_filter.Wants(step))
            m_plan.push_back(step);
        place.isFlat = false;
        AddItems(path, item, place);
    }

    ZString GetItemName(const ZXmlItem& item, const ZXmlItem& parent) const
    {
        ZString name = item.GetAttribute("name").ToText();
        if (name.IsEmpty())
            name = GetFileName(parent.GetAttribute("path").ToText());
        const ZString extension = GetExtension(name);
        for (const auto& [source, target] : m_extensions)
            if (EqualNoCaseFolded(extension, source))
                return ChangeExtension(name, target);
        return name;
    }

    const ZXmlItem& m_script;
    const ZPluginFilter m_filter;

    ZString m_folder;
    bool m_mergesPresets = true;
    std::vector<std::pair<ZString, ZString>> m_extensions;
    ZInstallPlan m_plan;
};

}

static bool HasInName(const ZString& path, std::u16string_view part)
{
    return GetFileName(path).ContainsNoCase(part);
}

bool IsStateFile(const ZString& path)
{
    return HasExtension(path, u"zActivePreset") || HasExtension(path, u"zDevice") || HasExtension(path, u"zTonewright")
        || HasExtension(path, u"zXXX");
}

static bool MergesPresets(const ZInstallStep& step)
{
    return step.mergesPresets
        && (HasExtension(step.path, u"presets") || (!IsStateFile(step.path) && HasInName(step.path, u"presets.xml")));
}

bool ZInstallStep::IsProgram() const
{
    return (kind == Kind::WriteFile || kind == Kind::DeleteFile) && (!bundle.IsEmpty() || HasExtension(path, u"so"));
}

bool ReplacesFile(const ZInstallStep& step)
{
    return !MergesPresets(step) && (step.rewritable || IsStateFile(step.path));
}

bool IsLeftToUser(const ZInstallStep& step)
{
    return IsStateFile(step.path) || !ReplacesFile(step);
}

// In a bundle, only a file that presets are merged into can hold any of the user's.
bool MayHoldUsersPresets(const ZInstallStep& step)
{
    if (step.bundle.IsEmpty())
        return HasInName(step.path, u"presets");
    return HasExtension(step.path, u"presets") || HasInName(step.path, u"presets.xml");
}

bool IsOnlyMerged(const ZInstallStep& step)
{
    return step.kind == Kind::WriteFile ? MergesPresets(step)
                                        : step.kind == Kind::DeleteFile && MayHoldUsersPresets(step);
}

ZFileMark GetMark(const ZXmlItem& file)
{
    const ZVariant* time = file.FindAttribute("time");
    return {file.GetAttributeInt64("filesize"),
        (time ? ZDateTime::Parse(time->ToText()) : ZDateTime()).ToSeconds() - ZDateTime::SecondsAt1970, {}};
}

bool IsPluginPackage(const ZXmlItem& script)
{
    return script.GetAttributeText("name").ContainsNoCase(u"Plugins");
}

ZInstallStep MakeRemovalStep(Kind kind, const ZString& root, const ZString& path)
{
    return {kind, root, path, nullptr, FindBundle(root, kind == Kind::RemoveFolder ? path : GetDirectory(path))};
}

ZPluginFilter::ZPluginFilter(const ZXmlItem& script, const ZStringArray& plugins, const ZStringArray& others)
    : m_wantsAll(!script.GetAttributeBool("detectitems") || script.GetAttributeBool("allowall"))
{
    if (m_wantsAll)
        return;
    const ZString postfix = script.GetAttributeText("detectitemspostfix");
    const bool isShort = script.GetAttributeBool("detectitemsnoMBpostfix");
    const auto getName = [&](const ZString& plugin) {
        ZString name = plugin + postfix;
        if (isShort && name.EndsWith(u"MB"))
            name.Erase(name.Length() - 2, 2);
        for (const auto& [product, shortName] : ShortNames)
            if (isShort && EqualNoCaseFolded(name, product))
                name = shortName;
        return name;
    };
    ZStringArray known;
    Split(script.GetAttributeText(PluginNames), u';', known);
    for (const ZString& plugin : known)
        m_names.Add(getName(plugin));
    for (const ZString& plugin : plugins) {
        m_plugins.emplace_back(plugin, getName(plugin));
        m_names.Add(m_plugins.back().second);
        m_wanted.insert(m_plugins.back().second);
    }
    for (const ZString& plugin : others) {
        m_names.Add(getName(plugin));
        m_wanted.erase(getName(plugin));
    }
}

std::vector<std::u16string_view> ZPluginFilter::FindNames(std::u16string_view path) const
{
    const auto ofBundle = m_names.FindIn(path.substr(0, FindBundle({}, path).Length()));
    return ofBundle.empty() ? m_names.FindIn(path) : ofBundle;
}

bool ZPluginFilter::Wants(const ZInstallStep& step) const
{
    const ZString path = step.GetRelativePath();
    return m_wantsAll || std::ranges::any_of(FindNames(path), [&](auto name) { return m_wanted.contains(name); });
}

ZStringArray ZPluginFilter::FindLacking(const ZStringArray& files) const
{
    std::set<ZString> found;
    for (const ZString& file : files)
        for (const std::u16string_view name : FindNames(file))
            found.emplace(name);
    ZStringArray lacking;
    for (const auto& [plugin, name] : m_plugins)
        if (!found.contains(name))
            lacking.push_back(plugin);
    return lacking;
}

void UpdateSelectedComponentsAndPaths(ZXmlItem& script, const ZInstallTarget& target)
{
    const auto resolve = [&](const ZXmlItem& component, const char* attribute = "destination") {
        return ResolveFolder(component.GetAttribute(attribute).ToText(), target);
    };
    // Without a folder a component has nowhere to go.
    auto enable = [](ZXmlItem& component, const ZString& folder) {
        component.SetAttribute("enabled", folder.StartsWith(u"/") ? 1 : 0);
        component.SetAttribute("currentpath", folder);
    };

    const bool hasPlugins = IsPluginPackage(script);
    if (!hasPlugins)
        enable(script, resolve(script));
    else
        enable(script, target.formats.vst ? target.vstFolder : ZString());
    if (hasPlugins && target.formats.vst && target.vstFolder.IsEmpty())
        WriteToLog("  There is no folder for VST plugins, so they are left out.");
    for (ZXmlItem& copy : script.SubItems("copy")) {
        // Copies are for this desktop, unless told otherwise.
        if (!copy.GetAttributeBool("windows", true)) {
            enable(copy, {});
            continue;
        }
        const ZString name = copy.GetAttributeText("name");
        const bool isVst3 = name.ContainsNoCase(u"(VST3)");
        // No host on this system loads AAX.
        if (hasPlugins && (isVst3 ? !target.formats.vst3 : name.ContainsNoCase(u"(AAX)")))
            enable(copy, {});
        // A copy for no known format decides for itself.
        else if (hasPlugins && !isVst3)
            enable(copy, copy.GetAttributeBool("enabled") ? resolve(copy, "currentpath") : ZString());
        else if (hasPlugins && isVst3 && !target.vst3Folder.IsEmpty())
            enable(copy, target.vst3Folder);
        else
            enable(copy, resolve(copy));
    }
}

ZInstallPlan PlanPackage(const ZXmlItem& script, const ZStringArray& plugins)
{
    Planner planner(script, plugins);
    planner.AddComponent(script);
    for (const ZXmlItem& copy : script.SubItems("copy"))
        planner.AddComponent(copy);
    return planner.TakePlan();
}
