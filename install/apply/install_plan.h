#pragma once
#include "data/tree/xml_item.h"
#include "install/apply/file_mark.h"
#include "install/apply/install_target.h"
#include "install/apply/name_finder.h"

// One thing that a package's script does to the disk.
struct ZInstallStep {
    enum class Kind {
        CreateFolder,
        WriteFile,
        DeleteFile,
        // Nothing is done, whatever is there.
        LeaveFile,
        // Only when it is empty.
        RemoveFolder,
    };

    Kind kind;
    // The folder that the script's tree, or a copy of it, goes to. The path is that folder or lies below it.
    ZString root;
    ZString path;
    // The step's entry in the script; null for the root, and for a step that comes from a record.
    const ZXmlItem* item = nullptr;
    // The folder that hosts take for one plug-in, if the path is one or lies in one.
    ZString bundle;
    // Whether the file may replace one that exists, and whether a preset file is merged into it instead.
    bool rewritable = true;
    bool mergesPresets = true;
    // A removal of the package leaves the file.
    bool stays = false;
    // The installed file is of this package version, so its time and size tell whether it is unchanged.
    bool hasVersion = false;

    // It writes or deletes a file of a bundle, or a single program.
    bool IsProgram() const;
    // The bundle that the step belongs to, or else its file or folder.
    const ZString& GetPlace() const { return bundle.IsEmpty() ? path : bundle; }
    ZString GetRelativePath() const { return path.Mid(root.Length() + 1); }
};
using ZInstallPlan = std::vector<ZInstallStep>;

// Whether the package's file takes the place of one that exists. Otherwise its presets are merged into that, or it is
// left as it is.
bool ReplacesFile(const ZInstallStep& step);
// What the plug-ins write themselves: the package's file is always taken.
bool IsStateFile(const ZString& path);
// Plug-ins or the user change the file, so it is his whatever it holds: state files, preset files that are merged, and
// those that are never replaced.
bool IsLeftToUser(const ZInstallStep& step);
// Such a file is never deleted.
bool MayHoldUsersPresets(const ZInstallStep& step);
// The step writes or deletes a file of the user's, which only gets new presets and is never deleted.
bool IsOnlyMerged(const ZInstallStep& step);

// What a record keeps of a script's file.
ZFileMark GetMark(const ZXmlItem& file);

// Whether hosts take a folder of that name for a plug-in.
bool IsBundleName(const ZString& path);

// A step that needs no script: the deletion of a file, or the removal of a folder.
ZInstallStep MakeRemovalStep(ZInstallStep::Kind kind, const ZString& root, const ZString& path);

// The script's attribute with the names that the files of all plug-ins in its catalogue have, with ";" between them.
inline constexpr const char* PluginNames = "pluginnames";

// Tells which files of a package belong to some plug-ins: those with a plug-in's name in their path below the root. If
// the script doesn't tell its files apart by plug-in, all belong. "Verb Pro.so" belongs to "Verb" only while no plug-in
// is known whose name is "Verb Pro".
class ZPluginFilter {
public:
    // What the others name, too, is theirs.
    ZPluginFilter(const ZXmlItem& script, const ZStringArray& plugins, const ZStringArray& others = {});

    bool Wants(const ZInstallStep& step) const;
    // The plug-ins that none of the files belongs to, given by their paths below the root.
    ZStringArray FindLacking(const ZStringArray& files) const;

private:
    // Whose the path is. A bundle is one plug-in's, whatever the files in it are called.
    std::vector<std::u16string_view> FindNames(std::u16string_view path) const;

    bool m_wantsAll;
    // Each plug-in with the name that its files have.
    std::vector<std::pair<ZString, ZString>> m_plugins;
    std::set<ZString> m_wanted;
    // Of all plug-ins that are known.
    ZNameFinder m_names;
};

// A package may come from anywhere: whatever its script asks for, no step leaves the folders that it names as its
// destinations.

// Whether the script holds the binaries of plug-ins, which go to the folders that the user has chosen for each format.
bool IsPluginPackage(const ZXmlItem& script);

// Writes into the script where its main tree and its copies go ("currentpath"), and whether they do ("enabled").
void UpdateSelectedComponentsAndPaths(ZXmlItem& script, const ZInstallTarget& target);

// What the script does to the disk, for these plug-ins if it tells its files apart. The steps point into the script.
ZInstallPlan PlanPackage(const ZXmlItem& script, const ZStringArray& plugins);
