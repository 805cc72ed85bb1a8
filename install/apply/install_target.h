#pragma once
#include "foundation/text/name_map.h"
#include "install/apply/path_variables.h"

// The plug-in formats that a run installs. A removal takes every format.
struct ZPluginFormats {
    bool vst = true;
    bool vst3 = true;
    bool operator==(const ZPluginFormats&) const = default;
};

// Plug-ins by the names on their tiles, each with the names that its files have: its own, or those of its parts.
struct ZPluginFiles : ZNameMap<ZStringArray> {
    ZPluginFiles() = default;
    // Plug-ins whose files have their names.
    ZPluginFiles(std::initializer_list<const char*> names);
    ZStringArray GetFileNames() const;
};

// The folders that carry our name: for data, for plug-ins, and one in each of the folders that everybody shares.
ZStringArray GetOwnFolders();

// Where packages put their files: the user's folders and choices as they are when the work begins.
struct ZInstallTarget {
    ZPathVariables variables;
    ZPluginFormats formats;
    // Empty: no VST plug-ins are installed.
    ZString vstFolder;
    // Empty: where the package says.
    ZString vst3Folder;
    ZStringArray ownFolders = GetOwnFolders();
    // The path is one of them, or lies in one: a removal takes such a folder when it is empty, whoever has made it.
    bool Owns(const ZString& path) const;
};
