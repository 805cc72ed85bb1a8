/*
 * Keeps the download folder of a server: package files with their MD5 lists, and the XML trees
 * that tell clients about them. The constructor loads the trees that must carry on from the last
 * time, AddPackage writes new packages at once but changes the trees only in memory, and Save
 * writes the trees. Files published since then are remembered in m_unsaved, and the destructor
 * deletes them if Save was never reached. So a failed run leaves clients with the old state, and
 * Save has to be the last step.
 */
#include "tools/catalogue/server_folder.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/tree/tree_file.h"
#include "foundation/text/datetime.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "foundation/text/units.h"
#include "install/download/md5_list.h"
#include "install/model/catalogue.h"
#include "runtime/context.h"

static constexpr const char* DatabaseName = "ZINSTALLERDATABASE.xml";
static constexpr const char* ManagersName = "ZHARBORKEEPDATABASE.xml";

ServerFolder::ServerFolder(const ZString& folder, const ZString& address)
    : m_folder(folder)
{
    addons.SetAttribute("server", address);
    ZXmlItem& vst3 = definition.AddSubItem("directory");
    vst3.SetAttribute("id", "vst3");
    vst3.SetAttribute("default", "{user}/.vst3/Corvinta");
    vst3.SetAttribute("defaultprefix", "{user}");

    // A missing file leaves the tree as it is, so the first run on an empty folder works too.
    auto load = [&](ZXmlItem& tree, const char* name) {
        if (ZFile::Exists(GetPath(name)))
            tree = LoadCheckedFromFile(GetPath(name));
    };
    load(database, DatabaseName);
    load(m_managers, ManagersName);
    if (!GetManagers().GetSubItemCount()) {
        // Nobody's is older than this one, so nobody asks for its setup.
        ZXmlItem& none = GetManagers().AddSubItem("zharborkeep");
        none.SetAttribute("version", "0");
        none.SetAttribute("setupname", "");
    }
}

ServerFolder::~ServerFolder()
{
    // Holds only files that this object has put there. PublishFile returns or throws before adding
    // one that already existed, so nothing published earlier is deleted.
    for (const ZString& path : m_unsaved)
        for (const char* ending : {"", ".md5"})
            Attempt("Delete unpublished file", [&] { ZFile::Delete(GetPath(path + ending)); });
}

ZXmlItem& ServerFolder::GetManagers()
{
    return m_managers.GetOrAddSubItemWhere("zharborkeep_installers", "name", "AVAILABLE_VERSIONS_PC");
}

ZString ServerFolder::GetPath(const ZString& path) const
{
    return m_folder + "/download/" + path;
}

void ServerFolder::WriteFile(const ZString& path, std::string_view content) const
{
    ZFile::CreatePath(GetDirectory(GetPath(path)));
    ZAtomicFileStream file(GetPath(path));
    file.Write(content.data(), int64_t(content.size()));
    file.Commit();
}

ZString ServerFolder::GetDigest(const ZString& path) const
{
    const ZString list = GetPath(path + ".md5");
    // Empty means that there is nothing to compare with. That includes an empty path, which leads
    // to the folder itself and not to a file.
    if (!ZFile::IsFile(GetPath(path)) || !ZFile::IsFile(list))
        return {};
    ZFileStream file(list);
    return ZMd5List::Read(file).digest;
}

bool ServerFolder::PublishFile(
    const ZString& path, const std::function<void(ZStream& file)>& write, const ZString& former, const ZString& remedy)
{
    ZFile::CreatePath(GetDirectory(GetPath(path)));
    ZAtomicFileStream file(GetPath(path));
    write(file);
    // Writing has left the position at the end, and the digest needs the content from its start.
    file.Seek(0);
    const ZMd5List list = ZMd5List::Make(file);
    // False tells the caller that the former file already has this content, so a new version would
    // bring nothing new.
    if (GetDigest(former) == list.digest)
        return false;
    // True although nothing is written, because the entry may still have to change, as when a beta
    // is released unchanged.
    if (GetDigest(path) == list.digest)
        return true;
    if (ZFile::Exists(GetPath(path)))
        throw ZException(
            ZFormat("\"{0}\" is on the server with other content. {1}, or delete the file if nobody has it "
                    "yet.",
                GetPath(path), remedy));
    // Noted before anything is written, so the destructor also cleans up when one of the commits
    // fails. The list comes before its file, so the file never appears without it.
    m_unsaved.push_back(path);
    ZAtomicFileStream listFile(GetPath(path + ".md5"));
    list.Write(listFile);
    listFile.Commit();
    file.Commit();
    news.push_back(ZFormat("{0} ({1})", path, FormatByteSize(list.size)));
    return true;
}

void ServerFolder::AddPackage(const ZString& path, const ZString& logicalName, const ZString& version, ZXmlItem& script,
    const ZPackageSource& source)
{
    ZXmlItem& files = definition.GetOrAddSubItemWhere("files", "path", path);
    files.SetAttribute("name", logicalName);
    if (!files.HasAttribute("flags"))
        files.SetAttribute("flags", "global");

    const ZString name = GetPackageName(files);
    const ZString folder = GetPackageFolder(files);
    auto getFile = [&](const ZString& itsVersion) { return folder + u'/' + name + u'_' + itsVersion + ".pkgm"; };

    ZXmlItem& entries = database.GetOrAddSubItemWhere("packages", "name", name);
    // Stays empty for the first version, and for a release that follows a beta. Then no content
    // counts as known, and the version is published in any case.
    ZString former;
    // What only a beta had until now is still to be published.
    if (entries.GetSubItemCount() && (isBeta || !std::prev(entries.end())->GetAttributeBool("beta")))
        former = getFile(std::prev(entries.end())->GetAttributeText("version"));
    auto write = [&](ZStream& file) { WritePackage(script, file, source, ZLibraryContext::GetSharedPool()); };
    // If the content is that of the former version, the database keeps that one as its newest and
    // the new number isn't listed for this package.
    if (!PublishFile(getFile(version), write, former))
        return;
    const ZXmlItem* published = database.GetOrAddSubItem("versions").FindSubItemWhere("v", "name", version);
    if (isBeta && published && !published->GetAttributeBool("beta"))
        throw ZException(ZFormat("Version {0} is released, and can't become a beta. Choose a new version.", version));
    // Clients take a beta for the newer one by its time.
    int64_t time = ZDateTime::NowUtc().ToSeconds();
    // One second later than every entry, even if the clock went back: with 1000 as the latest and
    // a clock at 990, the new time is 1001.
    for (const ZXmlItem& other : entries)
        time = std::max(time, ZDateTime::Parse(other.GetAttribute("time").ToText()).ToSeconds() + 1);
    // A released beta finds its own entry here again, so a version is listed once.
    ZXmlItem& entry = entries.GetOrAddSubItemWhere("v", "version", version);
    if (entry.GetAttributeBool("beta") && !isBeta)
        news.push_back(ZFormat("{0} is no longer a beta.", getFile(version)));
    entry.SetAttribute("time", ZDateTime::FromSeconds(time).ToText());
    // Measured on the server's copy, so the file has to be published by now.
    entry.SetAttribute("size", ZFile::GetSize(GetPath(getFile(version))));
    ZXmlItem& versions = database.GetOrAddSubItem("versions");
    ZXmlItem& listed = versions.GetOrAddSubItemWhere("v", "name", version);
    for (ZXmlItem* item : {&entry, &listed})
        isBeta ? item->SetAttribute("beta", 1) : item->RemoveAttribute("beta");
    // Clients take the last one for the newest, and a fix may have come out during the trial.
    entry.MoveTo(entries, entries.end());
    listed.MoveTo(versions, versions.end());
}

void ServerFolder::Save()
{
    // Any byte tells a client that the server is there.
    WriteFile("ConnectionTest.pkgm", "1");
    // From here on clients may hear of them.
    m_unsaved.clear();
    // If one of these steps fails, the new packages stay, since a list that is already written may
    // name them.
    SaveXmlToFile(m_managers, GetPath(ManagersName));
    SaveXmlToFile(addons, GetPath("PRODUCTSX.xml"));
    // Clients take a database without any list for something else.
    database.GetOrAddSubItem("versions");
    SaveXmlToFile(database, GetPath(DatabaseName));
    // The definition is what a client reads first: with an old one everything else may be newer, but not older.
    SaveXmlToFile(definition, GetPath("ZInstallerDefinition.install"));
    definition.SaveToFile(GetPath("ZInstallerDefinition.zbx"));
}
