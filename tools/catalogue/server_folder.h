#pragma once
#include "data/package/package.h"
#include <functional>

// The folder that a download server serves: files with their MD5 lists, and the catalogue that names them. What the
// catalogue says beyond that is for its maker to add to the trees.
//
// People may download from it meanwhile: what was published never changes, and clients hear of something new when it is
// complete.
class ServerFolder {
public:
    // The address is where clients fetch everything. The versions that the folder has already stay.
    ServerFolder(const ZString& folder, const ZString& address);

    // The new versions are for those who want to try them first.
    bool isBeta = false;

    // The script's items have their content in the source. The path is that of the definition. Without any change since
    // the last version there is no new one.
    void AddPackage(const ZString& path, const ZString& name, const ZString& version, ZXmlItem& script,
        const ZPackageSource& source);
    // A file with its MD5 list; write gets the stream for its content. False when the former file is the same: then
    // this one isn't published. A file that is there is never replaced by a different one: that throws.
    bool PublishFile(const ZString& path, const std::function<void(ZStream& file)>& write, const ZString& former = {});

    // Writes the catalogue.
    void Save() const;

    // Of a file below "/download/".
    ZString GetPath(const ZString& path) const;
    void WriteFile(const ZString& path, std::string_view content) const;

    ZXmlItem definition{"definition"};
    ZXmlItem addons{"products"};
    ZXmlItem database{"database"};
    // The setups of the manager itself; clients look at the last one.
    ZXmlItem& GetManagers();
    // What is new, for people to read.
    ZStringArray news;

private:
    // From its list; empty without one.
    ZString GetDigest(const ZString& path) const;

    ZString m_folder;
    ZXmlItem m_managers{"managers"};
};
