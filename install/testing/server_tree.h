#pragma once
#include "data/file.h"
#include "data/file_stream.h"
#include "data/md5.h"
#include "data/memory_stream.h"
#include "data/package.h"
#include "data/tree_file.h"
#include "foundation/format.h"
#include "runtime/context.h"
#include <random>

// A download server for tests, as a folder: plug-ins that are one file each, in VST and VST3, and their catalogue.
class ServerTree {
public:
    explicit ServerTree(const ZString& folder) : m_folder(folder)
    {
        ZXmlItem& directory = definition.AddSubItem("directory");
        directory.SetAttribute("id", "vst3");
        directory.SetAttribute("default", "{user}/.vst3/Corvinta");
        directory.SetAttribute("defaultprefix", "{user}");
        addons.SetAttribute("server", "http://127.0.0.1:9");
        WriteFile("ConnectionTest.pkgm", "x");
    }

    // The content of a plug-in's file names the version, so that a test sees which one is installed.
    void AddPlugins(const ZStringArray& names, const ZString& version)
    {
        ZXmlItem index("Plugins_x64");
        index.SetAttribute("name", "Plugins_x64");
        index.SetAttribute("destination", "{userdata}");
        index.SetAttribute("detectitems", 1);
        ZXmlItem& copy = index.AddSubItem("copy");
        copy.SetAttribute("name", "Plugins_x64 (VST3)");
        copy.SetAttribute("destination", "{vst3}");
        for (const ZString& name : names)
            AddFile(index, name + ".so", name, version);
        WritePackageFile("PKG/BINEffects/binx64", "BINEffects_binx64", version, index);
        AddVersion("BINEffects/binx64", "BINEffects_binx64", "", version);

        ZXmlItem& category = definition.GetOrAddSubItem("category");
        category.SetAttribute("name", "Effects");
        category.SetAttribute("columns", 4);
        for (const ZString& name : names)
            category.GetOrAddSubItemWhere("item", "name", name);
    }

    // What all plug-ins share: one file, {userdata}/Shared/<name>.txt, with so many random bytes behind its text.
    void AddData(const ZString& name, const ZString& version, int64_t size = 0)
    {
        ZXmlItem index(name);
        index.SetAttribute("name", name);
        index.SetAttribute("destination", "{userdata}/Shared");
        AddFile(index, name + ".txt", name, version, size);
        WritePackageFile("Data/" + name, "Data_" + name, version, index);
        AddVersion("Data/" + name, "Data_" + name, name, version);
    }

    // After every change.
    void Save()
    {
        definition.SaveToFile(GetPath("ZInstallerDefinition.zbx"));
        SaveXmlToFile(addons, GetPath("PRODUCTSX.xml"));
        SaveXmlToFile(database, GetPath("ZINSTALLERDATABASE.xml"));
    }

    // Of a file below "/download/".
    ZString GetPath(const ZString& path) const { return GetFolder() + u'/' + path; }
    // What stands in for the server.
    ZString GetFolder() const { return m_folder + "/download"; }

    void WriteFile(const ZString& path, std::string_view content)
    {
        const ZString full = GetPath(path);
        ZFile::CreatePath(GetDirectory(full));
        ZFileStream file(full, ZFileMode::Create);
        file.Write(content.data(), int64_t(content.size()));
        file.Close();
    }

    ZXmlItem definition{"definition"};
    ZXmlItem addons{"products"};
    ZXmlItem database{"database"};

private:
    void AddFile(ZXmlItem& parent, const ZString& file, const ZString& name, const ZString& version, int64_t size = 0)
    {
        ZXmlItem& item = parent.AddSubItem("file");
        item.SetAttribute("name", file);
        item.SetAttribute("op", "create");
        // A file of the same time and size would be taken for the same one.
        item.SetAttribute("time", "2024-01-02 03:04:" + version.Mid(version.Length() - 2));
        item.SetAttribute("content", name + u' ' + version);
        item.SetAttribute("random", size);
    }

    void WritePackageFile(const ZString& folder, const ZString& name, const ZString& version, ZXmlItem& index)
    {
        ZMemoryStream package;
        WritePackage(index, package, [](const ZXmlItem& item) -> std::unique_ptr<ZStream> {
            if (item.GetName() != "file")
                return nullptr;
            auto content = std::make_unique<ZMemoryStream>();
            content->WriteText(item.GetAttributeText("content"));
            std::minstd_rand random;
            for (int64_t i = item.GetAttributeInt64("random"); i > 0; --i) {
                const char byte = char(random() >> 8);
                content->Write(&byte, 1);
            }
            content->Seek(0);
            return content;
        }, ZLibraryContext::GetSharedPool());
        const ZString path = folder + u'/' + name + u'_' + version + ".pkgm";
        WriteFile(path, package.GetBytes());
        // The list has the digest of the whole file, its size, a line for others, and the digests of its MiB.
        auto digest = [&](int64_t start, int64_t size) {
            ZMd5Stream md5;
            md5.Write(package.GetData() + start, std::min(size, package.GetSize() - start));
            return md5.GetDigestText().ToUtf8() + "\n";
        };
        std::string list = digest(0, package.GetSize()) + std::to_string(package.GetSize()) + "\n-\n";
        for (int64_t start = 0; start < package.GetSize(); start += 1 << 20)
            list += digest(start, 1 << 20);
        WriteFile(path + ".md5", list);
    }

    void AddVersion(const ZString& path, const ZString& name, const ZString& logicalName, const ZString& version)
    {
        ZXmlItem& files = definition.GetOrAddSubItemWhere("files", "path", path);
        files.SetAttribute("flags", "global");
        files.SetAttribute("name", logicalName);
        database.GetOrAddSubItem("versions").GetOrAddSubItemWhere("v", "name", version);
        ZXmlItem& entry = database.GetOrAddSubItemWhere("packages", "name", name).AddSubItem("v");
        entry.SetAttribute("version", version);
        entry.SetAttribute("time", "2024-01-02 03:04:06");
        entry.SetAttribute("size", 1000);
    }

    ZString m_folder;
};
