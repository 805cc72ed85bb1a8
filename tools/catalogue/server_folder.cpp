#include "tools/catalogue/server_folder.h"
#include "data/file.h"
#include "data/file_stream.h"
#include "data/memory_stream.h"
#include "data/tree_file.h"
#include "foundation/datetime.h"
#include "foundation/exception.h"
#include "foundation/thread_pool.h"
#include "install/md5_list.h"

ServerFolder::ServerFolder(const ZString& folder, const ZString& address) : m_folder(folder)
{
    addons.SetAttribute("server", address);
    ZXmlItem& vst3 = definition.AddSubItem("directory");
    vst3.SetAttribute("id", "vst3");
    vst3.SetAttribute("default", "{user}/.vst3/Corvinta");
    vst3.SetAttribute("defaultprefix", "{user}");

    // The main tree goes to the folder for VST plug-ins, the copy's own tree to that for VST3 plug-ins.
    m_plugins.SetAttribute("name", "Plugins_x64");
    m_plugins.SetAttribute("destination", "{userdata}");
    m_plugins.SetAttribute("detectitems", 1);
    ZXmlItem& copy = m_plugins.AddSubItem("copy");
    copy.SetAttribute("name", "Plugins_x64 (VST3)");
    copy.SetAttribute("destination", "{vst3}");
}

ZString ServerFolder::GetPath(const ZString& path) const
{
    return m_folder + "/download/" + path;
}

void ServerFolder::AddPlugin(const ZString& path, const ZString& category)
{
    const ZString extension = GetExtension(path);
    if (extension != "vst3" && extension != "so")
        throw ZException("\"" + path + "\" is no plug-in: it must end in \".vst3\" or \".so\".");
    ZXmlItem& items = definition.GetOrAddSubItemWhere("category", "name", category);
    items.SetAttribute("columns", 4);
    items.GetOrAddSubItemWhere("item", "name", GetFileTitle(path));
    AddFiles(extension == "vst3" ? m_plugins.GetSubItem("copy") : m_plugins, path);
}

void ServerFolder::AddFiles(ZXmlItem& parent, const ZString& path)
{
    const bool isFolder = ZFile::IsFolder(path);
    ZXmlItem& item = parent.AddSubItem(isFolder ? "dir" : "file");
    item.SetAttribute("name", GetFileName(path));
    item.SetAttribute("op", "create");
    if (!isFolder) {
        item.SetAttribute("time", ZFile::GetTimes(path).lastWrite.ToText());
        m_sources[&item] = path;
        return;
    }
    for (const ZFileEntry& entry : ZFile::GetEntries(path))
        AddFiles(item, ZFile::CombinePath(path, entry.name));
}

void ServerFolder::PackPlugins(const ZString& version)
{
    AddPackage("BINEffects/binx64", "", version, m_plugins, [this](const ZXmlItem& item) -> std::unique_ptr<ZStream> {
        auto source = m_sources.find(&item);
        return source == m_sources.end() ? nullptr : std::make_unique<ZFileStream>(source->second);
    });
}

void ServerFolder::AddPackage(const ZString& path, const ZString& logicalName, const ZString& version, ZXmlItem& script,
                              const ZPackageSource& source)
{
    ZMemoryStream package;
    ZThreadPool pool;
    WritePackage(script, package, source, pool);

    ZString name = path;
    name.ReplaceChar(u'/', u'_');
    // Where clients look for the binaries.
    const ZString folder = path.FindNoCase(u"BINEffects") >= 0 ? "PKG/" + path : path;
    const ZString file = folder + u'/' + name + u'_' + version + ".pkgm";
    WriteFile(file, package.GetBytes());
    package.Seek(0);
    ZMemoryStream list;
    ZMd5List::Make(package).Write(list);
    WriteFile(file + ".md5", list.GetBytes());

    ZXmlItem& files = definition.GetOrAddSubItemWhere("files", "path", path);
    files.SetAttribute("flags", "global");
    files.SetAttribute("name", logicalName);
    database.GetOrAddSubItem("versions").GetOrAddSubItemWhere("v", "name", version);
    ZXmlItem& entry = database.GetOrAddSubItemWhere("packages", "name", name).AddSubItem("v");
    entry.SetAttribute("version", version);
    entry.SetAttribute("time", ZDateTime::NowUtc().ToText());
    entry.SetAttribute("size", package.GetSize());
}

void ServerFolder::Save() const
{
    // Any byte tells a client that the server is there.
    WriteFile("ConnectionTest.pkgm", "1");
    definition.SaveToFile(GetPath("ZInstallerDefinition.zbx"));
    SaveXmlToFile(addons, GetPath("PRODUCTSX.xml"));
    SaveXmlToFile(database, GetPath("ZINSTALLERDATABASE.xml"));
}

void ServerFolder::WriteFile(const ZString& path, std::string_view content) const
{
    const ZString full = GetPath(path);
    ZFile::CreatePath(GetDirectory(full));
    ZFileStream file(full, ZFileMode::Create);
    file.Write(content.data(), int64_t(content.size()));
    file.Close();
}
