#pragma once
#include "data/file/file.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"
#include "foundation/threads/thread_pool.h"
#include "tools/catalogue/server_folder.h"
#include <random>

// A download server for tests: its plug-ins are one small file each, NAME.so, in VST and VST3.
class ServerTree : public ServerFolder {
public:
    explicit ServerTree(const ZString& folder)
        : ServerFolder(folder, "http://127.0.0.1:9")
        , m_folder(folder)
    {
    }

    // The folder that can stand in for the server.
    ZString GetFolder() const { return m_folder + "/download"; }

    // The content of a plug-in's file names the version, so that a test sees which one is installed.
    void AddPlugins(const ZStringArray& names, const ZString& version)
    {
        ZXmlItem script("Plugins_x64");
        script.SetAttribute("name", "Plugins_x64");
        script.SetAttribute("destination", "{userdata}");
        script.SetAttribute("detectitems", 1);
        ZXmlItem& copy = script.AddSubItem("copy");
        copy.SetAttribute("name", "Plugins_x64 (VST3)");
        copy.SetAttribute("destination", "{vst3}");
        for (const ZString& name : names)
            AddFile(script, name + ".so", name, version);
        AddPackage("BINEffects/binx64", "", version, script, ReadContent);

        ZXmlItem& category = definition.GetOrAddSubItem("category");
        category.SetAttribute("name", "Effects");
        category.SetAttribute("columns", 4);
        for (const ZString& name : names)
            category.GetOrAddSubItemWhere("item", "name", name);
    }

    // What all plug-ins share: one file, {userdata}/Shared/<name>.txt, with so many random bytes behind its text.
    void AddData(const ZString& name, const ZString& version, int64_t size = 0)
    {
        ZXmlItem script(name);
        script.SetAttribute("name", name);
        script.SetAttribute("destination", "{userdata}/Shared");
        AddFile(script, name + ".txt", name, version, size);
        AddPackage("Data/" + name, name, version, script, ReadContent);
    }

    // One preset, named like the version, for {userdata}/<name>.presets.
    void AddPresets(const ZString& name, const ZString& version, bool canBeRemoved = true)
    {
        ZXmlItem script(name);
        script.SetAttribute("uninstall", canBeRemoved);
        script.SetAttribute("name", name);
        script.SetAttribute("destination", "{userdata}");
        AddFile(script, name + ".presets", name, version);
        script.begin()->SetAttribute("content", "<presets><preset name=\"" + version + "\"/></presets>");
        AddPackage("Presets/" + name, name, version, script, ReadContent);
    }

    // An addon with one sample, by default <name>.wav, whose content names the version. Versions after the first are
    // updates.
    void AddAddon(const ZString& name, int32_t version, int64_t size = 0, const ZString& sample = {},
        const char* part = "Samples")
    {
        ZXmlItem product("product");
        ZXmlItem& file = product.AddSubItem(part).AddSubItem("file");
        file.SetAttribute("path", sample.IsEmpty() ? name + ".wav" : sample);
        file.SetAttribute("content", name + u' ' + ZString::FromInt(version));
        file.SetAttribute("random", size);
        ZThreadPool pool;
        const ZString path = ZFormat("Addons/{0}_{1}.zproduct", name, version);
        PublishFile(path, [&](ZStream& package) { WritePackage(product, package, ReadContent, pool); });

        ZXmlItem& addon = addons.GetOrAddSubItemWhere("item", "name", name);
        ZXmlItem& entry = version == 1 ? addon : addon.AddSubItem("update");
        entry.SetAttribute("version", version);
        entry.SetAttribute("url", "/download/" + path);
    }

private:
    static void AddFile(
        ZXmlItem& parent, const ZString& file, const ZString& name, const ZString& version, int64_t size = 0)
    {
        ZXmlItem& item = parent.AddSubItem("file");
        item.SetAttribute("name", file);
        item.SetAttribute("op", "create");
        // A file of the same time and size would be taken for the same one.
        item.SetAttribute("time", "2024-01-02 03:04:" + version.Mid(version.Length() - 2));
        item.SetAttribute("content", name + u' ' + version);
        item.SetAttribute("random", size);
    }

    static std::unique_ptr<ZStream> ReadContent(const ZXmlItem& item)
    {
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
    }

    ZString m_folder;
};
