#include "tools/catalogue/description.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/safe_path.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "foundation/text/units.h"
#include "install/apply/install_plan.h"
#include "install/commands/self_update.h"
#include "install/download/server.h"
#include "install/model/model.h"
#include "install/model/version.h"
#include "runtime/context.h"
#include "tools/catalogue/package_content.h"
#include "tools/catalogue/setup.h"
#include <regex>

namespace {

class Release {
public:
    Release(const ZString& path, const ZReleaseOptions& options, ServerFolder& server)
        : m_folder(GetDirectory(path))
        , m_options(options)
        , m_server(server)
    {
    }

    // What clients read stands in the description as they read it. Each part takes out what is only for us.
    void Publish(const ZXmlItem& description)
    {
        ZXmlItem& definition = m_server.definition;
        definition.MergeFrom(description);
        for (ZXmlItem* addon : definition.CollectSubItems("addon")) {
            PublishAddon(*addon);
            addon->Remove();
        }
        if (!m_options.managerProgram.IsEmpty())
            PublishManager(ManagerVersion, [&](ZStream& file) { WriteSetup(m_options.managerProgram, file); });
        for (ZXmlItem* manager : definition.CollectSubItems("manager")) {
            PublishManager(manager->GetAttribute("version").ToText(), CopyOf(TakeRequiredPath(*manager)));
            manager->Remove();
        }
        for (ZXmlItem* files : definition.CollectSubItems("files"))
            PublishFiles(*files);
        PublishPlugins(definition);
    }

private:
    // The file or folder that the attribute names, seen from the description.
    ZString TakePath(ZXmlItem& item, const char* attribute)
    {
        const ZString path = item.GetAttributeText(attribute);
        if (path.IsEmpty())
            return {};
        item.RemoveAttribute(attribute);
        const ZString full = path.StartsWith(u"/") ? path : ZFile::CombinePath(m_folder, path);
        if (!ZFile::Exists(full))
            throw ZException(ZFormat("\"{0}\" doesn't exist.", full));
        return full;
    }

    ZString TakeRequiredPath(ZXmlItem& item)
    {
        item.GetAttribute("source");
        return TakePath(item, "source");
    }

    static std::function<void(ZStream& file)> CopyOf(const ZString& path)
    {
        return [path](ZStream& file) { ZFileStream(path).CopyTo(file); };
    }

    void PublishPicture(const ZString& picture, const ZString& path)
    {
        ZFile::CreatePath(GetDirectory(m_server.GetPath(path)));
        ZFile::Copy(picture, m_server.GetPath(path));
    }

    // --- Plug-ins ---

    void PublishPlugins(ZXmlItem& definition)
    {
        // The main tree goes to the folder for VST plug-ins, the copy's own tree to that for VST3 plug-ins.
        PackageContent content("Plugins_x64");
        content.script.SetAttribute("name", "Plugins_x64");
        content.script.SetAttribute("destination", "{userdata}");
        content.script.SetAttribute("detectitems", 1);
        ZXmlItem& copy = content.script.AddSubItem("copy");
        copy.SetAttribute("name", "Plugins_x64 (VST3)");
        copy.SetAttribute("destination", "{vst3}");

        bool hasPlugins = false;
        for (ZXmlItem* category : definition.CollectSubItems("category")) {
            for (ZXmlItem* item : category->CollectSubItems("item")) {
                if (AddPlugin(*item, content, copy)) {
                    PublishPluginPicture(*item);
                    hasPlugins = true;
                } else {
                    item->Remove();
                }
            }
            if (!category->GetSubItemCount())
                category->Remove();
        }
        if (hasPlugins)
            m_server.AddPackage("BINEffects/binx64", "", m_options.version, content.script, content.GetSource());
    }

    void PublishPluginPicture(ZXmlItem& item)
    {
        const ZString name = item.GetAttribute("name").ToText();
        const ZString picture = item.HasAttribute("picture")
            ? TakePath(item, "picture")
            : ZFile::CombinePath(m_folder, "pictures/" + name + ".png");
        if (ZFile::IsFile(picture))
            PublishPicture(picture, "PluginPictures/" + name + "00.png");
    }

    // Adds all parts of the plug-in, or none.
    bool AddPlugin(const ZXmlItem& item, PackageContent& content, ZXmlItem& vst3Tree)
    {
        ZStringArray parts;
        Split(item.GetValue().ToText(), u';', parts);
        if (parts.empty())
            parts.push_back(item.GetAttribute("name").ToText());
        std::vector<std::pair<ZXmlItem*, ZString>> found;
        for (const ZString& part : parts) {
            const ZString vst3 = m_options.pluginFolder + "/VST3/" + part + ".vst3";
            const ZString vst = m_options.pluginFolder + "/VST/" + part + ".so";
            const size_t count = found.size();
            if (ZFile::Exists(vst3))
                found.emplace_back(&vst3Tree, vst3);
            if (ZFile::Exists(vst))
                found.emplace_back(&content.script, vst);
            if (found.size() > count)
                continue;
            const ZString message
                = ZFormat("Plug-in \"{0}\" isn't built: neither \"{1}\" nor \"{2}\" exists.", part, vst3, vst);
            if (!m_options.skipMissing)
                throw ZException(message);
            m_server.news.push_back(message);
            return false;
        }
        for (const auto& [tree, path] : found)
            content.Add(*tree, path);
        return true;
    }

    // --- Everything else ---

    void PublishFiles(ZXmlItem& files)
    {
        const ZString folder = TakeRequiredPath(files);
        const ZString path = files.GetAttribute("path").ToText();
        const ZString name = files.GetAttributeText("name", path);
        PackageContent content("Package");
        content.script.SetAttribute("name", name);
        content.script.SetAttribute("destination", files.GetAttribute("destination").ToText());
        files.RemoveAttribute("destination");
        content.AddFilesOf(content.script, folder);
        m_server.AddPackage(path, name, m_options.version, content.script, content.GetSource());
    }

    void PublishAddon(const ZXmlItem& description)
    {
        ZXmlItem& addon = m_server.addons.AddSubItem(description);
        addon.SetName("item");
        const ZString name = addon.GetAttribute("name").ToText();
        const ZString type = addon.GetAttributeText("product", addon.GetAttributeText("type", "ZTonewright"));
        addon.RemoveAttribute("product");
        const ZString url = PublishAddonFile(addon, type, name);
        if (const ZString picture = TakePath(addon, "picture"); !picture.IsEmpty()) {
            const ZString path = ChangeExtension(url, GetExtension(picture));
            PublishPicture(picture, path);
            addon.SetAttribute("image", GetServerPath(path));
        }
        for (ZXmlItem& update : addon.SubItems("update"))
            PublishAddonFile(update, type, name + u'_' + update.GetAttribute("version").ToText());
    }

    // A ready file, or a folder to make it from. Gives its path on the server.
    ZString PublishAddonFile(ZXmlItem& item, const ZString& type, const ZString& name)
    {
        const ZString source = TakeRequiredPath(item);
        const bool isDrumPack = EqualNoCaseFolded(type, u"Thrumwell");
        const ZString path = "Addons/" + name + (isDrumPack ? ".thrumwellpack" : ".zproduct");
        item.SetAttribute("url", GetServerPath(path));
        if (ZFile::IsFile(source)) {
            m_server.PublishFile(path, CopyOf(source));
        } else {
            PackageContent content("Addon");
            if (isDrumPack)
                content.AddPaths(content.script, source);
            else
                AddProduct(content, type, source);
            m_server.PublishFile(path, [&](ZStream& file) {
                WritePackage(content.script, file, content.GetSource(), ZLibraryContext::GetSharedPool());
            });
        }
        if (!item.HasAttribute("size"))
            item.SetAttribute("size", FormatByteSize(ZFile::GetSize(m_server.GetPath(path))));
        return path;
    }

    static void AddProduct(PackageContent& content, const ZString& type, const ZString& folder)
    {
        content.script.SetAttribute("PluginID", type);
        for (const char* part : {"Devices", "Samples"})
            if (ZFile::Exists(folder + u'/' + part))
                content.AddPaths(content.script.AddSubItem(part), folder + u'/' + part);
        const ZString presets = folder + "/Presets.xml";
        if (!ZFile::Exists(presets))
            return;
        ZFileStream file(presets);
        ZXmlItem& item = content.script.AddSubItem("Presets");
        item.LoadChecked(file);
        item.SetName("Presets");
    }

    void PublishManager(const ZString& version, const std::function<void(ZStream& file)>& write)
    {
        // Offline data asks for it by this name.
        const ZString name = GetManagerSetupName(version);
        m_server.PublishFile("zharborkeep/" + name, write);
        // The last one counts.
        m_server.GetManagers().GetOrAddSubItemWhere("zharborkeep", "setupname", name).SetAttribute("version", version);
    }

    const ZString m_folder;
    const ZReleaseOptions& m_options;
    ServerFolder& m_server;
};

// Clients compare two digits and a letter of each part, and take anything else for 0.
void CheckVersionForm(const ZString& version)
{
    if (!std::regex_match(version.ToUtf8(), std::regex(R"((\d|\d\d[a-z]?)(\.(\d|\d\d[a-z]?))*)")))
        throw ZException(
            ZFormat("Clients can't compare the version \"{0}\": each part has up to two digits, and after two "
                    "it may end in a letter.",
                version));
}

// Clients would never update to a version that isn't newer.
void CheckVersion(const ZString& version, ZXmlItem& database)
{
    CheckVersionForm(version);
    for (const ZXmlItem& former : database.GetOrAddSubItem("versions")) {
        const ZString name = former.GetAttributeText("name");
        if (!former.GetAttributeBool("beta") && name != version && !IsNewerPackageVersion(version, name))
            throw ZException(ZFormat("Clients would not take version {0} for newer than {1}.", version, name));
    }
}

// Clients tell a plug-in's files by its name being in theirs.
void CheckNames(const std::deque<ZPluginRow>& rows)
{
    for (const ZPluginRow& row : rows)
        for (const ZPluginRow& other : rows)
            for (const ZString& name : row.GetPackageNames())
                for (const ZString& otherName : other.GetPackageNames())
                    if (&row != &other && !row.all && !other.all && otherName.Find(name) >= 0)
                        throw ZException(
                            ZFormat("Installing or removing \"{0}\" would do the same to \"{1}\", whose name holds it.",
                                name, otherName));
}

// Before anything is published: what a client would refuse throws here.
void CheckDescription(const ZXmlItem& description, const ServerFolder& server)
{
    ZCatalogue catalogue = {.installerDefinition = server.definition};
    catalogue.installerDefinition.MergeFrom(description);
    catalogue.installerDatabase.AddSubItem("versions");
    ZInstallModel client(server.GetPath("no settings"), false);
    client.SetCatalogue(std::move(catalogue));
    CheckNames(client.rows);
    for (const ZInstallerPackage& package : client.packages)
        client.GetDownload(package, "1");
    for (const ZXmlItem& files : description.SubItems("files")) {
        ZXmlItem script;
        script.SetAttribute("destination", files.GetAttribute("destination"));
        UpdateSelectedComponentsAndPaths(script, {.variables = client.pathVariables}, false);
    }
    for (const ZXmlItem& addon : description.SubItems("addon"))
        for (const char* name : {"name", "type", "product"})
            JoinUntrustedPath("/", addon.GetAttributeText(name, "none"));
    for (const ZXmlItem& manager : description.SubItems("manager"))
        CheckVersionForm(manager.GetAttribute("version").ToText());
}

}

void PublishDescription(const ZString& path, const ZReleaseOptions& options, ServerFolder& server)
{
    const ZXmlItem description = LoadCheckedFromFile(path);
    // Throws for an address that clients don't accept.
    ZServer(server.addons.GetAttributeText("server"));
    CheckVersion(options.version, server.database);
    CheckDescription(description, server);
    Release(path, options, server).Publish(description);
}
