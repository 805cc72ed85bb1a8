#pragma once
#include "data/package.h"
#include <map>

// The folder that a download server serves: packages with their MD5 lists, and the catalogue that names them. What the
// catalogue says beyond that is for its maker to add to the trees.
class ServerFolder {
public:
    // The address is where clients fetch the packages.
    ServerFolder(const ZString& folder, const ZString& address);

    // A plug-in as it was built: a VST3 bundle or a VST file. Those of one name are one plug-in with two formats.
    void AddPlugin(const ZString& path, const ZString& category);
    // Packs all plug-ins that were added, as one version.
    void PackPlugins(const ZString& version);

    // Any other package: the script's items "file" have their content in the source. The path is that of the definition.
    void AddPackage(const ZString& path, const ZString& name, const ZString& version, ZXmlItem& script,
                    const ZPackageSource& source);

    // Writes the catalogue.
    void Save() const;

    // Of a file below "/download/".
    ZString GetPath(const ZString& path) const;
    void WriteFile(const ZString& path, std::string_view content) const;

    ZXmlItem definition{"definition"};
    ZXmlItem addons{"products"};
    ZXmlItem database{"database"};

private:
    void AddFiles(ZXmlItem& parent, const ZString& path);

    ZString m_folder;
    // The install script of the plug-ins' package, and what is in its files.
    ZXmlItem m_plugins{"Plugins_x64"};
    std::map<const ZXmlItem*, ZString> m_sources;
};
