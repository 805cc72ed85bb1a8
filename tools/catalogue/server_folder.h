#pragma once
#include "data/package/package.h"
#include <functional>

// The folder that a download server serves: files with their MD5 lists, and the catalogue that names them. The caller
// adds categories, addons and the like to the public trees.
//
// People may download from it meanwhile: what was published never changes, and clients hear of something new when it is
// complete.
class ServerFolder {
public:
    // The address is where clients fetch everything. The versions that the folder has already stay.
    ServerFolder(const ZString& folder, const ZString& address);
    // What was published since the catalogue was saved last goes again, since nobody has heard of it.
    ~ServerFolder();
    ServerFolder(const ServerFolder&) = delete;
    ServerFolder& operator=(const ServerFolder&) = delete;

    // New versions are published as beta versions.
    bool isBeta = false;

    // Publishes a version of a package. The source gives the content of the script's files; the path is the attribute
    // "path" in the definition. Without any change since the last version there is no new one.
    void AddPackage(const ZString& path, const ZString& name, const ZString& version, ZXmlItem& script,
        const ZPackageSource& source);
    // Publishes a file with its MD5 list; write gets the stream for its content. Gives false, and publishes nothing,
    // when the file at the former path has the same content. A file that is there is never replaced by a different one:
    // that throws, with what the publisher can do instead.
    bool PublishFile(const ZString& path, const std::function<void(ZStream& file)>& write, const ZString& former = {},
        const ZString& remedy = "Choose a new version");

    // Writes the catalogue.
    void Save();

    // The full path of a file below "/download/".
    ZString GetPath(const ZString& path) const;
    void WriteFile(const ZString& path, std::string_view content) const;

    ZXmlItem definition{"definition"};
    ZXmlItem addons{"products"};
    ZXmlItem database{"database"};
    // The setups of the manager itself; clients look at the last one.
    ZXmlItem& GetManagers();
    // One line for each file that was published, and for each thing that was left out.
    ZStringArray news;

private:
    // A published file's digest, from its MD5 list; empty without a list.
    ZString GetDigest(const ZString& path) const;

    ZString m_folder;
    ZStringArray m_unsaved;
    ZXmlItem m_managers{"managers"};
};
