/*
 * Publishes a checked description in a ServerFolder: the plug-ins in one package, each <files> in
 * one of its own, and addons and managers as single files. PublishDescription sets the order.
 * First come the tests that need only the description and what the server already has, then
 * Release fills the server's trees and packages, then come the tests and reports that need the
 * result, and the pictures are copied last. CheckDescription, CheckKernelVersions and
 * ReportMissing load the trees into an install model and judge by what that makes of them.
 */
#include "tools/catalogue/release.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/stream/memory_stream.h"
#include "data/tree/tree_file.h"
#include "foundation/text/format.h"
#include "foundation/text/name_map.h"
#include "foundation/text/units.h"
#include "install/apply/install_plan.h"
#include "install/commands/self_update.h"
#include "install/download/server.h"
#include "install/model/model.h"
#include "install/model/version.h"
#include "runtime/context.h"
#include "tools/catalogue/description.h"
#include "tools/catalogue/package_content.h"
#include "tools/catalogue/setup.h"
#include <algorithm>
#include <set>

namespace {

// The names that the files of all plug-ins have: by them, clients tell whose a file is. They are sorted, so that
// another order in the description makes no new version.
ZString ListPluginNames(const ZXmlItem& description)
{
    // A name that two plug-ins share comes once: A and B from one, B and C from the other give
    // "A;B;C".
    std::set<ZString> names;
    for (const ZXmlItem& category : description.SubItems("category"))
        for (const ZXmlItem& item : category) {
            // The install model has rows of this same class, so both sides get the names from an
            // item in the same way.
            const ZPluginRow row(item, 0);
            names.insert(row.GetPackageNames().begin(), row.GetPackageNames().end());
        }
    return Join(ZStringArray(names.begin(), names.end()), u";");
}

// One run of publishing. It keeps references to the description, the options and the server, which
// must outlive it. Publish must come before PublishPictures, since it collects the pictures that
// the latter copies.
class Release {
public:
    Release(const Description& description, const ZReleaseOptions& options, ServerFolder& server)
        : m_description(description)
        , m_options(options)
        , m_server(server)
    {
        // The main tree goes to the folder for VST plug-ins, the copy's own tree to that for VST3 plug-ins.
        m_plugins.script.SetAttribute("name", "Plugins_x64");
        m_plugins.script.SetAttribute("destination", "{userdata}");
        m_plugins.script.SetAttribute("detectitems", 1);
        m_plugins.script.SetAttribute(PluginNames, m_pluginNames);
        m_vst3Tree.SetAttribute("name", "Plugins_x64 (VST3)");
        m_vst3Tree.SetAttribute("destination", "{vst3}");
    }

    // Goes through the description in its own order. Plug-ins of all categories gather in
    // m_plugins, whose package can therefore be added only at the end.
    void Publish()
    {
        if (!m_options.managerProgram.IsEmpty())
            PublishBuiltManager();
        for (const ZXmlAttribute& attribute : m_description.GetRoot().GetAttributes())
            m_server.definition.SetAttribute(attribute.key, attribute.value);
        const auto isCategory = [](const ZXmlItem& item) { return item.GetName() == "category"; };
        for (const ZXmlItem& item : m_description.GetRoot()) {
            // Not within At: PublishCategory names the place of each plug-in itself, and a second
            // At would put the category's place in front of that.
            if (isCategory(item))
                PublishCategory(item);
            else
                m_description.At(item, [&] { PublishItem(item); });
        }
        // With skipMissing each plug-in may be left out, but not all of them. A description
        // without categories passes, and just adds no package of plug-ins.
        if (!m_plugins.HasFiles() && std::ranges::any_of(m_description.GetRoot(), isCategory))
            throw ZException(ZFormat("None of the plug-ins is built in \"{0}\".", m_options.pluginFolder));
        // A copy without files of its own would bring those of the main tree.
        if (!m_vst3Tree.GetSubItemCount())
            m_vst3Tree.Remove();
        // m_vst3Tree may have been removed just above, so nothing from here on may use it.
        if (m_plugins.HasFiles())
            m_server.AddPackage("BINEffects/binx64", "", m_options.version, m_plugins.script, m_plugins.GetSource());
    }

    // They replace the former ones, so nothing may fail afterwards.
    void PublishPictures() const
    {
        for (const auto& [picture, path] : m_pictures) {
            // The picture may be the first file in its folder on the server, so the folder is made
            // before the copy.
            ZFile::CreatePath(GetDirectory(m_server.GetPath(path)));
            ZFile::Copy(picture, m_server.GetPath(path));
        }
    }

private:
    // The last branch takes what needs no work, such as <bundle>, <directory> and <uninstall>,
    // into the definition as it is.
    void PublishItem(const ZXmlItem& item)
    {
        if (item.GetName() == "addon")
            PublishAddon(item);
        else if (item.GetName() == "manager")
            PublishManager(item.GetAttribute("version").ToText(), CopyOf(item.GetAttribute("source").ToText()));
        else if (item.GetName() == "files")
            PublishFiles(m_server.definition.AddSubItem(item));
        else
            m_server.definition.AddSubItem(item);
    }

    // The attribute is only for us; clients read the rest of the item.
    static ZString Take(ZXmlItem& item, const char* attribute)
    {
        // Read before the attribute is removed. The item is a copy in one of the server's trees,
        // so the description keeps its own attribute.
        const ZString text = item.GetAttributeText(attribute);
        item.RemoveAttribute(attribute);
        return text;
    }

    void ClaimPath(const ZString& path)
    {
        // The set lives as long as this run, so a path from an earlier run is no clash. Packages
        // and addons share it.
        if (!m_paths.insert(path).second)
            throw ZException(ZFormat("The description has two items for \"{0}\" on the server.", path));
    }

    static std::function<void(ZStream& file)> CopyOf(const ZString& path)
    {
        // The path is captured by value, since the function is called after the caller's text may
        // be gone. The file is opened only then.
        return [path](ZStream& file) { ZFileStream(path).CopyTo(file); };
    }

    // --- Plug-ins ---

    void PublishCategory(const ZXmlItem& description)
    {
        // Copies the category for its attributes and drops the items; those that are built come
        // back one by one below.
        ZXmlItem& category = m_server.definition.AddSubItem(description);
        category.ClearSubItems();
        // Clients don't read its value.
        if (!category.GetAttributeBool("hidden"))
            category.RemoveAttribute("hidden");
        for (const ZXmlItem& item : description)
            m_description.At(item, [&] {
                if (AddPlugin(item))
                    AddPluginPicture(category.AddSubItem(item));
            });
        // Nothing is left of a category whose plug-ins were all skipped, or which had none.
        if (!category.GetSubItemCount())
            category.Remove();
    }

    void AddPluginPicture(ZXmlItem& item)
    {
        const ZString name = item.GetAttribute("name").ToText();
        ZString picture = Take(item, "picture");
        // A picture named in the description was found when that was read, so only the usual place
        // must be looked at here.
        if (picture.IsEmpty()) {
            const ZString folder = ZFile::CombinePath(GetDirectory(m_description.GetPath()), "pictures");
            picture = ZFile::CombinePath(folder, name + ".png");
            if (!ZFile::IsFile(picture)) {
                // A file such as "alpha.png" for the plug-in "Alpha" is reported as an error, with
                // both names. Only when there is no such near miss does the plug-in go without a
                // picture.
                for (const ZString& file : ZFile::GetFileList(folder, {}, {}))
                    if (EqualNoCaseFolded(GetFileTitle(file), name))
                        throw ZException(ZFormat("\"{0}\" isn't looked for, but \"{1}\".", file, picture));
                return m_server.news.push_back(
                    ZFormat("Plug-in \"{0}\" has no picture: \"{1}\" doesn't exist.", name, picture));
            }
        }
        // The server's name follows the plug-in and not the source: "beta.png" of the plug-in
        // "Beta" becomes PluginPictures/Beta00.png. It is only noted here, and PublishPictures
        // copies it.
        m_pictures.emplace_back(picture, "PluginPictures/" + name + "00.png");
    }

    // Adds all parts of the plug-in, or none.
    bool AddPlugin(const ZXmlItem& item)
    {
        if (m_options.pluginFolder.IsEmpty() && !m_options.skipMissing)
            throw ZException("\"--plugins\" is missing, which names the folder with the built plug-ins.");
        ZStringArray parts;
        // "Beta;BetaMB" names two parts; an item without text has one, called like the plug-in.
        Split(item.GetValue().ToText(), u';', parts);
        if (parts.empty())
            parts.push_back(item.GetAttribute("name").ToText());
        // What is found waits here until every part has been looked at, so a part that is missing
        // later leaves nothing of the plug-in in the package.
        std::vector<std::pair<ZXmlItem*, ZString>> found;
        for (const ZString& part : parts) {
            const ZString vst3 = m_options.pluginFolder + "/VST3/" + part + ".vst3";
            const ZString vst = m_options.pluginFolder + "/VST/" + part + ".so";
            // A build that was broken off leaves the bundle's folders without its files.
            const bool isUnfinished
                = ZFile::IsFolder(vst3) && ZFile::GetFileList(vst3, vst3, {.recursive = true}).empty();
            // Shows below whether this part has added anything. One of the two formats is enough.
            const size_t count = found.size();
            if (ZFile::Exists(vst3) && !isUnfinished)
                found.emplace_back(&m_vst3Tree, vst3);
            if (ZFile::Exists(vst))
                found.emplace_back(&m_plugins.script, vst);
            // If the .vst3 folder is empty but the .so exists, the part still fails, unless
            // skipMissing is set: then the .so alone will do.
            if (found.size() > count && (!isUnfinished || m_options.skipMissing))
                continue;
            const ZString message = isUnfinished
                ? ZFormat("Plug-in \"{0}\" isn't built: \"{1}\" is empty.", part, vst3)
                : ZFormat("Plug-in \"{0}\" isn't built: neither \"{1}\" nor \"{2}\" exists.", part, vst3, vst);
            if (!m_options.skipMissing)
                throw ZException(message);
            m_server.news.push_back(message);
            return false;
        }
        // Two plug-ins may share a part.
        for (const auto& [tree, path] : found)
            if (m_pluginFiles.insert(path).second)
                m_plugins.Add(*tree, path);
        // Also true when another plug-in has already brought all of the files.
        return true;
    }

    // --- Everything else ---

    void PublishFiles(ZXmlItem& files)
    {
        // The item is already the copy in the server's definition. Take strips the source from it,
        // which is a path on this disk, and the destination moves to the package's script below.
        const ZString folder = Take(files, "source");
        const ZString path = files.GetAttribute("path").ToText();
        // Clients take those of one name for one package.
        ClaimPath(GetPackageName(files));
        const ZString name = files.GetAttributeText("name", path);
        PackageContent content("Package");
        content.script.SetAttribute("name", name);
        content.script.SetAttribute("destination", Take(files, "destination"));
        // The script gets the list of plug-in names only if its flags put it into the group
        // ByPlugin.
        if (FindPackageGroup(files.GetAttributeText("flags")) == ZPackageGroup::ByPlugin)
            content.script.SetAttribute(PluginNames, m_pluginNames);
        content.AddFilesOf(content.script, folder);
        // Reading the description has only shown that the source exists. Folders that hold nothing
        // but empty folders end up here as well.
        if (!content.HasFiles())
            throw ZException(ZFormat("There are no files in \"{0}\".", folder));
        m_server.AddPackage(path, name, m_options.version, content.script, content.GetSource());
    }

    void PublishAddon(const ZXmlItem& description)
    {
        // Works on the copy in the server's list of addons, where each is called "item".
        ZXmlItem& addon = m_server.addons.AddSubItem(description);
        addon.SetName("item");
        const ZString name = addon.GetAttribute("name").ToText();
        // The product wins over the type, and without either it is "ZTonewright". Only the product
        // is removed afterwards; the type stays in the item.
        const ZString type = addon.GetAttributeText("product", addon.GetAttributeText("type", "ZTonewright"));
        addon.RemoveAttribute("product");
        // Must be asked before PublishAddonFile, which sets a size where there is none. Afterwards
        // the answer would be true for each addon.
        const bool hasSize = addon.HasAttribute("size");
        const ZString url = PublishAddonFile(addon, type, name);
        // Measured on the server, since the source may be a folder.
        int64_t size = ZFile::GetSize(m_server.GetPath(url));
        if (const ZString picture = Take(addon, "picture"); !picture.IsEmpty()) {
            // The picture lies beside the addon's file and keeps its own ending: "strings.jpg" for
            // Addons/Strings.zproduct becomes Addons/Strings.jpg.
            const ZString path = ChangeExtension(url, GetExtension(picture));
            m_pictures.emplace_back(picture, path);
            addon.SetAttribute("image", GetServerPath(path));
        }
        // Clients install those that are higher than what they have, one after the other.
        int32_t version = 1;
        for (ZXmlItem& update : addon.SubItems("update")) {
            // The addon itself is version 1. Updates 2 and 5 pass, as gaps are allowed; 2 and 2,
            // or 3 and 2, throw.
            if (update.GetAttributeInt("version") <= version)
                throw ZException(ZFormat("Update {0} doesn't follow version {1}: updates count up from 2.",
                    update.GetAttributeText("version"), version));
            version = update.GetAttributeInt("version");
            const ZString path = PublishAddonFile(update, type, name + u'_' + update.GetAttributeText("version"));
            // An addon of 40 MB with an update of 5 MB shows 45 MB. That replaces the 40 MB which
            // PublishAddonFile has set, unless the description gives a size. The update's own size
            // stays that of its file.
            size += ZFile::GetSize(m_server.GetPath(path));
        }
        // Clients show what their button fetches, which is all of it.
        if (!hasSize)
            addon.SetAttribute("size", FormatByteSize(size));
    }

    // A ready file, or a folder to make it from. Gives its path on the server.
    ZString PublishAddonFile(ZXmlItem& item, const ZString& type, const ZString& name)
    {
        const ZString source = Take(item, "source");
        const bool isDrumPack = EqualNoCaseFolded(type, u"Thrumwell");
        const ZString path = "Addons/" + name + (isDrumPack ? ".thrumwellpack" : ".zproduct");
        // An addon named "Strings_2" and update 2 of the addon "Strings" would both become
        // Addons/Strings_2.zproduct, which this refuses.
        ClaimPath(path);
        item.SetAttribute("url", GetServerPath(path));
        // The function made below for a folder refers to this object, so it must live until
        // PublishFile has returned.
        PackageContent content("Addon");
        std::function<void(ZStream & file)> write;
        // A ready file is opened only for the test of its content, and then copied byte for byte.
        if (ZFile::IsFile(source)) {
            ZPackage package;
            package.Open(source);
            CheckContent(package, isDrumPack, source);
            write = CopyOf(source);
        } else {
            if (isDrumPack)
                content.AddPaths(content.script, source);
            else
                AddProduct(content, type, source);
            CheckContent(content.script, isDrumPack, source);
            write = [&](ZStream& file) {
                WritePackage(content.script, file, content.GetSource(), ZLibraryContext::GetSharedPool());
            };
        }
        m_server.PublishFile(path, write, {}, "Publish the change as an <update> of the addon");
        // Here the size is that of this one file. For an addon with updates, PublishAddon replaces
        // it by the sum.
        if (!item.HasAttribute("size"))
            item.SetAttribute("size", FormatByteSize(ZFile::GetSize(m_server.GetPath(path))));
        return path;
    }

    // Throws when clients would install nothing of the addon.
    static void CheckContent(const ZXmlItem& index, bool isDrumPack, const ZString& source)
    {
        // A drum pack needs at least one file. Any other addon needs one entry in at least one of
        // the three parts; a part that is missing or empty counts for nothing.
        bool hasContent = isDrumPack && index.HasSubItem("file");
        for (const char* part : {"Devices", "Samples", "Presets"})
            if (const ZXmlItem* list = isDrumPack ? nullptr : index.FindSubItem(part))
                hasContent |= list->GetSubItemCount() > 0;
        if (!hasContent)
            throw ZException(ZFormat("An addon of this type installs nothing from \"{0}\".{1}", source,
                isDrumPack ? "" : " Its sounds belong into the folder \"Samples\" there."));
    }

    void AddProduct(PackageContent& content, const ZString& type, const ZString& folder)
    {
        content.script.SetAttribute("PluginID", type);
        // A folder that is missing adds no item. One with only hidden files adds an empty item,
        // which CheckContent doesn't count.
        for (const char* part : {"Devices", "Samples"})
            if (ZFile::IsFolder(folder + u'/' + part))
                content.AddPaths(content.script.AddSubItem(part), folder + u'/' + part);
        if (const ZString presets = folder + "/Presets.xml"; ZFile::Exists(presets)) {
            try {
                // The root of the file is renamed, so it may have any name. A file that can't be
                // read throws here, and the message gets its path.
                content.script.AddSubItem(LoadCheckedFromFile(presets)).SetName("Presets");
            } catch (const ZException& exception) {
                throw ZException(ZFormat("\"{0}\" can't be read: {1}", presets, exception.GetMessage()));
            }
        }
        // Other entries don't stop the publishing but are named in the news. Those that begin with
        // a dot are passed over in silence.
        for (const ZFileEntry& entry : ZFile::GetEntries(folder))
            if (entry.name != "Devices" && entry.name != "Samples" && entry.name != "Presets.xml"
                && !entry.name.StartsWith(u"."))
                m_server.news.push_back(ZFormat("Left out \"{0}/{1}\": an addon of this type has Devices, Samples and "
                                                "Presets.xml.",
                    folder, entry.name));
    }

    // Searches the program's bytes for the address and the version that it should have been built
    // with, before a setup is made of it.
    void PublishBuiltManager()
    {
        ZMemoryStream program;
        ZFileStream(m_options.managerProgram).CopyTo(program);
        // The form that ZServer gives the address, which may differ from what was typed.
        const ZString address = ZServer(m_server.addons.GetAttributeText("server")).GetAddress();
        const auto check = [&](const ZString& text, const char* setting, const char* mark = "") {
            if (program.GetBytes().find((mark + text).ToUtf8()) != std::string_view::npos)
                return;
            const ZString problem
                = ZFormat("\"{0}\" wasn't built with \"{1}\" as its {2}.", m_options.managerProgram, text, setting);
            // Everybody's ZHarborkeep would replace itself by one that finds no server.
            if (!address.StartsWith(u"http://"))
                throw ZException(problem);
            m_server.news.push_back("Warning: " + problem);
        };
        // An address alone may also stand in a message of the program.
        check(address, "CORVINTA_SERVER", "CORVINTA_SERVER=");
        // ManagerVersion is compiled into this tool, too. A program built with another version
        // lacks the text, and would be published under the wrong number.
        check(ManagerVersion, "ManagerVersion");
        PublishManager(ManagerVersion, [&](ZStream& file) { WriteSetup(m_options.managerProgram, file); });
    }

    // Serves both ways to publish a manager: the program from "--manager", and a ready setup from
    // <manager>.
    void PublishManager(const ZString& version, const std::function<void(ZStream& file)>& write)
    {
        // Offline data asks for it by this name.
        const ZString name = GetManagerSetupName(version);
        ZXmlItem& managers = m_server.GetManagers();
        // Relies on the list having at least one entry, since it steps back from the end.
        const ZString last = std::prev(managers.end())->GetAttributeText("version");
        // The last one counts.
        if (!managers.FindSubItemWhere("zharborkeep", "setupname", name) && !CompareVersion(version, last))
            throw ZException(
                ZFormat("ZHarborkeep {0} would never replace version {1}, which is published.", version, last));
        // The file comes before its entry in the list, so when publishing it throws, no entry has
        // been added for it.
        m_server.PublishFile("zharborkeep/" + name, write, {},
            "Give ZHarborkeep a higher version of its own: \"ManagerVersion\" in install/commands/self_update.h");
        // Publishing the same setup again finds its entry and adds no second one.
        managers.GetOrAddSubItemWhere("zharborkeep", "setupname", name).SetAttribute("version", version);
    }

    const Description& m_description;
    const ZReleaseOptions& m_options;
    ServerFolder& m_server;
    // Computed from m_description, so it must stay declared below it. The constructor and
    // PublishFiles both use it.
    const ZString m_pluginNames = ListPluginNames(m_description.GetRoot());
    // Paths on this disk that are already in m_plugins.
    std::set<ZString> m_pluginFiles;
    PackageContent m_plugins{"Plugins_x64"};
    // Part of the script in m_plugins, which must therefore be declared first.
    ZXmlItem& m_vst3Tree = m_plugins.script.AddSubItem("copy");
    std::set<ZString, ZNameLess> m_paths;
    // Where they are, and their paths on the server.
    std::vector<std::pair<ZString, ZString>> m_pictures;
};

// Clients would never update to a version that isn't newer.
void CheckVersion(const ZString& version, ZXmlItem& database)
{
    // The form comes first, so that only a well-formed version is compared below.
    CheckVersionForm(version);
    for (const ZXmlItem& former : database.GetOrAddSubItem("versions")) {
        const ZString name = former.GetAttributeText("name");
        // A beta doesn't stand in the way, and the same version may be published again. With 17.03
        // released and 17.05 as a beta, 17.04 passes and 17.02 throws.
        if (!former.GetAttributeBool("beta") && name != version && !IsNewerPackageVersion(version, name))
            throw ZException(ZFormat("Clients would not take version {0} for newer than {1}.", version, name));
    }
}

// Clients know a plug-in by its name.
void CheckNames(const Description& description)
{
    // One set for all categories, so the same name in two of them is refused as well.
    std::set<ZString, ZNameLess> names;
    for (const ZXmlItem& category : description.GetRoot().SubItems("category"))
        for (const ZXmlItem& item : category)
            description.At(item, [&] {
                const ZString name = item.GetAttributeText("name");
                if (!names.insert(name).second)
                    throw ZException(ZFormat("There is another plug-in named \"{0}\".", name));
            });
}

// Clients look for a bundle's id anywhere in the text with a plug-in's bundles.
void CheckBundles(const Description& description)
{
    ZStringArray ids;
    for (const ZXmlItem& bundle : description.GetRoot().SubItems("bundle"))
        description.At(bundle, [&] {
            const ZString id = bundle.GetAttributeText("id");
            // With the ids 1 and 12, a plug-in that has only "12" would also be found for bundle
            // 1. Equal ids hold each other and are caught by the same test. Each pair is compared
            // once, when the later one comes.
            for (const ZString& other : ids)
                if (id.Find(other) >= 0 || other.Find(id) >= 0)
                    throw ZException(ZFormat("Clients can't tell the bundles {0} and {1} apart, since one number holds "
                                             "the other.",
                        other, id));
            ids.push_back(id);
        });
    // A second pass, after all ids are known, so a bundle may stand below the plug-ins that name
    // it.
    for (const ZXmlItem& category : description.GetRoot().SubItems("category"))
        for (const ZXmlItem& item : category)
            description.At(item, [&] {
                ZStringArray named;
                Split(item.GetAttributeText("bundles"), u';', named);
                for (const ZString& id : named)
                    if (std::ranges::find(ids, id) == ids.end())
                        throw ZException(ZFormat("There is no <bundle> with id=\"{0}\".", id));
            });
}

void CheckFlags(const ZXmlItem& files, const std::deque<ZPluginRow>& rows)
{
    // Files without flags count as "global". Only those in the group Some depend on a single
    // plug-in and need the test below.
    const ZString flags = files.GetAttributeText("flags", "global");
    if (FindPackageGroup(flags) != ZPackageGroup::Some)
        return;
    const ZString name = GetPackageName(files);
    // One plug-in is enough. It brings the files if it takes all, has the same flags, or if its
    // name is part of the package's name.
    if (std::ranges::none_of(rows, [&](const ZPluginRow& row) {
            return row.all || EqualNoCaseFolded(row.flags, flags) || name.ContainsNoCase(row.name);
        }))
        throw ZException(ZFormat("flags=\"{0}\": No plug-in would bring these files.", flags));
}

// Before anything is published: what a client would refuse or never use throws here.
void CheckDescription(const Description& description, const ServerFolder& server)
{
    CheckNames(description);
    CheckBundles(description);
    ZCatalogue catalogue = {.installerDefinition = server.definition};
    // Merged into the catalogue made here; the server's definition stays as it is until Release
    // runs.
    catalogue.installerDefinition.MergeFrom(description.GetRoot());
    ZInstallModel client(server.GetPath("no settings"), false);
    client.SetCatalogue(std::move(catalogue));
    for (const ZXmlItem& files : description.GetRoot().SubItems("files")) {
        description.At(files, [&] {
            CheckFlags(files, client.rows);
            // The script has just the destination and is dropped afterwards: the call is here for
            // what it throws.
            ZXmlItem script;
            script.SetAttribute("destination", files.GetAttribute("destination"));
            UpdateSelectedComponentsAndPaths(script, {.variables = client.pathVariables});
        });
    }
}

// A plug-in or an addon that is for a newer Kernel than there is could never be installed.
void CheckKernelVersions(const ServerFolder& server)
{
    // Needs the packages with their new versions, so it can run only after Release::Publish.
    ZInstallModel client(server.GetPath("no settings"), false);
    client.SetCatalogue({server.definition, server.addons, server.database});
    // Takes the newest version of each package, betas included, before the Kernel's version is
    // read. Otherwise an addon for a Kernel that comes with this very release could be refused.
    for (ZInstallerPackage& package : client.packages)
        package.TakeVersion(ZVersionChoice::LatestWithBeta());
    const ZString kernel = client.GetKernelVersion();
    // Throws each time, so the first plug-in or addon that doesn't fit ends the publishing.
    const auto refuse = [&](const ZString& name, const ZString& version) {
        throw ZException(
            ZFormat("\"{0}\" could never be chosen: it is for version {1} of the plug-ins, but the package "
                    "named Kernel has version {2}.",
                name, version, kernel));
    };
    for (const ZPluginRow& row : client.rows)
        if (!client.IsSelectable(row))
            refuse(row.name, row.GetMinKernelVersion());
    for (const ZAddon& addon : client.addons)
        if (!addon.IsForVersion(kernel))
            refuse(addon.GetName(), addon.GetMinVersionText());
}

// What the newest package of plug-ins brings, such as "Alpha.so" and "Alpha.vst3".
std::set<ZString> FindPrograms(ZInstallModel& client, const ServerFolder& server)
{
    std::set<ZString> programs;
    const ZInstallerPackage* binaries = client.FindPackage(client.FindBinaries());
    // Without a package of plug-ins there are no programs, which is no error.
    if (!binaries)
        return programs;
    // The list comes from the package's own script, so the file must already be on the server.
    const ZString file = binaries->GetFileName(binaries->FindVersion(ZVersionChoice::LatestWithBeta()));
    ZPackage script;
    script.Open(server.GetPath(binaries->GetFolder() + u'/' + file));
    // Takes only what lies at the top of either tree. What is inside a folder such as Alpha.vst3
    // is left out, as its parent is a "dir".
    for (const ZXmlItem& item : script.Tree())
        if (item.GetParent() && item.GetParent()->GetName() != "dir")
            programs.insert(item.GetAttributeText("name"));
    return programs;
}

// The description is the whole offer, and whoever publishes only a part of it should see what that means.
void ReportMissing(ServerFolder& server)
{
    // Compares two models: the former one from the catalogue files in the server's folder, the
    // present one from the trees in memory. That works only as long as those files still have
    // their former content.
    ZInstallModel former(server.GetPath("no settings"), false);
    ZInstallModel present(server.GetPath("no settings"), false);
    present.SetCatalogue({server.definition, server.addons, server.database});
    const std::set<ZString> programs = FindPrograms(present, server);
    std::set<ZString> formerPrograms;
    // When the former catalogue can't be read, as on a new server, there is nothing to compare and
    // the report ends here.
    if (!Attempt("Read former catalogue", [&] {
            const auto load = [&](const char* file) { return LoadCheckedFromFile(server.GetPath(file)); };
            former.SetCatalogue(
                {load("ZInstallerDefinition.install"), load("PRODUCTSX.xml"), load("ZINSTALLERDATABASE.xml")});
            formerPrograms = FindPrograms(former, server);
        }))
        return;
    const auto reportWithdrawn
        = [&](const ZString& name) { server.news.push_back(ZFormat("\"{0}\" is no longer offered.", name)); };
    for (const ZPluginRow& row : former.rows) {
        // A plug-in that is gone gets one line, and its files aren't listed as well.
        if (!present.FindRow(row.name)) {
            reportWithdrawn(row.name);
            continue;
        }
        // If a plug-in had Alpha.so and Alpha.vst3 and now has only the latter, this warns about
        // Alpha.so. A format that it never had gives no warning.
        for (const ZString& name : row.GetPackageNames())
            for (const ZString& program : {name + ".so", name + ".vst3"})
                if (formerPrograms.contains(program) && !programs.contains(program))
                    server.news.push_back(ZFormat(
                        "Warning: \"{0}\" has no \"{1}\" any more. Whoever has that file keeps it, and music programs "
                        "may go on loading it. If it is missing by mistake, build it and publish a higher version.",
                        row.name, program));
    }
    // Addons are compared by name only, so a lost update isn't reported.
    for (const ZAddon& addon : former.addons)
        if (std::ranges::none_of(present.addons, [&](auto& other) { return other.GetName() == addon.GetName(); }))
            reportWithdrawn(addon.GetName());
}

}

void PublishDescription(const ZString& path, const ZReleaseOptions& options, ServerFolder& server)
{
    // Reads and checks the whole description before anything is done with the server.
    const Description description(path);
    // Throws for an address that clients don't accept.
    ZServer(server.addons.GetAttributeText("server"));
    CheckVersion(options.version, server.database);
    CheckDescription(description, server);
    Release release(description, options, server);
    release.Publish();
    // After Publish, because the Kernel may be among the packages that were just added.
    CheckKernelVersions(server);
    // Reads the former catalogue from the server's folder, so it must run before the caller calls
    // Save.
    ReportMissing(server);
    release.PublishPictures();
}
