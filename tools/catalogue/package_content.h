#pragma once
#include "data/package/package.h"
#include <map>

// The install script of a package, and the files on this disk that it is about.
class PackageContent {
public:
    explicit PackageContent(ZString name)
        : script(std::move(name))
    {
    }
    PackageContent(const PackageContent&) = delete;
    PackageContent& operator=(const PackageContent&) = delete;

    // Adds an item to the script that creates the file, or the folder with all that is in it. Files keep their times,
    // but for programs (".so").
    void Add(ZXmlItem& parent, const ZString& path);
    void AddFilesOf(ZXmlItem& parent, const ZString& folder);
    // For packages that are unpacked as they are: each file with its path below the folder. Hidden ones are left out.
    void AddPaths(ZXmlItem& parent, const ZString& folder);

    bool HasFiles() const { return !m_files.empty(); }

    // The source for WritePackage. It must not outlive this object.
    ZPackageSource GetSource() const;

    ZXmlItem script;

private:
    std::map<const ZXmlItem*, ZString> m_files;
};
